/*
 * Gives the nodes and bodies of a copied tree new tags, derived from their old tag and a number
 * passed to the tagger. The generator turns each such history into a tag, so the same history
 * leads to the same tag again, and this is what the tests look up. They also cover the optional
 * maps for names, nodes and materials, the groups that are exempt, and old tags that occur twice.
 */
#include "gnodeutil/visitors/GTagomizer.h"

#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GCurveDisplayOffset.h"
#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

// Faces come before edges, so the first entry is the tag of face 0. A box gives 6 + 12 = 18 tags.
std::vector<int> getTags(Geometry const& geom) {
  std::vector<int> tags;
  for (int i = 0; i < geom.m_faces.size(); ++i) tags.push_back(geom.m_faces[i]->getTag());
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) tags.push_back(edge->getTag());
  return tags;
}

TEST(GTagomizerTest, CopiesGetTheSameTagsEachTime) {
  LocalGeomGenerator generator;
  Owner<Geometry> const first = makeBox(), second = makeBox();
  // Both boxes are tagged with the same generator and the same number 3, which is why their tags
  // have to agree.
  for (Geometry* const box : {first.get(), second.get()}) {
    crs::Map<int, int> oldToNew;
    GTagomizer(&generator, 3).setOldToNewTagMap(&oldToNew).traverse(*box);
    EXPECT_EQ(oldToNew.size(), box == first.get() ? 6u : 18u);  // edges count once they are known
  }
  std::vector<int> const tags = getTags(*first);
  EXPECT_EQ(tags.size(), 18u);
  EXPECT_EQ(tags, getTags(*second));
  // Equal lists could also mean that nothing was tagged, so no tag may be -1.
  EXPECT_EQ(std::count(tags.begin(), tags.end(), -1), 0);
  EXPECT_EQ(generator.getFaceId(FaceHist(CopiedFace, 1, 3)), tags[0]);
}

struct Tree : testing::Test {
  template <class Node>
  static Node* add(GGroup* parent, Node* node, int tag) {
    node->setTag(tag);
    parent->attachSubNode(node);
    return node;
  }
  static GLine* makeLine() { return new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0)); }

  LocalGeomGenerator m_generator;
  GGroup m_root;
};

TEST_F(Tree, CurvesAreNamedByTheirOldTags) {
  GLine* const line = add(&m_root, makeLine(), 7);
  crs::Map<int, TagIdxPair> names;
  // The name replaces both keys of the history: 40 and 2 stand where the old tag 7 and the number
  // 3 would be.
  names[7] = TagIdxPair(40, 2);
  GTagomizer(&m_generator, 3).setTag2TagMap(&names).traverse(m_root);
  EXPECT_NE(line->getTag(), -1);
  EXPECT_EQ(line->getTag(), m_generator.getCurveId(CurveHist(CopiedCurve, 40, 2, -1, -1)));

  // The name leads to a line now.
  GGroup other;
  // The arc has the old tag 7 as well and so gets the same history, whose tag belongs to the line
  // above. A node of another class cannot take it over: the arc ends with -1 and a report is made.
  GArc* const arc = add(&other, new GArc, 7);
  DbgReportCapture const reports;
  GTagomizer(&m_generator, 3).setTag2TagMap(&names).traverse(other);
  EXPECT_EQ(arc->getTag(), -1);
  EXPECT_EQ(reports.count("GNode class mismatch (GCurve)"), 1);
}

TEST_F(Tree, PointsMeshesAndWhatIsDrawnApartGetTags) {
  GPoint* const point = add(&m_root, new GPoint(1, 2, 3), 7);
  GPolyMesh* const mesh = add(&m_root, new GPolyMesh, 8);
  auto* const offset = new GCurveDisplayOffset;
  // The curve is held by the offset node and is not attached to the tree as a node of its own, yet
  // it has to be tagged too.
  offset->m_curve.reset(makeLine());
  offset->m_curve->setTag(9);
  m_root.attachSubNode(offset);
  crs::Map<int, GNode*> nodes;
  GTagomizer(&m_generator, 3).setNewTagToGNodeMap(&nodes).traverse(m_root);
  EXPECT_EQ(point->getTag(), m_generator.getCurveId(CurveHist(CopiedPoint, 7, 3, -1, -1)));
  EXPECT_EQ(mesh->getTag(), m_generator.getCurveId(CurveHist(CopiedPolyMesh, 8, 3, -1, -1)));
  EXPECT_EQ(offset->m_curve->getTag(), m_generator.getCurveId(CurveHist(CopiedCurve, 9, 3, -1, -1)));
  for (GNode* const node :
       {static_cast<GNode*>(point), static_cast<GNode*>(mesh), static_cast<GNode*>(offset->m_curve.get())}) {
    // Without this, the comparisons above would also hold if both sides were -1.
    EXPECT_NE(node->getTag(), -1);
    EXPECT_EQ(m_generator.getGeomFromId(node->getTag()), node);
  }
}

TEST_F(Tree, GroupsFromTheHackTagOnKeepTheirTags) {
  GGroup *const low = add(&m_root, new GGroup, 900), *const high = add(&m_root, new GGroup, 1200);
  GLine *const lowLine = add(low, makeLine(), 901), *const highLine = add(high, makeLine(), 5);
  // The tag of the group decides: 1200 is not below 1000, so the group and its line keep their
  // tags, even though the line's own 5 is below the limit. The group with 900 is retagged with its
  // contents.
  GTagomizer(&m_generator, 3).setHackTag(1000).traverse(m_root);
  EXPECT_NE(low->getTag(), 900);
  EXPECT_NE(lowLine->getTag(), 901);
  EXPECT_EQ(high->getTag(), 1200);
  EXPECT_EQ(highLine->getTag(), 5);
}

TEST_F(Tree, ATagComesBackOnlyInRelatedFilters) {
  // A is beside B; the others lie three filters deep.
  GFilter *const a = add(&m_root, new GFilter, -1), *const b = add(&m_root, new GFilter, -1);
  GFilter* deep[2];
  // Each pass builds a separate chain of three filters, so the two innermost ones have only the
  // root in common.
  for (GFilter*& filter : deep) filter = add(add(add(&m_root, new GFilter, -1), new GFilter, -1), new GFilter, -1);
  struct Case {
    GGroup *first, *second;
    bool isKept;
    int numWarnings;
  };
  int tag = 10;
  // Lines with the same old tag may both keep it in one parent or in the filters a and b, which
  // are siblings. In the other pairs one line loses its tag, and only the two deep filters cause a
  // warning.
  for (Case const c : {Case{&m_root, &m_root, true, 0},
                       {a, a, true, 0},
                       {a, b, true, 0},
                       {a, &m_root, false, 0},
                       {a, deep[0], false, 0},
                       {deep[0], deep[1], false, 1}}) {
    // The first line raises the tag and the second reuses it, so they share an old tag that no
    // earlier case had.
    GLine *const first = add(c.first, makeLine(), ++tag), *const second = add(c.second, makeLine(), tag);
    DbgReportCapture const reports;
    GTagomizer(&m_generator, tag).traverse(m_root);
    // Counts the lines left without a tag: none if both are kept, otherwise exactly one, whichever
    // it is.
    EXPECT_EQ((first->getTag() == -1) + (second->getTag() == -1), c.isKept ? 0 : 1);
    EXPECT_EQ(reports.count("Looks like illegal duplication"), c.numWarnings);
    // Takes both lines out again, so that the next case starts with filters only.
    delete c.first->detachSubNode(first);
    delete c.second->detachSubNode(second);
  }
}

TEST_F(Tree, MaterialsFollowTheTagsOfBodies) {
  Owner<Geometry> const box = makeBox();
  // The body needs a tag before the walk, because its material is looked up under the old one.
  box->setGeometryTag(m_generator, CurveHist(CopiedGeometryHE, 1, 1, -1, -1));
  int const oldTag = box->getGeometryTag();
  crs::Map<int, ElementId> oldMaterials, newMaterials;
  oldMaterials[oldTag] = ElementId(77);
  GTagomizer(&m_generator, 3)
      .setFamInstGeomTag2MaterialId(&oldMaterials)
      .setNewGeomTag2MaterialId(&newMaterials)
      .traverse(*box);
  EXPECT_NE(box->getGeometryTag(), oldTag);
  ASSERT_EQ(newMaterials.size(), 1u);
  // Material 77 was stored under the old tag and must now be found under the new one.
  EXPECT_EQ(newMaterials[box->getGeometryTag()], 77);
}

}
