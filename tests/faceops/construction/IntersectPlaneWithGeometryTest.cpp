/*
 * Checks intersectPlaneWithGeometry, which cuts a solid with a plane and puts the section into a
 * target geometry as a face with a given tag. The section's edges are tagged by looking up the
 * faces that were cut in a generator, which may be null. The other tests cover a plane that misses
 * the solid and a face without a tag.
 */
#include "faceops/construction/IntersectPlaneWithGeometry.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/SampleHalf.h"
#include "history/HistTypes.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

// The generator knows each face by 10 times the tag that it has in the box, all but one.
TEST(IntersectPlaneWithGeometryTest, EdgesAreTaggedByTheFacesThatWereCut) {
  LocalGeomGenerator known;
  for (int tag = 1; tag < 6; ++tag) known.appendFaceHist(tag, FaceHist(SheetFace, 10 * tag, -1));
  // The cast gives both entries one type, without which the list in the braces couldn't be
  // deduced.
  for (GeomGenerator const* generator : {&known, static_cast<LocalGeomGenerator*>(nullptr)}) {
    Owner<Geometry> const box = makeBox();
    LocalGeomGenerator targetGenerator;
    Geometry target{TessEpsCntrl()};
    target.setCurGeomGenerator(&targetGenerator);
    Plane plane(XYZ(0, 0, 1), XYZ(0, 0, 0.5));
    Face* section = nullptr;
    ASSERT_EQ(intersectPlaneWithGeometry(box.get(), &target, generator, plane, 77, &section, CutWithPlaneOptions()),
              ERR_SUCCESS);
    ASSERT_TRUE(section);
    EXPECT_TRUE(target.ownsFace(section));
    EXPECT_EQ(section->getTag(), 77);
    EXPECT_NEAR(section->computeArea(/*allowNegative=*/true), 1, 1e-9);
    std::multiset<int> tags;
    for (ConstEdgeLoopIter it(section); !it.isDone(); it.increment()) tags.insert(it.data()->getTag());
    // At half height the plane cuts the four sides. Three are known by 30, 40 and 50, and the
    // fourth has no entry and gives -1. Without a generator all four give -1. The parentheses keep
    // the macro from splitting the list at its commas.
    EXPECT_EQ(tags, generator ? (std::multiset<int>{-1, 30, 40, 50}) : (std::multiset<int>{-1, -1, -1, -1}));
  }
}

TEST(IntersectPlaneWithGeometryTest, PlanesThatMissTheSolidGiveNoSection) {
  Owner<Geometry> const box = makeBox();
  Geometry target{TessEpsCntrl()};
  Plane plane(XYZ(0, 0, 1), XYZ(0, 0, -2));
  // Starts with a real face to show that a miss, which counts as success, sets the result to null.
  Face* section = getFace(*box, 0);
  EXPECT_EQ(intersectPlaneWithGeometry(box.get(), &target, nullptr, plane, 77, &section, CutWithPlaneOptions()),
            ERR_SUCCESS);
  EXPECT_FALSE(section);
  EXPECT_EQ(target.getNumActiveFaces(), 0);
}

TEST(IntersectPlaneWithGeometryTest, EdgesAtUntaggedFacesKeepTheirTags) {
  Owner<Geometry> const box = makeBox();
  // This is one of the sides that the plane cuts, so one edge of the section comes without a tag.
  // That is reported once but doesn't make the call fail.
  getFace(*box, 3)->setTag(-1);
  Geometry target{TessEpsCntrl()};
  Plane plane(XYZ(0, 0, 1), XYZ(0, 0, 0.5));
  Face* section = nullptr;
  DbgReportCapture const reports;
  EXPECT_EQ(intersectPlaneWithGeometry(box.get(), &target, nullptr, plane, 77, &section, CutWithPlaneOptions()),
            ERR_SUCCESS);
  EXPECT_EQ(reports.count("Untagged edge from cutWithPlane?"), 1);
}
