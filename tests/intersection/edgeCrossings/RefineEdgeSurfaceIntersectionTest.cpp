/*
 * Points where an edge meets a third surface are refined from a rough start and must then lie on
 * that surface and on the faces of the edge. A helper takes the start from the stored edge, runs
 * the refinement in its constructor and keeps the results for the tests to inspect. The table
 * covers clear cuts, tangent faces, touching surfaces and edges with one face. Further tests
 * demand that exact input stays as it is and that surfaces without a common point give an error.
 */
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"

#include "intersection/edgeCrossings/IntersectEdgesOld.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/edgeCrossings/SampleEdge.h"

namespace {

struct Refinement {
  EdgePnt pnt;
  UV surfUV;
  // Holds the start and is refined only if it is handed to the call; otherwise it keeps the start.
  double param;
  bool tangential = false;
  // Kept for the caller to check, since the fatal assertions of GoogleTest can't be used in a
  // constructor.
  Err err;

  // Starts from the edge's stored run at a parameter. The old rules don't tell what is tangential.
  Refinement(SampleEdge const& edge, Surface const& surface, double start, bool giveParam,
             decltype(refineEdgeSurfaceIntersectionOld)* refineByOldRules = nullptr)
      : param(start) {
    XYZ xyz;
    EXPECT_EQ(edge->evalxyz(start, xyz, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(edge->evalUV(start, &pnt), ERR_SUCCESS);
    (void)surface.projectPntToSurf(xyz, surfUV);
    double* const givenParam = giveParam ? &param : nullptr;
    err = refineByOldRules ? refineByOldRules(edge.get(), &surface, &pnt, surfUV, givenParam)
                           : refineEdgeSurfaceIntersection(edge.get(), &surface, &pnt, surfUV, givenParam, &tangential);
  }
};

std::vector<XYZ> sampleEllipse() {  // where the cylinder of radius 2 meets z = x / 2
  return samplePnts(7, 0, 2, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), std::cos(t)); });
}

TEST(RefineEdgeSurfaceIntersectionTest, ThreeSurfacesMeetInOnePoint) {
  struct Case {
    char const* name;
    SampleEdge edge;
    MakeSurface surface;
    double start;
    bool tangential;
  };
  // Normal of the plane -x + 2z = 0, which is z = x / 2.
  XYZ const tilt(-1, 0, 2);
  // At t = PI / 2 the tangent of the ellipse is (-2, 0, -1). It has no y component, so the plane y
  // = 2 touches there, at about parameter 0.785 of the edge.
  XYZ const touching(0, 2, 0);  // of the ellipse with a plane through its tangent
  std::vector<XYZ> const halfCircle =
      samplePnts(19, 0, PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); });
  // Rows with one face expect a tangential result even where the surface cuts the edge at a clear
  // angle, as x = 1 cuts the half circle. For the touched line, the ball's centre (3.4, 3.8, 0)
  // lies 5 along the direction (0.8, 0.6) and 1 beside it, so the ball touches at (4, 3, 0),
  // parameter 0.5.
  Case const cases[] = {
      {"clear angles", {cylinder(Z, O, 2)(), plane(tilt, O)(), sampleEllipse()}, plane(X, X), 0.4, false},
      {"tangent faces along a ruling",
       {cylinder(Z, O, 2)(), plane(X, XYZ(2, 0, 0))(), {XYZ(2, 0, 0), XYZ(2, 0, 4)}},
       plane(XYZ(1, 0, 3), XYZ(0, 0, 1)),
       0.1,
       true},
      {"one face", {cylinder(Z, O, 2)(), nullptr, {XYZ(2, 0, 0), XYZ(0, 2, 1)}}, plane(Z, XYZ(0, 0, 0.3)), 0.5, true},
      {"touched", {plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)}}, sphere(XYZ(4, 1, 0), 1), 0.4001, true},
      {"touched at an angle", {cylinder(Z, O, 2)(), plane(tilt, O)(), sampleEllipse()}, plane(Y, touching), 0.7, true},
      {"arc of one face", {plane(Z, O)(), nullptr, halfCircle, true}, plane(X, X), 0.4, true},
      {"touched line of one face",
       {plane(Z, O)(), nullptr, {O, XYZ(8, 6, 0)}},
       sphere(XYZ(3.4, 3.8, 0), 1),
       0.45,
       true},
      {"touched arc of one face", {plane(Z, O)(), nullptr, halfCircle, true}, plane(Y, touching), 0.45, true},
  };
  for (Case const& test : cases) {
    for (bool const giveParam : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << ' ' << giveParam);
      Owner<Surface> const surface = test.surface();
      Refinement const refined(test.edge, *surface, test.start, giveParam);
      ASSERT_EQ(refined.err, ERR_SUCCESS);
      EXPECT_EQ(refined.tangential, test.tangential);
      XYZ surfPnt, pnt;
      surface->evaluate(refined.surfUV, surfPnt);
      for (int side = 0; side < 2; ++side) {
        if (!test.edge.getFace(side)) continue;
        test.edge.getFace(side)->evaluate(refined.pnt[side], pnt);
        EXPECT_LT(vecDist(pnt, surfPnt), 1e-6);
      }
      // Without a given parameter, the member still holds the start and tells nothing about the
      // result.
      if (!giveParam) continue;
      EXPECT_EQ(test.edge->evalxyz(refined.param, pnt, nullptr, nullptr), ERR_SUCCESS);
      // The bound is wider than for the faces because the stored run only comes near the true
      // curve between its points.
      EXPECT_LT(vecDist(pnt, surfPnt), 1e-2);
    }
  }
}

TEST(RefineEdgeSurfaceIntersectionTest, ExactPointsAndParametersStay) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)});
  Refinement const refined(edge, *plane(X, XYZ(4, 0, 0))(), 0.4, true);
  EXPECT_EQ(refined.err, ERR_SUCCESS);
  // The plane x = 4 cuts the edge of length 10 exactly at 0.4, so the comparison has no tolerance:
  // refining must not let a good value drift.
  EXPECT_EQ(refined.param, 0.4);
  EXPECT_FALSE(refined.tangential);
}

TEST(RefineEdgeSurfaceIntersectionTest, SurfacesThatMissFail) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)});
  // The centre is 1.01 from the edge and the radius is 1, which leaves a gap of 0.01. The new and
  // old rules report this with different errors.
  Owner<Surface> const ball = sphere(XYZ(4, 1.01, 0), 1)();
  EXPECT_EQ(Refinement(edge, *ball, 0.4001, true).err, ERR_OFF_CURVE);
  EXPECT_EQ(Refinement(edge, *ball, 0.4001, true, refineEdgeSurfaceIntersectionOld).err, ERR_FAILURE);
  // This plane is parallel to the edge, at a distance of 1. Any error will do.
  EXPECT_NE(Refinement(edge, *plane(Z, XYZ(0, 0, 1))(), 0.4001, true).err, ERR_SUCCESS);
}

}
