#include "intersection/faceSurface/FaceXFaceToCurve.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Exceptions.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/EnvelopeFace.h"
#include "intersection/faceSurface/FaceAPIUtils.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Faces that live as long as this.
struct Faces {
  Geometry geom{TessEpsCntrl()};

  Face* add(Owner<Surface> surface, UV const& low, UV const& high) {
    Envelope const box(low, high);
    return makeFaceForEnvelope(surface, &geom, &box);
  }
  // On y = 1, over x and z.
  Face* addUpright(UV const& low, UV const& high) { return add(Owner<Surface>(new Plane(X, Z, -Y, Y)), low, high); }
};

TEST(FaceXFaceToCurveTest, CurvesReachAsFarAsBothFaces) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face const* const floor = getFace(*sheet, 0);
  Faces faces;
  Owner<GCurve> curve;
  bool confirmed = false;
  ASSERT_EQ(faceXFaceToCurve(floor, faces.addUpright({1, -1}, {3, 1}), &curve, &confirmed), ERR_SUCCESS);
  EXPECT_TRUE(confirmed);
  XYZ ends[2];
  curve->getEnds(ends[0], ends[1]);
  EXPECT_NEAR(vecDist(ends[0], ends[1]), 1, 1e-9);
  EXPECT_LT(vecDist((ends[0] + ends[1]) * 0.5, XYZ(1.5, 1, 0)), 1e-9);

  // Their surfaces meet, but they miss each other.
  Face const* const above = faces.addUpright({1, 5}, {3, 6});
  EXPECT_EQ(faceXFaceToCurve(floor, above, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_FALSE(confirmed);
  EXPECT_EQ(FaceAPIUtils::FaceXFaceIntersect(floor, above), FaceIntersectionFaceResult::Intersecting);

  // They reach different parts of the line, or there is none.
  for (Face const* other :
       {faces.addUpright({5, -1}, {6, 1}), faces.add(Owner<Surface>(new Plane(Z, Z)), {0, 0}, {1, 1})}) {
    EXPECT_EQ(faceXFaceToCurve(floor, other, &curve, &confirmed), ERR_FAILURE);
    EXPECT_FALSE(curve);
    EXPECT_FALSE(confirmed);
  }
  EXPECT_EQ(faceXFaceToCurve(floor, nullptr, &curve, &confirmed), ERR_BAD_ARGUMENTS);
}

TEST(FaceXFaceToCurveTest, CurvedFaces) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({-5, -5}, {5, 5})});
  Face const* const floor = getFace(*sheet, 0);
  Faces faces;
  Owner<GCurve> curve;
  bool confirmed = false;
  // A third of a cylinder about z, across the seam, stands on the floor.
  Face const* const tube = faces.add(Owner<Surface>(new CylSurf(X, Y, Z, XYZ(), 2)), {-1, -1}, {1, 1});
  ASSERT_EQ(faceXFaceToCurve(floor, tube, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_TRUE(confirmed);
  EXPECT_NEAR(curve->lengthSlowlyComputed(), 4, 1e-6);
  EXPECT_NEAR(curve->getEndParam(0), -curve->getEndParam(1), 1e-9);
  Face const* const wholeTube = faces.add(Owner<Surface>(new CylSurf(X, Y, Z, XYZ(), 2)), {0, -1}, {TWO_PI, 1});
  ASSERT_EQ(faceXFaceToCurve(floor, wholeTube, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_NEAR(curve->lengthSlowlyComputed(), 2 * TWO_PI, 1e-6);

  // The floor begins within one half of it.
  Face const* const half = faces.add(Owner<Surface>(new CylSurf(X, Y, Z, XYZ(), 2)), {0, -1}, {PI, 1});
  Face const* const from = faces.add(Owner<Surface>(new Plane), {-1, -5}, {5, 5});
  ASSERT_EQ(faceXFaceToCurve(from, half, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_NEAR(curve->lengthSlowlyComputed(), 2 * TWO_PI / 3, 1e-6);

  // Two lines on a lying one: there is no telling which is meant.
  Face const* const lying = faces.add(Owner<Surface>(new CylSurf(Y, Z, X, XYZ(), 2)), {-1, -1}, {4, 1});
  EXPECT_EQ(faceXFaceToCurve(floor, lying, &curve, &confirmed), ERR_FAILURE);

  // A pipe that lies there with its seam goes on beyond the side of the floor, which only touches it.
  Face const* const pipe = faces.add(Owner<Surface>(new CylSurf(-Z, Y, X, Z, 1)), {0, 0}, {PI, 8});
  ASSERT_EQ(faceXFaceToCurve(floor, pipe, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_NEAR(curve->lengthSlowlyComputed(), 5, 1e-6);

  // No exact curve: the one on the first face counts.
  Owner<Surface> wavy = getHermiteSurf(/*closed=*/false);
  Face const* const wavyFace = faces.add(std::move(wavy), {0.1, 0.1}, {2.9, 3.9});
  ASSERT_EQ(faceXFaceToCurve(faces.addUpright({0.5, -1}, {2, 1}), wavyFace, &curve, &confirmed), ERR_SUCCESS);
  EXPECT_NEAR(curve->lengthSlowlyComputed(), 1.5, 0.1);
}

TEST(FaceAPIUtilsTest, AnswersWhetherFacesMeet) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face const* const floor = getFace(*sheet, 0);
  Faces faces;
  Owner<GCurve> curve;
  EXPECT_EQ(FaceAPIUtils::FaceXFaceIntersectWithResult(floor, faces.addUpright({1, -1}, {3, 1}), &curve),
            FaceIntersectionFaceResult::Intersecting);
  EXPECT_TRUE(curve);
  EXPECT_EQ(FaceAPIUtils::GetFaceEdgesAsCurveLoops(floor).size(), 1);
  EXPECT_THROW(FaceAPIUtils::FaceXFaceIntersect(nullptr, floor), ArgumentNullException);
}

}
