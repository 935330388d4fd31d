// Blends through several profiles along a given path.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendDebugModes.h"
#include "solids/blends/MSSBConnectionHelper.h"
#include "solids/blends/MultiSectionSweptBlend.h"
#include "solids/blends/VtxConnections.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/transports/FrenetTransport.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Pairs = crs::Set<VertexPair>;

// A quarter turn about the y axis, from the origin up and over to x = 4.
constexpr double RADIUS = 4;
// The parameter is the angle in radians. At 0 the point is (4, 0, 0) + 4 * (-1, 0, 0), the origin,
// and at HALF_PI it is (4, 0, 4).
GArc makePath() {
  double const quarter[2] = {0, HALF_PI};
  return GArc(XYZ(RADIUS, 0, 0), RADIUS, XYZ(-1, 0, 0), XYZ(0, 0, 1), quarter, 5);
}

// A rectangle across the path at that angle. It reaches from -inwards to outwards, counted away from the centre.
Owner<CurveLoop> makeProfile(double angle, double inwards, double outwards, int firstId) {
  // At angle 0 this direction is (-1, 0, 0), the same as the arc's first axis, so an angle here is
  // also a parameter of the path. The rectangle is 1 wide along y.
  XYZ const centre(RADIUS, 0, 0), away(-std::cos(angle), 0, std::sin(angle)), side(0, 0.5, 0);
  XYZ const inner = centre + away * (RADIUS - inwards), outer = centre + away * (RADIUS + outwards);
  return makePolygonLoop({outer - side, inner - side, inner + side, outer + side}, firstId);
}

// Holds what one blend needs and keeps it alive through the call. A test fills profiles and may
// replace the path before it calls make.
struct Blend {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Owner<GCurve> path = makePath().copy();
  OwnerArr<CurveLoop> profiles;  // at even steps along it

  Blend() { geom.setCurGeomGenerator(&generator); }

  // Spreads the profiles evenly over the path's range, so a test has to place them at the same
  // steps. It needs at least two, because the step divides by their number less one.
  Err make(Arr<Pairs const*>* pairs = nullptr, CreateSweptSolidOptions const* options = nullptr) {
    double range[2];
    path->getEndParams(range);
    Arr<CurveLoop const*> loops;
    Arr<double> params;
    for (int i = 0; i < profiles.size(); ++i) {
      loops.append(profiles[i]);
      // Three profiles on the quarter turn get 0, PI / 4 and HALF_PI, matching the angles i *
      // HALF_PI / 2 in the tests.
      params.append(range[0] + (range[1] - range[0]) * i / (profiles.size() - 1));
    }
    return createMultiSectionSweptBlend(path.get(), FrenetTransport(TessEpsCntrl()), loops, params, &geom,
                                        BlendHistInfo(), pairs, /*createEndFaces=*/true,
                                        /*recomputeParamsForLinearPath=*/false,
                                        /*capFaceHistKey=*/-1, options);
  }
};

TEST(MultiSectionSweptBlendTest, RoundABend) {
  Blend blend;
  for (int i = 0; i < 3; ++i) blend.profiles.append(makeProfile(i * HALF_PI / 2, 0.5, 0.5, 11 + 10 * i));
  // The middle profile runs against the others. Each side face must still go through all three,
  // which leaves 4 sides and 2 ends.
  blend.profiles[1]->flip();
  ASSERT_EQ(blend.make(), ERR_SUCCESS);
  EXPECT_EQ(blend.geom.getNumActiveFaces(), 6);
  EXPECT_EQ(blend.geom.allEdgeCount(), 12);
  // The section of 1 by 1 has its centre on the path, so the volume is its area times the length
  // of the arc.
  expectSolid(blend.geom, RADIUS * HALF_PI, 1e-3);

  // Stored models find their faces and edges by these.
  for (FaceHist const& hist : {FaceHist(BlendSideFace, 0, 12), FaceHist(ExtrusionEnd0, -1, -1)})
    EXPECT_NE(blend.generator.getFaceId(hist), -1);
  // The profiles' tags start at 11, 21 and 31, so 12 and 32 belong to the second curves of the
  // first and the last profile.
  for (EdgeHist const& hist : {EdgeHist(MSSBCurveEdge, 12, 0, -1), EdgeHist(MSSBCurveEdge, 32, 2, -1)})
    EXPECT_NE(blend.generator.getEdgeId(hist), -1);
}

// Seen from some places, a corner seems to cross the side into which it runs.
TEST(MultiSectionSweptBlendTest, DuctWithRoundedCorners) {
  XYZ const centre(30, 0, 0), axis(0, 0, 1);
  double const range[2] = {0, 1}, radius = 0.4;
  Blend blend;
  // One radian on a radius of 3 about (30, 0, 0), so the path is 3 long.
  blend.path.reset(new GArc(centre, 3, XYZ(1, 0, 0), XYZ(0, 1, 0), range, 5));
  for (int k : {0, 1}) {
    CurveLoop profile(/*open=*/false);
    // These are the centres of the rounded corners. With the radius of 0.4 around them the section
    // is 0.6 + 0.8 = 1.4 wide each way, and the rounding takes (4 - PI) * 0.4 * 0.4 off the
    // square.
    UV const corners[] = {{33.3, 0.3}, {32.7, 0.3}, {32.7, -0.3}, {33.3, -0.3}};
    for (int i = 0; i < 4; ++i) {
      GArc const corner = makeProfileArc(corners[i], radius, i * HALF_PI, (i + 1) * HALF_PI, 11 + 10 * k + 2 * i);
      // Made only to find where the straight side has to end, so its tag does not reach the
      // profile. For the last corner it is the first one again, a full turn further on, which
      // gives the same point.
      GArc const next = makeProfileArc(corners[(i + 1) % 4], radius, (i + 1) * HALF_PI, (i + 2) * HALF_PI, 1);
      XYZ ends[2];
      corner.getEnd(1, ends[0]);
      next.getEnd(0, ends[1]);
      profile.appendCopy(&corner);
      // Arcs and lines take turns in the tags: 11 to 18 in the first profile and 21 to 28 in the
      // second.
      profile.append(new GLine(ends, 12 + 10 * k + 2 * i));
    }
    Trf turn;
    // Turning by k radians about the path's own centre puts the profile at parameter k, where make
    // expects it.
    ASSERT_EQ(turn.setToRotationAtPoint(k, axis, centre), ERR_SUCCESS);
    blend.profiles.append(profile.transformLoop(turn));
  }
  ASSERT_EQ(blend.make(), ERR_SUCCESS);
  expectSolid(blend.geom, 3 * (1.4 * 1.4 - (4 - PI) * radius * radius), 1e-3);
}

// The middle profile is wider. The nodes of the surfaces lie where the path is tessellated.
TEST(MultiSectionSweptBlendTest, SurfacesOfFixedSize) {
  double volumes[2];
  for (bool isFixed : {false, true}) {
    Blend blend;
    // The middle profile reaches 1 outwards and not 0.5. The sides therefore have to bulge, and
    // the two ways to compute them could differ.
    for (int i = 0; i < 3; ++i) blend.profiles.append(makeProfile(i * HALF_PI / 2, 0.5, i == 1 ? 1 : 0.5, 11 + 10 * i));
    DebugModes::FormElem_MSSB_ComputeFixedSizeHermites.set(isFixed);
    Err const err = blend.make();
    // The mode is global. It is put back before the assertion, which would otherwise leave the
    // test with the mode still on for those that follow.
    DebugModes::FormElem_MSSB_ComputeFixedSizeHermites.set(false);
    ASSERT_EQ(err, ERR_SUCCESS);
    volumes[isFixed] = measureVolume(blend.geom);
    EXPECT_TRUE(blend.geom.validate(GVT_SOLID));
  }
  // Compares the two ways with each other, as there is no simple formula for this volume.
  EXPECT_NEAR(volumes[0], volumes[1], 1e-4);
}

TEST(MultiSectionSweptBlendTest, ProfilesMustStayWithinTheRadius) {
  struct {
    double inwards;
    // At 4.1 the inner side lies 0.1 beyond the centre of the arc, where the sweep would run
    // backwards through itself. At 3.9 it stops 0.1 short of it.
    Err err;
  } const cases[] = {{RADIUS + 0.1, ERR_SINGULAR}, {RADIUS - 0.1, ERR_SUCCESS}};
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    Blend blend;
    for (int i = 0; i < 2; ++i) blend.profiles.append(makeProfile(i * HALF_PI, test.inwards, 0.5, 11 + 10 * i));
    EXPECT_EQ(blend.make(), test.err) << test.inwards;
    // The accepted profile must not cause the report either.
    EXPECT_EQ(reports.count("does not lie within the arc's radius"), test.err ? 1 : 0);
  }
}

TEST(MultiSectionSweptBlendTest, GivenPairs) {
  // Each profile has vertices 0 to 3, so the 4 names none.
  Pairs const straight = {{0, 0}, {1, 1}, {2, 2}, {3, 3}}, tooHigh = {{0, 0}, {1, 1}, {2, 2}, {4, 3}};
  struct {
    char const* name;
    // One set for each span between neighbouring profiles, so three profiles need two.
    std::vector<Pairs const*> pairs;
    Err err;
  } const cases[] = {{"one to one", {&straight, &straight}, ERR_SUCCESS},
                     {"no such vertex", {&straight, &tooHigh}, ERR_REFUSED},
                     {"one span too few", {&straight}, ERR_BAD_ARGUMENTS}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Blend blend;
    for (int i = 0; i < 3; ++i) blend.profiles.append(makeProfile(i * HALF_PI / 2, 0.5, 0.5, 11 + 10 * i));
    Arr<Pairs const*> pairs;
    for (Pairs const* set : test.pairs) pairs.append(set);
    EXPECT_EQ(blend.make(&pairs), test.err);
    if (!test.err) expectSolid(blend.geom, RADIUS * HALF_PI, 1e-3);
  }
}

// The caller's loops keep their numbers, however the blend turns them.
TEST(MultiSectionSweptBlendTest, DefaultPairsAreInTheNumbersOfTheCaller) {
  GLine const path(XYZ(0, 0, 0), XYZ(0, 0, 3));
  // The bottom loop runs clockwise from above and the top one counterclockwise, so one of them has
  // to be turned before they can be joined.
  auto const bottom = makePolygonLoop({{0, 0, 0}, {0, 2, 0}, {2, 2, 0}, {2, 0, 0}}),
             top = makePolygonLoop({{0, 0, 3}, {2, 0, 3}, {2, 2, 3}, {0, 2, 3}}, 21);
  Arr<CurveLoop const*> loops;
  for (CurveLoop const* loop : {bottom.get(), top.get()}) loops.append(loop);
  Arr<double> params;
  for (double param : {0, 3}) params.append(param);
  OwnerArr<VtxConnections> connections;
  ASSERT_EQ(createDefaultVertexMapping(&path, FrenetTransport(TessEpsCntrl()), loops, params, &connections),
            ERR_SUCCESS);
  ASSERT_EQ(connections.size(), 1);
  // Vertex 1 at the bottom and 3 at the top both lie at (0, 2), and 3 and 1 both at (2, 0). The
  // pairs would read straight across if they were in the numbers of a turned loop.
  EXPECT_EQ(connections[0]->getVertexPairSet(), (Pairs{{0, 0}, {1, 3}, {2, 2}, {3, 1}}));
}

TEST(MultiSectionSweptBlendTest, ParametersFollowTheDistancesOfTheSections) {
  struct {
    double heights[3];
    Err err;
    // The share of the whole distance at the middle section: 1 / 4 for heights 0, 1 and 4. Where
    // two sections lie at the same height there is no distance between them, and the call fails.
    double middle;
  } const cases[] = {{{0, 1, 4}, ERR_SUCCESS, 0.25}, {{0, 0, 4}, ERR_FAILURE, 0}};
  for (auto const& test : cases) {
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> loops;
    // Declared after loops, so the sections go first and do not outlast the loops they were given.
    OwnerArr<BlendSection> sections;
    for (double z : test.heights) {
      loops.append(makePolygonLoop({{0, 0, z}, {1, 0, z}, {0, 1, z}}));
      sections.append(new BlendSection(loops[loops.size() - 1], /*trf=*/nullptr));
    }
    // One set for each of the two spans, joining equal corners of the triangles.
    Arr<Pairs> pairs(2);
    for (Pairs& set : pairs) set = {{0, 0}, {1, 1}, {2, 2}};
    MSSBConnectionHelper const helper(&sections, &pairs, &generator);
    ASSERT_TRUE(helper.isValid());
    EXPECT_EQ(helper.getNumFaces(), 3);
    // Section by section: a creased cap names its faces after its lowest corner.
    MSSBFaceDetails const& face = *helper.getFaceDetails()[0];
    // The numbering runs on from one section to the next, and a triangle has three vertices, so
    // the partner of a vertex is 3 further on.
    EXPECT_EQ(face.m_startVertexIdOnNext, face.m_startVertexId + 3);
    Arr<double> params;
    ASSERT_EQ(helper.computeSectionParameters(&params), test.err);
    if (!test.err) EXPECT_NEAR(params[1], test.middle, 1e-9);
  }
}

}
