#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "VHLR/silhouettes/ComputeSilhouettes.h"
#include "VHLR/silhouettes/GenericSilhouetteGenerator.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "solids/blends/CreateBlendSolid.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/WavySurface.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

constexpr double DEGREE = PI / 180;

struct View {
  XYZ vec;  // the direction, or the eye point
  bool isPerspective = false;
  bool convexOnly = false;
  bool viewDependentDetail = false;
  double minDisplayDistance = 2;
  double scale = 1;

  SilhouetteViewInfo getInfo() const {
    SilhouetteViewInfo info(vec, isPerspective ? ProjectionPerspective : ProjectionParallel, convexOnly,
                            viewDependentDetail, /*cachePushedSilhouettes=*/false, minDisplayDistance);
    info.localToPageScale = scale;
    return info;
  }
};

struct Silhouettes {
  OwnerArr<GPolyLine> polylines;
  Arr<GEdge*> edges;
  Arr<double> params;
  Arr<Arr<double[2]>> uvLoops;

  Silhouettes(Face const* face, View const& view) {
    face->computeSilhouetteEdges(view.getInfo(), &polylines, &edges, &params, &uvLoops, /*pushed=*/nullptr);
    EXPECT_EQ(polylines.size(), uvLoops.size());
    EXPECT_EQ(edges.size(), params.size());
    for (int i = 0; i < polylines.size(); ++i) EXPECT_EQ(polylines[i]->getNumCoords(), uvLoops[i].size());
  }

  double measureLength() const {
    double length = 0;
    for (int i = 0; i < polylines.size(); ++i) {
      for (int j = 1; j < polylines[i]->getNumCoords(); ++j) {
        length += vecDist(polylines[i]->getCoord(j - 1), polylines[i]->getCoord(j));
      }
    }
    return length;
  }

  // From the middles of their chords to the face.
  double measureWidestGap(Face const* face) const {
    double gap = 0;
    for (int i = 0; i < polylines.size(); ++i) {
      for (int j = 1; j < polylines[i]->getNumCoords(); ++j) {
        XYZ const middle = (XYZ(polylines[i]->getCoord(j - 1)) + XYZ(polylines[i]->getCoord(j))) * 0.5;
        UV uv;
        XYZ pnt;
        EXPECT_EQ(face->projectPntToSurf(middle, uv), ERR_SUCCESS);
        face->evaluate(uv, pnt);
        gap = std::max(gap, vecDist(pnt, middle));
      }
    }
    return gap;
  }

  // The points lie in the face, and its normal is square to the line of sight there.
  void expectOnSilhouette(Face const* face, View const& view, double tol) const {
    for (int i = 0; i < polylines.size(); ++i) {
      for (int j = 0; j < uvLoops[i].size(); ++j) {
        double const* const uv = uvLoops[i][j];
        XYZ pnt, normal;
        face->evaluate(uv, pnt, nullptr, nullptr, normal);
        XYZ sight = view.isPerspective ? pnt - view.vec : view.vec;
        (void)sight.unit();
        EXPECT_LT(vecDist(pnt, polylines[i]->getCoord(j)), 1e-9);
        EXPECT_NEAR(vecDot(normal, sight), 0, tol);
        PntWithinState state;
        EXPECT_EQ(face->isPntWithinFace(uv, 1e-4, &state), ERR_SUCCESS);
        EXPECT_NE(state, PNT_OUTSIDE) << uv[0] << ' ' << uv[1];
      }
    }
  }
};

TEST(FaceSilhouettesTest, CylindersHaveStraightLinesWithinTheFace) {
  auto const make = [](bool isFlipped) {
    Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
    return makePatch(std::move(surface), {-45 * DEGREE, 0}, {225 * DEGREE, 2}, isFlipped);
  };
  double const sine60 = std::sqrt(0.75);
  struct {
    View view;
    bool isFlipped;
    std::vector<UV> lines;  // where they pass z = 0
  } const cases[] = {
      {{{0, 1, 0}}, false, {{1, 0}, {-1, 0}}},
      {{{0, 0, 1}}, false, {}},
      {{{0, 1, 0}, false, true}, false, {{1, 0}, {-1, 0}}},
      {{{0, 1, 0}, false, true}, true, {}},
      {{{2, 0, 1}, true}, false, {{0.5, sine60}}},
      {{{1, 0, 0}}, false, {{0, 1}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const geom = make(test.isFlipped);
    Silhouettes const found(getFace(*geom, 0), test.view);
    ASSERT_EQ(found.polylines.size(), static_cast<int>(test.lines.size()));
    for (UV const& line : test.lines) {
      auto const isThere = [&](int i) {
        double const *const a = found.polylines[i]->getCoord(0), *const b = found.polylines[i]->getCoord(1);
        return vecDist2d(a, line) < 1e-6 && vecDist2d(b, line) < 1e-6 && std::abs(std::abs(a[2] - b[2]) - 2) < 1e-9;
      };
      EXPECT_TRUE(isThere(0) || (test.lines.size() > 1 && isThere(1)));
    }
    if (!test.view.convexOnly) EXPECT_EQ(found.edges.size(), 2 * found.polylines.size());
  }
}

// The silhouette of the cylinder is u = 0, where the boundary has corners and sides. Of two faces that meet there one has the
// line.
TEST(FaceSilhouettesTest, LinesRunFromCornersAndAlongSides) {
  struct {
    char const* name;
    std::vector<UV> corners;
    double length;
  } const cases[] = {
      {"diamond", {{0, 0}, {1, 1}, {0, 2}, {-1, 1}}, 2},
      {"corner in the middle", {{-1, 0}, {1, 0}, {0, 1}, {1, 2}, {-1, 2}}, 2},
      {"side", {{0, 0}, {1, 0}, {1, 2}, {0, 2}}, 2},
      {"side of the neighbour", {{0, 0}, {0, 2}, {-1, 2}, {-1, 0}}, 0},
      {"goes on from a side", {{0, 0}, {1, 0}, {1, 2}, {-1, 2}, {-1, 1}, {0, 1}}, 2},
      {"goes on to a side", {{-1, 0}, {0, 0}, {0, 1}, {1, 1}, {1, 2}, {-1, 2}}, 1},
      {"between sides", {{0, 0}, {1, 0}, {1, 2}, {0, 2}, {0, 3}, {-1, 3}, {-1, 1}, {0, 1}}, 2},
      {"tooth", {{-1, 0}, {0.5, 0}, {0, 1}, {0.5, 2}, {0.5, 3}, {-1, 3}, {-1, 2}, {0, 1.5}, {-1, 1}}, 3},
  };
  for (auto const& test : cases) {
    for (View const& view : {View{{0, 1, 0}}, View{{1, -50, 1}, true}}) {
      SCOPED_TRACE(testing::Message() << test.name << ' ' << view.isPerspective);
      Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
      Owner<Geometry> const geom = makePatch(std::move(surface), test.corners);
      EXPECT_NEAR(Silhouettes(getFace(*geom, 0), view).measureLength(), test.length, 1e-6);
    }
  }
}

// One side of the face follows the outline. At the corner, the side before it ends a hair beside that.
TEST(FaceSilhouettesTest, LinesAlongSidesAreWholeThoughACornerIsOff) {
  Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
  Owner<Geometry> const geom = makePatch(std::move(surface), {{0, 0}, {1, 0}, {1, 2}, {0, 2}});
  Edge* const top = getFace(*geom, 0)->getFirstLoop()->first()->next(getFace(*geom, 0))->next(getFace(*geom, 0));
  top->m_last[0][0] += 1e-7;
  EXPECT_NEAR(Silhouettes(getFace(*geom, 0), View{{0, 1, 0}}).measureLength(), 2, 1e-6);
}

// Roundings that run smoothly into a level face. The outline depends neither on the way in which the profile was drawn nor on
// whether the body was mirrored.
TEST(FaceSilhouettesTest, RoundedRimsHaveTheirOutlineFromTheSide) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  struct {
    char const* name;
    double start;  // of the profile, which turns by 90 degrees around (3, 0)
    double around, length;
  } const cases[] = {{"of a disc", 0, 0, TWO_PI},
                     {"of a hole, far side", HALF_PI, PI, TWO_PI},
                     {"of a hole, near side", HALF_PI, 0, 0}};
  for (auto const& test : cases) {
    for (int i = 0; i < 4; ++i) {
      bool const isReversed = i & 1, isMirrored = i & 2;
      SCOPED_TRACE(testing::Message() << test.name << ' ' << isReversed << ' ' << isMirrored);
      double const start = isReversed ? -test.start : test.start, range[2] = {start, start + HALF_PI};
      GArc const profile(XYZ(3, 0, 0), 1, isReversed ? z : x, isReversed ? x : z, range);
      Owner<Surface> surface(new SurfRev(x, y, z, XYZ(), &profile));
      Owner<Geometry> const geom = makePatch(std::move(surface), {test.around - PI / 3, start},
                                             {test.around + PI / 3, start + HALF_PI}, isReversed);
      Trf mirror;
      mirror.setMirrorTrf(XYZ(), z);
      if (isMirrored) ASSERT_EQ(geom->transform(mirror), ERR_SUCCESS);
      EXPECT_NEAR(Silhouettes(getFace(*geom, 0), View{x}).measureLength(), test.length, 0.001);
    }
  }
}

// Radii 3 and 1, cut at 0 and 180 degrees about the axis, and at 45 and 225 around the tube.
TEST(FaceSilhouettesTest, ToriAreTracedInClosedForm) {
  std::vector<Owner<Geometry>> faces;
  for (double const u : {0.0, PI}) {
    for (double const v : {45 * DEGREE, 225 * DEGREE}) {
      double const range[2] = {v, v + PI};
      GArc const profile(XYZ(3, 0, 0), 1, XYZ(1, 0, 0), XYZ(0, 0, 1), range);
      Owner<Surface> surface(new SurfRev(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), &profile));
      faces.push_back(makePatch(std::move(surface), {u, v}, {u + PI, v + PI}));
    }
  }
  struct {
    View view;
    double length;     // 0: unknown
    int numCrossings;  // of the boundaries
  } const cases[] = {
      {{{0, 0, 1}}, 12 * PI, 8},
      {{{1, 0, 0}}, 16 * PI, 16},
      {{{1, 0, 0}, false, false, true, 101, 50}, 12 * PI, 8},
      {{{1, 0, 0}, false, false, true, 2, 50}, 16 * PI, 16},
      // Around the tube while u hardly changes; less than from the side, as the inner silhouette turns back at cusps.
      {{{1, 0, 0.02}, false, false, true, 2, 50}, 47.015, 16},
      {{{1, 2, 2}}, 0, 16},
      {{{1, 2, 2}, false, false, true, 2, 50}, 0, 16},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double length = 0;
    int numCrossings = 0;
    for (Owner<Geometry> const& geom : faces) {
      Silhouettes const found(getFace(*geom, 0), test.view);
      found.expectOnSilhouette(getFace(*geom, 0), test.view, 1e-8);
      length += found.measureLength();
      numCrossings += found.edges.size();
    }
    if (test.length > 0) EXPECT_NEAR(length, test.length, 0.005 * test.length);
    EXPECT_GT(length, 0);
    EXPECT_EQ(numCrossings, test.numCrossings);
  }
}

// The profile runs through points in x and z, with its derivatives there; v counts the points.
Owner<Surface> revolveSpline(std::vector<UV> const& pnts, std::vector<UV> const& derivs) {
  Arr<XYZ> points, tangents;
  Arr<double> params;
  for (size_t i = 0; i < pnts.size(); ++i) {
    points.append(XYZ(pnts[i].u, 0, pnts[i].v));
    tangents.append(XYZ(derivs[i].u, 0, derivs[i].v));
    params.append(i);
  }
  GHermiteSpline const profile(points, tangents, params, /*periodic=*/false);
  return Owner<Surface>(new SurfRev(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), &profile));
}

// z = x^2 + y^2: the silhouette lies in a plane.
TEST(FaceSilhouettesTest, OtherSurfacesAreTracedStepByStep) {
  Owner<Surface> surface = revolveSpline({{0.2, 0.04}, {1, 1}}, {{0.8, 0.32}, {0.8, 1.6}});
  Owner<Geometry> const geom = makePatch(std::move(surface), {-150 * DEGREE, 0}, {150 * DEGREE, 1});
  View const view{{1, 0, 1}};
  Silhouettes const found(getFace(*geom, 0), view);
  ASSERT_EQ(found.polylines.size(), 1);
  found.expectOnSilhouette(getFace(*geom, 0), view, 1e-8);
  GPolyLine const& line = *found.polylines[0];
  double const *const first = line.getCoord(0), *const last = line.getCoord(line.getNumCoords() - 1);
  EXPECT_NEAR(std::abs(first[1]), std::sqrt(0.75), 1e-5);
  EXPECT_NEAR(first[1], -last[1], 1e-5);
  for (int i = 0; i < line.getNumCoords(); ++i) {
    double const* const pnt = line.getCoord(i);
    EXPECT_NEAR(pnt[0], 0.5, 1e-6);
    EXPECT_NEAR(pnt[0] * pnt[0] + pnt[1] * pnt[1], pnt[2], 1e-6);
  }
}

TEST(FaceSilhouettesTest, RevolvedSplinesHaveThemAtPolesSeamsAndCusps) {
  auto const makeBowl = [] { return revolveSpline({{0, 0}, {1, 1}}, {{1, 0}, {1, 2}}); };
  auto const makeSpire = [] { return revolveSpline({{1, 0}, {0, 2}}, {{-0.2, 1}, {-1, 2}}); };
  auto const makeVase = [] {
    return revolveSpline({{1, 0}, {2, 1}, {1, 2}, {2, 3}}, {{0, 1.5}, {0, 1.5}, {0, 1.5}, {0, 1.5}});
  };
  auto const makeRim = [] { return revolveSpline({{1.5, 0}, {2, 1}, {1, 2}}, {{1, 1.5}, {0, -0.5}, {-1, 1.5}}); };
  auto const makeSharpRim = [] { return revolveSpline({{1.5, 0}, {2, 1}, {1, 2}}, {{0, 1}, {0, -0.1}, {0, 1}}); };
  struct {
    Owner<Surface> surface;
    UV high;
    View view;
    int numLines;
    double length;  // 0: unknown
  } cases[] = {
      // Up to the pole: the parabola z = y^2.
      {makeBowl(), {PI, 1}, {{1, 0, 0}}, 1, 1.478943},
      {makeBowl(), {PI, 1}, {{5, 0, 0}, true}, 1, 0},
      // Two meet at the tip.
      {makeSpire(), {300 * DEGREE, 1}, {{5, 1, 1}, true}, 2, 0},
      {makeSpire(), {300 * DEGREE, 1}, {{1, 0.3, 0.3}}, 4, 0},
      {makeVase(), {PI, 3}, {{1, 0.2, 1}}, 4, 0},
      {makeVase(), {PI, 3}, {{1, 0.2, 1}, false, true}, 2, 0},
      // Both sides of the seam are the same place.
      {makeVase(), {TWO_PI, 3}, {{1, 0.2, 1}}, 4, 0},
      // Cut where the profile changes its bend; there the silhouette is the profile itself.
      {makeVase(), {PI, 3}, {{1, 0, 0}}, 4, 0},
      // Crossed by the circles where the face is level.
      {makeRim(), {PI, 2}, {{1, 0, 0}}, 6, 15.118},
      {makeSharpRim(), {PI, 2}, {{1, 0, 0}}, 6, 15.139},
  };
  for (auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const geom = makePatch(std::move(test.surface), {0, 0}, test.high);
    Silhouettes const found(getFace(*geom, 0), test.view);
    found.expectOnSilhouette(getFace(*geom, 0), test.view, 1e-6);
    EXPECT_EQ(found.polylines.size(), test.numLines);
    if (test.length > 0) EXPECT_NEAR(found.measureLength(), test.length, 1e-3);
  }
}

// The sides of half a vase, seen from the front, are silhouettes themselves. Edges that are drawn anyway aren't repeated.
TEST(FaceSilhouettesTest, HiddenEdgesMayBeSilhouettes) {
  Owner<Geometry> const geom = makePatch(
      revolveSpline({{1, 0}, {2, 1}, {1, 2}, {2, 3}}, {{0, 1.5}, {0, 1.5}, {0, 1.5}, {0, 1.5}}), {0, 0}, {PI, 3});
  Face const* const face = getFace(*geom, 0);
  View const view{{0, 1, 0}};
  EXPECT_EQ(Silhouettes(face, view).polylines.size(), 0);
  double length = 0;
  for (int k = 0; k < geom->getEdgeList().size(); ++k) {
    Edge* const edge = geom->getEdgeList()[k];
    edge->setVisibleType(VT_HIDDEN);
    if (edge->getPnt(0)[0][0] != edge->getPnt(1)[0][0]) continue;
    for (int i = 1; i < edge->numPnts(); ++i) {
      XYZ from, to;
      (void)edge->getEdgePntXyz(i - 1, /*side=*/0, from);
      (void)edge->getEdgePntXyz(i, /*side=*/0, to);
      length += vecDist(from, to);
    }
  }
  Silhouettes const found(face, view);
  found.expectOnSilhouette(face, view, 1e-6);
  EXPECT_EQ(found.polylines.size(), 2);
  EXPECT_NEAR(found.measureLength(), length, 1e-9);
}

// On z = x^2 + y^2 the silhouette is x = 0.5. It touches the sides that lead to its ends.
TEST(FaceSilhouettesTest, SilhouettesMayStartAlongTheBoundary) {
  auto const getV = [](double u) { return (0.5 / std::cos(u) - 0.2) / 0.8; };
  double const end = 40 * DEGREE, slope = 0.5 * std::sin(end) / (std::cos(end) * std::cos(end)) / 0.8;
  struct {
    std::vector<UV> corners;
    double low, high;  // in y
  } const cases[] = {
      {makeRectangle({0, getV(0)}, {150 * DEGREE, 1}), 0, std::sqrt(0.75)},
      {{{-end, getV(end)}, {0, getV(end) - slope * end}, {end, getV(end)}, {end, 1}, {-end, 1}},
       -0.5 * std::tan(end),
       0.5 * std::tan(end)},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const geom =
        makePatch(revolveSpline({{0.2, 0.04}, {1, 1}}, {{0.8, 0.32}, {0.8, 1.6}}), test.corners);
    View const view{{1, 0, 1}};
    Silhouettes const found(getFace(*geom, 0), view);
    ASSERT_EQ(found.polylines.size(), 1);
    found.expectOnSilhouette(getFace(*geom, 0), view, 1e-6);
    GPolyLine const& line = *found.polylines[0];
    double const first = line.getCoord(0)[1], last = line.getCoord(line.getNumCoords() - 1)[1];
    EXPECT_NEAR(std::min(first, last), test.low, 1e-4);
    EXPECT_NEAR(std::max(first, last), test.high, 1e-4);
  }
}

// Lines that the closed form finds are found by the general search, too.
TEST(FaceSilhouettesTest, StraightLinesCanBeTraced) {
  Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
  Owner<Geometry> const geom = makePatch(std::move(surface), {-45 * DEGREE, 0}, {225 * DEGREE, 2});
  struct {
    View view;
    int numLines;
  } const cases[] = {
      {{{0, 1, 0}}, 2},
      {{{0, 1, 0}, false, true}, 2},
      {{{0, 1, 0}, false, false, true, 2.5}, 0},  // too short to be seen
      {{{2, 0, 1}, true}, 1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<GPolyLine> traced;
    ASSERT_EQ(computeSilhouettes(getFace(*geom, 0), test.view.getInfo(), &traced, nullptr, nullptr, nullptr, nullptr),
              ERR_SUCCESS);
    ASSERT_EQ(traced.size(), test.numLines);
    Silhouettes const found(getFace(*geom, 0), test.view);
    for (int i = 0; i < traced.size(); ++i) {
      EXPECT_NEAR(vecDist(traced[i]->getCoord(0), traced[i]->getCoord(1)), 2, 1e-9);
      auto const isSame = [&](int j) {
        return vecDist2d(found.polylines[j]->getCoord(0), traced[i]->getCoord(0)) < 1e-6;
      };
      EXPECT_TRUE(isSame(0) || isSame(found.polylines.size() - 1));
    }
  }
}

// A quarter of a dome over a grid whose last row is one point.
TEST(FaceSilhouettesTest, SilhouettesEndAtPolesOfGrids) {
  constexpr int COUNT = 9;
  Arr<XYZ> points;
  for (int j = 0; j < COUNT; ++j)
    for (int i = 0; i < COUNT; ++i) {
      double const u = i * HALF_PI / (COUNT - 1), v = j * HALF_PI / (COUNT - 1);
      points.append(j == COUNT - 1 ? XYZ(0, 0, 1)
                                   : XYZ(std::cos(v) * std::cos(u), std::cos(v) * std::sin(u), std::sin(v)));
    }
  Owner<HermiteSurf> surface = HermiteSurf::create(COUNT, COUNT, points);
  Arr<double> params[2];
  for (int const i : {0, 1}) ASSERT_EQ(surface->getParams(i, params[i]), ERR_SUCCESS);
  UV const high(params[0].back(), params[1].back());
  Owner<Geometry> const geom = makePatch(std::move(surface), {0, 0}, high);
  for (double const angle : {20 * DEGREE, 45 * DEGREE, 70 * DEGREE}) {
    SCOPED_TRACE(angle);
    View const view{{-std::sin(angle), std::cos(angle), 0}};
    Silhouettes const found(getFace(*geom, 0), view);
    EXPECT_EQ(found.polylines.size(), 1);
    EXPECT_NEAR(found.measureLength(), HALF_PI, 0.01);

    // From wherever on the last row.
    SilhouetteViewInfo const info = view.getInfo();
    TessEpsCntrl const tols;
    OrthogonalSilGen generator(getFace(*geom, 0), &info, &tols);
    Arr<RootOnEdge> ends;
    ASSERT_EQ(generator.getSilEndsOnFaceBndy(&ends, nullptr, nullptr, nullptr), ERR_SUCCESS);
    int const atPole = ends.size() == 2 && ends[1].m_uv[1] == high.v ? 1 : 0;
    ASSERT_EQ(ends[atPole].m_uv[1], high.v);
    double const u = ends[atPole].m_uv[0];
    ends[atPole].m_uv[0] = high.u * 0.9;
    ASSERT_EQ(generator.correctSilParamsAtSingularPoints(&ends), ERR_SUCCESS);
    EXPECT_NEAR(ends[atPole].m_uv[0], u, 1e-3);
  }
}

TEST(FaceSilhouettesTest, PushedCopiesLieTowardsTheViewer) {
  Owner<Geometry> const cylinder = makeCylinder();
  SilhouetteViewInfo const view(XYZ(1, 0, 0), ProjectionParallel, /*convexOnly=*/true, /*viewDependentDetail=*/false,
                                /*cachePushedSilhouettes=*/true, /*minDisplayDistance=*/2);
  OwnerArr<GPolyLine> polylines, pushed;
  Arr<Arr<double[2]>> uvLoops;
  getFace(*cylinder, 0)->computeSilhouetteEdges(view, &polylines, nullptr, nullptr, &uvLoops, &pushed);
  ASSERT_EQ(polylines.size(), 1);
  ASSERT_EQ(pushed.size(), 1);
  ASSERT_EQ(pushed[0]->getNumCoords(), 2);
  for (int i = 0; i < 2; ++i) {
    double const *const from = polylines[0]->getCoord(i), *const to = pushed[0]->getCoord(i);
    EXPECT_GT(to[0], from[0]);
    EXPECT_NEAR(to[1], from[1], 1e-9);
    EXPECT_NEAR(to[2], from[2], 1e-9);
  }
}

// Where the boundary of a patch turns from the viewer, a silhouette ends.
void expectEndsAtTurns(Face const* face, View const& view, Silhouettes const& found) {
  auto const getFacing = [&](UV const& uv, XYZ* pnt) {
    XYZ normal;
    face->evaluate(uv, *pnt, nullptr, nullptr, normal);
    XYZ sight = view.isPerspective ? *pnt - view.vec : view.vec;
    (void)sight.unit();
    return vecDot(normal, sight);
  };
  for (Edge const* edge = face->getFirstLoop()->first();;) {
    for (int i = 1; i < edge->numPnts(); ++i) {
      XYZ a, b;
      double const before = getFacing(edge->getPnt(i - 1)[0], &a), after = getFacing(edge->getPnt(i)[0], &b);
      if (before * after >= 0) continue;
      bool isEnd = false;
      for (int j = 0; j < found.polylines.size(); ++j) {
        GPolyLine const& line = *found.polylines[j];
        for (int k : {0, line.getNumCoords() - 1}) {
          double const detour = vecDist(a, line.getCoord(k)) + vecDist(line.getCoord(k), b) - vecDist(a, b);
          isEnd = isEnd || detour < 0.1 * vecDist(a, b);
        }
      }
      EXPECT_TRUE(isEnd) << "at (" << edge->getPnt(i)[0][0] << ", " << edge->getPnt(i)[0][1] << ") " << before << ' '
                         << after;
    }
    edge = edge->next(face);
    if (edge == face->getFirstLoop()->first()) break;
  }
}

TEST(FaceSilhouettesTest, AllKindsOfSurfacesHaveThemFromBoundaryToBoundary) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> coord(-1, 1);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    Owner<Geometry> const geom = makePatch(kind.make(), kind.lo, kind.hi);
    Face const* const face = getFace(*geom, 0);
    XYZ centre;
    ASSERT_EQ(face->evaluateAtCenterOfEnvelope(centre), ERR_SUCCESS);
    for (int i = 0; i < 20; ++i) {
      XYZ const dir(coord(random), coord(random), coord(random));
      View const view = i % 2 ? View{centre + dir * 20, true} : View{dir};
      SCOPED_TRACE(kind.name + " " + std::to_string(i));
      Silhouettes const found(face, view);
      found.expectOnSilhouette(face, view, face->surfaceType() == SURF_TYPE_SURFREV ? TENTH_DEGREE : 1e-6);
      expectEndsAtTurns(face, view, found);
    }
  }
}

// Steps are as long as the display allows, and what can't be seen on it isn't traced.
TEST(FaceSilhouettesTest, RuledSurfacesFollowTheDisplay) {
  int numTraced = 0;
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    if (!kind.name.starts_with("Ruled")) continue;
    SCOPED_TRACE(kind.name);
    Owner<Geometry> const geom = makePatch(kind.make(), kind.lo, kind.hi);
    for (XYZ const& dir : {XYZ(1, 2, -0.5), XYZ(-1, 0.3, 0.2), XYZ(0.2, 0.1, 1)}) {
      Face const* const face = getFace(*geom, 0);
      Silhouettes const exact(face, {dir}), fine(face, {dir, false, false, true, 2, 1000}),
          coarse(face, {dir, false, false, true, 2, 1e-3});
      EXPECT_EQ(fine.polylines.size(), exact.polylines.size());
      EXPECT_NEAR(fine.measureLength(), exact.measureLength(), 0.01 * exact.measureLength());
      EXPECT_EQ(coarse.polylines.size(), 0);
      numTraced += exact.polylines.size();
    }
  }
  EXPECT_GT(numTraced, 5);
}

// Seen nearly along the plane of its equator, most of the outline lies within a small range of latitudes.
TEST(FaceSilhouettesTest, SpheresAreRoundFromEverySide) {
  Owner<Geometry> const sphere = makeSphere(1);
  for (double const tilt : {0.05, 0.3, 0.7}) {
    double length = 0;
    for (ActiveFaceIter it(sphere.get()); !it.isDone(); it.increment())
      length += Silhouettes(it.data(), {{1, 0.3, tilt}}).measureLength();
    EXPECT_NEAR(length, TWO_PI, 0.005) << tilt;
  }
}

// From close by, and from the middle of a half also from farther away, the outline meets no edge. From nearly the height of the
// top it passes just beside the pole.
TEST(FaceSilhouettesTest, SpheresHaveTheirOutlineFromEveryEyePoint) {
  Owner<Geometry> const sphere = makeSphere(1);
  for (XYZ const& eye : {XYZ(-0.3, 1.4, -0.5), XYZ(0.05, -8, 0.9), XYZ(0.1, 5, 0), XYZ(0.7, 0.9, 0.8),
                         XYZ(0.45, 2.5, 0.999), XYZ(0.5, 2.5, 0.9995), XYZ(0.5, 2.5, 1.00001)}) {
    View const view{eye, /*isPerspective=*/true};
    double length = 0;
    for (ActiveFaceIter it(sphere.get()); !it.isDone(); it.increment()) {
      Silhouettes const silhouettes(it.data(), view);
      silhouettes.expectOnSilhouette(it.data(), view, 1e-3);
      length += silhouettes.measureLength();
    }
    EXPECT_NEAR(length, TWO_PI * std::sqrt(1 - 1 / vecDot(eye, eye)), 0.02) << eye.z;
  }
}

// The outline passes within the tolerance of the pole, and both ways from there lie in the face.
TEST(FaceSilhouettesTest, PartsOfDomesHaveTheirOutlineFromTheHeightOfTheirTop) {
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  GArc const arc = makeProfileArc({0, 0}, 1, 0, HALF_PI, 11);
  profile->appendCopy(&arc);
  profile->append(new GLine(XYZ(0, 0, 1), XYZ(), 12));
  profile->append(new GLine(XYZ(), XYZ(1, 0, 0), 13));
  Owner<Geometry> const dome = makeRevolvedSolid(std::move(profile), 0, 240 * DEGREE);
  for (double const height : {1 - 1e-6, 1 + 1e-6}) {
    double length = 0;
    for (ActiveFaceIter it(dome.get()); !it.isDone(); it.increment()) {
      length += Silhouettes(it.data(), View{{-1.5, 2.6, height}, /*isPerspective=*/true}).measureLength();
    }
    EXPECT_NEAR(length, 3.19, 0.01) << height;
  }
}

// Seen from the height of its top, the outline there runs along a circle on which the face is flat, and others turn off from it.
TEST(FaceSilhouettesTest, ToriHaveTheirWholeOutlineFromTheHeightOfTheirTop) {
  Owner<Geometry> const torus = makeTorus(1, 0.5);
  struct {
    double height, length;
  } const cases[] = {{0.496, 15.89}, {0.5, 16.1}, {0.500007, 16.1}, {0.502, 15.99}};
  for (auto const& [height, expected] : cases) {
    View const view{{3, 0.5, height}, /*isPerspective=*/true};
    double length = 0;
    for (ActiveFaceIter it(torus.get()); !it.isDone(); it.increment()) {
      Silhouettes const silhouettes(it.data(), view);
      silhouettes.expectOnSilhouette(it.data(), view, 1e-3);
      length += silhouettes.measureLength();
    }
    EXPECT_NEAR(length, expected, 0.05) << height;
  }
}

// Half of a hollow round the waist of a column, looked at from the plane in which it ends.
TEST(FaceSilhouettesTest, SilhouettesAreKeptThoughTheirEndsMeetOnThePage) {
  constexpr double RADIUS = 0.6;
  Owner<CurveLoop> profile(new CurveLoop(false));
  profile->append(new GLine(XYZ(), XYZ(2.1, 0, 0), 11));
  GArc hollow = makeProfileArc({2.1, RADIUS}, RADIUS, HALF_PI, 3 * HALF_PI, 12);
  hollow.flip();
  profile->appendCopy(&hollow);
  profile->append(new GLine(XYZ(2.1, 0, 2 * RADIUS), XYZ(0, 0, 2 * RADIUS), 13));
  profile->append(new GLine(XYZ(0, 0, 2 * RADIUS), XYZ(), 14));
  Owner<Geometry> const column = makeRevolvedSolid(std::move(profile), 0, TWO_PI);
  View view{XYZ(-85.8, 0, 25.9), /*isPerspective=*/true};
  view.scale = 9000;
  int numHollows = 0;
  for (ActiveFaceIter it(column.get()); !it.isDone(); it.increment()) {
    if (it.data()->isPlanar()) continue;
    ++numHollows;
    view.viewDependentDetail = false;
    double const length = Silhouettes(it.data(), view).measureLength();
    EXPECT_GT(length, 1);
    view.viewDependentDetail = true;
    EXPECT_NEAR(Silhouettes(it.data(), view).measureLength(), length, 0.01);
  }
  EXPECT_EQ(numHollows, 2);
}

// The foot of a column is hollowed out. In some of the views, the last step of the trace leads past the cusp.
TEST(FaceSilhouettesTest, WhatIsSeenBeginsAtTheCusp) {
  constexpr double RADIUS = 0.4, INSIDE = 2, OUTSIDE = INSIDE + RADIUS, DIST = 90;
  Owner<CurveLoop> profile(new CurveLoop(false));
  profile->append(new GLine(XYZ(), XYZ(OUTSIDE, 0, 0), 11));
  GArc hollow = makeProfileArc({OUTSIDE, RADIUS}, RADIUS, PI, 3 * HALF_PI, 12);
  hollow.flip();
  profile->appendCopy(&hollow);
  profile->append(new GLine(XYZ(INSIDE, 0, RADIUS), XYZ(0, 0, RADIUS), 13));
  profile->append(new GLine(XYZ(0, 0, RADIUS), XYZ(), 14));
  Owner<Geometry> const column = makeRevolvedSolid(std::move(profile), 0, TWO_PI);
  for (int i = 0; i < 20; ++i) {
    SCOPED_TRACE(i);
    double const around = 0.3 * i;
    View view{XYZ(std::cos(around), std::sin(around), 0.3) * DIST, /*isPerspective=*/true, /*convexOnly=*/true};
    view.scale = 100 * DIST;
    for (ActiveFaceIter it(column.get()); !it.isDone(); it.increment()) {
      if (it.data()->isPlanar()) continue;
      view.viewDependentDetail = false;
      double const length = Silhouettes(it.data(), view).measureLength();
      view.viewDependentDetail = true;
      EXPECT_NEAR(Silhouettes(it.data(), view).measureLength(), length, 0.02);
    }
  }
}

// Through a grid of points that lie one apart in each parameter.
Owner<HermiteSurf> makeSheet(int numU, int numV, std::function<XYZ(int, int)> const& getPlace) {
  Arr<XYZ> points;
  Arr<double> params[2];
  for (int i = 0; i < numU; ++i) params[0].append(i);
  for (int j = 0; j < numV; ++j) params[1].append(j);
  for (int j = 0; j < numV; ++j)
    for (int i = 0; i < numU; ++i) points.append(getPlace(i, j));
  return HermiteSurf::create(numU, numV, points, false, false, params[0], params[1], {}, {}, {}, {});
}

// Of half a pipe that winds to and fro. Its radius is 0.1.
XYZ getPlaceOnPipe(int i, double angle) {
  double const x = 0.5 * i;
  return {x, std::sin(x) + 0.1 * std::cos(angle), 0.1 * std::sin(angle)};
}

// Between two bends a surface is straight, and its curvature asks for no more points. Seen from above, the outline of the pipe
// begins there.
TEST(FaceSilhouettesTest, OutlinesKeepToSurfacesThatBendToAndFro) {
  GLine const side(XYZ(1.75, -1.75, 0), XYZ(1.75, 1.75, 0));
  double const range[] = {-PI / 4, PI / 4};
  GArc const rim(XYZ(0, 0, 4.5), 1.75, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  struct {
    Owner<Geometry> geom;
    View view;
  } const cases[] = {
      {makePatch(Owner<Surface>(new RuledSurf(&side, &rim)), UV(0, 0), UV(1, 1)),
       {{0.232, 0.795, 0.56}, false, false, true, 2, 200}},
      {makePatch(makeSheet(40, 5, [](int i, int j) { return getPlaceOnPipe(i, 0.5 * (j - 2)); }), UV(0, 0), UV(39, 4)),
       {{0, 0, 1}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Face const* const face = getFace(*test.geom, 0);
    Silhouettes const found(face, test.view);
    EXPECT_EQ(found.polylines.size(), 1);
    EXPECT_LT(found.measureWidestGap(face), 0.002);
  }
}

// The outline of the pipe winds about the edge of the face. Where it crosses that may be overlooked, by the neighbour too.
TEST(FaceSilhouettesTest, OutlinesGoOnBesideSeams) {
  constexpr int COUNT = 37;
  auto const getPlace = [](int i, int j) { return getPlaceOnPipe(i, 0.1 * j - 0.004 * std::cos(PI / 6 * i)); };
  Owner<Geometry> const geom = makePatch(makeSheet(COUNT, 5, getPlace), UV(0, 0), UV(COUNT - 1, 4));
  SilhouetteViewInfo const view = View{{0, 0, 1}}.getInfo();
  TessEpsCntrl const tols;
  OrthogonalSilGen generator(getFace(*geom, 0), &view, &tols);
  Arr<RootOnEdge> crossings, ends;
  ASSERT_EQ(generator.getSilEndsOnFaceBndy(&crossings, nullptr, nullptr, nullptr), ERR_SUCCESS);
  for (RootOnEdge const& crossing : crossings)
    if (crossing.m_uv[0] == 0 || crossing.m_uv[0] == COUNT - 1) ends.append(crossing);
  ASSERT_EQ(ends.size(), 2);
  OwnerArr<GPolyLine> polylines;
  ASSERT_EQ(generator.traceSilhouettes(ends, &polylines, nullptr), ERR_SUCCESS);
  EXPECT_EQ(polylines.size(), 1);
  EXPECT_NEAR(Silhouettes(getFace(*geom, 0), {{0, 0, 1}}).measureLength(), /*all along the pipe*/ 21.784, 0.01);
}

// From a square to a circle that juts out over the middle of its straight edges.
TEST(FaceSilhouettesTest, DuctsHaveTheirOutlineFromAbove) {
  constexpr double HEIGHT = 4;
  CurveLoop circle(/*open=*/false);
  for (int i = 0; i < 4; ++i) {
    double const range[] = {(i - 1.5) * HALF_PI, (i - 0.5) * HALF_PI};
    circle.append(new GArc(XYZ(0, 0, HEIGHT), 1.2, XYZ(1, 0, 0), XYZ(0, 1, 0), range, 5 + i));
  }
  LocalGeomGenerator generator;
  Geometry duct{TessEpsCntrl()};
  duct.setCurGeomGenerator(&generator);
  ASSERT_EQ(createBlendSolid(makePolygonLoop({{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}).get(), &circle, &duct,
                             BlendHistInfo(), /*vertexPairs=*/nullptr,
                             /*useFirstGenerationIfCoplanar=*/false, /*options=*/nullptr),
            ERR_SUCCESS);
  for (View const& view : {View{{0, 0, 1}}, View{{0, 0, 100}, /*isPerspective=*/true}}) {
    double length = 0;
    for (ConstActiveFaceIter it(&duct); !it.isDone(); it.increment())
      length += Silhouettes(it.data(), view).measureLength();
    EXPECT_NEAR(length, 8 * HEIGHT, 0.1);
  }
}

// It meets no edge.
TEST(FaceSilhouettesTest, HillsAndHollowsHaveTheirOutline) {
  for (double const height : {3, -3}) {
    auto const getPlace = [&](int i, int j) {
      return XYZ(i, j, height * std::exp(-0.2 * ((i - 6) * (i - 6) + (j - 5) * (j - 5))));
    };
    Owner<Geometry> const geom = makePatch(makeSheet(13, 11, getPlace), UV(0, 0), UV(12, 10));
    for (View const& view : {View{{1, 0.3, 0.5}}, View{{40, 10, 20}, /*isPerspective=*/true}}) {
      Silhouettes const found(getFace(*geom, 0), view);
      found.expectOnSilhouette(getFace(*geom, 0), view, 1e-6);
      std::vector<XYZ> ends;
      for (int i = 0; i < found.polylines.size(); ++i)
        for (int const k : {0, found.polylines[i]->getNumCoords() - 1}) ends.push_back(found.polylines[i]->getCoord(k));
      EXPECT_GT(ends.size(), 2);
      for (XYZ const& end : ends)
        EXPECT_EQ(std::count_if(ends.begin(), ends.end(), [&](XYZ const& p) { return vecDist(p, end) < 1e-6; }), 2);
    }
  }
}

// Splines go on in ever smaller waves there, and without them it is edge-on all over.
TEST(FaceSilhouettesTest, LevelGroundBesideAHillHasHardlyAnyOutlines) {
  auto const getPlace = [](int i, int j) {
    double const dist = std::hypot(i - 15, j - 12);
    return XYZ(i, j, dist > 6 ? 0 : 1 + std::cos(dist * PI / 6));
  };
  Owner<Geometry> const geom = makePatch(makeSheet(31, 25, getPlace), UV(0, 0), UV(30, 24));
  for (XYZ const& dir : {XYZ(0, -1, 0), XYZ(1, 0, 0)})
    EXPECT_LT(Silhouettes(getFace(*geom, 0), {dir}).polylines.size(), 20);
}

}
