/*
 * Checks curvatures, normal derivatives, surface intersections and parameter maps against finite
 * differences or known results. The parameterized cases run over each surface kind at one point,
 * taking positions and normals from the fixture and comparing formulas with small steps around it.
 * The others use spheres, cylinders and a plane whose answers can be worked out by hand, including
 * poles, where a derivative vanishes.
 */
#include "intersection/DifferentialGeometry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceKinds.h"

namespace {

class DifferentialGeometryTest : public testing::TestWithParam<SurfaceKind> {
 protected:
  void SetUp() override {
    m_surface = GetParam().make();
    // Two fifths of the way through each range: from 0 to 10 this gives 4, away from both the ends
    // and the middle.
    for (int i = 0; i < 2; ++i) m_uv[i] = 0.6 * GetParam().lo[i] + 0.4 * GetParam().hi[i];
  }
  XYZ pointAt(UV const& uv) const {
    XYZ pnt;
    m_surface->evaluate(uv, pnt);
    return pnt;
  }
  XYZ normalAt(UV const& uv) const {
    XYZ normal;
    m_surface->evaluate(uv, nullptr, nullptr, nullptr, normal);
    return normal;
  }

  Owner<Surface> m_surface;
  UV m_uv;
};

TEST_P(DifferentialGeometryTest, CurvaturesMatchDifferences) {
  double curvatures[2], dirs[2][3];
  ASSERT_EQ(computePrincipalCurvatures(m_surface.get(), m_uv, curvatures, nullptr, dirs), ERR_SUCCESS);
  EXPECT_NEAR(vecDot(dirs[0], dirs[1]), 0, 1e-9);
  // A positive volume means that the two directions and the normal form a right-handed system.
  EXPECT_GT(vecVolume(dirs[0], dirs[1], normalAt(m_uv)), 0);

  // The second difference is divided by the square of h, so a much smaller step would drown it in
  // rounding.
  double const h = 1e-4;
  for (UV const& uvDir : {UV(1, 0), UV(0, 2), UV(1, 0.5), UV(-0.7, 1)}) {
    XYZ const before = pointAt(m_uv - uvDir * h), here = pointAt(m_uv), after = pointAt(m_uv + uvDir * h);
    // For small h, bend is about h * h times the second derivative and step about h times the
    // first. Their quotient below is therefore free of h and of the length of uvDir.
    XYZ const bend = after + before - here * 2, step = (after - before) * 0.5;
    double curvature = 0;
    ASSERT_EQ(computeNormalCurvature(m_surface.get(), m_uv, uvDir, &curvature), ERR_SUCCESS);
    EXPECT_NEAR(curvature, vecDot(bend, normalAt(m_uv)) / vecDot(step, step), 1e-5);
    double const cosine = vecDot(step, dirs[0]) / step.length();
    // Euler's formula: the curvature in a direction is the mean of the principal ones, weighted by
    // the squared cosine and sine of its angle to the first. This needs dirs[0] to have unit
    // length.
    EXPECT_NEAR(curvature, curvatures[0] * cosine * cosine + curvatures[1] * (1 - cosine * cosine), 1e-6);
  }
}

TEST_P(DifferentialGeometryTest, NormalDerivativesMatchDifferences) {
  double const h = 1e-5;
  double D1[2][3], D2[2][2][3], normalDerivs[2][3];
  m_surface->evaluate(m_uv, nullptr, D1, D2);
  ASSERT_EQ(computeSurfaceNormalDerivatives(D1, D2, normalAt(m_uv), normalDerivs), ERR_SUCCESS);
  UV const steps[2] = {UV(h, 0), UV(0, h)};
  for (int i = 0; i < 2; ++i) {
    // A central difference, whose error shrinks with h squared, hence the tight bound below.
    XYZ const expected = (normalAt(m_uv + steps[i]) - normalAt(m_uv - steps[i])) * (0.5 / h);
    EXPECT_LT((XYZ(normalDerivs[i]) - expected).length(), 1e-8);
  }
}

INSTANTIATE_TEST_SUITE_P(All, DifferentialGeometryTest, testing::ValuesIn(getSurfaceKinds(/*withImported=*/true)),
                         [](auto const& info) { return info.param.name; });

// Near the poles of a large sphere the principal directions are lost in rounding; the curvatures aren't.
TEST(DifferentialGeometry, LargeSpheresCurveEverywhereAlike) {
  double const range[2] = {-HALF_PI, HALF_PI}, radius = 1000;
  Owner<Surface> const sphere =
      revolve(getObliqueFrame(false), GArc(XYZ(0, 0, 1), radius, XYZ(1, 0, 0), XYZ(0, 0, 1), range));
  for (int i = 0; i < 40; ++i)
    for (int j = 0; j < 40; ++j) {
      double curvatures[2];
      // The second parameter ends at 39 * 0.0392 = 1.5288, about 0.042 short of the pole at
      // HALF_PI.
      ASSERT_EQ(computePrincipalCurvatures(sphere.get(), UV(0.15 * i, 0.0392 * j), curvatures), ERR_SUCCESS);
      // Scaling by the radius makes the error relative, and the sign is ignored because it depends
      // on the side the normal points to.
      for (double const curvature : curvatures) EXPECT_NEAR(std::abs(curvature) * radius, 1, 1e-9);
    }
}

TEST(DifferentialGeometry, NormalTurnsThroughAPoleAsBeforeIt) {
  double const range[2] = {-HALF_PI, HALF_PI}, h = 1e-6;
  Owner<Surface> const sphere =
      revolve(getObliqueFrame(false), GArc(XYZ(0, 0, 1), 2, XYZ(1, 0, 0), XYZ(0, 0, 1), range));
  double D1[2][3], D2[2][2][3], normalDerivs[2][3];
  XYZ atPole, before;
  sphere->evaluate(UV(1, HALF_PI), nullptr, D1, D2, atPole);
  sphere->evaluate(UV(1, HALF_PI - h), nullptr, nullptr, nullptr, before);
  // At the pole the derivative along the first parameter vanishes, so the two derivatives span no
  // plane. The call still succeeds but must set this flag.
  bool degenerate = false;
  ASSERT_EQ(computeSurfaceNormalDerivatives(D1, D2, atPole, normalDerivs, &degenerate), ERR_SUCCESS);
  EXPECT_TRUE(degenerate);
  // The range ends at the pole, so the difference is taken from one side. Its error is of the
  // order of h, which calls for a looser bound.
  EXPECT_LT((XYZ(normalDerivs[1]) - (atPole - before) * (1 / h)).length(), 1e-5);
}

TEST(DifferentialGeometry, ZerosOfQuadraticForms) {
  // Coefficients of u * u, u * v and v * v. Opposite directions count as one zero: {1, 2, 1} is (u
  // + v) squared and has one, and {0, 3, 0} has the two axes. With 1e-12 the form is treated as v
  // * v, and the zero form is singular because each direction solves it.
  struct {
    double coeffs[3];
    Err err;
    int count;
  } const cases[] = {{{1, 0, -1}, ERR_SUCCESS, 2}, {{1, 2, 1}, ERR_SUCCESS, 1},     {{1, 0, 1}, ERR_SUCCESS, 0},
                     {{0, 3, 0}, ERR_SUCCESS, 2},  {{1e-12, 0, 1}, ERR_SUCCESS, 1}, {{0, 0, 0}, ERR_SINGULAR, 0}};
  for (auto const& c : cases) {
    UV zeros[2];
    // Starts at -1 to show that the count is set even on failure.
    int count = -1;
    EXPECT_EQ(findZerosOf2x2QuadForm(c.coeffs, zeros, &count), c.err);
    ASSERT_EQ(count, c.count);
    for (int i = 0; i < count; ++i) {
      EXPECT_NEAR(vecLength2d(zeros[i]), 1, 1e-12);
      EXPECT_NEAR(c.coeffs[0] * zeros[i].u * zeros[i].u + c.coeffs[1] * zeros[i].u * zeros[i].v +
                      c.coeffs[2] * zeros[i].v * zeros[i].v,
                  0, 1e-9);
    }
  }
}

TEST(DifferentialGeometry, CurvatureOfAnEllipseCutFromACylinder) {
  // Half axes 1 and sqrt(2): at the end of the longer one the curvature is sqrt(2), towards the centre.
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0), 1);
  Plane const plane(XYZ(-1, 0, 1), XYZ(0, 0, 0));
  // Both directions must stand for the same vector in space, (0, 3, 0) at the point (1, 0, 1). Its
  // length of 3 must not influence the curvature.
  double const onCylinder[2] = {0, 1}, cylinderDir[2] = {3, 0};
  double onPlane[2], planeDir[2];
  EXPECT_EQ(plane.projectPntToSurf(XYZ(1, 0, 1), onPlane), ERR_SUCCESS);
  EXPECT_EQ(plane.projectVec(onPlane, XYZ(0, 3, 0), planeDir), ERR_SUCCESS);
  EdgePntVec pntVec;
  pntVec.set(EdgePnt(onCylinder, onPlane), cylinderDir, planeDir);
  XYZ curvature;
  double onFirst = 0, onSecond = 0;
  ASSERT_EQ(computeCurvatureOfSurfInt(&cylinder, &plane, pntVec, TessEpsCntrl(), curvature, &onFirst, &onSecond),
            ERR_SUCCESS);
  EXPECT_LT((curvature - XYZ(-1, 0, -1)).length(), 1e-9);
  // These are the parts of the curvature within each surface's tangent plane. Of (-1, 0, -1) the
  // cylinder's plane at x = 1 holds only the z part, of length 1, while the cutting plane holds
  // all of it, sqrt(2).
  EXPECT_NEAR(std::abs(onFirst), 1, 1e-9);
  EXPECT_NEAR(std::abs(onSecond), std::sqrt(2.0), 1e-9);
}

TEST(DifferentialGeometry, ParameterMapAtACommonPoint) {
  Frame const frame = getObliqueFrame(false);
  CylSurf const first(frame.m_x, frame.m_y, frame.m_z, frame.m_origin, 2);
  // The same cylinder with its angle running the other way and its base shifted along the axis.
  // The map is therefore linear everywhere, so it can be checked at (1.4, 5), far from the common
  // point (1, 3).
  CylSurf const second(frame.m_y, frame.m_x, -frame.m_z, frame.m_origin + frame.m_z, 2);
  UV const uv1(1, 3);
  UV uv2, mapped(1.4, 5), expected;
  XYZ pnt, D1[2], D2[2];
  // The cast relies on XYZ being three doubles in a row.
  first.evaluate(uv1, pnt, reinterpret_cast<double(*)[3]>(D1));
  EXPECT_EQ(second.projectPntToSurf(pnt, uv2), ERR_SUCCESS);
  second.evaluate(uv2, nullptr, reinterpret_cast<double(*)[3]>(D2));
  TrfUV map;
  ASSERT_EQ(computeUVTransformBetweenSurfsAtPnt(uv1, D1[0], D1[1], uv2, D2[0], D2[1], &map), ERR_SUCCESS);
  // Must come before transformPoint, which overwrites mapped.
  first.evaluate(mapped, pnt);
  EXPECT_EQ(map.transformPoint(mapped), ERR_SUCCESS);
  EXPECT_EQ(second.projectPntToSurf(pnt, expected), ERR_SUCCESS);
  // Angles agree only up to full turns, so the expected one is first brought next to the mapped
  // one.
  EXPECT_NEAR(mapped.u, putInRange(expected.u, mapped.u, TWO_PI), 1e-9);
  EXPECT_NEAR(mapped.v, expected.v, 1e-9);
}

}
