/*
 * Turns each loop of a face into a closed polygon of (u, v) points by walking its edges and
 * joining their stored points. A point that ends one edge and starts the next goes in once; where
 * the two lie apart in the parameter plane, both stay. The first failure ends the walk and leaves
 * the polygons made so far in the region.
 */
#include "faceops/queries/FaceUVRegion.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "basalt/planar/PointSets.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// The stored points of the edge on that side, as the loop there runs.
void getPntsAlongLoop(Edge const* edge, int side, Arr<double[2]>* uvs) {
  uvs->resize(edge->numPnts());
  for (int i = 0; i < uvs->size(); ++i) {
    // An edge that runs against the loop is read from its end: of 5 points, i = 0 takes stored
    // point 4.
    int const stored = edge->runsWithLoop(side) ? i : uvs->size() - 1 - i;
    std::copy_n(edge->getPnt(stored)[side], 2, (*uvs)[i]);
  }
}

void appendUnlessAt(UV const& place, UV const& pnt, Arr<double[2]>* polygon) {
  if (vecDist2d(pnt, place) > DOUBLE_EPS) polygon->append(pnt);
}

// An edge's last point waits for the next edge, which mostly starts there.
Err appendLoop(EdgeLoop const* loop, Face const* face, Arr<double[2]>* polygon) {
  Arr<double[2]> uvs;
  UV lastPnt;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(face);
    if (side < 0) return A_FAIL(ERR_SINGULAR, 5, "Invalid edge-face index");
    getPntsAlongLoop(it.data(), side, &uvs);
    // An edge without points leaves lastPnt as it was, so its neighbours are joined directly.
    if (uvs.empty()) continue;
    if (!polygon->empty()) appendUnlessAt(uvs.front(), lastPnt, polygon);
    polygon->append(uvs.front());
    if (!areUVPointsCollinear(uvs)) {
      for (int i = 1; i + 1 < uvs.size(); ++i) polygon->append(uvs[i]);
    }
    lastPnt = uvs.back();
  }
  if (polygon->empty()) return ERR_SUCCESS;
  UV const firstPnt = polygon->front();
  appendUnlessAt(firstPnt, lastPnt, polygon);
  // Repeats the start to close the ring: a square of four straight edges gives A, B, C, D, A.
  polygon->append(firstPnt);
  return ERR_SUCCESS;
}

void reverse(Arr<double[2]>* polygon) {
  for (int i = 0, j = polygon->size() - 1; i < j; ++i, --j) std::swap((*polygon)[i], (*polygon)[j]);
}

}

Err computeFaceUVRegion(Face const* face, Arr<Arr<double[2]>>& region) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid face");
  region.resize(face->numLoops());
  int next = 0;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Arr<double[2]>& polygon = region[next++];
    polygon.clear();
    if (Err err = appendLoop(loop, face, &polygon)) return err;
    if (face->isNormalFlipped()) reverse(&polygon);
  }
  return ERR_SUCCESS;
}
