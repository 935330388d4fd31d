/*
 * Checks how retouches are found for an edge of a sample box and for a bare node, by the path of
 * tags that leads to them. The first test fills one table step by step, so its expectations rest
 * on the records and tags set before them.
 */
#include "VHLR/quadtree/run/RetouchLookups.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "topology/SampleSolids.h"

namespace {

constexpr ElementId CURRENT(7), OTHER(8);

TEST(RetouchLookupsTest, EdgesAreRetouchedBySegmentsOrByTheirFaces) {
  SampleView view;
  RetouchTable& table = view.m_retouchTable;
  table.m_currentStyleId = CURRENT;
  Owner<Geometry> const box = makeBox();
  Face* const face = getFace(*box, 1);
  Edge* const edge = face->getFirstLoop()->first();
  Pick const path(ElementId(1));
  auto const set = [&](GNode const& node, RetouchTableKey::PickPart part, RetouchTableRec const& rec) {
    Pick pick = path;
    pick.pushTag(node.getTag());
    table.setRec(RetouchTableKey(pick, part), rec);
  };
  auto const isRetouched = [&](double t, bool enabled = true) {
    return isEdgeRetouched(edge, t, view.getRecord(), enabled, path);
  };

  EXPECT_FALSE(isRetouched(0.3));
  RetouchTableRec rec(CURRENT);
  // Breaks divide the edge by its parameter: 0.3 still has the current style, 0.6 lies past 0.5
  // and has OTHER, and 0.8 lies past 0.75, where the default id counts as no retouch.
  rec.addBreak(0.5, OTHER);
  rec.addBreak(0.75, ElementId());
  set(*edge, RetouchTableKey::PP_NODE, rec);
  EXPECT_FALSE(isRetouched(0.3));
  EXPECT_TRUE(isRetouched(0.6));
  EXPECT_FALSE(isRetouched(0.8));
  EXPECT_FALSE(isRetouched(0.6, /*enabled=*/false));

  // With the tag -1 the edge's own record no longer answers for it, so only the record of its face
  // under PP_EDGE can.
  edge->setTag(-1);
  EXPECT_FALSE(isRetouched(0.6));
  set(*face, RetouchTableKey::PP_EDGE, RetouchTableRec(CURRENT));
  EXPECT_TRUE(isRetouched(0.3));
}

TEST(RetouchLookupsTest, ThePathComesBackUnchanged) {
  RetouchTable table;
  GRep node;
  Pick pick(ElementId(1));
  pick.pushTag(4);
  for (int const tag : {-1, 5}) {
    node.setTag(tag);
    EXPECT_EQ(findRetouchRecordForPick(&node, table, pick, RetouchTableKey::PP_NODE), nullptr);
    EXPECT_EQ(pick.getPath().size(), 1);
  }
}

}
