/*
 * Puts two faces through a chain of tests, each of which can refuse the merge: activity, surface
 * types, coincidence with agreeing normals, a shared edge and, beyond planes, a usable map between
 * the parameters. Last, the stored boundary points of the second face are projected to the surface
 * of the first, unless the coincidence test has reported an exact match. The order of the
 * arguments matters, as the first face's boundary isn't measured.
 */
#include "faceops/queries/MergeCheckOptions.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceChecks.h"
#include "faceops/queries/FaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

static bool haveCommonEdge(Face const* first, Face const* second) {
  for (ConstEdgeLoopIter it(first); !it.isDone(); it.increment()) {
    if (it.data()->getOtherFace(first) == second) return true;
  }
  return false;
}

namespace {

enum class Verdict { NEAR, FAR, UNKNOWN };

// Each point after the first starts its search where the one before was found.
Verdict compareEdgeWithSurface(Edge const& edge, int side, Surface const& surface, double tol) {
  int const numPnts = edge.numPnts();
  UV uv;
  for (int i = 0; i < numPnts; ++i) {
    XYZ pnt;
    if (edge.getEdgePntXyz(i, side, pnt)) return Verdict::UNKNOWN;
    // A copy, because uv also receives the result of the search that starts from it.
    UV const guess = uv;
    double dist = 0;
    bool const hasGuess = i > 0 && numPnts > 2;
    // The first point has no predecessor, and an edge of two points does without guesses;
    // ERR_NOT_APPLICABLE then leads straight to the full projection.
    Err err = hasGuess ? surface.projectPntToSurfwGuess(pnt, uv, &dist, guess) : ERR_NOT_APPLICABLE;
    // A failed search from a guess gets a second try without one, except after ERR_SINGULAR, which
    // makes the verdict UNKNOWN.
    if (err && err != ERR_SINGULAR) err = surface.projectPntToSurf(pnt, uv, &dist);
    if (err) return Verdict::UNKNOWN;
    if (dist > tol) return Verdict::FAR;
  }
  return Verdict::NEAR;
}

// A point that can't be projected ends the test in favour of the merge: models depend on it.
bool liesBoundaryOnSurfaceOf(Face const* first, Face const* second, double tol) {
  Surface const& surface = *first->getSurface();
  for (ConstEdgeLoopIter it(second); !it.isDone(); it.increment()) {
    if (it.data()->getOtherFace(second) == first) continue;
    Verdict const verdict = compareEdgeWithSurface(*it.data(), it.data()->getSide(second), surface, tol);
    // FAR refuses and UNKNOWN accepts at once; in both cases the remaining edges go untested.
    if (verdict != Verdict::NEAR) return verdict == Verdict::UNKNOWN;
  }
  return true;
}

}

bool shouldMergeFaces(Face const* first, Face const* second, TessEpsCntrl const* tolerances,
                      MergeCheckOptions const* options) {
  if (!first || !second || !tolerances) return A_FAIL(false, 5, "Invalid input for shouldMergeFaces.");
  MergeCheckOptions const rules = options ? *options : MergeCheckOptions();
  bool const planesOnly = rules.m_mode == 0;
  if (!first->isActive() || !second->isActive()) return false;
  if (planesOnly && (first->surfaceType() != SURF_TYPE_PLANE || second->surfaceType() != SURF_TYPE_PLANE)) return false;

  bool orientationsAgree = false, foundMap = false, isExact = false;
  TrfUV second2first;
  // Exactness is asked for only if the boundary points are to be checked, since nothing else
  // depends on it.
  if (!facesAreCoincident(first, second, &orientationsAgree, &foundMap, &second2first, tolerances, /*trf=*/nullptr,
                          rules.m_checkBoundaryPoints ? &isExact : nullptr)) {
    return false;
  }
  // Two planes can merge without a map between their parameters; other surfaces can't.
  if (!orientationsAgree || (!planesOnly && !foundMap) || !haveCommonEdge(first, second)) return false;
  if (!planesOnly && !canUseUVTrfForMergeFaces(first, second, &second2first)) return false;
  return isExact || !rules.m_checkBoundaryPoints || liesBoundaryOnSurfaceOf(first, second, tolerances->getVertexEps());
}
