/*
 * Checks how edges of solids, sheets and boxes are turned into tagged curves. Tags come either
 * from a running count or, when a generator is passed, from history keys, and the same keys must
 * give the same tags when the curves are made again. The tests compare counts, sets of tags and
 * the ends of a few lines.
 */
#include "gnodeutil/EdgesAsCurves.h"

#include <gtest/gtest.h>

#include <set>

#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

// Equal tags collapse in the set, so its size matches the number of curves only if no tag occurs
// twice.
std::set<int> getTags(OwnerArr<GNode> const& curves) {
  std::set<int> tags;
  for (int i = 0; i < curves.size(); ++i) tags.insert(curves[i]->getTag());
  return tags;
}

TEST(EdgesAsCurvesTest, EachEdgeOnceWhateverTheTagsOfTheFaces) {
  enum { ALL_TAGS, NO_TAGS, ONE_TAG_MISSING, ONE_TAG_TWICE };
  for (int const tags : {ALL_TAGS, NO_TAGS, ONE_TAG_MISSING, ONE_TAG_TWICE}) {
    SCOPED_TRACE(tags);
    Owner<Geometry> const solid = makeBox();
    if (tags == NO_TAGS)
      for (int i = 0; i < 6; ++i) getFace(*solid, i)->setTag(-1);
    if (tags == ONE_TAG_MISSING) getFace(*solid, 2)->setTag(-1);
    // Two faces now carry the same tag, so a face tag no longer picks out one face, and the edges
    // still have to come out once each with tags of their own.
    if (tags == ONE_TAG_TWICE) getFace(*solid, 2)->setTag(getFace(*solid, 0)->getTag());
    OwnerArr<GNode> byCount, byTag;
    appendEdgesAsCurves(solid.get(), &byCount, /*numberByCount=*/true, nullptr, -1, -1, -1, -1);
    appendEdgesAsCurves(solid.get(), &byTag, /*numberByCount=*/false, nullptr, -1, -1, -1, -1);
    ASSERT_EQ(byCount.size(), 12);
    for (int i = 0; i < 12; ++i) EXPECT_EQ(byCount[i]->getTag(), i);
    EXPECT_EQ(byTag.size(), 12);
    EXPECT_EQ(getTags(byTag).size(), 12u);
  }
}

TEST(EdgesAsCurvesTest, OpenEdges) {
  OwnerArr<GNode> curves;
  appendEdgesAsCurves(makeSheet({makeRectangle({0, 0}, {1, 1})}).get(), &curves, true, nullptr, -1, -1, -1, -1);
  EXPECT_EQ(curves.size(), 4);
}

TEST(EdgesAsCurvesTest, EdgesOfBoxes) {
  Outline const box(XYZ(0, 0, 0), XYZ(1, 2, 3));
  OwnerArr<GNode> curves;
  EXPECT_EQ(appendOutlineEdgesAsCurves(&box, &curves, nullptr, -1, -1, -1, -1, -1), 12);
  XYZ from, to;
  // The sum of both distances is near zero only if the line also runs in the expected direction,
  // so order and direction of the box edges are pinned here.
  static_cast<GLine const*>(curves[0])->getEnds(from, to);
  EXPECT_LT(vecDist(from, XYZ(1, 2, 0)) + vecDist(to, XYZ(1, 2, 3)), 1e-9);
  static_cast<GLine const*>(curves[5])->getEnds(from, to);
  EXPECT_LT(vecDist(from, XYZ(0, 0, 3)) + vecDist(to, XYZ(0, 2, 3)), 1e-9);
}

TEST(EdgesAsCurvesTest, TagsOfHistoryKeysComeBack) {
  Owner<Geometry> const solid = makeBox();
  Outline const box(XYZ(0, 0, 0), XYZ(1, 2, 3));
  LocalGeomGenerator generator;
  std::set<int> tags;
  OwnerArr<GNode> rounds[2];  // the generator knows the curves of the first round until those of the second take over
  for (OwnerArr<GNode>& curves : rounds) {
    appendEdgesAsCurves(solid.get(), &curves, /*numberByCount=*/false, &generator, 3, 4, -1, 5);
    // Numbering starts at 7 and the box has 12 edges, so the last one gets 18 and the call returns
    // 19, the next free number.
    EXPECT_EQ(appendOutlineEdgesAsCurves(&box, &curves, &generator, 5, 7, -1, 9, -1), 19);
    ASSERT_EQ(curves.size(), 24);
    EXPECT_EQ(curves[23]->getTag(), generator.getCurveId(CurveHist(5, 18, -1, -1, -1)));
    EXPECT_NE(generator.getCurveId(CurveHist(3, 4, 101, -1, -1)), -1);
    if (&curves == rounds) tags = getTags(curves);
    EXPECT_EQ(tags.size(), 24u);
    EXPECT_EQ(getTags(curves), tags);
  }
  OwnerArr<GNode> curves;
  // With a generator but no start number the call is refused with -1 and appends nothing.
  EXPECT_EQ(appendOutlineEdgesAsCurves(&box, &curves, &generator, 5, -1, -1, -1, -1), -1);
  EXPECT_TRUE(curves.empty());
}

}
