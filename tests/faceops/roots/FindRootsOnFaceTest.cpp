/*
 * Finds where a function on a face is zero along the boundary. A path samples one edge in loop
 * direction, a search finds the roots along such a path, and the search over the whole boundary
 * also settles what counts at the vertices between edges. The tests state the expected roots as
 * points in the face's parameter plane. They cover zeros that are merely touched, edges that are
 * zero throughout, close pairs of roots and poles.
 */
#include "faceops/roots/FindRootsOnFace.h"

#include <gtest/gtest.h>

#include <functional>

#include "topology/SampleSolids.h"

namespace {

// The flag is passed on as given and not checked against the function, so the same function can be
// searched with and without it.
struct TestFunction final : FunctionOnFace {
  explicit TestFunction(std::function<double(UV)> f, bool isSinusoidal = false)
      : m_f(std::move(f)), m_isSinusoidal(isSinusoidal) {}
  double operator()(double const* uv) const override { return m_f(uv); }
  bool isSinusoidalOnArcs() const override { return m_isSinusoidal; }

  std::function<double(UV)> m_f;
  bool m_isSinusoidal;
};

TEST(FindRootsOnFaceBndyTest, RootsAtVerticesCountOnceOrNotAtAll) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})}), cylinder = makeCylinder();
  Owner<Geometry> const ring = makeSheet({makeRectangle({0, 0}, {3, 3}), makeHole({1, 1}, {2, 2})});
  Face const *const plate = getFace(*square, 0), *const disc = getFace(*cylinder, 3);  // of two edges
  struct {
    Face const* face;
    std::function<double(UV)> f;
    // A zero without a change of sign is no root: u + v is zero at the corner (0, 0) and positive
    // on the rest of the boundary. u - v changes sign at two corners, which are roots but not
    // interior ones. An edge that is zero throughout gives its two ends as roots.
    std::vector<UV> roots;
    int numInterior, numZeroEdges;
  } const cases[] = {
      {plate, [](UV p) { return p.u - 1; }, {{1, 0}, {1, 2}}, 2, 0},
      {plate, [](UV p) { return p.u + p.v; }, {}, 0, 0},
      {plate, [](UV p) { return p.u - p.v; }, {{0, 0}, {2, 2}}, 0, 0},
      {plate, [](UV p) { return p.v; }, {{2, 0}, {0, 0}}, 0, 1},
      {getFace(*ring, 0), [](UV p) { return p.u - 1.5; }, {{1.5, 0}, {1.5, 3}, {1.5, 2}, {1.5, 1}}, 4, 0},
      {disc, [](UV p) { return p.u + p.v - 1; }, {{1, 0}, {0, 1}}, 1, 0},
      {disc, [](UV p) { return std::abs(p.v) + 1 - p.u; }, {}, 0, 0},
      // Touches zero at (1, 0), passes it at the other vertex.
      {disc, [](UV p) { return p.v > 0 ? p.v : -p.u * p.v; }, {{-1, 0}, {0, -1}}, 1, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<RootOnEdge> roots;
    Arr<GEdge*> interiorEdges;
    Arr<double> interiorParams;
    Arr<Edge*> zeroEdges;
    TestFunction const f(test.f);
    ASSERT_EQ(findRootsOnFaceBndy(&f, test.face, &roots, &interiorEdges, &interiorParams, 5, &zeroEdges), ERR_SUCCESS);
    ASSERT_EQ(roots.size(), static_cast<int>(test.roots.size()));
    for (int i = 0; i < roots.size(); ++i) {
      EXPECT_LT(vecDist2d(roots[i].m_uv, test.roots[i]), 1e-5);
      EdgePnt pnt;
      // The edge and parameter of a root must lead to the same point as its uv, read from this
      // face's side of the edge.
      EXPECT_EQ(roots[i].m_pEdge->evalUV(roots[i].m_param, &pnt), ERR_SUCCESS);
      EXPECT_LT(vecDist2d(pnt[roots[i].m_pEdge->getSide(test.face)], test.roots[i]), 1e-5);
    }
    EXPECT_EQ(interiorEdges.size(), test.numInterior);
    EXPECT_EQ(interiorParams.size(), test.numInterior);
    EXPECT_EQ(zeroEdges.size(), test.numZeroEdges);
  }
}

// The samples on the lower and the upper side are 0.5 apart.
TEST(FindRootsOnFaceBndyTest, PairsBetweenTwoSamplesAreFound) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})});
  // On the lower side the values are 0.1 at u = 0.5 and 0.2 at u = 1, so the roots 0.6 and 0.8 lie
  // between two samples of the same sign. On the upper side the factor 1 - v is -1, which turns
  // the dip into a hump.
  TestFunction const f([](UV p) { return (1 - p.v) * (std::abs(p.u - 0.7) - 0.1); });
  Arr<RootOnEdge> roots;
  ASSERT_EQ(findRootsOnFaceBndy(&f, getFace(*square, 0), &roots, nullptr, nullptr, 5), ERR_SUCCESS);
  UV const expected[] = {{0.6, 0}, {0.8, 0}, {2, 1}, {0.8, 2}, {0.6, 2}, {0, 1}};
  ASSERT_EQ(roots.size(), 6);
  for (int i = 0; i < 6; ++i) EXPECT_LT(vecDist2d(roots[i].m_uv, expected[i]), 1e-5);
}

// At the samples in the middle of the lower and the upper side the function is zero but for rounding.
TEST(FindRootsOnFaceBndyTest, RootsBesideSamplesNearZeroAreFound) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})});
  for (double const slope : {1e-6, -1e-6}) {
    // The value at u = 1 is 1e-12, and the root lies 1e-12 / 1e-6 = 1e-6 away from it, to the left
    // for the rising function and to the right for the falling one.
    TestFunction const f([&](UV p) { return slope * (p.u - 1) + 1e-12; });
    Arr<RootOnEdge> roots;
    ASSERT_EQ(findRootsOnFaceBndy(&f, getFace(*square, 0), &roots, nullptr, nullptr, 5), ERR_SUCCESS);
    ASSERT_EQ(roots.size(), 2);
    for (int i = 0; i < 2; ++i) EXPECT_LT(vecDist2d(roots[i].m_uv, UV(1, 2 * i)), 1e-5);
  }
}

// A root where the boundary jumps at the pole stands at the end of the edge before.
TEST(FindRootsOnFaceBndyTest, PolesBelongToTheEdgeBefore) {
  Owner<Geometry> const geom = makeConeSector();
  Face* const face = getFace(*geom, 0);
  EdgeLoop* const loop = face->getFirstLoop();
  // At the pole u jumps from one side of 0.5 to the other, so the sign changes between two edges.
  TestFunction const f([](UV p) { return p.u - 0.5; });
  Arr<RootOnEdge> roots;
  ASSERT_EQ(findRootsOnFaceBndy(&f, face, &roots, nullptr, nullptr, 5), ERR_SUCCESS);
  ASSERT_EQ(roots.size(), 2);
  EXPECT_TRUE(!roots[0].m_onArtificialEdge && roots[1].m_onArtificialEdge);
  EXPECT_EQ(roots[1].m_pEdge, loop->last());
  EXPECT_EQ(roots[1].m_param, 1);
}

// Half a circle around a cylinder, from angle 0 to PI, and back.
TEST(FindRootsOnPathTest, ExtremaOfArcsStandInForTheirSamples) {
  Owner<Geometry> const cylinder = makeCylinder();
  Face* const shell = getFace(*cylinder, 0);
  Edge* const lower = shell->getFirstLoop()->first();
  // Two edges further on in the loop comes the opposite arc, which runs through the same angles
  // the other way.
  Edge* const upper = lower->next(shell)->next(shell);
  struct {
    std::function<double(UV)> f;
    // sin(u) + 1e-5 comes down to 1e-5 at both ends, 0 and PI, without reaching zero, so such a
    // near miss must not count.
    std::vector<double> roots;  // angles
    // A function that is zero along the whole path makes the search use offset points, and there
    // are no roots to report.
    bool usesOffset;
  } const cases[] = {
      {[](UV p) { return std::cos(p.u - 0.4); }, {0.4 + HALF_PI}, false},
      {[](UV p) { return std::cos(p.u + 0.4); }, {HALF_PI - 0.4}, false},
      {[](UV p) { return -std::cos(p.u); }, {HALF_PI}, false},
      {[](UV p) { return std::sin(p.u) + 1e-5; }, {}, false},
      {[](UV) { return 0.0; }, {}, true},
  };
  for (auto const& test : cases) {
    // The flag may change how the roots are found, but not which ones.
    for (bool const isSinusoidal : {false, true}) {
      for (Edge* const edge : {lower, upper}) {
        SCOPED_TRACE(testing::Message() << &test - cases << isSinusoidal << (edge == upper));
        TestFunction const f(test.f, isSinusoidal);
        EdgePathOnFace const path(edge, shell, 5);
        Arr<RootOnPath> roots;
        bool usesOffset = false;
        ASSERT_EQ(findRootsOnPath(&f, &path, &roots, &usesOffset), ERR_SUCCESS);
        EXPECT_EQ(usesOffset, test.usesOffset);
        ASSERT_EQ(roots.size(), static_cast<int>(test.roots.size()));
        for (int i = 0; i < roots.size(); ++i) EXPECT_NEAR(roots[i].m_uv[0], test.roots[i], 1e-9);
      }
    }
  }
}

TEST(EdgePathOnFaceTest, SamplesRunAsTheLoopDoes) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face* const face = getFace(*square, 0);
  for (bool const isFlipped : {false, true}) {
    Edge* const edge = face->getFirstLoop()->first();
    // This turns the parameter round but not the loop, so the path still starts at (0, 0), now
    // with t = 1.
    if (isFlipped) (void)edge->reverseParametrization();
    for (int const numSamples : {0, 5}) {
      EdgePathOnFace const path(edge, face, numSamples);
      // A request for fewer than two samples is raised to two.
      EXPECT_EQ(path.getNumPoints(), std::max(numSamples, 2));
      UV uv;
      double t;
      EXPECT_EQ(path.getPoint(0, uv, &t, /*offset=*/false), ERR_SUCCESS);
      EXPECT_TRUE(uv == UV(0, 0) && t == (isFlipped ? 1 : 0));
      // The face lies above its lower side, so the offset of 5e-6 shows in v.
      EXPECT_EQ(path.getPoint(0, uv, &t, /*offset=*/true), ERR_SUCCESS);
      EXPECT_NEAR(uv.v, 5e-6, 1e-9);  // into the face
      // Indices end at getNumPoints() - 1, so this one is refused.
      EXPECT_EQ(path.getPoint(path.getNumPoints(), uv, &t, /*offset=*/false), ERR_BAD_ARGUMENTS);
    }
  }
}

TEST(EdgePathOnFaceTest, ParametersMayStandALittleOutside) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face* const face = getFace(*square, 0);
  EdgePathOnFace const path(face->getFirstLoop()->first(), face, 2);
  struct {
    // The answer changes twice within about 2e-9 beyond an end: first accepted, then just outside,
    // then refused. Both ends of the edge are held to the same limits.
    double excess;
    Err err;
  } const cases[] = {{0.9e-9, ERR_SUCCESS}, {1.5e-9, ERR_JUST_OUTSIDE}, {2.1e-9, ERR_BAD_ARGUMENTS}};
  for (auto const& test : cases) {
    UV uv;
    EXPECT_EQ(path.evaluate(1 + test.excess, uv, /*offset=*/false), test.err);
    EXPECT_EQ(path.evaluate(-test.excess, uv, /*offset=*/false), test.err);
  }
}

}
