// The rules that are tried first for seeds between two curves.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "quilts/SampleQuilt.h"
#include "quilts/SurfaceQuilt.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

// A failed quilting is recorded, but the quilt is still returned, so the checks that follow run
// and may fail as well.
Owner<SurfaceQuilt> quiltSurface(Surface const& seed, Envelope const& request) {
  Owner<SurfaceQuilt> quilt(new SurfaceQuilt(&seed));
  EXPECT_EQ(quilt->quiltForEnvelope(request, 0.5, 0.5, /*olderAlgorithms=*/false, nullptr, false, false), ERR_SUCCESS);
  return quilt;
}

// In the seed u runs along both curves from end to end, and v goes from 0 on the first to 1 on the
// second.
RuledSurf rule(GCurve const& first, GCurve const& second) {
  RuledSurf seed(&first, &second);
  seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  return seed;
}

// Singular places must succeed too. They differ from ordinary ones by the id, which starts at 99
// so that a missing write is noticed.
void expectPnt(SurfaceQuilt const& quilt, UV const& uv, XYZ const& expected, int id = NO_SINGULARITY,
               double tol = 1e-6) {
  SCOPED_TRACE(testing::Message() << "(" << uv.u << ", " << uv.v << ")");
  XYZ pnt;
  int foundId = 99;
  EXPECT_EQ(quilt.evaluateUVq(uv, pnt, foundId, nullptr, false), ERR_SUCCESS);
  EXPECT_EQ(foundId, id);
  EXPECT_LT(vecDist(pnt, expected), tol) << pnt.x << " " << pnt.y << " " << pnt.z;
}

// Where the patch's own surface has the place, also when the patch is a single point.
void expectOwnPnt(SurfaceQuilt const& quilt, int column, int row, UV const& uv, XYZ const& expected) {
  QuiltPatch const& patch = *quilt.getPatchByIndices(column, row);
  ASSERT_TRUE(patch.getSurface());
  // A box without extent stands for a single place. Both of its corners translate alike, so either
  // one serves, even where a factor is negative.
  double const box[2][2] = {{uv.u, uv.v}, {uv.u, uv.v}};
  Envelope env;
  patch.translateIntoPatchUV(box, env);
  XYZ pnt;
  patch.getSurface()->evaluate(env[0], pnt);
  EXPECT_LT(vecDist(pnt, expected), 1e-6) << pnt.x << " " << pnt.y << " " << pnt.z;
}

TEST(Quilts2010Test, FlatSeedsGoOnAllAround) {
  RuledSurf seed = rule(GLine(XYZ(), XYZ(1, 0, 0)), GLine(XYZ(0, 1, 0), XYZ(1, 1, 0)));
  for (bool const orientFlag : {true, false}) {
    seed.setOrientFlag(orientFlag);
    Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(-0.5, -0.5), UV(1.5, 1.5)));
    for (int axis = 0; axis < 2; ++axis) {
      expectDividers(*quilt, axis, {-0.5, 0, 1, 1.5});
      // The first and the last column or row that belong to the seed. Both are 1 here, since one
      // patch lies in front of the seed and the seed is not split.
      EXPECT_EQ(quilt->getBaseRange(axis, 0), 1);
      EXPECT_EQ(quilt->getBaseRange(axis, 1), 1);
    }
    EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 0);
    for (double const u : {-0.4, 0.3, 1.2}) {
      for (double const v : {-0.3, 0.6, 1.4}) {
        expectPnt(*quilt, {u, v}, XYZ(u, v, 0));
        XYZ pnt, normal;
        int id;
        (void)quilt->evaluateUVq(UV(u, v), pnt, id, normal, false);
        // The normal has to turn with the flag on the continuation as well as on the seed.
        EXPECT_NEAR(normal.z, orientFlag ? 1 : -1, 1e-9) << u << " " << v;
      }
    }
  }
  // What passes some sides only is left to the other rule, which splits the seed at its belts.
  expectDividers(*quiltSurface(seed, Envelope(UV(0, 0), UV(1, 2))), 1, {0, 0.5, 1, 2});
  // A request inside the seed does not cut it down: 0.2 and 0.7 are no dividers.
  expectDividers(*quiltSurface(seed, Envelope(UV(0.2, 0), UV(0.7, 1))), 0, {0, 1});
}

// Bent curves stay similar to themselves.
TEST(Quilts2010Test, BentSidesKeepTheirShape) {
  double const half[2] = {0, PI};
  GArc const arc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 0, 1), half);
  Owner<GCurve> const wider = arc.copy();
  Trf trf;
  trf.scaleLeft(2);
  trf.t[1] = 1;
  ASSERT_EQ(wider->transform(trf), ERR_SUCCESS);
  // Rulings end in the cone y = r - 1, whose radius at v is 1 + v.
  Owner<SurfaceQuilt> const quilt = quiltSurface(rule(arc, *wider), Envelope(UV(-0.1, -0.5), UV(1.1, 3)));
  // At v = 3 the half circle must have the radius 4, twice that of the seed's wider arc. At v =
  // -0.5 the radius is 0.5, and the tip at v = -1 stays outside the request.
  for (double const v : {-0.5, 0.5, 1.5, 3.0})
    for (double const u : {0.0, 0.3, 0.5, 1.0})
      expectPnt(*quilt, {u, v}, XYZ((1 + v) * std::cos(PI * u), v, (1 + v) * std::sin(PI * u)));
}

TEST(Quilts2010Test, SidesThatConvergeEndInAnApex) {
  // Lines of constant v meet at u = 2.5.
  GLine const low(XYZ(0, -0.5, 0), XYZ(1, -0.3, 0)), high(XYZ(0, 0.5, 0), XYZ(1, 0.3, 0));
  // The strip is 1 wide at x = 0 and 0.6 at x = 1, so it closes at 1 / 0.4 = 2.5.
  GLine const near(XYZ(0, -0.5, 0), XYZ(0, 0.5, 0)), far(XYZ(1, -0.3, 0), XYZ(1, 0.3, 0));
  GLine const farFlipped(XYZ(1, -0.3, 0), XYZ(1, 0.3, 0));
  struct {
    RuledSurf seed;
    // The axis that leads to the apex, and whether the apex lies beyond its low end (0) or its
    // high end (1).
    int apexAxis, apexEnd;
  } const cases[] = {{rule(low, high), 0, 1}, {rule(near, far), 1, 1}, {rule(farFlipped, near), 1, 0}};
  XYZ const apex(2.5, 0, 0);
  for (auto const& test : cases) {
    // Places as if the apex lay beyond the high end of u.
    auto const at = [&test](double along, double across) {
      // Mirrors the seed's range 0..1 onto itself, so the apex at 2.5 turns into one at -1.5.
      if (test.apexEnd == 0) along = 1 - along;
      return test.apexAxis == 0 ? UV(along, across) : UV(across, along);
    };
    for (double const reach : {3.0, 2.0}) {
      SCOPED_TRACE(testing::Message() << &test - cases << ", " << reach);
      // Mirroring swaps which end is low, so the corners trade places to keep the envelope
      // ascending.
      UV const corners[2] = {at(test.apexEnd == 1 ? -1 : reach, -1), at(test.apexEnd == 1 ? reach : -1, 2)};
      Owner<SurfaceQuilt> const quilt = quiltSurface(test.seed, Envelope(corners[0], corners[1]));
      // Where the apex lies little beyond the request, the quilt reaches it all the same.
      std::vector<double> dividers = {-1, 0, 1, 2.5};
      if (reach > 2.5) dividers.push_back(reach);
      if (test.apexEnd == 0) {
        // 1 - d reverses the order, so the list is turned round first: -1, 0, 1, 2.5 becomes -1.5,
        // 0, 1, 2.
        std::reverse(dividers.begin(), dividers.end());
        for (double& divider : dividers) divider = 1 - divider;
      }
      expectDividers(*quilt, test.apexAxis, dividers);
      expectDividers(*quilt, 1 - test.apexAxis, {-1, 0, 1, 2});
      EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 1);
      expectPnt(*quilt, at(1.75, 0.5), XYZ(1.75, 0, 0));
      // The lower line has risen to -0.5 + 0.2 * 1.75 = -0.15.
      expectPnt(*quilt, at(1.75, 0), XYZ(1.75, -0.15, 0));
      expectPnt(*quilt, at(-1, 1), XYZ(-1, 0.7, 0));
      // Past the apex nothing opens up again: all across, the place is the apex, under the id 0.
      // For the reach 2 this looks at the quilt's very end, 2.5.
      for (double const across : {-0.5, 0.3, 1.7}) expectPnt(*quilt, at(std::max(reach, 2.5), across), apex, 0);
      // Beside the strip there is a triangle, which narrows all the way to the apex.
      expectPnt(*quilt, at(1.75, 2), XYZ(1.75, 0.45, 0));
      // Just short of the apex the place is still an ordinary one, but its point must already be
      // next to the apex, so there is no jump.
      expectPnt(*quilt, at(2.5 - 1e-8, -0.5), apex, NO_SINGULARITY, 1e-6);
    }
  }
}

// The outward lines pass each other at u = 2.5, too far apart for an apex.
TEST(Quilts2010Test, SidesThatCrossAreSplitThere) {
  // The second line covers two units of x per unit of u. At u = 2.5 both lines are at y = 0, but
  // one is at x = 2.5 and the other at -1 + 2 * 2.5 = 4.
  RuledSurf const seed = rule(GLine(XYZ(0, -0.5, 0), XYZ(1, -0.3, 0)), GLine(XYZ(-1, 0.5, 0), XYZ(1, 0.3, 0)));
  Owner<SurfaceQuilt> const quilt = quiltSurface(seed, Envelope(UV(-1, -0.1), UV(3, 1.1)));
  expectDividers(*quilt, 0, {-1, 0, 1, 2.5, 3});
  EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 0);
  expectPnt(*quilt, {2.5, 0}, XYZ(2.5, 0, 0));
  expectPnt(*quilt, {2.5, 1}, XYZ(4, 0, 0));
  // Beyond the divider the sides have changed places: the first line is now above, at -0.5 + 0.2 *
  // 3 = 0.1.
  expectPnt(*quilt, {3, 0}, XYZ(3, 0.1, 0));
}

// A piece of a sphere above a square converges on all sides.
TEST(Quilts2010Test, TrianglesLieBetweenTwoApexes) {
  constexpr int COUNT = 9;
  Arr<XYZ> pnts;
  Arr<double> params;
  for (int v = 0; v < COUNT; ++v) {
    // The steps are the same both ways, so one list of parameters serves u and v. The points are
    // stored row by row, with u running fastest.
    params.append(v / (COUNT - 1.0));
    for (int u = 0; u < COUNT; ++u) {
      XYZ pnt(2 * u / (COUNT - 1.0) - 1, 2 * v / (COUNT - 1.0) - 1, 1);
      (void)pnt.unit();
      pnts.append(pnt);
    }
  }
  Owner<HermiteSurf> dome = HermiteSurf::create(COUNT, COUNT, pnts, false, false, params, params, {}, {}, {}, {});
  dome->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  Owner<SurfaceQuilt> const quilt = quiltSurface(*dome, Envelope(UV(-4, -4), UV(5, 5)));
  // One apex for each side of the square.
  EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 4);
  // The ends of the request, the two apexes, and the seed's 0 and 1. The check has to stop the
  // test here, because the divider at index 4, the upper apex, is read below.
  ASSERT_EQ(quilt->getDividers(0).size(), 6);
  XYZ apexes[2], pnt;
  int ids[2], id;
  for (int axis = 0; axis < 2; ++axis) {
    UV const uv = axis == 0 ? UV(4.5, 0.5) : UV(0.5, 4.5);
    EXPECT_EQ(quilt->evaluateUVq(uv, apexes[axis], ids[axis], nullptr, false), ERR_SUCCESS);
  }
  double const edge = quilt->getDividers(0)[4], middle = (1 + edge) / 2;
  // In the rows beside the seed the apex still holds, as long as v stays below its own apex
  // divider.
  expectPnt(*quilt, {4.5, middle}, apexes[0], ids[0]);
  expectPnt(*quilt, {middle, 4.5}, apexes[1], ids[1]);
  // Here both apexes would claim the place, and the border itself already counts as undecided.
  for (UV const& uv : {UV(4.5, 4.5), UV(edge, edge), UV(4.5, edge)})
    EXPECT_EQ(quilt->evaluateUVq(uv, pnt, id, nullptr, false), ERR_NO_SINGLE_POINT);
  // The triangle's borders are those of the strips.
  XYZ const corner = XYZ(1, 1, 1) * std::sqrt(1.0 / 3);
  // The 1e-9 steps off the seed's strip into the triangle. Halfway to the divider, the border must
  // be halfway between the seed's corner and the apex, or the two patches would gape.
  expectPnt(*quilt, {middle, 1 + 1e-9}, (corner + apexes[0]) * 0.5);
  expectPnt(*quilt, {1 + 1e-9, middle}, (corner + apexes[1]) * 0.5);
}

// Between (0, 0) and (1, -1) or (1, 1). The curves leave there for a point `reach` further on, each at speed 1 along x.
RuledSurf makeLeaf(int meetingEnd, double reach) {
  Owner<GCurve> profiles[2];
  Arr<double> params;
  for (double const t : {0, 1}) params.append(t);
  for (int k = 0; k < 2; ++k) {
    double const y = k == 0 ? -1 : 1;
    Arr<XYZ> pnts;
    // Both curves have the origin at the meeting end, and (1, -1) or (1, 1) at the other.
    for (int end = 0; end < 2; ++end) pnts.append(end == meetingEnd ? XYZ() : XYZ(1, y, 0));
    // From y = 1 a slope of -1 / reach comes down to 0 after reach units, so the tangents of both
    // curves meet at x = 1 + reach. A negative reach makes them spread.
    XYZ const startDir(1, 2 * y, 0), endDir(1, -y / reach, 0);
    // With the meeting point last, the same curves are run through backwards, so the tangents swap
    // places and change sign.
    profiles[k].reset(meetingEnd == 0 ? new GHermiteSpline(pnts, startDir, endDir, /*periodic=*/false, &params)
                                      : new GHermiteSpline(pnts, -endDir, -startDir, /*periodic=*/false, &params));
  }
  return rule(*profiles[0], *profiles[1]);
}

// Beyond the meeting point the leaf is repeated, reflected through that point, so the dividers are
// symmetric about it. A tip at 1.4 inside the request gets its own divider. One at 1.8, a little
// beyond the request's 1.5, draws the quilt out to it, while one at 2.2 is left out and adds no
// point.
TEST(Quilts2010Test, CurvesThatMeetAtOneEnd) {
  struct {
    double reach;  // of the curves' tangents beyond their free end; negative: they spread
    std::vector<double> dividers;
    int numPnts;
  } const cases[] = {
      {-1, {-1.5, -1, 0, 1, 1.5}, 1},
      {0.4, {-1.5, -1.4, -1, 0, 1, 1.4, 1.5}, 2},
      {0.8, {-1.8, -1, 0, 1, 1.8}, 2},
      {1.2, {-1.5, -1, 0, 1, 1.5}, 1},
  };
  for (auto const& test : cases) {
    for (int const meetingEnd : {0, 1}) {
      SCOPED_TRACE(testing::Message() << test.reach << ", " << meetingEnd);
      auto const at = [meetingEnd](double u, double v) { return UV(meetingEnd == 0 ? u : 1 - u, v); };
      Owner<SurfaceQuilt> const quilt =
          quiltSurface(makeLeaf(meetingEnd, test.reach), Envelope(UV(-0.5, -0.5), UV(1.5, 2)));
      std::vector<double> dividers = test.dividers;
      // Mirroring u to 1 - u turns a list symmetric about 0 into the same list moved by 1, so
      // adding is enough.
      for (double& divider : dividers) divider += meetingEnd;  // symmetric about that end
      expectDividers(*quilt, 0, dividers);
      expectDividers(*quilt, 1, {-0.5, 0, 1, 2});
      // The middle divider is the meeting point. The seed's column starts there for the end 0 and
      // stops there for the end 1, one column earlier: with five dividers 2 or 1.
      int const base = static_cast<int>(dividers.size()) / 2 - meetingEnd;
      EXPECT_EQ(quilt->getBaseRange(0, 0), base);
      EXPECT_EQ(quilt->getBaseRange(0, 1), base);
      EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), test.numPnts);

      // The whole reflected side evaluates to the meeting point, although its patches carry a
      // surface, which is looked at below.
      for (double const v : {-0.4, 0.5, 2.0}) expectPnt(*quilt, at(-0.3, v), XYZ(), 0);
      expectPnt(*quilt, at(1, 2), XYZ(1, 3, 0));
      expectPnt(*quilt, at(1, -0.5), XYZ(1, -2, 0));
      // The tangent goes on from -1 with the slope 1 / reach: for 0.4 that gives -1 + 0.75 =
      // -0.25.
      expectPnt(*quilt, at(1.3, 0), XYZ(1.3, -1 + 0.3 / test.reach, 0));
      bool const hasTip = test.numPnts == 2;
      expectPnt(*quilt, at(1.3, 2), XYZ(1.3, 3 * (1 - 0.3 / test.reach), 0));
      // Looks at the tip itself and at the quilt's far part: 1.47 lies past the tip at 1.4, while
      // for the reach 0.8 the quilt ends at its tip 1.8.
      if (hasTip)
        for (double const v : {-0.4, 0.5, 2.0})
          for (double const u : {1 + test.reach, test.reach < 0.5 ? 1.47 : 1.8})
            expectPnt(*quilt, at(u, v), XYZ(1 + test.reach, 0, 0), 1);
      // The step in columns from the meeting point towards the seed's free end. Subtracting it
      // leads to the reflected patches.
      int const outwards = meetingEnd == 0 ? 1 : -1;
      expectOwnPnt(*quilt, base - outwards, 1, at(-1, 0), XYZ(-1, 1, 0));
      // The same place from the neighbouring column, since both surfaces have to agree on their
      // common border.
      expectOwnPnt(*quilt, base - 2 * outwards, 1, at(-1, 0), XYZ(-1, 1, 0));
      // The point reflection of the one at 1.3, so both coordinates change sign.
      expectOwnPnt(*quilt, base - 2 * outwards, 1, at(-1.3, 0), XYZ(-1.3, 1 - 0.3 / test.reach, 0));
    }
  }
  // Without room beyond the ends the other rule serves.
  Owner<SurfaceQuilt> const quilt = quiltSurface(makeLeaf(0, -1), Envelope(UV(0, -0.5), UV(1, 2)));
  expectDividers(*quilt, 1, {-0.5, 0, 0.5, 1, 2});
}

// Two half circles that meet at both ends, so the seed closes at u = 0 and at u = 1. It is
// repeated as a chain of lenses along x, each one unit of u long and two units of x wide.
TEST(Quilts2010Test, Lenses) {
  double const half[2] = {0, PI};
  XYZ const start(-1, 0, 0);
  RuledSurf const lens = rule(GArc(XYZ(), 1, start, XYZ(0, -1, 0), half), GArc(XYZ(), 1, start, XYZ(0, 1, 0), half));
  struct {
    Envelope request;
    // Along u the request is widened to whole lenses, and one more is added at either end: -0.2 to
    // 1.3 needs -1 to 2 and gets -2 to 3. The seed itself is halved at 0.5.
    std::vector<double> dividersU, dividersV;
  } const cases[] = {
      {Envelope(UV(0, 0), UV(1, 1)), {-1, 0, 0.5, 1, 2}, {-2, 0, 1, 3}},
      {Envelope(UV(-0.2, -0.3), UV(1.3, 1.05)), {-2, -1, 0, 0.5, 1, 2, 3}, {-3, 0, 1, 3}},
      {Envelope(UV(-1.2, 0), UV(1, 1)), {-3, -2, -1, 0, 0.5, 1, 2}, {-2, 0, 1, 3}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<SurfaceQuilt> const quilt = quiltSurface(lens, test.request);
    expectDividers(*quilt, 0, test.dividersU);
    expectDividers(*quilt, 1, test.dividersV);
    // Counts the dividers below 0. This is the index of the seed's first column and also the
    // number of lenses in front of it.
    int base = 0;
    while (quilt->getDividers(0)[base] < 0) ++base;
    EXPECT_EQ(quilt->getBaseRange(0, 0), base);
    // Halved at 0.5, the seed takes up two columns.
    EXPECT_EQ(quilt->getBaseRange(0, 1), base + 1);
    EXPECT_EQ(quilt->getBaseRange(1, 0), 1);
    EXPECT_EQ(quilt->getBaseRange(1, 1), 1);
    EXPECT_EQ(quilt->getNumberOfUvEvaluPnts(), 2);
    expectPnt(*quilt, {0.5, 0.5}, XYZ());
    // Across the middle y is -1 + 2v, which gives -5 here and 5 at v = 3.
    expectPnt(*quilt, {0.5, -2}, XYZ(0, -5, 0));
    expectPnt(*quilt, {0.5, 3}, XYZ(0, 5, 0));
    // The repeated lenses evaluate to the end they adjoin, id 0 in front of the seed and id 1
    // behind it. Their surfaces show the chain itself.
    expectPnt(*quilt, {-0.5, 0.5}, start, 0);
    expectPnt(*quilt, {1.5, 2}, -start, 1);
    // A chain of lenses, with the seed's place next to each end.
    for (int column = 0; column < base; ++column) {
      // The middle of a lens: with two in front, column 0 has u = -1.5 and its centre at x = -4.
      expectOwnPnt(*quilt, column, 1, {column - base + 0.5, 0.5}, start * (2 * (base - column)));
      // The end nearer to the seed, one unit of x closer: -3 in that example, and -1, the seed's
      // own start, for the last lens.
      expectOwnPnt(*quilt, column, 1, {column - base + 1.0, 0}, start * (2 * (base - column) - 1));
    }
  }

  // More lenses than any grid could hold.
  SurfaceQuilt endless(&lens);
  DbgReportCapture const reports;
  (void)endless.quiltForEnvelope(Envelope(UV(-1e30, 0), UV(1, 1)), 0.5, 0.5, false, nullptr, false, false);
  // A lens per unit of u would ask for some 1e30 dividers, so the chain has to be cut short. The
  // returned error is not looked at.
  EXPECT_LT(endless.getDividers(0).size(), 10);
}

// The two lines meet at u = 0, and the seed's envelope reaches 1.5 along one axis, past the end of
// the lines or past the second line. One report must name the axis concerned.
TEST(Quilts2010Test, CurvesThatMeetStayWithinTheirNaturalRange) {
  GLine const line(XYZ(), XYZ(1, 0, 0)), other(XYZ(), XYZ(1, 1, 0));
  for (int axis = 0; axis < 2; ++axis) {
    // Built without the helper above, which would set the envelope to 0..1.
    RuledSurf seed(&line, &other);
    UV high(1, 1);
    high[axis] = 1.5;
    seed.setEnvelope(Envelope(UV(0, 0), high));
    SurfaceQuilt quilt(&seed);
    DbgReportCapture const reports;
    (void)quilt.quiltForEnvelope(Envelope(UV(-1, -1), UV(2, 2)), 0.5, 0.5, false, nullptr, false, false);
    EXPECT_EQ(reports.count(axis == 0 ? "single merged rule end' surface protruding along U-axis"
                                      : "single merged rule end' surface protruding along V-axis"),
              1);
  }
}

}
