/*
 * Checks projections of curves onto a plane against a formula: a point moves along the direction
 * until its distance from the plane is zero. One test runs for each sample curve with four
 * pairings of range and direction, and holds both the list of samples and the image curve against
 * that formula. The other feeds lines to a ground plane, mostly in ways that are refused, and
 * counts the reports left behind.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSamples.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Nearly square to the axis of the sampled helix, which would cross itself seen more from above.
XYZ const NORMAL(0.8, -0.6, 0.1), SLANTED(0.9, -0.5, 0.1);

class PlaneProjectionTest : public testing::TestWithParam<CurveSample> {};

TEST_P(PlaneProjectionTest, SamplesAndCurveLieWhereTheDirectionLeads) {
  Owner<GCurve> const curve = GetParam().make();
  Plane const plane(NORMAL, XYZ(2, 1, 5));
  XYZ const normal = plane.getNorm();
  double const stretch[2] = {curve->rawParam(0.2), curve->rawParam(0.7)};
  // A null range stands for the curve's own extent, a null direction for the plane's normal.
  double const* const ranges[2] = {nullptr, stretch};
  double const* const dirs[2] = {nullptr, SLANTED};
  for (double const* range : ranges)
    for (double const* dir : dirs) {
      auto const project = [&](XYZ const& pnt) {
        XYZ const along = dir ? XYZ(dir) : normal;
        // The dot product with the normal gives the height above the plane, and the divisor tells
        // how much height one step along the direction loses. Straight down the unit normal it is
        // 1.
        return pnt - along * (vecDot(normal, pnt - plane.getOrigin()) / vecDot(normal, along));
      };
      Arr<double[2]> uvs;
      Arr<double> params;
      bool isArc = true;
      Owner<GCurve> image;
      ASSERT_EQ(plane.projectCurve(curve.get(), range, dir, TessEpsCntrl(), &uvs, &params, &isArc, &image),
                ERR_SUCCESS);
      ASSERT_EQ(uvs.size(), params.size());
      for (int i = 0; i < uvs.size(); ++i) {
        XYZ pnt, onPlane;
        curve->evaluate(false, params[i], pnt);
        plane.evaluate(uvs[i], onPlane);
        ASSERT_LT((project(pnt) - onPlane).length(), 1e-9);
      }

      // Only the copy gets bounds, since the samples above are raw parameters of the curve as it
      // was made.
      Owner<GCurve> const piece = curve->copy();
      piece->boundCurve(range);
      EXPECT_EQ(params.front(), piece->getEndParam(0));
      EXPECT_EQ(params.back(), piece->getEndParam(1));
      // A helix is held to the vertex tolerance only, the other curves to 1e-9.
      double const tol = curve->curveType() == GCT_HELIX ? TessDefaults::VertexEps : 1e-9;
      for (int i = 0; i <= 20; ++i) {
        XYZ pnt, onImage;
        piece->evaluate(true, i / 20.0, pnt);
        image->evaluate(true, i / 20.0, onImage);
        ASSERT_LT((project(pnt) - onImage).length(), tol) << i;
      }
      EXPECT_EQ(isArc, image->curveType() == GCT_ARC);
    }
}

INSTANTIATE_TEST_SUITE_P(All, PlaneProjectionTest, testing::ValuesIn(CURVE_SAMPLES),
                         [](auto const& info) { return info.param.name; });

TEST(PlaneProjection, RefusedRequests) {
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  GLine const line(XYZ(0, 0, 1), XYZ(3, 0, 2)), upright(XYZ(0, 0, 1), XYZ(0, 0, 2));
  double const inverted[2] = {2, 1};
  // It rises by 0.0008 per unit of length: too flat for samples, yet enough for the image of a
  // line.
  XYZ const grazing(1, 0, 0.0008);
  Arr<double[2]> uvs;
  Arr<double> params;
  Owner<GCurve> image;
  TessEpsCntrl const tols;
  DbgReportCapture reports;
  EXPECT_EQ(ground.projectCurve(&line, nullptr, grazing, tols, &uvs), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(ground.projectCurve(&line, inverted, nullptr, tols, &uvs), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(ground.projectCurve(&line, nullptr, nullptr, tols, nullptr, &params, nullptr, &image), ERR_BAD_ARGUMENTS);
  // The line runs along the normal, so its image would shrink to the point (0, 0, 0).
  EXPECT_EQ(ground.projectCurve(&upright, nullptr, nullptr, tols, &uvs, nullptr, nullptr, &image), ERR_FAILURE);
  // The image of a line needs no samples.
  EXPECT_EQ(ground.projectCurve(&line, nullptr, grazing, tols, nullptr, nullptr, nullptr, &image), ERR_SUCCESS);
  EXPECT_EQ(reports.count("projecting parallel to plane."), 1);
  EXPECT_EQ(reports.count("Inverted curve bounds"), 1);
  EXPECT_EQ(reports.count("Invalid input for Plane::projectCurve"), 1);
}

}
