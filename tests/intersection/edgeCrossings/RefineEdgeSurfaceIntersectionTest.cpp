#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"

#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/edgeCrossings/SampleEdge.h"

namespace {

struct Refinement {
  EdgePnt pnt;
  UV surfUV;
  double param;
  bool tangential = false;
  Err err;

  // Starts from the edge's stored run at a parameter.
  Refinement(SampleEdge const& edge, Surface const& surface, double start, bool giveParam) : param(start) {
    XYZ xyz;
    EXPECT_EQ(edge->evalxyz(start, xyz, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(edge->evalUV(start, &pnt), ERR_SUCCESS);
    (void)surface.projectPntToSurf(xyz, surfUV);
    err = refineEdgeSurfaceIntersection(edge.get(), &surface, &pnt, surfUV, giveParam ? &param : nullptr, &tangential);
  }
};

TEST(RefineEdgeSurfaceIntersectionTest, ExactPointsAndParametersStay) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)});
  Refinement const refined(edge, *plane(X, XYZ(4, 0, 0))(), 0.4, true);
  EXPECT_EQ(refined.err, ERR_SUCCESS);
  EXPECT_EQ(refined.param, 0.4);
  EXPECT_FALSE(refined.tangential);
}

TEST(RefineEdgeSurfaceIntersectionTest, SurfacesThatMissFail) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)});
  EXPECT_EQ(Refinement(edge, *sphere(XYZ(4, 1.01, 0), 1)(), 0.4001, true).err, ERR_OFF_CURVE);
  EXPECT_NE(Refinement(edge, *plane(Z, XYZ(0, 0, 1))(), 0.4001, true).err, ERR_SUCCESS);
}

}
