/*
 * Tests two ways to bring a box onto a plane: the section, where the plane cuts it, and the
 * outline of its shadow. Both come as polygons that must run counter-clockwise about the plane's
 * normal, so a signed area checks shape and direction together. Further tests cover the sides of a
 * regular section, planes level with the top and refused input.
 */
#include "gnodeutil/BoxOnPlane.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "surfaces/analytic/Plane.h"

namespace {

double const TOL = 1e-6;

struct UnitBox {
  double corners[2][3] = {{0, 0, 0}, {1, 1, 1}};
};

// Positive when the polygon runs counter-clockwise about the normal.
double getArea(Arr<double[3]> const& polygon, XYZ const& normal) {
  // Adds up a fan of triangles from the first corner. Each triple product is twice the triangle's
  // area times the length of the normal, which is divided out at the end. Fewer than three points
  // give 0.
  double area = 0;
  for (int i = 1; i + 1 < polygon.size(); ++i) {
    XYZ const origin(polygon[0]);
    area += vecVolume(XYZ(polygon[i]) - origin, XYZ(polygon[i + 1]) - origin, normal) / 2;
  }
  return area / normal.length();
}

TEST(BoxOnPlaneTest, SectionsAndShadowsRunAboutTheNormal) {
  UnitBox box;
  // The shadow of a unit cube has the area (|x| + |y| + |z|) / length of the normal, so (1, -2, 4)
  // gives 7 / sqrt(21). A plane that only touches an edge gives two points, one that only touches
  // a corner none.
  struct {
    XYZ normal, origin;
    int sectionSize;
    double sectionArea;
    int outlineSize;
    double outlineArea;
  } const cases[] = {
      {{0, 0, 1}, {5, 5, 0.5}, 4, 1, 4, 1},
      {{0, 1, 0}, {5, 0.5, 5}, 4, 1, 4, 1},
      {{1, 0, 0}, {0.5, 5, 5}, 4, 1, 4, 1},
      {{1, 1, 0}, {1, 0, 0}, 4, std::sqrt(2), 4, std::sqrt(2)},
      {{1, 0, -2}, {0.5, 0, 0.5}, 4, std::sqrt(1.25), 4, 3 / std::sqrt(5)},
      {{0, 1, 1}, {0, 1e-8, 0}, 2, 0, 4, std::sqrt(2)},
      {{1, 1, 1}, {0.5, 0.5, 0.5}, 6, 0.75 * std::sqrt(3), 6, std::sqrt(3)},
      {{1, 1, 1}, {1, 0, 0}, 3, std::sqrt(3) / 2, 6, std::sqrt(3)},
      {{1, 1, 1}, {0, 0, 0}, 0, 0, 6, std::sqrt(3)},
      {{1, -2, 4}, {0.5, 0.5, 0.5}, 4, std::sqrt(21) / 4, 6, 7 / std::sqrt(21)},
      {{1, 1, 1}, {2, 2, 2}, 0, 0, 6, std::sqrt(3)},
  };
  for (auto const& test : cases) {
    // With the normal turned round the polygons must turn too, which keeps both areas positive.
    for (double const sense : {1.0, -1.0}) {
      SCOPED_TRACE(testing::Message() << "case " << &test - cases << " sense " << sense);
      XYZ const normal = test.normal * sense;
      Plane const plane(normal, test.origin);
      Arr<double[3]> polygon;
      ASSERT_EQ(mockFindPlaneBoxIntersection(&plane, box.corners, polygon, TOL), ERR_SUCCESS);
      EXPECT_EQ(polygon.size(), test.sectionSize);
      EXPECT_NEAR(getArea(polygon, normal), test.sectionArea, 1e-9);
      // polygon still holds the section, so the expected size also shows that it is replaced and
      // not added to.
      ASSERT_EQ(projectBoxToPlane(&plane, box.corners, polygon), ERR_SUCCESS);
      EXPECT_EQ(polygon.size(), test.outlineSize);
      EXPECT_NEAR(getArea(polygon, normal), test.outlineArea, 1e-9);
    }
  }
}

TEST(BoxOnPlaneTest, SectionOfSlantedPlaneIsRegular) {
  UnitBox const box;
  Plane const plane(XYZ(1, 1, 1), XYZ(0.5, 0.5, 0.5));
  Arr<double[3]> polygon;
  ASSERT_EQ(mockFindPlaneBoxIntersection(&plane, box.corners, polygon, TOL), ERR_SUCCESS);
  ASSERT_EQ(polygon.size(), 6);
  // The plane through the center meets six edges at their middles, which are sqrt(0.5) apart.
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(vecDist(polygon[i], polygon[(i + 1) % 6]), std::sqrt(0.5), 1e-9);
}

TEST(BoxOnPlaneTest, LevelPlanesReachTheBoxWithinTheTolerance) {
  UnitBox const box;
  Arr<double[3]> polygon;
  // One plane is half a tolerance above the top and still gives its square; the other is two
  // tolerances above it and gives an empty polygon, but no error.
  Plane const near(XYZ(0, 0, 1), XYZ(0, 0, 1 + TOL / 2)), far(XYZ(0, 0, 1), XYZ(0, 0, 1 + 2 * TOL));
  ASSERT_EQ(mockFindPlaneBoxIntersection(&near, box.corners, polygon, TOL), ERR_SUCCESS);
  ASSERT_EQ(polygon.size(), 4);
  EXPECT_EQ(XYZ(polygon[1]), XYZ(1, 0, 1));
  EXPECT_EQ(mockFindPlaneBoxIntersection(&far, box.corners, polygon, TOL), ERR_SUCCESS);
  EXPECT_TRUE(polygon.empty());

  // A box without height is refused, and so is a tolerance as small as 1e-10.
  double const flat[2][3] = {{0, 0, 0}, {1, 1, 0}};
  EXPECT_EQ(mockFindPlaneBoxIntersection(&near, flat, polygon, TOL), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(mockFindPlaneBoxIntersection(&near, box.corners, polygon, 1e-10), ERR_BAD_ARGUMENTS);
}

}
