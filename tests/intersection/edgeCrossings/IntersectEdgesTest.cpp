/*
 * Checks intersectEdges, which finds the places where two edges cross and reports stretches they
 * share separately as overlaps. A crossing holds a point on either edge, in the order of the
 * arguments, with its edge parameter and its position in the parameters of the faces. Several
 * tests run under both the old and the new rules, or with the edges swapped, to show that the
 * outcome doesn't depend on it. Others feed in seams, a pole, nearly tangent surfaces and input
 * that has to be refused.
 */
#include "intersection/edgeCrossings/IntersectEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/SampleFaceWithEdges.h"

namespace {

// Gives the place in space that the edge itself has at the parameter, as opposed to the stored
// position on a face.
XYZ getPlace(PntOnConstEdge const& pnt) {
  XYZ xyz;
  EXPECT_EQ(pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr), ERR_SUCCESS);
  return xyz;
}

TEST(IntersectEdgesTest, CrossingsInAPlane) {
  std::vector<UV> const rising = {{0, 0}, {10, 10}}, falling = {{0, 10}, {10, 0}};
  struct {
    char const* what;
    std::vector<UV> a, b;
    std::vector<UV> params;  // (on a, on b)
    int numOverlaps = 0;
  } const cases[] = {
      {"inside both", rising, falling, {{0.5, 0.5}}},
      {"inside both, short", {{0, 0}, {0.1, 0.1}}, {{0, 0.1}, {0.1, 0}}, {{0.5, 0.5}}},
      {"at a stored point of both", {{0, 0}, {5, 5}, {10, 10}}, {{0, 10}, {5, 5}, {10, 0}}, {{0.5, 0.5}}},
      {"end to end", rising, {{10, 10}, {20, 0}}, {{1, 0}}},
      {"an end inside the other", rising, {{5, 5}, {10, 0}}, {{0.5, 0}}},
      {"apart", rising, {{11, 0}, {11, 20}}, {}},
      {"overlapping", rising, {{2, 2}, {8, 8}}, {}, 1},
      {"a chord through an arc",
       sampleArc(19, {0, 0}, 5, 0, PI),
       {{-10, 3}, {10, 3}},
       {{std::atan2(3, 4) / PI, 0.7}, {std::atan2(3, -4) / PI, 0.3}}},
  };
  for (auto const& test : cases) {
    for (bool oldRules : {false, true}) {
      SCOPED_TRACE(test.what);
      SampleFaceWithEdges face;
      Edge *const a = face.addEdge(test.a), *const b = face.addEdge(test.b);
      Arr<ConstEdgeIntPnt> crossings;
      Arr<EdgeOverlap> overlaps;
      EXPECT_EQ(intersectEdges(a, b, TessEpsCntrl(), &crossings, &overlaps, oldRules), ERR_SUCCESS);
      // Collinear edges that share a stretch yield one overlap and no crossings, not even at its
      // ends.
      EXPECT_EQ(overlaps.size(), test.numOverlaps);
      ASSERT_EQ(crossings.size(), static_cast<int>(test.params.size())) << oldRules;
      for (int i = 0; i < crossings.size(); ++i) {
        EXPECT_EQ(crossings[i].m_pnts[0].m_pEdge, a);
        EXPECT_EQ(crossings[i].m_pnts[1].m_pEdge, b);
        EXPECT_NEAR(crossings[i].m_pnts[0].m_edgeParam, test.params[i].u, 1e-9) << oldRules;
        EXPECT_NEAR(crossings[i].m_pnts[1].m_edgeParam, test.params[i].v, 1e-9) << oldRules;
      }
    }
  }
}

// The arcs lie on one circle up to rounding, and two such circles may meet anywhere.
TEST(IntersectEdgesTest, OneArcGoesOnWhereTheOtherEnds) {
  SampleFaceWithEdges face;
  Edge* const edges[] = {face.addEdge({{0.75, 0.38985307265004776},
                                       {0.78718731846167123, 0.38232529026694884},
                                       {0.82452063876817472, 0.37555865470196004}}),
                         face.addEdge({{0.82452063876817472, 0.37555865470196004},
                                       {0.91254154755056938, 0.3626927391988371},
                                       {1.0010775070372726, 0.35405583915422334}})};
  for (Edge* edge : edges) edge->set3DArc(true);
  for (int first : {0, 1}) {
    Arr<ConstEdgeIntPnt> crossings;
    EXPECT_EQ(intersectEdges(edges[first], edges[1 - first], TessEpsCntrl(), &crossings, nullptr, /*oldRules=*/false),
              ERR_SUCCESS);
    ASSERT_EQ(crossings.size(), 1);
    // Points follow the order of the arguments, so index first belongs to edges[0] in both rounds.
    // That edge is met at its end and the other at its start.
    EXPECT_NEAR(crossings[0].m_pnts[first].m_edgeParam, 1, 1e-9);
    EXPECT_NEAR(crossings[0].m_pnts[1 - first].m_edgeParam, 0, 1e-9);
  }
}

// The upright side of a round corner ends where an arc around the corner starts. Its plane cuts the cylinder beside it.
TEST(IntersectEdgesTest, SidesThatNearlyTouchAnArcMeetItAtTheCommonEnd) {
  SampleFaceWithEdges face(cylinder(Z, O, 2)());
  // The plane x = 2 - 1e-7 cuts the cylinder at y = ±6.3e-4, slightly off the stored line at u =
  // 0. The three surfaces therefore meet a little way along the arc, but the result has to be the
  // common end, and that once.
  Edge* const upright = face.addEdge({{0, 0}, {0, 1}}, plane(X, XYZ(2 - 1e-7, 0, 0))());
  Edge* const arc = face.addEdge({{0, 1}, {0.1, 1}, {0.2, 1}});
  arc->set3DArc(true);
  Arr<ConstEdgeIntPnt> crossings;
  EXPECT_EQ(intersectEdges(upright, arc, TessEpsCntrl(), &crossings, nullptr, /*oldRules=*/false), ERR_SUCCESS);
  ASSERT_EQ(crossings.size(), 1);
  EXPECT_NEAR(crossings[0].m_pnts[0].m_edgeParam, 1, 1e-9);
  EXPECT_NEAR(crossings[0].m_pnts[1].m_edgeParam, 0, 1e-9);
}

// Two sections of a cylinder, stored by few points: the crossing lies on all three surfaces all the same.
TEST(IntersectEdgesTest, CrossingsAreExactWhereSurfacesDefineTheEdges) {
  SampleFaceWithEdges face(cylinder(Z, O, 2)());
  XYZ const normals[2] = {{-0.3, 0.1, 1}, {0.4, 0.2, 1}};
  Edge* edges[2];
  for (int i : {0, 1}) {
    std::vector<UV> uvs;
    for (double u = 0.2; u < 3; u += 0.35) {
      XYZ xyz;
      face.get()->evaluate(UV(u, 0), xyz);
      // Solves the equation of the plane for the height, so the stored points lie on both the
      // cylinder and the plane.
      uvs.emplace_back(u, -vecDot(xyz, normals[i]) / normals[i].z);
    }
    edges[i] = face.addEdge(uvs, plane(normals[i], O)());
  }
  for (bool oldRules : {false, true}) {
    Arr<ConstEdgeIntPnt> crossings;
    EXPECT_EQ(intersectEdges(edges[0], edges[1], TessEpsCntrl(), &crossings, nullptr, oldRules), ERR_SUCCESS);
    ASSERT_EQ(crossings.size(), 1) << oldRules;
    // Both planes hold the points with y = -7x, which is u = 1.71 here, between the stored points
    // at 1.6 and 1.95. The position on the face has to lie on both planes to 1e-9. The place that
    // the edge gives for the parameter is interpolated from few points and need only be within
    // 1e-2.
    for (PntOnConstEdge const& pnt : crossings[0].m_pnts) {
      XYZ xyz;
      face.get()->evaluate(pnt.m_edgePnt[0], xyz);
      for (XYZ const& normal : normals) EXPECT_NEAR(vecDot(xyz, normal), 0, 1e-9) << oldRules;
      EXPECT_LT(vecDist(xyz, getPlace(pnt)), 1e-2);
    }
  }
}

// The side goes on in a fillet, which is as good as flat beside it.
TEST(IntersectEdgesTest, HolesStayOffTheSmoothSideBesideThem) {
  // The circle stays 6e-4 above the line y = 0. The cylinder along the line touches the face there
  // and at that distance has dropped by just 0.0006² / (2 * 0.5) = 3.6e-7. A check of distances to
  // the surfaces alone would take the hole for touching the side.
  double const gap = 6e-4, radius = 0.25;
  XYZ const centre(0, gap + radius, 0);
  SampleFaceWithEdges face;
  Edge* const edges[] = {
      face.addEdge(sampleArc(33, {centre.x, centre.y}, radius, -PI, PI), cylinder(Z, centre, radius)()),
      face.addEdge({{-1, 0}, {1, 0}}, cylinder(X, XYZ(0, 0, -0.5), 0.5)())};
  for (int first : {0, 1}) {
    Arr<ConstEdgeIntPnt> crossings;
    EXPECT_EQ(intersectEdges(edges[first], edges[1 - first], TessEpsCntrl(), &crossings, nullptr, /*oldRules=*/false),
              ERR_SUCCESS);
    EXPECT_TRUE(crossings.empty()) << first;
  }
}

TEST(IntersectEdgesTest, SeamsDontHideCrossings) {
  SampleFaceWithEdges face(cylinder(Z, O, 2)());
  // One edge passes u = 0 and the other lies at u = TWO_PI, which is the same line on the cylinder
  // a whole turn later. Each point of the crossing keeps the u of its own edge.
  Edge *const around = face.addEdge({{-0.2, 1}, {0.2, 1}}), *const upright = face.addEdge({{TWO_PI, 0}, {TWO_PI, 2}});
  EdgeDataCache caches[2];
  // The first call fills the caches, one for each edge, and the second has to get the same result
  // from them.
  for (int call : {1, 2}) {
    Arr<ConstEdgeIntPnt> crossings;
    EXPECT_EQ(intersectEdges(around, upright, TessEpsCntrl(), &crossings, nullptr, false, &caches[0], &caches[1]),
              ERR_SUCCESS);
    ASSERT_EQ(crossings.size(), 1) << call;
    EXPECT_NEAR(crossings[0].m_pnts[0].m_edgeParam, 0.5, 1e-9);
    EXPECT_NEAR(crossings[0].m_pnts[1].m_edgeParam, 0.5, 1e-9);
    EXPECT_NEAR(crossings[0].m_pnts[0].m_edgePnt[0][0], 0, 1e-9);
    EXPECT_NEAR(crossings[0].m_pnts[1].m_edgePnt[0][0], TWO_PI, 1e-9);
    EXPECT_EQ(caches[0].m_envelopeFaces[0], face.get());
    EXPECT_EQ(caches[1].m_envelopeFaces[0], face.get());
  }
}

// The section passes close by the pole at which the meridian ends, and meets only the meridian beyond.
TEST(IntersectEdgesTest, EdgesDontMeetBeyondAPole) {
  // The meridian lies in the half plane y = 0, x >= 0. The plane of the section reaches y = 0 at x
  // = -1.2 / 1.4 = -0.857, about 59 degrees beyond the pole on the opposite side. The section does
  // run that far, to 60 degrees, but passes the pole itself at a distance of 1.2e-4.
  XYZ const normal(1.4e-4, 1, 0);
  double const dist = -1.2e-4;
  SampleFaceWithEdges face(sphere(O, 1)());
  std::vector<UV> section, meridian;
  for (int i = 0; i <= 64; ++i) {
    double const angle = PI / 3 * (i / 32.0 - 1);
    XYZ const pnt(std::sin(angle), dist - normal.x * std::sin(angle), std::cos(angle));
    (void)face.get()->projectPntToSurf(pnt, section.emplace_back());
  }
  for (int i = 0; i <= 15; ++i)
    (void)face.get()->projectPntToSurf(XYZ(std::sin(PI / 45 * i), 0, std::cos(PI / 45 * i)), meridian.emplace_back());
  // At the pole any u describes the same point, so the projection can't give a meaningful one. The
  // u of the next point keeps the edge upright in the parameter plane.
  meridian[0].u = meridian[1].u;
  Edge* const a = face.addEdge(meridian, sphere(O, 1)());
  Edge* const b = face.addEdge(section, plane(normal, dist * normal)());
  Arr<ConstEdgeIntPnt> crossings;
  EXPECT_EQ(intersectEdges(a, b, TessEpsCntrl(), &crossings, nullptr, /*oldRules=*/false), ERR_SUCCESS);
  EXPECT_TRUE(crossings.empty());
}

TEST(IntersectEdgesTest, SearchEndsOnWildParameters) {
  SampleFaceWithEdges face(cylinder(Z, O, 2)());
  Edge* const upright = face.addEdge({{1, 0}, {1, 2}});
  // Near 1e18 neighbouring doubles are 128 apart, so adding or subtracting a turn of TWO_PI
  // changes nothing, and a search that steps by turns until it arrives would go on forever. What
  // counts is that the calls return, hence the ignored result.
  for (std::vector<UV> const& wild : {std::vector<UV>{{0, 1}, {1e18, 1}}, {{1e18, 1}, {1e18 + 1e3, 1}}}) {
    Arr<ConstEdgeIntPnt> crossings;
    (void)intersectEdges(face.addEdge(wild), upright, TessEpsCntrl(), &crossings, nullptr, false);
    EXPECT_LE(crossings.size(), 1);
  }
}

TEST(IntersectEdgesTest, EdgesOfFacesOnOneSurfaceAreCompared) {
  for (XYZ const& normal : {Z, Z * -1}) {
    SampleFaceWithEdges face1, face2(plane(normal, XYZ(1, 2, 0))());
    Edge* const edge1 = face1.addEdge({{0, 0}, {10, 10}});
    // The second plane has its own origin and, in one round, the opposite normal. The ends are
    // therefore given in space and projected to get its parameters. The edges cross at (4, 4),
    // which is 0.4 along the first and 0.5 along the second.
    UV start, end;
    (void)face2.get()->projectPntToSurf(XYZ(0, 8, 0), start);
    (void)face2.get()->projectPntToSurf(XYZ(8, 0, 0), end);
    Edge* const edge2 = face2.addEdge({start, end});
    Arr<ConstEdgeIntPnt> crossings;
    EXPECT_EQ(intersectEdges(edge1, edge2, TessEpsCntrl(), &crossings, nullptr, false), ERR_SUCCESS);
    ASSERT_EQ(crossings.size(), 1);
    EXPECT_EQ(crossings[0].m_pnts[0].m_pEdge, edge1);
    EXPECT_NEAR(crossings[0].m_pnts[0].m_edgeParam, 0.4, 1e-9);
    EXPECT_NEAR(vecDist2d(crossings[0].m_pnts[0].m_edgePnt[0], UV(4, 4)), 0, 1e-9);
    EXPECT_NEAR(crossings[0].m_pnts[1].m_edgeParam, 0.5, 1e-9);

    // The old rules want a common face and not just a common surface, so the same pair is refused
    // there with a report.
    DbgReportCapture reports;
    EXPECT_EQ(intersectEdges(edge1, edge2, TessEpsCntrl(), &crossings, nullptr, true), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(reports.count("Bad input to intersectEdgesOld."), 1);
  }
}

TEST(IntersectEdgesTest, BadInputIsRefused) {
  SampleFaceWithEdges face, other(plane(X, O)());
  Edge *const edge = face.addEdge({{0, 0}, {10, 10}}), *const foreign = other.addEdge({{0, 5}, {5, 5}});
  Arr<ConstEdgeIntPnt> crossings;
  DbgReportCapture reports;
  EXPECT_EQ(intersectEdges(edge, nullptr, TessEpsCntrl(), &crossings, nullptr, false), ERR_BAD_ARGUMENTS);
  // The plane x = 0 is another surface, so these edges have neither a face nor a surface in
  // common. The capture also covers the call with the null edge, so a count of one shows that the
  // message comes from just one of the two.
  EXPECT_EQ(intersectEdges(edge, foreign, TessEpsCntrl(), &crossings, nullptr, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Input edges to intersectEdges do not share a face."), 1);
  // An edge with a single point is built in two steps, starting from none. It lies right on the
  // other edge, at (5, 5), but is refused and not reported as a crossing.
  Edge* const point = face.addEdge({});
  EXPECT_EQ(point->addEdgePnt(EdgePnt(UV(5, 5), nullptr), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false),
            ERR_SUCCESS);
  EXPECT_EQ(intersectEdges(edge, point, TessEpsCntrl(), &crossings, nullptr, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("An edge has less than two EdgePnts."), 1);
}

}
