/*
 * Pins down how the context of a plane cut maps old faces to new ones. Building the context puts
 * the cut face into the result; getOrMakeNewFace then copies a face on first demand and hands out
 * that copy afterwards, findNewFace looks it up without making one, and dropFaceFromCut takes it
 * back along with its regions. A separate test covers how debug modes take precedence over the cut
 * option.
 */
#include "geomops/planeCut/PlaneCutContext.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/SamplePlaneCut.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

TEST(PlaneCutContext, DebugModesOverruleTheOption) {
  CutWithPlaneOptions options;
  EXPECT_TRUE(edgesInCutPlaneAreHandled(options));
  DebugModes::KVE_DISABLECUTWITHPLANEFIX3.set(true);
  EXPECT_FALSE(edgesInCutPlaneAreHandled(options));
  // This mode beats both the disabling mode, which is still set here, and the option, which is now
  // false.
  DebugModes::KVE_ENABLECUTWITHPLANEFIX4.set(true);
  EXPECT_TRUE(edgesInCutPlaneAreHandled(options.setHandleEdgeInCutPlane(false)));
  // The modes outlive the test, so they are cleared for the tests that follow.
  DebugModes::KVE_DISABLECUTWITHPLANEFIX3.set(false);
  DebugModes::KVE_ENABLECUTWITHPLANEFIX4.set(false);
}

TEST(PlaneCutContext, CopiesKeepTheirKeysUnlessNewOnesAreWanted) {
  LocalGeomGenerator generator;
  Geometry body{TessEpsCntrl()};
  body.setCurGeomGenerator(&generator);
  FaceHist const ownKey(ExtrusionOfCurve, 7, 8);
  auto* const face = new Face(&ownKey, new Plane(), &body, /*normalFlipped=*/true);
  int const tag = face->getTag();
  // A tag of 0 or more sets the face apart from the cut face, which carries -1 when no new keys
  // are made.
  ASSERT_GE(tag, 0);

  for (bool newKeys : {false, true}) {
    Geometry result(body);
    result.setCurGeomGenerator(&generator);
    PlaneCutContext ctx(&result, &body, Owner<Plane>(new Plane()), /*extraKey=*/9, newKeys);
    EXPECT_FALSE(findNewFace(&ctx, face));
    Face* const copy = getOrMakeNewFace(&ctx, face);
    EXPECT_EQ(getOrMakeNewFace(&ctx, face), copy);
    EXPECT_TRUE(copy->isNormalFlipped());
    EXPECT_EQ(copy->getTag(), newKeys ? generator.getFaceId(FaceHist(CopiedFace, tag, 9)) : tag);
    EXPECT_EQ(ctx.m_cutFace->getTag(), newKeys ? generator.getFaceId(FaceHist(CutPlaneFace, -1, 9)) : -1);
    // The cut face and a single copy, although the copy was asked for twice.
    EXPECT_EQ(result.m_faces.size(), 2);
    result.removeAll();
  }
}

// Two walls of a box are cut, and the first is taken back.
TEST(PlaneCutContext, NothingNamesADroppedFace) {
  Owner<Geometry> const box = makeBox();
  Face const *const first = getFace(*box, 2), *const second = getFace(*box, 3);
  SamplePlaneCut cut(*box, {0, 0, 1}, {0, 0, 0.5});
  Arr<Edge*> sectionEdges;
  ASSERT_EQ(cut.cutFace(first, &sectionEdges), ERR_SUCCESS);
  ASSERT_EQ(cut.cutFace(second, &sectionEdges), ERR_SUCCESS);
  ASSERT_EQ(sectionEdges.size(), 2);
  // Kept for its address: after the drop it serves to show that neither the result nor an edge
  // still refers to the face.
  Face const* const dropped = findNewFace(&cut.m_ctx, first);

  dropFaceFromCut(&cut.m_ctx, first);
  EXPECT_FALSE(findNewFace(&cut.m_ctx, first));
  EXPECT_FALSE(cut.m_result->ownsFace(dropped));
  Arr<Edge const*> edges;
  std::as_const(*cut.m_result).getAllEdges(&edges);
  EXPECT_GE(edges.size(), 4);  // those of the second wall
  for (Edge const* edge : edges) EXPECT_LT(edge->getSide(dropped), 0);
}

TEST(PlaneCutContext, LooseFaceOnASharedSurfaceGetsItsOwn) {
  Owner<Geometry> const box = makeBox();
  Face* const face = getFace(*box, 0);
  box->allowSurfaceSharing(true);
  ASSERT_EQ(box->shareSurface(face), ERR_SUCCESS);
  ASSERT_TRUE(face->usesSharedSurface());
  // With a null old geometry the face counts as loose, and its copy must not use the shared
  // surface. The cast gives both list entries the same type.
  for (Geometry const* oldGeom : {box.get(), static_cast<Geometry*>(nullptr)}) {
    Geometry result(*box);
    PlaneCutContext ctx(&result, oldGeom, Owner<Plane>(new Plane()), /*extraKey=*/-1, /*newFaceHistories=*/false);
    Face const* const copy = getOrMakeNewFace(&ctx, face);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->usesSharedSurface(), oldGeom != nullptr);
    EXPECT_EQ(copy->getTag(), face->getTag());
  }
}

TEST(PlaneCutContext, RegionsGoAloneOrWithTheirFace) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Face* const face = getFace(*sheet, 0);
  Face* const region = face->copy(/*hist=*/nullptr, sheet.get(), /*copyEnvelope=*/true, /*geomTakesFace=*/false);
  ASSERT_TRUE(face->acquireOneFaceRegion(region));
  Face* const inner = face->copy(/*hist=*/nullptr, sheet.get(), /*copyEnvelope=*/true, /*geomTakesFace=*/false);
  ASSERT_TRUE(region->acquireOneFaceRegion(inner));
  for (Face const* dropped : {region, face}) {
    SamplePlaneCut cut(*sheet, {0, 0, 1}, {0, 0, 1});
    Face* const newFace = getOrMakeNewFace(&cut.m_ctx, face);
    // The parent is set by hand before each copy, so that region lands in newFace and inner in
    // region; afterwards it points to newFace again.
    cut.m_ctx.m_parentFace = newFace;
    cut.m_ctx.m_parentFace = getOrMakeNewFace(&cut.m_ctx, region);
    ASSERT_TRUE(getOrMakeNewFace(&cut.m_ctx, inner));
    cut.m_ctx.m_parentFace = newFace;
    ASSERT_EQ(newFace->numFaceRegions(), 1);
    DbgReportCapture const reports;
    dropFaceFromCut(&cut.m_ctx, dropped);
    EXPECT_EQ(reports.get().size(), 0);
    EXPECT_FALSE(findNewFace(&cut.m_ctx, region));
    EXPECT_FALSE(findNewFace(&cut.m_ctx, inner));
    // The cut face stays in either case, newFace only if the region alone was dropped. Regions are
    // not counted here.
    EXPECT_EQ(cut.m_result->m_faces.size(), dropped == face ? 1 : 2);
    if (dropped == region) EXPECT_EQ(newFace->numFaceRegions(), 0);
  }
}
