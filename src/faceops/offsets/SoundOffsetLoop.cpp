/*
 * Rejects offset loops that are open or meet themselves, then compares their direction in the
 * surface's parameters with that of the face's loop.
 */
#include "faceops/offsets/SoundOffsetLoop.h"

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

bool isSoundOffsetLoop(CurveLoop const& offsetLoop, EdgeLoop const& loop) {
  if (offsetLoop.isOpen() || offsetLoop.checkNotNbrsIntersect(/*allPairs=*/true)) return false;
  Face const* const face = loop.getFace();
  Arr<double[2]> polygon;
  bool isClosed = false;
  if (projectCurveLoopOntoSurface(face->getSurface(), &offsetLoop, /*dir=*/nullptr, TessEpsCntrl(),
                                  /*projectedLoop=*/nullptr, PTT_KEEP_PROJECTED, &polygon, &isClosed) ||
      !isClosed)
    return true;  // it runs around the surface
  // For a counter-clockwise loop the polygon must not be clockwise, unless the face runs against
  // its parameters.
  return isPolygonClockwise(polygon) == (loop.isCCW() == isFaceAgainstParameters(face));
}
