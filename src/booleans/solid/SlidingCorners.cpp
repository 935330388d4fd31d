#include "booleans/solid/SlidingCorners.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FlushFaces.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

void SlidingCorners::add(Face const* face, Face const* other) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
    for (int end : {0, 1}) {
      XYZ pnt;
      if (!it.data()->evalxyz(end, pnt, nullptr, nullptr)) m_corners.push_back({it.data(), end, pnt, other});
    }
}

bool SlidingCorners::haveSlidAway(BooleanController const& controller, double maxGap) const {
  return std::any_of(m_corners.begin(), m_corners.end(), [&](Corner const& corner) {
    XYZ after;
    if (corner.edge->evalxyz(corner.end, after, nullptr, nullptr)) return true;
    if (vecDist(corner.before, after) <= 2 * maxGap) return false;
    return !isPntNearFace(after, *corner.other, maxGap) ||
           !(controller.isPntNearGeom(corner.before, 0, maxGap) || controller.isPntNearGeom(corner.before, 1, maxGap));
  });
}
