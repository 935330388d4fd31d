/*
 * Looks for the place on an edge that is nearest to a point, given either in space or by its
 * parameters on a face. The answer is a distance and a parameter along the stored points, held
 * between 0 and 1 when the point lies past an end. Searches go through a curve kept in a cache
 * record, or along the stored points where there is no such curve. Arcs, a straight box edge and a
 * saddle curve serve as samples, since their answers follow from simple formulas.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"

namespace {

// An edge that no simple curve fits: where a cylinder of radius 2 about x leaves one of radius 1 about z.
Edge* addSaddle(Geometry& geom, bool isFlipped) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  auto* const pipe = new Face(/*hist=*/nullptr, new CylSurf(x, y, z, XYZ(), 1), &geom, /*normalFlipped=*/false);
  auto* const roof = new Face(/*hist=*/nullptr, new CylSurf(z, -y, x, XYZ(), 2), &geom, /*normalFlipped=*/false);
  auto* const edge = new Edge(&geom, /*hist=*/nullptr, pipe, roof, isFlipped, /*is3DArc=*/false);
  for (int i = 0; i <= 40; ++i) {
    // The height solves y^2 + z^2 = 4 for y = sin(u). The roof measures its angle from z towards
    // -y, so y is -2 * sin(angle), hence the minus before asin. The 41 points go evenly from -1.5
    // to 1.5.
    double const u = -1.5 + i * 0.075, height = std::sqrt(4 - std::sin(u) * std::sin(u));
    EXPECT_EQ(edge->addEdgePnt(EdgePnt(UV(u, height), UV(-std::asin(std::sin(u) / 2), std::cos(u))),
                               /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/true),
              ERR_SUCCESS);
  }
  return edge;
}

TEST(EdgeProjection, findsTheNearestPlaceOfAnArc) {
  // The arc leads from (2, 0, 0) at t = 0 to (0, 2, 0) at t = 1. Past its ends the nearer one
  // wins: (-1, -2, 0) is sqrt(13) from the start and sqrt(17) from the end. Where all places tie,
  // the start is expected.
  struct {
    XYZ pnt;
    double t, dist;
  } const cases[] = {
      {{3, 3, 0}, 0.5, 2.242641},     {{1, 1, 0}, 0.5, 0.585786}, {{5, -1, 0}, 0, 3.162278},
      {{-1, 5, 0}, 1, 3.162278},      {{2, 0, 1}, 0, 1},          {{-1, -2, 0}, 0, std::sqrt(13.0)},
      {{0, 0, 1}, 0, std::sqrt(5.0)},  // equally far from all of it
  };
  for (bool const isFlipped : {false, true}) {
    for (int const missing : {-1, 0, 1}) {
      Geometry geom{TessEpsCntrl()};
      Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
      if (missing >= 0) edge->setFace(missing, nullptr);
      EdgeProjectPntCurveCacheInfo cache, noCurve;
      // The record already names this edge, so no curve is made for it, which the last check of
      // the round confirms.
      noCurve.m_pEdge = edge;  // leaves the search along the stored points
      for (auto const& c : cases) {
        SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << ", no face " << missing << ": " << c.pnt.x);
        double t = 7, dist = 7;
        EdgePnt pnt;
        ASSERT_EQ(edge->projectPnt(c.pnt, &t, &pnt, &dist), ERR_SUCCESS);
        EXPECT_NEAR(t, c.t, 1e-6);
        EXPECT_NEAR(dist, c.dist, 1e-6);
        if (missing != 1) EXPECT_NEAR(pnt[1][0], c.t * HALF_PI, 1e-6);

        // This plane goes through the point at its own height, so the point has parameters on a
        // face that does not belong to the edge.
        Face const across(/*hist=*/nullptr, new Plane(XYZ(0, 0, 1), c.pnt), /*geom=*/nullptr, false);
        for (EdgeProjectPntCurveCacheInfo* record : {&cache, &noCurve}) {
          UV uv;
          ASSERT_EQ(across.projectPntToSurf(c.pnt, uv), ERR_SUCCESS);
          ASSERT_EQ(edge->projectUVPnt(&across, uv, &t, &dist, record), ERR_SUCCESS);
          EXPECT_NEAR(t, c.t, 1e-6);
          EXPECT_NEAR(dist, c.dist, 1e-6);
        }
      }
      EXPECT_TRUE(cache.m_pCurve);
      EXPECT_FALSE(noCurve.m_pCurve);
    }
  }
}

TEST(EdgeProjection, searchesEdgesWithoutACurve) {
  for (bool const isFlipped : {false, true}) {
    Geometry geom{TessEpsCntrl()};
    Edge* const edge = addSaddle(geom, isFlipped);
    for (double const u : {-1.5, -0.7, 0.01, 1.234}) {
      SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << ", at " << u);
      XYZ const place(std::cos(u), std::sin(u), std::sqrt(4 - std::sin(u) * std::sin(u)));
      double t = 7, dist = 7;
      EdgePnt pnt;
      ASSERT_EQ(edge->projectPnt(place, &t, &pnt, &dist), ERR_SUCCESS);
      // The stored points are even in u, and so is t: -0.7 gives 0.8 / 3, about 0.267, and -1.5 is
      // the start itself.
      EXPECT_NEAR(t, (u + 1.5) / 3, 1e-6);
      // Steps of 0.075 around a radius of 1 leave chords up to 7e-4 inside the curve, so
      // interpolation alone would not come this close.
      EXPECT_NEAR(dist, 0, 1e-9);
      for (int side : {0, 1}) {
        XYZ found;
        edge->getFace(side)->evaluate(pnt[side], found);
        EXPECT_LE(vecDist(found, place), 1e-9) << "side " << side;  // better than the stored run
      }
    }
  }
}

TEST(EdgeProjection, cacheServesOneEdge) {
  Geometry geom{TessEpsCntrl()};
  Edge *const edge = addQuarterCircle(geom, 2, /*isFlipped=*/false), *const other = addQuarterCircle(geom, 3, false);
  Face const* const plate = edge->getFace(0);
  EdgeProjectPntCurveCacheInfo cache;
  double dist = 0;
  DbgReportCapture reports;
  ASSERT_EQ(edge->projectUVPnt(plate, UV(3, 3), nullptr, &dist, &cache), ERR_SUCCESS);
  EXPECT_EQ(reports.get().size(), 0);
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(other->projectUVPnt(plate, UV(3, 3), nullptr, &dist, &cache), ERR_SUCCESS);
    // The curve of the first edge would give 2.243 here, one more than the right value. The
    // mismatch is reported once: the count is still 1 after the second call.
    EXPECT_NEAR(dist, std::sqrt(18.0) - 3, 1e-9);
    EXPECT_EQ(reports.count("refers to another edge"), 1);
  }
}

TEST(EdgeProjection, straightEdgesEndAtTheirPoints) {
  Owner<Geometry> const box = makeBox({4, 1, 1});
  Edge const* const edge = getFace(*box, 2)->getFirstLoop()->first();
  XYZ start, end;
  ASSERT_EQ(edge->getEndsXyz(start, end), ERR_SUCCESS);
  for (double const t : {-0.5, 0.0, 0.25, 1.0, 2.0}) {
    // The foot lies at t on the line through the edge, and the point 3 units across from it. For t
    // = 2 the end is 4 units back, so the distance is hypot(3, 4) = 5.
    XYZ const foot = start + (end - start) * t;
    double const clamped = std::clamp(t, 0.0, 1.0);
    double found = 7, dist = 7;
    EdgePnt pnt;
    ASSERT_EQ(edge->projectPnt(foot + XYZ(0, -3, 0), &found, &pnt, &dist), ERR_SUCCESS);
    EXPECT_NEAR(found, clamped, 1e-12);
    EXPECT_NEAR(dist, std::hypot(3, (t - clamped) * 4), 1e-12);
  }
  double found = 7, dist = 7;
  DbgReportCapture reports;
  // A call without a point sets the distance to 0 but leaves the parameter as it was.
  EXPECT_EQ(edge->projectPnt(nullptr, &found, nullptr, &dist), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for Edge::projectPnt."), 1);
  EXPECT_EQ(dist, 0);
  EXPECT_EQ(found, 7);
}

}
