#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/edgeCrossings/EdgeHeights.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

Err edgeSurfIntIsTouchingPoint(Edge const* edge, double param, EdgePnt const* pnt, Surface const* surface,
                               double const* surfUV, TessEpsCntrl const* tols, bool* touching) {
  if (touching) *touching = false;
  if (!edge || !pnt || !surface || !surfUV || !tols || !touching)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for edgeSurfIntIsTouchingPoint.");
  if (edge->numPnts() == 2 && surface->surfaceType() == SURF_TYPE_PLANE) return ERR_SUCCESS;

  XYZ dir, normal;
  EdgePntVec pntVec;
  if (edge->evalRefinedDir(param, pnt, -1, dir, &pntVec, nullptr)) return ERR_FAILURE;
  double D1[2][3], D2[2][2][3];
  surface->evaluate(surfUV, nullptr, D1, D2, normal);
  if (!vecsAreOrthogonal(dir, normal)) return ERR_SUCCESS;
  double edgeCurvature = 0, surfCurvature = 0;
  if (computeEdgeSurfNormalCurvatures(edge, param, *pnt, surface, surfUV, *tols, &edgeCurvature, &surfCurvature,
                                      nullptr, dir, &pntVec, D1, D2, normal)) {
    return ERR_FAILURE;
  }
  *touching = std::abs(edgeCurvature - surfCurvature) > 2 * tols->getVertexEps();
  return ERR_SUCCESS;
}

namespace {

// A plane scan that finds all stored points in the plane doesn't know the edge between them.
CompareSetResult intersectWithPlane(Edge const& edge, Plane const& plane, TessEpsCntrl const& tols, bool dropTouching,
                                    Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts, Arr<double[2]>* surfUVs) {
  int const numParams = edgeParams ? edgeParams->size() : 0, numPnts = edgePnts ? edgePnts->size() : 0;
  int const numUVs = surfUVs ? surfUVs->size() : 0;
  CompareSetResult const result = intersectEdgeWithPlane(&edge, &plane, &tols, dropTouching, edgeParams, edgePnts,
                                                         surfUVs, /*coplanarTol=*/tols.getVertexEps());
  if (result != CSR_WHOLE_A) return result;
  if (edgeParams) edgeParams->resize(numParams);
  if (edgePnts) edgePnts->resize(numPnts);
  if (surfUVs) surfUVs->resize(numUVs);
  bool lies = false;
  if (edgeLiesInSurface(&edge, &plane, &tols, &lies)) return CSR_DISJOINT;
  if (lies) return CSR_WHOLE_A;
  return intersectEdgeWithPlane(&edge, &plane, &tols, dropTouching, edgeParams, edgePnts, surfUVs, /*coplanarTol=*/-1);
}

// The edge's point at a parameter, on each face the nearest one to a point in space.
Err getProjectedPnt(Edge const& edge, double param, double const* xyz, EdgePnt* pnt) {
  EdgePnt stored;
  if (edge.evalUV(param, &stored)) return ERR_FAILURE;
  *pnt = stored;
  for (int side = 0; side < 2; ++side) {
    Face const* const face = edge.getFace(side);
    if (!face) continue;
    if (!face->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
    double dist = 0;
    Err const err = face->getSurface()->projectPntToSurfwGuess(xyz, (*pnt)[side], &dist, stored[side]);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// In closed form. False: the edge is no arc, or the intersection failed.
bool intersectArcWithCylinder(Edge const& edge, Surface const& cylinder, Arr<EdgeSurfaceHit>* hits,
                              CompareSetResult* result) {
  Owner<GCurve> const arc = edge.convertToCrv(nullptr, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                              /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
  if (!arc || arc->curveType() != GCT_ARC) return false;
  Arr<double[2]> uvs;
  Arr<double> params;
  Arr<double[3]> pnts;
  Err err = ERR_SUCCESS;
  *result =
      intersectSurfWithCurve(&cylinder, arc.get(), /*bounded=*/true, /*normalized=*/true, &uvs, &params, &pnts, &err);
  if (*result == CSR_FAILURE || err) return false;
  if (*result != CSR_POINTS) return true;
  if (params.empty()) *result = A_FAIL(CSR_FAILURE, 5, "Inconsistent return from intersectSurfWithCurve.");
  for (int i = 0; i < params.size(); ++i) {
    EdgeSurfaceHit hit{params[i], EdgePnt(), uvs[i]};
    if (getProjectedPnt(edge, hit.param, pnts[i], &hit.pnt)) {
      *result = CSR_FAILURE;
      break;
    }
    hits->append(hit);
  }
  return true;
}

// Intersects each chord of the edge's stored run and moves what it finds onto the true edge.
class EdgeChordScanner {
 public:
  EdgeChordScanner(Edge const& edge, Surface const& surface, TessEpsCntrl const& tols, bool dropTouching,
                   Arr<EdgeSurfaceHit>* hits)
      : m_edge(edge),
        m_surface(surface),
        m_heights(edge, surface),
        m_tols(tols),
        m_vertexEps(tols.getVertexEps()),
        m_dropTouching(dropTouching),
        m_hits(hits) {}

  CompareSetResult scan() {
    int const numPnts = m_edge.numPnts();
    XYZ start, end;
    if (numPnts < 2) return CSR_WHOLE_A;  // nothing leaves the surface
    if (m_edge.getEdgePntXyz(0, 0, start)) return CSR_FAILURE;
    bool liesInSurface = true;
    GLine chord;
    bool const followsEdge = numPnts > 2 && hasQuickProjection(m_surface);
    EdgeHeights::Stop before, after;
    if (followsEdge) before = m_heights.getStoredStop(0);
    for (int i = 1; i < numPnts; ++i, start = end, before = after) {
      if (followsEdge) after = m_heights.getStoredStop(i);
      if (m_edge.getEdgePntXyz(i, 0, end) || chord.setEnds(start, end)) return CSR_FAILURE;
      Err err = ERR_SUCCESS;
      CompareSetResult const result = intersectSurfWithCurve(&m_surface, &chord, /*bounded=*/true, /*normalized=*/true,
                                                             &m_chordUVs, &m_fractions, nullptr, &err);
      if (err && err != ERR_SINGULAR)
        return A_FAIL(CSR_FAILURE, 5, "intersectSurfWithCurve failed in intersectEdgeWithSurface.");
      if (result == CSR_WHOLE_A) continue;
      liesInSurface = false;
      if (result != CSR_DISJOINT)
        for (int j = 0; j < m_fractions.size(); ++j) addHit(i, m_fractions[j], m_chordUVs[j]);
      if (followsEdge) addMissedHits(before, after);
    }
    return !m_pnts.empty() ? CSR_POINTS : liesInSurface ? CSR_WHOLE_A : CSR_DISJOINT;
  }

 private:
  void addHit(int chord, double fraction, UV const& surfUV) {
    EdgeSurfaceHit hit = EdgeSurfaceHit::onChord(m_edge, chord, fraction);
    hit.surfUV = surfUV;
    EdgeSurfaceHit const approximate = hit;
    if (refineEdgeSurfaceIntersection(&m_edge, &m_surface, &hit.pnt, hit.surfUV, &hit.param)) {
      if (!isConsistent(approximate)) return;
      hit = approximate;
    }
    if (!hit.isBeyondEnds(m_edge, m_vertexEps)) addNewHit(hit);
  }

  void addNewHit(EdgeSurfaceHit const& hit) {
    XYZ pnt;
    m_surface.evaluate(hit.surfUV, pnt);
    for (XYZ const& other : m_pnts)
      if (vecDist(pnt, other) <= m_vertexEps) return;
    if (m_dropTouching && isTouching(hit)) return;
    m_pnts.append(pnt);
    m_hits->append(hit);
  }

  // Others would have to be searched for the nearest point at each step.
  static bool hasQuickProjection(Surface const& surface) {
    SurfaceType const type = surface.surfaceType();
    return type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF || type == SURF_TYPE_SURFREV;
  }

  // Where the edge crosses the surface between two stored points although its chord doesn't.
  void addMissedHits(EdgeHeights::Stop const& start, EdgeHeights::Stop const& end) {
    for (EdgeSurfaceHit const& hit : *m_hits)
      if (hit.param >= start.param - DOUBLE_EPS && hit.param <= end.param + DOUBLE_EPS) return;
    EdgeHeights::Stop turn;
    if (!m_heights.findTurn(start, end, &turn))
      turn = end;
    else if ((start.height < 0) == (end.height < 0) && std::abs(turn.height) <= m_vertexEps)
      return;  // it only touches the surface
    EdgeSurfaceHit hit;
    if (m_heights.findCrossing(start, turn, &hit)) addNewHit(hit);
    if (m_heights.findCrossing(turn, end, &hit)) addNewHit(hit);
  }

  // Whether the point is near enough on all faces to stand although it could not be refined.
  bool isConsistent(EdgeSurfaceHit const& hit) const {
    XYZ surfPnt, facePnt;
    m_surface.evaluate(hit.surfUV, surfPnt);
    for (int side = 0; side < 2; ++side) {
      if (!m_edge.getFace(side)) continue;
      m_edge.getFace(side)->evaluate(hit.pnt[side], facePnt);
      if (vecDist(facePnt, surfPnt) > m_vertexEps) return false;
    }
    return true;
  }

  bool isTouching(EdgeSurfaceHit const& hit) const {
    bool touching = false;
    if (edgeSurfIntIsTouchingPoint(&m_edge, hit.param, &hit.pnt, &m_surface, hit.surfUV, &m_tols, &touching))
      A_WARN(5, "Proceeding despite failure of edgeSurfIntIsTouchingPoint.");
    return touching;
  }

  Edge const& m_edge;
  Surface const& m_surface;
  EdgeHeights const m_heights;
  TessEpsCntrl const& m_tols;
  double m_vertexEps;
  bool m_dropTouching;
  Arr<EdgeSurfaceHit>* m_hits;
  Arr<XYZ> m_pnts;  // of the hits
  // What the present chord gave.
  Arr<double[2]> m_chordUVs;
  Arr<double> m_fractions;
};

}

CompareSetResult intersectEdgeWithSurface(Edge const* edge, Surface const* surface, TessEpsCntrl const* tols,
                                          Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts, Arr<double[2]>* surfUVs,
                                          bool append, bool dropTouching) {
  if (!append) {
    if (edgeParams) edgeParams->clear();
    if (edgePnts) edgePnts->clear();
    if (surfUVs) surfUVs->clear();
  }
  if (!edge || !surface || !tols) return A_FAIL(CSR_FAILURE, 5, "Invalid input for intersectEdgeWithSurface.");

  if (surface->surfaceType() == SURF_TYPE_PLANE) {
    Plane const* const plane = surfaceCast<Plane>(surface);
    if (!plane) return A_FAIL(CSR_FAILURE, 5, "Inconsistency between surfaceType and downcast.");
    return intersectWithPlane(*edge, *plane, *tols, dropTouching, edgeParams, edgePnts, surfUVs);
  }
  bool lies = false;
  if (edgeLiesInSurface(edge, surface, tols, &lies)) {
    A_WARN(
        5,
        "edgeLiesInSurface failed in intersectEdgeWithSurface; proceeding with the assumption that the edge does not "
        "lie in the surface.");
  }
  if (lies) return CSR_WHOLE_A;

  Arr<EdgeSurfaceHit> hits;
  CompareSetResult result = CSR_FAILURE;
  bool const mayBeArcOnCylinder = !dropTouching && edge->is3DArc() && surface->surfaceType() == SURF_TYPE_CYLSURF;
  if (!mayBeArcOnCylinder || !intersectArcWithCylinder(*edge, *surface, &hits, &result))
    result = EdgeChordScanner(*edge, *surface, *tols, dropTouching, &hits).scan();
  appendHits(hits, edgeParams, edgePnts, surfUVs);
  return result;
}
