/*
 * Builds bounded spaces from boxes and from rotated bases, then checks how they overlap, how a
 * copy is normalized and how inactive planes are given a place. A normalized copy may reorder its
 * axes, so it is compared with its source by the points that both hold.
 */
#include "VHLR/clipping/BoundedSpaces.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

BoundedSpace makeSpace(XYZ const& low, XYZ const& high) {
  BoundedSpace space;
  boundedSpaceFromOutline(Outline(low, high), /*scale=*/1, space);
  return space;
}

TEST(BoundedSpacesTest, OverlapIsFoundByCornersAndEdges) {
  BoundedSpace const space = makeSpace({0, 0, 0}, {10, 10, 10});
  struct Case {
    XYZ low, high;
    bool meets, meetsByCorners;
  };
  for (Case const& c :
       {Case{{5, 5, 5}, {15, 15, 15}, true, true}, Case{{4, 4, -5}, {6, 6, 15}, true, true},  // a column
        Case{{4, 4, 4}, {6, 6, 6}, false, true},                                              // within
        Case{{11, 0, 0}, {12, 10, 10}, false, false}, Case{{50, 0, 0}, {51, 1, 1}, false, false}}) {
    SCOPED_TRACE(c.low.x);
    BoundedSpace const other = makeSpace(c.low, c.high);
    // The second call swaps the spaces as well as the flag. The box from 4 to 6 has no edge that
    // reaches a face of the larger one, so it is found only through its corners.
    EXPECT_EQ(boundedSpacesIntersect(space, other, /*anyCornerInside=*/false, 3), c.meets);
    EXPECT_EQ(boundedSpacesIntersect(other, space, /*anyCornerInside=*/true, 3), c.meetsByCorners);
  }
}

TEST(BoundedSpacesTest, NormalizedCopiesAreTheSameSpace) {
  XYZ const x(0.6, 0.8, 0), y(-0.8, 0.6, 0), z(0, 0, 1);
  // Wherever z or -z stands here, it must end up as the third axis of the copy. The last basis is
  // left-handed, since -y cross -x is -z.
  XYZ const bases[4][3] = {{x, y, z}, {y, -z, -x}, {-z, y, x}, {-y, -x, z}};
  for (auto const& basis : bases) {
    BoundedSpace space, copy;
    space.setOrig(XYZ(1, 2, 3));
    for (int axis = 0; axis < 3; ++axis) {
      space.setBasis(axis, basis[axis]);
      space.setBoundOffset(axis, 0, 2 + axis, /*activate=*/true);
      space.setBoundOffset(axis, 1, -1 - 3 * axis, /*activate=*/axis != 1);
    }
    createNormalizedCopyOfBoundedSpace(space, copy);
    EXPECT_TRUE(almostEqual(copy.basis(2), z));
    for (int i = 0; i < 9 * 9 * 9; ++i) {
      XYZ const pnt(i % 9 * 2.1 - 7, i / 9 % 9 * 2.1 - 7, i / 81 * 2.1 - 7);
      EXPECT_EQ(copy.pointInsideBoundedSpace(pnt), space.pointInsideBoundedSpace(pnt));
    }
  }
  BoundedSpace slanted, copy;
  // Turned about the x axis, neither vector is vertical, which is reported and leaves the basis as
  // it was.
  slanted.setBasis(1, XYZ(0, 0.8, 0.6));
  slanted.setBasis(2, XYZ(0, -0.6, 0.8));
  DbgReportCapture const reports;
  createNormalizedCopyOfBoundedSpace(slanted, copy);
  EXPECT_EQ(reports.count("BoundedSpace had bad basis vectors"), 1);
  EXPECT_TRUE(almostEqual(copy.basis(1), slanted.basis(1)));
  // Length does not matter, as this is twice basis vector 2, but a tilt of 1e-7 already does.
  EXPECT_EQ(findParallelBasisVector(slanted, XYZ(0, -1.2, 1.6)), 2);
  EXPECT_EQ(findParallelBasisVector(slanted, XYZ(1, 1e-7, 0)), -1);
}

TEST(BoundedSpacesTest, InactivePlanesMoveToTheBox) {
  Outline const box(XYZ(0, -3, 5), XYZ(4, 3, 6));  // touches, holds and lies beyond the planes through the origin
  BoundedSpace space;
  moveInactiveClipPlanesOutsideTheOutline(box, space);
  Outline outline;
  ASSERT_TRUE(space.getOutline(/*unlimited=*/false, &outline));
  EXPECT_TRUE(outline.containsOtherOutline(box, 0));
  Outline larger = box;
  larger.addMargin(0.1);
  EXPECT_TRUE(larger.containsOtherOutline(outline, 0));

  // In z, for example, 0 to 5.5 and 5 to 6 leave 5 to 5.5.
  Outline cut(XYZ(3, 0, 0), XYZ(9, 9, 5.5));
  EXPECT_TRUE(intersectOutlineWithBoundedSpaceOutline(makeSpace(box.m_min, box.m_max), cut));
  EXPECT_TRUE(almostEqual(cut.getMinimumPoint(), XYZ(3, 0, 5)) && almostEqual(cut.getMaximumPoint(), XYZ(4, 3, 5.5)));
}

}
