/*
 * Runs findSurfaceC2Discontinuities over ruled, revolved, NURBS and planar surfaces and over null,
 * and compares the breaks it gives for u and v with a table. The sample curves are polylines, so
 * each expected parameter is the place of a corner. A ruled surface takes the breaks of both its
 * curves, each place listed once: 0.5 is a corner of both curves in the first case.
 */
#include "intersection/faceSplitting/SurfaceDiscontinuities.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSplitting/BrokenCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceKinds.h"

namespace {

Owner<Surface> withURange(Owner<Surface> surface, double u0, double u1) {
  surface->setEnvelope(Envelope(UV(u0, 0), UV(u1, 1)));
  return surface;
}

TEST(SurfaceDiscontinuitiesTest, BreaksOfEachKind) {
  Frame const frame = getObliqueFrame(/*leftHanded=*/false);
  Owner<GCurve> const half = makeBrokenCurve({{0, 0, 0}, {1, 0, 1}, {2, 0, 0}});
  Owner<GCurve> const quarters = makeBrokenCurve({{0, 3, 0}, {1, 3, 0}, {2, 3, 1}, {3, 3, 0}, {4, 3, -1}});
  Owner<GCurve> const meridian = makeBrokenCurve({{1, 0, 0}, {2, 0, 1}, {1, 0, 2}, {2, 0, 3}});
  GLine const line(XYZ(3, 0, -1), XYZ(1, 0, 2));
  Owner<Surface> upperPart = revolve(frame, *meridian);
  // Leaves out the corner at v = 1 and keeps the one at v = 2.
  upperPart->setEnvelope(Envelope(UV(0, 1.5), UV(1, 3)));
  struct {
    Owner<Surface> surface;
    std::vector<double> us, vs;
    Err err;
  } const cases[] = {
      {rule(frame, half.get(), quarters.get()), {0.25, 0.5}, {}, ERR_SUCCESS},  // the last three corners lie on a line
      {withURange(rule(frame, half.get(), quarters.get()), 0, 0.4), {0.25}, {}, ERR_SUCCESS},
      {rule(frame, nullptr, half.get()), {0.5}, {}, ERR_SUCCESS},
      {rule(frame, &line, half.get()), {0.5}, {}, ERR_SUCCESS},
      {rule(frame, &line, nullptr), {}, {}, ERR_NONE_FOUND},
      {revolve(frame, *meridian), {}, {1, 2}, ERR_SUCCESS},
      {std::move(upperPart), {}, {2}, ERR_SUCCESS},
      {revolve(frame, line), {}, {}, ERR_NONE_FOUND},
      {makeNurbsSurf(1, 1, {0, 0, 1, 1}, {0, 0, 2, 3, 3},
                     {{0, 0, 0}, {0, 1, 1}, {0, 2, 0}, {1, 0, 0}, {1, 1, 1}, {1, 2, 0}}),
       {},
       {2},
       ERR_SUCCESS},
      {Owner<Surface>(new Plane(XYZ(0, 0, 1), XYZ())), {}, {}, ERR_NONE_FOUND},
      {nullptr, {}, {}, ERR_BAD_ARGUMENTS},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double> params[2];
    // The 7 has to be gone afterwards, even where nothing is found or the surface is null, since
    // the sizes below count it.
    for (Arr<double>& values : params) values.append(7);
    EXPECT_EQ(findSurfaceC2Discontinuities(test.surface.get(), SplineContinuityToleranceInfo(), params,
                                           /*checkG2Continuity=*/false),
              test.err);
    for (int direction : {0, 1}) {
      std::vector<double> const& expected = direction == 0 ? test.us : test.vs;
      ASSERT_EQ(params[direction].size(), int(expected.size()));
      for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(params[direction][int(i)], expected[i], 1e-9);
    }
  }
}

}
