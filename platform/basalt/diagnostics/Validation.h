// Checks of the public interface's arguments: true when a value is acceptable. A value that is no number never is.
#pragma once

#include "basalt/containers/Arr.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/geometry/Trf.h"
#include "basalt/geometry/XYZ.h"

struct XYZValidation {
  static bool isWithinLengthLimits_(XYZ const& p);
  static bool isNotZero_(XYZ const& v);
  static bool isUnit_(XYZ const& v);
  static bool vecsAreOrthogonal_(XYZ const& a, XYZ const& b);
  static bool pointsAreDifferent_(XYZ const& a, XYZ const& b);
};

struct DoubleValidation {
  // Above 0 and at most MAX_LENGTH.
  static bool isPositiveLength_(double x);
  static bool isNonZero_(double x);
};

struct IntegerValidation {
  static bool isZeroOrOne_(int i);
};

struct TrfValidation {
  // A mirror passes both.
  static bool isConformal_(Trf const& t);
  static bool isScalePositive_(Trf const& t);
};

struct NURBSValidation {
  // Weights may be empty: then the surface is not rational.
  static bool validateNurbsSurfaceData_(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
                                        Arr<XYZ> const& pnts, Arr<double> const& weights);
  // The same, but throws under the given id and names: ArgumentOutOfRangeException when one value is bad in itself,
  // ArgumentsInconsistentException when counts disagree.
  static void validate_isValidNurbsSurfaceData_(FunctionId const& id, int degreeU, char const* nameU, int degreeV,
                                                char const* nameV, Arr<double> const& knotsU, char const* nameKnotsU,
                                                Arr<double> const& knotsV, char const* nameKnotsV, Arr<XYZ> const& pnts,
                                                char const* namePnts, Arr<double> const* weights = nullptr,
                                                char const* nameWeights = nullptr);
};

struct XYZConversion {
  static Arr<double[3]> convertXYZArrToVec3ds_(Arr<XYZ> const& p);
};
