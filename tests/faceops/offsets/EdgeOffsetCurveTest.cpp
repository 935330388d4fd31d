/*
 * Checks how the boundary of a face moves when the surfaces next to it are offset.
 * OffsetBoundaryBySideFaceHelper is given a distance for a side face with setFaceOffset, then
 * prepared with init, and only then asked for the whole boundary or the curve of a single edge.
 * getCurveOffsetFromEdge is also called directly, with a surface that has already been moved. The
 * expected values come from plain geometry, such as radii, chords and distances to the surface.
 */
#include "faceops/offsets/EdgeOffsetCurve.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

// A disc with a radius of 2, whose boundary is a single edge.
struct Disc {
  Disc() {
    m_disc = new Face(/*hist=*/nullptr, new Plane, &m_geom, /*normalFlipped=*/false);
    m_wall = new Face(/*hist=*/nullptr, new CylSurf(X, Y, Z, ORIGIN, 2), &m_geom, /*normalFlipped=*/false);
    m_edge = new Edge(&m_geom, /*hist=*/nullptr, m_disc, m_wall, /*flip=*/false, /*is3DArc=*/false);
    Arr<EdgePnt> pnts;
    // The last point repeats the first on the disc, but on the wall its angle is TWO_PI instead of
    // 0. That closes the edge while its parameters on the cylinder stay continuous.
    for (int i = 0; i <= 32; ++i) {
      double const angle = TWO_PI * i / 32;
      pnts.append({UV(2 * std::cos(angle), 2 * std::sin(angle)), UV(angle, 0)});
    }
    m_edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    m_edge->set3DArc(true);
    m_disc->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false)->append(m_edge, /*updateEnvelopes=*/false);
    // The points, the edge and the loop were all added without updating envelopes, so this one
    // call has to make up for it once everything is in place.
    m_disc->updateEnvelope(/*updateLoops=*/true);
  }

  Geometry m_geom{TessEpsCntrl()};
  Face *m_disc, *m_wall;
  Edge* m_edge;
};

TEST(EdgeOffsetCurveTest, EdgesClosedOnThemselvesGiveWholeCircles) {
  // A positive distance moves the wall into the disc, so 0.5 leaves a radius of 1.5 and a length
  // of 3 * PI.
  for (double distance : {0.0, 0.5}) {
    Disc disc;
    OffsetBoundaryBySideFaceHelper helper(disc.m_disc, &disc.m_geom, false);
    ASSERT_EQ(helper.setFaceOffset(disc.m_wall, distance), ERR_SUCCESS);
    ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
    OffsetBoundaryResult result;
    ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
    ASSERT_EQ(result.first.size(), 1);
    EXPECT_NEAR(result.first[0]->exactLengthSlowlyComputed(), TWO_PI * (2 - distance), 1e-6);
  }
  Disc const disc;
  CylSurf const narrower(X, Y, Z, ORIGIN, 1);
  // No helper and no distance here: the length follows from the given cylinder alone, 2 * PI for
  // its radius of 1. The caller owns the returned curve.
  Owner<GCurve> const circle(getCurveOffsetFromEdge(&narrower, disc.m_edge, disc.m_disc));
  ASSERT_TRUE(circle);
  EXPECT_NEAR(circle->approxLength(), TWO_PI, 1e-9);
}

TEST(EdgeOffsetCurveTest, SideFacesElsewhereDontMoveTheEdge) {
  Disc const disc;
  // It would meet the disc's plane in a circle with a radius of 3. As no distance is set for it,
  // the boundary has to stay on the edge with its radius of 2.
  Face other(/*hist=*/nullptr, new CylSurf(X, Y, Z, Z, 3), /*geom=*/nullptr, /*normalFlipped=*/false);
  crs::Map<Edge const*, Face*> const sideFaces = {{disc.m_edge, &other}};
  Geometry geom{TessEpsCntrl()};
  OffsetBoundaryBySideFaceHelper helper(disc.m_disc, &geom, false);
  ASSERT_EQ(helper.init(&sideFaces, /*computeNow=*/false), ERR_SUCCESS);
  OffsetBoundaryResult result;
  ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
  XYZ pnt;
  // A quarter of the way round from (2, 0, 0) is (0, 2, 0).
  result.first[0]->first()->evaluate(/*normalized=*/true, 0.25, pnt);
  EXPECT_NEAR(vecDist(pnt, Y * 2), 0, 1e-6);
}

// A quarter of a disc with a radius of 2. Where its straight sides move outwards, the arc has to follow them.
TEST(EdgeOffsetCurveTest, ArcsReachTheirNeighbours) {
  struct {
    double ofLines, ofArc;
  } const cases[] = {{0, 0}, {0.25, 0}, {-0.25, 0}, {0.25, 0.5}, {-0.25, -0.5}};
  for (auto const& [ofLines, ofArc] : cases) {
    SCOPED_TRACE(testing::Message() << ofLines << ' ' << ofArc);
    Geometry geom{TessEpsCntrl()};
    auto* const plate = new Face(/*hist=*/nullptr, new Plane, &geom, /*normalFlipped=*/false);
    // In the order of the sides below. All three look away from the plate, the last one because
    // its normal X is flipped, so a positive distance moves each of them inwards.
    Face* const walls[] = {
        new Face(/*hist=*/nullptr, new Plane(-Y, ORIGIN), &geom, /*normalFlipped=*/false),
        new Face(/*hist=*/nullptr, new CylSurf(X, Y, Z, ORIGIN, 2), &geom, /*normalFlipped=*/false),
        new Face(/*hist=*/nullptr, new Plane(X, ORIGIN), &geom, /*normalFlipped=*/true),
    };
    std::vector<XYZ> sides[3] = {{ORIGIN, X * 2}, {}, {Y * 2, ORIGIN}};
    for (int i = 0; i <= 8; ++i) sides[1].push_back(X * (2 * std::cos(PI / 16 * i)) + Y * (2 * std::sin(PI / 16 * i)));
    EdgeLoop* const loop = plate->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    OffsetBoundaryBySideFaceHelper helper(plate, &geom, false);
    for (int i = 0; i < 3; ++i) {
      auto* const edge = new Edge(&geom, /*hist=*/nullptr, plate, walls[i], /*flip=*/false, /*is3DArc=*/false);
      Arr<EdgePnt> pnts;
      for (XYZ const& pnt : sides[i]) {
        UV uvs[2];
        // Both calls return 0 on success, so either error makes the condition true and ends the
        // test.
        ASSERT_FALSE(plate->projectPntToSurf(pnt, uvs[0]) || walls[i]->projectPntToSurf(pnt, uvs[1]));
        pnts.append({uvs[0], uvs[1]});
      }
      edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
      edge->set3DArc(i == 1);
      loop->append(edge, /*updateEnvelopes=*/false);
      // Has to be done for all walls before init, which follows the loop.
      ASSERT_EQ(helper.setFaceOffset(walls[i], i == 1 ? ofArc : ofLines), ERR_SUCCESS);
    }
    plate->updateEnvelope(/*updateLoops=*/true);
    ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
    OffsetBoundaryResult result;
    ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
    ASSERT_EQ(result.first.size(), 1);
    EXPECT_FALSE(result.first[0]->isOpen());
    // With d = ofLines the straight sides lie on x = d and y = d. They run from (d, d) to the
    // circle, which y = d meets at x = sqrt(r * r - d * d).
    double const r = 2 - ofArc, line = std::sqrt(r * r - ofLines * ofLines) - ofLines;
    // The arc loses asin(d / r) at either end. For r = 2 and d = 0.25 that leaves 2 * (1.5708 - 2
    // * 0.1253) = 2.640, and for d = -0.25 it grows to 3.643.
    double const arc = r * (HALF_PI - 2 * std::asin(ofLines / r));
    EXPECT_NEAR(result.first[0]->exactLengthSlowlyComputed(), 2 * line + arc, 1e-6);
  }
}

TEST(EdgeOffsetCurveTest, RunsAlongTheEdge) {
  Owner<Geometry> const box = makeBox({10, 8, 3});
  for (int i : {0, 1}) {
    Face const* const face = getFace(*box, i);
    Edge const* const edge = face->getFirstLoop()->first();
    XYZ ends[2], pnt, normal, found[2];
    // Evaluated from the face, so that ends[0] is where its loop enters the edge.
    for (int end : {0, 1}) ASSERT_EQ(edge->evalxyz(end, face, ends[end], nullptr, nullptr), ERR_SUCCESS);
    Face const* const wall = edge->getOtherFace(face);
    // The wall is flat and has the same normal everywhere, so any parameters will do.
    wall->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
    for (double sense : {1, -1}) {
      // One unit inside the wall. Turning the plane's normal round with sense must not turn the
      // curve, which has to run like the edge and be just as long.
      Plane const moved(normal * sense, ends[0] - normal);
      Owner<GCurve> const curve(getCurveOffsetFromEdge(&moved, edge, face));
      ASSERT_TRUE(curve);
      curve->getEnds(found[0], found[1]);
      for (int end : {0, 1}) EXPECT_TRUE(almostEqual(found[end], ends[end] - normal));
    }
    EXPECT_FALSE(getCurveOffsetFromEdge(/*offsetSurface=*/nullptr, edge, face));
    // The opposite face is parallel to this one, so the two never meet and there is no curve.
    EXPECT_FALSE(getCurveOffsetFromEdge(getFace(*box, 1 - i)->getSurface(), edge, face));
  }
}

// A wall below y = 0 that is turned about the middle of its upper edge.
TEST(EdgeOffsetCurveTest, FreeFormSides) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {10, 8})});
  Face* const face = getFace(*sheet, 0);
  // At x = 0 the lower edge lies 0.5 to one side, at x = 10 as far to the other, and at x = 5 the
  // wall is upright. The slope changes along the edge, so no plane or cylinder could replace this
  // wall.
  GLine const top(ORIGIN, X * 10), bottom(XYZ(0, 0.5, -3), XYZ(10, -0.5, -3));
  auto* const surface = new RuledSurf(&top, nullptr, &bottom, nullptr);
  surface->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  Face wall(/*hist=*/nullptr, surface, /*geom=*/nullptr, /*normalFlipped=*/true);
  Edge const* const edge = face->getFirstLoop()->first();
  crs::Map<Edge const*, Face*> const sideFaces = {{edge, &wall}};
  OffsetBoundaryBySideFaceHelper helper(face, sheet.get(), false);
  ASSERT_EQ(helper.setFaceOffset(&wall, 1), ERR_SUCCESS);
  ASSERT_EQ(helper.init(&sideFaces, /*computeNow=*/false), ERR_SUCCESS);
  GCurve* made = nullptr;
  double distance = 0;
  // Takes an edge of the helper's own face, whereas sideFaces is keyed by the edges of the face
  // that was passed in. The curve it makes belongs to the caller.
  ASSERT_EQ(helper.getOffsetCurve(*helper.getFace()->getFirstLoop()->first(), &made, &distance), ERR_SUCCESS);
  Owner<GCurve> const curve(made);
  EXPECT_EQ(distance, 1);
  for (double t : {0.3, 0.5, 0.7}) {
    XYZ pnt;
    UV uv;
    double dist;
    curve->evaluate(/*normalized=*/true, t, pnt);
    EXPECT_NEAR(pnt.z, 0, 1e-6);
    EXPECT_GT(pnt.y, 0);
    ASSERT_EQ(surface->projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
    // The curve must keep its distance from the whole surface, not just from the edge. The bound
    // is looser than for z, where the curve has to lie on the sheet.
    EXPECT_NEAR(dist, 1, 1e-3);
  }
}

// The apex of the cone lies next to the face, so that the hyperbola bends by less than the vertex tolerance.
TEST(EdgeOffsetCurveTest, AlmostStraightCurvesOnFlatFacesAreLines) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({1, 2}, {3, 6})});
  Face* const face = getFace(*sheet, 0);
  // The axis runs along Y, 0.001 above the sheet, so the cut is x * x = (y * tan(0.6))^2 - 1e-6.
  // At y = 2 this differs from the straight line x = y * tan(0.6) by less than 4e-7, and further
  // out by even less.
  ConeSurf cone(X, Z, Y, XYZ(0, 0, 1e-3), 0.6);
  // Starts at v = 1, away from the apex at v = 0, so only one half of the cone takes part.
  cone.setEnvelope(Envelope(UV(-1, 1), UV(1, 9)));
  Owner<GCurve> const curve(getCurveOffsetFromEdge(&cone, face->getFirstLoop()->last(), face));
  ASSERT_TRUE(curve);
  EXPECT_EQ(curve->curveType(), GCT_LINE);
}

// The wall through the first side of a cone's inner face lies behind that. A hyperbola next to it is in front of the wall.
TEST(EdgeOffsetCurveTest, PlanesMeetConesBesideTheirWalls) {
  Owner<Geometry> const cone = makePatch(Owner<Surface>(new ConeSurf(X, Y, Z, ORIGIN, 0.7)), UV(0, 2), UV(1.5, 5));
  Face* const face = getFace(*cone, 0);
  crs::Map<Edge const*, Face*> sideFaces;
  Face wall(/*hist=*/nullptr, new Plane(-Y, ORIGIN), /*geom=*/nullptr, /*normalFlipped=*/false);
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    XYZ ends[2];
    for (int end : {0, 1}) ASSERT_EQ(it.data()->evalxyz(end, face, ends[end], nullptr, nullptr), ERR_SUCCESS);
    // Keeps only the side at u = 0, which lies in the plane y = 0. The arcs have just one end
    // there and the side at u = 1.5 has none.
    if (std::abs(ends[0].y) + std::abs(ends[1].y) > 1e-9) continue;
    sideFaces[it.data()] = &wall;
    for (XYZ const& pnt : {ends[0], ends[1], ends[0] + X, ends[1] + X}) {
      UV uv;
      ASSERT_EQ(wall.projectPntToSurf(pnt, uv), ERR_SUCCESS);
      // The wall has no loops from which its extent could follow, so its envelope is grown to take
      // in the edge and a strip one unit beside it.
      wall.updateEnvelopeForPnt(uv);
    }
  }
  ASSERT_EQ(sideFaces.size(), 1u);
  // The moved wall is y = wanted. The face begins at a radius of 2 * sin(0.7) = 1.288, so y = 1.2
  // still cuts that circle, near x = 0.47, where the hyperbola bends clearly.
  for (double wanted : {0.01, 1.2}) {  // the hyperbola is almost straight, or not
    OffsetBoundaryBySideFaceHelper helper(face, cone.get(), false);
    ASSERT_EQ(helper.setFaceOffset(&wall, wanted), ERR_SUCCESS);
    ASSERT_EQ(helper.init(&sideFaces, /*computeNow=*/false), ERR_SUCCESS);
    int numCurves = 0;
    for (ConstEdgeLoopIter it(helper.getFace()); !it.isDone(); it.increment()) {
      GCurve* made = nullptr;
      double distance = 0;
      // The other edges have no side face to follow and give an error. They are skipped here, and
      // the count below makes sure that one curve did come out.
      if (helper.getOffsetCurve(*it.data(), &made, &distance)) continue;
      ++numCurves;
      Owner<GCurve> const curve(made);
      XYZ ends[2], middle;
      curve->getEnds(ends[0], ends[1]);
      for (XYZ const& end : ends) EXPECT_NEAR(end.y, wanted, 1e-2);
      // The lower end has to reach below z = 1.53, past the start of the face, or the curve would
      // stop short of the neighbouring edge.
      EXPECT_LT(std::min(ends[0].z, ends[1].z), 2 * std::cos(0.7));  // where the face begins
      curve->evaluate(/*normalized=*/true, 0.5, middle);
      // At height z the cone has a radius of z * tan(0.7), so the middle of the curve must lie on
      // the cone itself and not on a chord between the ends.
      EXPECT_NEAR(std::hypot(middle.x, middle.y), middle.z * std::tan(0.7), 1e-7);
    }
    EXPECT_EQ(numCurves, 1);
  }
}

}
