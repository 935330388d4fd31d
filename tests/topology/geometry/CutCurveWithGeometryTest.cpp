#include "topology/geometry/CutCurveWithGeometry.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

TEST(CutCurveWithGeometryTest, PiecesLieInsideOrOutside) {
  Owner<Geometry> const box = makeBox({2, 2, 2});
  using Ranges = std::vector<std::pair<double, double>>;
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
      EXPECT_EQ(isCut, test.inside.size() + test.outside.size() > 1 || expected.empty());
    }
  }
}

}
