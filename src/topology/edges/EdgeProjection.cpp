// The nearest points of edges.

#include <algorithm>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"
#include "topology/edges/ProjectPntToLinearEdge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

Err Edge::projectPnt(double const* pnt, double* t, EdgePnt* edgePnt, double* dist) const {
  return projectPntWithCachedCurve(pnt, t, edgePnt, dist, /*cache=*/nullptr);
}

Err Edge::projectUVPnt(GFace const* face, double const* uv, double* t, double* dist,
                       EdgeProjectPntCurveCacheInfo* cache) const {
  if (!face || !uv) return ERR_FAILURE;
  XYZ pnt;
  face->evaluate(uv, pnt, /*d1=*/nullptr, /*d2=*/nullptr, /*normal=*/nullptr);
  return projectPntWithCachedCurve(pnt, t, /*edgePnt=*/nullptr, dist, cache) ? ERR_FAILURE : ERR_SUCCESS;
}

namespace {

struct Nearest {
  double t = UNSET_DOUBLE;
  double dist = UNSET_DOUBLE;
};

// Makes the record one of this edge. False: it knows that the edge has no curve.
bool bindCache(Edge const& edge, EdgeProjectPntCurveCacheInfo* cache) {
  if (cache->m_pEdge && cache->m_pEdge != &edge) {
    A_WARN(5,
           "EdgeProjectPntCurveCacheInfo refers to another edge; caller should clear the EdgeProjectPntCurveCacheInfo "
           "before using it for a different edge; resetting the EdgeProjectPntCurveCacheInfo and proceeding.");
    cache->clear();
  }
  if (cache->m_pEdge) return !!cache->m_pCurve;
  if (cache->m_pCurve) {
    A_WARN(5, "EdgeProjectPntCurveCacheInfo had a null edge but a non-null curve; investigation needed.");
    cache->m_pCurve.reset();
  }
  cache->m_pEdge = &edge;
  return true;
}

// In stored order, whichever way the loops run.
Owner<GCurve> makeCurve(Edge const& edge) {
  int const side = edge.getFace(0) ? 0 : 1;
  Owner<GCurve> curve = edge.convertToCrv(edge.getFace(side), /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                          /*orientAlongEdge=*/false, /*noLineOrArcFit=*/true);
  if (curve && !edge.runsWithLoop(side)) curve->flip();
  return curve;
}

Err projectToCurve(Edge const& edge, GCurve const& curve, XYZ const& pnt, Nearest* nearest) {
  double t = 0, dist = 0;
  if (curve.projectPoint(pnt, /*foot=*/nullptr, &t, /*normalized=*/true, &dist, /*inside=*/nullptr,
                         /*extended=*/true)) {
    return ERR_FAILURE;
  }
  if (t <= DOUBLE_EPS || t >= 0.999999999) {
    t = t <= DOUBLE_EPS ? 0 : 1;
    XYZ end;
    if (edge.evalxyz(t, end, /*d1=*/nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
    dist = vecDist(pnt, end);
  }
  *nearest = {t, dist};
  return ERR_SUCCESS;
}

// Falls through zero where the edge is nearest to the point.
class ProjectPntsesFindRoot : public BracketedRoot {
 public:
  ProjectPntsesFindRoot(Edge const& edge, XYZ const& pnt) : m_edge(edge), m_pnt(pnt) {}

  Err f(double t, double* value) override {
    if (!value) return A_FAIL(ERR_FAILURE, 5, "Null output argument for ProjectPntsesFindRoot::f");
    XYZ pnt, d1;
    if (m_edge.evalxyz(t, pnt, d1, /*d2=*/nullptr)) return ERR_FAILURE;
    *value = vecDot(m_pnt - pnt, d1);
    return ERR_SUCCESS;
  }

 private:
  Edge const& m_edge;
  XYZ m_pnt;
};

// Takes the edge's place at t if it is nearer. The stored run tells which place is; with refinement the distance is that
// of the true edge.
Err evalTAndSetMin(Edge const& edge, XYZ const& pnt, double t, bool refine, Nearest* nearest) {
  bool const isEnd = t == 0 || t == 1;
  XYZ place;
  if (isEnd ? edge.getEdgePntXyz(t == 0 ? 0 : edge.numPnts() - 1, place)
            : edge.evalxyz(t, place, /*d1=*/nullptr, /*d2=*/nullptr)) {
    return ERR_FAILURE;
  }
  double const dist = vecDist(pnt, place);
  if (!(dist < nearest->dist)) return ERR_SUCCESS;
  *nearest = {t, dist};
  if (!refine || isEnd) return ERR_SUCCESS;

  EdgePnt refined;
  if (evalRefinedEdgePoint(&edge, t, &refined, /*refinementCurve=*/nullptr, /*refineParam=*/true)) {
    A_WARN(5, "evalRefinedEdgePoint failed in evalTAndSetMin.");
  }
  int const side = edge.getFace(0) ? 0 : 1;
  edge.getFace(side)->evaluate(refined[side], place);
  nearest->dist = std::min(dist, vecDist(pnt, place));
  return ERR_SUCCESS;
}

// Looks at the ends and wherever the distance has a minimum between two stored points.
Err searchAlongEdge(Edge const& edge, XYZ const& pnt, Nearest* nearest) {
  for (double const end : {0.0, 1.0}) {
    if (evalTAndSetMin(edge, pnt, end, /*refine=*/false, nearest)) return ERR_FAILURE;
  }
  ProjectPntsesFindRoot function(edge, pnt);
  double before = 0, value = 0;
  if (function.f(0, &value)) return ERR_FAILURE;
  for (int i = 1, n = edge.numPnts(); i < n; ++i) {
    double const t = static_cast<double>(i) / (n - 1), previous = static_cast<double>(i - 1) / (n - 1);
    before = value;
    if (function.f(t, &value)) return ERR_FAILURE;
    if (!(before >= 0 && value < 0)) continue;
    double root = 0;
    Nearest candidate;
    if (function.solve(t, previous, &root) || evalTAndSetMin(edge, pnt, root, /*refine=*/true, &candidate)) {
      return ERR_FAILURE;
    }
    if (candidate.dist < nearest->dist) *nearest = candidate;
  }
  return ERR_SUCCESS;
}

// Projects the point onto the surface, near a place that is known. The edge may run in another period than the one that
// the surface answers in, and at a pole every angle names the same point.
Err projectNearby(Surface const& surface, XYZ const& pnt, UV const& known, double* uv, double* dist) {
  Err err = surface.projectPntToSurfwGuess(pnt, uv, dist, known);
  if (err && err != ERR_SINGULAR) err = surface.projectPntToSurf(pnt, uv, dist);
  if (err && err != ERR_SINGULAR) {
    return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed as a backup to projectPntToSurfwGuess.");
  }
  for (int i : {0, 1}) {
    double period = 0;
    if (surface.isParamCyclic(i, &period)) uv[i] = putInRange(uv[i], known[i], period);
  }
  return ERR_SUCCESS;
}

// For a point on the edge: its own place on both surfaces is more accurate than the stored run. A failure changes
// nothing.
Err refineProjectedPnt(XYZ const& pnt, Edge const& edge, Nearest* nearest, EdgePnt* edgePnt) {
  Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
  if (face0 && face1 && face0->surfaceType() == SURF_TYPE_PLANE && face1->surfaceType() == SURF_TYPE_PLANE) {
    return ERR_SUCCESS;
  }
  EdgePnt refined = *edgePnt;
  Nearest result = *nearest;
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    if (!face) continue;
    Surface const* const surface = face->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    double dist = 0;
    if (projectNearby(*surface, pnt, (*edgePnt)[side], refined[side], &dist)) return ERR_FAILURE;
    result.dist = std::min(result.dist, dist);
  }
  if (refineEdgeParamFromEdgePnt(&edge, &refined, &result.t)) return ERR_FAILURE;
  *nearest = result;
  *edgePnt = refined;
  return ERR_SUCCESS;
}

}

Err Edge::projectPntWithCachedCurve(double const* pnt, double* t, EdgePnt* edgePnt, double* dist,
                                    EdgeProjectPntCurveCacheInfo* cache) const {
  if (dist) *dist = 0;
  if (!pnt || (!m_face[0] && !m_face[1])) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::projectPnt.");
  }
  EdgeProjectPntCurveCacheInfo ownCache;
  if (!cache) cache = &ownCache;
  bool const mayHaveCurve = bindCache(*this, cache);

  if (numPnts() == 2) {
    XYZ start, end;
    if (evalxyz(0, start, /*d1=*/nullptr, /*d2=*/nullptr) || evalxyz(1, end, /*d1=*/nullptr, /*d2=*/nullptr)) {
      return ERR_FAILURE;
    }
    return projectPntToLinearEdge(this, start, end, pnt, t, edgePnt, dist);
  }

  if (mayHaveCurve && !cache->m_pCurve) cache->m_pCurve = makeCurve(*this);
  Nearest nearest;
  bool const isOnCurve = cache->m_pCurve && !projectToCurve(*this, *cache->m_pCurve, pnt, &nearest);
  if (!isOnCurve && searchAlongEdge(*this, pnt, &nearest)) return ERR_FAILURE;

  if (edgePnt) {
    if (evalUV(nearest.t, edgePnt)) return ERR_FAILURE;
    if (!isOnCurve && nearest.dist < TessEpsCntrl().getVertexEps()) {
      (void)refineProjectedPnt(pnt, *this, &nearest, edgePnt);  // what the search found is good enough
    }
  }
  if (t) *t = nearest.t;
  if (dist) *dist = nearest.dist;
  return ERR_SUCCESS;
}
