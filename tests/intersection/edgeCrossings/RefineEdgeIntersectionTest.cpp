/*
 * Approximate crossings of two edges on a common face are refined, and the results are compared
 * with places known from the geometry. The first test varies what lies behind the edges, from
 * nothing to surfaces at an angle or tangent to the face. The second leaves both edges one-sided
 * on a cylinder, a full turn apart in u. The last covers the rule that snaps or rejects parameters
 * near the ends of a curve.
 */
#include "intersection/edgeCrossings/RefineEdgeIntersection.h"

#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

// Edge 1 runs along x, edge 2 along y; they meet in the origin, at half their lengths. The refinement starts nearby.
TEST(RefineEdgeIntersectionTest, FindsThePlaceFromNearby) {
  MakeSurface const none = [] { return Owner<Surface>(); };
  // Each wall leans but holds its edge: y + 0.5z = 0 meets z = 0 in the x axis, and x + 0.2z = 0
  // meets it in the y axis.
  MakeSurface const wall1 = plane(XYZ(0, 1, 0.5), O), wall2 = plane(XYZ(1, 0, 0.2), O);
  // Fillets, which go on from the common face without a bend.
  MakeSurface const fillet1 = cylinder(X, Z, 1), fillet2 = cylinder(Y, Z, 1);
  struct {
    char const* what;
    // These are makers because a face takes over the surface it is given, and the same wall serves
    // several rows.
    MakeSurface behind1, behind2;
  } const cases[] = {
      {"walls", wall1, wall2},
      {"one wall", wall1, none},
      {"the other wall", none, wall2},
      {"no walls", none, none},
      {"a wall and a fillet", wall1, fillet2},
      {"a fillet and a wall", fillet1, wall2},
      {"fillets", fillet1, fillet2},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.what);
    SampleFaceWithEdges face;
    Edge* edges[2];
    std::vector<UV> const lines[2] = {{{-1, 0}, {1, 0}}, {{0, -1}, {0, 1}}};
    for (int i : {0, 1}) {
      Owner<Surface> behind = (i == 0 ? test.behind1 : test.behind2)();
      edges[i] = behind ? face.addEdge(lines[i], std::move(behind)) : face.addEdge(lines[i]);
    }
    // With edges from -1 to 1, these starts lie at x = 0.006 and y = -0.008.
    double params[2] = {0.503, 0.496};
    EdgePnt pnts[2];
    // The points are refined together with the parameters, so they have to start from the same
    // places.
    for (int i : {0, 1}) (void)edges[i]->evalUV(params[i], &pnts[i]);
    EXPECT_EQ(
        refinedEdgeIntersection(edges[0], edges[1], 0, 0, &params[0], &params[1], &pnts[0], &pnts[1], TessEpsCntrl()),
        ERR_SUCCESS);
    for (int i : {0, 1}) {
      EXPECT_NEAR(params[i], 0.5, 1e-5);
      for (int side : {0, 1}) {
        if (!edges[i]->getFace(side)) continue;
        XYZ place;
        edges[i]->getFace(side)->evaluate(pnts[i][side], place);
        EXPECT_NEAR(place.length(), 0, 1e-5) << i << side;
      }
    }
  }
}

// Neither line nor arc: solved in the parameters, here across a seam.
TEST(RefineEdgeIntersectionTest, FreeEdgesMeetInTheParametersOfTheirFace) {
  SampleFaceWithEdges face(cylinder(Z, O, 2)());
  std::vector<UV> wave, slope;
  for (int i = 0; i <= 10; ++i) {
    double const s = 0.1 * (i - 5);
    wave.emplace_back(s, s * s * s);
    // The slope lies around u = TWO_PI and the wave around u = 0. They meet where sin(s) equals
    // (0.2 - s) cubed, at s of about 0.007, so u is about 0.19 on the wave and TWO_PI + 0.19 on
    // the slope.
    slope.emplace_back(TWO_PI + 0.2 - s, std::sin(s));
  }
  Edge *const edge1 = face.addEdge(wave), *const edge2 = face.addEdge(slope);
  double params[2];
  UV uv;
  ASSERT_EQ(refineEdgeIntersectionForOneSidedEdges(edge1, 0.6, face.get(), edge2, 0.6, face.get(), &params[0],
                                                   &params[1], uv, TessEpsCntrl()),
            ERR_SUCCESS);
  XYZ places[2], place;
  (void)edge1->evalxyz(params[0], places[0], nullptr, nullptr);
  (void)edge2->evalxyz(params[1], places[1], nullptr, nullptr);
  face.get()->evaluate(uv, place);
  // Places are compared in space, where a full turn in u makes no difference.
  EXPECT_LT(vecDist(places[0], places[1]), 1e-8);
  EXPECT_LT(vecDist(places[0], place), 1e-8);
  EXPECT_GT(uv.u, 6);  // on the sheet of edge 2
}

TEST(RefineEdgeIntersectionTest, ParametersJustBeyondTheEndsAreAccepted) {
  GLine const line(true, O, X * 2, -1);
  struct {
    double t;
    bool isWithin;
    double accepted;
  } const cases[] = {{0.3, true, 0.3},      {-5e-10, true, -5e-10}, {-1e-6, true, 0},
                     {-1e-3, false, -1e-3}, {1 + 1e-6, true, 1},    {1.1, false, 1.1}};
  for (auto const& test : cases) {
    // No row expects -1, so a call that left the output alone would fail. Rejected values come
    // back unchanged, and so does one as close to the end as -5e-10; -1e-6 is moved to 0.
    double accepted = -1;
    EXPECT_EQ(normalisedParameterIsWithinCurveBounds(&line, test.t, 1e-5, &accepted), test.isWithin) << test.t;
    EXPECT_EQ(accepted, test.accepted);
  }
}

}
