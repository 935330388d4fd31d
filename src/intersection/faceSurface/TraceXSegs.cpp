#include "intersection/faceSurface/TraceXSegs.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// Follows the intersection curves from one direction to another, each of which is used once. take(start, end, xSeg) gets
// each trace as a piece without boundary points, and clear() takes back what it has made.
template <class Take, class Clear>
Err traceFromDirections(Surface const* faceSurface, Surface const* surface, TessEpsCntrl const& tols,
                        Arr<EdgePntVec> const& dirs, Take take, Clear clear) {
  int const n = dirs.size();
  Arr<bool> active(n);
  std::fill(active.begin(), active.end(), true);
  int expected = n / 2, numMade = 0, numUnmatched = 0;
  for (int i = n - 1; i >= 0; --i) {
    if (!active[i]) continue;
    if (numMade >= expected) {
      if (n % 2 == 0 && numUnmatched == 0) {
        clear();
        return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectFaceWithSurface.");
      }
      A_WARN(5, "Ignoring extra intersection point in intersectFaceWithSurface.");
      break;
    }

    active[i] = false;
    FaceSurfXSeg xSeg;
    int end = -1;
    Err const err = intersectSurfacesGivenStartPnt(
        faceSurface, surface, dirs[i], dirs, &active, /*bIgnoreEndPntDirs=*/false, /*bCheckEnvelope1=*/true,
        /*bCheckEnvelope2=*/false, tols, &xSeg.m_edgePnts, &end, &xSeg.m_is3DArc);
    if (err || end < 0) {
      if (numUnmatched++ == 0) {
        A_WARN(5,
               "intersectFaceWithSurface: ignoring unmatched intersection point(s); some intersection segments may be "
               "omitted.");
      }
      expected = (n - numUnmatched) / 2;
      if (expected == 0) break;
      continue;
    }
    active[end] = false;
    xSeg.m_bOriented = true;
    if (Err const takeErr = take(i, end, xSeg)) return takeErr;
    ++numMade;
  }
  return numMade == expected ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectFaceWithSurface.");
}

}

Err traceXSegsFromEPVs(Surface const* faceSurface, Surface const* surface, TessEpsCntrl const& tols,
                       Arr<Edge*> const& edges, Arr<double> const& edgeParams, Arr<EdgePnt> const& edgePnts,
                       Arr<EdgePntVec> const& dirs, Arr<int> const& entryKinds, Arr<FaceSurfXSeg>* xSegs) {
  if (!faceSurface || !surface || !xSegs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  xSegs->clear();
  auto const take = [&](int start, int end, FaceSurfXSeg& xSeg) {
    xSeg.m_pntsOnEdge[0] = PntOnEdge(edges[start], edgeParams[start], edgePnts[start]);
    xSeg.m_pntsOnEdge[1] = PntOnEdge(edges[end], edgeParams[end], edgePnts[end]);
    if (entryKinds[start] == -1) xSeg.flip();
    xSegs->append(std::move(xSeg));
    return ERR_SUCCESS;
  };
  return traceFromDirections(faceSurface, surface, tols, dirs, take, [&] { xSegs->clear(); });
}

Err traceCurvesFromEPVs(Face const* face, Surface const* surface, TessEpsCntrl const& tols, Arr<EdgePntVec> const& dirs,
                        OwnerArr<GCurve>* curves) {
  if (!face || !face->getSurface() || !surface || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  auto const take = [&](int, int, FaceSurfXSeg const& xSeg) {
    Owner<GCurve> curve;
    if (Err const err = faceSurfXSegToCurve(xSeg, face, surface, curve, /*mode=*/-1)) return err;
    if (curve) curves->append(std::move(curve));
    return ERR_SUCCESS;
  };
  return traceFromDirections(face->getSurface(), surface, tols, dirs, take, [&] { curves->clear(); });
}
