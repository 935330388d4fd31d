/*
 * Checks how a patch of a quilt turns parameters into a point, an id and a normal, depending on
 * how it was set up: from the seed, from a surface with linear coefficients, as a single point, or
 * as a point with a belt. The tests call one of the setters, add collapsed sides where needed, and
 * mostly read the patch back through Evaluated, which hands in a default plane as the seed. A
 * later setter replaces what an earlier one left behind, so sides are added after the setter whose
 * patch they extend.
 */
#include "quilts/patches/QuiltPatch.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const PNT(1, 2, 3);

// Evaluates a patch once, on construction. The id starts at 99, which no test expects, so an
// evaluation that leaves it unset shows up.
struct Evaluated {
  Evaluated(QuiltPatch const& patch, UV const& uv) : err(patch.evaluateUVp(&seed, uv, pnt, id, normal)) {}
  Plane const seed;
  XYZ pnt, normal;
  int id = 99;
  // Has to stay the last member. Its initializer reads seed and writes pnt, normal and id, and
  // members are initialized in the order of declaration, so an id declared later would be reset to
  // 99.
  Err err;
};

TEST(QuiltPatchTest, BeltsCarryOneParameter) {
  QuiltPatch patch;
  // The direction counts per unit of the belt's parameter: from 2 to 4 the belt rises by 2 * 5,
  // from z = 3 to z = 13.
  patch.setAsPointWithBeltOnly(PNT, XYZ(0, 0, 5), 3, 0, 0.7, 2, 4);
  ASSERT_EQ(patch.getPatchType(), QuiltPatch::PointSingularityWithBeltOnly);
  XYZ ends[2];
  patch.getBeltCurve()->getEnds(ends[0], ends[1]);
  EXPECT_EQ(ends[0], PNT);
  EXPECT_EQ(ends[1], XYZ(1, 2, 13));
  // The first row holds the low corner and the second the high one. In the patch's own terms the
  // belt's range 2..4 becomes 0..1, while 8 and 9 both give way to the constant 0.7.
  double const box[2][2] = {{2, 8}, {4, 9}};
  Envelope env;
  patch.translateIntoPatchUV(box, env);
  EXPECT_DOUBLE_EQ(env[0][0], 0);
  EXPECT_DOUBLE_EQ(env[1][0], 1);
  EXPECT_DOUBLE_EQ(env[0][1], 0.7);
  EXPECT_DOUBLE_EQ(env[1][1], 0.7);

  // The belt does not take part in evaluation: far outside its range the answer is still the
  // point, with a zero normal because a point has no direction.
  Evaluated const anywhere(patch, {17, -5});
  EXPECT_EQ(anywhere.err, ERR_SUCCESS);
  EXPECT_EQ(anywhere.pnt, PNT);
  EXPECT_EQ(anywhere.id, 3);
  EXPECT_TRUE(anywhere.normal.isZero());

  // An empty range leaves no belt. The patch becomes undefined and must also drop the belt curve
  // of the previous call.
  patch.setAsPointWithBeltOnly(PNT, XYZ(0, 0, 5), 3, 0, 0.7, 2, 2);
  EXPECT_EQ(patch.getPatchType(), QuiltPatch::UndefinedPatch);
  EXPECT_EQ(patch.getBeltCurve(), nullptr);
}

TEST(QuiltPatchTest, CoefficientsMapRanges) {
  double coef, shift;
  // The factor is (20 - 10) / (3 - 1) = 5 and the shift 10 - 5 * 1 = 5, so 1 goes to 10 and 3 to
  // 20.
  QuiltPatch::findCoefs(1, 3, coef, shift, 10, 20);
  EXPECT_DOUBLE_EQ(coef, 5);
  EXPECT_DOUBLE_EQ(shift, 5);
  // A source range without length would divide by zero. The factor 0 sends it to the low end of
  // the target.
  QuiltPatch::findCoefs(1, 1, coef, shift, 10, 20);
  EXPECT_EQ(coef, 0);
  EXPECT_EQ(shift, 10);
}

TEST(QuiltPatchTest, ConstructedPatchesEvaluateTheirSurface) {
  Plane const surface(XYZ(0, 0, 1), XYZ(0, 0, 7));
  QuiltPatch patch;
  patch.setAsConstructed(&surface, nullptr, 2, -3, 0.5, -1, /*uvFlipped=*/true);
  // Flipped, the surface's u is 2 * 5 + 0.5 = 10.5 and its v is -3 * 4 - 1 = -13.
  Evaluated const evaluated(patch, {4, 5});
  XYZ expected;
  surface.evaluate(UV(10.5, -13), expected);
  EXPECT_EQ(evaluated.err, ERR_SUCCESS);
  EXPECT_EQ(evaluated.pnt, expected);
  EXPECT_EQ(evaluated.id, NO_SINGULARITY);
  // The negative factor turns the range of v round: 4 and 5 become -13 and -16. The envelope must
  // come out sorted, with -16 as the low end.
  double const box[2][2] = {{4, 5}, {5, 6}};
  Envelope env;
  patch.translateIntoPatchUV(box, env);
  EXPECT_EQ(UV(env[0]), UV(10.5, -16));
  EXPECT_EQ(UV(env[1]), UV(12.5, -13));
}

TEST(QuiltPatchTest, SidesThatCollapseHaveIds) {
  QuiltPatch seed, point;
  seed.setAsSeed();
  point.setAsPointSingularity(4, PNT);
  for (QuiltPatch* patch : {&seed, &point}) {
    // Side v = 2 gets the id 7 and side u = 5 the id 8, with different points.
    patch->addSingularity(QuiltPatchSingularity(0, 7, 2, XYZ(0, 0, 1)));
    patch->addSingularity(QuiltPatchSingularity(1, 8, 5, XYZ(0, 0, 2)));
  }
  struct {
    // A distance of 5e-10 still counts as on the side, 0.1 does not. On the point patch a side's
    // point contradicts the main one, so no single point is left there.
    UV uv;
    int idOnSeed, idOnPoint;
  } const cases[] = {{{0.3, 2 + 5e-10}, 7, -2}, {{5, 0.3}, 8, -2}, {{0.3, 2.1}, -1, 4}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    EXPECT_EQ(seed.getSingulIdForUV(test.uv), test.idOnSeed);
    EXPECT_EQ(point.getSingulIdForUV(test.uv), test.idOnPoint);
    EXPECT_EQ(Evaluated(seed, test.uv).id, test.idOnSeed);
    EXPECT_EQ(Evaluated(point, test.uv).id, test.idOnPoint);
    EXPECT_EQ(Evaluated(point, test.uv).err, test.idOnPoint == -2 ? ERR_NO_SINGLE_POINT : ERR_SUCCESS);
  }
  // Both sides meet here and claim different points, so the patch must refuse instead of picking
  // one.
  Evaluated const crossing(seed, {5, 2});
  EXPECT_EQ(crossing.err, ERR_NO_SINGLE_POINT);
  EXPECT_EQ(crossing.id, SINGULARITY_WITHOUT_POINT);
  EXPECT_TRUE(crossing.pnt.isZero());
}

// The refused entries are, in turn, an unset id, the id of the patch's own point, the id 7 once
// more, and a new id for a point 5e-9 from the known one. None of them may enter the list.
TEST(QuiltPatchTest, OneSingularityAPoint) {
  struct {
    QuiltPatchSingularity singularity;
    char const* warning;
  } const cases[] = {
      {{0, -1, 2, XYZ()}, "Unset singularities"},
      {{0, 4, 2, XYZ()}, "main singularity"},
      {{0, 7, 2, XYZ(0, 0, 1 + 5e-9)}, "already inserted singularity"},
      {{1, 9, 2, XYZ(0, 0, 1 + 5e-9)}, "coinciding to a point"},
  };
  QuiltPatch patch;
  patch.setAsPointSingularity(4, PNT);
  patch.addSingularity({0, 7, 2, XYZ(0, 0, 1)});
  for (auto const& test : cases) {
    SCOPED_TRACE(test.warning);
    DbgReportCapture const reports;
    patch.addSingularity(test.singularity);
    EXPECT_EQ(reports.count(test.warning), 1);
    EXPECT_EQ(patch.getSingularities().size(), 1);
  }
}

TEST(QuiltPatchTest, ReversedConesContinueBeyondTheApex) {
  ConeSurf const cone(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), PNT, 0.5);
  QuiltPatch patch;
  patch.setReverseConeAsPointWithBeltAndSurface(cone, -1, 0, 2);
  ASSERT_EQ(patch.getPatchType(), QuiltPatch::PointSingularityWithBeltAndSurface);
  EXPECT_EQ(Evaluated(patch, {1, 1}).pnt, PNT);
  XYZ pnt, mirrored;
  cone.evaluate(UV(1, 2), pnt);
  patch.getSurface()->evaluate(UV(1, 2), mirrored);
  // The patch as a whole is the apex, while the surface it carries is the cone reflected through
  // that apex, so a point and its mirror image average to PNT.
  EXPECT_TRUE(almostEqual(pnt + mirrored, PNT * 2));
}

TEST(QuiltPatchTest, CopiesAndArchivesKeepEverything) {
  Plane const surface;
  QuiltPatch patch, copy;
  patch.setAsConstructed(&surface, new TriangularCrossSurfAdapter(UV(0, 0), UV(3, 0), UV(0, 3)), 1, 1, 0, 0, false);
  patch.addSingularity({1, 0, 1, XYZ(3, 0, 0)});
  // Filled with a belt and the id 3 first, so that the checks below notice if setAs leaves either
  // of them behind.
  copy.setAsPointWithBeltOnly(PNT, XYZ(0, 0, 5), 3, 0, 0.7, 2, 4);
  copy.setAs(patch);
  Owner<AObject> const stored(copyObject(&patch));
  ASSERT_TRUE(stored);
  QuiltPatch const* const others[] = {&copy, static_cast<QuiltPatch const*>(stored.get())};
  for (QuiltPatch const* other : others) {
    // The middle of the square goes to the centroid of the triangle (0, 0), (3, 0), (0, 3), which
    // needs the adapter to have come along.
    EXPECT_TRUE(almostEqual(Evaluated(*other, {0.5, 0.5}).pnt, XYZ(1, 1, 0)));
    EXPECT_EQ(Evaluated(*other, {1, 0.5}).id, 0);
    EXPECT_EQ(Evaluated(*other, {1, 0.5}).pnt, XYZ(3, 0, 0));
    EXPECT_EQ(other->getBeltCurve(), nullptr);
    EXPECT_EQ(other->getEvalPointId(), -1);
  }
  patch.setAsSeed();
  EXPECT_EQ(patch.getSurface(), nullptr);
  EXPECT_EQ(patch.getSurfAdapter(), nullptr);
  EXPECT_TRUE(patch.getSingularities().empty());
  // Without a surface of its own the patch falls back on the seed given to the call.
  EXPECT_EQ(Evaluated(patch, {4, 5}).pnt, XYZ(4, 5, 0));
}

}
