/*
 * Checks what happens when faces of a geometry stop holding their surface themselves and reach it
 * through a wrapper that leads to a counted record in the geometry. makeSharingBox gives such
 * wrappers to the first faces of a 1 x 2 x 3 box, and expectSamePlaces compares six faces with a
 * newly made box of that size. In between, the tests share, unshare, copy, move and store, then
 * look at the number of records and their reference counts. The last test puts a long list of
 * questions to a wrapper and to the surface behind it.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SharedSurface.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/PathIntegral.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/Geometry.h"

namespace {

// A box whose first faces share their surfaces, each one alone.
Owner<Geometry> makeSharingBox(int numShared) {
  Owner<Geometry> box = makeBox({1, 2, 3});
  // Sharing goes in face order, and tests below count on face 0 having record 0.
  for (int i = 0; i < numShared; ++i) EXPECT_EQ(box->shareSurface(getFace(*box, i)), ERR_SUCCESS);
  return box;
}

// Every face of the box still passes through the corners that it had.
void expectSamePlaces(Geometry const& geom, int firstFace = 0) {
  Owner<Geometry> const box = makeBox({1, 2, 3});
  for (int i = 0; i < 6; ++i) {
    XYZ pnt, expected, normal, expectedNormal;
    // The two parameters differ, so swapped directions would show up as another point.
    double const uv[2] = {0.25, 0.5};
    getFace(geom, firstFace + i)->evaluate(uv, pnt, nullptr, nullptr, normal);
    getFace(*box, i)->evaluate(uv, expected, nullptr, nullptr, expectedNormal);
    EXPECT_EQ(pnt, expected) << i;
    EXPECT_EQ(normal, expectedNormal) << i;
    Envelope envelope;
    EXPECT_EQ(getFace(geom, firstFace + i)->getEnvelope(&envelope), ERR_SUCCESS) << i;
  }
}

TEST(GeometrySharedSurfacesTest, WrappersKeepTheirMasters) {
  Owner<Geometry> const box = makeSharingBox(3);
  // Face 1 is shared already; asking again succeeds and adds no record, so the count stays at 3.
  EXPECT_EQ(box->shareSurface(getFace(*box, 1)), ERR_SUCCESS);
  EXPECT_EQ(box->getNumSharedSurfaces(), 3);
  expectSamePlaces(*box);
  // Unsharing face 0 drops its record, as no other face uses it. The wrappers of faces 1 and 2
  // must still find their own surfaces among the two records left, which the second
  // expectSamePlaces confirms.
  EXPECT_EQ(box->unShareSurface(getFace(*box, 0)), ERR_SUCCESS);
  EXPECT_EQ(box->getNumSharedSurfaces(), 2);
  EXPECT_FALSE(getFace(*box, 0)->usesSharedSurface());
  EXPECT_TRUE(getFace(*box, 2)->usesSharedSurface());
  expectSamePlaces(*box);
}

TEST(GeometrySharedSurfacesTest, RecordsLiveAsLongAsTheirReferences) {
  Owner<Geometry> const box = makeSharingBox(1);
  Face* const face = getFace(*box, 0);
  // The twin gets a wrapper for the same record, which raises the count from 1 to 2. Being
  // declared after the box, it is destroyed before the box that holds the record.
  Owner<Face> const twin(face->copy(nullptr, box.get(), /*copyEnvelope=*/true, /*geomTakesFace=*/false));
  ASSERT_TRUE(twin->usesSharedSurface());
  EXPECT_EQ(box->getSharedSurfaceInfo(0)->m_refCount, 2u);
  EXPECT_EQ(box->unShareSurface(face), ERR_SUCCESS);
  // The record outlives the sharing of the face it was made from: one reference is left, the
  // twin's. Once that goes too, the number of records falls to 0.
  EXPECT_EQ(box->getSharedSurfaceInfo(0)->m_refCount, 1u);
  EXPECT_EQ(box->unShareSurface(twin.get()), ERR_SUCCESS);
  EXPECT_EQ(box->getNumSharedSurfaces(), 0);
}

TEST(GeometrySharedSurfacesTest, RefusedFacesKeepTheirSurface) {
  Owner<Geometry> const box = makeBox(), other = makeBox();
  // A geometry shares surfaces for its own faces, so a face of another box is a failure, while
  // null is a bad argument.
  EXPECT_EQ(box->shareSurface(getFace(*other, 0)), ERR_FAILURE);
  EXPECT_EQ(box->shareSurface(nullptr), ERR_BAD_ARGUMENTS);
  box->allowSurfaceSharing(false);
  EXPECT_EQ(box->shareSurface(getFace(*box, 0)), ERR_FAILURE);
  EXPECT_EQ(box->getNumSharedSurfaces(), 0);
  // The face still answers as a plane, so the refused call took nothing away from it.
  EXPECT_EQ(getFace(*box, 0)->surfaceType(), SURF_TYPE_PLANE);
}

TEST(GeometrySharedSurfacesTest, ContentMovesWithItsMasters) {
  Owner<Geometry> const target = makeSharingBox(3);
  Owner<Geometry> source = makeSharingBox(2), withRegion = makeSharingBox(4);
  Face* const owner = getFace(*source, 5);
  // The source now has three records: two from the helper for faces 0 and 1, and this one for face
  // 5.
  ASSERT_EQ(source->shareSurface(owner), ERR_SUCCESS);
  // Face 0 leaves the list and becomes a region of face 5, taking its wrapper for record 0 along.
  // The transfer therefore has to reach wrappers on regions as well as those on listed faces.
  GFace* const region = source->m_faces.take(0);
  ASSERT_TRUE(owner->acquireOneFaceRegion(region));
  // Fills the gap with a face that has a surface of its own, as that box shares faces 0 to 3. The
  // source is back at six faces and still has three records.
  source->m_faces.insert(0, Owner<GFace>(withRegion->m_faces.take(5)));

  target->transferContent(source.get());
  // Counts can't be negative, so a sum of 0 means that the source has no faces, edges or records
  // left.
  EXPECT_EQ(source->m_faces.size() + source->allEdgeCount() + source->getNumSharedSurfaces(), 0);
  // The source goes before the target is examined, so what the target answers from here on has to
  // come from its own content.
  source.reset();
  EXPECT_EQ(target->m_faces.size(), 12);
  EXPECT_EQ(target->allEdgeCount(), 24);
  EXPECT_EQ(target->getNumSharedSurfaces(), 6);
  int const regionIdx =
      static_cast<SharedSurface const*>(static_cast<Face*>(region)->getOwnSurface())->getSharedSurfInfoIdx();
  // The region had record 0 of the source. The target already had three records, so the index
  // moves up to 0 + 3 = 3, and the total is 3 + 3 = 6.
  EXPECT_EQ(regionIdx, 3);
  EXPECT_EQ(static_cast<Face*>(region)->surfaceType(), SURF_TYPE_PLANE);
  expectSamePlaces(*target);
}

TEST(GeometrySharedSurfacesTest, AreStoredWithTheGeometry) {
  Owner<Geometry> const box = makeSharingBox(2);
  std::vector<uint8_t> bytes;
  void* object = nullptr;
  ASSERT_EQ(storeObject(box.get(), Geometry::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
  ASSERT_EQ(loadObject(bytes, Geometry::s_GetARunTimeClass(), &object), ERR_SUCCESS);
  Owner<Geometry> const loaded(static_cast<Geometry*>(object));
  EXPECT_EQ(loaded->allEdgeCount(), 12);
  expectSamePlaces(*loaded);
  // Reference counts have to come back along with the records: dropping the one reference of face
  // 0 removes its record and leaves the other.
  EXPECT_EQ(loaded->unShareSurface(getFace(*loaded, 0)), ERR_SUCCESS);
  EXPECT_EQ(loaded->getNumSharedSurfaces(), 1);
  expectSamePlaces(*loaded);
}

TEST(GeometrySharedSurfacesTest, SharedSurfacesRefuseToMoveAlone) {
  Geometry geom{TessEpsCntrl()};
  // Capturing starts before the wrapper is made, since it is the constructor that reports the
  // index.
  DbgReportCapture const reports;
  SharedSurface lost(&geom, 3);
  EXPECT_EQ(reports.count("Input sharedSurfInfoIdx is invalid"), 1);
  EXPECT_EQ(lost.surfaceType(), SURF_TYPE_BASE);
  // Both start at (1, 1, 1), so the checks show that evaluate writes to them even when there is no
  // surface to ask.
  XYZ pnt(1, 1, 1), normal(1, 1, 1);
  double const uv[2] = {0, 0};
  lost.evaluate(uv, pnt, nullptr, nullptr, normal);
  EXPECT_EQ(pnt, XYZ());
  EXPECT_EQ(normal, XYZ());

  Owner<Geometry> const box = makeSharingBox(1);
  // A copied wrapper refers to the same record, hence the count of 2. Moving the copy would move
  // the surface under the box's face as well, so transform is refused, even with a default Trf.
  Owner<Surface> const copy = getFace(*box, 0)->getOwnSurface()->copySurface();
  EXPECT_EQ(box->getSharedSurfaceInfo(0)->m_refCount, 2u);
  EXPECT_EQ(copy->transform(Trf()), ERR_UNSUPPORTED);
  // Starts as a failure to show that offset sets it. The result is empty although the code is
  // ERR_SUCCESS, so callers have to look at the result itself.
  Err err = ERR_FAILURE;
  EXPECT_FALSE(copy->offset(1, nullptr, &err));
  EXPECT_EQ(err, ERR_SUCCESS);
}

// A shared surface has an envelope of its own; all else is its master's.
TEST(GeometrySharedSurfacesTest, MastersAnswerForTheirFaces) {
  Owner<Geometry> const cylinder = makeCylinder(2, 3);
  Face* face = getFace(*cylinder, 0);
  // There is no upper limit: the search relies on the body having a face of type
  // SURF_TYPE_CYLSURF.
  for (int i = 1; face->getSurface()->surfaceType() != SURF_TYPE_CYLSURF; ++i) face = getFace(*cylinder, i);
  ASSERT_EQ(cylinder->shareSurface(face), ERR_SUCCESS);
  // The cast holds because shareSurface has succeeded, which the ASSERT above ensures.
  auto const& shared = static_cast<SharedSurface const&>(*face->getOwnSurface());
  Surface const& master = *shared.getMasterSurface();
  XYZ const pnt(3, 1, 1), axis(0, 0, 1);
  UV const uv(0.3, 0.7);
  Plane const plane(XYZ(1, 0, 0), XYZ());
  GLine const line(XYZ(2.5, 0, 0), XYZ(2, 1, 1));

  // Everything that a surface answers, in numbers.
  auto const ask = [&](Surface const& surface) {
    std::vector<double> answers;
    // Values in braces are evaluated from left to right, so an output listed behind its call is
    // read after the call has filled it. Ordinary function arguments would give no such guarantee.
    auto const add = [&](std::initializer_list<double> values) { answers.insert(answers.end(), values); };
    double period = 0, D1[2][3] = {}, bound = 0, length = 0, dist = 0, steps[2] = {}, dir[2] = {}, foot[2] = {};
    bool flag = false, exact = false;
    PntWithinState state = PNT_ON_BOUNDARY;
    add({double(surface.isParamCyclic(0, &period)), period, double(surface.isParallelToVec(axis)),
         double(surface.isSingularPoint(uv, D1)), D1[0][0], D1[1][2]});
    add({double(surface.getPointPositionWithRespectToSurface(pnt, &state)), double(state)});
    add({double(surface.findSingularities(&flag)), double(flag)});
    add({double(surface.projectPntToSurf(pnt, foot, &dist)), foot[0], foot[1], dist});
    add({double(surface.projectPntToSurfwGuess(pnt, foot, &dist, uv)), foot[0], foot[1], dist});
    add({double(surface.projectVec(uv, axis, dir)), dir[0], dir[1]});
    add({double(surface.isIsoparametricCurveLinear(0, 0.3, &flag)), double(flag)});
    add({double(surface.getIsoLineDerivBound(1, 0.7, 2, &bound)), bound});
    add({double(surface.getIsoparametricCurveLength(0, 1, false, length, exact, 0.7)), length, double(exact)});
    add({double(surface.getMeshStep(1e-3, TWO_PI, false, false, steps)), steps[0], steps[1]});
    add({double(surface.mayHaveConvexities(&flag)), double(flag)});

    Arr<double[2]> uvs;
    Owner<GCurve> isoline;
    Arr<EdgePntVec> dirs;
    Owner<ParamOneForm> form;
    add({double(surface.projectCurve(&line, nullptr, nullptr, TessEpsCntrl(), &uvs)), double(uvs.size())});
    // -1 stands for no curve, as a length can't be negative.
    add({double(surface.createIsoparametricCurve(1, 0, 2, 0.3, &isoline)), isoline ? isoline->approxLength() : -1});
    add({double(surface.intersectTangentConeWithPlane(uv, &plane, &dirs)), double(dirs.size())});
    // form serves twice: whether it was set is noted before getArea1Form gets to replace it.
    add({double(surface.getVolume1Form(pnt, &form)), double(bool(form)), double(surface.getArea1Form(&form)),
         double(bool(form))});
    return answers;
  };
  // The comparison is exact, without a tolerance, and a NaN would fail it even if both surfaces
  // gave one.
  EXPECT_EQ(ask(shared), ask(master));
}

}
