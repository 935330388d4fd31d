/*
 * Judges how vectors stand to each other and splits them into parts. The parallel tests compare
 * sines and the orthogonal ones cosines, both scaled by the vectors' lengths so that only
 * direction counts; the public variants differ in tolerance. Null vectors are settled apart from
 * these comparisons, where 0 <= 0 would hold, and the answer for them depends on the kind of test.
 * Functions that return Err leave their outputs unwritten on failure.
 */
#include "basalt/geometry/Directions.h"

#include <algorithm>

#include "basalt/geometry/Periods.h"

namespace {

constexpr double BASIS[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
constexpr double ZERO[3] = {0, 0, 0};
constexpr double EQUAL_COMPONENTS = 1e-9;

// |a x b|^2 against |a|^2 |b|^2.
bool isSineWithin(double const* a, double const* b, double tol) {
  double cross[3];
  vecCross(a, b, cross);
  // Squares spare the roots and a division: lengths 2 and 3 at sine 0.5 give 9 on the left, and
  // tol 0.5 gives 0.25 * 4 * 9 = 9 on the right.
  return vecDot(cross, cross) <= tol * tol * vecDot(a, a) * vecDot(b, b);
}

int compareDirections(double const* a, double const* b, double tol) {
  if (vecIsNull(a) || vecIsNull(b) || !isSineWithin(a, b, tol)) return 0;
  return vecDot(a, b) > 0 ? 1 : -1;
}

bool isCosineWithin(double const* a, double const* b, double tol) {
  if (vecIsNull(a) || vecIsNull(b)) return true;
  return std::fabs(vecDot(a, b)) <= tol * vecLength(a) * vecLength(b);
}

double angleAbout(double const* a, double const* b, double const* axis) {
  double const length = vecLength(axis);
  double acrossA[3], acrossB[3], cross[3];
  vecDecompose(a, axis, nullptr, acrossA);
  vecDecompose(b, axis, nullptr, acrossB);
  if (vecIsNull(axis) || vecIsNull(acrossA) || vecIsNull(acrossB)) return 0;
  vecCross(acrossA, acrossB, cross);
  // Both arguments carry the product of the projected lengths as a factor, so it doesn't affect
  // the angle. From x to -y about z they are -1 and 0, which is -PI/2, and intoTurn brings that to
  // 3 PI/2.
  return intoTurn(std::atan2(vecDot(cross, axis) / length, vecDot(acrossA, acrossB)));
}

}

int vecsAreParallel(double const* a, double const* b, bool* exact) {
  int const sense = compareDirections(a, b, DIRECTION_TOL);
  // Asking sense first keeps null vectors out, for which the sine test would hold.
  if (exact) *exact = sense && isSineWithin(a, b, EXACT_DIRECTION_TOL);
  return sense;
}

int vecsAreParallelExact(double const* a, double const* b) { return compareDirections(a, b, EXACT_DIRECTION_TOL); }

int vecsAreParallelApprox(double const* a, double const* b) { return compareDirections(a, b, TENTH_DEGREE); }

bool vecsAreOrthogonal(double const* a, double const* b) { return isCosineWithin(a, b, DIRECTION_TOL); }

bool vecsAreOrthogonalExact(double const* a, double const* b) { return isCosineWithin(a, b, EXACT_DIRECTION_TOL); }

bool vecsAreDependent(double const* a, double const* b) {
  return vecIsNull(a) || vecIsNull(b) || isSineWithin(a, b, DIRECTION_TOL);
}

Err vecCrossUnit(double const* a, double const* b, double* out) {
  if (vecIsNull(a) || vecIsNull(b) || isSineWithin(a, b, EXACT_DIRECTION_TOL)) return ERR_SINGULAR;
  // Short inputs have a cross product below any absolute tolerance.
  double unitA[3], unitB[3], cross[3];
  if (vecUnit(a, unitA) || vecUnit(b, unitB)) return ERR_SINGULAR;
  vecCross(unitA, unitB, cross);
  double const length = vecLength(cross);
  if (out) vecScale(cross, 1 / length, out);
  return ERR_SUCCESS;
}

double vecAngle(double const* a, double const* b, double const* axis) {
  if (axis) return angleAbout(a, b, axis);
  if (vecIsNull(a) || vecIsNull(b)) return 0;
  double cross[3];
  vecCross(a, b, cross);
  // atan2 stays accurate near 0 and PI, where an arc cosine loses digits.
  return std::min(std::atan2(vecLength(cross), vecDot(a, b)), PI);
}

void vecDecompose(double const* v, double const* dir, double* along, double* across, double* signedLength) {
  XYZ unit;
  double const length = vecUnit(dir, unit) ? 0.0 : vecDot(v, unit);
  // Both parts are complete before an output is written, so an output may be v or dir itself.
  XYZ const part = unit * length, rest = XYZ(v) - part;
  if (along) vecScale(part, 1, along);
  if (across) vecScale(rest, 1, across);
  if (signedLength) *signedLength = length;
}

Err findVecComponents2(double const* v, double const* a, double const* b, double* ca, double* cb) {
  if (vecsAreDependent(a, b)) return ERR_SINGULAR;
  double normal[3];
  vecCross(a, b, normal);
  double const square = vecDot(normal, normal);
  // Cramer's rule with the normal as third vector, which drops what v has along it: v = (3, 4, 7),
  // a = (1, 0, 0) and b = (1, 1, 0) give -1 and 4.
  double const alongA = vecVolume(v, b, normal) / square, alongB = vecVolume(a, v, normal) / square;
  if (ca) *ca = alongA;
  if (cb) *cb = alongB;
  return ERR_SUCCESS;
}

Err findVecComponents2(double const* v, double const* a, double const* b, double c[2]) {
  return findVecComponents2(v, a, b, &c[0], &c[1]);
}

XYZ getOrientedOrthoVecFrom(double const* v) {
  XYZ unit, ortho;
  if (vecUnit(v, unit)) return vecGetBasis(0);
  double const smallest = std::min({std::fabs(unit.x), std::fabs(unit.y), std::fabs(unit.z)});
  // The axis that v leans to least; ties go to y, then z, then x.
  int axis = 0;
  // y is tried last and so wins a tie. The tolerance keeps tiny rounding differences between equal
  // components from changing the choice. For v = (0, 0, 1) x and y tie, y is taken, and the result
  // is (1, 0, 0).
  for (int const i : {2, 1}) {
    if (std::fabs(unit[i]) - smallest < EQUAL_COMPONENTS) axis = i;
  }
  vecCross(BASIS[axis], unit, ortho);
  (void)ortho.unit();
  return ortho;
}

void getOrientedOrthoVecFrom(double const* v, double* out) {
  XYZ const ortho = getOrientedOrthoVecFrom(v);
  vecScale(ortho, 1, out);
}

double const* vecGetBasis(int i) { return i >= 0 && i < 3 ? BASIS[i] : nullptr; }

double const* vecGetZero() { return ZERO; }

void snapVecComponentsToZero(double* v, double tol) {
  for (int i = 0; i < 3; ++i) {
    // Each component is judged by its own size, whatever the length of v.
    if (std::fabs(v[i]) < tol) v[i] = 0;
  }
}
