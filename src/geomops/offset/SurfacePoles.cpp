#include "geomops/offset/SurfacePoles.h"

#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Where a surface shrinks to a point: the lines of constant v at the two ends of its profile.
struct Poles {
  bool exists[2] = {false, false};
  double v[2] = {0, 0};

  Err init(SurfRev const& surface) {
    return surface.getPoles(&exists[0], &exists[1], &v[0], &v[1], /*withinEnvelope=*/false);
  }
  bool hasAny() const { return exists[0] || exists[1]; }
};

// -1: not at a pole.
int findPole(Poles const& poles, double v) {
  for (int i : {0, 1}) {
    if (poles.exists[i] && std::fabs(v - poles.v[i]) < DOUBLE_EPS) return i;
  }
  return -1;
}

void moveEndsToNewPoles(Edge* edge, int side, Poles const& before, Poles const& after) {
  EdgePnt ends[2];
  if (edge->evalUV(0, &ends[0]) || edge->evalUV(1, &ends[1])) return;
  for (int end : {0, 1}) {
    int const pole = findPole(before, ends[end][side][1]);
    if (pole >= 0) shiftEdgePntsToPole(edge, side, end, after.v[pole]);
  }
}

}

Err refinePoles(Face* pFace, Surface const* pNewSurf) {
  Surface const* const surface = pFace->getSurface();
  if (!surface) return ERR_SUCCESS;
  Poles before, after;
  if (surface->surfaceType() == SURF_TYPE_CONESURF) {
    before.exists[0] = before.exists[1] = true;  // the apex, at v = 0 on any cone
  } else {
    auto const *const oldRev = surfaceCast<SurfRev>(surface), *const newRev = surfaceCast<SurfRev>(pNewSurf);
    if (!oldRev || !newRev) return ERR_SUCCESS;
    if (before.init(*oldRev)) return ERR_FAILURE;
    if (!before.hasAny()) return ERR_SUCCESS;
    if (after.init(*newRev)) return ERR_FAILURE;
    if (before.exists[0] != after.exists[0] || before.exists[1] != after.exists[1]) return ERR_SUCCESS;
  }
  for (EdgeLoopIter it(pFace); !it.isDone(); it.increment()) {
    moveEndsToNewPoles(it.data(), it.data()->getFace(0) == pFace ? 0 : 1, before, after);
  }
  return ERR_SUCCESS;
}

void shiftEdgePntsToPole(Edge* edge, int side, int end, double v) {
  Arr<EdgePnt> pnts;
  edge->getEdgePnts(&pnts);
  int const last = pnts.size() - 1;
  if (last < 1) return;
  double& movedEnd = pnts[end == 1 ? last : 0][side][1];
  double const shift = v - movedEnd;
  for (int i = 0; i <= last; ++i) pnts[i][side][1] += shift * (end == 1 ? i : last - i) / last;
  movedEnd = v;  // without a rounding error
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/true);
}
