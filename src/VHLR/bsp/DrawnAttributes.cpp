#include "VHLR/bsp/DrawnAttributes.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GContextInfos.h"
#include "pictor/draw/GDrawProvider.h"

static char const A_SOURCE[] = "GContextVhlrAttr";

namespace {

GViewportAttrVhlr* requireViewport(GViewportAttrVhlr* attr) {
  A_REQUIRE(attr, new GViewportAttrVhlr);
  return attr;
}

GElementAttrVhlr* requireElement(GElementAttrVhlr* attr) {
  A_REQUIRE(attr, new GElementAttrVhlr(RefPtr<GViewportAttrVhlr>(new GViewportAttrVhlr).get(), nullptr, 0));
  return attr;
}

}

GViewportAttrVhlr::GViewportAttrVhlr() = default;
GViewportAttrVhlr::~GViewportAttrVhlr() = default;

GElementAttrVhlr::GElementAttrVhlr(GViewportAttrVhlr* viewportAttr, GContextElementInfo* elementInfo,
                                   uint32_t siftFlags)
    : m_viewportAttr(requireViewport(viewportAttr)), m_elementInfo(elementInfo), m_siftFlags(siftFlags) {
  if (m_viewportAttr->m_isPerspective) m_flags |= EF_PERSPECTIVE;
}

GElementAttrVhlr::GElementAttrVhlr(GElementAttrVhlr const& o) = default;
GElementAttrVhlr::~GElementAttrVhlr() = default;

int GElementAttrVhlr::getElementId() const { return m_elementInfo ? int(m_elementInfo->elementId) : -1; }

bool haveSameElement(GElementAttrVhlr const& a, GElementAttrVhlr const& b) {
  GContextElementInfo const* const infoA = a.m_elementInfo.get();
  GContextElementInfo const* const infoB = b.m_elementInfo.get();
  return infoA == infoB || (a.getElementId() == b.getElementId() &&
                            (infoA ? infoA->dbView : nullptr) == (infoB ? infoB->dbView : nullptr));
}

GLineAttrVhlr::GLineAttrVhlr(GElementAttrVhlr* elementAttr) : m_elementAttr(requireElement(elementAttr)) {}
GLineAttrVhlr::~GLineAttrVhlr() = default;

GPolymeshAttrVhlr::GPolymeshAttrVhlr(GElementAttrVhlr* elementAttr) : m_elementAttr(requireElement(elementAttr)) {}
GPolymeshAttrVhlr::~GPolymeshAttrVhlr() = default;
