/*
 * Compares faces by their edges and by how their parameters map onto each other, checks the loops
 * of the active faces, and measures the length of a boundary. The functions share no state and can
 * be called in any order. The two comparisons answer false both for a plain no and for bad input;
 * only the latter is reported through A_FAIL.
 */
#include "faceops/queries/FaceChecks.h"

#include <cmath>
#include <unordered_map>
#include <utility>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "pictor/curves/GCurve.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

bool areFacesCongruent(Face const* a, Face const* b, TessEpsCntrl const& tol) {
  if (a->numLoops() != b->numLoops()) return false;
  // Of edges with one tag the last counts.
  std::unordered_map<int, Edge const*> edgesOfB;
  // Goes up for each edge of b and down for each of a. The tag lookup alone would miss an edge
  // that only b has: 5 edges in b against 4 matched ones in a leave 1, so the answer is no.
  int surplus = 0;
  for (ConstEdgeLoopIter it(b); !it.isDone(); it.increment(), ++surplus) edgesOfB[it.data()->getTag()] = it.data();
  for (ConstEdgeLoopIter it(a); !it.isDone(); it.increment(), --surplus) {
    auto const match = edgesOfB.find(it.data()->getTag());
    if (match == edgesOfB.end() || !areEdgesCoincident(it.data(), match->second, tol.getVertexEps())) return false;
  }
  return surplus == 0;
}

bool canUseUVTrfForMergeFaces(Face const* f0, Face const* f1, TrfUV const* trf) {
  if (!f0 || !f1 || !trf) return A_FAIL(false, 8, "Invalid input for canUseUVTrfForMergeFaces.");
  bool const isCyclic[2] = {f0->isParamCyclic(0), f0->isParamCyclic(1)};
  if (!isCyclic[0] && !isCyclic[1]) return true;

  // The ranges below are compared one direction at a time, which works only if u depends on u
  // alone and v on v alone.
  if (std::abs(trf->m_u[1]) > DOUBLE_EPS || std::abs(trf->m_v[0]) > DOUBLE_EPS) return false;
  double const scales[2] = {trf->m_u[0], trf->m_v[1]};
  if (std::abs(scales[0]) < DOUBLE_EPS || std::abs(scales[1]) < DOUBLE_EPS)
    return A_FAIL(false, 8, "Singular uv transform between two coincident faces.");
  if (f1->isParamCyclic(0) != isCyclic[0] || f1->isParamCyclic(1) != isCyclic[1])
    return A_FAIL(false, 8, "Unexpected mismatch of periodicity flags in canUseUVTrfForMergeFaces.");

  Envelope range, toMap;
  if (f0->getEnvelope(&range) || f1->getEnvelope(&toMap))
    return A_FAIL(false, 8, "Invalid input for canUseUVTrfForMergeFaces: a face's envelope is not valid.");
  for (int d : {0, 1}) {
    if (!isCyclic[d]) continue;
    double low = scales[d] * toMap[0][d] + trf->m_t[d], high = scales[d] * toMap[1][d] + trf->m_t[d];
    // A negative scale reverses the interval: scale -1 and shift 6 take 0..2 to 6..4, which
    // becomes 4..6.
    if (low > high) std::swap(low, high);
    // For a range 0..6 in f0, a mapped 4..6 passes, while 5..7 would cross the seam and is
    // refused.
    if (low < range[0][d] - DOUBLE_EPS || high > range[1][d] + DOUBLE_EPS) return false;
  }
  return true;
}

Err checkFaceLoops(Geometry const* geom) {
  EdgeIntersectionCheckOptions options;
  options.checkType = ICT_ALLOW_EDGE_TOUCHING;
  options.checkSelfIntersection = true;
  options.useOldModel = options.degenTestNoScale = geom->useOldIntersectors();
  for (ConstActiveFaceIter it(geom); !it.isDone(); it.increment()) {
    Arr<EdgeLoop const*> invalidLoops;
    it.data()->findInvalidLoops(options, geom->getTessEpsCntrl(), &invalidLoops);
    // The first bad face ends the walk, so the result doesn't tell which face it was or how many
    // there are.
    if (!invalidLoops.empty() || !it.data()->loopsOrientOk()) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err computeFacePerimiterSlowly(Face const* face, double* perimeter) {
  // Set before the checks, so that a null face leaves 0 and not an old value.
  if (perimeter) *perimeter = 0;
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "computeFacePerimiterSlowly() called with NULL pFace");
  if (!perimeter) return ERR_BAD_ARGUMENTS;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Owner<GCurve> const curve =
        it.data()->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (curve) *perimeter += curve->exactLengthSlowlyComputed();
  }
  return ERR_SUCCESS;
}
