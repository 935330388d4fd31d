// Lines through a surface that has no closed forms, planes through its tangent planes, and its silhouettes.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/WavySurface.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Checks line intersections, silhouette directions and tangent plane cuts on a WavySurface, which
// supplies little more than evaluation and leaves these answers to Surface. The results are
// verified by evaluating them again: an intersection must give the same point on line and surface,
// and a direction the same vector on both surfaces. The cases also cover misses, the border and
// degenerate input.
TEST(SurfaceLineIntersectionTest, FindsEveryCrossing) {
  WavySurface const surface(3);
  // x is 2 u, so the border at u = 3 lies at x = 6.
  double const edge = 2 * WavySurface::HALF_EXTENT;
  // The line along the hills rises from z = 0.5 at x = -9 and crosses the hill of height 3 near x
  // = 0.4 and x = 5.85, just before the border.
  struct {
    char const* name;
    XYZ pnt, dir;
    int count;
  } const cases[] = {{"through a hill", XYZ(2, 0.5, 9), XYZ(0.1, 0.2, -1), 1},
                     {"along the hills", XYZ(-9, 0.1, 0.5), XYZ(1, 0, 0.01), 2},
                     {"just inside the border", XYZ(edge - 1e-5, 1, 9), XYZ(0, 0, -1), 1},
                     {"outside, within the vertex tolerance", XYZ(edge + 2e-5, 1, 9), XYZ(0, 0, -1), 1},
                     {"outside", XYZ(edge + 1e-3, 1, 9), XYZ(0, 0, -1), 0},
                     {"over it", XYZ(0, 0, 3.1), XYZ(1, 1, 0), 0}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    GLine const line(false, c.pnt, c.dir);
    bool found = false;
    Arr<double[2]> uvs;
    Arr<double> params;
    Arr<double[3]> pnts;
    ASSERT_EQ(surface.intersectWithLine(&line, false, false, &found, &uvs, &params, &pnts), ERR_SUCCESS);
    EXPECT_EQ(found, c.count > 0);
    ASSERT_EQ(uvs.size(), c.count);
    for (int i = 0; i < c.count; ++i) {
      XYZ onSurface, onLine;
      surface.evaluate(uvs[i], onSurface);
      line.evaluate(false, params[i], onLine);
      // Holds also for the hit 2e-5 outside the border, so its parameters must not be clamped to u
      // = 3.
      EXPECT_LT((onSurface - onLine).length(), 1e-9);
      EXPECT_LT((onSurface - XYZ(pnts[i])).length(), 1e-9);
    }
  }
}

TEST(SurfaceLineIntersectionTest, BoundsCountOnlyWhenAsked) {
  WavySurface const surface;
  struct {
    XYZ end;
    bool within;
    bool found;
  } const cases[] = {{XYZ(1, 0, 2), true, false}, {XYZ(1, 0, 2), false, true}, {XYZ(1, 0, -4), true, true}};
  for (auto const& c : cases) {
    GLine const line(XYZ(1, 0, 4), c.end);
    bool found = false;
    Arr<double> params;
    ASSERT_EQ(surface.intersectWithLine(&line, c.within, true, &found, nullptr, &params), ERR_SUCCESS);
    ASSERT_EQ(found, c.found);
    if (!found) continue;
    // The parameter is the fraction of the way from start to end. The surface lies at z = sin(0.5)
    // / 2 = 0.24, which gives 3.76 / 8 = 0.47 for the end at z = -4 and 3.76 / 2 = 1.88, beyond
    // the end, for z = 2.
    EXPECT_NEAR(params[0], (4 - std::sin(0.5) / 2) / (4 - c.end.z), 1e-9);
  }
}

TEST(SurfaceSilhouettesTest, NormalStaysAcrossTheViewAlongTheSilhouette) {
  for (bool const oriented : {true, false}) {
    WavySurface surface;
    surface.setOrientFlag(oriented);
    UV const uv(0.7, -0.4);
    XYZ P;
    double D1[2][3];
    surface.evaluate(uv, P, D1);
    for (UV const& along : {UV(1, 0), UV(0.3, -1), UV(-1, -2)}) {
      XYZ viewDir;  // grazes the surface
      vecLinCom(along.u, D1[0], along.v, D1[1], viewDir);
      for (bool const isPerspective : {false, true}) {
        // Places the eye so that its ray to P runs along viewDir, which makes P a silhouette point
        // in both projections.
        XYZ const eye = P - viewDir * 2;
        UV uvDir;
        ASSERT_EQ(isPerspective ? surface.findPerspectiveSilhouetteDir(eye, uv, uvDir)
                                : surface.findSilhouetteDir(viewDir, uv, uvDir),
                  ERR_SUCCESS);
        EXPECT_NEAR(vecLength2d(uvDir), 1, 1e-12);
        auto const getFacing = [&](double step) {
          XYZ Q, N;
          surface.evaluate(uv + uvDir * step, Q, nullptr, nullptr, N);
          return vecDot(N, isPerspective ? Q - eye : viewDir);
        };
        // The facing is zero on the silhouette, so its derivative along uvDir has to vanish. In
        // perspective the view direction changes with Q as well.
        EXPECT_NEAR((getFacing(1e-5) - getFacing(-1e-5)) / 2e-5, 0, 1e-8);
      }
    }
    UV uvDir;
    // An eye on the surface point itself has no view direction.
    EXPECT_EQ(surface.findPerspectiveSilhouetteDir(P, uv, uvDir), ERR_NONE_FOUND);
  }
}

TEST(SurfaceSilhouettesTest, PlanesCutTheTangentPlaneBothWays) {
  WavySurface const surface;
  UV const uv(0.7, -0.4);
  XYZ P, N;
  surface.evaluate(uv, P, nullptr, nullptr, N);
  Plane const plane(XYZ(1, 2, -1), P);
  Arr<EdgePntVec> vecs;
  ASSERT_EQ(surface.intersectTangentConeWithPlane(uv, &plane, &vecs), ERR_SUCCESS);
  // Two planes meet in a line, which leaves the point in two opposite directions.
  ASSERT_EQ(vecs.size(), 2);
  XYZ tangents[2];
  for (int i = 0; i < 2; ++i) {
    XYZ onPlane, planePnt;
    EXPECT_EQ(surface.evaluateVec(vecs[i].m_pnt[0], vecs[i].m_dir[0], tangents[i]), ERR_SUCCESS);
    EXPECT_EQ(plane.evaluateVec(vecs[i].m_pnt[1], vecs[i].m_dir[1], onPlane, planePnt), ERR_SUCCESS);
    EXPECT_LT((tangents[i] - onPlane).length(), 1e-12);
    EXPECT_LT((planePnt - P).length(), 1e-12);
  }
  EXPECT_LT((tangents[0] + tangents[1]).length(), 1e-12);
  // The plane now coincides with the tangent plane, so no direction stands out, and the earlier
  // results must be cleared.
  EXPECT_EQ(surface.intersectTangentConeWithPlane(uv, Owner<Plane>(new Plane(N, P)).get(), &vecs), ERR_SINGULAR);
  EXPECT_TRUE(vecs.empty());
}

}
