/*
 * Finds where a curve meets the boundary edges of a face and gathers these places as vertices
 * shared by the curves of one split. intersectCurveWithFaceEdges takes the edges one by one, turns
 * each meeting point into a vertex, records the edge there and notes the curve's parameter;
 * addVertexAtEndOfCurve does the same for a curve end, without an edge. A point close to an
 * existing vertex is joined to it, so a curve through a corner gets one crossing while both edges
 * are recorded.
 */
#include "intersection/faceSplitting/ProjectedCurveCrossings.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "curves/crossings/IntersectCurves.h"
#include "intersection/faceSplitting/ProjectedCurveIntersectionRefiner.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SplitFaceWithCurves";

// Vertices

Err VerticesOnFace::findOrAdd(XYZ const& pnt, int* vertexIdx) {
  bool isNew;
  findOrAddVertexInfo2d(pnt, m_vertices, getVertexEps(), vertexIdx, &isNew);
  // m_uvs grows together with m_vertices, so one index serves both. The entry is appended before
  // the projection runs, which keeps them in step even if it fails.
  return isNew ? m_face->projectPntToSurf(pnt, m_uvs.emplace_back()) : ERR_SUCCESS;
}

Err VerticesOnFace::addPntOnEdge(int vertexIdx, PntOnEdge const& pnt) {
  return m_vertices[vertexIdx].addPntOnEdge(pnt, getVertexEps());
}

Err VerticesOnFace::addPntOnInnerEdge(int vertexIdx, Edge* edge, double edgeParam) {
  UV const& uv = getUV(vertexIdx);
  return addPntOnEdge(vertexIdx, PntOnEdge(edge, edgeParam, EdgePnt(uv, uv)));
}

// Along one curve

void ProjectedCurveCrossings::add(double param, int vertexIdx) {
  // Of crossings at 0.99 and 1.0 on one vertex the reduction keeps 0.99, but the range still
  // reaches 1.0.
  m_range[0] = std::min(m_range[0], param);
  m_range[1] = std::max(m_range[1], param);
  m_crossings.push_back({param, vertexIdx});
}

void ProjectedCurveCrossings::sortAndReduce() {
  std::stable_sort(m_crossings.begin(), m_crossings.end(),
                   [](Crossing const& a, Crossing const& b) { return a.param < b.param; });
  // std::unique compares neighbours and therefore needs the sorted order. Vertices 3, 3, 5, 3
  // become 3, 5, 3: a curve that comes back to a vertex keeps both visits.
  auto const last = std::unique(m_crossings.begin(), m_crossings.end(),
                                [](Crossing const& a, Crossing const& b) { return a.vertexIdx == b.vertexIdx; });
  m_crossings.erase(last, m_crossings.end());
}

Err intersectAndRefineCurves(GCurve const* curve1, GCurve const* curve2,
                             ProjectedCurveIntersectionRefiner const* refiner, char const* caller,
                             CurveCurveCrossings* crossings) {
  constexpr bool WITHIN_BOUNDS = true, NORMALIZED = false;
  Arr<double>&params1 = crossings->params1, &params2 = crossings->params2;
  if (intersectCurves(curve1, curve2, WITHIN_BOUNDS, WITHIN_BOUNDS, NORMALIZED, NORMALIZED, &params1, &params2,
                      &crossings->points) == CSR_FAILURE)
    return A_FAIL(ERR_FAILURE, 5, "intersectCurves failed in %s.", caller);
  bool const areLines = curve1->curveType() == GCT_LINE && curve2->curveType() == GCT_LINE;
  if (refiner && !params1.empty() && !areLines &&
      refiner->refineIntersections(curve1, curve2, WITHIN_BOUNDS, WITHIN_BOUNDS, NORMALIZED, NORMALIZED, &params1,
                                   &params2, &crossings->points)) {
    A_WARN(5, "Curve intersection cannot be refined; using unrefined values.");
  }
  // Callers read the three arrays with one index, and the refiner may have changed them, so the
  // sizes are compared after it has run.
  if (params1.size() != params2.size() || params1.size() != crossings->points.size())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistent array sizes.");
  return ERR_SUCCESS;
}

// With the boundary

// Of an edge that lies along the curve only the ends count.
static Err findEndsOnCurve(GCurve const* edgeCurve, GCurve const* curve, double eps, CurveCurveCrossings* crossings) {
  for (int end : {0, 1}) {
    XYZ pnt;
    edgeCurve->getEnd(end, pnt);
    double param, dist;
    bool isInside;
    if (curve->projectPoint(pnt, /*foot=*/nullptr, &param, /*normalized=*/false, &dist, &isInside, /*extended=*/true))
      return A_FAIL(ERR_FAILURE, 5, "projectPoint failed in intersectCurveWithFaceEdges.");
    // On a curve from 2 to 8, an edge that runs along it from 5 to 12 yields the end at 5 alone;
    // the foot of the other lies beyond the curve.
    if (!isInside) continue;
    // Written as a negation so that a NaN distance is refused as well.
    if (!(dist < eps)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectCurveWithFaceEdges.");
    crossings->params1.append(edgeCurve->getEndParam(end));
    crossings->params2.append(param);
    crossings->points.append(pnt);
  }
  return ERR_SUCCESS;
}

static Err addBoundaryEdgeToVertex(Edge* edge, double edgeParam, XYZ const& pnt, int vertexIdx,
                                   VerticesOnFace& vertices) {
  Face const* const face = vertices.getFace();
  int const side = edge->getSide(face);
  PntOnEdge pntOnEdge(edge, edgeParam, EdgePnt());
  // Taken from the vertex, not from the edge, so that edges meeting there agree on their
  // parameters on this face.
  pntOnEdge.m_edgePnt.set(side, vertices.getUV(vertexIdx));
  if (Face const* const otherFace = edge->getOtherFace(face)) {
    EdgePnt guess;
    if (edge->evalUV(edgeParam, &guess)) return A_FAIL(ERR_FAILURE, 5, "Error evaluating edge.");
    UV uv;
    bool const isFound = !otherFace->getSurface()->projectPntToSurfwGuess(pnt, uv, /*dist=*/nullptr, guess[1 - side]);
    // The point evaluated on the edge serves as the starting guess and, if the projection fails,
    // as the result.
    pntOnEdge.m_edgePnt.set(1 - side, isFound ? uv : UV(guess[1 - side]));
  }
  if (vertices.addPntOnEdge(vertexIdx, pntOnEdge))
    return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in intersectCurveWithFaceEdges.");
  return ERR_SUCCESS;
}

Err intersectCurveWithFaceEdges(GCurve const* curve, CurvesOfEdges const& curvesOfEdges, VerticesOnFace& vertices,
                                ProjectedCurveIntersectionRefiner const* refiner, ProjectedCurveCrossings* crossings) {
  for (auto const& [edge, edgeCurve] : curvesOfEdges) {
    if (!edge || edge->getSide(vertices.getFace()) < 0 || !edgeCurve || !edgeCurve->isBound())
      return A_FAIL(ERR_FAILURE, 5, "Null edge or null or unbounded curve.");
    CurveCurveCrossings found;
    TessEpsCntrl const& tols = vertices.getTols();
    // Coincident curves share a whole stretch instead of single points, so this test comes before
    // the intersection.
    if (curvesAreCoincident(edgeCurve, curve, /*transform=*/nullptr, /*mapValid=*/nullptr, /*paramMap=*/nullptr,
                            &tols)) {
      if (findEndsOnCurve(edgeCurve, curve, vertices.getVertexEps(), &found)) return ERR_FAILURE;
    } else if (intersectAndRefineCurves(edgeCurve, curve, refiner, "intersectCurveWithFaceEdges", &found)) {
      return ERR_FAILURE;
    }
    for (int i = 0; i < found.points.size(); ++i) {
      XYZ const pnt = found.points[i];
      int vertexIdx;
      if (vertices.findOrAdd(pnt, &vertexIdx))
        return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in intersectCurveWithFaceEdges.");
      // Places on an edge are given from 0 to 1, where 0 and 1 are its ends. The crossing below
      // keeps the raw parameter, because the splitting curve is later bounded and evaluated by raw
      // ones.
      double const edgeParam = edgeCurve->normalizeParam(found.params1[i]);
      if (addBoundaryEdgeToVertex(edge, edgeParam, pnt, vertexIdx, vertices)) return ERR_FAILURE;
      crossings->add(found.params2[i], vertexIdx);
    }
  }
  crossings->sortAndReduce();
  return ERR_SUCCESS;
}

// At an end inside the face

Err addVertexAtEndOfCurve(GCurve const* curve, int end, VerticesOnFace& vertices, ProjectedCurveCrossings* crossings) {
  XYZ pnt;
  curve->getEnd(end, pnt);
  int vertexIdx;
  if (vertices.findOrAdd(pnt, &vertexIdx))
    return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in addVertexAtEndOfCurve.");
  crossings->add(curve->getEndParam(end), vertexIdx);
  // The new crossing was appended last, though at the start of the curve it belongs first.
  crossings->sortAndReduce();
  return ERR_SUCCESS;
}
