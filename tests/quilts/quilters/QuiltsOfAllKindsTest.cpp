// Quilts made the ordinary way, one kind of seed after the other.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "quilts/SampleQuilt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

// One right-handed frame serves all the seeds. In the revolved ones Z is the axis and angle 0 lies
// in the direction of X.
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The belts are parameters of the seed and default to the middle of a unit range, so seeds with
// another range pass their own. A failed quilting is recorded without ending the test, and the
// quilt is still returned.
Owner<SurfaceQuilt> quiltSurface(Surface const& seed, Envelope const& request, double beltU = 0.5, double beltV = 0.5) {
  Owner<SurfaceQuilt> quilt(new SurfaceQuilt(&seed));
  EXPECT_EQ(quilt->quiltForEnvelope(request, beltU, beltV, /*olderAlgorithms=*/true, nullptr, false, false),
            ERR_SUCCESS);
  return quilt;
}

struct Evaluated {
  // The evaluation runs inside the initializer of err and writes to the other members, so those
  // must have been initialized before it.
  Evaluated(SurfaceQuilt const& quilt, UV const& uv, bool approximateNormal = false)
      : err(quilt.evaluateUVq(uv, pnt, id, normal, approximateNormal)) {}
  XYZ pnt, normal;
  // A starting value unlike the ids 0 and 1 that the tests expect for poles, so that an id left
  // unwritten shows up.
  int id = 99;
  // Must stay the last member. Members are initialized in the order of declaration, so a member
  // placed below would be initialized after the evaluation, and the 99 of id would overwrite the
  // result.
  Err err;
};

// Poles must be announced by passing their id; without one the place has to be regular. The
// tolerance holds for each coordinate on its own, not for the distance.
void expectPnt(SurfaceQuilt const& quilt, UV const& uv, XYZ const& expected, int id = NO_SINGULARITY,
               double tol = 1e-6) {
  SCOPED_TRACE(testing::Message() << "(" << uv.u << ", " << uv.v << ")");
  Evaluated const place(quilt, uv);
  EXPECT_EQ(place.err, ERR_SUCCESS);
  EXPECT_EQ(place.id, id);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(place.pnt[i], expected[i], tol);
}

// Two places on both sides of a seam are close together, with normals on one side.
void expectSmooth(SurfaceQuilt const& quilt, UV const& before, UV const& after) {
  Evaluated const places[2] = {{quilt, before}, {quilt, after}};
  EXPECT_LT(vecDist(places[0].pnt, places[1].pnt), 1e-5);
  // For unit normals 0.9 allows about 25 degrees between them. That catches a normal that flips at
  // the seam, not a slight kink.
  EXPECT_GT(vecDot(places[0].normal, places[1].normal), 0.9);
}

SurfRev revolve(GCurve const& profile, double endAngle = HALF_PI) {
  SurfRev surface(X, Y, Z, XYZ(), &profile);
  // u is the angle from 0 to endAngle, while v keeps the profile's own parameters, whatever range
  // these have.
  surface.setEnvelope(Envelope(UV(0, surface.getProfileEndParam(0)), UV(endAngle, surface.getProfileEndParam(1))));
  return surface;
}

TEST(QuiltsOfAllKindsTest, CylindersAreOnePatchAllAround) {
  CylSurf seed(X, Y, Z, XYZ(), 1);
  Envelope const env(UV(0, 0), UV(HALF_PI, 1));
  seed.setEnvelope(env);
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, env);
  EXPECT_TRUE(quilt->isUcompressed());
  // In degrees these are -151, -1, 91 and 241: the requested 0 to 90 gets a margin of 1 on both
  // sides, then 150 more each way.
  expectDividers(*quilt, 0, {-2.635447, -0.017453, 1.588250, 4.206243});
  // The request from 0 to 1 is lengthened by 5 at both ends.
  expectDividers(*quilt, 1, {-5, 6});
  // The outer columns are one and the same patch, reached from either side.
  EXPECT_EQ(quilt->getPatchByIndices(0, 0), quilt->getPatchByIndices(2, 0));
  expectPnt(*quilt, {3, 5.5}, XYZ(std::cos(3), std::sin(3), 5.5));
  // A point is found from its angle in any turn.
  UV uv;
  // The outer patch covers 4 as well as 4 - 2 pi = -2.28, which lies in column 0. The exact guess
  // for u decides between these two turns.
  EXPECT_EQ(quilt->getPatchByIndices(2, 0)->findUvForPnt(&seed, XYZ(std::cos(4), std::sin(4), 5.5), uv, nullptr,
                                                         QuiltPatch::GUESS_EXACT, 4, QuiltPatch::GUESS_NONE, 0, nullptr,
                                                         0.001, nullptr),
            ERR_SUCCESS);
  EXPECT_TRUE(vecAlmostEqual2d(uv, UV(4, 5.5)));

  // A full turn leaves no margin.
  seed.setEnvelope(Envelope(UV(0, 0), UV(TWO_PI, 1)));
  // The capture has to exist before the quilting whose reports it counts.
  DbgReportCapture const reports;
  Owner<SurfaceQuilt> const full = quiltSurface(seed, env);
  EXPECT_EQ(reports.count("Sick!"), 1);
  // The middle column is exactly the full turn, and each outer column adds 210 degrees, or
  // 3.665191.
  expectDividers(*full, 0, {-3.665191, 0, TWO_PI, TWO_PI + 3.665191});
}

TEST(QuiltsOfAllKindsTest, ConesGoOnBeyondTheirApex) {
  XYZ const apex(1, 2, 3);
  ConeSurf seed(X, Y, Z, apex, PI / 4);
  seed.setEnvelope(Envelope(UV(0, 1), UV(1, 2)));
  // Far below the apex too.
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(0, -20), UV(1, 2)), 0.5, 1.5);
  // The apex is at v = 0 and gets a divider of its own, with the outer ones equally far on both
  // sides. How far depends on the request: a low end of -20 gives 100, the -3 below gives 10.
  expectDividers(*quilt, 1, {-100, 0, 100});
  expectDividers(*quiltSurface(seed, Envelope(UV(0, -3), UV(1, 2)), 0.5, 1.5), 1, {-10, 0, 10});
  // The base range is given as indices of rows, not as parameters. Row 0 lies beyond the apex, so
  // the seed starts in row 1.
  EXPECT_EQ(quilt->getBaseRange(1, 0), 1);
  // v is the length along a generator. At 45 degrees each unit of it adds sqrt(0.5) to both the
  // radius and the height.
  expectPnt(*quilt, {0, 50}, apex + XYZ(50, 0, 50) * std::sqrt(0.5));
  expectPnt(*quilt, {0.7, 0}, apex, 0);
  // Negative v stays in the apex; the cone doesn't open again on the other side.
  expectPnt(*quilt, {0.7, -15}, apex, 0);

  // Now the seed itself reaches across the apex. That alone is refused, though the request from 1
  // to 2 stays on the positive side.
  seed.setEnvelope(Envelope(UV(0, -1), UV(1, 2)));
  DbgReportCapture const reports;
  SurfaceQuilt refused(&seed);
  EXPECT_EQ(refused.quiltForEnvelope(Envelope(UV(0, 1), UV(1, 2)), 0.5, 1, true, nullptr, false, false), ERR_FAILURE);
  EXPECT_EQ(reports.count("negative half-space"), 1);
}

TEST(QuiltsOfAllKindsTest, ProfilesEndInPoles) {
  // The line starts on the axis and is parametrized by length, so v runs from 0 in the pole to
  // sqrt(2). Halfway, at 0.707107, both radius and height are 0.5.
  SurfRev const seed = revolve(GLine(XYZ(), XYZ(1, 0, 1)));
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(0, -1), UV(HALF_PI, std::sqrt(2))));
  expectDividers(*quilt, 1, {-1, 0, std::sqrt(2)});
  EXPECT_EQ(quilt->getBaseRange(1, 0), 1);
  EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 1);
  expectPnt(*quilt, {0.3, 0}, XYZ(), 0);
  expectPnt(*quilt, {0.3, -0.5}, XYZ(), 0);
  expectPnt(*quilt, {0.3, 0.707107}, XYZ(0.5 * std::cos(0.3), 0.5 * std::sin(0.3), 0.5));
  // In the pole the exact normal is zero, as the next check shows. The approximate one is that of
  // the cone around it, inclined by 45 degrees; its sign is left open.
  EXPECT_NEAR(std::abs(Evaluated(*quilt, {0.3, 0}, /*approximateNormal=*/true).normal.z), 0.707107, 1e-6);
  EXPECT_TRUE(Evaluated(*quilt, {0.3, 0}).normal.isZero());
}

// Profiles whose speed at their ends isn't the average one.
TEST(QuiltsOfAllKindsTest, ProfilesGoOnStraight) {
  Arr<XYZ> pnts;
  pnts.append(XYZ(4, 0, 0));
  pnts.append(XYZ(2, 0, 2));
  Arr<double> params;
  params.append(0);
  params.append(1);
  // From speed 1 to speed 3, in units of the profile's length L = 2 sqrt 2; it meets the axis after another L.
  XYZ const half = (pnts[1] - pnts[0]) * 0.5;
  // The vector half has length L/2, so the derivatives are L/2 at the start and 3/2 L at the end,
  // while the average over the parameter range of 1 is L.
  GHermiteSpline const slowStart(pnts, half, half * 3, /*periodic=*/false, &params);
  SurfRev seed = revolve(slowStart);
  // Reversed so that expectSmooth also shows that the added rows take over the seed's orientation.
  seed.reverseOrientation();
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(0, -3), UV(HALF_PI, 3)));
  // Below: up to the average speed within 1, which takes 3/4 L, then on. Above: from 3/2 to 1 within 1 would take 5/4 L; the axis
  // cuts that at L, where the speed is down to 1.1 L, and the rest of it is the pole.
  double const cut = 1 + 2 / (1.5 + 1.1);
  expectDividers(*quilt, 1, {-3, -1, 0, 1, cut, 2, 3});
  // The end of the base range is the last row that belongs to it: row 2 runs from divider 0 to
  // divider 1.
  EXPECT_EQ(quilt->getBaseRange(1, 1), 2);
  // 3/4 L is 1.5 in x and in z, starting from (4, 0, 0). The next place is 2 further at the
  // average speed, which adds 2 L, or 4 in each.
  expectPnt(*quilt, {0, -1}, XYZ(5.5, 0, -1.5));
  expectPnt(*quilt, {0, -3}, XYZ(9.5, 0, -5.5));
  expectPnt(*quilt, {0, cut}, XYZ(0, 0, 4), 0);
  for (double const v : {1.9, 2.5}) expectPnt(*quilt, {0, v}, XYZ(0, 0, 4), 0);
  // Speeds agree at the joints.
  for (double const v : {0.0, 1.0, -1.0}) {
    expectSmooth(*quilt, {0, v - 1e-8}, {0, v + 1e-8});
    XYZ const at = Evaluated(*quilt, {0, v}).pnt;
    // Equal steps of 1e-5 on both sides of a joint must cover equal distances, so the ratio
    // compares the speeds there without needing their values.
    double const before = vecDist(at, Evaluated(*quilt, {0, v - 1e-5}).pnt);
    double const after = vecDist(at, Evaluated(*quilt, {0, v + 1e-5}).pnt);
    EXPECT_NEAR(before / after, 1, 1e-3) << v;
  }
}

TEST(QuiltsOfAllKindsTest, ProfilesThatLeaveTheAxisAlongItGoOnAsARay) {
  double const quarter[2] = {0, HALF_PI};
  // Down to the axis and into it: the arc about (1, 0, 0) from (1, 0, -1) to the axis at the origin.
  GArc const arc(XYZ(1, 0, 0), 1, XYZ(0, 0, -1), XYZ(-1, 0, 0), quarter);
  SurfRev const seed = revolve(arc);
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(0, 0), UV(HALF_PI, HALF_PI + 2)));
  expectDividers(*quilt, 1, {0, HALF_PI, HALF_PI + 2});
  // The quilt treats the whole row as the pole at the origin, whatever v is. The ray is seen only
  // through the patch itself, as below.
  expectPnt(*quilt, {0.2, HALF_PI + 1}, XYZ(), 0);
  QuiltPatch const* const ray = quilt->getPatchByIndices(1, 1);
  // Fatal on failure, because the surface is dereferenced below.
  ASSERT_TRUE(ray->getSurface());
  double const box[2][2] = {{0, HALF_PI}, {1, HALF_PI + 2}};
  Envelope onPlane;
  // The patch's surface has parameters of its own, so the box is translated first. Its upper
  // corner is the end of the ray, 2 above the origin.
  ray->translateIntoPatchUV(box, onPlane);
  XYZ end;
  ray->getSurface()->evaluate(onPlane[1], end);
  EXPECT_TRUE(almostEqual(end, XYZ(0, 0, 2)));
  // No angle is missed by who asks for the foot alone.
  DbgReportCapture const reports;
  EXPECT_EQ(ray->findUvForPnt(&seed, XYZ(0, 0, 1), nullptr, end, nullptr, 0.01, nullptr), ERR_SUCCESS);
  EXPECT_EQ(reports.get().size(), 0);
}

TEST(QuiltsOfAllKindsTest, RulingsGoOnThroughTheirPoint) {
  XYZ const tip(0, 2, 0);
  GLine const line(XYZ(), X);
  struct {
    RuledSurf seed;
    double tipV;
    Envelope request;
    // The arrays behind these lists live as long as the array of cases they initialize. A list
    // copied out of it would dangle once the cases are gone.
    std::initializer_list<double> dividersU, dividersV;
  } const cases[] = {
      {RuledSurf(&line, tip), 1, Envelope(UV(0, 0), UV(1, 1)), {-3, 0, 1, 4}, {-2, 1, 4}},
      {RuledSurf(tip, &line), 0, Envelope(UV(0, 0), UV(1, 1)), {-3, 0, 1, 4}, {-3, 0, 3}},
      {RuledSurf(tip, &line), 0, Envelope(UV(-1, -1), UV(1, 1)), {-6, 0, 1, 7}, {-6, 0, 6}},
      {RuledSurf(tip, &line), 0, Envelope(UV(-4, 0), UV(5, 1)), {-27, 0, 1, 32}, {-3, 0, 3}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // A copy, since the cases are const and the envelope has to be set.
    RuledSurf seed = test.seed;
    seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
    Owner<SurfaceQuilt> const quilt = quiltSurface(seed, test.request);
    expectDividers(*quilt, 0, test.dividersU);
    // In v the outer dividers lie three times the request's extent from the tip. An extent of 1
    // gives -2 and 4 around a tip at 1, an extent of 2 gives -6 and 6 around a tip at 0.
    expectDividers(*quilt, 1, test.dividersV);
    EXPECT_EQ(quilt->getBaseRange(1, 0), test.tipV == 1 ? 0 : 1);
    // The sign that leads from the tip to the line. Distance 1 in that direction is the line, so 2
    // goes as far again beyond it, while the other direction stays in the tip.
    double const towardsCurve = test.tipV == 1 ? -1 : 1;
    for (double const distance : {0.5, 2.0}) {
      expectPnt(*quilt, {0.25, test.tipV + towardsCurve * distance}, tip + (XYZ(0.25, 0, 0) - tip) * distance);
      expectPnt(*quilt, {0.25, test.tipV - towardsCurve * distance}, tip, 0);
    }
    expectPnt(*quilt, {0.25, test.tipV}, tip, 0);
    XYZ pnt, normal;
    seed.evaluate(UV(0.25, 0.5), pnt, nullptr, nullptr, normal);
    EXPECT_TRUE(almostEqual(Evaluated(*quilt, {0.25, 0.5}).normal, normal));
  }
}

TEST(QuiltsOfAllKindsTest, FlatPatchesGoOnWithoutSeam) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  expectDividers(*quilt, 0, {-1, 0, 1, 2});
  // The belt divides the seed at 0.5 in v only, so its base range is the single column 1 but rows
  // 1 and 2.
  expectDividers(*quilt, 1, {-1, 0, 0.5, 1, 2});
  int const base[2][2] = {{1, 1}, {1, 2}};
  for (int axis = 0; axis < 2; ++axis)
    for (int end = 0; end < 2; ++end) EXPECT_EQ(quilt->getBaseRange(axis, end), base[axis][end]);
  XYZ const normal = Evaluated(*quilt, {0.5, 0.5}).normal;
  Owner<AObject> const stored(copyObject(quilt.get()));
  ASSERT_TRUE(stored);
  // One place inside, one beyond each of three sides, and two beyond corners, where both
  // directions go on at once.
  for (UV const& uv : {UV(0.5, 0.5), UV(1.7, 0.3), UV(-0.6, 0.3), UV(0.4, -0.9), UV(1.7, 1.8), UV(-0.3, 1.2)}) {
    expectPnt(*quilt, uv, XYZ(uv.u, uv.v, 0));
    EXPECT_TRUE(almostEqual(Evaluated(*quilt, uv).normal, normal));
    // The copy must evaluate to the same places as the quilt it was made from.
    expectPnt(static_cast<SurfaceQuilt const&>(*stored), uv, XYZ(uv.u, uv.v, 0));
  }
}

// A quarter of the unit sphere over the unit square, from the south pole to the north pole as parameter `across` grows.
Owner<HermiteSurf> makeQuarterSphere(int across) {
  // Nine places each way, so neighbours are 22.5 degrees of latitude or 11.25 degrees of longitude
  // apart.
  constexpr int COUNT = 9;
  Arr<XYZ> pnts;
  Arr<double> params;
  for (int v = 0; v < COUNT; ++v) {
    params.append(v / (COUNT - 1.0));
    // u varies fastest in the list of points. With `across` 0 only the roles of the two directions
    // change, not this order.
    for (int u = 0; u < COUNT; ++u) {
      double const longitude = (across == 1 ? u : v) * HALF_PI / (COUNT - 1);
      double const latitude = (across == 1 ? v : u) * PI / (COUNT - 1) - HALF_PI;
      // At both ends of the latitude the radius vanishes up to rounding, so nine points coincide
      // there and that side of the seed is a pole.
      double const radius = std::cos(latitude);
      pnts.append(XYZ(radius * std::cos(longitude), radius * std::sin(longitude), std::sin(latitude)));
    }
  }
  Owner<HermiteSurf> sphere = HermiteSurf::create(COUNT, COUNT, pnts, false, false, params, params, {}, {}, {}, {});
  sphere->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  return sphere;
}

TEST(QuiltsOfAllKindsTest, PointsFindTheirParameters) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  // Column 2 and row 1 are u from 1 to 2 and v from 0 to 0.5, which is beyond the seed and
  // contains the point sought.
  QuiltPatch const& patch = *quilt->getPatchByIndices(2, 1);
  Surface const* const seed = quilt->getSeedSurface();
  UV uv;
  EXPECT_EQ(patch.findUvForPnt(seed, XYZ(1.7, 0.3, 0), uv, nullptr, nullptr, 0.01, nullptr), ERR_SUCCESS);
  EXPECT_LT(vecDist2d(uv, UV(1.7, 0.3)), 1e-6);
  // The point is 0.1 off the plane, ten times the tolerance, so it is refused rather than
  // projected.
  EXPECT_EQ(patch.findUvForPnt(seed, XYZ(1.7, 0.3, 0.1), uv, nullptr, nullptr, 0.01, nullptr), ERR_FAR_POINT);
  EXPECT_EQ(patch.findUvForPnt(seed, XYZ(1.7, 0.3, 0), uv, nullptr, QuiltPatch::GUESS_EXACT, 1.7,
                               QuiltPatch::GUESS_NONE, 0, nullptr, 0.01, nullptr),
            ERR_SUCCESS);
  // Compared without tolerance: an exact guess comes back unchanged, not as the result of a
  // search.
  EXPECT_EQ(uv.u, 1.7);
}

// The rows beyond a profile have surfaces without bounds.
TEST(QuiltsOfAllKindsTest, AnglesAreThoseOfTheQuilt) {
  double const range[2] = {0.2, 1.3};
  SurfRev seed = revolve(GArc(X * 4, 1, X, Z, range));
  seed.setEnvelope(Envelope(UV(2, 0.2), UV(3.5, 1.3)));
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(2, -1), UV(3.5, 3)), 2.5, 0.5);
  // All three angles lie outside the seed's 2 to 3.5, and all three v outside its 0.2 to 1.3. An
  // answer a full turn away, such as 4.5 - 2 pi, would give the same point but fail.
  for (UV const& place : {UV(4.5, 2.5), UV(1, 2.5), UV(4.5, -0.5)}) {
    UV uv;
    XYZ const pnt = Evaluated(*quilt, place).pnt;
    // Column 0 is taken for all of these angles, so its patch has to answer for 4.5 as well as for
    // 1.
    QuiltPatch const* const patch = quilt->getPatchByIndices(0, quilt->getRowColumnIdxForParam(1, place.v));
    EXPECT_EQ(patch->findUvForPnt(&seed, pnt, uv, nullptr, nullptr, 0.001, nullptr), ERR_SUCCESS);
    EXPECT_LT(vecDist2d(uv, place), 1e-6);
  }
}

TEST(QuiltsOfAllKindsTest, SeedsBetweenTwoPoles) {
  for (int const across : {1, 0}) {
    SCOPED_TRACE(across);
    Owner<SurfaceQuilt> const quilt = quiltSurface(*makeQuarterSphere(across), Envelope(UV(-0.5, -0.5), UV(1.5, 1.5)));
    // Only the direction from pole to pole is divided at the belt, 0.5. The direction around the
    // axis has no divider there.
    expectDividers(*quilt, 1 - across, {-0.5, 0, 1, 1.5});
    expectDividers(*quilt, across, {-1, 0, 0.5, 1, 2});
    EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 2);
    // Puts a position around the axis and one from pole to pole into the order that the seed has,
    // so both variants share the checks below.
    auto const at = [across](double along, double value) { return across == 1 ? UV(along, value) : UV(value, along); };
    expectPnt(*quilt, at(0.5, -0.25), XYZ(0, 0, -1), 0);
    // Beyond the seed in both directions at once it is still the pole.
    expectPnt(*quilt, at(1.4, -0.25), XYZ(0, 0, -1), 0);
    expectPnt(*quilt, at(0.5, 1.25), XYZ(0, 0, 1), 1);
    bool isValid = false;
    // The error code tells whether the validation could run, and isValid what it found. Both are
    // needed.
    EXPECT_EQ(quilt->validateQuilt(isValid, 4, 0.001, nullptr), ERR_SUCCESS);
    EXPECT_TRUE(isValid);
    for (double const side : {0, 1}) expectSmooth(*quilt, at(side - 1e-8, 0.3), at(side + 1e-8, 0.3));
  }
}

// The quadrilateral with these corners: (0, 0), (1, 0), (0, 1), (1, 1).
Owner<HermiteSurf> makeQuadrilateral(XYZ const (&corners)[4]) {
  Arr<XYZ> pnts;
  Arr<double> params;
  for (double const v : {0.0, 0.5, 1.0}) {
    params.append(v);
    for (double const u : {0.0, 0.5, 1.0})
      pnts.append((corners[0] * (1 - u) + corners[1] * u) * (1 - v) + (corners[2] * (1 - u) + corners[3] * u) * v);
  }
  Owner<HermiteSurf> surface = HermiteSurf::create(3, 3, pnts, false, false, params, params, {}, {}, {}, {});
  surface->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  return surface;
}

// The derivatives by which such a seed goes on have lengths that are extrapolated from inside, which costs a little accuracy.
constexpr double EXTRAPOLATED = 0.04;

// Its lines of constant v meet in (2.5, 0, 0), which is where u = 2.5.
XYZ const WEDGE[4] = {{0, -0.5, 0}, {1, -0.3, 0}, {0, 0.5, 0}, {1, 0.3, 0}};
// The height shrinks linearly with u: at u = 1 the factor is 0.6, which makes 0.3 of 0.5, as in
// the corners. Beyond 2.5 it would change sign, so it describes the quilt only up to the apex.
XYZ getWedgePnt(UV const& uv) { return {uv.u, (uv.v - 0.5) * (1 - uv.u / 2.5), 0}; }

TEST(QuiltsOfAllKindsTest, OutwardLinesThatMeetMakeAnApex) {
  XYZ const apex(2.5, 0, 0);
  struct {
    UV low, high;
    double beltV;
    std::initializer_list<double> dividersU, dividersV;
  } const cases[] = {
      {{0, 0}, {3, 1}, 0.5, {0, 0.5, 1, 2.5, 3}, {0, 0.5, 1}},
      {{0, 0}, {2.5, 1}, 0.5, {0, 0.5, 1, 2.5}, {0, 0.5, 1}},
      {{0, 0}, {2, 1}, 0.5, {0, 0.5, 1, 2}, {0, 0.5, 1}},
      {{0, 0}, {3, 1}, 1, {0, 0.5, 1, 2.5, 3}, {0, 1}},
      {{-1, -1}, {3, 2}, 0.5, {-1, 0, 0.5, 1, 2.5, 3}, {-1, 0, 0.5, 1, 2}},
  };
  Owner<HermiteSurf> const wedge = makeQuadrilateral(WEDGE);
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<SurfaceQuilt> const quilt = quiltSurface(*wedge, Envelope(test.low, test.high), 0.5, test.beltV);
    expectDividers(*quilt, 0, test.dividersU, EXTRAPOLATED);
    expectDividers(*quilt, 1, test.dividersV);
    for (UV const& uv : {UV(0.2, 0.3), UV(1.8, 0.3), UV(1.9, 0.9)})
      expectPnt(*quilt, uv, getWedgePnt(uv), NO_SINGULARITY, EXTRAPOLATED);
    if (test.high.u >= 2.5) expectPnt(*quilt, {test.high.u, 0.2}, apex, 0, EXTRAPOLATED);
    // The other cases end at v = 1 and have nothing at the places below.
    if (test.high.v == 1) continue;
    expectPnt(*quilt, {-0.7, 0.9}, getWedgePnt({-0.7, 0.9}), NO_SINGULARITY, EXTRAPOLATED);
    expectPnt(*quilt, {0.8, 1.6}, getWedgePnt({0.8, 1.6}), NO_SINGULARITY, EXTRAPOLATED);
    expectPnt(*quilt, {2.8, 1.6}, apex, 0, EXTRAPOLATED);
    // At the corners the outward vectors span parallelograms or, towards the apex, triangles.
    expectPnt(*quilt, {-0.5, 2}, XYZ(-0.5, 1.6, 0), NO_SINGULARITY, EXTRAPOLATED);
    // u = 1.75 is halfway from the side at 1 to the apex at 2.5, hence the average of the apex and
    // the point (1, 0.9, 0) reached at v = 2.
    expectPnt(*quilt, {1.75, 2}, (XYZ(1, 0.9, 0) + apex) * 0.5, NO_SINGULARITY, EXTRAPOLATED);
  }
}

// With the belt along the side v = 0 the other half converges alone, beyond the request: it heads for a point twice as far.
TEST(QuiltsOfAllKindsTest, HalvesMayConvergeBeyondTheRequest) {
  Owner<SurfaceQuilt> const quilt = quiltSurface(*makeQuadrilateral(WEDGE), Envelope(UV(0, 0), UV(2, 1)), 0.5, 0);
  expectDividers(*quilt, 0, {0, 0.5, 1, 2});
  // The belt's own line goes on straight. The request ends 1 beyond the seed, so the tip is 2
  // beyond it, at u = 3 on that line.
  XYZ const tip = getWedgePnt({3, 0});
  expectPnt(*quilt, {2, 0}, getWedgePnt({2, 0}), NO_SINGULARITY, EXTRAPOLATED);
  // u = 2 is halfway between the corner at u = 1 and the tip at u = 3.
  expectPnt(*quilt, {2, 1}, (WEDGE[3] + tip) * 0.5, NO_SINGULARITY, EXTRAPOLATED);
  // The tip lies outside the request, so the quilt has no pole.
  EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 0);
}

TEST(QuiltsOfAllKindsTest, TrianglesLieBetweenTwoApexes) {
  XYZ const corners[4] = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {3, 3, 0}};
  Owner<SurfaceQuilt> const quilt = quiltSurface(*makeQuadrilateral(corners), Envelope(UV(0, 0), UV(5, 5)));
  // The belt's line meets the others after 2 and 3 times its derivative (3.5, -0.5).
  for (int axis = 0; axis < 2; ++axis) expectDividers(*quilt, axis, {0, 0.5, 1, 3.5, 5});
  XYZ const apexes[2] = {{12.25, 0.25, 0}, {0.25, 12.25, 0}};  // beyond u and beyond v
  // Which apex is numbered first is left open; the two ids only have to be 0 and 1.
  int const idBeyondU = Evaluated(*quilt, {4, 0.5}).id, idBeyondV = 1 - idBeyondU;
  expectPnt(*quilt, {1, 1}, corners[3]);
  for (UV const& uv : {UV(4, 0.5), UV(3.5, 2), UV(4, 2)}) {
    expectPnt(*quilt, uv, apexes[0], idBeyondU);
    // The corners are symmetric in x and y, so exchanging u and v leads to the other apex.
    expectPnt(*quilt, {uv.v, uv.u}, apexes[1], idBeyondV);
  }
  // Beyond both apexes at once neither is the answer, and the evaluation says so by an error.
  EXPECT_EQ(Evaluated(*quilt, {4, 4}).err, ERR_NO_SINGLE_POINT);
  XYZ const inside = Evaluated(*quilt, {2, 2}).pnt;
  EXPECT_NEAR(inside.x, inside.y, 1e-6);
  EXPECT_GT(inside.x, 3);
  // The patch at the corner is a triangle between (3, 3) and the two apexes. Their midpoint is
  // (6.25, 6.25), so the diagonal has to stay between 3 and 6.25.
  EXPECT_LT(inside.x, 6.25);
}

TEST(QuiltsOfAllKindsTest, SidesThatArePoints) {
  XYZ const tip;
  // The whole side u = 0 is the tip, and the point at (u, v) is (u, (v - 0.5) u, 0).
  XYZ const corners[4] = {tip, {1, -0.5, 0}, tip, {1, 0.5, 0}};
  Owner<HermiteSurf> const triangle = makeQuadrilateral(corners);
  Envelope const request(UV(-1, -1), UV(2, 2));
  Owner<SurfaceQuilt> const quilt = quiltSurface(*triangle, request);
  expectDividers(*quilt, 0, {-1, 0, 0.5, 1, 2});
  expectDividers(*quilt, 1, {-1, 0, 0.5, 1, 2});
  EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 1);
  for (UV const& uv : {UV(0, 0.3), UV(-0.5, 0.3), UV(-0.5, 0.8), UV(-0.5, -0.5), UV(0, 1.5)})
    expectPnt(*quilt, uv, tip, 0);
  // Rows 1 and 2 are the two halves of the collapsed side, divided by the belt at 0.5.
  for (int i = 1; i <= 2; ++i)
    EXPECT_EQ(quilt->getPatchByIndices(0, i)->getPatchType(), QuiltPatch::PointSingularityWithBeltOnly);
  expectPnt(*quilt, {1.5, 0.9}, XYZ(1.5, 0.6, 0), NO_SINGULARITY, EXTRAPOLATED);
  expectPnt(*quilt, {1, 2}, XYZ(1, 1.5, 0), NO_SINGULARITY, EXTRAPOLATED);

  DbgReportCapture const reports;
  SurfaceQuilt refused(triangle.get());
  // The belt at u = 0 would run along the collapsed side, where it has no length.
  EXPECT_EQ(refused.quiltForEnvelope(request, 0, 0.5, true, nullptr, false, false), ERR_FAILURE);
  EXPECT_EQ(reports.count("A belt going through the singularity?"), 1);
}

TEST(QuiltsOfAllKindsTest, SmallRequestsNeedNoBelts) {
  Owner<SurfaceQuilt> const quilt = quiltSurface(*makeQuadrilateral(WEDGE), Envelope(UV(0.2, 0.2), UV(0.4, 1)));
  // The request lies within the seed, and touching its side v = 1 doesn't count as leaving it. The
  // single patch covers the whole seed, not just the requested part.
  expectDividers(*quilt, 0, {0, 1});
  expectDividers(*quilt, 1, {0, 1});
}

TEST(QuiltsOfAllKindsTest, RequestsWithoutBoundsAreRefused) {
  CylSurf seed(X, Y, Z, XYZ(), 1);
  seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  SurfaceQuilt quilt(&seed);
  // Finite numbers count as unbounded too if they are large enough. The same quilt is tried twice,
  // and each refusal has to leave it unset.
  for (double const reach : {1e30, 1e9}) {
    Envelope const request(UV(-reach, 0), UV(1, 1));
    EXPECT_EQ(quilt.quiltForEnvelope(request, 0.5, 0.5, true, nullptr, false, false), ERR_FAILURE);
    EXPECT_FALSE(quilt.isSet());
  }
}

}
