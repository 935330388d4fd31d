/*
 * Tests the two-way map between ids and topology nodes. A pair may be given twice, but neither an
 * id nor a node may get a second partner. Forgetting a node drops the pointer and keeps the kind
 * that its id had.
 */
#include "builders/brep/BRepBuilderGNodeIdCorrespondence.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Exceptions.h"
#include "topology/edges/Edge.h"

namespace {

TEST(BRepBuilderGNodeIdCorrespondenceTest, PairsAreKeptAndForgotten) {
  using Id = BRepBuilderGeometryId;
  Edge edge, other;
  EdgeLoop loop;
  BRepBuilderGNodeIdCorrespondence ids;
  ids.associate(Id(0), &edge);
  ids.associate(Id(0), &edge);
  ids.associate(Id(1), &loop);
  EXPECT_THROW(ids.associate(Id(2), &edge), ArgumentException);
  EXPECT_THROW(ids.associate(Id(0), &other), ArgumentException);
  EXPECT_THROW(ids.associate(Id(0), &loop), ArgumentException);
  EXPECT_THROW(ids.associate(Id(2), nullptr), ArgumentNullException);
  EXPECT_EQ(ids.find(&loop), Id(1));
  EXPECT_EQ(ids.find(&other), Id::invalidGeometryId());

  ids.forgetNode(&edge);
  EXPECT_EQ(ids.find(&edge), Id());
  EXPECT_EQ(ids.findNode(Id(0)), nullptr);
  EXPECT_EQ(ids.findKind(Id(0)), Edge::s_GetARunTimeClass());
  // Accepted only because forgetNode has released the address; before that the same call threw.
  ids.associate(Id(2), &edge);  // another node in the same place
  ids.forgetAllNodes();
  EXPECT_EQ(ids.findNode(Id(2)), nullptr);
  EXPECT_EQ(ids.findKind(Id(1)), EdgeLoop::s_GetARunTimeClass());
  EXPECT_EQ(ids.findKind(Id(3)), nullptr);
}

}
