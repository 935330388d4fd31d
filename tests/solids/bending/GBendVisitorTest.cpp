/*
 * Sends trees of drawing nodes through a visitor that builds a bent copy, and checks what
 * survives. A node that can't be bent is left out while its siblings go on, so the helper may
 * record both success and failure after one walk. Expected places come from the arc bender, which
 * lays x from 0 to 5 * PI onto a quarter circle of radius 10 about (0, 10, 0). The last test works
 * without the visitor and carries the hatching of one face over to another.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/nodes/FillPattern.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GGroup.h"
#include "solids/bending/GBendVisitor.h"
#include "solids/bending/GNodeAttributeSurfacePatternBender.h"
#include "solids/bending/SampleBenders.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
// End of the guide line. Bent, it lies at (10, 10, 0), where the direction X has turned to Y and Y
// to -X.
XYZ const END(5 * PI, 0, 0);

// What comes of a tree in one walk.
struct Walk {
  GeometryBender const bender = makeArcBender();
  GBendVisitorHelper helper;
  DbgReportCapture reports;
  Owner<GNode> made;

  // The walk owns the result and the caller borrows it: another bend() on the same walk replaces
  // it. Null means that nothing was made.
  GNode* bend(GNode const& root, GFilterTestData const* view = nullptr) {
    GBendVisitor visitor(bender, /*fillPatternTable=*/nullptr);
    made = Owner<GNode>(visitor.setHelper(&helper).setGFilterTestData(view).exec(&root));
    return made.get();
  }
};

TEST(GBendVisitorTest, RebuildsTrees) {
  GRep rep;
  rep.setTag(5);
  rep.setElementId(ElementId(12));
  auto* const group = new GGroup;
  group->setTag(6);
  rep.attachSubNode(group);
  GLine* const oblique = new GLine(O, XYZ(5, 1, 0), /*tag=*/7);
  oblique->setVisibleType(VT_HIDDEN);
  group->attachSubNode(oblique);
  // The point and the bare GNode are both missing from the bent group, which keeps just the line,
  // but only the point causes a report.
  group->attachSubNode(new GPoint(O));
  group->attachSubNode(new GNode);
  rep.attachSubNode(makeBox().release());

  Walk walk;
  auto const* const bent = static_cast<GRep const*>(walk.bend(rep));
  ASSERT_TRUE(bent && bent->isKindOf(GRep::s_GetARunTimeClass()));
  EXPECT_EQ(bent->getTag(), 5);
  EXPECT_EQ(bent->getElementId(), rep.getElementId());
  ASSERT_EQ(bent->numSubNodes(), 2);
  GNode const* const bentGroup = bent->getSubNode(0);
  EXPECT_EQ(bentGroup->getTag(), 6);
  ASSERT_EQ(bentGroup->numSubNodes(), 1);
  EXPECT_EQ(bentGroup->getSubNode(0)->getTag(), 7);
  EXPECT_EQ(bentGroup->getSubNode(0)->getVisibleType(), VT_HIDDEN);
  // The geometry must be the bent one, found among the new sub nodes.
  EXPECT_EQ(bent->getGeometry(), bent->getSubNode(1));
  EXPECT_TRUE(walk.helper.someSucceeded());
  EXPECT_TRUE(walk.helper.someFailed());
  EXPECT_EQ(walk.reports.count("GPoint not supported by GBendVisitor"), 1);
  EXPECT_EQ(walk.reports.get().size(), 1);
}

// A body of the host's own.
class OtherBRep : public GBRep {
 public:
  // Bare answers, enough to make the class concrete.
  void unsetGeometryTag() override {}
  int allEdgeCount() const override { return 0; }
  Err findExtremaInDirection(double const*, double*, double const*) const override { return ERR_FAILURE; }
  GBRep* copyAllWithoutGeomGenerator() const override { return nullptr; }

 private:
  GNode* getEdgeForIdx_DO_NOT_USE(int) const override { return nullptr; }
};

TEST(GBendVisitorTest, RefusesWhatCantBend) {
  struct {
    Owner<GNode> node;
    char const* warning;
  } const cases[] = {{Owner<GNode>(new GPolyLine), "gnode not supported by GBendVisitor"},
                     {Owner<GNode>(new OtherBRep), "GBRep not supported by GBendVisitor"},
                     {Owner<GNode>(new GElement), "GElement not supported by GBendVisitor"},
                     {Owner<GNode>(new GLine(XYZ(1, 11, 0), XYZ(5, 11, 0))), ""}};  // beyond the centre of the bend
  for (auto const& c : cases) {
    // A new walk for each node, so that flags and reports come from this node alone.
    Walk walk;
    EXPECT_EQ(walk.bend(*c.node), nullptr);
    EXPECT_TRUE(walk.helper.someFailed());
    EXPECT_FALSE(walk.helper.someSucceeded());
    EXPECT_GE(walk.reports.count(c.warning), 1) << c.warning;
  }
}

TEST(GBendVisitorTest, FiltersGiveWayToTheirSubNodesInAView) {
  GFilter filter;
  filter.addDirectionCondition(4, 0, Z);  // views at right angles to z
  for (double const y : {1, 2}) {
    auto* const group = new GGroup;
    group->attachSubNode(new GLine(XYZ(0, y, 0), XYZ(5, y, 0)));
    filter.attachSubNode(group);
  }
  GFilterTestData fromSide, fromAbove;
  fromSide.setViewDir(X, /*cutOrigin=*/nullptr);
  fromAbove.setViewDir(Z, /*cutOrigin=*/nullptr);
  Walk withoutView, above, side;
  // Without a view the filter itself is rebuilt with both groups, and its condition still turns
  // down the view from above.
  EXPECT_EQ(withoutView.bend(filter)->getGNodeType(), GNT_FILTER);
  EXPECT_EQ(withoutView.made->numSubNodes(), 2);
  EXPECT_FALSE(static_cast<GFilter&>(*withoutView.made).isGoodView(fromAbove));

  EXPECT_EQ(above.bend(filter, &fromAbove), nullptr);
  // Leaving out a filter that doesn't suit the view is no failure, though the result is null.
  EXPECT_FALSE(above.helper.someFailed());

  // There is room for one node at the top. The other group goes with all that it has.
  ASSERT_TRUE(side.bend(filter, &fromSide));
  EXPECT_EQ(side.made->getGNodeType(), GNT_GROUP);
  EXPECT_EQ(side.made->numSubNodes(), 1);
  EXPECT_EQ(side.reports.count("Somehow we're copying something with no parent"), 1);
}

// Normals follow the curve, also where bending changes its parameters: the line starts 2 after the guide line.
TEST(GBendVisitorTest, NormalsTurnWithTheirCurve) {
  GCurveDisplayOffset node;
  node.setTag(3);
  node.m_curve.reset(new GLine(XYZ(2, 0, 1), END + Z));
  Arr<double[3]> normals;
  Arr<double> params;
  // The normal is Z at the start and Y at the end, tied to the line's own end parameters.
  for (int end : {0, 1}) {
    params.append(node.m_curve->getEndParam(end));
    std::copy_n(end ? &Y.x : &Z.x, 3, normals.extend());
  }
  node.m_normals.reset(new LinearInterpolationOfNormals(params, normals));
  Walk walk;
  auto const* const bent = static_cast<GCurveDisplayOffset const*>(walk.bend(node));
  ASSERT_TRUE(bent);
  EXPECT_EQ(bent->getTag(), 3);
  EXPECT_EQ(bent->m_curve->curveType(), GCT_ARC);
  XYZ atStart, atEnd;
  // Evaluated at the ends of the arc, whose parameters needn't be those of the line. The bend
  // turns about z, so Z stays as it is, while Y at the end has made the full quarter turn to -X.
  ASSERT_EQ(bent->m_normals->evaluate(bent->m_curve->getEndParam(0), atStart), ERR_SUCCESS);
  ASSERT_EQ(bent->m_normals->evaluate(bent->m_curve->getEndParam(1), atEnd), ERR_SUCCESS);
  EXPECT_LT(vecDist(atStart, Z), 1e-9);
  EXPECT_LT(vecDist(atEnd, -X), 1e-9);

  // Without normals the node can't be bent, and nothing comes back.
  node.m_normals.reset();
  EXPECT_EQ(Walk().bend(node), nullptr);
}

class OnePattern : public FillPatternTableInterface {
 public:
  // Knows the id 8 and answers null to others. The pattern belongs to the table, so the pointer is
  // good as long as the table lives.
  FillPattern const* getFillPattern(ElementId id) const override { return id == ElementId(8) ? &m_pattern : nullptr; }

 private:
  FillPattern m_pattern;
};

TEST(GBendVisitorTest, HatchingBendsWithItsFace) {
  GeometryBender const bender = makeArcBender();
  Owner<Geometry> const source = makeSheet({makeRectangle({0, -1}, {5 * PI, 1})}),
                        target = makeSheet({makeRectangle({0, -1}, {5 * PI, 1})});
  GFace *const face = getFace(*source, 0), *const bentFace = getFace(*target, 0);
  OnePattern const table;
  // The id -1 passes although the table has no pattern for it. The id 9 fails for want of a
  // pattern, and the id 8 without a table is a bad argument.
  struct {
    int patternId;
    FillPatternTableInterface const* table;
    Err err;
  } const cases[] = {
      {8, &table, ERR_SUCCESS}, {-1, &table, ERR_SUCCESS}, {9, &table, ERR_FAILURE}, {8, nullptr, ERR_BAD_ARGUMENTS}};
  for (auto const& c : cases) {
    DbgReportCapture const reports;
    (void)face->getFillingForWrite()->placeFaceHatching(END, X, 2, true, nullptr, ElementId(c.patternId), 4, false);
    EXPECT_EQ(GNodeAttributeSurfacePatternBender(bender, c.table).setFaceAttributes(bentFace, face), c.err);
    // The placement is compared only where the call has succeeded.
    if (c.err) continue;
    XYZ origin, dir;
    double scale = 0;
    ASSERT_EQ(bentFace->getFilling()->getFaceHatchingPlacement(origin, dir, &scale, nullptr, nullptr), ERR_SUCCESS);
    // The hatching was placed at END along X, so its origin and direction must follow the bend
    // while its scale of 2 stays.
    EXPECT_LT(vecDist(origin, XYZ(10, 10, 0)), 1e-9);
    EXPECT_LT(vecDist(dir, Y), 1e-9);
    EXPECT_EQ(scale, 2);
    EXPECT_EQ(bentFace->getFilling()->getFillPatternId(), ElementId(c.patternId));
  }
}

}
