// Lines, points and filled polygons of the drawing code enter the hidden-line engine.
#include <algorithm>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/StepOutOfSilhouette.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "topology/faces/Face.h"

// Lines of one drawn curve are this far apart in the count of pieces.
static constexpr int PIECE_STEP = 3;

double const* GContextVhlr::getCurveParams(double const params[2]) {
  std::copy_n(params, 2, m_curveParams);
  m_curvePieceIndex += PIECE_STEP;
  return m_curveParams;
}

bool GContextVhlr::canTraceLines() {
  if (!m_disableLines) return bool(m_processor);
  if (getExport()) exportEnt(/*node=*/nullptr);
  return false;
}

static bool isBent(GFace const* face) {
  bool isStraight = false;
  return face && !face->isPlanar() && !face->faceHasStraightSilhouettes(&isStraight) && !isStraight;
}

// Facets of a bent face contain its straight outlines. Others they hide, most of all beyond a seam, and the edge between two
// such faces where it is nearly an outline.
bool GContextVhlr::isHiddenByFacets(GLineAttrVhlr const& attr) const {
  if (attr.getLineType() == VhlrLineSilhouette) return isBent(m_crFace);
  return attr.getLineType() == VhlrLineEdge && m_crEdge && isBent(m_crEdge->getFace(0)) && isBent(m_crEdge->getFace(1));
}

// From the model into the body that is drawn there.
static bool moveIntoBody(Trf const* place, XYZ& pnt, XYZ& toViewer) {
  if (!place) return true;
  Trf back = *place;
  if (back.invert()) return false;
  back.transformPoint(pnt);
  back.transformVector(toViewer);
  return true;
}

// The greater reach of the two faces: the bend beside the seam may tell too little of the one in front. But no further than they
// come towards the viewer, for what touches them there hides the seam.
static double findReachBesideSeam(GEdge const& seam, Trf const* place, XYZ pnt, XYZ toViewer) {
  if (!moveIntoBody(place, pnt, toViewer)) return 0;
  double reach = 0, depth = 0;
  for (int const side : {0, 1}) {
    auto const& face = static_cast<Face const&>(*seam.getFace(side));
    reach = std::max(reach, findReachBesideSeam(face, toViewer, pnt));
    depth = std::max(depth, findDepthInFront(face, toViewer, pnt));
  }
  return std::min(reach, depth) / toViewer.length();
}

// The filling of a bent face lies on the face, but behind its facets where it bends inwards: these would hide it, most of all
// where they are seen obliquely. However large the drawing, they are no finer than the stored points of the edges.
void GContextVhlr::lineToPage(GLineAttrVhlr const& attr, double const pnt[3], double out[3]) {
  constexpr double MARGIN = 2, EDGE_MARGIN = 12;  // edges use up their tolerance, coarser facets don't
  // Less than half a thin wall. Nearly flat faces reach any distance, and their seams would be seen through all in between.
  constexpr double MAX_REACH = 0.125;
  XYZ raised(pnt);
  bool const isOnBentFace = attr.getLineType() == VhlrLineFaceFilling && attr.m_faceId == 0;
  if (isOnBentFace || isHiddenByFacets(attr)) {
    XYZ toViewer;
    SilhouetteViewInfo(*getGView(), /*convexOnly=*/true).getViewDirThroughPoint(pnt, toViewer);
    double const facetTol = LODManager::findFacetTol(getGeomContext()->lod), edgeTol = getDefaultTessTol();
    double lift = std::max(MARGIN * facetTol, EDGE_MARGIN * edgeTol);
    // Coarser pages don't show the gaps, and there a seam would be seen through what stands close in front of it.
    if (attr.getLineType() == VhlrLineEdge && facetTol < edgeTol)
      lift = std::clamp(findReachBesideSeam(*m_crEdge, getGeomContext()->localTrf, pnt, toViewer), lift, MAX_REACH);
    raised = raised + toViewer * lift;
  }
  localToPage(raised, out);
}

void GContextVhlr::drawLine(double const p0[3], double const p1[3], double const params[2]) {
  RefPtr<GLineAttrVhlr> attr = getOrCreateLineAttr();
  if (!canTraceLines()) return;
  if (isCoveredOutline(p0, p1)) attr = createLineAttr(m_crLinePattern.get(), /*isCoveredByOwnFace=*/true);
  XYZ from, to;
  lineToPage(*attr, p0, from);
  lineToPage(*attr, p1, to);
  double const* const range = getCurveParams(params);
  m_processor->traceLine(attr.get(), from, to, range[0], range[1]);
  ++m_numDrawnLines;
}

void GContextVhlr::drawPoint(double const pnt[3]) {
  if (!canTraceLines()) return;
  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  XYZ onPage;
  localToPage(pnt, onPage);
  m_processor->tracePoint(attr.get(), onPage);
  ++m_numDrawnLines;
}

// As a ring seen obliquely covers the far end of its inner outline.
static bool isCoveredByOwnFace(GView const& view, Trf const* place, Face const& face, XYZ pnt) {
  XYZ toViewer;
  SilhouetteViewInfo(view, /*convexOnly=*/true).getViewDirThroughPoint(pnt, toViewer);
  if (!moveIntoBody(place, pnt, toViewer)) return false;
  if (!stepOutOfSilhouette(face, toViewer, pnt)) return false;
  (void)toViewer.unit();
  Arr<double[2]> uvs;
  Arr<GEdge*> edges;
  Arr<double> edgeParams, params;
  GLine const sight(/*bounded=*/false, pnt, toViewer);
  intersectFaceWithLine(&face, &sight, &uvs, DOUBLE_EPS, /*checkContainment=*/true, &edges, &edgeParams, &params);
  return std::any_of(params.begin(), params.end(), [](double t) { return t > 0; });
}

bool GContextVhlr::isCoveredOutline(double const p0[3], double const p1[3]) {
  if (m_crLineType != VhlrLineSilhouette || !m_crFace) return false;
  XYZ const middle = (XYZ(p0) + XYZ(p1)) * 0.5;
  return isCoveredByOwnFace(*getGView(), getGeomContext()->localTrf, static_cast<Face const&>(*m_crFace), middle);
}

void GContextVhlr::drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2],
                                bool filled) {
  if (!canTraceLines()) return;
  if (filled) return drawFilledPolygon(points);
  int const count = points.size();
  if (count < 2) return;
  if (count == 2) return drawLine(points[0], points[1], params);

  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  m_xyzs.resize(count);
  for (int i = 0; i < count; ++i) lineToPage(*attr, points[i], m_xyzs[i]);
  RefPtr<GLineAttrVhlr> coveredAttr;
  auto const getAttr = [&](int i) {
    if (!isCoveredOutline(points[i - 1], points[i])) return attr.get();
    if (!coveredAttr) coveredAttr = createLineAttr(m_crLinePattern.get(), /*isCoveredByOwnFace=*/true);
    return coveredAttr.get();
  };
  double const* const range = getCurveParams(params);
  PumpFork& pump = m_processor->getForkPump();
  pump.reserve(count);
  // The ends lie inside the first and the last segment's share.
  double const step = (range[1] - range[0]) / (count - 1);
  double from = range[0] + step * fractions[0];
  double to = range[0] + step;
  for (int i = 1; i < count; ++i) {
    if (i == count - 1) to = range[1] - (1 - fractions[1]) * step;
    m_processor->forkLineToTrace(pump, getAttr(i), m_xyzs[i - 1], m_xyzs[i], from, to);
    from = to;
    to += step;
  }
  m_numDrawnLines += count;
  m_xyzs.clear();
}

void GContextVhlr::drawFilledPolygon(Arr<double[3]> const& points) {
  if (points.size() < 3) return;
  m_crFaceId = findCrFaceId();
  RefPtr<GPolymeshAttrVhlr> const attr = createPolymeshAttr();
  findPagePoints(points);
  m_processor->tracePolygon(attr.get(), m_xyzs, XYZ(0, 0, 1));
  m_numDrawnTraingles += points.size() - 2;
  m_xyzs.clear();
  m_crFaceId = 0;
}

void GContextVhlr::findPagePoints(Arr<double[3]> const& points) {
  m_xyzs.resize(points.size());
  for (int i = 0; i < points.size(); ++i) localToPage(points[i], m_xyzs[i]);
}
