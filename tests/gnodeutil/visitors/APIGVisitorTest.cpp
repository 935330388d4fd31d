/*
 * Walks a tree of graphic nodes and records what a co-visitor is told about each: the tag, the
 * style in force, and the path of tags if picking is requested. The visitor and the co-visitor
 * point to each other, so the link back is set once both exist. Other tests cover which nodes are
 * left out by visibility and filters, and how nested contexts settle the style and material of a
 * face.
 */
#include "gnodeutil/visitors/APIGVisitor.h"

#include <gtest/gtest.h>

#include <vector>

#include "gnodeutil/visitors/SampleInstance.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GGroup.h"
#include "topology/SampleSolids.h"

namespace {

// Notes tags and styles, and goes on into bodies and instances.
struct CoVisitor : APICoVisitorBase {
  struct Visit {
    int tag, style;
    std::vector<int> path;
    bool operator==(Visit const&) const = default;
  };

  // Takes the style from the visitor's context rather than from the node, so inherited styles show
  // up. The visit is stored before the walk enters an instance, which puts the instance ahead of
  // its contents.
  void visitGNode(GNode const* node) override {
    Visit visit{node->getTag(), m_visitor->getGNodeContext().getGStyleId(), {}};
    // There is no pick unless the options ask for one; the path then stays empty.
    if (Pick const* const pick = m_visitor->getPick())
      for (Pick::Entry const& entry : pick->getPath()) visit.path.push_back(entry.tag);
    m_visits.push_back(visit);
    // The contents of an instance are reached only through this call back into the visitor.
    if (node->getGNodeType() == GNT_INSTANCE) m_visitor->coVisitGNode(*node);
  }
  void visitGRep(GRep const*) override {}

  APIGVisitor* m_visitor = nullptr;
  std::vector<Visit> m_visits;
};

struct APIGVisitorTest : testing::Test {
  template <class Node>
  static Node* add(GGroup* parent, Node* node, int tag, int style = -1) {
    node->setTag(tag);
    node->setGStyleId(ElementId(style));
    parent->attachSubNode(node);
    return node;
  }

  std::vector<CoVisitor::Visit> visit() {
    CoVisitor coVisitor;
    APIGVisitor visitor(&coVisitor, &m_options);
    coVisitor.m_visitor = &visitor;
    visitor.traverse(m_root);
    // The walk must leave the context as it found it, with no style in force.
    EXPECT_EQ(visitor.getGNodeContext().getGStyleId(), -1);
    return coVisitor.m_visits;
  }

  APIGVisitorOptions m_options;
  GGroup m_root;
};

TEST_F(APIGVisitorTest, TheCoVisitorLearnsStyleAndPath) {
  GGroup symbol;
  add(&symbol, new GPoint, 31);
  GGroup* const group = add(&m_root, new GGroup, 1, /*style=*/100);
  add(group, new GPoint, 2);
  add(group, new GPoint, 3, /*style=*/200);
  add(group, new GInstance(new SampleInstanceInfo(&symbol)), 4);
  add(group, new GArray(new SampleInstanceInfo(&symbol)), 5);  // left out
  using Visits = std::vector<CoVisitor::Visit>;
  // Groups are not reported themselves. Point 2 takes style 100 from its group and point 3 has its
  // own 200, while point 31 in the symbol takes the 100 of the group that holds the instance.
  EXPECT_EQ(visit(), (Visits{{2, 100, {}}, {3, 200, {}}, {4, 100, {}}, {31, 100, {}}}));
  m_options.m_pickRequested = true;
  // The path runs from the outermost group to the node itself, and passes through the instance: 1,
  // 4, 31.
  EXPECT_EQ(visit(), (Visits{{2, 100, {1, 2}}, {3, 200, {1, 3}}, {4, 100, {1, 4}}, {31, 100, {1, 4, 31}}}));
}

TEST_F(APIGVisitorTest, HiddenNodesAndOtherViewsAreLeftOut) {
  add(&m_root, new GPoint, 1)->setVisibleType(VT_3);
  add(&m_root, new GPoint, 2)->setVisibleType(VT_HIDDEN);
  GFilter *const shown = add(&m_root, new GFilter, 3), *const other = add(&m_root, new GFilter, 4);
  // The two filters differ only in their direction, x against y.
  shown->addDirectionCondition(4, /*comparison=*/8, XYZ(1, 0, 0));
  other->addDirectionCondition(4, /*comparison=*/8, XYZ(0, 1, 0));
  add(shown, new GPoint, 5);
  add(other, new GPoint, 6);
  // One of the four points is visited by default, and the option adds just one more. Nodes come in
  // the order they were attached, so tag 1 is first.
  EXPECT_EQ(visit().size(), 1u);
  m_options.m_includeNonVisible = true;
  ASSERT_EQ(visit().size(), 2u);
  EXPECT_EQ(visit()[0].tag, 1);
}

TEST(GNodeContextTest, FacesTakeTheStyleOfTheirBody) {
  Owner<Geometry> const box = makeBox();
  box->setGStyleId(ElementId(100));
  Face* const face = getFace(*box, 0);
  face->setRenderStyleId(ElementId(9));
  GGroup group;
  group.setGStyleId(ElementId(200));
  // Each context is built on the one before, so the face is seen through the group and the group
  // through the body.
  GNodeContext const inBody(GNodeContext(), *box), inGroup(inBody, group), inFace(inGroup, *face);
  EXPECT_EQ(inGroup.getGStyleId(), 200);
  EXPECT_EQ(inGroup.getMaterialId(), -1);
  // The face takes the body's 100, although the group between them has set 200. Its material comes
  // from its own render style.
  EXPECT_EQ(inFace.getGStyleId(), 100);
  EXPECT_EQ(inFace.getMaterialId(), 9);
}

}
