/*
 * Sweeps closed profiles along a helix into solids and compares them with volumes and face and
 * edge counts worked out by hand. Each test puts its profile into a HelixSolid, which joins a
 * geometry to a history generator, and then has the solid made either from two angles and a height
 * or from a helix curve. What is checked afterwards, such as gaps between neighbouring faces or
 * faces found by their history, is read back from that same object, so each solid needs a new one.
 * Profiles that cannot be swept must return a given error and number of reports.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/helix/CreateHelixSolid.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

// The geometry holds a pointer to the generator, so the generator is declared first and is
// destroyed last. A copy of this struct would still point to the generator of the original.
struct HelixSolid {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  OwnerArr<CurveLoop> loops;

  explicit HelixSolid(Owner<CurveLoop> profile) {
    geom.setCurGeomGenerator(&generator);
    loops.append(std::move(profile));
  }

  Err make(double start, double end, double height, bool isExact = true) {
    return createHelixSolid(O, X, Z, loops, start, end, height, &geom, /*faceKey=*/7, /*edgeKey=*/8, ElementId(),
                            ElementId(), isExact);
  }
};

// An area of 0.5 at a mean radius of 1.5, so each radian sweeps a volume of 0.75, whatever the
// height of the helix: the rise only shifts the material along the axis.
std::vector<UV> const BESIDE = {{1, 0}, {2, 0}, {2, 0.5}, {1, 0.5}};

// The same with a half circle that bulges outwards.
Owner<CurveLoop> makeRoundedProfile() {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  loop->append(new GLine(X, 2 * X, 11));
  // Runs from (2, 0) through (2.25, 0.25) to (2, 0.5), so that it meets the lines before and after
  // it.
  GArc const arc = makeProfileArc({2, 0.25}, 0.25, -HALF_PI, HALF_PI, 12);
  loop->appendCopy(&arc);
  loop->append(new GLine(XYZ(2, 0, 0.5), XYZ(1, 0, 0.5), 13));
  loop->append(new GLine(XYZ(1, 0, 0.5), X, 14));
  return loop;
}

// Between the faces on both sides of an edge, at its points.
double measureWidestGap(Geometry const& geom) {
  double gap = 0;
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    // The index goes up to size() + 1, so two more points are compared than m_pnts holds.
    for (int i = 0; i < edge->m_pnts.size() + 2; ++i) {
      XYZ sides[2];
      for (int side : {0, 1}) EXPECT_EQ(edge->getEdgePntXyz(i, side, sides[side]), ERR_SUCCESS);
      gap = std::max(gap, vecDist(sides[0], sides[1]));
    }
  }
  return gap;
}

TEST(HelixSolidTest, Solids) {
  // The rectangle gives 0.75. The half disc of radius 0.25 adds its area, PI / 32, times the
  // radius of its centroid, which lies 4r / (3 PI) beyond 2.
  double const roundedMoment = 0.75 + PI / 32 * (2 + 4 * 0.25 / (3 * PI));
  Owner<CurveLoop> leaning = makeRoundedProfile();
  // Shifts the whole profile slightly out of the plane through the axis; the solid must come out
  // as if it had not moved.
  leaning->move(XYZ(0, 2e-6, 0));
  struct {
    char const* name;
    Owner<CurveLoop> profile;
    double start, end, height;
    bool isExact;
    // With n curves off the axis and s segments along the helix there are n * s side faces and 2
    // caps, and n * s swept edges plus n * (s + 1) copies of the profile. Two turns of a rectangle
    // take 4 segments: 16 + 2 = 18 faces and 16 + 20 = 36 edges. A curve on the axis makes no side
    // faces: 3 * 3 + 2 = 11.
    int numFaces, numEdges;
    double volume;
  } const cases[] = {
      {"two turns", makeProfile(BESIDE), 0, 2 * TWO_PI, 4, true, 18, 36, 3 * PI},
      {"down", makeProfile(BESIDE), 0, 2 * TWO_PI, -4, true, 18, 36, 3 * PI},
      {"from a quarter on", makeProfile(BESIDE), 5 * HALF_PI, HALF_PI, 2, true, 10, 20, 1.5 * PI},
      {"splines", makeProfile(BESIDE), 1, 1 + 2 * TWO_PI, 4, false, 18, 36, 3 * PI},
      {"flat", makeProfile(BESIDE), 1, 3, 0, true, 6, 12, 1.5 * 0.5 * 2},
      {"rounded", makeRoundedProfile(), 0, 2 * TWO_PI, 4, true, 18, 36, roundedMoment * 2 * TWO_PI},
      {"rounded, down from an angle", makeRoundedProfile(), 2, 4, -1, true, 6, 12, roundedMoment * 2},
      {"round", makeRoundProfile({3, 0}, 0.5), -1, 6, 3, true, 6, 10, PI / 4 * 3 * 7},
      {"line on the axis", makeProfile({{0, 0}, {1, 0}, {1, 1}, {0, 1}}), 1, 1 + 3 * PI, 6, true, 11, 19, 1.5 * PI},
      {"vertex on the axis", makeProfile({{0, 0}, {1, -0.5}, {1, 0.5}}), 1, 3, 2, true, 5, 8, 2.0 / 3},
      {"line beside the axis", makeProfile({{1e-7, 0}, {1, 0}, {1, 1}, {1e-7, 1}}), 1, 1 + 3 * PI, 6, true, 14, 28,
       1.5 * PI},
      {"few digits, line on the axis", makePolygonLoop({{-3e-7, 2e-6, 0}, {1, -3e-6, 0}, {1, 1e-6, 1}, {1e-7, 0, 1}}),
       1, 1 + 3 * PI, 6, true, 11, 19, 1.5 * PI},
      {"few digits, rounded", std::move(leaning), 0, 2 * TWO_PI, 4, true, 18, 36, roundedMoment * 2 * TWO_PI},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    // The cases are const, so each solid gets a copy of the profile. The curves keep their tags,
    // which the history refers to.
    HelixSolid made(test.profile->copy(/*keepTags=*/true));
    {
      // Lives only in this block, so that reports from the checks further down are not counted.
      DbgReportCapture const reports;
      ASSERT_EQ(made.make(test.start, test.end, test.height, test.isExact), ERR_SUCCESS);
      EXPECT_EQ(reports.get().size(), 0u);
    }
    EXPECT_EQ(made.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(made.geom.allEdgeCount(), test.numEdges);
    expectSolid(made.geom, test.volume);
    EXPECT_LT(measureWidestGap(made.geom), made.geom.getVertexTol());
  }
}

TEST(HelixSolidTest, HelicesAsPaths) {
  for (double const rise : {0.5, -0.5}) {
    HelixSolid made(makeProfile({{1, 0}, {2, 0}, {2, 1}, {1, 1}}));
    // The solid spans the 2 radians from 1 to 3, hence the volume of 1.5 * 2 = 3 for the unit
    // square.
    Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(O, X, Z, 1, rise, 1, 3);
    ASSERT_EQ(createHelixSolid(helix.get(), made.loops, &made.geom, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
    expectSolid(made.geom, 3);
    ASSERT_EQ(made.geom.getNumActiveFaces(), 6);
    auto const end = getBoundary(getFace(made.geom, 1));
    double top = -10;
    for (BoundaryPnt const& at : end) top = std::max(top, at.pnt.z);
    // The rise counts from angle 0, not from the start of the helix: at angle 3 the top of the
    // profile stands at 1 + 3 * 0.5 = 2.5, or at -0.5 when the helix goes down.
    EXPECT_NEAR(top, 1 + 3 * rise, 1e-9);
  }
}

TEST(HelixSolidTest, HistoryOfFacesAndEdges) {
  HelixSolid made(makeProfile(BESIDE));
  ASSERT_EQ(made.make(0, 3 * PI, 3), ERR_SUCCESS);
  LocalGeomGenerator const& generator = made.generator;
  Face const* const caps[2] = {generator.getFaceForHist({ExtrusionEnd0, 7, 7}),
                               generator.getFaceForHist({ExtrusionEnd1, 7, 7})};
  ASSERT_TRUE(caps[0] && caps[1]);
  for (int id = 11; id < 15; ++id) {
    Face const* before = caps[0];
    // Three half turns give three segments. The walk goes from the start cap from side face to
    // side face, and each entry edge must join the current face to the previous one.
    for (int segment = 0; segment < 3; ++segment) {
      Face const* const side = generator.getFaceForHist({ExtrusionOfCurve, id, segment});
      // The first edge has the edge key before a 0, and the joints between segments have their
      // number before the key. The last edge, below, has the key before a 1.
      Edge const* const entry = generator.getEdgeForHist(segment == 0 ? EdgeHist(CurveProjection, id, 8, 0)
                                                                      : EdgeHist(CurveProjection, id, segment, 8));
      Edge const* const swept = generator.getEdgeForHist({SweptEdge, id, segment, 8});
      ASSERT_TRUE(side && entry && swept);
      EXPECT_EQ(entry->getOtherFace(side), before);
      EXPECT_EQ(swept->getFace(1), side);  // that of the curve which starts there
      before = side;
    }
    Edge const* const end = generator.getEdgeForHist({CurveProjection, id, 8, 1});
    ASSERT_TRUE(end);
    EXPECT_EQ(end->getOtherFace(before), caps[1]);
  }
}

TEST(HelixSolidTest, Refusals) {
  Owner<CurveLoop> halfDisc(new CurveLoop(/*open=*/false));
  GArc const arc = makeProfileArc({0, 0}, 1, -HALF_PI, HALF_PI, 11);
  halfDisc->appendCopy(&arc);
  halfDisc->append(new GLine(Z, -Z, 12));
  // Copied before halfDisc is moved into the cases.
  Owner<CurveLoop> rounded = halfDisc->copy(/*keepTags=*/true);
  rounded->move(XYZ(1e-7, 2e-6, 0));
  struct {
    char const* name;
    Owner<CurveLoop> profile;
    double end;
    bool isExact;
    Err err;
    // Exact, so a refusal that starts or stops reporting fails here even if its error stays the
    // same.
    size_t numReports;
  } const cases[] = {
      {"no angle", makeProfile(BESIDE), 0, true, ERR_BAD_ARGUMENTS, 0},
      {"across the axis", makeProfile({{-1, 0}, {1, 0}, {1, 1}}), 1, true, ERR_BAD_ARGUMENTS, 0},
      {"arc across the axis", makeRoundProfile({0.5, 0}, 1), 1, true, ERR_BAD_ARGUMENTS, 0},
      {"arc with splines", makeRoundedProfile(), 1, false, ERR_BAD_ARGUMENTS, 1},
      {"arc that ends on the axis", std::move(halfDisc), 1, true, ERR_FAILURE, 2},
      {"few digits, arc that ends on the axis", std::move(rounded), 1, true, ERR_FAILURE, 2},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    HelixSolid made(test.profile->copy(/*keepTags=*/true));
    EXPECT_EQ(made.make(0, test.end, 1, test.isExact), test.err);
    EXPECT_EQ(reports.get().size(), test.numReports);
  }
}

}
