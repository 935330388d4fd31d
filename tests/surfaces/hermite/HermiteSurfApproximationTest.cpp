/*
 * Lets surfaces approximate functions and checks closeness, added nodes, error codes and the map
 * between parameters. The functions come through a helper that carries the starting nodes and
 * answers requests for points, derivatives and twists; approximateFcn fills the surface from it
 * and adds nodes where the fit isn't good enough. Derived helpers fail on purpose, either in the
 * evaluation or in the check of the fit, to reach the ways out that a smooth function wouldn't
 * take.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/hermite/HermiteSurf.h"

namespace {

double const EPS = TessEpsCntrl().getVertexEps();

// Even steps with both ends included: (0, 3, 3) gives 0, 1.5, 3. The count must be at least 2,
// because of the division by count - 1.
Arr<double> spread(double first, double last, int count) {
  Arr<double> params;
  for (int i = 0; i < count; ++i) params.append(std::lerp(first, last, double(i) / (count - 1)));
  return params;
}

// A function given by its point; its derivatives are differences.
class Fcn : public HermiteSrfApproximatorHelper {
 public:
  using Point = std::function<XYZ(double u, double v)>;

  // The starting nodes are members of the base class, so they are assigned here and not
  // initialized.
  Fcn(Arr<double> const& u, Arr<double> const& v, Point point)
      : HermiteSrfApproximatorHelper(nullptr), m_point(std::move(point)) {
    m_InitUParamSet = u;
    m_InitVParamSet = v;
  }

  Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const override {
    // An error set in m_err shows only at nodes with u beyond m_failsBeyond, so a test can choose
    // how far the work gets before it fails.
    if (m_err && uv[0] > m_failsBeyond) return m_err;
    double const u = uv[0], v = uv[1], h = 1e-4;
    auto const p = [&](double du, double dv) { return m_point(u + du * h, v + dv * h); };
    if (P) vecScale(p(0, 0), 1, P);
    // Central differences: the points one step h to either side lie 2h apart, hence the factor 0.5
    // / h. Their error shrinks with the square of h.
    if (D1) vecScale(p(1, 0) - p(-1, 0), 0.5 / h, D1[0]);
    if (D1) vecScale(p(0, 1) - p(0, -1), 0.5 / h, D1[1]);
    // The mixed difference takes the four corners of a square with sides of 2h, hence 0.25 / (h *
    // h). Rounding errors of the points are blown up by about 1e8 here, so a much smaller h would
    // spoil the twist.
    if (twist) vecScale(p(1, 1) - p(-1, 1) - p(1, -1) + p(-1, -1), 0.25 / (h * h), twist);
    return ERR_SUCCESS;
  }

  Err m_err = ERR_SUCCESS;
  double m_failsBeyond = 0;

 private:
  Point m_point;
};

XYZ getRing(double u, double v) { return XYZ(std::cos(u), std::sin(u), v); }

double getRadius(Surface const& surface, UV const& uv) {
  XYZ P;
  surface.evaluate(uv, P);
  return std::hypot(P.x, P.y);
}

TEST(HermiteSurfApproximationTest, ClosedFunctionsMakeClosedSurfaces) {
  // Five nodes a quarter turn apart. The last repeats the place of the first, which is what makes
  // the surface closed in u.
  Fcn ring(spread(0, TWO_PI, 5), spread(0, 2, 2), getRing);
  HermiteSurf surface;
  ASSERT_EQ(surface.approximateFcn(ring), ERR_SUCCESS);
  double period = 0;
  EXPECT_TRUE(surface.isParamCyclic(0, &period) && !surface.isParamCyclic(1));
  EXPECT_NEAR(period, TWO_PI, 1e-12);
  UV foot;
  double dist = 0;
  ASSERT_EQ(surface.projectPntToSurf(XYZ(3, 0, 1), foot, &dist), ERR_SUCCESS);  // onto the seam
  EXPECT_NEAR(dist, 2, 10 * EPS);

  Err err = ERR_FAILURE;
  bool flag = false;
  TrfUV map;
  // The normal points away from the axis, so an offset of 1 turns radius 1 into radius 2. The
  // identity map says that both surfaces share their parameters, which the loop relies on when it
  // evaluates both at the same uv.
  Owner<Surface> const moved = surface.offset(1, nullptr, &err, &flag, &map);
  ASSERT_TRUE(moved && !err && flag);
  EXPECT_TRUE(map.isIdentity() && moved->isParamCyclic(0));
  for (int i = 0; i < 1000; ++i) {
    // Both parameters advance together, so the samples wind once around the tube from bottom to
    // top.
    UV const uv(TWO_PI * i / 1000, 0.002 * i);
    EXPECT_NEAR(getRadius(surface, uv), 1, 10 * EPS);
    EXPECT_NEAR(getRadius(*moved, uv), 2, 20 * EPS);
  }

  // Beyond the axis the offset would be another ring, inside out.
  EXPECT_FALSE(surface.offset(-1.5, nullptr, &err));
  EXPECT_EQ(err, ERR_FAILURE);

  Owner<Surface> const same = surface.offset(0, nullptr);
  bool isExact = false;
  EXPECT_TRUE(surfacesAreCoincident(&surface, same.get(), nullptr, nullptr, nullptr, nullptr, nullptr, &isExact));
  EXPECT_TRUE(isExact);
}

TEST(HermiteSurfApproximationTest, RefinesWhereItMust) {
  struct {
    char const* name;
    Fcn::Point point;
    // Directions in which no nodes may be added. Each wavy case holds the direction that needs
    // none.
    bool fixed[2];
    bool grows[2];
  } const cases[] = {
      {"flat", [](double u, double v) { return XYZ(u + v, v, 2 * u); }, {false, false}, {false, false}},
      {"wavy in u", [](double u, double v) { return XYZ(u, v, std::sin(3 * u)); }, {false, true}, {true, false}},
      {"wavy in v", [](double u, double v) { return XYZ(u, v, std::sin(3 * v)); }, {true, false}, {false, true}},
      {"wavy both ways",
       [](double u, double v) { return XYZ(u, v, std::sin(3 * u) * std::sin(2 * v)); },
       {},
       {true, true}}};
  for (auto const& c : cases) {
    Fcn fcn(spread(0, 3, 3), spread(0, 3, 3), c.point);
    HermiteSurf surface;
    ASSERT_EQ(surface.approximateFcn(fcn, c.fixed), ERR_SUCCESS) << c.name;
    for (int dir = 0; dir < 2; ++dir) {
      Arr<double> params;
      EXPECT_EQ(surface.getParams(dir, params), ERR_SUCCESS);
      // Each direction starts with three nodes, so more than three means that it was refined.
      EXPECT_EQ(params.size() > 3, c.grows[dir]) << c.name << dir;
    }
    for (int i = 0; i <= 20; ++i)
      for (int j = 0; j <= 20; ++j) {
        XYZ P;
        // Steps of 0.15 reach from 0 to 3 and fall mostly between the nodes, where a fit can go
        // wrong.
        surface.evaluate(UV(0.15 * i, 0.15 * j), P);
        EXPECT_LT(vecDist(P, c.point(0.15 * i, 0.15 * j)), 20 * EPS) << c.name;
      }
  }
}

TEST(HermiteSurfApproximationTest, TellsWhyItFailed) {
  struct {
    char const* name;
    Err err;
    double failsBeyond;
    // ERR_SINGULAR comes back as it is, while other errors of the evaluation turn into
    // ERR_FAILURE. The separate evalErr keeps the helper's own code in both cases.
    Err expected;
  } const cases[] = {{"singular at once", ERR_SINGULAR, -1, ERR_SINGULAR},
                     {"bad at once", ERR_BAD_ARGUMENTS, -1, ERR_FAILURE},
                     {"singular at the last node", ERR_SINGULAR, 2.9, ERR_SINGULAR}};
  for (auto const& c : cases) {
    Fcn fcn(spread(0, 3, 3), spread(0, 3, 3), getRing);
    fcn.m_err = c.err;
    fcn.m_failsBeyond = c.failsBeyond;
    HermiteSurf surface;
    Err evalErr = ERR_SUCCESS;
    EXPECT_EQ(surface.approximateFcn(fcn, nullptr, &evalErr), c.expected) << c.name;
    EXPECT_EQ(evalErr, c.err) << c.name;
    EXPECT_FALSE(surface.isValid()) << c.name;
  }
  Fcn empty({}, {}, getRing);
  EXPECT_EQ(HermiteSurf().approximateFcn(empty), ERR_FAILURE);
}

// A function that no surface is ever good enough for.
class NeverGood : public Fcn {
 public:
  NeverGood(double distSq) : Fcn(spread(0, 1, 2), spread(0, 1, 2), getRing), m_distSq(distSq) {}
  // Calls each fit bad, so that nodes are added until the grid is large. From then on the reported
  // distance decides.
  Err checkFcn(double const*, double const*, double const (*)[3], bool, double const*, bool* fails,
               double* distSq) const override {
    *fails = true;
    *distSq = m_distSq;
    return ERR_SUCCESS;
  }

 private:
  double m_distSq;
};

TEST(HermiteSurfApproximationTest, LargeGridsStopEarlyWhenTheirPointsAreNear) {
  // The root must be a true one: squares of distances that matter are tiny.
  struct {
    // The limit is half the tolerance: the root of 0.24 is about 0.49 and passes, that of 0.26 is
    // about 0.51 and doesn't. A distance that isn't a number compares false with any limit, and
    // must count neither as good nor as a lack of nodes.
    double distSq;
    bool isGood, lacksNodes;
  } const cases[] = {{0.24 * EPS * EPS, true, false},
                     {0.26 * EPS * EPS, false, true},
                     {std::numeric_limits<double>::quiet_NaN(), false, false}};
  for (auto const& c : cases) {
    NeverGood fcn(c.distSq);
    HermiteSurf surface;
    EXPECT_EQ(surface.approximateFcn(fcn), c.isGood ? ERR_SUCCESS : ERR_FAILURE);
    EXPECT_EQ(surface.isValid(), c.isGood);
    EXPECT_EQ(fcn.ranOutOfNodes(), c.lacksNodes);
  }
}

TEST(HermiteSurfApproximationTest, ParametersMayComeToCompareWithLengths) {
  auto const sheet = [](double u, double v) { return XYZ(100 * u, 40 * v, std::sin(3 * u)); };
  Fcn fcn(spread(0, 1, 3), spread(0, 1, 2), sheet);
  HermiteSurf surface;
  TrfUV map;
  ASSERT_EQ(surface.approximateFcn(fcn, nullptr, nullptr, /*reparameterize=*/true, &map), ERR_SUCCESS);
  UV mapped(0.3, 0.6);
  EXPECT_EQ(map.transformPoint(mapped), ERR_SUCCESS);
  // Along v the sheet moves 40 units of length per unit of v, so 0.6 becomes 24 and the far corner
  // 40. Along u the speed varies with the wave; the evaluation below covers that part.
  EXPECT_NEAR(mapped.v, 24, 1e-6);
  XYZ P;
  surface.evaluate(mapped, P);
  EXPECT_LT(vecDist(P, sheet(0.3, 0.6)), 20 * EPS);
  double corners[2][2];
  EXPECT_EQ(surface.getEnvelopeCorners(corners), ERR_SUCCESS);
  EXPECT_NEAR(corners[1][1], 40, 1e-6);
}

}
