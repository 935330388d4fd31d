#include "faceops/offsets/OffsetFacesOverlap.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(OffsetFacesOverlapTest, FacesAboveEachOther) {
  struct {
    char const* name;
    UV low, high;
    bool overlaps;
  } const cases[] = {
      {"crossing", {3, 3}, {9, 5}, true},     {"inside", {0.5, 0.5}, {1, 1}, true}, {"around", {-1, -1}, {9, 9}, true},
      {"in the hole", {3, 3}, {4, 4}, false}, {"apart", {7, 0}, {9, 2}, false},
  };
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {6, 6}), makeHole({2, 2}, {5, 5})});
  for (auto const& test : cases) {
    Owner<Geometry> const box = makeBoxBetween({test.low.u, test.low.v, 1}, {test.high.u, test.high.v, 2});
    for (int i : {0, 1}) {  // the lower face looks against the sheet's normal, the upper one along it
      for (bool isFirst : {false, true}) {
        SCOPED_TRACE(testing::Message() << test.name << i << isFirst);
        Face const *a = getFace(*sheet, 0), *b = getFace(*box, i);
        bool overlap = !test.overlaps;
        EXPECT_EQ(isFirst ? offsetFacesOverlap(b, box.get(), a, sheet.get(), false, false, &overlap)
                          : offsetFacesOverlap(a, sheet.get(), b, box.get(), false, false, &overlap),
                  ERR_SUCCESS);
        EXPECT_EQ(overlap, test.overlaps);
      }
    }
  }
}

TEST(OffsetFacesOverlapTest, EnvelopesCloseHoles) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {6, 6}), makeHole({2, 2}, {5, 5})});
  Owner<Geometry> const box = makeBoxBetween({3, 3, 1}, {4, 4, 2});
  Face const *a = getFace(*sheet, 0), *b = getFace(*box, 0);
  bool overlap = false;
  EXPECT_EQ(offsetFacesOverlap(a, sheet.get(), b, box.get(), /*envelope1=*/true, /*envelope2=*/false, &overlap),
            ERR_SUCCESS);
  EXPECT_TRUE(overlap);
  EXPECT_EQ(offsetFacesOverlap(b, box.get(), a, sheet.get(), /*envelope1=*/true, /*envelope2=*/true, &overlap),
            ERR_SUCCESS);
  EXPECT_TRUE(overlap);
}

TEST(OffsetFacesOverlapTest, Refusals) {
  Owner<Geometry> const box = makeBox();
  Face const *a = getFace(*box, 0), *b = getFace(*box, 2);
  DbgReportCapture const reports;
  bool overlap = true;
  EXPECT_EQ(offsetFacesOverlap(a, box.get(), b, box.get(), false, false, &overlap), ERR_FAILURE);
  EXPECT_EQ(reports.count("Surfaces must be offsets of each other!"), 1);
  EXPECT_FALSE(overlap);
  EXPECT_EQ(offsetFacesOverlap(a, /*geom1=*/nullptr, b, box.get(), false, false, &overlap), ERR_BAD_ARGUMENTS);
}

}
