// Where profiles lie over the axis that they are to turn about.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class GCurve;
class GLine;

// Along the x axis of the profile plane, which holds the axis of revolution.
enum class PositionOverAxis : int {
  PositionUnknown = 0,
  OnAxis = 1,
  NegativeSide = 2,  // may touch the axis at its ends
  PositiveSide = 3,
  CrossesAxis = 4,
  NegativeSideTouchingAxis = 5,  // touches it between its ends
  PositiveSideTouchingAxis = 6
};

// The frame's z is the axis; planar tells whether the curve lies in its x-z plane. Both outputs are needed.
Err computeCurvePlanarityAndPositionOverAxis(Frame const& frame, GCurve const* curve, bool* planar,
                                             PositionOverAxis* position);

// Positive is the side of planeNormal x axis. A curve outside the plane: ERR_BAD_ARGUMENTS. All may be off by
// the vertex tolerance.
Err computeLoopCurvePositionsOverAxis(CurveLoop const& loop, XYZ const& planeNormal, GLine const* axis,
                                      Arr<PositionOverAxis>& positions, PositionOverAxis& loopPosition);

// Copies whose lines meet on the frame's z axis where they would meet within the tolerance of it. Those that vanish are left
// out.
OwnerArr<CurveLoop> putLineEndsOnAxis(OwnerArr<CurveLoop> const& loops, Frame const& frame, double tol);
