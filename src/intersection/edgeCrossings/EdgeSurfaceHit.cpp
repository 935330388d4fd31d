/*
 * Turns a place on an edge's stored chord into a hit, tells whether a hit's parameter has left the
 * edge by more than a tolerance, and copies hits into whichever output arrays are given.
 */
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"

#include "topology/edges/Edge.h"

EdgeSurfaceHit EdgeSurfaceHit::onChord(Edge const& edge, int i, double fraction) {
  // Stored points count as evenly spaced in the parameter: with 5 points, i = 3 and fraction 0.5
  // give 2.5 / 4 = 0.625.
  return {(i - 1 + fraction) / (edge.numPnts() - 1),
          EdgePnt::linCom(edge.getPnt(i - 1), 1 - fraction, edge.getPnt(i), fraction), UV()};
}

bool EdgeSurfaceHit::isBeyondEnds(Edge const& edge, double tol) const {
  if (param >= -DOUBLE_EPS && param <= 1 + DOUBLE_EPS) return false;
  XYZ tangent;
  if (edge.evalxyz(param < 0.5 ? 0 : 1, nullptr, tangent, nullptr)) return true;
  // A first-order estimate of the distance from the end: parameter 1.02 with a tangent of length 5
  // is 0.02 * 5 = 0.1 away.
  double const excess = param < 0.5 ? -param : param - 1;
  return tangent.length() * excess > tol;
}

void appendHits(Arr<EdgeSurfaceHit> const& hits, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                Arr<double[2]>* surfUVs) {
  for (EdgeSurfaceHit const& hit : hits) {
    if (edgeParams) edgeParams->append(hit.param);
    if (edgePnts) edgePnts->append(hit.pnt);
    if (surfUVs) surfUVs->append(hit.surfUV);
  }
}
