/*
 * Checks how NURBS data treats its weights and how it prints itself. Both tests build the same
 * small net through makeData and vary only the weights. Equal weights must not make the data
 * rational, and a wrong number of them must be refused.
 */
#include "surfaces/nurbs/NurbsSurfaceData.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Exceptions.h"

namespace {

Arr<double> repeat(double value, int count) {
  Arr<double> values;
  for (int i = 0; i < count; ++i) values.append(value);
  return values;
}

// Of degree 4 in u, with one inner knot, and 1 in v.
Owner<NurbsSurfaceData> makeData(Arr<double> const& weights) {
  // Six points in u need 6 + 4 + 1 = 11 knots, two in v need 2 + 1 + 1 = 4.
  Arr<double> knotsU = repeat(0, 5), knotsV = repeat(0, 2);
  knotsU.append(0.5);
  knotsU.appendAll(repeat(1, 5));
  knotsV.appendAll(repeat(1, 2));
  Arr<XYZ> pnts;
  for (int i = 0; i < 12; ++i) pnts.append(XYZ(i / 2, i % 2, 0));
  return NurbsSurfaceData::create(4, 1, knotsU, knotsV, pnts, weights, true);
}

TEST(NurbsSurfaceDataTest, OnlyUnequalWeightsMakeItRational) {
  Arr<double> unequal = repeat(1, 12);
  unequal[7] = 1.5;
  // Equal weights of 2 are kept, while equal ones of 1e-10 come back as 1.
  struct {
    Arr<double> weights;
    bool isRational;
    double expected;  // of the first weight
  } const cases[] = {{repeat(2, 12), false, 2}, {repeat(1e-10, 12), false, 1}, {unequal, true, 1}, {{}, false, 0}};
  for (auto const& c : cases) {
    Owner<NurbsSurfaceData> const data = makeData(c.weights);
    EXPECT_EQ(data->getIsRational(), c.isRational);
    ASSERT_EQ(data->getWeights().size(), c.weights.size());
    EXPECT_EQ(c.weights.empty() ? 0 : data->getWeights()[0], c.expected);
  }
  // One weight short of the 12 points.
  EXPECT_THROW(makeData(repeat(1, 11)), ArgumentsInconsistentException);
}

TEST(NurbsSurfaceDataTest, DumpsTenValuesInARow) {
  AString text;
  ADumpContext context(&text);
  makeData({})->dump(context);
  // The text is read only after the flush.
  context.flush();
  std::string const dumped = text.c_str();
  // Ten of the 11 knots fill the first row and the last gets its own.
  EXPECT_NE(dumped.find("Knots in U: Size = 11\n   0.000000,   0.000000,   0.000000,   0.000000,   0.000000,   "
                        "0.500000,   1.000000,   1.000000,   1.000000,   1.000000,\n   1.000000,\nKnots in V"),
            std::string::npos)
      << dumped;
  EXPECT_NE(dumped.find("Is rational: False\nWeights: Empty\nReverse Orientation: True\n"), std::string::npos);
}

}
