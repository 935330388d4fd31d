// The frame of a view: one pass that collects its faces, and one that traces its lines against them. See
// docs/how-it-works.md.
#include <cmath>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GOutputVhlrPrint.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "VHLR/printing/PrintingModes.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/DrawDebugModes.h"
#include "pictor/draw/GView.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

// Model units that count as one depth, and the same of a tessellation tolerance.
static constexpr double VIEW_EPS = 1.0 / 6144;
static constexpr double TESS_TOL_FACTOR = 0.25;
static constexpr double PERSPECTIVE_XY_EPS = 0.1;
// The steps of a depth buffer of 24 bits.
static constexpr double DEPTH_STEPS = 16777215;

// Hosts of this kind unite polygons themselves.
static constexpr int API_THAT_COMBINES = 3;

// What the viewport says

SiftLayer GContextVhlr::getSiftFlags() const {
  GContextViewportInfo const* const info = getViewportInfo();
  return info ? info->siftFlags : SiftNone;
}

// Without a viewport, or a provider in it, the result is one neutral provider shared by all
// contexts, so beginTracing can dereference it untested.
GDrawProvider* GContextVhlr::getDrawProvider() const {
  static RefPtr<GDrawProvider> const neutral(new GDrawProvider);
  GContextViewportInfo const* const info = getViewportInfo();
  A_REQUIRE(info && info->drawProvider, neutral.get());
  return info->drawProvider.get();
}

// Sets the two tolerances that createViewportAttr copies, so it has to run first. Outside
// perspective both are one eps scaled to the page: if localToPage(1) is 0.5, 1/6144 becomes
// 1/12288. In perspective only the depth tolerance is scaled, by the second scale, and the xy
// tolerance is a fixed 0.1.
void GContextVhlr::findViewEps() {
  GView const& view = *getGView();
  bool const isPerspective = view.getProjectionMethod() == ProjectionPerspective;
  double const scale = isPerspective ? view.getSecondScale() : localToPage(1);
  double const eps = DebugModes::DontUseLODInVhlr.isSet() ? TESS_TOL_FACTOR * TessEpsCntrl().getTessTol() : VIEW_EPS;
  m_viewEps = eps * scale;
  m_viewXYEps = isPerspective ? PERSPECTIVE_XY_EPS : m_viewEps;
}

RefPtr<GViewportAttrVhlr> GContextVhlr::createViewportAttr() const {
  GView const& view = *getGView();
  RefPtr<GViewportAttrVhlr> const attr(new GViewportAttrVhlr);
  attr->m_isPerspective = view.getProjectionMethod() == ProjectionPerspective;
  if (attr->m_isPerspective) {
    Trf pageToProj = view.getPageToProjTrf();
    pageToProj.scaleLeft(view.getScaleFactor());
    Trf4::concatTrf(view.getProjToEyeTrf4(), Trf4(pageToProj), &attr->m_projection);
    BoundedSpace const& space = view.getBoundedSpace();
    // The distance between the two bounds of axis 2, divided into the steps of the depth buffer:
    // bounds 1000 apart give a unit of about 0.00006. The absolute value makes the order of the
    // bounds irrelevant.
    attr->m_depthUnit = std::abs(space.getBoundOffset(2, 0) - space.getBoundOffset(2, 1)) / DEPTH_STEPS;
  }
  attr->m_xyTolerance = m_viewXYEps;
  attr->m_depthTolerance = m_viewEps;
  attr->m_drawProvider = getDrawProvider();
  bool const exportsLines = (getContextFlags() & CF_EXPORT_LINES) != 0;
  // An export without CF_EXPORT_LINES hides coincident lines. With the flag m_exportsLines is set
  // instead, and they are hidden only if m_maskCoincidentLines or the debug mode asks for it.
  // Outside an export the flag has no effect.
  attr->m_hidesCoincidentLines =
      (getExport() && !exportsLines) || m_maskCoincidentLines || DebugModes::GfxUseFloatFacetedTopolForVHLR.isSet();
  attr->m_exportsLines = getExport() && exportsLines;
  return attr;
}

// Passes

GRenderResults GContextVhlr::drawViewportPassNodeBegin(GViewportPassRenderNode const& node) {
  // The polygon pass has to come before the line pass: it creates the processor and the output,
  // which stay alive between the two. A line pass that finds no output goes on without tracing.
  GContext::drawViewportPassNodeBegin(node);
  m_host->drawViewportPassNodeBegin(node);
  SiftLayer const pass = node.info.siftFlags & SiftPassMask;
  if (pass == SiftPolygonPass) m_drawPass = 0;
  if (pass == SiftLinePass) m_drawPass = 1;
  if (node.info.kind != PASS_KIND_HIDDEN_LINES || getRestoreData()) return GRenderOk;

  if (m_drawPass == 0) createProcessor(node.info.rect);
  if (m_outputVhlr) m_outputVhlr->preDrawViewportPass(pass);
  return GRenderOk;
}

void GContextVhlr::createProcessor(CRect const& rect) {
  // The processor holds a pointer to the output, so it must go before the output is replaced.
  m_processor.reset();
  bool const combinePolygons =
      m_host->getAPIType() != API_THAT_COMBINES && !DebugModes::DontCombinePolygonsInVhlr.isSet();
  m_outputVhlr.reset(new GOutputVhlrPrint(this, combinePolygons));
  // The y axis of the rectangle runs opposite to that of the page, hence the minus signs and
  // bottom before top: left 0, top 0, right 200, bottom 100 gives the corners (0, -100) and (200,
  // 0).
  Outline const page(XYZ(rect.left, -rect.bottom, 0), XYZ(rect.right, -rect.top, 0));
  m_processor.reset(new GProcessorVhlr(m_outputVhlr.get(), page));
}

GRenderResults GContextVhlr::drawViewportPassNodeEnd(GViewportPassRenderNode const& node) {
  GContext::drawViewportPassNodeEnd(node);
  m_host->drawViewportPassNodeEnd(node);
  SiftLayer const pass = node.info.siftFlags & SiftPassMask;
  if (node.info.kind == PASS_KIND_HIDDEN_LINES && !getRestoreData() && m_outputVhlr) {
    if (m_drawPass == 0) endPolygonPass(pass);
    if (m_drawPass == 1) endLinePass(pass);
  }
  saveLists(node.info.viewportId);
  m_drawPass = 0;
  return GRenderOk;
}

// A crop region is drawn before updateTriangles and turns the painting of objects on, whatever
// m_paintObjects says. Processor and output are kept for the line pass.
void GContextVhlr::endPolygonPass(SiftLayer pass) {
  bool paintObjects = m_paintObjects;
  GContextViewportInfo const* const info = getViewportInfo();
  if (!DebugModes::GfxDontDrawNRCRinVHLR.isSet() && info && info->cropPolygon.size() >= 3) {
    drawNonRectangularCropRegion(pass);
    paintObjects = true;
  }
  m_processor->updateTriangles(paintObjects);
  m_outputVhlr->postDrawViewportPass(pass);
}

void GContextVhlr::endLinePass(SiftLayer pass) {
  m_outputVhlr->postDrawViewportPass(pass);
  // The last element is still open on the host, because drawElementOwnerBegin ends one only when
  // it is called for another.
  if (getDrawData()) drawElementOwnerEnd();
  m_processor.reset();
  m_outputVhlr.reset();
}

// Viewports, one for each layer of a pass

GRenderResults GContextVhlr::drawViewportNodeBegin(GViewportRenderNode const& node) {
  GContext::drawViewportNodeBegin(node);
  reset();
  m_host->drawViewportNodeBegin(node);
  m_crInfo.commAttrNode().data[1] = node.info.color;
  // In a restore the content comes from the stored list, so both stay set until
  // drawViewportNodeEnd, which clears them just before the replay.
  if (getRestoreData()) m_disableLines = m_disableTriangles = true;
  m_curvePieceIndex = 0;
  m_groupDepth = 0;
  if (m_outputVhlr) beginTracing();
  findViewEps();
  m_viewportAttr = createViewportAttr();
  return GRenderOk;
}

// Works out what the layer and its provider ask of the tracing. Coincident lines need both the
// result and the out-parameter of wantsInvisibleLinePass to be true, on a model layer without
// detail bits. The output is prepared before the processor, which takes its pump.
void GContextVhlr::beginTracing() {
  SiftLayer const layer = getSiftFlags();
  GDrawProvider const& provider = *getDrawProvider();
  bool const isModel = getModelDefaultPass(layer);
  bool const isDetail = (layer & (SiftDetailBackground | SiftDetailForeground | SiftRetouched)) != 0;
  bool wantsInvisible = false;
  bool const hasInvisiblePass = provider.wantsInvisibleLinePass(wantsInvisible);
  bool const halloedGaps = provider.wantsHalloedLines() && (isModel || getDetailForegroundPass(layer));
  bool const coincidentLines = hasInvisiblePass && wantsInvisible && isModel && !isDetail;
  bool const supportTransp = (isModel || getModelDefaultAuxPass(layer)) && getGView()->getViewType() == ViewTypeSpatial;
  m_outputVhlr->preDrawViewport(layer, supportTransp, coincidentLines, halloedGaps);
  m_processor->preDrawViewport(m_outputVhlr->getOutputPump());
}

// Whether the faces of elements are painted one by one, and not the background between them as well.
static bool drawsObjectsOnly(GContextViewportInfo const* info) {
  if (!info || !info->displayMgr) return true;
  int const style = info->displayMgr->getDisplayStyle_();
  return style != 3 && style != 4 && style != 6 && style != 8;
}

GRenderResults GContextVhlr::drawViewportNodeEnd(GViewportRenderNode const& node) {
  GContext::drawViewportNodeEnd(node);
  if (m_outputVhlr) {
    m_processor->postDrawViewport();
    m_outputVhlr->postDrawViewport();
  }
  if (getRestoreData()) {
    m_disableLines = m_disableTriangles = false;
    if (!getExport()) replayList();
  }
  // Read by endPolygonPass, so the last viewport of the pass decides. A single image or provider
  // element is enough to make it false.
  m_paintObjects = drawsObjectsOnly(getViewportInfo()) && m_imageCount == 0 && m_providerElementCount == 0;
  m_host->drawViewportNodeEnd(node);
  m_viewportAttr = nullptr;
  return GRenderOk;
}

void GContextVhlr::replayList() {
  bool const lines = getDrawLines();
  GContextVhlrViewportObjList const* const list =
      getObjList(getViewportInfo()->viewportId, getSiftLayerForList(lines), lines, /*create=*/false);
  if (list) list->replay(*this);
}
