/*
 * Checks yes-or-no questions about edges: whether their faces are tangent, whether they are closed
 * or follow a parameter line, and whether they lie in a surface, in a face or where two surfaces
 * meet. Sample edges are built from points and the surfaces beside them, and the flags are often
 * preset to the wrong answer so that an unwritten result fails. The last tests cover conversion of
 * parameters, visibility taken from faces, and rough lengths.
 */
#include "intersection/edgeCrossings/EdgePredicates.h"

#include "intersection/edgeCrossings/SampleEdge.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

// Some plane, askew to all surfaces of these tests.
Owner<Surface> planeThrough(XYZ const& a, XYZ const& b) {
  XYZ normal;
  // The normal is perpendicular to b - a, so the plane holds both points. This needs b - a not to
  // be parallel to the fixed vector, or the normal would be zero.
  vecCross(b - a, XYZ(0.3, -0.4, 0.8), normal);
  return plane(normal, a)();
}

TEST(EdgePredicatesTest, FacesAreTangentWithinTheAngle) {
  std::vector<XYZ> const line{O, X};
  // Tilted by 0.1 radians about the x axis, which both planes contain. Tolerances of 0.11 and 0.09
  // fall on either side.
  XYZ const tilted(0, std::sin(0.1), std::cos(0.1));
  struct {
    XYZ normal;
    double tol;
    bool expected, ignoringOrientation;
  } const cases[] = {
      {Z, 0, true, true},           {Z * -1, 0.01, false, true}, {tilted, 0.11, true, true},
      {tilted, 0.09, false, false}, {Z, HALF_PI, false, false},
  };
  // Opposite normals pass only when orientation is ignored. A tolerance of a right angle gives no
  // even for equal planes.
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SampleEdge const edge(plane(Z, O)(), plane(test.normal, O)(), line);
    EXPECT_EQ(edgeFacesAreTangent(edge.get(), test.tol, false), test.expected);
    EXPECT_EQ(edgeFacesAreTangent(edge.get(), test.tol, true), test.ignoringOrientation);
  }
}

TEST(EdgePredicatesTest, ShapeInParameters) {
  SampleEdge const ruling(cylinder(Z, O, 2)(), plane(X, XYZ(2, 0, 0))(), {XYZ(2, 0, 0), XYZ(2, 0, 5)});
  SampleEdge const circle(cylinder(Z, O, 2)(), nullptr,
                          samplePnts(9, 0, TWO_PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 1); }));
  int idx = -1;
  double value = -1;
  EXPECT_TRUE(edgeIsIsoparametric(ruling.get(), 0, &idx, &value, 1e-9));
  // Index 0 means that u is constant along the ruling, and the value is that u.
  EXPECT_EQ(idx, 0);
  UV uv;
  (void)ruling.getFace(0)->projectPntToSurf(XYZ(2, 0, 0), uv);
  EXPECT_NEAR(value, uv.u, 1e-12);
  // There is no side 2, and the answer is no.
  EXPECT_FALSE(edgeIsIsoparametric(ruling.get(), 2, &idx, &value, 1e-9));
  TessEpsCntrl const tols;
  EXPECT_FALSE(edgeIsClosed(ruling.get(), &tols));
  EXPECT_TRUE(edgeIsClosed(circle.get(), &tols));
}

TEST(EdgePredicatesTest, EdgeLiesInSurface) {
  XYZ const apex(0, 0, 3);
  auto const circle = [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); };
  double const range[2] = {0, 3};
  // The lambdas below hold the arc, the line and the apex by reference, so these must stay in
  // scope until the last surface is made. Both surfaces are the same cone, of radius 2 at the
  // bottom and height 3, built in two ways.
  GArc const arc(O, 2, X, Y, range);
  GLine const profile(XYZ(2, 0, 0), apex);
  MakeSurface const revolved = [&] { return Owner<Surface>(new SurfRev(X, Y, Z, O, &profile)); };
  MakeSurface const ruled = [&] { return Owner<Surface>(new RuledSurf(&arc, nullptr, nullptr, apex)); };
  MakeSurface const spline = [] {
    Arr<XYZ> pnts;
    // Three points along an arc of radius 1 for each of two heights, in the order that the counts
    // 3 and 2 expect.
    for (int z : {0, 1})
      for (double const angle : {0., 0.5, 1.}) pnts.append(XYZ(std::sin(angle), 1 - std::cos(angle), z));
    return Owner<Surface>(HermiteSurf::create(3, 2, pnts));
  };
  struct {
    std::vector<XYZ> pnts;
    MakeSurface surface;
    bool expected;
  } const cases[] = {
      {{circle(1), apex}, ruled, true},  // up a ruling to where all of them end
      {{circle(1), apex}, revolved, true},
      {{circle(1), apex + XYZ(0, 0, 0.1)}, ruled, false},
      {{XYZ(2, 0, 0), XYZ(2, 0, 9)}, cylinder(Z, O, 2), true},
      {{XYZ(2, 0, 0), XYZ(-2, 0, 0)}, cylinder(Z, O, 2), false},  // a chord
      {{XYZ(2, 0, 0), XYZ(2, 1e-4, 0)}, cylinder(Z, O, 2), true},
      {{XYZ(2, 0, 0), XYZ(2 + 1e-5, 0, 0)}, cylinder(Z, O, 2), false},  // near it, but across
      {{O, X}, plane(Z, O), true},
      {{O, X}, plane(Z, XYZ(0, 0, 1)), false},
      {{XYZ(0, 0, 0.5), XYZ(-20, 0, 0.5)}, spline, false},  // leads on from its end, to where points have no foot
  };
  TessEpsCntrl const tols;
  // Ends on the surface are not enough, as the chord passes through the axis of the cylinder. A
  // short tangent edge of 1e-4 leaves it by only (1e-4)^2 / 4 = 2.5e-9 and counts as inside,
  // whereas one of 1e-5 straight outwards does not.
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // The edge lies in a plane of its own, so the answer cannot come from sharing the tested
    // surface.
    SampleEdge const edge(planeThrough(test.pnts[0], test.pnts[1]), nullptr, test.pnts);
    Owner<Surface> const surface = test.surface();
    bool lies = !test.expected;
    EXPECT_EQ(edgeLiesInSurface(edge.get(), surface.get(), &tols, &lies), ERR_SUCCESS);
    EXPECT_EQ(lies, test.expected);
  }
}

TEST(EdgePredicatesTest, EdgeLiesInFaceInsideItsLoopsOnly) {
  // The second loop is a hole, from 2 to 3 in both directions.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {{2, 2}, {2, 3}, {3, 3}, {3, 2}}});
  Face const* const face = getFace(*sheet, 0);
  TessEpsCntrl const tols;
  struct {
    XYZ start, end;
    bool inFace;
  } const cases[] = {
      {{0.5, 0.5, 0}, {1.5, 3, 0}, true}, {{0, 0, 0}, {4, 0, 0}, true},  {{5, 0, 0}, {6, 0, 0}, false},
      {{1, 2.5, 0}, {4, 2.5, 0}, false},  {{1, 1, 0}, {1, 1, 1}, false},
  };
  // The edge at y = 2.5 starts in the face and ends on its border, but crosses the hole. An edge
  // on the outer border counts as inside.
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SampleEdge const edge(planeThrough(test.start, test.end), nullptr, {test.start, test.end});
    bool lies = !test.inFace;
    EXPECT_EQ(edgeLiesInFace(edge.get(), face, &tols, &lies), ERR_SUCCESS);
    EXPECT_EQ(lies, test.inFace);
  }
  bool lies = false;
  EXPECT_EQ(edgeLiesInFace(face->getFirstLoop()->first(), face, &tols, &lies), ERR_SUCCESS);
  EXPECT_TRUE(lies);
}

TEST(EdgePredicatesTest, EdgeLiesWhereSurfacesMeet) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, X});
  TessEpsCntrl const tols;
  Surface const* const faceSurf = edge.getFace(1)->getSurface();
  bool lies = false;
  // The plane y + z = 0 contains the x axis, and so the edge. The plane x = 0 below meets it only
  // at the origin.
  EXPECT_EQ(edgeLiesAtIntCurve(edge.get(), plane(XYZ(0, 1, 1), O)().get(), faceSurf, &tols, &lies), ERR_SUCCESS);
  EXPECT_TRUE(lies);
  EXPECT_EQ(edgeLiesAtIntCurve(edge.get(), plane(X, O)().get(), faceSurf, &tols, &lies), ERR_SUCCESS);
  EXPECT_FALSE(lies);
  // The second surface has to belong to a face of the edge. With the two exchanged this no longer
  // holds, which is an error and not a plain no.
  EXPECT_EQ(edgeLiesAtIntCurve(edge.get(), faceSurf, plane(X, O)().get(), &tols, &lies), ERR_FAILURE);
}

TEST(EdgePredicatesTest, PlacesOnChordsBecomeEdgeParameters) {
  struct {
    double segParam;
    int segment;
    bool reverse, exact;
    double expected;
  } const cases[] = {
      {0.5, 1, false, false, 0.25}, {0.5, 1, false, true, 0.375}, {0.5, 1, true, true, 0.625},
      {1, 3, false, false, 1},      {0.9, 3, false, false, 0.75}, {0, 0, true, false, 1},
  };
  // Five points make four segments. Exactly, 0.5 on segment 1 is (1 + 0.5) / 4 = 0.375, or 1 -
  // 0.375 = 0.625 in reverse. Otherwise the place drops back to the start of its segment, 1 / 4,
  // and 0.9 on segment 3 gives 3 / 4. Only a full 1 moves on to the next point.
  for (auto const& test : cases) {
    EXPECT_DOUBLE_EQ(convertSegParamToEdgeParam(test.segParam, test.segment, 5, test.reverse, test.exact),
                     test.expected)
        << &test - cases;
  }
}

TEST(EdgePredicatesTest, NewEdgesLookLikeTheEdgesOfTheirFaces) {
  struct {
    VisibleType first, second, expected;
  } const cases[] = {{VT_VISIBLE, VT_1, VT_1},
                     {VT_1, VT_HIDDEN, VT_1},
                     {VT_HIDDEN, VT_VISIBLE, VT_VISIBLE},
                     {VT_HIDDEN, VT_HIDDEN, VT_HIDDEN},
                     {VT_9, VT_9, VT_HIDDEN}};
  for (auto const& test : cases) {
    Face faces[] = {{nullptr, new Plane, nullptr, false}, {nullptr, new Plane, nullptr, false}};
    faces[0].setEdgesVisibleType(test.first);
    faces[1].setEdgesVisibleType(test.second);
    EXPECT_EQ(guessEdgeVisibleTypeFromFaces(&faces[0], &faces[1]), test.expected);
    // A face alone passes on its type unchanged, even VT_9, which two faces together turn into
    // hidden.
    EXPECT_EQ(guessEdgeVisibleTypeFromFaces(nullptr, &faces[1]), test.second);
  }
  EXPECT_EQ(guessEdgeVisibleTypeFromFaces(nullptr, nullptr), VT_HIDDEN);
}

TEST(EdgePredicatesTest, LengthsGoByTheMiddlePoint) {
  SampleEdge const line(plane(Z, O)(), nullptr, {O, XYZ(3, 4, 0)});
  SampleEdge const bent(plane(Z, O)(), nullptr, {O, XYZ(1, 5, 0), XYZ(3, 4, 0), XYZ(3, 0, 0)});
  EXPECT_NEAR(getGEdgeAproxLengthByMidPoint(line.get()), 5, 1e-12);
  // The middle of four points is number 2, (3, 4, 0), so the length is 5 + 4 = 9. The detour by
  // (1, 5, 0) is not noticed.
  EXPECT_NEAR(getGEdgeAproxLengthByMidPoint(bent.get()), 9, 1e-12);
  EXPECT_EQ(getGEdgeAproxLengthByMidPoint(nullptr), 0);
}

}
