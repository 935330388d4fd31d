/*
 * Checks which surface makeSurface finds for a loop: a plane, a cylinder, a ruled surface or none.
 * The loops are built from lines and upright half circles, and the middle of each curve is then
 * projected to the surface to show that it follows the boundary between the corners too.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "curves/loops/LoopSamples.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/Surface.h"

namespace {

GCurve* makeLine(XYZ const& start, XYZ const& end) { return new GLine(start, end); }
// A half circle in a plane x = const or y = const, upwards from start to end.
GCurve* makeArch(XYZ const& start, XYZ const& end) {
  // The length must be taken before unit() scales x in place. From (0, 0, 0) to (2, 0, 0) this
  // gives centre (1, 0, 0), radius 1 and a top at (1, 0, 1).
  XYZ x = start - end;
  double const radius = 0.5 * x.length();
  (void)x.unit();
  double const range[2] = {0, PI};
  return new GArc((start + end) * 0.5, radius, x, Z_AXIS, range);
}

Owner<CurveLoop> makeLoop(std::initializer_list<GCurve*> curves) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (GCurve* curve : curves) loop->append(curve);
  return loop;
}

TEST(CurveLoopSurfaceTest, LoopsGetAPlaneOrARuledSurface) {
  XYZ const a(0, 0, 0), b(2, 0, 0), c(2, 4, 0), d(0, 4, 0), apex(1, 3, 5);
  struct {
    char const* name;
    Owner<CurveLoop> loop;
    int type;  // 0: there is no surface
  } const cases[] = {
      {"planar", makeRectangle(2, 3), SURF_TYPE_PLANE},
      {"vault", makeLoop({makeArch(a, b), makeLine(b, c), makeArch(c, d), makeLine(d, a)}), SURF_TYPE_CYLSURF},
      {"vault from a line", makeLoop({makeLine(b, c), makeArch(c, d), makeLine(d, a), makeArch(a, b)}),
       SURF_TYPE_CYLSURF},
      {"to a point", makeLoop({makeLine(b, apex), makeLine(apex, a), makeArch(a, b)}), SURF_TYPE_RULEDSURF},
      {"two arches and two lines at a corner",
       makeLoop({makeArch(a, b), makeArch(b, c), makeLine(c, d), makeLine(d, a)}), 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Surface> surface;
    EXPECT_EQ(test.loop->makeSurface(&surface, /*tols=*/nullptr, /*useStrata=*/false),
              test.type ? ERR_SUCCESS : ERR_FAILURE);
    ASSERT_EQ(surface ? surface->surfaceType() : 0, test.type);
    if (!surface) continue;
    for (Owner<GCurve> const& curve : test.loop->getCurves()) {
      XYZ middle;
      UV uv;
      // Starts above the limit, so a distance that was never written fails the check below.
      double dist = 1;
      curve->evaluate(/*normalized=*/true, 0.5, middle);
      EXPECT_EQ(surface->projectPntToSurf(middle, uv, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-6);
    }
  }
  Owner<Surface> surface;
  // The three points share a plane, but the chain is open.
  EXPECT_EQ(makeChain({a, b, c})->makeSurface(&surface, nullptr, false), ERR_FAILURE);
}

}
