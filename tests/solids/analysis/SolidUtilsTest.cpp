/*
 * Checks copying, moving, splitting and cutting with solids through volumes, boxes and lengths
 * that can be worked out by hand. Cutting a curve returns a result that holds the pieces and their
 * parameter ranges. An enumerator then walks the pieces one step at a time, and it needs a first
 * moveNext() before getCurrent() gives a curve.
 */
#include "solids/SolidUtils.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/BoundedSpace.h"
#include "solids/analysis/SolidCurveIntersection.h"
#include "topology/SampleSolids.h"

namespace {

// Uses EXPECT_TRUE because the ASSERT macros can't be used in a function that returns a value.
Outline getBox(Geometry const& solid) {
  Outline box;
  EXPECT_TRUE(SolidUtils::getBoundingBox(solid)->getOutline(/*unlimited=*/false, &box));
  return box;
}

TEST(SolidUtilsTest, SolidsAreCopiedAndMoved) {
  Owner<Geometry> const box = makeBox({2, 3, 4});
  Owner<Geometry> const same = SolidUtils::clone(box.get());
  EXPECT_EQ(getLoopTags(*same), getLoopTags(*box));
  expectSolid(*same, 24);

  // A quarter turn about z, then a shift.
  Trf const turned(XYZ(0, 1, 0), XYZ(-1, 0, 0), XYZ(0, 0, 1), XYZ(10, 0, 0));
  // The transform takes (x, y, z) to (10 - y, x, z), so the 2 x 3 x 4 box comes to span 7 to 10 in
  // x and 0 to 2 in y. The source must stay where it was.
  Owner<Geometry> const moved = SolidUtils::createTransformed(box.get(), turned);
  expectSolid(*moved, 24);
  EXPECT_TRUE(almostEqual(getBox(*moved).getMinimumPoint(), XYZ(7, 0, 0)));
  EXPECT_TRUE(almostEqual(getBox(*moved).getMaximumPoint(), XYZ(10, 2, 4)));
  EXPECT_TRUE(almostEqual(getBox(*box).getMaximumPoint(), XYZ(2, 3, 4)));

  EXPECT_THROW(SolidUtils::clone(nullptr), ArgumentNullException);
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Refused are a basis vector of length 2, which would scale the solid, and origins that aren't
  // finite.
  for (Trf const& bad : {Trf(x * 2, y, z, XYZ()), Trf(x, y, z, XYZ(0, NAN, 0)), Trf(x, y, z, XYZ(0, 0, INFINITY))})
    EXPECT_THROW(SolidUtils::createTransformed(box.get(), bad), ArgumentOutOfRangeException);
}

TEST(SolidUtilsTest, EachVolumeBecomesASolid) {
  Owner<Geometry> const solid = makeBox({1, 1, 1});
  EXPECT_EQ(SolidUtils::splitVolumes(*solid).size(), 1);
  Owner<Geometry> const other = makeBoxBetween({5, 0, 0}, {7, 2, 2});
  for (int i = 0; i < 6; ++i) getFace(*other, i)->setTag(11 + i);
  // Puts both boxes into one solid with 12 faces and two separate volumes, 1 and 2 * 2 * 2 = 8.
  // Splitting must leave that solid complete, hence the face count at the end.
  solid->transferContent(other.get());
  OwnerArr<Geometry> const volumes = SolidUtils::splitVolumes(*solid);
  ASSERT_EQ(volumes.size(), 2);
  expectSolid(*volumes[0], 1);
  expectSolid(*volumes[1], 8);
  EXPECT_EQ(solid->getNumActiveFaces(), 12);
}

TEST(SolidUtilsTest, CurvesAreCutAtTheSolid) {
  Owner<Geometry> const box = makeBox({2, 3, 4});
  GLine const line(XYZ(-1, 1, 1), XYZ(5, 1, 1));
  SolidCurveIntersectionOptions outside;
  outside.setResultType(SolidCurveIntersectionMode::CurveSegmentsOutside);
  // The box spans x from 0 to 2 and the line starts at x = -1, so the line is inside from 1 to 3
  // and outside from 0 to 1 and from 3 to 6. Two numbers make one segment. Null options ask for
  // the inside segments.
  struct {
    SolidCurveIntersectionOptions const* options;
    std::vector<double> ranges;  // from the start of the line
  } const cases[] = {{nullptr, {1, 3}}, {&outside, {0, 1, 3, 6}}};
  for (auto const& c : cases) {
    Owner<SolidCurveIntersection> const result = SolidUtils::intersectSolidWithCurve(box.get(), &line, c.options);
    ASSERT_EQ(result->getSegmentCount(), static_cast<int>(c.ranges.size() / 2));
    for (int i = 0; i < result->getSegmentCount(); ++i) {
      CurveExtents const extents = result->getCurveSegmentExtents(i);
      double const start = c.ranges[2 * i], end = c.ranges[2 * i + 1];
      // Compared relative to the start of the line, so the expected numbers don't depend on where
      // its parameters begin.
      EXPECT_NEAR(extents.getStartParameter() - line.getEndParam(0), start, 1e-9);
      EXPECT_NEAR(extents.getEndParameter() - line.getEndParam(0), end, 1e-9);
      EXPECT_NEAR(result->getCurveSegment(i)->lengthSlowlyComputed(), end - start, 1e-9);
    }
    EXPECT_THROW(result->getCurveSegment(result->getSegmentCount()), ArgumentException);
  }

  // A flat sheet encloses no volume and is refused.
  EXPECT_THROW(SolidUtils::intersectSolidWithCurve(makeSheet({makeCircle(4)}).get(), &line, nullptr),
               ArgumentException);
  EXPECT_THROW(outside.setResultType(static_cast<SolidCurveIntersectionMode::Enum>(2)), ArgumentOutOfRangeException);
}

// Gives an empty string when getCurrent() returns a curve. Exceptions of other types pass through
// to the test.
std::string getMessageOfCurrent(SolidCurveIntersectionEnumerator const& walk) {
  try {
    walk.getCurrent();
  } catch (InvalidOperationException const& e) {
    return e.what();
  }
  return "";
}

TEST(SolidCurveIntersectionTest, PiecesAreWalked) {
  OwnerArr<GCurve> curves;
  for (int i = 1; i <= 2; ++i) curves.append(new GLine(XYZ(), XYZ(i, 0, 0)));
  Arr<CurveExtents> extents;
  // One range for two curves: the constructor reports the mismatch but keeps both curves, and
  // asking for the second range throws.
  extents.extend();
  DbgReportCapture reports;
  SolidCurveIntersection result(SolidCurveIntersectionMode::CurveSegmentsInside, curves, extents);
  EXPECT_EQ(reports.count("must have matching size"), 1);
  // The constructor has taken the curves over.
  EXPECT_TRUE(curves.empty());
  EXPECT_THROW(result.getCurveSegmentExtents(1), ArgumentException);

  SolidCurveIntersectionEnumerator walk = result.getSolidCurveIntersectionIterator();
  EXPECT_EQ(getMessageOfCurrent(walk), "Iteration has not started.");
  for (int i = 1; i <= 2; ++i) {
    ASSERT_TRUE(walk.moveNext());
    EXPECT_NEAR(walk.getCurrent()->lengthSlowlyComputed(), i, 1e-9);
  }
  // Standing on the last piece doesn't count as done. That takes one more moveNext(), which
  // returns false.
  EXPECT_FALSE(walk.isDone());
  EXPECT_FALSE(walk.moveNext());
  EXPECT_TRUE(walk.isDone());
  EXPECT_EQ(getMessageOfCurrent(walk), "There are no more curves in the iterator.");

  // Letting go of the reference leaves the object to its owner.
  EXPECT_EQ(walk.getSolidCurveIntersection().get(), &result);
  EXPECT_EQ(result.getSegmentCount(), 2);
}

}
