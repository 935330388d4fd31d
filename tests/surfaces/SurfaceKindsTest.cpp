// What holds for every kind of surface.
#include "surfaces/SurfaceKinds.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/GCurve.h"

namespace {

// Runs the same checks on each kind of surface that getSurfaceKinds() lists, imported ones
// included. googletest builds a new fixture for each test and SetUp() makes a new surface from the
// kind's factory, so a test may set an envelope without disturbing the next one. The checks sample
// the regular part of the domain, mostly through forGrid(), and compare the surface's answers with
// values obtained another way, such as differences or cross products. Flags of the kind, such as
// isImported or hasGridDims, select the error or tolerance to expect.
class SurfaceKindsTest : public testing::TestWithParam<SurfaceKind> {
 protected:
  void SetUp() override { m_surface = GetParam().make(); }

  // Calls back with points of a grid over the regular part of the domain.
  void forGrid(std::function<void(UV const&)> const& check) const {
    // Seven intervals give 8 x 8 points, both bounds included: the plane's u range from -3 to 4 is
    // sampled at -3, -2 and so on up to 4.
    constexpr int N = 7;
    for (int i = 0; i <= N; ++i)
      for (int j = 0; j <= N; ++j) {
        auto const at = [&](int k, int n) { return GetParam().lo[k] + (GetParam().hi[k] - GetParam().lo[k]) * n / N; };
        check(UV(at(0, i), at(1, j)));
      }
  }

  XYZ pointAt(UV const& uv) const {
    XYZ P;
    m_surface->evaluate(uv, P);
    return P;
  }

  // Takes the surface as an argument because the transform test also needs the normals of a moved
  // copy.
  XYZ normalAt(Surface const& surface, UV const& uv) const {
    XYZ N;
    surface.evaluate(uv, nullptr, nullptr, nullptr, N);
    return N;
  }

  Owner<Surface> m_surface;
};

TEST_P(SurfaceKindsTest, DerivativesMatchDifferences) {
  // Central differences err by about h * h = 1e-10 and rounding adds about 1e-16 / h = 1e-11, well
  // below the bound of 1e-7. At the edge of the grid the steps reach h beyond the regular part,
  // for example to u = -1e-5 on RuledSkewLines.
  double const h = 1e-5;
  UV const steps[2] = {UV(h, 0), UV(0, h)};
  forGrid([&](UV const& uv) {
    double D1[2][3], D2[2][2][3];
    m_surface->evaluate(uv, nullptr, D1, D2);
    for (int i = 0; i < 2; ++i) {
      XYZ const first = (pointAt(uv + steps[i]) - pointAt(uv - steps[i])) * (0.5 / h);
      EXPECT_LT((first - XYZ(D1[i])).length(), 1e-7);
      for (int j = 0; j < 2; ++j) {
        double ahead[2][3], behind[2][3];
        m_surface->evaluate(uv + steps[j], nullptr, ahead);
        m_surface->evaluate(uv - steps[j], nullptr, behind);
        // Differencing points twice would divide rounding errors by h * h and exceed the bound, so
        // the second derivatives are checked against differences of the first ones.
        XYZ const second = (XYZ(ahead[i]) - XYZ(behind[i])) * (0.5 / h);
        EXPECT_LT((second - XYZ(D2[i][j])).length(), 1e-7);
      }
    }
  });
}

TEST_P(SurfaceKindsTest, NormalFollowsParametersAndFlag) {
  forGrid([&](UV const& uv) {
    double D1[2][3];
    m_surface->evaluate(uv, nullptr, D1);
    XYZ expected;
    // The order of the parameters defines the normal, so a left-handed frame needs no special
    // case; only the orientation flag turns the normal around.
    vecCross(D1[0], D1[1], expected);
    EXPECT_EQ(expected.unit(), ERR_SUCCESS);
    if (!m_surface->getOrientFlag()) expected = -expected;
    EXPECT_LT((normalAt(*m_surface, uv) - expected).length(), 1e-12);
  });
}

TEST_P(SurfaceKindsTest, ProjectionGivesParametersBack) {
  forGrid([&](UV const& uv) {
    UV found;
    double dist = -1;
    ASSERT_EQ(m_surface->projectPntToSurf(pointAt(uv), found, &dist), ERR_SUCCESS);
    EXPECT_NEAR(dist, 0, 1e-9);
    for (int i = 0; i < 2; ++i) {
      double period = 0;
      // A cyclic parameter is determined only up to whole periods: u = 0.1 and u = 0.1 + 2 pi are
      // the same point of a cylinder. The answer is brought next to the expected value before the
      // two are compared.
      if (m_surface->isParamCyclic(i, &period)) found[i] = putInRange(found[i], uv[i], period);
      EXPECT_NEAR(found[i], uv[i], 1e-9);
    }
    // A point a little off the surface has the same foot.
    XYZ const off = pointAt(uv) + normalAt(*m_surface, uv) * 0.01;
    // The distance has no sign: on a reversed surface the point lies on the other side, and 0.01
    // is still expected. The feet are compared as points in space, which makes periods irrelevant.
    ASSERT_EQ(m_surface->projectPntToSurf(off, found, &dist), ERR_SUCCESS);
    EXPECT_NEAR(dist, 0.01, 1e-9);
    EXPECT_LT((pointAt(found) - pointAt(uv)).length(), 1e-8);
  });
}

TEST_P(SurfaceKindsTest, SimilaritiesCarrySurfaceParametersAndNormal) {
  for (bool const mirrors : {false, true}) {
    Trf rotation, trf;
    EXPECT_EQ(rotation.setToRotationAtPoint(0.7, XYZ(1, 2, -1), XYZ(3, 0, 1)), ERR_SUCCESS);
    if (mirrors) {
      Trf mirror;
      mirror.setMirrorTrf(XYZ(0, 1, 0), XYZ(1, 1, 3));
      Trf::concatTrf(rotation, mirror, &trf);
    } else {
      trf = rotation;
    }
    // Doubles lengths, so a transformed unit normal has length 2; the factor 0.5 below undoes
    // that.
    trf.scaleLeft(2);

    Owner<Surface> const moved = m_surface->copySurface();
    TrfUV uvMap;
    if (GetParam().isImported) {
      EXPECT_EQ(moved->transform(trf, &uvMap), ERR_UNSUPPORTED);
      continue;
    }
    ASSERT_EQ(moved->transform(trf, &uvMap), ERR_SUCCESS);
    forGrid([&](UV const& uv) {
      // The transform may change the parametrization, and uvMap leads from the parameters of a
      // point to those of its image. The normal has to be the image of the old one even after a
      // mirror, which by itself reverses the cross product of the derivatives.
      UV mapped = uv;
      EXPECT_EQ(uvMap.transformPoint(mapped), ERR_SUCCESS);
      XYZ P, movedP, N = normalAt(*m_surface, uv);
      trf.transformPoint(pointAt(uv), P);
      moved->evaluate(mapped, movedP);
      EXPECT_LT((P - movedP).length(), 1e-8);
      trf.transformVector(N);
      EXPECT_LT((N * 0.5 - normalAt(*moved, mapped)).length(), 1e-9);
    });
  }
}

TEST_P(SurfaceKindsTest, ShearIsRefused) {
  Trf shear;
  shear.m[0][1] = 0.3;
  Owner<Surface> const moved = m_surface->copySurface();
  Err const expected = GetParam().isImported                              ? ERR_UNSUPPORTED
                       : m_surface->surfaceType() == SURF_TYPE_OFFSETSURF ? ERR_NOT_APPLICABLE
                                                                          : ERR_BAD_ARGUMENTS;
  EXPECT_EQ(moved->transform(shear), expected);
  // A refused transform must leave the surface as it was.
  EXPECT_TRUE(areObjectsSame(*moved, *m_surface, m_surface->getRuntimeClass(), 0));
}

TEST_P(SurfaceKindsTest, IsolinesRunAsAsked) {
  for (int varying = 0; varying < 2; ++varying)
    for (bool const backwards : {false, true}) {
      // The fixed parameter sits at 70 % of its range: for isolines along u on the cylinder, v =
      // 0.3 * -2 + 0.7 * 3 = 1.5.
      double const fixed = 0.3 * GetParam().lo[1 - varying] + 0.7 * GetParam().hi[1 - varying];
      double start = GetParam().lo[varying], end = GetParam().hi[varying];
      if (backwards) std::swap(start, end);
      Owner<GCurve> curve;
      TrfParam toSurface;
      ASSERT_EQ(m_surface->createIsoparametricCurve(varying, start, end, fixed, &curve, false, &toSurface),
                ERR_SUCCESS);
      ASSERT_TRUE(curve);
      for (double const s : {0.0, 0.25, 0.6, 1.0}) {
        UV uv;
        uv[1 - varying] = fixed;
        // rawParam() turns the fraction s into the curve's own parameter and toSurface carries
        // that on to the surface. With a backward range, s = 0 must land on the larger value.
        uv[varying] = toSurface.transformPoint(curve->rawParam(s));
        XYZ P;
        curve->evaluate(true, s, P);
        EXPECT_LT((P - pointAt(uv)).length(), GetParam().hasExactIsolines ? 1e-8 : TessEpsCntrl().getVertexEps());
        if (s == 0) {
          EXPECT_NEAR(uv[varying], start, 1e-9);
        } else if (s == 1) {
          EXPECT_NEAR(uv[varying], end, 1e-9);
        }
      }
      double length = 0;
      bool flag = false;
      ASSERT_EQ(m_surface->getIsoparametricCurveLength(start, end, varying, length, flag, fixed), ERR_SUCCESS);
      // Only the size is compared, which leaves the sign for backward ranges open.
      EXPECT_NEAR(std::abs(length), curve->exactLengthSlowlyComputed(), 1e-6);
    }
}

// A line over the surface that neither follows nor crosses its isolines.
TEST_P(SurfaceKindsTest, LinesProjectWithoutGaps) {
  // The ends lie at 30 % and 50 % of both ranges, on the cylinder at (1.9, -0.5) and (3.1, 0.5),
  // so both parameters change along the line.
  UV ends[2];
  for (int i = 0; i < 2; ++i) {
    ends[0][i] = 0.7 * GetParam().lo[i] + 0.3 * GetParam().hi[i];
    ends[1][i] = 0.5 * GetParam().lo[i] + 0.5 * GetParam().hi[i];
  }
  GLine const line(pointAt(ends[0]), pointAt(ends[1]));
  Arr<double[2]> uvs;
  Arr<double> params;
  Owner<GCurve> projected;
  ASSERT_EQ(m_surface->projectCurve(&line, nullptr, nullptr, TessEpsCntrl(), &uvs, &params, nullptr, &projected),
            ERR_SUCCESS);
  for (int i = 0; i < uvs.size(); ++i) {
    XYZ onLine, aside;
    line.evaluate(false, params[i], onLine);
    // A foot is right if the way from it to the line runs along the normal, so the part across the
    // normal has to vanish.
    vecDecompose(onLine - pointAt(uvs[i]), normalAt(*m_surface, uvs[i]), nullptr, aside);
    EXPECT_LT(aside.length(), 1e-8);
    if (i == 0) continue;
    UV foot;
    // Correct samples could still be too far apart. The middle between two neighbours is therefore
    // projected on its own, and its foot must lie within the tessellation tolerance of the
    // projected curve.
    line.evaluate(false, (params[i] + params[i - 1]) / 2, onLine);
    ASSERT_EQ(m_surface->projectPntToSurf(onLine, foot), ERR_SUCCESS);
    double onCurve[3], t, dist;
    ASSERT_EQ(projected->projectPoint(pointAt(foot), onCurve, &t, false, &dist), ERR_SUCCESS);
    EXPECT_LT(dist, TessEpsCntrl().getTessTol());
  }
}

TEST_P(SurfaceKindsTest, StepsKeepTheirBounds) {
  m_surface->setEnvelope(Envelope(GetParam().lo, GetParam().hi));
  // A closed grid of nodes would need more than the 60 steps that a side has at most. An offset takes the steps of its
  // basis, whose rulings are straight while its own bend.
  SurfaceType const type = m_surface->surfaceType();
  double const tol = type == SURF_TYPE_HERMITESURF || type == SURF_TYPE_OFFSETSURF ? 1e-2 : 1e-3;
  double const sizeBound[2] = {0.3, 0.4};
  // Zero steps put next onto uv, so the size check below holds trivially for kinds that refuse
  // grid dimensions and leave the steps alone.
  double meshSteps[2], gridSteps[2] = {0, 0};
  if (GetParam().isImported) {
    EXPECT_EQ(m_surface->getMeshStep(tol, TWO_PI, false, false, meshSteps), ERR_UNSUPPORTED);
    return;
  }
  ASSERT_EQ(m_surface->getMeshStep(tol, TWO_PI, false, false, meshSteps), ERR_SUCCESS);
  ASSERT_EQ(m_surface->getUVGridDimsFor3DSizeBound(sizeBound, gridSteps, nullptr),
            GetParam().hasGridDims ? ERR_SUCCESS : ERR_UNSUPPORTED);
  forGrid([&](UV const& uv) {
    for (int i = 0; i < 2; ++i) {
      UV middle = uv, end = uv, next = uv;
      end[i] = std::min(uv[i] + meshSteps[i], GetParam().hi[i]);
      middle[i] = (uv[i] + end[i]) / 2;
      // Compares the surface halfway along a step with the middle of the chord. On the cylinder of
      // radius 2 the gap is about 2 * step * step / 8, so a tolerance of 1e-3 allows a step in u
      // of about 0.063.
      EXPECT_LT((pointAt(middle) - (pointAt(uv) + pointAt(end)) * 0.5).length(), 1.01 * tol);
      next[i] = std::min(uv[i] + gridSteps[i], GetParam().hi[i]);
      EXPECT_LT((pointAt(next) - pointAt(uv)).length(), 1.01 * sizeBound[i]);
    }
  });
}

TEST_P(SurfaceKindsTest, PointsLieOnTheNormalsSide) {
  PntWithinState state = PNT_ON_BOUNDARY;
  if (m_surface->getPointPositionWithRespectToSurface(XYZ(), &state)) return;  // not every kind tells
  struct {
    double height;
    PntWithinState expected;
  } const cases[] = {{0.1, PNT_OUTSIDE}, {-0.1, PNT_INSIDE}, {0, PNT_ON_BOUNDARY}};
  // The points are offset along the oriented normal, so reversing a surface swaps its inside and
  // outside.
  forGrid([&](UV const& uv) {
    for (auto const& c : cases) {
      EXPECT_EQ(
          m_surface->getPointPositionWithRespectToSurface(pointAt(uv) + normalAt(*m_surface, uv) * c.height, &state),
          ERR_SUCCESS);
      EXPECT_EQ(state, c.expected) << c.height;
    }
  });
}

TEST_P(SurfaceKindsTest, CopiesAndStoredSurfacesAreEqual) {
  m_surface->setEnvelope(Envelope(GetParam().lo, GetParam().hi));
  ARuntimeClass const* const cls = m_surface->getRuntimeClass();
  EXPECT_TRUE(areObjectsSame(*m_surface->copySurface(), *m_surface, cls, 0));
  // Without the envelope, the copy must still keep the orientation flag.
  Owner<Surface> const unbounded = m_surface->copy(false);
  EXPECT_FALSE(unbounded->isEnvelopeSet());
  EXPECT_EQ(unbounded->getOrientFlag(), m_surface->getOrientFlag());
  if (GetParam().isImported) return;

  std::vector<uint8_t> bytes;
  void* read = nullptr;
  ASSERT_EQ(storeObject(m_surface.get(), cls, &bytes), ERR_SUCCESS);
  ASSERT_EQ(loadObject(bytes, cls, &read), ERR_SUCCESS);
  // The loaded object arrives as a bare pointer, and the Owner takes over deleting it.
  Owner<Surface> const loaded(static_cast<Surface*>(read));
  EXPECT_TRUE(areObjectsSame(*loaded, *m_surface, cls, 0));
}

// googletest needs unique names made of letters, digits and underscores, so a new kind must have a
// name of that form.
INSTANTIATE_TEST_SUITE_P(All, SurfaceKindsTest, testing::ValuesIn(getSurfaceKinds(/*withImported=*/true)),
                         [](auto const& info) { return info.param.name; });

}
