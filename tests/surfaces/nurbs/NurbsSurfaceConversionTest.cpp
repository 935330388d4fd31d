// Imported NURBS surfaces become surfaces of other kinds that have the same points and the same normals.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/NurbsSamples.h"
#include "surfaces/parameters/SurfParamTrf.h"

namespace {

// At the parameters that the map gives, over the surface's domain. Normals are compared inside it, away from poles.
void expectSame(TempImportNurbsSurf const& nurbs, Surface const& other, SurfParamTrf const& trf,
                double tol = TessEpsCntrl().getVertexEps()) {
  // A failed assertion in here ends only this helper, and the caller goes on with its next check.
  // The call has to be given usedEnvelope, but nothing reads it.
  Envelope domain;
  bool usedEnvelope;
  ASSERT_EQ(nurbs.getEnvelopeOrKnotDomain(&domain, &usedEnvelope), ERR_SUCCESS);
  // Ten samples each way, borders included: lerp returns its end value exactly at 9 / 9 = 1, so no
  // sample falls outside the domain.
  constexpr int N = 9;
  for (int i = 0; i <= N; ++i)
    for (int j = 0; j <= N; ++j) {
      UV const uv(std::lerp(domain[0][0], domain[1][0], double(i) / N),
                  std::lerp(domain[0][1], domain[1][1], double(j) / N));
      UV mapped;
      ASSERT_EQ(trf.transformSurfParamSpacePoint(uv, mapped), ERR_SUCCESS);
      XYZ p, q, normal, otherNormal;
      nurbs.evaluate(uv, p);
      other.evaluate(mapped, q);
      EXPECT_LT((p - q).length(), tol) << uv.u << ' ' << uv.v;
      // True where i or j is 0 or 9, which leaves 64 of the 100 samples for the normals.
      if (i % N == 0 || j % N == 0) continue;
      nurbs.evaluate(uv, nullptr, nullptr, nullptr, normal);
      other.evaluate(mapped, nullptr, nullptr, nullptr, otherNormal);
      // Opposite unit normals differ by 2, so a lost orientation fails here too.
      EXPECT_LT((normal - otherNormal).length(), 1e-3) << uv.u << ' ' << uv.v;
    }
}

// Scaling the control points scales the surface itself, because its points are weighted means of
// them, so knots and weights can stay. A circle of radius 2 becomes an ellipse with half axes 2
// and 4.
Owner<TempImportNurbsSurf> stretchAlongY(TempImportNurbsSurf const& surface) {
  Owner<NurbsSurfaceData> const data = surface.obtainNurbsSurfaceData();
  Arr<XYZ> pnts = data->getControlPoints();
  for (XYZ& pnt : pnts) pnt.y *= 2;
  return TempImportNurbsSurf::create(*NurbsSurfaceData::create(data->getDegreeU(), data->getDegreeV(),
                                                               data->getKnotsU(), data->getKnotsV(), pnts,
                                                               data->getWeights(), data->getReverseOrientation()));
}

// A 4 by 4 net, spread evenly between the corners of a skew quadrilateral.
Owner<TempImportNurbsSurf> makeBilinear(std::vector<double> const& weights, bool reverse = false) {
  // Without weights, evenly spaced cubic control points give x = 3u / 2, y = 3v / 2 and z = x * y
  // / 3, so the corner at u = v = 2 is (3, 3, 3).
  std::vector<XYZ> pnts;
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) pnts.push_back(XYZ(i, j, i * j / 3.0));
  std::vector<double> const knots = {0, 0, 0, 0, 2, 2, 2, 2};
  return makeNurbsSurf(3, 3, knots, knots, pnts, weights, reverse);
}

// The products come in the order of a net, with b fastest: {1, 2} and {1, 3} give {1, 3, 2, 6}.
// Such weights change the speed in u and in v independently of each other.
std::vector<double> multiply(std::vector<double> const& a, std::vector<double> const& b) {
  std::vector<double> products;
  for (double const x : a)
    for (double const y : b) products.push_back(x * y);
  return products;
}

// Between cubic curves, one in the plane z = 0, or between it and a point.
Owner<TempImportNurbsSurf> makeRuled(bool alongU, bool toPoint, std::vector<double> const& weights = {}) {
  std::vector<XYZ> const rows[2] = {{XYZ(0, 0, 0), XYZ(1, 1, 0), XYZ(2, -1, 0), XYZ(3, 0, 0), XYZ(5, 1, 0)},
                                    {XYZ(0, 0, 3), XYZ(1, 0, 3), XYZ(2, 2, 4), XYZ(4, 0, 3), XYZ(5, 0, 3)}};
  std::vector<double> const knots = {0, 0, 0, 0, 1, 2, 2, 2, 2};
  std::vector<XYZ> pnts;
  for (int k = 0; k < 10; ++k) {
    // The index that is fastest depends on the direction. For k = 7 this is point 2 of row 1 along
    // u, but point 3 of row 1 along v.
    int const row = alongU ? k / 5 : k % 2, i = alongU ? k % 5 : k / 2;
    // Five control points in one place leave the second curve without length.
    pnts.push_back(toPoint && row == 1 ? XYZ(1, 1, 5) : rows[row][i]);
  }
  // The straight direction runs from -1 to 3, so a map that took it for 0 to 1 would be noticed.
  return alongU ? makeNurbsSurf(1, 3, {-1, -1, 3, 3}, knots, pnts, weights)
                : makeNurbsSurf(3, 1, knots, {-1, -1, 3, 3}, pnts, weights);
}

// Each case is simplified whole and then again with an envelope, and both results are compared
// with the import through the map that came with them.
TEST(NurbsSurfaceConversionTest, FindsTheSurfaceBehindTheNet) {
  NurbsProfile const upright = getNurbsLine(XYZ(2, 0, 0), XYZ(2, 0, 3)),
                     slanted = getNurbsLine(XYZ(0, 0, 0), XYZ(2, 0, 3));
  NurbsProfile const wavy = {3, {0, 0, 0, 0, 1, 1, 1, 1}, {XYZ(2, 0, 0), XYZ(3, 0, 1), XYZ(1, 0, 2), XYZ(2, 0, 3)}};
  // The first and last control points coincide and their neighbours lie 1 above and 1 below them,
  // so the section closes without a corner.
  NurbsProfile const closedSpline = {
      3,
      {0, 0, 0, 0, 1, 2, 3, 3, 3, 3},
      {XYZ(3, 0, 0), XYZ(3, 0, 1), XYZ(2, 0, 2), XYZ(1, 0, 0), XYZ(3, 0, -1), XYZ(3, 0, 0)}};
  // Spheres and tori are expected as general surfaces of revolution. The stretched tube is no
  // cylinder any more, but straight lines still join its two ends, so it counts as ruled.
  struct {
    char const* name;
    Owner<TempImportNurbsSurf> surface;
    SurfaceType expected;
  } const cases[] = {
      {"cylinder", makeRevolvedNurbsSurf(upright, 1), SURF_TYPE_CYLSURF},
      {"full cylinder", makeRevolvedNurbsSurf(upright, 4, true), SURF_TYPE_CYLSURF},
      {"cylinder from outside", makeRevolvedNurbsSurf(upright, 3, true, true), SURF_TYPE_CYLSURF},
      {"cone", makeRevolvedNurbsSurf(slanted, 2), SURF_TYPE_CONESURF},
      {"sphere", makeRevolvedNurbsSurf(getNurbsHalfCircle(0), 2), SURF_TYPE_SURFREV},
      {"sphere from outside", makeRevolvedNurbsSurf(getNurbsHalfCircle(0), 4, true, true), SURF_TYPE_SURFREV},
      {"torus", makeRevolvedNurbsSurf(getNurbsHalfCircle(5), 3), SURF_TYPE_SURFREV},
      {"closed torus", makeRevolvedNurbsSurf(getNurbsCircle(5), 3), SURF_TYPE_SURFREV},
      {"ring with a free section", makeRevolvedNurbsSurf(closedSpline, 3), SURF_TYPE_SURFREV},
      {"vase", makeRevolvedNurbsSurf(wavy, 3, true), SURF_TYPE_SURFREV},
      {"elliptic tube", stretchAlongY(*makeRevolvedNurbsSurf(upright, 4, true, true)), SURF_TYPE_RULEDSURF},
      {"ruled along v", makeRuled(false, false), SURF_TYPE_RULEDSURF},
      {"ruled along u", makeRuled(true, false), SURF_TYPE_RULEDSURF},
      {"ruled to a point", makeRuled(true, true), SURF_TYPE_RULEDSURF},
      {"bilinear", makeBilinear({}), SURF_TYPE_RULEDSURF},
      {"bilinear from below, with weights", makeBilinear(multiply({1, 2, 1, 3}, {1, 1, 4, 1}), true),
       SURF_TYPE_RULEDSURF},
  };
  // The check of maps that a debug mode asks for must agree.
  DebugModes::DebugMode const& validates = *DebugModes::find("ValidateSurfParamTrfForNurbsSurf");
  validates.set(true);
  // Lives across the whole loop, so the count at the end covers every case.
  DbgReportCapture const reports;
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<SurfParamTrf> trf;
    Owner<Surface> simplified = simplifySurface(*c.surface, true, &trf);
    EXPECT_TRUE(simplified);
    // Goes on to the next case instead of ending the test, so one failure doesn't hide the others.
    if (!simplified) continue;
    EXPECT_EQ(simplified->surfaceType(), c.expected);
    EXPECT_FALSE(simplified->isEnvelopeSet());
    ASSERT_TRUE(trf);
    expectSame(*c.surface, *simplified, *trf);

    // A part of the domain goes over with the surface, whether the map is asked for or not.
    double domain[2][2];
    ASSERT_EQ(c.surface->getKnotDomain(domain), ERR_SUCCESS);
    // The four fractions differ, so swapped or reversed parameters can't pass unnoticed. The full
    // cylinder has the domain 0 to 1 by 0 to 4 and gets the part from (0.2, 0.4) to (0.7, 3.2).
    UV const low(std::lerp(domain[0][0], domain[1][0], 0.2), std::lerp(domain[0][1], domain[1][1], 0.1));
    UV const high(std::lerp(domain[0][0], domain[1][0], 0.7), std::lerp(domain[0][1], domain[1][1], 0.8));
    c.surface->setEnvelope(Envelope(low, high));
    simplified = simplifySurface(*c.surface, true, &trf);
    ASSERT_TRUE(simplified && trf);
    expectSame(*c.surface, *simplified, *trf);
    UV corner;
    // The map may reverse a direction, which would make the image of low the larger one. Growing
    // an envelope around both images puts them in order before the comparison.
    Envelope env, expected;
    for (UV const& uv : {low, high}) {
      ASSERT_EQ(trf->transformSurfParamSpacePoint(uv, corner), ERR_SUCCESS);
      expected.updateEnvelopeForPnt(corner);
    }
    // The first surface was made together with a map, the second without one. Moving is possible
    // only here, after the last other use of simplified.
    for (Owner<Surface> const& surface : {std::move(simplified), simplifySurface(*c.surface, true)}) {
      ASSERT_EQ(surface->getEnvelope(&env), ERR_SUCCESS);
      // Cylinders and cones keep the whole length of the profile.
      bool const keepsLength = c.expected == SURF_TYPE_CYLSURF || c.expected == SURF_TYPE_CONESURF;
      // With a limit of 1 only the first parameter is compared.
      for (int i = 0; i < (keepsLength ? 1 : 2); ++i) {
        EXPECT_NEAR(env[0][i], expected[0][i], 1e-9);
        EXPECT_NEAR(env[1][i], expected[1][i], 1e-9);
      }
    }
  }
  validates.set(false);
  EXPECT_EQ(reports.count("Invalid SurfParamTrf"), 0);
}

TEST(NurbsSurfaceConversionTest, PlanesHaveTheNormalButNoMap) {
  // A folded-in net that is no parallelogram.
  std::vector<XYZ> const pnts = {XYZ(0, 0, 1), XYZ(0, 2, 1), XYZ(0, 5, 1), XYZ(1, 0, 1), XYZ(1, 2, 1),
                                 XYZ(2, 4, 1), XYZ(4, 0, 1), XYZ(3, 1, 1), XYZ(4, 4, 1)};
  // In the net u runs along x and v along y, so the normal is +z, and reversing must turn it to
  // -z.
  for (bool const reverse : {false, true}) {
    Owner<TempImportNurbsSurf> const surface =
        makeNurbsSurf(2, 2, {0, 0, 0, 1, 1, 1}, {0, 0, 0, 1, 1, 1}, pnts, {}, reverse);
    Owner<SurfParamTrf> trf;
    Owner<Surface> const plane = simplifySurface(*surface, true, &trf);
    ASSERT_TRUE(plane);
    EXPECT_EQ(plane->surfaceType(), SURF_TYPE_PLANE);
    // A plane is a success without a map, so a caller has to test the map separately from the
    // surface.
    EXPECT_FALSE(trf);
    XYZ N;
    // Any parameters will do, as a plane has the same normal everywhere.
    plane->evaluate(UV(), nullptr, nullptr, nullptr, N);
    EXPECT_LT((N - XYZ(0, 0, reverse ? -1 : 1)).length(), 1e-9);
  }
}

// Weights that pull the points of each row to other places make another surface of the same net.
TEST(NurbsSurfaceConversionTest, UnequalRowsOfWeightsAreNotMisread) {
  std::vector<double> weights(16, 1);
  // Row 1, point 1 of the 4 by 4 net. No product of a row factor and a column factor gives a
  // single 3 among ones.
  weights[5] = 3;
  EXPECT_FALSE(makeBilinear(weights)->getSimplifiedSurface(true));
  // Shrinking keeps the 3 at index 5, which is now point 2 of the second curve, so the two curves
  // no longer have proportional weights.
  weights.resize(10);
  EXPECT_FALSE(makeRuled(false, false, weights)->getSimplifiedSurface(true));
  // These are a product, but the second curve weighs twice as much as the first. The middle
  // parameter of a ruling then lies two thirds of the way along, not halfway.
  weights = multiply({1, 1, 1, 1, 1}, {1, 2});  // along the rulings
  EXPECT_FALSE(makeRuled(false, false, weights)->getSimplifiedSurface(true));
}

// Each of the two parabolas passes for an arc, but not at the speed of the other.
TEST(NurbsSurfaceConversionTest, GentleCurvesKeepTheirRulings) {
  // Both curves have x = 10u and rise 0.2u(1 - u) above their chords, at most 0.05. Rulings join
  // points of equal u, so replacing the curves by arcs with their own speeds would shift the
  // points between them.
  Owner<TempImportNurbsSurf> const surface =
      makeNurbsSurf(2, 1, {0, 0, 0, 1, 1, 1}, {0, 0, 1, 1},
                    {XYZ(0, 0, 0), XYZ(0, 8, 0), XYZ(5, 0, 0.1), XYZ(5, 8, 0.6), XYZ(10, 0, 0), XYZ(10, 8, 1)});
  Owner<SurfParamTrf> trf;
  Owner<Surface> const ruled = surface->getSimplifiedSurface(false, &trf);
  ASSERT_TRUE(ruled && trf);
  expectSame(*surface, *ruled, *trf);
}

// Flat up to a ridge at u = 0.5 and sloping down after it.
Owner<TempImportNurbsSurf> makeFolded() {
  // With degree 1 in u the inner knot at 0.5 leaves a jump in the slope: for j = 0, z changes by 0
  // per unit of u before it and by -2 after it.
  std::vector<XYZ> pnts;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) pnts.push_back(XYZ(i, j, i < 2 ? 0.1 * j * j : -1));
  return makeNurbsSurf(1, 2, {0, 0, 0.5, 1, 1}, {0, 0, 0, 1, 1, 1}, pnts);
}

TEST(NurbsSurfaceConversionTest, HermiteSurfacesFollowAnySmoothSurface) {
  Owner<TempImportNurbsSurf> const wavy = makeWavyNurbsSurf();
  Owner<NurbsSurfaceData> const data = wavy->obtainNurbsSurfaceData();
  auto const& pnts = data->getControlPoints();
  // Cubic both ways and without weights, so cubic patches can reproduce it exactly. The wavy
  // surface has weights and can only be approximated.
  Owner<TempImportNurbsSurf> const bicubic =
      makeNurbsSurf(3, 3, {0, 0, 0, 0, 0.5, 1, 1, 1, 1}, {0, 0, 0, 0, 2, 2, 2, 2},
                    std::vector<XYZ>(pnts.begin(), pnts.end()), {}, true);
  Envelope const part(UV(0.1, 0.2), UV(0.4, 0.9));
  for (bool const reparameterize : {false, true})
    for (auto const* const surface : {&wavy, &bicubic})
      for (bool const bounded : {false, true}) {
        // The rounds share the two surfaces, so the envelope has to come off again before the next
        // one.
        if (bounded) (*surface)->setEnvelope(part);
        bool const isExact = surface == &bicubic;
        Owner<SurfParamTrf> trf;
        Owner<HermiteSurf> const hermite = (*surface)->convertToHermiteSurf(&trf, reparameterize);
        (*surface)->unsetEnvelope();
        ASSERT_TRUE(hermite && trf);
        EXPECT_EQ(hermite->isEnvelopeSet(), bounded);
        Arr<double> params;
        EXPECT_EQ(hermite->getParams(0, params), ERR_SUCCESS);
        // Without an envelope the distinct knots in u are 0, 0.5 and 1. The part from 0.1 to 0.4
        // has no inner knot, which leaves its two ends. For the wavy surface the comparison
        // demands some other count.
        EXPECT_EQ(isExact, params.size() == (bounded ? 2 : 3));  // no more than the knots
        if (!bounded) expectSame(**surface, *hermite, *trf, isExact ? 1e-9 : 10 * TessEpsCntrl().getVertexEps());
      }
  // Smooth patches can't follow the crease at u = 0.5, so no surface may come back.
  EXPECT_FALSE(makeFolded()->convertToHermiteSurf(nullptr, false));
}

TEST(NurbsSurfaceConversionTest, DuplicatesAreMeasuredFromTheFirst) {
  Arr<double> values;
  // 0.7e-9 is dropped as a duplicate of 0. 1.4e-9 is just as close to the dropped value but too
  // far from 0, so it stays; comparing neighbours would lose it and leave three values.
  for (double const value : {0.0, 0.0, 0.7e-9, 1.4e-9, 0.5, 0.5, 1.0}) values.append(value);
  NurbsSurfaceSimplificationUtils::removeDuplicates(values);
  ASSERT_EQ(values.size(), 4);
  EXPECT_EQ(values[1], 1.4e-9);
}

}
