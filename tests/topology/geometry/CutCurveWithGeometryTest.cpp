/*
 * Tests how a curve is cut by a solid into the pieces inside or outside it. Each case runs a line
 * or an arc against a body and compares the parameter ranges that come back; for lines the pieces
 * and the flag for a cut are compared too.
 */
#include "topology/geometry/CutCurveWithGeometry.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

TEST(CutCurveWithGeometryTest, PiecesLieInsideOrOutside) {
  Owner<Geometry> const box = makeBox({2, 2, 2});
  using Ranges = std::vector<std::pair<double, double>>;
  // Parameters measure length from the start of the line. The diagonal is 4 * sqrt(2) long, enters
  // at the edge point (0, 1, 0) after sqrt(2) and leaves at (2, 1, 2) after 3 * sqrt(2).
  struct {
    char const* name;
    XYZ start, end;
    Ranges inside, outside;
  } const cases[] = {
      {"through two faces", {-1, 1, 1}, {3, 1, 1}, {{1, 3}}, {{0, 1}, {3, 4}}},
      {"through two edges",
       {-1, 1, -1},
       {3, 1, 3},
       {{std::sqrt(2), 3 * std::sqrt(2)}},
       {{0, std::sqrt(2)}, {3 * std::sqrt(2), 4 * std::sqrt(2)}}},
      {"wholly inside", {0.5, 1, 1}, {1.5, 1, 1}, {{0, 1}}, {}},
      {"wholly outside", {5, 1, 1}, {6, 1, 1}, {}, {{0, 1}}},
      {"ends on a face", {1, 1, 1}, {2, 1, 1}, {{0, 1}}, {}},
  };
  for (auto const& test : cases) {
    GLine const line(test.start, test.end);
    for (bool keepOutside : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << (keepOutside ? ", outside" : ", inside"));
      OwnerArr<GCurve> pieces;
      Arr<double[2]> ranges;
      bool isCut = false;
      EXPECT_EQ(cutGCurveWithGeometry(&line, box.get(), &pieces, &ranges, &isCut, keepOutside, /*outwardNormals=*/true),
                ERR_SUCCESS);
      Ranges const& expected = keepOutside ? test.outside : test.inside;
      ASSERT_EQ(ranges.size(), static_cast<int>(expected.size()));
      ASSERT_EQ(pieces.size(), ranges.size());
      for (int i = 0; i < ranges.size(); ++i) {
        EXPECT_NEAR(ranges[i][0], expected[i].first, 1e-9);
        EXPECT_NEAR(ranges[i][1], expected[i].second, 1e-9);
        EXPECT_EQ(pieces[i]->getEndParam(0), ranges[i][0]);
        EXPECT_EQ(pieces[i]->getEndParam(1), ranges[i][1]);
      }
      // A curve counts as cut when it falls into several pieces or when the wanted side gets
      // nothing: the line wholly inside is uncut if the inside is kept, but cut if the outside is
      // kept.
      EXPECT_EQ(isCut, test.inside.size() + test.outside.size() > 1 || expected.empty());
    }
  }
}

TEST(CutCurveWithGeometryTest, ArcsRunThroughThinWallsAndTips) {
  XYZ const X(1, 0, 0), Z(0, 0, 1);
  struct {
    char const* name;
    Owner<Geometry> body;
    GArc arc;
    // On the wide arc x = 5000 * sin(t), so the wall of 0.5 covers just 0.0001 of a range of 0.02.
    // The cone's arcs meet the tip at t = 0, z = 1, and reach the base at z = 0 after PI / 6, as 2
    // * sin(PI / 6) = 1.
    UV inside;
  } const cases[] = {
      {"wide arc", makeBox({0.5, 2, 2}), GArc(XYZ(0, 1, -4999), 5000, Z, X, UV(-0.01, 0.01)), {0, 0.0001}},
      {"from the tip of a cone", makeCone(), GArc(XYZ(2, 0, 1), 2, -X, -Z, UV(0, 1)), {0, PI / 6}},
      {"to the tip", makeCone(), GArc(XYZ(2, 0, 1), 2, -X, Z, UV(-1, 0)), {-PI / 6, 0}},
      {"across the tip", makeCone(), GArc(XYZ(2, 0, 1), 2, -X, -Z, UV(-1, 1)), {0, PI / 6}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Arr<double[2]> ranges;
    EXPECT_EQ(cutGCurveWithGeometry(&test.arc, test.body.get(), nullptr, &ranges, nullptr, /*keepOutside=*/false,
                                    /*outwardNormals=*/true),
              ERR_SUCCESS);
    ASSERT_EQ(ranges.size(), 1);
    for (int end : {0, 1}) EXPECT_NEAR(ranges[0][end], test.inside[end], 1e-6);
  }
}

}
