// Elements, and the groups in them.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GOutputVhlrPrint.h"
#include "pictor/nodes/GRep.h"

// What the provider answers for the elements that stand out most.
static constexpr int SPECIAL_CLASS = 10;
// The one of CF_KEEP_FIRST_ELEMENT's flags that holds on to the info of the element before.
static constexpr uint32_t CF_KEEP_INFO = 0x40;

// The info must be settled before the attribute is made. With CF_KEEP_INFO, m_crElementInfo
// remains that of an earlier element. Only when all flags of CF_KEEP_FIRST_ELEMENT are set, and
// such an info exists, does it also become the owner of the new attribute.
GRenderResults GContextVhlr::drawElementNodeBegin(GElementRenderNode const& node) {
  RefPtr<GContextElementInfo> const info(new GContextElementInfo(*node.info));
  if (!(getContextFlags() & CF_KEEP_INFO)) m_crElementInfo = info;
  bool const isPartOfFirst = (getContextFlags() & CF_KEEP_FIRST_ELEMENT) == CF_KEEP_FIRST_ELEMENT && m_crElementInfo;

  drawElementOwnerBegin(info.get());
  m_crElementAttr = createElementAttr(*info, isPartOfFirst ? *m_crElementInfo : *info);
  m_crElementFlag = info->passThrough;

  // What is left of the element's polygons belongs to the first pass.
  if (getDrawLines() && m_outputVhlr) {
    // While flushPolygons runs, getDrawLines answers false. The setter puts the line pass back at
    // the end of this block.
    TemporaryValueSetter<int> const polygonPass(m_drawPass, 0);
    m_outputVhlr->flushPolygons(info->elementId);
  }
  return GRenderOk;
}

// The class, the style and the marks come from the element itself, but whether it shows the lines
// it hides is asked of the owner. Any class but 0 counts the element and sets EF_IN_FRONT; class
// 10 sets EF_SPECIAL as well.
RefPtr<GElementAttrVhlr> GContextVhlr::createElementAttr(GContextElementInfo const& info, GContextElementInfo& owner) {
  GDrawProvider const& provider = *getDrawProvider();
  GRepHolder const rep(info.gRep);
  bool unused = false;
  int const repClass = provider.classifyRepresentation(info.dbView, rep, /*overrides=*/nullptr, &unused);
  if (repClass != 0) ++m_providerElementCount;

  RefPtr<GElementAttrVhlr> const attr(new GElementAttrVhlr(m_viewportAttr.get(), &owner, getSiftFlags()));
  // These are filled before showsLinesItHides is asked, since it receives them too.
  GStyleStackOverrider& overrides = attr->m_styleOverrides;
  provider.fillInstanceStyle(info.dbView, rep, overrides, getSiftFlags());
  auto const setFlag = [&](uint32_t flag, bool on) {
    if (on) attr->m_flags |= flag;
  };
  setFlag(GElementAttrVhlr::EF_IN_FRONT, repClass != 0);
  setFlag(GElementAttrVhlr::EF_SPECIAL, repClass == SPECIAL_CLASS);
  setFlag(GElementAttrVhlr::EF_MARKED, provider.isMarkedNode(info.dbView, info.gRep));
  setFlag(GElementAttrVhlr::EF_FLAGGED, provider.isRepresentationFlagged(info.dbView, rep));
  setFlag(GElementAttrVhlr::EF_SHOWS_HIDDEN,
          provider.showsLinesItHides(owner.dbView, GRepHolder(owner.gRep), &overrides));
  return attr;
}

// m_crElementInfo is left as it is, because the next element may be drawn with CF_KEEP_INFO and
// then needs it.
GRenderResults GContextVhlr::drawElementNodeEnd(GElementRenderNode const&) {
  drawElementOwnerEnd();
  m_crElementAttr = nullptr;
  m_crElementFlag = false;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawGroupNodeBegin(GGroupRenderNode const& node) {
  drawObjRenderNodeBegin(node);
  m_host->drawGroupNodeBegin(node);
  return GRenderOk;
}

// The reverse order of drawGroupNodeBegin, so that the host's bracket stays inside that of the
// object.
GRenderResults GContextVhlr::drawGroupNodeEnd(GGroupRenderNode const& node) {
  m_host->drawGroupNodeEnd(node);
  drawObjRenderNodeEnd(node);
  return GRenderOk;
}
