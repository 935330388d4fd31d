/*
 * Tests arguments of geometry calls and either answers with a bool or throws. Small predicates
 * cover points, lengths, flags and transforms. NURBS data takes one path for both kinds of answer:
 * findFault goes through the arguments in a fixed order and returns the first fault, which one
 * method reduces to a bool and the other turns into an exception under the caller's own names.
 */
#include "basalt/diagnostics/Validation.h"

#include <algorithm>
#include <cmath>

#include "basalt/geometry/Directions.h"

namespace {

// Ascending from a start below the end, and smooth enough inside to hold the surface together.
bool areValidKnots(Arr<double> const& knots, int degree) {
  int const size = knots.size();
  // The LL keeps the sum from overflowing for a huge degree. The size is tested first because it
  // also keeps the indices below in range.
  if (size < 2 * (degree + 1LL) || !std::all_of(knots.begin(), knots.end(), [](double t) { return std::isfinite(t); }))
    return false;
  // The knots at degree and size - degree - 1 bound the surface's domain, which must not be empty.
  if (!std::is_sorted(knots.begin(), knots.end()) || !(knots[degree] < knots[size - degree - 1])) return false;
  for (int i = 0; i + degree < size; ++i) {
    bool const isInside = knots[i] > knots.front() && knots[i] < knots.back();
    // An inner knot may occur degree times but not degree + 1 times: for degree 2, 0 0 0 1 1 2 2 2
    // passes, while a third 1 makes knots[3] equal knots[5] and fails. The end values are exempt.
    if (isInside && knots[i] == knots[i + degree]) return false;
  }
  return true;
}

// The first argument of a NURBS surface that is wrong.
struct Fault {
  // The values from 0 on index the names in validate_isValidNurbsSurfaceData_, so both must keep
  // the same order.
  enum Argument { NONE = -1, DEGREE_U, DEGREE_V, KNOTS_U, KNOTS_V, PNTS, WEIGHTS };
  enum Kind { BAD_VALUE, WRONG_COUNT };

  Argument argument = NONE;
  Kind kind = BAD_VALUE;
  char const* message = "";  // to stand after the argument's name
};

Fault findFault(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV, Arr<XYZ> const& pnts,
                Arr<double> const* weights) {
  // Degrees come first, since the knot tests index by them, and knots come before the count that
  // is derived from them.
  if (degreeU < 1) return {Fault::DEGREE_U, Fault::BAD_VALUE, " must be at least 1."};
  if (degreeV < 1) return {Fault::DEGREE_V, Fault::BAD_VALUE, " must be at least 1."};
  char const* const badKnots = " is not a valid knot vector for its degree.";
  if (!areValidKnots(knotsU, degreeU)) return {Fault::KNOTS_U, Fault::BAD_VALUE, badKnots};
  if (!areValidKnots(knotsV, degreeV)) return {Fault::KNOTS_V, Fault::BAD_VALUE, badKnots};
  if (!std::all_of(pnts.begin(), pnts.end(), [](XYZ const& p) { return p.isFinite(); }))
    return {Fault::PNTS, Fault::BAD_VALUE, " must be finite."};
  // Each direction has size - degree - 1 control points: 8 knots of degree 3 and 6 knots of degree
  // 2 ask for 4 * 3 = 12. The product is taken in 64 bits.
  if (pnts.size() != (knotsU.size() - degreeU - 1LL) * (knotsV.size() - degreeV - 1LL))
    return {Fault::PNTS, Fault::WRONG_COUNT, " does not have the size that knots and degrees ask for."};
  if (!weights || weights->empty()) return {};
  if (!std::all_of(weights->begin(), weights->end(), [](double w) { return w > 0 && std::isfinite(w); }))
    return {Fault::WEIGHTS, Fault::BAD_VALUE, " must be positive."};
  if (weights->size() != pnts.size())
    return {Fault::WEIGHTS, Fault::WRONG_COUNT, " must have one entry for each control point."};
  return {};
}

}

bool XYZValidation::isWithinLengthLimits_(XYZ const& p) {
  return std::abs(p.x) <= MAX_LENGTH && std::abs(p.y) <= MAX_LENGTH && std::abs(p.z) <= MAX_LENGTH;
}

bool XYZValidation::isNotZero_(XYZ const& v) { return v.isFinite() && !v.isZero(); }

bool XYZValidation::isUnit_(XYZ const& v) { return v.isUnit(); }

bool XYZValidation::vecsAreOrthogonal_(XYZ const& a, XYZ const& b) {
  // Infinite vectors need the finite test, as their comparison could end as infinity <= infinity
  // and hold. A null vector counts as orthogonal.
  return a.isFinite() && b.isFinite() && vecsAreOrthogonal(a, b);
}

bool XYZValidation::pointsAreDifferent_(XYZ const& a, XYZ const& b) { return isNotZero_(a - b); }

bool DoubleValidation::isPositiveLength_(double x) { return x > 0 && x <= MAX_LENGTH; }

bool DoubleValidation::isNonZero_(double x) { return std::abs(x) > DOUBLE_EPS; }

bool IntegerValidation::isZeroOrOne_(int i) { return i == 0 || i == 1; }

bool TrfValidation::isConformal_(Trf const& t) { return t.isConformal(); }

bool TrfValidation::isScalePositive_(Trf const& t) {
  double scale = 0;
  return t.isConformal(nullptr, &scale) && scale > DOUBLE_EPS;
}

bool NURBSValidation::validateNurbsSurfaceData_(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                Arr<double> const& knotsV, Arr<XYZ> const& pnts,
                                                Arr<double> const& weights) {
  return findFault(degreeU, degreeV, knotsU, knotsV, pnts, &weights).argument == Fault::NONE;
}

void NURBSValidation::validate_isValidNurbsSurfaceData_(FunctionId const& id, int degreeU, char const* nameU,
                                                        int degreeV, char const* nameV, Arr<double> const& knotsU,
                                                        char const* nameKnotsU, Arr<double> const& knotsV,
                                                        char const* nameKnotsV, Arr<XYZ> const& pnts,
                                                        char const* namePnts, Arr<double> const* weights,
                                                        char const* nameWeights) {
  Fault const fault = findFault(degreeU, degreeV, knotsU, knotsV, pnts, weights);
  if (fault.argument == Fault::NONE) return;
  // The name of the weights is picked only for a fault in them, which null weights can't have, so
  // both may stay null together.
  char const* const names[] = {nameU, nameV, nameKnotsU, nameKnotsV, namePnts, nameWeights};
  AString const name = names[fault.argument];
  if (fault.kind == Fault::WRONG_COUNT) throw ArgumentsInconsistentException(id, name, name + fault.message);
  throw ArgumentOutOfRangeException(id, name, name + fault.message);
}

Arr<double[3]> XYZConversion::convertXYZArrToVec3ds_(Arr<XYZ> const& p) {
  Arr<double[3]> result;
  result.reserve(p.size());
  for (XYZ const& point : p) result.append(point);
  return result;
}
