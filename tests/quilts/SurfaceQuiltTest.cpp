/*
 * Checks how a quilt is built around a bounded seed surface, how it finds and evaluates patches
 * for given parameters, and how it judges its own consistency. Some tests let quiltForEnvelope do
 * the building; others lay out dividers, patches and base range by hand through SampleQuilt, so
 * that the expected indices can be read off the numbers. Tests of damage break a quilt after it
 * has been laid out and then expect an error or a report. Reports are caught only while a
 * DbgReportCapture is alive, so it has to be created before the call under test.
 */
#include "quilts/SurfaceQuilt.h"

#include <gtest/gtest.h>

#include <cstring>

#include "DamagedArchive.h"
#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SampleQuilt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

// The size of 2 by 1 matters: the ranges in expectQuiltOfPlane are derived from it.
Plane makeSeed() {
  Plane plane;
  plane.setEnvelope(Envelope(UV(0, 0), UV(2, 1)));
  return plane;
}

// Used for a new quilt and for its copy, so both have to answer alike. Both ends of the base range
// are 0 on either axis, which means a single base patch in column 0 and row 0.
void expectQuiltOfPlane(SurfaceQuilt const& quilt) {
  double range[2][2];
  for (int axis = 0; axis < 2; ++axis) {
    EXPECT_EQ(quilt.getAxisRange(axis, range[axis][0], range[axis][1]), ERR_SUCCESS);
    for (int end = 0; end < 2; ++end) EXPECT_EQ(quilt.getBaseRange(axis, end), 0);
  }
  // The patch reaches five seed sizes beyond the seed on each side: 0 - 5 * 2 = -10 and 2 + 5 * 2
  // = 12 in u, 0 - 5 = -5 and 1 + 5 = 6 in v.
  EXPECT_NEAR(range[0][0], -10, 1e-9);
  EXPECT_NEAR(range[0][1], 12, 1e-9);
  EXPECT_NEAR(range[1][0], -5, 1e-9);
  EXPECT_NEAR(range[1][1], 6, 1e-9);

  XYZ pnt, normal;
  // Starts with a value that is not expected, so the check below fails if the call leaves the id
  // alone.
  int id = 7;
  // The point lies outside the seed's own range but inside the enlarged patch. On this plane (u,
  // v) is simply (x, y).
  EXPECT_EQ(quilt.evaluateUVq(UV(3, -2), pnt, id, normal, /*approximateNormal=*/true), ERR_SUCCESS);
  EXPECT_EQ(pnt, XYZ(3, -2, 0));
  EXPECT_EQ(normal, XYZ(0, 0, 1));
  EXPECT_EQ(id, NO_SINGULARITY);
  // Beyond the end at 12. The normal may be left out by passing null.
  EXPECT_EQ(quilt.evaluateUVq(UV(13, 0), pnt, id, nullptr, /*approximateNormal=*/false), ERR_OUTSIDE);
}

TEST(SurfaceQuiltTest, PlanesGetOnePatchThatReachesFar) {
  Plane const seed = makeSeed();
  SurfaceQuilt quilt(&seed);
  // The seed surface becomes available only once the quilt has been made.
  EXPECT_EQ(quilt.getSeedSurface(), nullptr);
  // A request that is smaller than the seed, and a belt that lies off it.
  DbgReportCapture const reports;
  // The U-belt value 2.1 lies off the seed's range of 0 to 2. That earns one report but doesn't
  // stop the quilt from being made, while the V-belt value 0.5 lies inside and stays silent.
  EXPECT_EQ(quilt.quiltForEnvelope(Envelope(UV(0.5, 0.2), UV(1, 0.7)), 2.1, 0.5, true, nullptr, false, false),
            ERR_SUCCESS);
  EXPECT_EQ(reports.count("Strange U-belt value"), 1);
  EXPECT_EQ(reports.get().size(), 1);
  EXPECT_NE(quilt.getSeedSurface(), nullptr);
  expectQuiltOfPlane(quilt);

  Owner<AObject> const copy(copyObject(&quilt));
  // Stops here on failure, because the next line dereferences the copy.
  ASSERT_TRUE(copy);
  expectQuiltOfPlane(static_cast<SurfaceQuilt const&>(*copy));
}

// Each seed fails for its own reason: there is none, it has no envelope, it is an offset of a
// twisted surface, or its envelope protrudes. A refusal has to leave the quilt unset.
TEST(SurfaceQuiltTest, SeedsThatCantBeQuiltedAreRefused) {
  Plane const unbounded;
  // The back line climbs to z = 1 at one end while the front line stays level, so the surface
  // between them is not flat.
  GLine const front(XYZ(0, 0, 0), XYZ(1, 0, 0)), back(XYZ(0, 1, 0), XYZ(1, 1, 1));
  RuledSurf twisted(&front, &back);
  twisted.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  OffsetSurf const offset(&twisted, 0.1, /*copyEnvelope=*/true);
  // The lines of this surface run together in one point. Its envelope ends at u = 1.01, slightly
  // past the end of the front line at 1.
  RuledSurf tip(&front, XYZ(0, 1, 0));
  tip.setEnvelope(Envelope(UV(0, 0), UV(1.01, 1)));
  // Reaches to u = 2, farther than the bounded seeds do, so they would have to be extended.
  Envelope const request(UV(0, 0), UV(2, 1));
  struct {
    Surface const* seed;
    char const* warning;
  } const cases[] = {{nullptr, ""},
                     {&unbounded, "Where is my envelope ?!"},
                     {&offset, "did not set the quilt. Why?"},
                     {&tip, "protruding along U-axis"}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    DbgReportCapture const reports;
    SurfaceQuilt quilt(test.seed);
    EXPECT_EQ(quilt.quiltForEnvelope(request, 1, 0.5, true, nullptr, false, false), ERR_FAILURE);
    EXPECT_FALSE(quilt.isSet());
    // A missing seed is refused without a warning, the others with exactly one.
    EXPECT_EQ(reports.count(test.warning), test.seed ? 1 : 0);
  }
}

// There are two columns, 0 to 1 and 1 to 2. A divider goes to the base column: u = 1 gives 0 with
// base 0 and 1 with base 1, and if both sides are base the later one wins. The rim has a small
// tolerance, so 2 + 5e-10 is still inside but 2 + 2e-9 is not. The failures are -1 above the
// quilt, -2 below it and -3 for a base range that doesn't fit the columns.
TEST(SurfaceQuiltTest, ParametersFindTheirColumn) {
  struct {
    int base[2];
    double u;
    int column;
  } const cases[] = {{{0, 0}, 0.5, 0},       {{0, 0}, 1, 0},         {{0, 0}, 1.5, 1},    {{0, 0}, 2, 1},
                     {{0, 0}, 2 + 5e-10, 1}, {{0, 0}, 2 + 2e-9, -1}, {{0, 0}, -2e-9, -2}, {{1, 1}, 1, 1},
                     {{1, 1}, 0, 0},         {{1, 1}, 0.5, 0},       {{0, 1}, 1, 1},      {{0, 2}, 1, -3},
                     {{-1, 0}, 1, -3}};
  for (auto const& [base, u, column] : cases) {
    SCOPED_TRACE(testing::Message() << base[0] << " " << base[1] << ": " << u);
    Owner<SurfaceQuilt> const quilt = SampleQuilt::make(Plane(), {0, 1, 2}, {0, 1}, {{base[0], base[1]}, {0, 0}});
    EXPECT_EQ(quilt->getRowColumnIdxForParam(0, u), column);
  }
}

// The quilt covers -1 to 3 in u and -1 to 2 in v. Only the coordinate that is out of range moves,
// and the result tells whether anything moved: the corner (3, -1) stays put and gives false.
TEST(SurfaceQuiltTest, ParametersArePushedOntoTheGrid) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::makeFlat();
  struct {
    UV uv, pushed;
  } const cases[] = {{{-2, 0.5}, {-1, 0.5}}, {{1, 7}, {1, 2}}, {{3, -1}, {3, -1}}};
  for (auto const& test : cases) {
    UV uv = test.uv;
    EXPECT_EQ(quilt->pushUvIntoEnvelope(uv), !(test.uv == test.pushed));
    EXPECT_EQ(uv, test.pushed);
  }
}

// At v = 1 the surface shrinks to a single point. The parameters -0.2 and 1.2 lie beside the
// seed's range of 0 to 1, yet they must report the same id 0 as 0.5, since they reach the same
// tip. Away from it the answer is -1.
TEST(SurfaceQuiltTest, TipsHaveAnId) {
  GLine const front(XYZ(0, 0, 0), XYZ(1, 0, 0));
  RuledSurf tip(&front, XYZ(0, 1, 0));
  tip.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  SurfaceQuilt quilt(&tip);
  ASSERT_EQ(quilt.quiltForEnvelope(Envelope(UV(-0.5, 0), UV(1.5, 1)), 0.5, 0.5, true, nullptr, false, false),
            ERR_SUCCESS);
  for (double const u : {-0.2, 0.5, 1.2}) {
    EXPECT_EQ(quilt.getSingulIdForUV(UV(u, 0.5)), -1);
    EXPECT_EQ(quilt.getSingulIdForUV(UV(u, 1)), 0);
  }
}

// A range that ends on dividers doesn't pull in the neighbours: 1 to 2 is column 1 alone. Ranges
// that reach too far are cut to the quilt. An empty range fails with crossed indices, 1 and 0, and
// a reversed one gives -1 twice.
TEST(SurfaceQuiltTest, RangesCoverPatches) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::make(Plane(), {0, 1, 2, 3}, {0, 1}, {{1, 1}, {0, 0}});
  struct {
    double t0, t1;
    Err err;
    int i0, i1;
  } const cases[] = {{1, 2, ERR_SUCCESS, 1, 1},
                     {0.5, 2.5, ERR_SUCCESS, 0, 2},
                     {-9, 9, ERR_SUCCESS, 0, 2},
                     {2, 1, ERR_BAD_ARGUMENTS, -1, -1},
                     {1, 1, ERR_FAILURE, 1, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // Left without values, because the call has to set both indices even in the cases that fail.
    int i0, i1;
    EXPECT_EQ(quilt->getPatchIdxsForUvRange(0, test.t0, test.t1, i0, i1), test.err);
    EXPECT_EQ(i0, test.i0);
    EXPECT_EQ(i1, test.i1);
  }
}

// The base is columns 1 and 2 of row 1. Column 0 of that row loses its surface, so the range in u
// shrinks to 1 to 3, while the rows above and below the base still count in v.
TEST(SurfaceQuiltTest, PatchesWithASurfaceAreFoundAroundTheBase) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::makeFlat();
  SampleQuilt::getPatch(*quilt, 0, 1).setAsNonPointSingularity();
  int i0, i1;
  EXPECT_EQ(quilt->getPatchIdxsWithGeomRange(0, i0, i1), ERR_SUCCESS);
  EXPECT_EQ(i0, 1);
  EXPECT_EQ(i1, 3);
  EXPECT_EQ(quilt->getPatchIdxsWithGeomRange(1, i0, i1), ERR_SUCCESS);
  EXPECT_EQ(i0, 0);
  EXPECT_EQ(i1, 2);
}

TEST(SurfaceQuiltTest, DamagedQuiltsAnswerSafely) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::makeFlat();
  // Keeps 5 of the 12 patches. Patches are stored row by row with 4 columns, so (0, 1) has index 4
  // and is still there, whereas (1, 1) has index 5 and is gone.
  SampleQuilt::getPatches(*quilt).resize(5);
  EXPECT_NE(quilt->getPatchByIndices(0, 1), nullptr);
  EXPECT_EQ(quilt->getPatchByIndices(1, 1), nullptr);
  XYZ pnt;
  int id;
  // The point falls into column 1 and row 1, the first patch that was cut off, so it counts as
  // outside.
  EXPECT_EQ(quilt->evaluateUVq(UV(0.5, 0.5), pnt, id, nullptr, false), ERR_OUTSIDE);

  // A base that ends at column 1000 of 4 must lead to a failure instead of an access past the
  // dividers.
  SampleQuilt::setBase(*quilt, 0, 1, 1000);
  Envelope env;
  EXPECT_EQ(quilt->setAsBaseEnvelope(env), ERR_FAILURE);
  int i0, i1;
  EXPECT_EQ(quilt->getPatchIdxsWithGeomRange(0, i0, i1), ERR_FAILURE);
  AString text;
  ADumpContext context(&text);
  // Dumping has to get through the damaged quilt as well and to mark the patches it can't find.
  quilt->dump(context);
  EXPECT_NE(std::strstr(text.c_str(), "patch is NOT set !"), nullptr);
}

// The apex of a cone is the side v = 0 of the base patch, and beyond it lies a patch that is nothing but the apex.
TEST(SurfaceQuiltTest, NormalsAtPolesComeFromCloseBy) {
  XYZ const apex(1, 2, 3);
  ConeSurf const cone(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), apex, PI / 6);
  // One column and two rows: row 0 from -1 to 0 and the base, row 1, from 0 to 2.
  Owner<SurfaceQuilt> const quilt = SampleQuilt::make(cone, {0, 1}, {-1, 0, 2}, {{0, 0}, {1, 1}});
  // Both patches get the same id, so that the apex is recognised as one point from either side of
  // v = 0.
  int const pole = quilt->makeNewUvEvaluPntId();
  SampleQuilt::getPatch(*quilt, 0, 0).setAsPointSingularity(pole, apex);
  SampleQuilt::getPatch(*quilt, 0, 1).addSingularity(QuiltPatchSingularity(0, pole, 0, apex));

  XYZ nearPnt, expected;
  // Taken slightly off the apex at the same u. A cone's normal doesn't change along a straight
  // line through the apex, so it doesn't matter how far off the quilt looks.
  cone.evaluate(UV(0.3, 0.001), nearPnt, nullptr, nullptr, expected);
  // The first value is the side of the base patch, the second lies within the patch that is only
  // the apex.
  for (double const v : {0.0, -0.5}) {
    XYZ pnt, normal;
    int id;
    EXPECT_EQ(quilt->evaluateUVq(UV(0.3, v), pnt, id, normal, /*approximateNormal=*/false), ERR_SUCCESS);
    EXPECT_EQ(pnt, apex);
    EXPECT_EQ(id, pole);
    // The exact normal is undefined at the apex and comes back as the zero vector; only the
    // approximate one is taken from nearby.
    EXPECT_TRUE(normal.isZero());
    EXPECT_EQ(quilt->evaluateUVq(UV(0.3, v), pnt, id, normal, /*approximateNormal=*/true), ERR_SUCCESS);
    EXPECT_EQ(pnt, apex);
    EXPECT_TRUE(almostEqual(normal, expected));
  }
}

// Each case breaks a fresh quilt of 4 by 3 patches in one way. Resizing to 11 leaves one patch
// short of 12, a divider set to -1 falls onto its neighbour, and one set to -2 drops below it. A
// patch that is a singularity without being a point is no damage, so that case stays valid.
TEST(SurfaceQuiltTest, ValidationFindsWhatDoesntFit) {
  struct {
    void (*damage)(SurfaceQuilt&);
    char const* warning;  // empty: none
    bool isValid = false;
  } const cases[] = {
      {[](SurfaceQuilt&) {}, "", true},
      {[](SurfaceQuilt& q) { SampleQuilt::unset(q); }, "an unset surface quilt"},
      {[](SurfaceQuilt& q) { SampleQuilt::getPatches(q).resize(11); }, "unmatching m_patches"},
      {[](SurfaceQuilt& q) { SampleQuilt::getPatches(q).set(3, nullptr); }, "missing patches"},
      {[](SurfaceQuilt& q) { SampleQuilt::getDividers(q, 0)[1] = -1; }, "too close to each other"},
      {[](SurfaceQuilt& q) { SampleQuilt::getDividers(q, 1)[1] = -2; }, "not properly sorted"},
      {[](SurfaceQuilt& q) { SampleQuilt::setBase(q, 1, 2, 1); }, "missing patches"},
      {[](SurfaceQuilt& q) { SampleQuilt::getPatch(q, 0, 0).addSingularity(QuiltPatchSingularity(0, 0, 5, XYZ())); },
       "illegal singularity id"},
      {[](SurfaceQuilt& q) {
         // The id itself is properly made, but the two patches attach 5 and 6 to it, so it can't
         // mean one singularity.
         int const id = q.makeNewUvEvaluPntId();
         SampleQuilt::getPatch(q, 0, 0).addSingularity(QuiltPatchSingularity(0, id, 5, XYZ()));
         SampleQuilt::getPatch(q, 1, 0).addSingularity(QuiltPatchSingularity(0, id, 6, XYZ()));
       },
       "corresponds to different singularities"},
      {[](SurfaceQuilt& q) {
         // Raised by 0.002, twice the tolerance of 0.001 used below, so the corners shared with
         // the flat neighbours no longer agree.
         Plane const higher(XYZ(0, 0, 1), XYZ(0, 0, 0.002));
         SampleQuilt::getPatch(q, 0, 2).setAsConstructed(&higher, nullptr, 1, 1, 0, 0, false);
       },
       "Non-matching evaluation of a uv by different patches"},
      {[](SurfaceQuilt& q) { SampleQuilt::getPatch(q, 0, 2).setAsConstructed(nullptr, nullptr, 1, 1, 0, 0, false); },
       "cannot evaluate one of the corners"},
      {[](SurfaceQuilt& q) { SampleQuilt::getPatch(q, 0, 2).setAsNonPointSingularity(); }, "", true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<SurfaceQuilt> const quilt = SampleQuilt::makeFlat();
    DbgReportCapture const reports;
    test.damage(*quilt);
    // Starts as the opposite of what is expected, so the check also proves that the call has set
    // it.
    bool isValid = !test.isValid;
    // Success means that the validation ran to its end; the verdict itself is in isValid.
    EXPECT_EQ(quilt->validateQuilt(isValid, 4, 0.001, nullptr), ERR_SUCCESS);
    EXPECT_EQ(isValid, test.isValid);
    EXPECT_EQ(reports.count(test.warning), *test.warning ? 1 : 0);
  }
}

// The corners agree, but one side of the common edge is an arc.
TEST(SurfaceQuiltTest, NeighboursMayRunApartBetweenTheirCorners) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::make(Plane(), {0, 1}, {0, 1, 2}, {{0, 0}, {0, 0}});
  double const halfTurn[2] = {0, PI};
  // The half circle begins at (0, 1, 0) and ends at (1, 1, 0), as the straight edge of the patch
  // below does. In the middle it is 0.5, its radius, away from that edge.
  GArc const arc(XYZ(0.5, 1, 0), 0.5, XYZ(-1, 0, 0), XYZ(0, 0, 1), halfTurn);
  GLine const line(XYZ(0, 2, 0), XYZ(1, 2, 0));
  RuledSurf const bulging(&arc, nullptr, &line, nullptr);
  // The -1 shifts v, so that the row from 1 to 2 meets the surface's own range of 0 to 1.
  SampleQuilt::getPatch(*quilt, 0, 1).setAsConstructed(&bulging, nullptr, 1, 1, 0, -1, false);
  // Without samples only the corners are compared and nothing is noticed. With 4 samples the gap
  // along the edge is reported, but the quilt still counts as valid.
  for (int const samples : {0, 4}) {
    DbgReportCapture const reports;
    bool isValid = false;
    EXPECT_EQ(quilt->validateQuilt(isValid, samples, 0.001, nullptr), ERR_SUCCESS);
    EXPECT_TRUE(isValid);
    EXPECT_EQ(reports.count("differences in parametrisation"), samples ? 1 : 0);
  }
}

// The verdict is not checked, since a damaged quilt may still hold together. What counts is that
// validation ends with success in either case.
TEST(SurfaceQuiltTest, DamagedQuiltsAreRefusedOrJudged) {
  judgeDamaged(*SampleQuilt::quiltUnitSquare(), [](SurfaceQuilt const& quilt) {
    bool isValid;
    EXPECT_EQ(quilt.validateQuilt(isValid, /*samplesPerEdge=*/3, /*tol=*/-1, nullptr), ERR_SUCCESS);
  });
}

}
