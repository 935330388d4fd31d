/*
 * Moves, mirrors, scales and offsets faces and checks where their points and normals end up. Small
 * helpers build the transforms; boundaries are recorded first, because the operations change the
 * geometry in place, and the expected points are then computed independently and compared. Whole
 * solids go through Geometry::transform, single faces through transformIsolatedFace and
 * offsetIsolatedFace, which refuse a face that still has neighbours. Further tests cover the
 * refinement of edges, regions that belong to a face, and refusals that must leave the face
 * untouched.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

Trf makeRotation() {
  Trf trf;
  // An expectation and not an assertion, since gtest's ASSERT macros can't be used in a function
  // that returns a value.
  EXPECT_EQ(trf.setToRotationAtPoint(1, XYZ(1, 2, 3), XYZ(4, 5, 6)), ERR_SUCCESS);
  return trf;
}

Trf makeMirror(XYZ const& pnt, XYZ const& normal) {
  Trf trf;
  trf.setMirrorTrf(pnt, normal);
  return trf;
}

Trf makeScaling(double scale) {
  Trf trf = makeRotation();
  trf.scaleLeft(scale);
  return trf;
}

// The faces lie where the transform takes them, look outwards, and are bounded counter-clockwise.
TEST(FaceTransformTest, FacesMoveWithTheirBoundary) {
  Trf const trfs[] = {makeRotation(), makeMirror({1, 0, 0}, {1, 0, 0}), makeMirror({1, 2, 0}, {1, 1, 1}),
                      makeScaling(0.5)};
  for (Trf const& trf : trfs) {
    for (bool isCylinder : {false, true}) {
      SCOPED_TRACE(&trf - trfs);
      Owner<Geometry> const geom = isCylinder ? makeCylinder(2, 3) : makeBox({1, 2, 3});
      std::vector<std::vector<BoundaryPnt>> before;
      for (int i = 0; i < geom->m_faces.size(); ++i) before.push_back(getBoundary(getFace(*geom, i)));
      ASSERT_EQ(geom->transform(trf), ERR_SUCCESS);
      for (int i = 0; i < geom->m_faces.size(); ++i) {
        Face const* const face = getFace(*geom, i);
        std::vector<BoundaryPnt> const after = getBoundary(face);
        ASSERT_EQ(after.size(), before[i].size());
        // A copy on purpose, as the transform is applied to it in place.
        for (BoundaryPnt expected : before[i]) {
          trf.transformPoint(expected.pnt);
          trf.transformVector(expected.normal);
          // Scaling by 0.5 also shortens the normal, so it is brought back to length 1 before
          // comparing.
          EXPECT_EQ(expected.normal.unit(), ERR_SUCCESS);
          // Searches for the point anywhere in the new boundary, so the loops are free to start
          // elsewhere or run the other way after a mirroring.
          EXPECT_TRUE(std::any_of(after.begin(), after.end(), [&](BoundaryPnt const& found) {
            return almostEqual(found.pnt, expected.pnt) && almostEqual(found.normal, expected.normal);
          }));
        }
        // The sign of the area in parameters must agree with the direction the face expects of its
        // outer loop, which a mirroring can reverse.
        EXPECT_EQ(face->getFirstLoop()->signedAreaOfPolygonWRTCoordSys() > 0, isOuterLoopCCWInParameters(face));
      }
    }
  }
}

TEST(FaceTransformTest, MirroredSurfacesOfAllKindsKeepTheirSide) {
  Trf const mirror = makeMirror({1, 2, 0}, {1, 1, 1});
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    Face face(nullptr, kind.make().release(), nullptr, /*normalFlipped=*/false);
    XYZ pnt, normal, moved, movedNormal;
    // The middle of the kind's parameter range, away from its borders.
    UV const uv = (UV(kind.lo) + UV(kind.hi)) * 0.5;
    face.evaluate(uv, pnt, nullptr, nullptr, normal);
    ASSERT_EQ(face.transformIsolatedFace(mirror), ERR_SUCCESS);
    mirror.transformPoint(pnt);
    mirror.transformVector(normal);
    UV movedUV;
    // The mirrored surface may be parametrized differently, so the old uv can't be used again; the
    // moved point is projected to find its new parameters.
    ASSERT_EQ(face.projectPntToSurf(pnt, movedUV), ERR_SUCCESS);
    face.evaluate(movedUV, moved, nullptr, nullptr, movedNormal);
    EXPECT_LT(vecDist(moved, pnt), 1e-6);
    EXPECT_GT(vecDot(movedNormal, normal), 0.999);
    // The normal has to follow the mirrored one, and for every kind this is done by setting the
    // flip that was off at the start.
    EXPECT_TRUE(face.isNormalFlipped());
  }
}

// A larger arc needs more points to keep to the same tolerance.
TEST(FaceTransformTest, EnlargedFacesRefineTheirEdges) {
  Owner<Geometry> const patch =
      makePatch(Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1)), UV(0, 0), UV(1, 1));
  Face* const face = getFace(*patch, 0);
  // The largest distance between the middle of an edge segment and the surface point at the middle
  // of its parameters, which tells how closely the points follow the arc.
  auto const getLargestSag = [&] {
    double largest = 0;
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
      for (int i = 1; i < it.data()->numPnts(); ++i) {
        UV const start(it.data()->getPnt(i - 1)[0]), end(it.data()->getPnt(i)[0]);
        XYZ a, b, middle;
        face->evaluate(start, a);
        face->evaluate(end, b);
        face->evaluate((start + end) * 0.5, middle);
        largest = std::max(largest, (middle - (a + b) * 0.5).length());
      }
    return largest;
  };
  double const before = getLargestSag();
  ASSERT_EQ(face->transformIsolatedFace(makeScaling(100)), ERR_SUCCESS);
  // With the same points the sag would grow 100 times along with the radius. It shrinks with the
  // square of the spacing, so keeping it takes about 10 times as many points on the arc.
  EXPECT_LT(getLargestSag(), 2 * before);
}

TEST(FaceTransformTest, RefusedTransformsChangeNothing) {
  Trf shear;
  shear.m[0][1] = 1;
  Trf flat;
  flat.setToZero();
  // Each case breaks one condition. The scaling and the rotation are conformal, so they get past
  // the first checks and fail on the region and the neighbours.
  struct {
    Trf trf;
    bool hasNeighbors, hasRegion;
    char const* message;
  } const cases[] = {{shear, false, false, "Face transforms must be conformal."},
                     {flat, false, false, "Negative scale for transform?"},
                     {makeScaling(2), false, true, "Cannot scale a face with FaceRegions."},
                     {makeRotation(), true, false, "Non-isolated face passed to transformIsolatedFace."}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.message);
    Owner<Geometry> const geom = test.hasNeighbors ? makeBox() : makeSheet({makeCircle(4)});
    Face* const face = getFace(*geom, 0);
    if (test.hasRegion) face->acquireOneFaceRegion(new Face(nullptr, new Plane, nullptr, false));
    DbgReportCapture const reports;
    EXPECT_EQ(face->transformIsolatedFace(test.trf), ERR_FAILURE);
    EXPECT_EQ(reports.count(test.message), 1);
    XYZ origin;
    // The surface must still have its origin at zero, so the refusal came before anything was
    // moved.
    face->evaluate(UV(0, 0), origin);
    EXPECT_TRUE(almostEqual(origin, XYZ()));
  }
}

// The upper face of a sheet and the half shell of a cylinder, which keep their loops.
TEST(FaceTransformTest, OffsetsGoAlongTheNormalOfTheFace) {
  DbgReportCapture const reports;
  for (bool const isFlipped : {false, true}) {
    SCOPED_TRACE(isFlipped);
    Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
    Face* const face = getFace(*sheet, 0);
    // The offset is measured along the normal of the face, not of its plane: 2 leads to z = 2, and
    // to z = -2 once flipped.
    face->setNormalFlipped(isFlipped);
    ASSERT_EQ(face->offsetIsolatedFace(2, nullptr), ERR_SUCCESS);
    std::vector<BoundaryPnt> const boundary = getBoundary(face);
    EXPECT_EQ(boundary.size(), 4);
    for (BoundaryPnt const& at : boundary) EXPECT_NEAR(at.pnt.z, isFlipped ? -2 : 2, 1e-9);
    EXPECT_TRUE(face->isEnvelopeCurrent());
  }
  Owner<Geometry> const cylinder = makeCylinder(2, 3);
  Face* const shell = getFace(*cylinder, 0);
  // The shell still shares edges with the other faces of the cylinder and is refused. Once set
  // inactive, it is accepted.
  EXPECT_EQ(shell->offsetIsolatedFace(1, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Non-isolated face passed to offsetIsolatedFace."), 1);
  shell->setInactive();
  // Radius 2 less 3 would be negative. The next offset by 1 arrives at radius 3, which also shows
  // that the failed call left the radius alone.
  EXPECT_EQ(shell->offsetIsolatedFace(-3, nullptr), ERR_FAILURE);  // by more than the radius
  EXPECT_EQ(shell->offsetIsolatedFace(1, nullptr), ERR_SUCCESS);
  XYZ pnt;
  shell->evaluate(UV(0, 0), pnt);
  EXPECT_TRUE(almostEqual(pnt, XYZ(3, 0, 0)));

  Face withoutSurface(nullptr, nullptr, nullptr, /*normalFlipped=*/false);
  EXPECT_EQ(withoutSurface.offsetIsolatedFace(1, nullptr), ERR_FAILURE);
}

TEST(FaceTransformTest, OffsetFacesStayOppositeTheirPlace) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    Owner<Geometry> const patch = makePatch(kind.make(), UV(kind.lo), UV(kind.hi));
    std::vector<BoundaryPnt> const before = getBoundary(getFace(*patch, 0));
    ASSERT_EQ(getFace(*patch, 0)->offsetIsolatedFace(0.1, nullptr), ERR_SUCCESS);
    std::vector<BoundaryPnt> const after = getBoundary(getFace(*patch, 0));
    // Points are compared by index below, so the offset must keep their number and order.
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < after.size(); ++i)
      EXPECT_LT(vecDist(after[i].pnt, before[i].pnt + before[i].normal * 0.1), 1e-3);
  }
}

TEST(FaceTransformTest, RegionsFollowTheirFace) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
  Face* const face = getFace(*sheet, 0);
  // The pointer is kept so that the region can be looked at after the face has acquired it.
  auto* const region = new Face(nullptr, new Plane, nullptr, false);
  face->acquireOneFaceRegion(region);
  Trf shift;
  shift.setToTranslation(XYZ(1, 2, 3));
  // A shift is accepted although the face has a region, unlike the scaling refused above, and it
  // must move both surfaces by the same amount.
  EXPECT_EQ(face->transformIsolatedFace(shift), ERR_SUCCESS);
  for (Face const* moved : {face, region}) {
    XYZ origin;
    moved->evaluate(UV(0, 0), origin);
    EXPECT_TRUE(almostEqual(origin, XYZ(1, 2, 3)));
  }
}

}
