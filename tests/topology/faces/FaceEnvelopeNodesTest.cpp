/*
 * Checks how a face without loops is drawn from its envelope alone, as a small tree of curves,
 * groups, filters or a solid body. A helper builds the face, asks for its nodes and passes on the
 * single result, and another turns that tree into text for comparison. The view direction, the
 * wish for lines, a clipping box and a style decide what is drawn.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GGroup.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

// Left at its defaults, it asks for a drawing without view direction, clipping or style.
struct Request {
  XYZ const* viewDir = nullptr;
  bool asLines = false;
  XYZ const *boxMin = nullptr, *boxMax = nullptr;
  bool overrideStyle = false;
};

// The drawing of the patch from (0, low) to (2, 3).
Owner<GNode> draw(Surface* surface, Request const& r = {}, double low = 1) {
  Face face(nullptr, surface, nullptr, /*normalFlipped=*/false);
  face.setTag(7);
  face.updateEnvelopeForPnt(UV(0, low));
  face.updateEnvelopeForPnt(UV(2, 3));
  OwnerArr<GNode> nodes;
  // Passes a point as three doubles by the address of its x, which relies on y and z following it
  // directly. Null stays null.
  auto const asArray = [](XYZ const* p) -> double const* { return p ? &p->x : nullptr; };
  // The style arguments are the same for every drawing, so that a test can see whether
  // overrideStyle makes them count.
  face.getEnvelopeGNodes(&nodes, asArray(r.viewDir), r.asLines, asArray(r.boxMin), asArray(r.boxMax), r.overrideStyle,
                         VT_TAG, ElementId(5), /*shown=*/false, /*useStyle=*/false, nullptr, false, false);
  EXPECT_LE(nodes.size(), 1);
  // The node is taken out of the array, as it has to outlive both the array and the face.
  return Owner<GNode>(nodes.empty() ? nullptr : nodes.take(0));
}

// "line" or "arc", and what groups and filters hold.
std::string describe(GNode const* node) {
  if (!node) return "nothing";
  if (node->getGNodeType() == GNT_CURVE)
    return static_cast<GCurve const*>(node)->curveType() == GCT_ARC ? "arc" : "line";
  std::string text = node->getGNodeType() == GNT_FILTER ? "filter(" : node->getGNodeType() == GNT_BREP ? "body(" : "(";
  // Bodies are not opened, so they read "body()" whatever they contain.
  if (node->getGNodeType() != GNT_BREP)
    for (int i = 0; i < node->numSubNodes(); ++i) text += (i ? " " : "") + describe(node->getSubNode(i));
  return text + ")";
}

TEST(FaceEnvelopeNodesTest, PatchesAreDrawnAsTheyAreSeen) {
  double const range[2] = {1, 2};
  GArc const profile(X * 5, 2, X, Z, range);
  struct {
    char const* name;
    Surface* surface;
    Request request;
    char const* drawing;
    // Starts the patch at v = 1 unless a case sets it. At v = 0 the cone begins in its apex, where
    // the lower arc shrinks to a point and is left out.
    double low = 1;
  } const cases[] = {
      {"plane", new Plane, {}, "(body())"},
      {"plane as lines", new Plane, {nullptr, true}, "filter((filter(line) filter(line) filter(line) filter(line)))"},
      {"plane from its edge", new Plane, {&X}, "line"},
      {"cylinder", new CylSurf(X, Y, Z, ORIGIN, 2), {&X}, "(arc line line)"},
      {"cylinder as lines", new CylSurf(X, Y, Z, ORIGIN, 2), {nullptr, true}, "filter((arc line line))"},
      {"cylinder along its axis", new CylSurf(X, Y, Z, ORIGIN, 2), {&Z, true}, "arc"},
      {"cone", new ConeSurf(X, Y, Z, ORIGIN, 0.5), {}, "(arc line arc line)"},
      {"cone from its apex", new ConeSurf(X, Y, Z, ORIGIN, 0.5), {}, "(line arc line)", 0},
      {"torus", new SurfRev(X, Y, Z, ORIGIN, &profile), {}, "nothing"}};
  DbgReportCapture const reports;
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    EXPECT_EQ(describe(draw(test.surface, test.request, test.low).get()), test.drawing);
  }
  // The surface of revolution is the one case that isn't supported. It gives no node but a single
  // report.
  EXPECT_EQ(reports.count("Unexpected surface type in Face::getEnvelopeGNodes."), 1);
}

TEST(FaceEnvelopeNodesTest, PlanesFromTheirEdgeShowTheNearSide) {
  struct {
    XYZ viewDir, start, end;
  } const cases[] = {
      {X, {0, 3, 0}, {0, 1, 0}}, {-X, {2, 1, 0}, {2, 3, 0}}, {Y, {0, 1, 0}, {2, 1, 0}}, {-Y, {2, 3, 0}, {0, 3, 0}}};
  for (auto const& test : cases) {
    Owner<GNode> const line = draw(new Plane, {&test.viewDir});
    XYZ start, end;
    static_cast<GCurve const*>(line.get())->getEnds(start, end);
    EXPECT_TRUE(almostEqual(start, test.start) && almostEqual(end, test.end));
  }
}

TEST(FaceEnvelopeNodesTest, RectanglesEndAtTheBoxAndTakeTheStyle) {
  // Cuts the patch of 0 to 2 by 1 to 3 down to 0 to 1 by 2 to 3. The box's upper y of 9 lies
  // beyond the patch and changes nothing.
  XYZ const boxMin(-1, 2, -1), boxMax(1, 9, 1);
  for (bool const isOverridden : {false, true}) {
    Owner<GNode> const node = draw(new Plane, {nullptr, false, &boxMin, &boxMax, isOverridden});
    EXPECT_EQ(node->getTag(), 7);
    // The request says not shown, tagged and style 5, which counts only when the style is
    // overridden.
    EXPECT_EQ(node->isShown(), !isOverridden);
    EXPECT_EQ(node->getVisibleType(), isOverridden ? VT_TAG : VT_VISIBLE);
    EXPECT_EQ(node->getGStyleId(), isOverridden ? 5 : -1);
    Face const* const face = getFace(static_cast<Geometry const&>(*node->getSubNode(0)), 0);
    Envelope env;
    ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
    EXPECT_TRUE(almostEqual(env[0][0], 0) && almostEqual(env[0][1], 2));
    EXPECT_TRUE(almostEqual(env[1][0], 1) && almostEqual(env[1][1], 3));
    EXPECT_TRUE(face->loopsOrientOk());
  }
}

}
