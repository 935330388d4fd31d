// Quilts cut by planes.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "quilts/SampleQuilt.h"
#include "quilts/intersectors/SurfaceQuiltIntersectorGen.h"
#include "quilts/intersectors/SurfaceQuiltIntersectorRev.h"
#include "quilts/loops/SurfaceQuiltLoop.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
double const TOL = TessEpsCntrl().getVertexEps();

// Compares a chain with the patches it should run through, in either direction, and with its total
// length. The pair (-1, -1) stands for the seed surface. ASSERT_EQ leaves only this helper, so the
// calling test goes on after a wrong curve count.
void expectChain(SurfaceQuiltLoop const& loop, bool open, double length,
                 std::initializer_list<std::pair<int, int>> patches) {
  EXPECT_EQ(loop.isOpen(), open);
  ASSERT_EQ(loop.getCurves().size(), static_cast<int>(patches.size()));
  // Only the first patch decides the direction. A chain that starts on neither end of the list
  // counts as reversed and then fails in the comparison below.
  bool const isReversed = loop.getLoopPatchIdxs().front() != *patches.begin();
  double total = 0;
  for (int i = 0; i < loop.getCurves().size(); ++i) {
    EXPECT_EQ(loop.getLoopPatchIdxs()[i], isReversed ? patches.end()[-1 - i] : patches.begin()[i]);
    total += loop.getCurves()[i]->approxLength();
    // The first curve of an open chain has no predecessor. In a closed one the modulo leads from
    // curve 0 to the last curve, so the closing joint is checked too.
    if (open && i == 0) continue;
    XYZ start, end;
    loop.getCurves()[i]->getEnd(0, start);
    loop.getCurves()[(i + loop.getCurves().size() - 1) % loop.getCurves().size()]->getEnd(1, end);
    EXPECT_LT(vecDist(start, end), TOL);
  }
  EXPECT_NEAR(total, length, 1e-3);
}

TEST(QuiltIntersectionsTest, PiecesOfFlatPatchesFollowEachOther) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  Plane const plane(Y, Z, X, XYZ(0.25, 0, 0));
  SurfaceQuiltIntersectorGen intersector;
  OwnerArr<SurfaceQuiltLoop> loops;
  // Before init there is no quilt to cut, and the call has to fail rather than return an empty
  // result.
  EXPECT_EQ(intersector.findNonBaseIntersection(&plane, nullptr, nullptr, loops, nullptr), ERR_FAILURE);
  ASSERT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
  EXPECT_EQ(intersector.computeIntersection(false, &plane, nullptr, nullptr, loops, TOL, false, true, nullptr),
            ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 1);
  // The cut at x = 0.25 runs from y = -1 to 2: one unit below the seed, one across it and one
  // above. The seed part is a single curve although the grid divides the seed at y = 0.5.
  expectChain(*loops[0], true, 3, {{1, 0}, {-1, -1}, {1, 3}});

  // Without the seed part, the pieces below and above it are no longer connected and come back as
  // two chains. The result replaces what the array held; otherwise there would be three.
  EXPECT_EQ(intersector.findNonBaseIntersection(&plane, nullptr, nullptr, loops, nullptr), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 2);
  for (int i = 0; i < 2; ++i) EXPECT_NEAR(loops[i]->getCurves()[0]->approxLength(), 1, 1e-6);

  // The cut at x = -0.5 never touches the seed, so it disappears when only chains connected with
  // the base are wanted. As that pass comes second, it also shows that the loops of the first one
  // are removed.
  for (bool const baseConnectedOnly : {false, true}) {
    Plane const beside(Y, Z, X, XYZ(-0.5, 0, 0));
    EXPECT_EQ(
        intersector.computeIntersection(false, &beside, nullptr, nullptr, loops, TOL, baseConnectedOnly, true, nullptr),
        ERR_SUCCESS);
    ASSERT_EQ(loops.size(), baseConnectedOnly ? 0 : 1);
    // The four rows have heights 1, 0.5, 0.5 and 1, which gives the length of 3.
    if (!baseConnectedOnly) expectChain(*loops[0], true, 3, {{0, 0}, {0, 1}, {0, 2}, {0, 3}});
  }

  // This envelope holds no part of the seed, only a strip of column 2. A second init on the same
  // object replaces the earlier working box.
  Envelope const besideBase(UV(1.2, -1), UV(1.8, 2));
  ASSERT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), &besideBase, nullptr), ERR_SUCCESS);
  Plane const right(Y, Z, X, XYZ(1.5, 0, 0));
  EXPECT_EQ(intersector.computeIntersection(false, &right, nullptr, nullptr, loops, TOL, false, true, nullptr),
            ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 1);
  expectChain(*loops[0], true, 3, {{2, 0}, {2, 1}, {2, 2}, {2, 3}});

  DbgReportCapture const reports;
  // Switching off the last flag is refused with a report, while a plane in the place meant for
  // extruded curves, given together with a surface, is an argument error.
  EXPECT_EQ(intersector.computeIntersection(false, &plane, nullptr, nullptr, loops, TOL, false, false, nullptr),
            ERR_FAILURE);
  EXPECT_EQ(reports.count("This mode is not currently supported"), 1);
  EXPECT_EQ(intersector.computeIntersection(false, &plane, nullptr, &plane, loops, TOL, false, true, nullptr),
            ERR_BAD_ARGUMENTS);
}

// Beside the point a small step turns far around it.
TEST(QuiltIntersectionsTest, CutsBesideThePointOfATriangleAreFound) {
  // The ruled seed narrows from the line between (0, 1) and (1, 1) to a single point at the
  // origin.
  GLine const base(Y, X + Y);
  RuledSurf seed(&base, XYZ());
  seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  SurfaceQuilt quilt(&seed);
  ASSERT_EQ(quilt.quiltForEnvelope(Envelope(UV(-3, -1), UV(4, 3)), 0.5, 0.5, true, nullptr, false, false), ERR_SUCCESS);
  SurfaceQuiltIntersectorGen intersector;
  ASSERT_EQ(intersector.init(&quilt, TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
  // Each plane satisfies x + y = -2 * dist, so it passes the origin at dist * sqrt(2): about
  // 0.0042 for the smallest value.
  for (double const dist : {0.003, 0.01, 0.1}) {
    OwnerArr<SurfaceQuiltLoop> loops;
    // The temporary owner lives until the end of the whole call, so the raw pointer stays valid
    // while the intersector uses it.
    EXPECT_EQ(intersector.computeIntersection(false, Owner<Surface>(new Plane(X + Y, (X + Y) * -dist)).get(), nullptr,
                                              nullptr, loops, TOL, false, true, nullptr),
              ERR_SUCCESS);
    // The number of chains is left open; only the length summed over all their curves must be
    // right, so both a gap and a doubled piece would show.
    double length = 0;
    for (int i = 0; i < loops.size(); ++i)
      for (int j = 0; j < loops[i]->getCurves().size(); ++j) length += loops[i]->getCurves()[j]->approxLength();
    EXPECT_NEAR(length, std::sqrt(2.0) * (6 - dist), 1e-4) << dist;
  }
}

// The plane touches the inner side of a ring, where the branches of its cut meet.
TEST(QuiltIntersectionsTest, NoCutIsLostUnseen) {
  double const range[2] = {0.2, 2.5};
  GArc const profile(X * 4, 1, X, Z, range);
  SurfRev seed(X, Y, Z, XYZ(), &profile);
  seed.setEnvelope(Envelope(UV(0, seed.getProfileEndParam(0)), UV(1.5, seed.getProfileEndParam(1))));
  SurfaceQuilt quilt(&seed);
  ASSERT_EQ(quilt.quiltForEnvelope(Envelope(UV(-0.5, 0.2), UV(2, 3)), 0.5, 0.5, true, nullptr, false, false),
            ERR_SUCCESS);
  SurfaceQuiltIntersectorRev intersector;
  ASSERT_EQ(intersector.init(&quilt, TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
  // These angles lie beyond the end of the profile at 2.5, on the part that the quilt adds to the
  // seed.
  for (double const angle : {2.6, 2.8, 3.0}) {
    // Taking u from a divider puts the point of contact on a grid line between patches.
    UV const uv(quilt.getDividers(0)[1], angle);
    XYZ pnt, normal;
    int singulId;
    ASSERT_EQ(quilt.evaluateUVq(uv, pnt, singulId, normal, false), ERR_SUCCESS);
    // Position and normal come from the quilt itself, which makes this its tangent plane at that
    // point.
    Plane const plane(normal, pnt);
    OwnerArr<SurfaceQuiltLoop> loops;
    Err const err = intersector.computeIntersection(false, &plane, nullptr, nullptr, loops, TOL, false, true, nullptr);
    // An error is an acceptable answer here. Success with no loops is not, since the plane does
    // meet the quilt and the caller would not learn that the cut is missing.
    EXPECT_TRUE(err || !loops.empty()) << angle;
  }
}

// Cuts through corners, and along the border between patches, where both of them find the curve.
TEST(QuiltIntersectionsTest, CutsThroughTheGridAreTakenOnce) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  SurfaceQuiltIntersectorGen intersector;
  ASSERT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
  // The planes are x = 1, y = 0 and the diagonal x = y. The whole quilt spans 3 units each way and
  // the seed 1 of them, so 2 remain beyond it; on the diagonal both lengths grow by sqrt(2). A
  // border curve taken from both of its patches would push the sum above these values.
  struct {
    Plane plane;
    double length, lengthBeyond;
  } const cases[] = {{Plane(X, XYZ(1, 0, 0)), 3, 2},
                     {Plane(Y, XYZ()), 3, 2},
                     {Plane(XYZ(1, -1, 0) * std::sqrt(0.5), XYZ()), 3 * std::sqrt(2), 2 * std::sqrt(2)}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<SurfaceQuiltLoop> loops;
    EXPECT_EQ(intersector.computeIntersection(false, &test.plane, nullptr, nullptr, loops, TOL, false, true, nullptr),
              ERR_SUCCESS);
    ASSERT_EQ(loops.size(), 1);
    double length = 0;
    for (int i = 0; i < loops[0]->getCurves().size(); ++i) length += loops[0]->getCurves()[i]->approxLength();
    EXPECT_NEAR(length, test.length, 1e-6);
    EXPECT_EQ(intersector.findNonBaseIntersection(&test.plane, nullptr, nullptr, loops, nullptr), ERR_SUCCESS);
    length = 0;
    // One curve per chain is enough: each piece beyond the seed lies in a single grid cell or
    // along its edge.
    for (int i = 0; i < loops.size(); ++i) length += loops[i]->getCurves()[0]->approxLength();
    EXPECT_NEAR(length, test.lengthBeyond, 1e-6);
  }
}

// The two halves of a whole turn meet there.
TEST(QuiltIntersectionsTest, CutsAlongTheSeamAreTakenOnce) {
  GArc const profile(X * 4, 1, X, Z, UV(0.5, 2.5));
  CylSurf tube(X, Y, Z, XYZ(), 1);
  SurfRev ring(X, Y, Z, XYZ(), &profile);
  // The casts give both elements one type, without which the braced list could not be deduced.
  for (Surface* const seed : {static_cast<Surface*>(&tube), static_cast<Surface*>(&ring)}) {
    Envelope const env(UV(0, 0.5), UV(TWO_PI, 2.5));
    seed->setEnvelope(env);
    SurfaceQuilt quilt(seed);
    ASSERT_EQ(quilt.quiltForEnvelope(env, 0.5, 0.5, true, nullptr, false, false), ERR_SUCCESS);
    SurfaceQuiltIntersectorRev intersector;
    ASSERT_EQ(intersector.init(&quilt, TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
    double lengths[2] = {0, 0};
    for (int i : {0, 1}) {
      // Both planes contain the axis. The first meets the surface at angle 0, which is also the
      // seam at a full turn, and at PI; the second stays clear of the seam. By symmetry the two
      // cuts are equally long, so a seam curve counted twice would make the first one half as long
      // again.
      Plane const plane(i == 0 ? Y : XYZ(0.6, 0.8, 0), XYZ());
      OwnerArr<SurfaceQuiltLoop> loops;
      ASSERT_EQ(intersector.computeIntersection(false, &plane, nullptr, nullptr, loops, TOL, false, true, nullptr),
                ERR_SUCCESS);
      for (int k = 0; k < loops.size(); ++k)
        for (int j = 0; j < loops[k]->getCurves().size(); ++j) lengths[i] += loops[k]->getCurves()[j]->approxLength();
    }
    EXPECT_NEAR(lengths[0], lengths[1], 1e-6);
  }
}

// The plane touches the throat of a ring, halfway along both.
TEST(QuiltIntersectionsTest, BranchesThatCrossAreBothKept) {
  // The arc spans one radian to either side of PI, where the ring comes closest to its axis: 4 - 1
  // = 3. The plane y = 3 therefore touches it at (0, 3, 0).
  GArc const profile(X * 4, 1, X, Z, UV(PI - 1, PI + 1));
  SurfRev ring(X, Y, Z, XYZ(), &profile);
  Envelope const env(UV(0, PI - 1), UV(TWO_PI, PI + 1));
  ring.setEnvelope(env);
  SurfaceQuilt quilt(&ring);
  ASSERT_EQ(quilt.quiltForEnvelope(env, 0.5, 0.5, true, nullptr, false, false), ERR_SUCCESS);
  SurfaceQuiltIntersectorRev intersector;
  ASSERT_EQ(intersector.init(&quilt, TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
  Plane const plane(Y, Y * 3);
  OwnerArr<SurfaceQuiltLoop> loops;
  EXPECT_EQ(intersector.computeIntersection(false, &plane, nullptr, nullptr, loops, TOL, false, true, nullptr),
            ERR_SUCCESS);
  // Four arms leave the point of contact. They have to be joined across it into two chains, not
  // left as four pieces or reduced to one branch.
  EXPECT_EQ(loops.size(), 2);
}

TEST(QuiltIntersectionsTest, DumpsShowTheGrid) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  SurfaceQuiltIntersectorGen intersector;
  // The envelope ends at u = 0.5, so columns 0 and 1 belong to the working box and column 2, which
  // starts at u = 1, does not.
  Envelope const env(UV(-1, -1), UV(0.5, 2));
  ASSERT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), &env, nullptr), ERR_SUCCESS);
  AString text;
  ADumpContext context(&text);
  intersector.dump(context);
  context.flush();
  // Comparison starts at the column header, so whatever the dump writes before the grid is not
  // fixed here. Rows are drawn from the top down, and the column outside the box shows stars and
  // dotted borders.
  EXPECT_STREQ(std::strstr(text.c_str(), "          : 0"),
               "          : 0 : 1 : 2 :\n"
               "          r   r   r       \n"
               "      3)    P | P : *     (3\n"
               "          r = r = r... \n"
               "      2)    P | * : *     (2\n"
               "          r = r = r... \n"
               "      1)    P | * : *     (1\n"
               "          r = r = r... \n"
               "      0)    P | P : *     (0\n"
               "          r   r   r       \n"
               "          : 0 : 1 : 2 :\n\n");
}

TEST(QuiltIntersectionsTest, CirclesCloseAroundCylinders) {
  CylSurf seed(X, Y, Z, XYZ(), 1);
  Plane const across(X, Y, Z, XYZ(0, 0, 0.5));
  // With a quarter turn as seed, one more patch closes the circle. The open piece beyond the seed
  // measures 4.677482, slightly less than the three quarters of a turn, 4.712389. With a whole
  // turn both curves lie on the seed and nothing is left beyond it.
  struct {
    double turn;
    std::initializer_list<std::pair<int, int>> patches;
    int numBeyond;
    double lengthBeyond;
  } const cases[] = {{HALF_PI, {{-1, -1}, {1, 0}}, 1, 4.677482}, {TWO_PI, {{-1, -1}, {-1, -1}}, 0, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Envelope const env(UV(0, 0), UV(test.turn, 1));
    // The seed is shared by the cases, so its envelope must be set anew before each quilt is built
    // from it.
    seed.setEnvelope(env);
    SurfaceQuilt quilt(&seed);
    ASSERT_EQ(quilt.quiltForEnvelope(env, 0.5, 0.5, true, nullptr, false, false), ERR_SUCCESS);
    SurfaceQuiltIntersectorRev intersector;
    ASSERT_EQ(intersector.init(&quilt, TessEpsCntrl(), nullptr, nullptr), ERR_SUCCESS);
    OwnerArr<SurfaceQuiltLoop> loops;
    EXPECT_EQ(intersector.computeIntersection(false, &across, nullptr, nullptr, loops, TOL, false, true, nullptr),
              ERR_SUCCESS);
    ASSERT_EQ(loops.size(), 1);
    expectChain(*loops[0], false, TWO_PI, test.patches);
    EXPECT_EQ(intersector.findNonBaseIntersection(&across, nullptr, nullptr, loops, nullptr), ERR_SUCCESS);
    ASSERT_EQ(loops.size(), test.numBeyond);
    if (test.numBeyond) expectChain(*loops[0], true, test.lengthBeyond, {{1, 0}});
  }

  Owner<SurfaceQuilt> const flat = SampleQuilt::quiltUnitSquare();
  SurfaceQuiltIntersectorRev intersector;
  DbgReportCapture const reports;
  EXPECT_EQ(intersector.init(flat.get(), TessEpsCntrl(), nullptr, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Should not be called for non SurfRev/CylSurf/ConeSurf-based quilts"), 1);
  // A refused quilt must not leave the intersector looking ready for use.
  EXPECT_FALSE(intersector.isSet());
}

}
