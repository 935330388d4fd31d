/*
 * Checks what the record of a view answers about crop planes, left-out faces and view direction. A
 * SampleView supplies the record, a test changes it or a face, and the getters are then compared
 * with values worked out by hand.
 */
#include "VHLR/quadtree/run/AuxDataVHLR.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "VHLR/quadtree/SampleView.h"
#include "pictor/draw/Picks.h"
#include "topology/SampleSolids.h"

namespace {

// Leaves out one style.
class StyleFilter : public DrawFilter {
 public:
  static constexpr int HIDDEN = 7;
  bool m_isBroken = false;
  bool passes(GNode const* node, DBView const*) const override {
    if (m_isBroken) throw std::runtime_error("broken filter");
    return node->getGStyleId() != HIDDEN;
  }
};

TEST(AuxDataVHLRTest, CropPlanesFollowTheView) {
  for (bool const perspective : {false, true}) {
    SampleView const view(perspective);
    AuxDataVHLR& record = view.getRecord();
    // The vectors go in as pairs of a point and a normal. The quarter turn takes the point (1, 0,
    // 0) to (0, 1, 5), shift included, but its normal only to (0, 1, 0).
    for (XYZ const& v : {XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(0, 2, 0), XYZ(0, 1, 0)}) record.getCropPlanesFW().append(v);
    Trf trf;
    ASSERT_EQ(trf.setToRotation(HALF_PI, XYZ(0, 0, 1)), ERR_SUCCESS);
    trf.t[2] = 5;
    record.computeClipDists(trf);
    XYZ const expected[] = {{0, 1, 5}, {0, 1, 0}, {-2, 0, 5}, {-1, 0, 0}};
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(almostEqual(XYZ(record.getComputedCropPlanes()[i]), expected[i])) << i;

    XYZ pnt(9, 9, 9), normal;
    // A parallel view has no near plane here and must leave pnt at (9, 9, 9); a perspective one
    // gives the second pair.
    EXPECT_EQ(record.getNearClipPlane(pnt, normal), perspective);
    EXPECT_TRUE(almostEqual(pnt, perspective ? expected[2] : XYZ(9, 9, 9)));
  }
}

TEST(AuxDataVHLRTest, FillingsAreFilteredByTheirOwnStyle) {
  StyleFilter filter;
  Arr<DrawFilter const*> filters;
  filters.append(&filter);
  SampleView const filtered(false, filters);
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Face* const face = getFace(*sheet, 0);
  EXPECT_TRUE(filtered.getRecord().isFillingExcluded(face));  // it has none

  face->getFillingForWrite();
  face->setGStyleId(ElementId(StyleFilter::HIDDEN));
  EXPECT_TRUE(filtered.getRecord().isExcluded(face));
  // The hidden style 7 belongs to the face, not to its filling, so only the face is left out.
  EXPECT_FALSE(filtered.getRecord().isFillingExcluded(face));
  filter.m_isBroken = true;
  EXPECT_THROW(filtered.getRecord().isFillingExcluded(face), std::runtime_error);
  // An exception from the filter must not leave the face with another style.
  EXPECT_EQ(face->getGStyleId(), StyleFilter::HIDDEN);
}

TEST(AuxDataVHLRTest, FilterDataGiveTheDirection) {
  SampleView const view, hostView(/*perspective=*/true);
  AuxDataVHLR& record = view.getRecord();
  XYZ const dir(1, 0, 0);
  auto* const data = new GFilterTestData(ViewTypePlain, 2, dir, /*cutOrigin=*/nullptr, nullptr, nullptr);
  data->setReflected(true);
  record.setGFilterTestData(data);
  EXPECT_TRUE(record.getReflected());
  // The record has owned the data since the first call, so handing them over again throws.
  EXPECT_THROW(record.setGFilterTestData(data), DualOwnership);

  // A linked model keeps its own direction, but is seen like the host's.
  record.setDir(XYZ(0, 1, 0));
  record.assignCollectedData(hostView.getRecord());
  // The direction of the filter data wins over the one given to setDir().
  EXPECT_EQ(XYZ(record.getDir()), dir);
  EXPECT_EQ(XYZ(record.getCutPlaneOrigin()), XYZ());
  EXPECT_TRUE(record.isPerspective());
}

}
