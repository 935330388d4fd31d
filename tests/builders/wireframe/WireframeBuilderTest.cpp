/*
 * Checks which nodes a wireframe shape accepts and how they end up in a GRep. ValidatedShape
 * judges curves, points and whole nodes, reports refused curves with a reason and keeps copies of
 * what addShape accepts. WireframeBuilder throws on refused input instead, and yields a GRep only
 * while it holds something.
 */
#include "builders/wireframe/WireframeBuilder.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "builders/wireframe/ValidatedShape.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

GLine makeLine(double length) { return GLine(XYZ(), XYZ(length, 0, 0)); }

// The limits are tried from both sides: a line of exactly MAX_LENGTH passes, one unit more
// doesn't. Each case has its own report capture, so a refusal must be reported once per call.
TEST(ValidatedShapeTest, CurvesAndPointsMustHaveASoundSize) {
  double const nan = std::nan("");
  struct {
    GLine line;
    char const* refusal;  // null: accepted
  } const curves[] = {
      {makeLine(1), nullptr},
      {makeLine(MAX_LENGTH), nullptr},
      {GLine(), "Attempted to add an unbounded curve"},
      {makeLine(0), "Attempted to add a degenerate curve"},
      {makeLine(0.001), "Attempted to add a too short curve"},
      {makeLine(MAX_LENGTH + 1), "Attempted to add a curve that doesn't fit into Tavro design cube"},
  };
  ValidatedShape shape;
  for (bool const allow : {false, true}) {  // changes nothing
    shape.setAllowShortCurvesAndEdges(allow);
    shape.setAllowDegenerateCurvesAndEdges(allow);
    for (auto const& c : curves) {
      SCOPED_TRACE(c.refusal ? c.refusal : "accepted");
      DbgReportCapture const reports;
      EXPECT_EQ(shape.validateCurve(&c.line), !c.refusal);
      if (c.refusal) EXPECT_EQ(reports.count(c.refusal), 1);
    }
  }
  // The y of beyond sits at the limit, which atLimit shows to be allowed, but z = 1000 takes the
  // point farther from the origin than MAX_LENGTH. NaN compares false with everything, so a check
  // that merely looks for too large values would let nowhere through.
  GPoint const atLimit(0, -MAX_LENGTH, 0), beyond(0, MAX_LENGTH, 1000), nowhere(nan, 0, 0);
  EXPECT_TRUE(shape.validatePoint(&atLimit));
  EXPECT_FALSE(shape.validatePoint(&beyond));
  EXPECT_FALSE(shape.validatePoint(&nowhere));
}

TEST(ValidatedShapeTest, NodesAreAcceptedByTheirKind) {
  // The groups become owners of what is attached, hence the plain new and release().
  GGroup empty, flat, withBody, nested;
  flat.attachSubNode(new GPoint);
  withBody.attachSubNode(makeBox().release());
  nested.attachSubNode(new GGroup);
  GPolyMesh const mesh;
  GNode const other;
  // The sides (0, 0)-(1, 1) and (1, 0)-(0, 1) of the bow tie cross at (0.5, 0.5), so its boundary
  // intersects itself.
  Owner<Geometry> const box = makeBox(), sheet = makeSheet({{{0, 0}, {1, 0}, {0, 1}}}),
                        bowTie = makeSheet({{{0, 0}, {1, 1}, {1, 0}, {0, 1}}});
  struct {
    char const* name;
    GNode const* node;
    bool isAccepted;
  } const cases[] = {
      {"mesh", &mesh, true},
      {"box", box.get(), true},
      {"sheet", sheet.get(), true},
      {"flat group", &flat, true},
      {"empty group", &empty, false},
      {"group with a body", &withBody, false},
      {"nested group", &nested, false},
      {"plain node", &other, false},
      {"bow tie", bowTie.get(), false},
  };
  ValidatedShape const shape;
  DbgReportCapture const reports;
  for (auto const& c : cases) EXPECT_EQ(shape.validateGNode(c.node), c.isAccepted) << c.name;
  EXPECT_EQ(reports.count("Found an unsupported GNode subtype: GNode"), 1);
}

TEST(ValidatedShapeTest, AcceptedNodesAreCopied) {
  ValidatedShape shape;
  OwnerArr<GNode> nodes;
  nodes.append(new GLine(makeLine(0.001)));
  nodes.append(new GPoint(1, 2, 3));
  // The line of length 0.001 is too short and is left out. The result counts what was accepted,
  // here just the point.
  EXPECT_EQ(shape.addShape(nodes), 1);
  ASSERT_EQ(shape.getNodes().size(), 1);
  auto const* const pnt = dynamic_cast<GPoint const*>(shape.getNodes()[0]);
  ASSERT_TRUE(pnt);
  EXPECT_NE(pnt, nodes[1]);
  EXPECT_EQ(pnt->m_pnt, XYZ(1, 2, 3));

  // A null entry makes addShape throw without keeping anything of that call. addValidatedShape
  // then takes all three entries unchecked, the null and the short line included: 1 + 3 = 4.
  nodes.append(Owner<GNode>());
  EXPECT_THROW(shape.addShape(nodes), ArgumentNullException);
  shape.addValidatedShape(nodes);
  EXPECT_EQ(shape.getNodes().size(), 4);
}

TEST(WireframeBuilderTest, CurvesAndPointsAreCollected) {
  WireframeBuilder builder;
  EXPECT_TRUE(builder.isEmpty());
  EXPECT_FALSE(builder.getGRep());

  GLine const line = makeLine(1), unbounded;
  GPoint const pnt(1, 2, 3), beyond(0, MAX_LENGTH, 1000);
  EXPECT_THROW(builder.addCurve(nullptr), ArgumentNullException);
  EXPECT_THROW(builder.addPoint(nullptr), ArgumentNullException);
  EXPECT_THROW(builder.addPoint(&beyond), ArgumentException);
  // Caught by hand, since EXPECT_THROW alone can't compare the argument name and message.
  // ADD_FAILURE covers the case that nothing is thrown.
  try {
    builder.addCurve(&unbounded);
    ADD_FAILURE();
  } catch (ArgumentException const& e) {
    EXPECT_EQ(e.getArgumentName(), "GCurve");
    EXPECT_EQ(e.getMessage(), "GCurve is not acceptable for a wireframe shape representation.");
  }
  // Still null: the refused curve and points have left nothing behind in the builder.
  EXPECT_FALSE(builder.getGRep());

  builder.addCurve(&line);
  builder.addPoint(&pnt);
  // The sub-nodes keep the order in which they were added, the line before the point.
  GRep const* const rep = builder.getGRep().get();
  ASSERT_TRUE(dynamic_cast<GElement const*>(rep));
  EXPECT_EQ(rep->getObjectType(), 3);
  ASSERT_EQ(rep->numSubNodes(), 2);
  EXPECT_TRUE(dynamic_cast<GLine const*>(rep->getSubNode(0)));
  EXPECT_TRUE(dynamic_cast<GPoint const*>(rep->getSubNode(1)));
  EXPECT_FALSE(builder.isEmpty());
  builder.reset();
  EXPECT_TRUE(builder.isEmpty());
  EXPECT_FALSE(builder.getGRep());
}

}
