#include <gtest/gtest.h>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/GInstanceCounter.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

XYZ getStart(LineVHLR const& line) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, /*perspective=*/false);
  return pnts[0];
}

TEST(HiddenLineObjectsTest, RecordsGiveLayerNumberAndPlace) {
  struct {
    SiftLayer layer;
    uint32_t flag;
    int firstSequence;
  } const cases[] = {{SiftModelDefault, 0x1000000, 0},
                     {SiftModelDefaultAux, 0x800000, 0},
                     {SiftUnderlay, 0x10000, 0},
                     {SiftDetailBackground, 0x20000, 6},
                     {SiftDetailForeground, 0x40000, 6}};
  SampleView const view;
  GLine line(XYZ(0, 0, 0), XYZ(1, 0, 0));
  for (auto const& test : cases) {
    SCOPED_TRACE(test.layer);
    GRep rep;
    Trf trf;
    trf.t[2] = 100;
    Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, test.layer, trf);
    record->setFlag(0x20 | 0x40 | 0x80 | 0x100 | 0x200);
    getVHLRRunState().m_instanceDepth = 5;
    for (int i = 0; i < 3; ++i) {
      Owner<GCurveVHLR> const object = createGCurveVHLR(record.get(), nullptr, &line, nullptr);
      int const sequence = test.firstSequence ? test.firstSequence + i : 0;
      EXPECT_EQ(object->m_index, i);
      EXPECT_EQ(object->m_sequence, sequence);
      EXPECT_EQ(object->m_flags, test.flag | 0x2000000 | 0x4000000 | 0x8000000 | 0x40000000);
      EXPECT_TRUE(almostEqual(getStart(*object), XYZ(0, 0, 100 + sequence)));

      Arr<double[3]> pnts;
      pnts.append(XYZ(1, 2, 100 + sequence));
      object->transformPointsToModel(pnts);
      EXPECT_TRUE(almostEqual(XYZ(pnts[0]), XYZ(1, 2, 0)));
    }
    GText text;
    EXPECT_EQ(createTextFaceVHLR(record.get(), &text)->m_index, 0);  // faces are counted apart
  }
  EXPECT_EQ(createGCurveVHLR(nullptr, nullptr, &line, nullptr)->m_index, -1);
}

TEST(HiddenLineObjectsTest, DestroyedLinesLeaveTheirTree) {
  SampleView const view;
  GLine line(XYZ(0, 0, 0), XYZ(1, 0, 0));
  GQuadTreeLine segment(nullptr, XYZ(), XYZ(1, 0, 0), nullptr, 1, 2);
  Owner<GCurveVHLR> object = createGCurveVHLR(nullptr, nullptr, &line, nullptr);
  object->m_treeObject = &segment;
  { Owner<LineVHLR> const copy = object->clone(); }
  EXPECT_FALSE(segment.isDeleted());
  object.reset();
  EXPECT_TRUE(segment.isDeleted());
}

TEST(HiddenLineObjectsTest, ReleasedNodesGoOnlyIfTheEngineMadeThem) {
  SampleView const view;
  GGroup group;
  group.attachSubNode(new GLine(XYZ(), XYZ(1, 0, 0)));
  auto* const polyline = new GPolyLine;
  group.attachSubNode(polyline);
  for (int i : {0, 1}) {
    Owner<LineVHLR> const object = createFromGCurveOrGPoly(nullptr, nullptr, group.getSubNode(0), &group);
    object->setFlag(LineVHLR::ENGINE_MADE, i == 1);
    object->release();
    EXPECT_EQ(group.numSubNodes(), 2 - i);
    EXPECT_EQ(object->getNodeTag(), -1);
  }
  EXPECT_EQ(group.getSubNode(0), polyline);
}

TEST(HiddenLineObjectsTest, FillingsShowInTheFlags) {
  struct {
    bool hasFilling;
    uint32_t fillingFlags;
    bool isOpen;
    uint32_t faceFlags, edgeFlags;  // of those that depend on the filling
  } const cases[] = {
      {false, 0, false, 0x4000000, 0x4000000},  {true, 0, false, 0x4000004, 0x4000004},
      {true, GFilling::Solid, false, 0x4, 0x4}, {true, GFilling::NotDrawn, false, 0x4000000, 0x4000000},
      {true, 0, true, 0x4004000, 0x4000004},
  };
  SampleView const view;
  GRep rep;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep);
  record->setFlag(GInstanceVHLR::FLAGGED);
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
    Face* const face = getFace(*sheet, 0);
    if (test.hasFilling) face->getFillingForWrite()->setFlags(test.fillingFlags);
    face->getFirstGLoop()->m_isOpen = test.isOpen;
    Owner<FaceFaceVHLR> const object = createFaceFaceVHLR(record.get(), record.get(), face, sheet.get());
    Edge* const edge = static_cast<Edge*>(face->getFirstGLoop()->m_pNext);
    Owner<EdgeVHLR> const line = createEdgeVHLR(record.get(), record.get(), object.get(), edge, sheet.get());
    constexpr uint32_t mask = 0x4 | 0x4000 | 0x4000000;
    EXPECT_EQ(object->m_flags & mask, test.faceFlags);
    EXPECT_EQ(line->m_flags & mask, test.edgeFlags);
  }
}

TEST(HiddenLineObjectsTest, EdgesFindTheirNeighbourFace) {
  SampleView const view;
  Owner<Geometry> const box = makeBox();
  crs::Map<Face const*, FaceFaceVHLR*> faces;
  OwnerArr<FaceFaceVHLR> objects;
  for (int i : {0, 2}) {
    objects.append(createFaceFaceVHLR(nullptr, nullptr, getFace(*box, i), box.get()));
    faces[getFace(*box, i)] = objects[objects.size() - 1];
  }
  int numFound = 0;
  Face* const bottom = getFace(*box, 0);
  for (Edge* edge = bottom->getFirstLoop()->first(); numFound < 4; ++numFound, edge = edge->next(bottom)) {
    Owner<EdgeVHLR> const line = createEdgeVHLR(nullptr, nullptr, objects[0], edge, box.get());
    line->findNeighbourFace(faces);
    bool const isShared = edge->getOtherFace(bottom) == getFace(*box, 2);
    EXPECT_EQ(line->getNeighbourFace(), isShared ? objects[1] : nullptr);
  }
}

TEST(HiddenLineObjectsTest, NestedRecordsFollowTheirParent) {
  SampleView const view;
  GRep rep;
  GInstance node;
  Owner<GInstanceVHLR> const parent = makeSampleInstance(view, rep);
  parent->setFlag(GInstanceVHLR::NO_LOCAL_SILHOUETTES | GInstanceVHLR::FLAGGED);
  parent->m_depthNumber = 3;
  auto const makeNested = [&](GInstanceVHLR* above) {
    return Owner<GInstanceVHLR>(new GInstanceVHLR(&view.getRecord(), &node, SiftModelDefault, above, Trf(), XYZ(),
                                                  XYZ(), /*retouched=*/true, Pick(ElementId(1))));
  };
  Owner<GInstanceVHLR> const child = makeNested(parent.get()), grandchild = makeNested(child.get());
  EXPECT_EQ(child->m_flags, GInstanceVHLR::NO_LOCAL_SILHOUETTES | GInstanceVHLR::RETOUCHED);
  EXPECT_EQ(child->m_depthNumber, 3);
  EXPECT_EQ(grandchild->getInstanceRepresentation(), &rep);

  child->setFlagAndCountAncestors(/*isEmpty=*/true);
  grandchild->setFlagAndCountAncestors(/*isEmpty=*/false);
  EXPECT_EQ(grandchild->m_depth, 2);
  EXPECT_EQ(parent->m_numNonEmptyDescendants, 1);
  EXPECT_EQ(child->m_numNonEmptyDescendants, 1);
}

}
