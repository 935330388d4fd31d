/*
 * Checks the predicates behind argument validation, first for single numbers and vectors, then for
 * transforms, and finally for the data of a NURBS surface. The surface cases start from one valid
 * set of data and change a single field. Each goes through both the yes-or-no predicate and the
 * throwing validator, which have to agree and to name the offending argument.
 */
#include "MakeArr.h"
#include "basalt/diagnostics/Validation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

namespace {

TEST(Validation, judgesValues) {
  using X = XYZValidation;
  EXPECT_TRUE(X::isWithinLengthLimits_({-30000, 0, 30000}));
  EXPECT_FALSE(X::isWithinLengthLimits_({0, 30000.1, 0}));
  EXPECT_TRUE(X::isNotZero_({0, 2e-9, 0}));
  EXPECT_FALSE(X::isNotZero_({0, 5e-10, 0}));
  // 0.36 + 0.64 is exactly a unit length on paper. With 0.8001 the length is about 1.00008, which
  // is too far off.
  EXPECT_TRUE(X::isUnit_({0.6, 0.8, 0}));
  EXPECT_FALSE(X::isUnit_({0.6, 0.8001, 0}));
  EXPECT_TRUE(X::vecsAreOrthogonal_({5, 0, 0}, {0, 1, 7}));
  EXPECT_FALSE(X::vecsAreOrthogonal_({5, 0, 0}, {0.1, 1, 7}));
  EXPECT_FALSE(X::pointsAreDifferent_({1, 1, 1}, {1, 1, 1 + 5e-10}));

  // The upper limit of 30000 is included, and any length above zero down to 1e-12 passes here.
  // isNonZero_ is stricter and already refuses 1e-9.
  EXPECT_TRUE(DoubleValidation::isPositiveLength_(30000) && DoubleValidation::isPositiveLength_(1e-12));
  EXPECT_FALSE(DoubleValidation::isPositiveLength_(30001) || DoubleValidation::isPositiveLength_(0));
  EXPECT_TRUE(DoubleValidation::isNonZero_(-2e-9));
  EXPECT_FALSE(DoubleValidation::isNonZero_(1e-9));

  XYZ const none(0, NAN, 0), far(0, INFINITY, 0), one(1, 0, 0);
  // Comparisons with NaN are false, so a predicate that only looks for values beyond a limit would
  // let NaN pass. Here every one of them has to answer no.
  for (XYZ const& bad : {none, far})
    EXPECT_FALSE(X::isWithinLengthLimits_(bad) || X::isNotZero_(bad) || X::isUnit_(bad) ||
                 X::vecsAreOrthogonal_(bad, one) || X::pointsAreDifferent_(bad, one));
  EXPECT_FALSE(DoubleValidation::isPositiveLength_(NAN) || DoubleValidation::isNonZero_(NAN));
}

TEST(Validation, judgesTransforms) {
  Trf mirror, flat, slanted;
  // A mirror turns the handedness around but keeps angles, and its scale still counts as positive.
  mirror.setMirrorTrf(XYZ(1, 2, 3), XYZ(0, 1, 1));
  flat.setToZero();
  slanted.m[0][1] = 0.5;
  EXPECT_TRUE(TrfValidation::isConformal_(mirror) && TrfValidation::isScalePositive_(mirror));
  // The zero transform passes as conformal, so that test alone doesn't show that a transform can
  // be inverted. The scale test has to refuse it.
  EXPECT_TRUE(TrfValidation::isConformal_(flat));
  EXPECT_FALSE(TrfValidation::isScalePositive_(flat));
  EXPECT_FALSE(TrfValidation::isConformal_(slanted) || TrfValidation::isScalePositive_(slanted));
}

struct Nurbs {
  // The defaults are valid: 8 knots less degree 2 less 1 give 5 points in u, 4 - 1 - 1 give 2 in
  // v, and 5 * 2 is numPnts. Empty weights are accepted too.
  int degreeU = 2, degreeV = 1;
  std::vector<double> knotsU = {0, 0, 0, 1, 1, 2, 2, 2}, knotsV = {0, 0, 1, 1};
  int numPnts = 10;
  std::vector<double> weights = {};
};

TEST(Validation, findsWhatIsWrongWithANurbsSurface) {
  struct Case {
    char const* argument;  // null when all is well
    // True where two arguments disagree in their counts, such as 9 points for a 5 by 2 net; false
    // where a value is bad in itself, such as a weight of 0.
    bool isCount;
    Nurbs nurbs;
  } const cases[] = {
      {nullptr, false, {}},
      {nullptr, false, {.weights = std::vector<double>(10, 0.5)}},
      {"degreeU", false, {.degreeU = 0}},
      {"degreeV", false, {.degreeV = -1}},
      {"knotsU", false, {.degreeU = 1}},  // the double knot would tear the surface
      {"knotsU", false, {.degreeU = 2147483647}},
      {"knotsU", false, {.knotsU = {0, 0, 0, 2, 1, 2, 2, 2}}},
      {"knotsV", false, {.knotsV = {0, 0, NAN, 1}}},
      {"knotsV", false, {.knotsV = {1, 1, 1, 1}}},
      {"knotsV", false, {.knotsV = {}}},
      {"points", true, {.numPnts = 9}},
      {"weights", false, {.weights = {1, 1, 1, 1, 1, 1, 1, 1, 1, 0}}},
      {"weights", true, {.weights = {1, 1}}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.argument ? c.argument : "valid");
    Arr<double> const knotsU = makeArr(c.nurbs.knotsU), knotsV = makeArr(c.nurbs.knotsV);
    Arr<double> const weights = makeArr(c.nurbs.weights);
    Arr<XYZ> const pnts(c.nurbs.numPnts);
    EXPECT_EQ(
        NURBSValidation::validateNurbsSurfaceData_(c.nurbs.degreeU, c.nurbs.degreeV, knotsU, knotsV, pnts, weights),
        c.argument == nullptr);
    char const* argument = nullptr;
    bool isCount = false;
    // Holds a copy of the name, because argument is still read after the caught exception is gone.
    // Without an exception argument stays null, which EXPECT_STREQ takes as equal to a null
    // expectation.
    std::string name;
    FunctionId const id("File.cpp", 7, "f()");
    try {
      NURBSValidation::validate_isValidNurbsSurfaceData_(id, c.nurbs.degreeU, "degreeU", c.nurbs.degreeV, "degreeV",
                                                         knotsU, "knotsU", knotsV, "knotsV", pnts, "points", &weights,
                                                         "weights");
    } catch (ArgumentException const& e) {
      name = e.getArgumentName().str();
      argument = name.c_str();
      isCount = dynamic_cast<ArgumentsInconsistentException const*>(&e) != nullptr;
      EXPECT_EQ(e.getFunctionId().getLine(), 7);
    }
    EXPECT_STREQ(argument, c.argument);
    EXPECT_EQ(isCount, c.isCount);
  }
}

}
