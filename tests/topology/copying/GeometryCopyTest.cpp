/*
 * Exercises the ways to duplicate a Geometry: verbatim, by a GeomCopyData request, and into a
 * geometry that already exists. A request holds the generator, the keys for histories, the maps to
 * fill and what to leave out; copy() reads it and returns the result, or null on failure. The
 * tests prepare a box with some oddity, copy it, and compare tags, counts and pointers with the
 * source. Histories are checked by asking the generator for the key that the source tag should
 * have led to.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/SharedSurface.h"
#include "topology/SampleSolids.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/geometry/GeometryPointers.h"

namespace {

// The face whose normal points up, and the edge at its first corner.
constexpr int TOP = 1;

// The removed top stays in m_faces as an inactive face, so indices don't shift.
Owner<Geometry> makeOpenBox() {
  Owner<Geometry> box = makeBox();
  box->removeFace(getFace(*box, TOP), /*makeInactive=*/true);
  return box;
}

// Moves a sheet of its own into the top of a box.
Owner<Geometry> makeBoxWithRegion() {
  Owner<Geometry> box = makeBox(), sheet = makeSheet({makeRectangle({0.25, 0.25}, {0.75, 0.75})});
  sheet->m_faces[0]->setTag(50);
  for (int i = 0; i < 4; ++i) sheet->getEdgeList()[i]->setTag(201 + i);
  box->transferContent(sheet.get());
  // Index 6 is the sheet's face, behind the six of the box. It must leave the list before the top
  // takes it as a region.
  GFace* const region = box->m_faces.take(6);
  EXPECT_TRUE(box->m_faces[TOP]->acquireOneFaceRegion(region));
  return box;
}

struct GeometryCopyTest : testing::Test {
  LocalGeomGenerator generator;
  GeomCopyData::FaceMap faces;
  GeomCopyData::EdgeMap edges;
};

TEST_F(GeometryCopyTest, VerbatimCopiesAreTheSame) {
  Owner<Geometry> const box = makeOpenBox();
  // An unset tag must come through as it is, and so must the inactive face at its old index. The
  // generator isn't carried over.
  box->getEdgeList()[0]->setTag(-1);
  box->setCurGeomGenerator(&generator);
  Owner<GBRep> const copied(box->copyAllWithoutGeomGenerator());
  auto const& copy = static_cast<Geometry const&>(*copied);
  EXPECT_EQ(getLoopTags(copy), getLoopTags(*box));
  EXPECT_EQ(copy.m_faces.size(), 6);
  EXPECT_FALSE(copy.m_faces[TOP]->isActive());
  EXPECT_EQ(copy.m_faces[TOP]->getTag(), 2);
  EXPECT_EQ(copy.allEdgeCount(), 12);
  EXPECT_FALSE(copy.getCurGeomGenerator());
  EXPECT_TRUE(validateGeometryPointers(copy));
}

TEST_F(GeometryCopyTest, ActiveCopiesLeaveTheRestBehind) {
  Owner<Geometry> const box = makeOpenBox();
  // An edge that no face uses, and a side that names an inactive face.
  Edge* const loose = new Edge(box.get(), /*hist=*/nullptr, getFace(*box, TOP), nullptr, /*flip=*/false, false);
  loose->setTag(77);
  // Since the top was removed, this edge of a side face has a face on one side only, which the
  // next line makes sure of.
  Edge* const rim = getFace(*box, 2)->getFirstLoop()->last()->prev(getFace(*box, 2));
  ASSERT_TRUE(rim->isSingleSided(nullptr));
  rim->setFace(1, getFace(*box, TOP));
  // Now the inactive top is on side 0 and the active face on side 1. The copy must drop the former
  // and move the latter to side 0.
  rim->swapSides();

  Owner<Geometry> const copy(box->copy(GeomCopyData(&generator).setExtraKey(4).setSrc2CopyMaps(&faces, &edges)));
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->m_faces.size(), 5);
  EXPECT_EQ(copy->allEdgeCount(), 12);
  EXPECT_TRUE(validateGeometryPointers(*copy));
  EXPECT_EQ(faces.size(), 5u);
  // The map holds loops as well as edges: one loop for each of the 5 active faces, and 12 edges.
  // The loose edge is in neither number.
  EXPECT_EQ(edges.size(), 5u + 12u);
  auto* const rimCopy = static_cast<Edge*>(edges[rim]);
  EXPECT_EQ(rimCopy->getFace(0), faces[getFace(*box, 2)]);
  EXPECT_FALSE(rimCopy->getFace(1));
  for (auto const& [source, made] : faces)
    EXPECT_EQ(generator.getFaceId({CopiedFace, source->getTag(), 4}), made->getTag());
  EXPECT_EQ(generator.getEdgeId({CopiedEdge, rim->getTag(), 4, -1}), rimCopy->getTag());
  EXPECT_EQ(generator.getGeomFromId(rimCopy->getTag()), rimCopy);
}

TEST_F(GeometryCopyTest, HistoriesFollowTheRequest) {
  // Replaces tag 3 in the key by the pair (30, 31). A tag without an entry, such as 2, is used
  // itself and followed by -1.
  crs::Map<int, TagIdxPair> const tags{{3, TagIdxPair(30, 31)}};
  Owner<Geometry> const box = makeBox();
  getFace(*box, 0)->setTag(-1);
  Owner<Geometry> const copy(
      box->copy(GeomCopyData(&generator).setDontTagTaglessGNodes().setTag2TagMap(&tags).setFaceHistKey0(9)));
  ASSERT_TRUE(copy);
  // Without the request not to tag tagless nodes there would be no reason to expect -1 here, as a
  // generator is at work.
  EXPECT_EQ(getFace(*copy, 0)->getTag(), -1);
  EXPECT_EQ(generator.getFaceForHist({9, 2, -1}), getFace(*copy, 1));
  EXPECT_EQ(generator.getFaceForHist({9, 30, 31}), getFace(*copy, 2));
}

TEST_F(GeometryCopyTest, RegionsStayWithTheirFaces) {
  Owner<Geometry> const box = makeBoxWithRegion();
  for (bool onlyActive : {true, false}) {
    GeomCopyData request(nullptr);
    if (!onlyActive) request.unsetOnlyActive();
    // whole has to be copied first, because setIgnoreRegions() changes the request itself.
    Owner<Geometry> const whole(box->copy(request)), bare(box->copy(request.setIgnoreRegions()));
    ASSERT_TRUE(whole && bare);
    // 12 edges of the box and 4 of the region.
    EXPECT_EQ(whole->allEdgeCount(), 16);
    ASSERT_EQ(whole->m_faces[TOP]->numFaceRegions(), 1);
    auto* const region = static_cast<Face*>(whole->m_faces[TOP]->m_regions[0]);
    EXPECT_EQ(region->getTag(), 50);
    EXPECT_EQ(region->getFirstLoop()->first()->getTag(), 201);
    EXPECT_EQ(region->getFirstLoop()->first()->getFace(0), region);
    EXPECT_EQ(bare->allEdgeCount(), 12);
    EXPECT_EQ(bare->m_faces[TOP]->numFaceRegions(), 0);
  }
}

TEST_F(GeometryCopyTest, SharedSurfacesStayShared) {
  Owner<Geometry> box = makeBox();
  ASSERT_EQ(box->shareSurface(getFace(*box, 0)), ERR_SUCCESS);
  ASSERT_EQ(box->shareSurface(getFace(*box, 5)), ERR_SUCCESS);
  // The twin becomes a seventh face of the box and uses the same surface as face 5.
  Face* const twin = getFace(*box, 5)->copy(nullptr, box.get(), /*copyEnvelope=*/true, /*geomTakesFace=*/true);
  ASSERT_TRUE(twin->usesSharedSurface());
  Owner<Geometry> const copy(box->copy(GeomCopyData(&generator)));
  // The source goes before the checks, so the copy can't rely on surfaces that belonged to it.
  box.reset();
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->getNumSharedSurfaces(), 2);
  // The second shared surface serves the copies of face 5 and of its twin.
  EXPECT_EQ(copy->getSharedSurfaceInfo(1)->m_refCount, 2u);
  EXPECT_EQ(copy->transform(Trf()), ERR_SUCCESS);
}

TEST_F(GeometryCopyTest, StylesAreLeftOut) {
  Owner<Geometry> const box = makeBox();
  GNode* const nodes[] = {box.get(), box->m_faces[0], box->getEdgeList()[0]};
  for (GNode* node : nodes) node->setGStyleId(ElementId(8));
  box->m_faces[0]->setRenderStyleId(ElementId(9));
  // Asking for write access gives the face a filling, which the copy then has or lacks.
  box->m_faces[0]->getFillingForWrite();
  for (bool ignore : {false, true}) {
    GeomCopyData request(nullptr);
    if (ignore) request.setIgnoreStyles();
    Owner<Geometry> const copy(box->copy(request));
    // -1 is the id of no style.
    EXPECT_EQ(copy->getGStyleId(), ignore ? -1 : 8);
    EXPECT_EQ(copy->m_faces[0]->getGStyleId(), ignore ? -1 : 8);
    EXPECT_EQ(copy->m_faces[0]->getRenderStyleId(), ignore ? -1 : 9);
    EXPECT_EQ(!copy->m_faces[0]->getFilling(), ignore);
    EXPECT_EQ(copy->getEdgeList()[0]->getGStyleId(), ignore ? -1 : 8);
  }
}

TEST_F(GeometryCopyTest, CopiesJoinOtherGeometries) {
  for (bool onlyActive : {true, false}) {
    Owner<Geometry> const box = makeBox();
    LocalGeomGenerator ownGenerator;
    GeomCopyData request(&ownGenerator);
    request.setResultGeometry(box.get());
    if (!onlyActive) request.unsetOnlyActive();
    // Source and result are the same geometry, so the copy must not go on to the faces it adds.
    // The returned pointer is the one that box owns already; a second Owner would delete it twice.
    EXPECT_EQ(box->copy(request), box.get());
    EXPECT_EQ(box->m_faces.size(), 12);
    EXPECT_EQ(box->allEdgeCount(), 24);
    EXPECT_TRUE(validateGeometryPointers(*box));
  }

  Owner<Geometry> const box = makeBox();
  Geometry target{TessEpsCntrl()};
  target.setCurGeomGenerator(&generator);
  // 5 is the extra key and 12 the first key of the face histories. The second copy uses 6 so that
  // its keys differ.
  EXPECT_EQ(target.addCopyOfGeometry(box.get(), 5, 12), ERR_SUCCESS);
  EXPECT_EQ(target.addCopyOfGeometry(box.get(), 6, 12), ERR_SUCCESS);
  // Copying a geometry into itself is refused here, unlike in copy() above, and the count below
  // stays at 12.
  EXPECT_EQ(target.addCopyOfGeometry(&target, 6, 12), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(target.m_faces.size(), 12);
  // The first six faces belong to the first copy, so index 6 is the copy of tag 1 made second.
  EXPECT_EQ(generator.getFaceForHist({12, 1, 6}), getFace(target, 6));
}

TEST_F(GeometryCopyTest, FailedCopiesLeaveNoTrace) {
  Owner<Geometry> const box = makeBox();
  // A generator together with duplicated tags is refused, and so is having neither: new tags need
  // a generator.
  EXPECT_FALSE(box->copy(&generator, /*duplicateTags=*/true, /*onlyActive=*/true, -1));
  EXPECT_FALSE(box->copy(nullptr, /*duplicateTags=*/false, /*onlyActive=*/true, -1));

  // A loop around another face than its edges.
  Face* const bad = getFace(*box, 5);
  bad->getFirstLoop()->m_pFace = getFace(*box, 4);
  // The loop now names face 4 and starts at an edge of face 4, while face 5 still holds it.
  bad->getFirstLoop()->setNext(getFace(*box, 4)->getFirstLoop()->first());
  EXPECT_FALSE(box->copy(GeomCopyData(&generator)));
  // The failed copy had already taken ids, so the table has grown, but its entries must not point
  // to deleted nodes.
  EXPECT_GT(generator.getFaceTableSize(), 0);
  EXPECT_FALSE(generator.hasNonZeroFaces() || generator.hasNonZeroEdges());

  // What a result geometry got doesn't lead back to the source.
  Geometry target{TessEpsCntrl()};
  DbgReportCapture const reports;
  EXPECT_FALSE(box->copy(GeomCopyData(nullptr).setResultGeometry(&target)));
  EXPECT_EQ(reports.count("Topological corruption in Geometry::copy"), 1);
  // A given result geometry isn't emptied on failure. It keeps what it got, and this has to be
  // consistent in itself.
  EXPECT_GT(target.allEdgeCount(), 0);
  EXPECT_TRUE(validateGeometryPointers(target));
}

TEST(GeomCopyDataTest, KeysNameTheSource) {
  LocalGeomGenerator generator;
  GeomCopyData const request = GeomCopyData(&generator).setExtraKey(2);
  Arr<int> keys;
  // The type of the source node picks the first key; its id 17 and the extra key 2 follow.
  for (auto const& [type, firstKey] : {std::pair(GHT_OTHER, 1), {GHT_EDGE, 3}, {GHT_FACE, 5}, {GHT_GEOMETRY, 66}}) {
    EXPECT_EQ(request.computeKeys(type, 17, &keys), ERR_SUCCESS);
    EXPECT_EQ(std::vector(keys.begin(), keys.end()), std::vector({firstKey, 17, 2}));
  }
  EXPECT_EQ(request.computeKeys(GeomHistType(4), 17, &keys), ERR_FAILURE);
  // The three keys of the last successful call must not survive the failure.
  EXPECT_TRUE(keys.empty());
  EXPECT_EQ(request.computeKeys(GHT_FACE, 17, nullptr), ERR_BAD_ARGUMENTS);

  DbgReportCapture const reports;
  // Either a generator or an extra key other than 0 is enough to keep quiet. The warning comes
  // when both are missing.
  GeomCopyData(nullptr).validateAndWarn();
  GeomCopyData(&generator).setExtraKey(0).validateAndWarn();
  EXPECT_EQ(reports.get().size(), 0);
  GeomCopyData(nullptr).setExtraKey(0).validateAndWarn();
  EXPECT_EQ(reports.get().size(), 1);
}

}
