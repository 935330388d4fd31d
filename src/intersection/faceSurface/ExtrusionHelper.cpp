/*
 * Cuts the face with one strip per curve, a ruled face between two shifted copies of that curve.
 * The constructor measures how far the face reaches along the extrusion direction; only if it
 * succeeds is there a geometry to hold the strips. For each strip, start points are gathered from
 * the boundary of the face and then from the lines through the strip's two end vertices, and the
 * curves are traced from them. The result for the latest vertex line is kept, so taking the strips
 * in ascending order works out each shared line once.
 */
#include "intersection/faceSurface/ExtrusionHelper.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"
#include "intersection/faceSurface/TraceXSegs.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceInt";

// By which the strips reach beyond the face.
static double const EXTRUSION_MARGIN = 0.5;

static void getOutlineExtentAlongDir(Outline const& box, XYZ const& origin, XYZ const& unitDir, double* minDist,
                                     double* maxDist) {
  *minDist = UNSET_DOUBLE;
  *maxDist = -UNSET_DOUBLE;
  // The extremes of a box along a direction lie at its corners. The distances are signed: corners
  // from 2 below the origin to 3 above it give -2 and 3.
  for (int k = 0; k < 8; ++k) {
    double const dist = vecDot(box.getCorner(k) - origin, unitDir);
    *minDist = std::min(*minDist, dist);
    *maxDist = std::max(*maxDist, dist);
  }
}

ExtrusionHelper::ExtrusionHelper(Face const* face, Arr<GCurve const*> const* curves, TessEpsCntrl const* tessEpsCntrl,
                                 Plane const& plane)
    : m_pDomainFace(face), m_pCurves(curves), m_pTessEpsCntrl(tessEpsCntrl), m_extrusionDir(plane.getNorm()) {
  if (!face || !face->getSurface()) {
    A_WARN(5, "Invalid input");
    return;
  }
  Outline box;
  // The direction has to be of unit length before distances are measured along it. On failure
  // m_constructedOK stays false.
  if (m_extrusionDir.unit() || face->computeBBox(*tessEpsCntrl, &box)) return;
  getOutlineExtentAlongDir(box, plane.getOrigin(), m_extrusionDir, &m_minDist, &m_maxDist);
  // An extent of -2 to 3 becomes -2.5 to 3.5. A flat face parallel to the plane, with no extent of
  // its own, still gets a strip of height 1.
  m_minDist -= EXTRUSION_MARGIN;
  m_maxDist += EXTRUSION_MARGIN;
  m_oGeom.reset(new Geometry(*tessEpsCntrl));
  m_constructedOK = true;
}

ExtrusionHelper::~ExtrusionHelper() = default;

Err ExtrusionHelper::intersectStrip(int i, OwnerArr<GCurve>& pieces, bool omitTouchingPnts) {
  pieces.clear();
  Face* stripFace;
  Arr<EdgePntVec> startPnts;
  // The order matters: the start points need the strip face, and the tracing needs both. The first
  // failure skips the rest.
  if (createStripFace(i, &stripFace) || findStripStartPoints(i, stripFace, startPnts, omitTouchingPnts) ||
      traceCurvesFromEPVs(m_pDomainFace, stripFace->getSurface(), *m_pTessEpsCntrl, startPnts, &pieces)) {
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err ExtrusionHelper::createStripFace(int i, Face** stripFace) {
  *stripFace = nullptr;
  int const n = m_pCurves->size();
  // A gap in the chain, a null curve, has no strip and is refused like an index out of range.
  if (i < 0 || i >= n || !(*m_pCurves)[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid index");
  Owner<GCurve> bottom = (*m_pCurves)[i]->copy(), top = (*m_pCurves)[i]->copy();
  if (!bottom || !top || bottom->move(m_extrusionDir * m_minDist) || top->move(m_extrusionDir * m_maxDist))
    return A_FAIL(ERR_FAILURE, 5, "Invalid copy curves.");
  // Made before the top is flipped below, while both curves still run the same way.
  Owner<Surface> const surface = createRuledSurf_DEPRECATED(bottom.get(), top.get(), /*point1=*/nullptr,
                                                            /*point2=*/nullptr, /*envelope=*/false);
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Extrusion surface could not be created");

  // The side at vertex j has the same tag in both strips.
  Owner<GCurve> sides[2];
  for (int end = 0; end < 2; ++end) {
    XYZ pnts[2];
    bottom->getEnd(end, pnts[0]);
    top->getEnd(end, pnts[1]);
    // With n = 3, strip 0 tags its side at vertex 1 with 6 + 0 + 1 = 7, and strip 1 with 6 + 1 + 0
    // = 7. Bottoms take 0 to 2 and tops 3 to 5, so the ranges don't overlap.
    sides[end].reset(new GLine(pnts, 2 * n + i + end));
  }
  bottom->setTag(i);
  top->setTag(n + i);
  // The loop must run head to tail: along the bottom, up side 1, back along the top and down side
  // 0.
  top->flip();
  sides[0]->flip();
  CurveLoop loop;
  loop.appendOwned(std::move(bottom));
  loop.appendOwned(std::move(sides[1]));
  loop.appendOwned(std::move(top));
  loop.appendOwned(std::move(sides[0]));

  FaceHist const hist(DividedSurfaceAdditionalFaces, i, i);
  *stripFace = m_oGeom->addFace(&loop, *surface, &hist);
  return *stripFace ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Face could not be created");
}

// Where the intersection enters the strip: through the boundary of the face, or through a side of the strip.
Err ExtrusionHelper::findStripStartPoints(int i, Face const* stripFace, Arr<EdgePntVec>& startPnts,
                                          bool omitTouchingPnts) {
  startPnts.clear();
  Surface const* const stripSurface = stripFace->getSurface();
  if (!stripSurface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  Arr<Edge*> edges;
  Arr<double> edgeParams;
  Arr<EdgePnt> edgePnts;
  Arr<double[2]> surfUVs;
  Arr<double[3]> xyzPnts;
  crs::Set<Edge const*> coincEdges;
  if (intersectFaceBoundaryWithSurface(*m_pDomainFace, *stripSurface, *m_pTessEpsCntrl, &edges, &edgeParams, &edgePnts,
                                       &surfUVs, &xyzPnts, &coincEdges, omitTouchingPnts, &startPnts)) {
    return ERR_FAILURE;
  }
  // The boundary was met with the strip's surface, so points beyond the strip itself are dropped
  // here; those on its border stay. Going backwards keeps a removal from shifting entries that are
  // still to be visited.
  for (int k = startPnts.size() - 1; k >= 0; --k) {
    PntWithinState state;
    if (stripFace->isPntWithinFace(startPnts[k].m_pnt[1], m_pTessEpsCntrl->getVertexEps(), &state)) return ERR_FAILURE;
    if (state == PNT_OUTSIDE) startPnts.remove(k);
  }
  // Comes after the boundary points, since a place that already has a start point is skipped.
  for (int const j : {i, i + 1})
    if (addVertexLineStartPoints(j, i, stripSurface, startPnts)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err ExtrusionHelper::addVertexLineStartPoints(int j, int i, Surface const* stripSurface, Arr<EdgePntVec>& startPnts) {
  intersectVertexLine(j);
  if (m_vertexLineUVs.empty()) return ERR_SUCCESS;
  Arr<XYZ> known;
  // Compared in space, on the face. The call for the strip's second vertex also sees what the
  // first one added.
  for (EdgePntVec const& start : startPnts) m_pDomainFace->evaluate(start.m_pnt[0], known.extend());

  double const tol = m_pTessEpsCntrl->getVertexEps();
  for (int k = 0; k < m_vertexLineUVs.size(); ++k) {
    UV const uv = m_vertexLineUVs[k];
    XYZ pnt;
    m_pDomainFace->evaluate(uv, pnt);
    if (std::any_of(known.begin(), known.end(), [&](XYZ const& other) { return vecIsNull(pnt - other, tol); }))
      continue;
    // Noted before the directions are sought, so a second hit at the same place is skipped even if
    // this one yields no direction into the strip.
    known.append(pnt);
    if (findDirsIntoStrip(j, i, *stripSurface, uv, pnt, startPnts)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err ExtrusionHelper::findDirsIntoStrip(int j, int i, Surface const& stripSurface, UV const& faceUV, XYZ const& pnt,
                                       Arr<EdgePntVec>& startPnts) const {
  UV stripUV;
  double dist;
  if (stripSurface.projectPntToSurf(pnt, stripUV, &dist)) return ERR_FAILURE;
  // The vertex line runs along a side of the strip, so a hit on it has to lie on the strip's
  // surface within the tolerance.
  if (dist >= m_pTessEpsCntrl->getVertexEps()) return A_FAIL(ERR_FAILURE, 5, "Invalid intersection");
  XYZ innerDir;
  if (Err const err = findInnerDir(j, i, stripSurface, stripUV, &innerDir)) return err;

  Arr<EdgePntVec> dirs;
  Arr<double[3]> spaceDirs;
  if (findSurfIntDirs(m_pDomainFace->getSurface(), faceUV, &stripSurface, stripUV, &dirs, &spaceDirs))
    return A_FAIL(ERR_FAILURE, 5, "Failure in intersection direction computation");
  for (int k = 0; k < dirs.size(); ++k) {
    XYZ dir = spaceDirs[k];
    // With the inner direction (1,0,0), a direction (0.6,0,0.8) is kept, while (-0.6,0,-0.8) leads
    // out of the strip and (0,0,1) runs along its side. One place can give several start points.
    if (!dir.unit() && !vecsAreOrthogonalExact(dir, innerDir) && vecDot(dir, innerDir) >= 0) startPnts.append(dirs[k]);
  }
  return ERR_SUCCESS;
}

// On the strip, across its side at vertex j.
Err ExtrusionHelper::findInnerDir(int j, int i, Surface const& stripSurface, UV const& stripUV, XYZ* innerDir) const {
  XYZ normal, curvePnt, tangent;
  stripSurface.evaluate(stripUV, nullptr, nullptr, nullptr, normal);
  if (normal.unit()) return A_FAIL(ERR_FAILURE, 5, "Invalid extrusion surface");
  // This is tangent to the strip and square to its side, but its sign hangs on which way the
  // normal points. The curve's tangent settles that below.
  vecCross(m_extrusionDir, normal, *innerDir);
  if (innerDir->unit()) return A_FAIL(ERR_FAILURE, 5, "Invalid inner direction");
  (*m_pCurves)[i]->evaluate(/*normalized=*/true, j - i, curvePnt, tangent);
  if (tangent.unit()) return A_FAIL(ERR_FAILURE, 5, "Invalid curve derivative");
  // Without a component along the curve there is nothing to choose the sign by.
  if (vecsAreOrthogonalExact(*innerDir, tangent))
    return A_FAIL(ERR_FAILURE, 5, "Invalid case: curve direction and inner direction are orthogonal");
  bool const pointsAlongCurve = vecDot(*innerDir, tangent) > 0;
  // At the curve's start the way in is along the curve, at its end against it. For i = 2 and j = 3
  // the tangent is taken at 1, and a direction that points along the curve is turned round.
  if (pointsAlongCurve != (j == i)) *innerDir = -*innerDir;
  return ERR_SUCCESS;
}

void ExtrusionHelper::intersectVertexLine(int j) {
  if (j == m_vertexIdx) return;
  m_vertexIdx = j;
  // The last curve, and one before a gap in the chain, gives the vertex with its end.
  GCurve const* const next = j < m_pCurves->size() ? (*m_pCurves)[j] : nullptr;
  // Falling back on curve j - 1 needs j > 0 and a curve there. Both hold, as createStripFace has
  // accepted curve i and j is i or i + 1.
  XYZ vertex;
  if (next) {
    next->getEnd(0, vertex);
  } else {
    (*m_pCurves)[j - 1]->getEnd(1, vertex);
  }
  // Spans the same distances as the strips, so it coincides with their sides at this vertex.
  GLine const line(vertex + m_extrusionDir * m_minDist, vertex + m_extrusionDir * m_maxDist);
  (void)intersectFaceWithLine(m_pDomainFace, &line, &m_vertexLineUVs, *m_pTessEpsCntrl, /*checkContainment=*/true);
}
