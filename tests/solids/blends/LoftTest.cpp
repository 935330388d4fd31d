// Blends through several profiles.
#include <gtest/gtest.h>

#include <functional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/MultiSectionSweptBlendCreator.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

// Counterclockwise from above and centred on the z axis. Side 2 gives the area of 4 on which the
// volumes below rest.
std::vector<XYZ> makeSquare(double side, double z) {
  double const h = side / 2;
  return {{-h, -h, z}, {h, -h, z}, {h, h, z}, {-h, h, z}};
}

// Joins n points with n - 1 lines, tagged one after another from firstId. The test is i + 1 < size
// because size() - 1 would wrap around for an empty list.
Owner<CurveLoop> makeChain(std::vector<XYZ> const& points, int firstId) {
  Owner<CurveLoop> chain(new CurveLoop(/*open=*/true));
  for (size_t i = 0; i + 1 < points.size(); ++i)
    chain->append(new GLine(points[i], points[i + 1], firstId + static_cast<int>(i)));
  return chain;
}

Owner<CurveLoop> makeRaisedCircle(double z, int firstId) {
  Owner<CurveLoop> circle = makeCircleLoop(1, firstId);
  circle->move(XYZ(0, 0, z));
  return circle;
}

// One geometry with its history.
struct Loft {
  // Must outlive geom, which keeps using it, and so stands before it.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  OwnerArr<CurveLoop> profiles;

  Loft() { geom.setCurGeomGenerator(&generator); }
  // The profiles are passed as they are, not as copies, and the call may turn them round, as the
  // Surfaces test shows.
  Err make() { return computeLoftGeometry(profiles, &geom, /*options=*/nullptr); }
};

TEST(LoftTest, Solids) {
  struct {
    char const* name;
    std::function<void(OwnerArr<CurveLoop>&)> addProfiles;
    // Profiles in between add edges only where side faces end at them. Three equal squares give 2
    // caps and 4 sides with 4 + 4 + 4 edges, as two squares would.
    int numFaces, numEdges;
    double volume;
  } const cases[] = {
      {"each side face runs through all profiles",
       [](OwnerArr<CurveLoop>& profiles) {
         // The first tags are 11, 21 and 51, far enough apart that no two curves share one.
         for (int z : {0, 1, 4}) profiles.append(makePolygonLoop(makeSquare(2, z), 11 + 10 * z));
       },
       6, 12, 16},
      {"clockwise in the middle",
       [](OwnerArr<CurveLoop>& profiles) {
         for (int z : {0, 1, 4}) profiles.append(makePolygonLoop(makeSquare(2, z), 11 + 10 * z));
         // Runs against its neighbours, yet the counts and the volume must come out as in the case
         // before.
         profiles[1]->flip();
       },
       6, 12, 16},
      {"side faces end where vertices meet",
       [](OwnerArr<CurveLoop>& profiles) {
         profiles.append(makePolygonLoop(makeSquare(2, 0)));
         // Two corners of the square meet at the triangle's tip, so each span has four sides, one
         // of them a triangle. That makes 2 + 8 faces and 4 + 3 + 4 + 8 edges. Halfway up a span
         // the section has area 3, so its volume is 3 / 6 * (4 + 4 * 3 + 2) = 9, and two spans
         // give 18.
         profiles.append(makePolygonLoop({{-1, -1, 3}, {1, -1, 3}, {0, 1, 3}}, 21));
         profiles.append(makePolygonLoop(makeSquare(2, 6), 31));
       },
       10, 19, 18},
      {"cylinder",
       [](OwnerArr<CurveLoop>& profiles) {
         for (int z : {0, 2, 3}) profiles.append(makeRaisedCircle(z, 11 + 10 * z));
       },
       4, 6, 3 * PI},
      {"to an edge",
       [](OwnerArr<CurveLoop>& profiles) {
         profiles.append(makePolygonLoop(makeSquare(2, 0)));
         // No cap is needed at an edge, which leaves the bottom and four sides. The edges are 4 at
         // the bottom, 2 in the chain and 4 between them.
         profiles.append(makeChain({{-1, 0, 3}, {0, 0, 3}, {1, 0, 3}}, 21));
       },
       5, 10, 5},
      {"to an edge, past a profile at which side faces end",
       [](OwnerArr<CurveLoop>& profiles) {
         // The factor 1.0 makes the heights doubles, since braces do not let an int variable
         // narrow to one.
         for (int z : {0, 1})
           profiles.append(makePolygonLoop({{-1, -1, 1.0 * z}, {1, -1, 1.0 * z}, {0, 1, 1.0 * z}}, 11 + 10 * z));
         profiles.append(makeChain({{-1, 0, 4}, {0, 0, 4}, {1, 0, 4}}, 31));
       },
       8, 15, 5},
      {"from a slot to an edge between the centres of its ends",
       [](OwnerArr<CurveLoop>& profiles) {
         profiles.append(new CurveLoop(/*open=*/false));
         for (int side : {0, 1}) {
           // The sign of out mirrors line and arc for the second side, so that the four curves
           // close counterclockwise with tags 11 to 14. The volume is a wedge of 2 * 1 * 3 / 2 = 3
           // and two half cones that together make PI * 0.25 * 3 / 3 = PI / 4.
           double const out = side == 0 ? 1 : -1, range[2] = {-HALF_PI, HALF_PI};
           profiles[0]->append(new GLine(XYZ(-out, -out / 2, 0), XYZ(out, -out / 2, 0), 11 + 2 * side));
           profiles[0]->append(new GArc(XYZ(out, 0, 0), 0.5, XYZ(out, 0, 0), XYZ(0, out, 0), range, 12 + 2 * side));
         }
         profiles.append(makeChain({{-1, 0, 3}, {1, 0, 3}}, 21));
       },
       5, 9, 3 + PI / 4},
      {"from an edge",
       [](OwnerArr<CurveLoop>& profiles) {
         // The edge comes first and lies below, so the path starts at the profile without an area.
         // The wedge holds 4 * 3 / 2 = 6.
         profiles.append(makeChain({{-1, 0, -3}, {1, 0, -3}}, 21));
         profiles.append(makePolygonLoop(makeSquare(2, 0)));
       },
       5, 9, 6},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Loft loft;
    test.addProfiles(loft.profiles);
    ASSERT_EQ(loft.make(), ERR_SUCCESS);
    EXPECT_EQ(loft.geom.getNumActiveFaces(), test.numFaces);
    Arr<Edge*> edges;
    loft.geom.getEdges(edges, /*activeOnly=*/true);
    EXPECT_EQ(edges.size(), test.numEdges);
    expectSolid(loft.geom, test.volume, 1e-3);

    // A second geometry is built from the same profiles with the first one's generator. Equal tags
    // show that the history keys do not change from run to run.
    Geometry again{TessEpsCntrl()};
    again.setCurGeomGenerator(&loft.generator);
    ASSERT_EQ(computeLoftGeometry(loft.profiles, &again, /*options=*/nullptr), ERR_SUCCESS);
    EXPECT_EQ(getLoopTags(again), getLoopTags(loft.geom));
  }
}

// Open profiles make an open shell. One that runs against its neighbour is turned.
TEST(LoftTest, Surfaces) {
  for (bool isReversed : {false, true}) {
    Loft loft;
    loft.profiles.append(makeChain({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}}, 11));
    loft.profiles.append(isReversed ? makeChain({{2, 1, 3}, {2, 0, 3}, {0, 0, 3}}, 21)
                                    : makeChain({{0, 0, 3}, {2, 0, 3}, {2, 1, 3}}, 21));
    ASSERT_EQ(loft.make(), ERR_SUCCESS);
    ASSERT_EQ(loft.geom.getNumActiveFaces(), 2);
    // Two lines in each profile and three edges that join their vertices.
    EXPECT_EQ(loft.geom.allEdgeCount(), 7);
    for (int i : {0, 1}) {
      EXPECT_NEAR(getFace(loft.geom, i)->computeArea(true), i == 0 ? 6 : 3, 1e-9);
      EXPECT_TRUE(getFace(loft.geom, i)->isFlagSet(GF_TWO_SIDED));
    }
    // The second chain itself has been turned: its last line, tagged 22, now comes first and lies
    // over the line tagged 11.
    EXPECT_EQ(loft.profiles[1]->first()->getTag(), isReversed ? 22 : 21);
  }
}

TEST(LoftTest, Refusals) {
  auto const square = makePolygonLoop(makeSquare(2, 0)), above = makePolygonLoop(makeSquare(2, 3), 21),
             chain = makeChain({{-1, 0, 2}, {1, 0, 2}}, 31);
  // The second case has two profiles in the same place, so their centroids give the path no
  // direction. In the third the open chain stands between closed profiles, whereas at either end
  // it would be accepted as an edge.
  struct {
    std::vector<CurveLoop const*> profiles;
    Err err;
    char const* message;
  } const cases[] = {
      {{square.get()}, ERR_BAD_ARGUMENTS, "Invalid input for computeLoftGeometry"},
      {{square.get(), square.get()}, ERR_FAILURE, "Failed to compute path"},
      {{square.get(), chain.get(), above.get()},
       ERR_FAILURE,
       "Disallowed combination of open and closed profile loops."},
  };
  // Shared by all cases on purpose, so that each refused run meets a geometry that is already
  // filled.
  Loft loft;
  for (auto const& test : cases) {
    loft.profiles.clear();
    for (CurveLoop const* profile : {square.get(), above.get()}) loft.profiles.append(profile->copy(true));
    // Leaves faces in the geometry for the refused run to clear away. Without this the last check
    // of the loop would prove nothing.
    ASSERT_EQ(loft.make(), ERR_SUCCESS);
    loft.profiles.clear();
    for (CurveLoop const* profile : test.profiles) loft.profiles.append(profile->copy(true));
    // Starts only after the good run, so that the count covers the refused one alone.
    DbgReportCapture const reports;
    EXPECT_EQ(loft.make(), test.err);
    EXPECT_EQ(reports.count(test.message), 1) << test.message;
    EXPECT_TRUE(loft.geom.m_faces.empty());
  }
}

// The profiles' own order tells where the path begins, whatever the direction of the fitted line.
TEST(LoftTest, PathsRunThroughTheCentroids) {
  for (double last : {10, -10}) {
    OwnerArr<CurveLoop> profiles;
    // The middle profile lies at 7 of 10, off the centre, so that distance and even steps can be
    // told apart below.
    for (double z : {0.0, 0.7 * last, last}) profiles.append(makePolygonLoop(makeSquare(2, z)));
    Owner<GLine> path;
    Arr<double> params;
    ASSERT_EQ(MultiSectionSweptBlendCreator::createArtificialPathForLoft(profiles, path, /*locked=*/false, &params),
              ERR_SUCCESS);
    XYZ start, end;
    path->getEnds(start, end);
    EXPECT_LT(vecDist(start, XYZ()), 1e-9);
    EXPECT_LT(vecDist(end, XYZ(0, 0, last)), 1e-9);
    ASSERT_EQ(params.size(), 3);
    // The parameters are 0, 5 and 10: even steps by number, although the middle centroid is 7 away
    // from the start.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(params[i], 5 * i, 1e-9);
    // A locked path is refused with three profiles and accepted with the two that are left after
    // the removal below.
    EXPECT_EQ(MultiSectionSweptBlendCreator::createArtificialPathForLoft(profiles, path, /*locked=*/true, &params),
              ERR_FAILURE);

    // The profile at 0.7 * last is now the final one, so the path has to end there.
    profiles.remove(2);
    ASSERT_EQ(MultiSectionSweptBlendCreator::createArtificialPathForLoft(profiles, path, /*locked=*/true, &params),
              ERR_SUCCESS);
    path->getEnds(start, end);
    EXPECT_LT(vecDist(start, XYZ()), 1e-9);
    EXPECT_LT(vecDist(end, XYZ(0, 0, 0.7 * last)), 1e-9);
  }
}

}
