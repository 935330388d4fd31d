/*
 * Checks which entries of a generator's history the iterators visit, and in what order. One case
 * selects faces by key patterns; the other sets histories against the nodes in the table, since an
 * entry may lead to a node, to none or to one of another kind. Both gather the visited tags with
 * collectTags.
 */
#include "history/HistTableIters.h"

#include <gtest/gtest.h>

#include "history/LocalGeomGenerator.h"
#include "history/SampleNodes.h"
#include "pictor/nodes/GPoint.h"

namespace {

template <class Iter>
std::vector<int> collectTags(Iter it) {
  std::vector<int> tags;
  for (; !it.isDone(); ++it) tags.push_back(it.getId());
  return tags;
}

TEST(HistTableIters, patternsSelectKeys) {
  LocalGeomGenerator generator;
  // The keys are listed in ascending order, so the tags come back ascending too.
  int tag = 0;
  for (auto const& hist : {FaceHist(4, 9, 3), FaceHist(5, -1, -1), FaceHist(5, 0, 3), FaceHist(5, 0, 4),
                           FaceHist(5, 2, 1), FaceHist(5, 2, 8), FaceHist(5, 7, 3), FaceHist(6, 2, 3)})
    generator.appendFaceHist(tag++, hist);
  // In a pattern -1 stands for any key, unless exact is set: {5, -1, -1} then finds only tag 1,
  // whose keys really are -1. Matches needn't be adjacent, as {5, -1, 3} gives tags 2 and 6.
  struct {
    FaceHist pattern;
    bool exact;
    std::vector<int> tags;
  } const cases[] = {
      {{5, -1, -1}, false, {1, 2, 3, 4, 5, 6}},
      {{5, -1, -1}, true, {1}},
      {{5, -1, 3}, false, {2, 6}},
      {{5, 2, -1}, false, {4, 5}},
      {{-1, 2, -1}, false, {4, 5, 7}},
      {{5, 3, 3}, false, {}},
      {{-1, -1, 3}, false, {0, 2, 6, 7}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(testing::PrintToString(std::vector(c.pattern.getKeys(), c.pattern.getKeys() + 3)));
    EXPECT_EQ(collectTags(MatchingFaceHistTableIter(generator, c.pattern, c.exact)), c.tags);
  }
  EXPECT_TRUE(CurveHistTableIter(generator).isDone());
}

TEST(HistTableIters, nodesSelectEntries) {
  LocalGeomGenerator generator;
  SampleBody body;
  GFace* const face = body.addFace(0, {1, 2});
  Edge unlinked;
  GPoint point;
  auto const key = [](int i) { return EdgeHist(3, i, 0, 0); };
  generator.updateForEdge(body.getEdgeList()[0], key(0));
  generator.updateForEdge(&unlinked, key(1));
  generator.updateForEdge(body.getEdgeList()[1], key(2));
  // The node of tag 2 goes, but its history stays.
  generator.clearGeomTableEntry(2);
  generator.updateForFace(face, FaceHist(3, 0, 0));            // tag 3
  generator.updateForPoint(&point, CurveHist(3, 0, 0, 0, 0));  // tag 4
  // Tag 3 belongs to the face, so this edge history leads to no edge.
  generator.appendEdgeHist(3, key(3));

  EXPECT_EQ(collectTags(EdgeHistTableIter(generator)), std::vector({0, 1, 2, 3}));
  EXPECT_EQ(collectTags(EdgeTableIter(generator)), std::vector({0, 1}));
  // The edge of tag 1 has no face, which leaves only tag 0 active.
  EXPECT_EQ(collectTags(ActiveEdgeTableIter(generator)), std::vector({0}));
  EXPECT_EQ(collectTags(MatchingEdgeTableIter(generator, EdgeHist(3, 1, -1, -1), false)), std::vector({1}));
  EXPECT_EQ(&CurveTableIter(generator).getGNode(), &point);
  EXPECT_EQ(&FaceTableIter(generator).getFace(), face);
  EdgeHistTableIter it(generator);
  EXPECT_EQ(it.getEdgePtr(), body.getEdgeList()[0]);
  EXPECT_EQ((++ ++ ++it).getId(), 3);
  EXPECT_EQ(it.getEdgePtr(), nullptr);

  EXPECT_TRUE(generator.hasActiveFaces());
  face->setInactive();
  EXPECT_FALSE(generator.hasActiveFaces());
  EXPECT_TRUE(generator.hasNonZeroFaces());
}

}
