/*
 * Holds the state that drawing code asks of its context, with neutral answers for whatever needs a
 * device. Beginning a viewport or pass node copies its info into the context, and the current view
 * is read from the viewport's copy, so there is no view before one is set. Ending a node clears
 * nothing: the infos last until the next begin replaces them, or until setViewportInfo gets null
 * for the viewport.
 */
#include "pictor/draw/GContext.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GContext";

// Shared by all contexts; being atomic, the counts lose nothing when several threads add to them.
std::atomic<long> GContext::m_numDrawnLines = 0;
std::atomic<long> GContext::m_numDrawnTraingles = 0;

GContext::GContext(GContext* host) : m_host(host) {}
GContext::~GContext() = default;

GRenderResults GContext::drawViewportPassNodeBegin(GViewportPassRenderNode const& node) {
  m_passInfo = node.info;
  return GRenderOk;
}

GRenderResults GContext::drawViewportNodeBegin(GViewportRenderNode const& node) {
  setViewportInfo(&node.info);
  return GRenderOk;
}

// The infos stay: see the class.
GRenderResults GContext::drawViewportPassNodeEnd(GViewportPassRenderNode const&) { return GRenderOk; }
GRenderResults GContext::drawViewportNodeEnd(GViewportRenderNode const&) { return GRenderOk; }

GView const* GContext::getGView() const { return m_viewportInfo ? m_viewportInfo->view : nullptr; }
GGeomContext* GContext::getGeomContext() { return &m_geomContext; }
// Points into the context's own copy, whose contents change when the next pass begins.
GContextViewportPassInfo const* GContext::getViewportPassInfo() const { return m_passInfo ? &*m_passInfo : nullptr; }

int GContext::getNumEnt() const { return m_numEnt; }
void GContext::incNumEnt() { ++m_numEnt; }
void GContext::setNumEnt(int number) { m_numEnt = number; }

void GContext::setViewportInfo(GContextViewportInfo const* info) {
  if (info)
    m_viewportInfo = *info;
  else
    m_viewportInfo.reset();
}
// Null when no info is set. The pointer leads to the context's own copy, so it must not be used
// after setViewportInfo(nullptr), and a later info overwrites what it shows.
GContextViewportInfo const* GContext::getViewportInfo() const { return m_viewportInfo ? &*m_viewportInfo : nullptr; }
bool GContext::isViewportInfoValid() const { return m_viewportInfo.has_value(); }

CRect const& GContext::getViewRect() const { return m_viewRect; }
// The rectangle begins at zero, so a width of 800 and a height of 600 give right = 800 and bottom
// = 600.
void GContext::setViewRect(int width, int height) { m_viewRect = {0, 0, width, height}; }
double GContext::getDpi() const { return m_dpi; }
void GContext::setDpi(double dpi) { m_dpi = dpi; }
int GContext::getContextType() const { return m_contextType; }
void GContext::setContextType(int type) { m_contextType = type; }
int GContext::getCanvasAlgoType() const { return m_canvasAlgoType; }
void GContext::setCanvasAlgoType(int type) { m_canvasAlgoType = type; }

// Takes off the object pushed last. Each pop needs an earlier push, as the size would otherwise
// fall below zero.
void GContext::popRenderObject() {
  A_REQUIRE(!m_renderObjects.empty());
  m_renderObjects.resize(m_renderObjects.size() - 1);
}

// What only a device or a layer can do.
void GContext::clearBackground(CRect const&, uint32_t) {}
void GContext::drawBackground(ARasterImage*, CRect const&, CRect const&, VectorizationType) {}
int GContext::getAPIType() const { return 0; }
void GContext::createProjectMatrix() {}
void GContext::getFrustumFromProjectMatrix() {}
void GContext::calculateViewPlanes() {}
void* GContext::storeState() { return nullptr; }
void GContext::flush() {}
void GContext::reset() {}
void GContext::drawBegin() {}
void GContext::drawEnd() {}
void GContext::drawSheetBegin() {}
void GContext::drawSheetEnd() {}
void GContext::present() {}
void GContext::setHasNRCR(bool) {}
float GContext::getMaterialTransparency() const { return 0; }
// Both values are written even here, so callers never read an unset range.
void GContext::getDepthRange(double out[2]) const { out[0] = out[1] = 0; }
void GContext::setDepthRange(double const*) {}
void GContext::drawFrameBorder() {}
bool GContext::ignoreNoPolygonsInPhotoRenderer() const { return false; }
void GContext::drawNonRectangularCropRegion(SiftLayer) {}
// The base keeps no track of frames or scenes: this stays false between beginFrame and endFrame,
// and inScene likewise, unless a subclass overrides them.
bool GContext::inFrame() const { return false; }
void GContext::beginFrame() {}
void GContext::endFrame() {}
bool GContext::inScene() const { return false; }
void GContext::beginScene() {}
void GContext::endScene() {}
CDC* GContext::getDC() const { return nullptr; }
