/*
 * Ends of edges are moved to a target surface, whether that lengthens or shortens the edge. A
 * helper makes the call on a box edge along x and keeps its outputs, so most results come down to
 * one x coordinate. The tests cover the choice between several meeting places, by direction and by
 * the envelope of the target. They also cover edges that have to go on from their own shape, and
 * an edge without length that has nothing but its faces to follow.
 */
#include "intersection/edgeEditing/ExtendOrTrimEdge.h"

#include "intersection/edgeEditing/BoxWithHistory.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

// The edge runs from (10, 0, 0) to the origin.
struct Extension {
  EdgePnt pnt;
  UV uv;
  XYZ dir;
  bool isBeyond = false;
  Err err;

  // A moved start is the end at x = 10, otherwise the end at the origin moves.
  Extension(Edge const* edge, Surface const& target, bool moveStart, ProjEdgeDirFlag direction = PED_ANY,
            bool useEnvelope = true, bool nearestToEnd = false) {
    err = extendOrTrimEdgeToSurface(nullptr, edge, &target, moveStart, /*forbidBeyondEnd=*/false, direction,
                                    useEnvelope, &pnt, uv, dir, &isBeyond, /*tightFitTol=*/false, nearestToEnd);
  }
  // Of the new end on both faces, which must agree.
  double getX(Edge const* edge) const {
    XYZ xyz[2];
    for (int side : {0, 1}) edge->getFace(side)->evaluate(pnt[side], xyz[side]);
    EXPECT_LT(vecDist(xyz[0], xyz[1]), 1e-9);
    return xyz[0].x;
  }
};

TEST(ExtendOrTrimEdgeTest, StraightEdgesReachPlanes) {
  BoxWithHistory box;
  XYZ const normal(1, 0, 0);
  struct {
    double x;
    bool moveStart;
    ProjEdgeDirFlag direction;
    // The direction is judged along the way out of the moved end. At the origin that is -x,
    // against the normal (1, 0, 0), so asking for a hit with the normal at x = 4 fails. At the
    // start the way out is +x, and the same request succeeds.
    Err err;
  } const cases[] = {
      {-3, false, PED_ANY, ERR_SUCCESS},        {12, true, PED_ANY, ERR_SUCCESS},
      {4, false, PED_ANY, ERR_SUCCESS},         {4, false, PED_AGAINST_NORMAL, ERR_SUCCESS},
      {4, false, PED_WITH_NORMAL, ERR_FAILURE}, {4, true, PED_WITH_NORMAL, ERR_SUCCESS},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Extension const result(box.edge, Plane(normal, XYZ(test.x, 0, 0)), test.moveStart, test.direction);
    ASSERT_EQ(result.err, test.err);
    // A failed row has no new end to look at.
    if (test.err) continue;
    EXPECT_NEAR(result.getX(box.edge), test.x, 1e-9);
    EXPECT_NEAR(result.dir.x, test.moveStart ? 1 : -1, 1e-9);
    EXPECT_FALSE(result.isBeyond);
  }
  // The plane z = 5 is parallel to the edge, which lies in z = 0.
  EXPECT_EQ(Extension(box.edge, Plane(XYZ(0, 0, 1), XYZ(0, 0, 5)), false).err, ERR_FAILURE);
}

TEST(ExtendOrTrimEdgeTest, TheEnvelopeDecidesBetweenPlaces) {
  BoxWithHistory box;
  // Crossed at x = 3 with u = 0 and at x = -5 with u = PI.
  CylSurf tube(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(-1, 0, 0), 4);
  // From the end at x = 0, the place at 3 is nearer than the one at -5, though it shortens the
  // edge.
  EXPECT_NEAR(Extension(box.edge, tube, false).getX(box.edge), 3, 1e-9);
  EXPECT_NEAR(Extension(box.edge, tube, false, PED_ANY, true, /*nearestToEnd=*/true).getX(box.edge), 3, 1e-9);
  // In u this range holds PI but not 0, so only the place at x = -5 remains. Without the use of
  // the envelope, x = 3 wins again.
  double const low[2] = {3, -1}, high[2] = {3.3, 1};
  tube.setEnvelope(Envelope(low, high));
  EXPECT_NEAR(Extension(box.edge, tube, false).getX(box.edge), -5, 1e-9);
  EXPECT_NEAR(Extension(box.edge, tube, false, PED_ANY, /*useEnvelope=*/false).getX(box.edge), 3, 1e-9);

  // Both places lie before the start of the edge.
  CylSurf behind(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(20, 0, 0), 4);
  // The range holds both u = 0 at x = 24 and u = PI at x = 16, so the envelope rules out neither.
  double const whole[2][2] = {{-4, -1}, {4, 1}};
  behind.setEnvelope(Envelope(whole));
  Extension const fallback(box.edge, behind, false);
  // This code still comes with a point, unlike a plain failure.
  EXPECT_EQ(fallback.err, ERR_FALLBACK_HIT);
  EXPECT_TRUE(fallback.isBeyond);
  EXPECT_NEAR(fallback.getX(box.edge), 24, 1e-9);
}

TEST(ExtendOrTrimEdgeTest, BentEdgesGoOnStraight) {
  BoxWithHistory box;
  // A bow on the front that ends with a slope.
  Arr<EdgePnt> pnts;
  // The bow climbs to z = 1 at x = 0, where it rises by about 0.2 for each unit of x. Going on
  // straight to x = -2 gives a z of about 1.4, while a level continuation would stay at 1.
  for (int i = 0; i <= 10; ++i) {
    XYZ const xyz(10 - i, 0, i * i * 0.01);
    EdgePnt pnt;
    for (int side : {0, 1}) (void)box.edge->getFace(side)->projectPntToSurf(xyz, pnt[side]);
    pnts.append(pnt);
  }
  Edge free(nullptr, nullptr, box.front, nullptr, /*flip=*/false, /*is3DArc=*/false);
  // The points were made in the order of the box edge, with the bottom on side 0. The free edge
  // has the front there, so its values have to change places.
  for (EdgePnt& pnt : pnts) pnt.swapSides();
  free.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  EdgePnt pnt;
  ASSERT_EQ(extendOrTrimEdgeToSurface(nullptr, &free, std::make_unique<Plane>(XYZ(1, 0, 0), XYZ(-2, 0, 0)).get(), false,
                                      false, PED_ANY, true, &pnt, nullptr, nullptr, nullptr, false, false),
            ERR_SUCCESS);
  XYZ xyz;
  box.front->evaluate(pnt[0], xyz);
  EXPECT_NEAR(xyz.x, -2, 1e-6);
  EXPECT_GT(xyz.z, 1.2);
}

// Opposite sides of a pyramid meet at its apex alone. An edge without length there goes on where their planes meet.
TEST(ExtendOrTrimEdgeTest, EdgesWithoutLengthFollowTheirFaces) {
  // Declared before the pyramid, which is given its address, and so destroyed after it.
  LocalGeomGenerator generator;
  Owner<Geometry> const pyramid = makePolyhedron({{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, {0, 0, 1}},
                                                 {{{0, 3, 2, 1}}, {{1, 2, 4}}, {{2, 3, 4}}, {{3, 0, 4}}, {{0, 1, 4}}});
  ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(pyramid.get(), false, true, false), ERR_SUCCESS);
  pyramid->setCurGeomGenerator(&generator);
  // These are the planes x + z = 1 and -x + z = 1. They meet in the line x = 0, z = 1, which runs
  // along y through the apex.
  Face* const sides[2] = {getFace(*pyramid, 1), getFace(*pyramid, 3)};
  EdgeHist const hist(DegenSideJoinFaceEdge, 1, 2, 3);
  auto* const edge = new Edge(pyramid.get(), &hist, sides[0], sides[1], /*flip=*/false, /*is3DArc=*/false);
  EdgePnt apex;
  for (int i : {0, 1}) ASSERT_EQ(sides[i]->projectPntToSurf(XYZ(0, 0, 1), apex[i]), ERR_SUCCESS);
  Arr<EdgePnt> pnts;
  // Two equal points give an edge without length, so its own shape offers no direction.
  for (int i = 0; i < 2; ++i) pnts.append(apex);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  // In the loop of each side, the edge goes in behind the one that arrives at the apex. The edges
  // are listed beforehand, so the insertion doesn't disturb the walk.
  for (Face* side : sides)
    for (Edge* before : getEdgesOf(side)) {
      XYZ end;
      side->evaluate(before->getEdgePntAlongFaceLoop(side, before->numPnts() - 1)[before->getSide(side)], end);
      if (before != edge && vecDist(end, XYZ(0, 0, 1)) < 1e-9) {
        edge->insertAfter(before, side, /*updateEnvelopes=*/false);
        break;
      }
    }

  EdgePnt pnt;
  UV uv;
  XYZ dir, end;
  // Along the line x = 0, z = 1 the plane y = 5 is reached at (0, 5, 1), and the direction there
  // is +y.
  ASSERT_EQ(extendOrTrimEdgeToSurface(pyramid.get(), edge, std::make_unique<Plane>(XYZ(0, 1, 0), XYZ(0, 5, 0)).get(),
                                      /*moveStart=*/false, /*forbidBeyondEnd=*/false, PED_ANY, /*useEnvelope=*/false,
                                      &pnt, uv, dir, nullptr, /*tightFitTol=*/false, /*nearestToEnd=*/false),
            ERR_SUCCESS);
  for (int i : {0, 1}) {
    sides[i]->evaluate(pnt[i], end);
    EXPECT_LT(vecDist(end, XYZ(0, 5, 1)), 1e-9);
  }
  EXPECT_LT(vecDist(dir, XYZ(0, 1, 0)), 1e-9);
}

}
