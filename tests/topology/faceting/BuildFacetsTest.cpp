/*
 * Checks in which parameter direction useExtraStretch stretches, and how much.
 */
#include "topology/faceting/BuildFacets.h"

#include <gtest/gtest.h>

#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faceting/FacetingAlgorithm.h"

namespace {

TEST(BuildFacetsTest, TheShorterStepIsStretched) {
  Plane const plane;
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1);
  // Sizes {2, 1} stretch direction 1 by 2 / 1, and {1, 5000} stretch direction 0 by 5000. Equal or
  // unset sizes, trapezoids and planes give no stretch: the function returns false with direction
  // -1 and ratio 1.
  struct {
    Surface const* surface;
    int algorithm;
    double sizes[2];
    int direction;  // -1: none
    double ratio;
  } const cases[] = {
      {&cylinder, FA_DELAUNAY, {2, 1}, 1, 2},
      {&cylinder, FA_REFINED_DELAUNAY, {1, 5000}, 0, 5000},
      {&cylinder, FA_DELAUNAY, {1, 1}, -1, 1},
      {&cylinder, FA_TRAPEZOIDS, {2, 1}, -1, 1},
      {&cylinder, FA_DELAUNAY, {1, UNSET_DOUBLE}, -1, 1},
      {&plane, FA_DELAUNAY, {2, 1}, -1, 1},
  };
  for (auto const& test : cases) {
    int direction;
    double ratio;
    EXPECT_EQ(useExtraStretch(test.algorithm, test.surface, test.sizes, &direction, &ratio), test.direction >= 0);
    EXPECT_EQ(direction, test.direction);
    EXPECT_EQ(ratio, test.ratio);
  }
}

}
