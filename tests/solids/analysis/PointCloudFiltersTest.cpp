/*
 * Checks how a filter made of several planes limits its plane count, and how such planes shrink a
 * box. A plane keeps the side its normal points to, and the trimmed outline is the box around what
 * remains. Expected corners are worked out by hand for the box from (0, 0, 0) to (2, 3, 4), and
 * planes that leave nothing of it must give an empty outline.
 */
#include "solids/analysis/PointCloudFilters.h"

#include <gtest/gtest.h>

#include "surfaces/analytic/Plane.h"

namespace {

Arr<SimplePlane> makePlanes(std::vector<SimplePlane> const& planes) {
  Arr<SimplePlane> made;
  for (SimplePlane const& plane : planes) made.append(plane);
  return made;
}

TEST(PointCloudFiltersTest, CountIsKeptWithinThePlanes) {
  OwnerArr<Plane> planes;
  for (int i = 0; i < 3; ++i) planes.append(new Plane(XYZ(0, 0, 1), XYZ(0, 0, i)));
  // Counts are clamped to the three planes given: -5 becomes 0 and 7 becomes 3. The first pair is
  // spelled out to give the list its element type.
  for (auto const& [count, kept] : {std::pair{-5, 0}, {2, 2}, {7, 3}}) {
    Owner<PointCloudFilter> const filter = PointCloudFilterFactory::createMultiPlaneFilter(planes, count);
    EXPECT_EQ(PointCloudFilter::extractMultiPlaneFilter_(*filter)->getCount(), kept);
  }
  Owner<PointCloudFilter> const filter = PointCloudFilterFactory::createMultiPlaneFilter(planes);
  MultiPlaneFilter const* const all = PointCloudFilter::extractMultiPlaneFilter_(*filter);
  EXPECT_EQ(all->getCount(), 3);
  EXPECT_EQ(all->getPlanes()[1].m_origin, XYZ(0, 0, 1));
  EXPECT_EQ(all->getPlanes()[1].m_normal, XYZ(0, 0, 1));
}

TEST(PointCloudFiltersTest, PlanesTrimTheBox) {
  XYZ const X(1, 0, 0), Z(0, 0, 1);
  Outline const box(XYZ(0, 0, 0), XYZ(2, 3, 4));
  // Gives the slanted normal unit length. That plane keeps x >= 1 + z, and as the box ends at x =
  // 2, z can't pass 1: hence the corners (1, 0, 0) and (2, 3, 1).
  double const s = std::sqrt(0.5);
  struct {
    char const* name;
    std::vector<SimplePlane> planes;
    XYZ low, high;
  } const cases[] = {
      {"none", {}, {0, 0, 0}, {2, 3, 4}},
      {"across", {{{0, 0, 1}, Z}}, {0, 0, 1}, {2, 3, 4}},
      {"two", {{{0, 0, 1}, Z}, {{0.5, 0, 0}, -X}}, {0, 0, 1}, {0.5, 3, 4}},
      {"box on the kept side", {{{0, 0, -1}, Z}}, {0, 0, 0}, {2, 3, 4}},
      {"along a side", {{{0, 0, 0}, Z}}, {0, 0, 0}, {2, 3, 4}},
      {"slanted", {{{1, 0, 0}, {s, 0, -s}}}, {1, 0, 0}, {2, 3, 1}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Outline const trimmed = PointCloudFilterUtils::trimmedBoxOutline(box, makePlanes(c.planes));
    EXPECT_TRUE(almostEqual(trimmed.getMinimumPoint(), c.low));
    EXPECT_TRUE(almostEqual(trimmed.getMaximumPoint(), c.high));
  }
  // Behind one plane, or behind one of two for each point.
  for (std::vector<SimplePlane> const& planes : {std::vector<SimplePlane>{{{0, 0, 1}, Z}, {{0, 0, 5}, Z}},
                                                 std::vector<SimplePlane>{{{1.5, 0, 0}, X}, {{0.5, 0, 0}, -X}}})
    EXPECT_TRUE(PointCloudFilterUtils::trimmedBoxOutline(box, makePlanes(planes)).isEmpty());

  Owner<PointCloudFilter> const filter = PointCloudFilter::createMultiPlaneFilter(makePlanes({{{0, 0, 1}, Z}}), 1);
  EXPECT_NEAR(PointCloudFilterUtils::getFilteredOutline(*filter, box)->m_min[2], 1, 1e-9);
  // A default-built filter still yields an outline, its lowest corner at the origin like that of
  // the box.
  EXPECT_EQ(PointCloudFilterUtils::getFilteredOutline(PointCloudFilter(), box)->getMinimumPoint(), XYZ());
}

}
