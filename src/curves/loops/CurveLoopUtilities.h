// The public operations on several loops.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class Plane;

// How a loop lies against a boundary.
enum CompareWithBoundaryResult : int {
  CWB_NOT_DETERMINED = 0,
  CWB_INSIDE = 1,
  CWB_OUTSIDE = 2,
  CWB_CROSSES = 7  // or touches it, or has parts on both sides
};

class CurveLoopUtilities : public ReferenceableClass {
 public:
  // The region that the loops bound in the plane; without one in the plane of the first loop. An open loop gives a
  // wrong area without an error.
  static Err computeAreaOfCurveLoops(OwnerArr<CurveLoop> const& loops, Plane const& plane, double* area);
  static Err computeAreaOfCurveLoops(OwnerArr<CurveLoop> const& loops, double* area);
  // Seen along the direction.
  static Err computeCurveLoopPositionWithBoundaryCurveLoop(CurveLoop const& loop, CurveLoop const& boundary,
                                                           XYZ direction, CompareWithBoundaryResult* loopPosition);
  static bool curveLoopsAreEqual(CurveLoop const* curveLoop1, CurveLoop const* curveLoop2);
  static bool curveLoopArrsAreEqual(OwnerArr<CurveLoop> const& loops1, OwnerArr<CurveLoop> const& loops2);
  // Moves all curves, to the front or to the end.
  static Err mergeCurveLoopsInPlace(CurveLoop* from, CurveLoop* to, bool fromFirst);

 protected:
  CurveLoopUtilities() = default;

 private:
  static Err computeAreaOfCurveLoops_(OwnerArr<CurveLoop> const& loops, Plane const& plane, double* area);
  static Err computeAreaOfCurveLoops_(OwnerArr<CurveLoop> const& loops, double* area);
  static Err computeCurveLoopPositionWithBoundaryCurveLoop_(CurveLoop const& loop, CurveLoop const& boundary,
                                                            XYZ direction, CompareWithBoundaryResult* loopPosition);
  static bool curveLoopsAreEqual_(CurveLoop const* curveLoop1, CurveLoop const* curveLoop2);
  static bool curveLoopArrsAreEqual_(OwnerArr<CurveLoop> const& loops1, OwnerArr<CurveLoop> const& loops2);
  static Err mergeCurveLoopsInPlace_(CurveLoop* from, CurveLoop* to, bool fromFirst);
};
