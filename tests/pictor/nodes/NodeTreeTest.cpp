// A small tree of all kinds of nodes: walked, boxed, searched, copied, stored.
#include <gtest/gtest.h>

#include <string>

#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GVisitor.h"
#include "pictor/nodes/NodeTools.h"
#include "pictor/nodes/SampleSymbol.h"
#include "pictor/nodes/TestBRep.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "pictor/nodes/brep/LoopEdges.h"

namespace {
// Hands the node to the parent and returns it in its own type, so the caller can go on filling it.
// The parent owns it from then on.
template <class T>
T* attach(GGroup* parent, T* node, int tag) {
  node->setTag(tag);
  parent->attachSubNode(node);
  return node;
}

class NodeTree : public testing::Test {
 protected:
  // Builds, in this order below the root: group, body, mesh, filter, instance and curve offset.
  // The tests rely on these positions, as in getSubNode(4) for the instance. Tag 20 is used twice,
  // in the symbol and below the filter.
  NodeTree() {
    attach(&m_symbol, new GPoint(1, 1, 1), 20);

    GGroup* group = attach(&m_root, new GGroup, 1);
    attach(group, new GPoint(-1, 0, 0), 2);
    attach(group, new GLine(XYZ(0, 0, 0), XYZ(0, 5, 0)), 3);
    m_body = attach(&m_root, new TestBRep, 4);
    m_body->addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
    FacetedTopology* mesh = attach(&m_root, new GPolyMesh, 5)->getFacetedTopologyForWrite();
    for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 0, -2)}) mesh->addPoint(pnt);
    int const facet[3] = {0, 1, 2};
    mesh->addFacet(facet, nullptr, 3);
    m_filter = attach(&m_root, new GFilter, 6);
    // Of the two views in FindsNodesWhereTheyAreShown, the condition lets the one looking down
    // along z see the content and hides it from the other.
    m_filter->addDirectionCondition(5, 6, XYZ(0, 0, 1));
    attach(m_filter, new GPoint(0, 0, 0), 20);
    m_instance = attach(&m_root, new GInstance(new SampleSymbol(&m_symbol, XYZ(10, 0, 0))), 8);
    GCurveDisplayOffset* offset = attach(&m_root, new GCurveDisplayOffset, 9);
    offset->m_curve.reset(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0), 10));
    offset->m_normals.reset(new LinearInterpolationOfNormals);
    m_root.setElementId(ElementId(42));
  }

  // SampleSymbol does not own what it shows. Members are destroyed in reverse order, so m_symbol,
  // declared first, outlives the instance in m_root.
  GRep m_symbol, m_root;
  TestBRep* m_body;
  GFilter* m_filter;
  GInstance* m_instance;
};

// Writes down the tags it meets; edges and faces as letters.
class TagWriter : public GVisitor {
 public:
  explicit TagWriter(std::string* text) : m_text(text) {}
  // One visitor per node: the base class works out the state for the node from its parent's, while
  // the text is shared through the pointer.
  TagWriter(TagWriter const& parent, GNode const& node) : GVisitor(parent, node), m_text(parent.m_text) {}
  void traverse(GNode const& node) const override { TagWriter(*this, node).directTraverse(node); }
  // Picks the handler by the type of the node. Types without one, such as the group, write
  // nothing, but what is below them is still walked.
  void directTraverse(GNode const& node) const override { s_actions.run(*this, node); }

 private:
  void visitGFace(GFace const& face) {
    *m_text += "F";
    face.traverseSubnodes(*this);
  }
  void visitGEdge(GEdge&) { *m_text += "e"; }
  void visitGPoint(GPoint const& point) const { writeTag(point); }
  void visitGCurve(GNode const& curve) { writeTag(curve); }
  void writeTag(GNode const& node) const {
    *m_text += std::to_string(node.getTag()) + "/" + std::to_string(m_depth) + " ";
  }

  static GVisitorActionMap const s_actions;
  std::string* m_text;
};
GVisitorActionMap const TagWriter::s_actions([](GVisitorActionMap& map) {
  map.set<&TagWriter::visitGFace>(GNT_FACE);
  map.set<&TagWriter::visitGEdge>(GNT_EDGE);
  map.set<&TagWriter::visitGPoint>(GNT_POINT);
  map.set<&TagWriter::visitGCurve>(GNT_CURVE);
});

class HasTag : public crs::Closure1<GNode const*, int> {
 public:
  explicit HasTag(int tag) : m_tag(tag) {}
  // 0 picks the node. For others, 1 passes them over while the search goes on below, as the hit at
  // depth 3 shows.
  int operator()(GNode const* node) const override { return node->getTag() == m_tag ? 0 : 1; }

 private:
  int m_tag;
};

std::vector<uint8_t> store(AObject const& object) {
  std::vector<uint8_t> bytes;
  EXPECT_EQ(storeObject(&object, object.getRuntimeClass(), &bytes), ERR_SUCCESS);
  return bytes;
}
}

TEST_F(NodeTree, IsWalkedInOrderWithEachEdgeOnce) {
  std::string text;
  TagWriter(&text).traverse(m_root);
  // Each number is tag/depth. The 12 edges are written with the first face that has them: four at
  // the bottom, four at the top, two upright ones at each of the next two sides, none at the last
  // two. The symbol's point is at depth 3 because the instance and the symbol's GRep lie above it.
  EXPECT_EQ(text, "2/2 3/2 FeeeeFeeeeFeeFeeFF20/2 20/3 10/2 ");
}

TEST_F(NodeTree, KnowsItsModel) {
  ModelGNodeSetter(nullptr).traverse(m_root);
  EXPECT_EQ(m_body->m_edges[11]->m_pModelNode, &m_root);
  EXPECT_EQ(m_symbol.getSubNode(0)->m_pModelNode, &m_root);
}

TEST_F(NodeTree, IsBoxedWithInstancesInPlace) {
  Outline box;
  ASSERT_EQ(GOutliner::computeOutline(&m_root, &box), ERR_SUCCESS);
  // The -1 comes from the point in the group, the -2 from the mesh. In the maximum, 11 is the
  // symbol's point at x = 1 moved by 10, 5 the end of the line and 1 the top of the body.
  EXPECT_EQ(box.getMinimumPoint(), XYZ(-1, 0, -2));
  EXPECT_EQ(box.getMaximumPoint(), XYZ(11, 5, 1));

  EXPECT_FALSE(m_root.getBBox(&box));
  EXPECT_EQ(GOutliner::computeAndSetBBox(m_body), ERR_SUCCESS);
  ASSERT_TRUE(GInfo::getBoundingBox(*m_body, &box));
  EXPECT_EQ(box.getMaximumPoint(), XYZ(3, 2, 1));
  for (int i = 0; i < 6; ++i) m_body->m_faces[i]->setInactive();
  GEdge* const edge = m_body->m_edges[0];
  EXPECT_EQ(GOutliner::computeOutline(edge, &box), ERR_SUCCESS);
  // An edge cut out of the rings on both sides has no outline, though the inactive faces alone did
  // not stop it.
  edge->m_next[0] = edge->m_next[1] = nullptr;
  EXPECT_EQ(GOutliner::computeOutline(edge, &box), ERR_FAILURE);
  EXPECT_EQ(GOutliner::computeAndSetBBox(m_body), ERR_FAILURE);
  EXPECT_FALSE(GInfo::getBoundingBox(*m_body, &box)) << "an old box must not stay";
}

TEST_F(NodeTree, FindsNodesWhereTheyAreShown) {
  Trf shift;
  shift.setToTranslation(XYZ(0, 0, 100));
  GFilterTestData const fromAbove(ViewTypeSpatial, 2, XYZ(0, 0, -1), nullptr, nullptr, nullptr);
  GFilterTestData const fromBelow(ViewTypeSpatial, 2, XYZ(0, 0, 1), nullptr, nullptr, nullptr);
  for (auto const& [view, count] : {std::pair(&fromAbove, 2), std::pair(&fromBelow, 1)}) {
    Arr<GNode const*> nodes;
    Arr<Trf> trfs;
    Arr<int> depths;
    parseForGNodes(&m_root, &nodes, HasTag(20), view, &trfs, &depths, &shift);
    ASSERT_EQ(nodes.size(), count);
    EXPECT_EQ(nodes.back(), m_symbol.getSubNode(0));
    EXPECT_EQ(XYZ(trfs.back().t), XYZ(10, 0, 100));
    EXPECT_EQ(depths.back(), 3);
  }
}

TEST_F(NodeTree, ComesBackEqualFromCopyAndArchive) {
  // Swapped sides, an inactive face, a filling line and a tag must survive both ways; the boxes
  // must not, as the checks on getBBox() show.
  m_body->m_edges[3]->swapSides();
  m_body->m_faces[2]->setInactive();
  m_body->m_faces[1]->getFillingForWrite()->addFillingLine(1, UV(0, 0), UV(1, 1));
  m_body->setTag(77);
  EXPECT_EQ(GOutliner::computeAndSetBBox(&m_root), ERR_SUCCESS);

  std::vector<uint8_t> const bytes = store(m_root);
  Owner<GRep> copied(copyObject(&m_root, CopyObjectOptions()));
  void* loaded = nullptr;
  ASSERT_EQ(loadObject(bytes, GRep::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<GRep> read(static_cast<GRep*>(loaded));
  for (GRep* twin : {copied.get(), read.get()}) {
    EXPECT_EQ(store(*twin), bytes);
    Outline box;
    EXPECT_FALSE(twin->getBBox(&box));
    ASSERT_TRUE(twin->getGeometry());
    GFace const& face = *twin->getGeometry()->m_faces[0];
    EXPECT_EQ(face.getFirstGLoop()->m_pFace, &face);
    for (GEdge const* edge : LoopEdges(*face.getFirstGLoop())) EXPECT_TRUE(edge->isActive());
  }
  // A copied instance goes on showing the same symbol; the symbol is not copied along.
  EXPECT_EQ(static_cast<GInstance*>(copied->getSubNode(4))->getSymbolGRep(nullptr), &m_symbol);
}

TEST_F(NodeTree, HandsNodesOverOneByOne) {
  Owner<GNode> body(m_root.detachSubNode(m_body));
  EXPECT_EQ(m_root.getGeometry(), nullptr);
  EXPECT_EQ(m_root.detachSubNode(m_body), nullptr);

  GPoint* point = new GPoint;
  // The body is gone from the root, so nothing is replaced and the point still belongs to the
  // test.
  EXPECT_FALSE(m_root.replaceSubNode(m_body, point));
  EXPECT_TRUE(m_root.replaceSubNode(m_filter, point));
  // The replaced node goes back to the caller, who has to free it.
  Owner<GNode> filter(m_filter);
  EXPECT_EQ(m_root.getSubNode(2), point);

  OwnerArr<GNode> more;
  more.append(new GPoint(1, 0, 0));
  m_root.attachSubNodes(more);
  m_root.attachSubNode(body.release(), 0);
  EXPECT_TRUE(more.empty());
  EXPECT_EQ(m_root.numSubNodes(), 7);
  EXPECT_EQ(m_root.getSubNode(0), m_body);

  Owner<GRep> twin = m_root.copy();
  EXPECT_EQ(twin->numSubNodes(), 0);
  EXPECT_EQ(twin->getElementId(), ElementId(42));
}

TEST(NodeOrder, GoesByTagAndTellsUntaggedNodesApart) {
  GPoint tagged[3], untagged[2];
  tagged[0].setTag(5);
  tagged[1].setTag(5);
  tagged[2].setTag(3);
  crs::Set<GNode*, CompareGNodesByTags> nodes;
  for (GPoint& node : tagged) nodes.insert(&node);
  for (GPoint& node : untagged) nodes.insert(&node);
  // The second node with tag 5 counts as a duplicate, while the two untagged ones are both kept.
  // They sort below the tagged nodes.
  ASSERT_EQ(nodes.size(), 4u);
  EXPECT_EQ(*nodes.rbegin(), &tagged[0]);
  EXPECT_EQ(*std::next(nodes.rbegin()), &tagged[2]);
}

TEST(NodeOwnership, TakesAHundredThousandLoopsWithoutRecursion) {
  Owner<TestPlaneFace> face(new TestPlaneFace);
  for (int i = 0; i < 100000; ++i) {
    GEdgeLoop* loop = new GEdgeLoop(face.get());
    // New loops go in at the front. Freeing, copying or storing this chain with one nested call
    // per link could use up the stack.
    loop->m_pNextLoop = face->m_pFirstLoop;
    face->m_pFirstLoop = loop;
  }
  std::vector<uint8_t> const bytes = store(*face);
  Owner<TestPlaneFace> copied(copyObject(face.get(), CopyObjectOptions()));
  EXPECT_EQ(copied->numLoops(), 100000);
  void* loaded = nullptr;
  ASSERT_EQ(loadObject(bytes, GFace::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<GFace> read(static_cast<GFace*>(loaded));
  EXPECT_EQ(read->numLoops(), 100000);
}

TEST(GInstanceTest, CopiesStayWhereTheyAreWhenOneMoves) {
  GPoint symbol;
  RefPtr<InstInfoBase> const info(new SampleSymbol(&symbol, XYZ(1, 0, 0)));
  GInstance moved(info), copy(info);
  Trf turn;
  ASSERT_EQ(turn.setToRotation(HALF_PI, XYZ(0, 0, 1)), ERR_SUCCESS);
  // Both instances start from the same info, so the turn must not write to what they share: one
  // goes from (1, 0, 0) to (0, 1, 0), the other stays.
  moved.concatTrf(turn);
  EXPECT_TRUE(vecAlmostEqual(moved.getTrf().t, XYZ(0, 1, 0)));
  EXPECT_TRUE(vecAlmostEqual(copy.getTrf().t, XYZ(1, 0, 0)));
  EXPECT_EQ(moved.getSymbolGRep(nullptr), &symbol);
}

TEST(GFilterTest, ConditionsTurnWithTheSpaceAroundThem) {
  constexpr int PARALLEL = 8;
  XYZ const x(1, 0, 0), z(0, 0, 1), origin;
  GFilter filter;
  filter.addDirectionCondition(4, PARALLEL, z);
  Trf turn;
  ASSERT_EQ(turn.setToRotation(HALF_PI, XYZ(0, 1, 0)), ERR_SUCCESS);
  // The turn takes z to x. The scale must not count, since a condition is about direction alone.
  turn.scaleLeft(3);
  filter.transformConditions(turn);
  EXPECT_TRUE(filter.isGoodView({ViewTypePlain, 2, x, origin, nullptr, nullptr}));
  EXPECT_FALSE(filter.isGoodView({ViewTypePlain, 2, z, origin, nullptr, nullptr}));
}

// Rays pass by what lies outside its box.
TEST(GArrayTest, ItsBoxHoldsAllCopies) {
  GPoint symbol(1, 0, 0);
  Trf step;
  step.setToTranslation(XYZ(0, 2, 0));
  GArray const array(new SampleSymbol(&symbol, XYZ(0, 0, 5)), /*numCopies=*/3, step);
  Outline box;
  ASSERT_EQ(GOutliner::computeOutline(&array, &box), ERR_SUCCESS);
  EXPECT_EQ(box.getMinimumPoint(), XYZ(1, 0, 5));
  // The first copy takes no step, so the three lie at y = 0, 2 and 4, each raised by the 5 of the
  // symbol.
  EXPECT_EQ(box.getMaximumPoint(), XYZ(1, 4, 5));
}
