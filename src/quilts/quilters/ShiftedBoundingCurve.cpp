/*
 * Moves the ends of a curve to new places by scaling a copy evenly and then moving it rigidly, so
 * that its shape is kept. The chord between the ends gives the scale and one direction, but leaves
 * the turn about itself open. A second direction settles that: it comes from the shifts or, if one
 * end stays where it is, from the normal to the old and new chords. createShiftedBoundingCurve
 * goes through these steps in order, while turnAboutEnd is a way of its own for a curve that keeps
 * one end.
 */
#include "quilts/quilters/ShiftedBoundingCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPoint.h"

static char const A_SOURCE[] = "SurfaceQuilt";

namespace {

// The line through the ends of the curve, before and after.
struct Chords {
  // Unit vectors from the start of the curve to its end.
  XYZ source, target;
  // Their ratio is the scale: a chord of 2 that becomes 3 gives 1.5.
  double sourceLength, targetLength;
};

// The directions that fix the turn about the chord.
struct SecondDirs {
  // Neither may run along its own chord, or the turn would stay open.
  XYZ source, target;
};

}

static XYZ getPartAcross(XYZ const& v, XYZ const& dir) {
  XYZ across;
  vecDecompose(v, dir, nullptr, across);
  return across;
}

static bool findDirsAcross(Chords const& chords, XYZ const (&shifts)[2], SecondDirs& dirs) {
  XYZ source[2], target[2];
  for (int i = 0; i < 2; ++i) {
    source[i] = getPartAcross(shifts[i], chords.source);
    target[i] = getPartAcross(shifts[i], chords.target);
  }
  // The sum lets both ends have their say, but it vanishes for opposite shifts such as (0, 1, 0)
  // and (0, -1, 0), and then one shift alone decides. Source and target come from the same
  // candidate, so that they describe one direction before and after the move.
  SecondDirs const candidates[3] = {
      {source[0] + source[1], target[0] + target[1]}, {source[0], target[0]}, {source[1], target[1]}};
  for (SecondDirs const& candidate : candidates)
    if (!vecUnit(candidate.source, dirs.source) && !vecUnit(candidate.target, dirs.target)) return true;
  return false;
}

// The parts of the shifts across the chord keep their place by the curve.
static Err findDirsByShifts(Chords const& chords, XYZ const (&shifts)[2], XYZ const (&unitShifts)[2],
                            SecondDirs& dirs) {
  // Unit shifts are the second try, since a part across the chord that is too short to give a
  // direction may grow long enough. Shifts that both run along the chord have no such part and end
  // in the error.
  if (findDirsAcross(chords, shifts, dirs)) return ERR_SUCCESS;
  if (findDirsAcross(chords, unitShifts, dirs))
    return A_FAIL(ERR_SUCCESS, 8,
                  "This case is handled, but I still would like to take a look - please, save design and journal");
  return A_FAIL(ERR_FAILURE, 8,
                "Does not know how to orient the scaled bounding curve. Time to invent a new tie break");
}

// The curve turns as little as its chord does.
static Err findDirsAboutFixedEnd(GCurve const& curve, int fixedEnd, XYZ const& fixedPnt, Chords const& chords,
                                 SecondDirs& dirs) {
  XYZ normal;
  // A normal to both chords that stays as it is makes the motion a turn about it, by just the
  // angle between the chords. Parallel chords have no such normal and need the cases below.
  if (vecCrossUnit(chords.source, chords.target, normal)) {
    switch (vecsAreParallel(chords.source, chords.target)) {
      case 1:
        // The chord keeps its direction, so the same vector before and after means no turn at all.
        // It must not lie along the chord, hence the axis of x and y in which the chord has the
        // smaller part.
        normal = vecGetBasis(std::abs(chords.source.x) >= std::abs(chords.source.y) ? 1 : 0);
        break;
      case -1: {  // a half turn that leaves a plane curve in its plane
        XYZ nearMovingEnd;
        // The point is taken near the end that moves, where a bent curve has left its chord. If it
        // lies on the chord, as on a straight line, there is no plane to turn in and the call
        // fails.
        curve.evaluate(/*normalized=*/true, fixedEnd == 0 ? 0.85 : 0.15, nearMovingEnd);
        if (vecCrossUnit(chords.source, nearMovingEnd - fixedPnt, normal))
          return A_FAIL(ERR_FAILURE, 8, "Need a better tie-breaker. Failing");
        break;
      }
      default:
        return A_FAIL(ERR_FAILURE, 8, "Unexpected. Failing");
    }
  }
  dirs = {normal, normal};
  return ERR_SUCCESS;
}

// With the kept end at (2, 0, 0), the free one at (4, 0, 0) and the target at (2, 6, 0), the scale
// is 3. Scaling carries the kept end off to (6, 0, 0), so the curve is moved back by -4 in x
// before a quarter turn brings the free end from (8, 0, 0) to the target. The two ends must lie
// apart, as their distance is divided by.
Err turnAboutEnd(GCurve const& curve, int fixedEnd, XYZ const& target, Owner<GCurve>& turned) {
  XYZ pole, freeEnd;
  curve.getEnd(fixedEnd, pole);
  curve.getEnd(1 - fixedEnd, freeEnd);
  turned = curve.copy();
  Trf scaling;
  scaling.scaleLeft(vecDist(pole, target) / vecDist(pole, freeEnd));
  if (!turned || turned->transform(scaling)) return A_FAIL(ERR_FAILURE, 8, "Strange - cannot scale a curve");
  XYZ scaledPole;
  turned->evaluate(/*normalized=*/true, fixedEnd, scaledPole);
  (void)turned->move(pole - scaledPole);

  XYZ const from = freeEnd - pole, to = target - pole;
  XYZ axis;
  if (vecCrossUnit(from, to, axis)) return ERR_SUCCESS;
  Trf rotation;
  if (rotation.setToRotationAtPoint(vecAngle(from, to), axis, pole))
    return A_FAIL(ERR_FAILURE, 8, "Strange - cannot set transformation as a rotation");
  if (turned->transform(rotation)) return A_FAIL(ERR_FAILURE, 8, "Strange - cannot scale a curve");
  return ERR_SUCCESS;
}

Err copyAndScale(GCurve const& curve, double scale, Owner<GCurve>& scaled) {
  scaled = curve.copy();
  Trf scaling;
  scaling.scaleLeft(scale);
  if (!scaled || scaled->transform(scaling))
    return A_FAIL(ERR_FAILURE, 8, "Strange - cannot copy or scale a bounding curve");
  return ERR_SUCCESS;
}

// The source directions may be those from before copyAndScale, since even scaling by a positive
// factor doesn't turn them. The start is read from the curve itself, because scaling has moved it.
Err moveToDirs(GCurve& curve, CurveDirs const& source, XYZ const& newStart, CurveDirs const& target) {
  XYZ start;
  curve.evaluate(/*normalized=*/true, 0, start);
  Trf motion;
  if (!Trf::findRigidBodyTrf(start, source.chord, source.second, newStart, target.chord, target.second, &motion))
    return A_FAIL(ERR_FAILURE, 8, "Cannot find transformation for an ofsetted curve. Failing");
  if (curve.transform(motion))
    return A_FAIL(ERR_FAILURE, 8, "Strange - cannot rotate/translate a scaled bounding curve");
  return ERR_SUCCESS;
}

void appendDebugPoint(OwnerArr<GNode>& debugGraphics, double const* pnt) {
  Owner<GPoint> point(new GPoint(pnt));
  point->markAsDebugPoint();
  debugGraphics.append(std::move(point));
}

Err createShiftedBoundingCurve(GCurve const* curve, double const* startShift, double const* endShift, double distance,
                               Owner<GCurve>* result, OwnerArr<GNode>* debugGraphics) {
  // The distance is tested in the negative so that a NaN is turned away as well.
  if (!curve || !startShift || !endShift || !result || !(distance >= DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  XYZ const shifts[2] = {startShift, endShift};
  XYZ unitShifts[2];
  bool const isFixed[2] = {vecUnit(shifts[0], unitShifts[0]) != ERR_SUCCESS,
                           vecUnit(shifts[1], unitShifts[1]) != ERR_SUCCESS};
  if (isFixed[0] && isFixed[1]) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "It is meaningless to have two zero shift vectors");

  if (debugGraphics) debugGraphics->append(curve->copy());
  XYZ oldEnds[2], newEnds[2];
  for (int end = 0; end < 2; ++end) {
    curve->getEnd(end, oldEnds[end]);
    newEnds[end] = oldEnds[end] + shifts[end] * distance;
    // An end that stays has no path to draw.
    if (!debugGraphics || isFixed[end]) continue;
    debugGraphics->append(new GLine(/*bounded=*/true, oldEnds[end], newEnds[end]));
    appendDebugPoint(*debugGraphics, newEnds[end]);
  }
  Chords chords;
  // Both chords need a length: the old one is divided by for the scale, and each must give a
  // direction.
  if (vecUnit(oldEnds[1] - oldEnds[0], chords.source, &chords.sourceLength) ||
      vecUnit(newEnds[1] - newEnds[0], chords.target, &chords.targetLength))
    return A_FAIL(ERR_FAILURE, 8, "This utility should not be called for singularitues");

  if (Err const err = copyAndScale(*curve, chords.targetLength / chords.sourceLength, *result)) return err;

  SecondDirs dirs;
  // If neither end is fixed this gives 1, but isFixed[1] is then false and the shifts decide.
  int const fixedEnd = isFixed[0] ? 0 : 1;
  Err const err = isFixed[fixedEnd] ? findDirsAboutFixedEnd(*curve, fixedEnd, oldEnds[fixedEnd], chords, dirs)
                                    : findDirsByShifts(chords, shifts, unitShifts, dirs);
  if (err) return err;
  // Placing the start is enough, since the scaled chord has the new length and direction. Ends at
  // x = 0 and 2 with shifts (0, 1, 0) and (1, 1, 0) and distance 1 go to (0, 1, 0) and (3, 1, 0).
  if (Err const moveErr = moveToDirs(**result, {chords.source, dirs.source}, newEnds[0], {chords.target, dirs.target}))
    return moveErr;
  if (debugGraphics) debugGraphics->append((*result)->copy());
  return ERR_SUCCESS;
}
