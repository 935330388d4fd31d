/*
 * Pins which stretch of a line a face covers, and when a line on the edge of a face is spared.
 * hideLine answers whether the face hides the line, and writes the covered stretch, whether the
 * line lies on a drawn edge, and on which side the face is. The lines lie on or close to an edge
 * or cut right through the face, as the tolerances matter most there. A viewport can ask for
 * coincident lines to be hidden, which turns the answer for drawn edges round.
 */
#include <gtest/gtest.h>

#include <optional>

#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"

namespace {

// The stretch is given in lengths from the start of the line, not as a fraction, and isn't clipped
// to the line: a face just before it gives -2.2 to -0.4. The side is -1 for a face above the line,
// 1 for one below, and 0 off the edges.
struct Cover {
  double m_low, m_high;
  bool m_onEdge = false;
  int m_side = 0;
};

// The line runs along x at y = 0. Triangles and convex faces are tested in different ways, and answer alike.
TEST(HideLineTest, TheOutlineOfAFaceCoversAStretch) {
  // At y = 0 a triangle from -2 to 2 is half as wide as at its base. A base of 0.18 therefore
  // leaves 0.09, which is too short to hide anything, and one of 0.22 leaves 0.11, which is
  // enough. Beyond the ends of the line a gap of 0.4 is bridged and one of 0.6 isn't.
  struct {
    char const* what;
    std::vector<XYZ> corners;
    std::optional<Cover> expected;
  } const cases[] = {
      {"across", {{2, -2, 0}, {6, -2, 0}, {4, 2, 0}}, Cover{3, 5}},
      {"through a corner", {{2, 0, 0}, {6, -2, 0}, {6, 2, 0}}, Cover{2, 6}},
      {"along an edge, face above", {{2, 0, 0}, {6, 0, 0}, {4, 2, 0}}, Cover{2, 6, true, -1}},
      {"along an edge, face below", {{6, 0, 0}, {2, 0, 0}, {4, -2, 0}}, Cover{2, 6, true, 1}},
      {"beside", {{2, 1, 0}, {6, 1, 0}, {4, 2, 0}}, {}},
      {"at a corner only", {{2, 1, 0}, {4, 0, 0}, {6, 1, 0}}, {}},
      {"too short", {{4, -2, 0}, {4.18, -2, 0}, {4.09, 2, 0}}, {}},
      {"long enough", {{4, -2, 0}, {4.22, -2, 0}, {4.11, 2, 0}}, Cover{4.055, 4.165}},
      {"just before the line", {{-4, -2, 0}, {-0.4, -2, 0}, {-0.4, 2, 0}}, Cover{-2.2, -0.4}},
      {"too far before it", {{-4, -2, 0}, {-0.6, -2, 0}, {-0.6, 2, 0}}, {}},
      {"too far behind it", {{10.6, -2, 0}, {14, -2, 0}, {10.6, 2, 0}}, {}},
  };
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  // Without this the faces along a drawn edge would spare the line, and the two cases on edges
  // would have no stretch to compare.
  viewport->m_hidesCoincidentLines = true;
  RefPtr<GElementAttrVhlr> const element = makeElementAttr(viewport.get());
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(element.get());
  for (auto const& c : cases) {
    Owner<GTriangleVhlr> const triangle = makeTriangle(attr.get(), c.corners);
    Owner<GConvexVhlr> const convex = makeConvex(attr.get(), c.corners);
    for (GBspTreeObjVhlr const* face :
         {static_cast<GBspTreeObjVhlr*>(triangle.get()), static_cast<GBspTreeObjVhlr*>(convex.get())}) {
      // Each face gets a new line, because a line remembers the sides on which it has met faces.
      GLineVhlr line(makeLineAttr(element.get()).get(), XYZ(), XYZ(10, 0, 0), 0, 1);
      double range[2];
      // These start with values that no case off the edges expects, so an output that is left
      // unwritten shows up.
      bool onEdge = true;
      int side = 5;
      bool const hides = face->hideLine(&line, PAGE_EPS, range, &onEdge, &side);
      EXPECT_EQ(hides, c.expected.has_value()) << c.what;
      if (!hides || !c.expected) continue;
      EXPECT_NEAR(range[0], c.expected->m_low, 1e-9) << c.what;
      EXPECT_NEAR(range[1], c.expected->m_high, 1e-9) << c.what;
      EXPECT_EQ(onEdge, c.expected->m_onEdge) << c.what;
      EXPECT_EQ(side, c.expected->m_side) << c.what;
    }
  }
}

// Only edges that are drawn leave the line to the rules for lines on edges; here these spare it.
TEST(HideLineTest, LinesAreHiddenAlongEdgesThatAreNotDrawn) {
  RefPtr<GElementAttrVhlr> const element = makeElementAttr();
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(element.get());
  XYZ const corners[3] = {{2, 0, 0}, {6, 0, 0}, {4, 4, 0}};
  for (int edge = 0; edge < 3; ++edge) {
    GLineVhlr line(makeLineAttr(element.get()).get(), corners[edge], corners[(edge + 1) % 3], 0, 1);
    for (bool const isDrawn : {false, true}) {
      // The masks differ from each other in every bit. For edge 1 the first has that bit alone and
      // the second has all others, so the answer must depend on the edge under the line and not on
      // its neighbours.
      EdgeVisibility const visibleEdges = isDrawn ? 1 << edge : ~(1 << edge);
      Owner<GTriangleVhlr> const face = makeTriangle(attr.get(), {corners[0], corners[1], corners[2]}, visibleEdges);
      double range[2];
      bool onEdge;
      int side;
      EXPECT_EQ(face->hideLine(&line, PAGE_EPS, range, &onEdge, &side), !isDrawn) << edge;
      EXPECT_EQ(onEdge, isDrawn);
    }
  }
}

// The outline of a round body next to a mesh that ends just beside it: no inner edge of that mesh hides it.
TEST(HideLineTest, LinesBesideAMeshAreSparedInPerspective) {
  constexpr double XY_TOL = 0.1;
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  viewport->m_isPerspective = true;
  viewport->m_xyTolerance = XY_TOL;
  RefPtr<GElementAttrVhlr> const element = makeElementAttr(viewport.get());
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(element.get());
  Owner<GTriangleVhlr> const face = makeTriangle(attr.get(), {{2, 0, 0}, {6, 0, 0}, {4, 4, 0}}, /*visibleEdges=*/0);
  // The face lies above y = 0. A line at -0.05 is within the tolerance of 0.1 and would count as
  // being on the edge, yet it is spared because it runs outside. One end on the edge doesn't
  // change that, while one end inside at 0.05 does.
  struct {
    double y0, y1;  // at the ends of the edge
    bool hides;
  } const cases[] = {{-0.05, -0.05, false}, {0, -0.05, false}, {0, 0, true}, {0.05, -0.05, true}, {0.05, 0.05, true}};
  for (auto const& c : cases) {
    GLineVhlr line(makeLineAttr(element.get()).get(), XYZ(2, c.y0, 0), XYZ(6, c.y1, 0), 0, 1);
    double range[2];
    bool onEdge;
    int side;
    EXPECT_EQ(face->hideLine(&line, XY_TOL, range, &onEdge, &side), c.hides) << c.y0 << ' ' << c.y1;
  }
}

}
