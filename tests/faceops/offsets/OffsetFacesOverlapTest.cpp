/*
 * Checks whether two faces on parallel surfaces, planes or coaxial cylinders, cover each other
 * when seen along the normal. Each face comes with its geometry and a flag that replaces its
 * outline by its envelope. The answer comes back through a pointer, apart from the status, and
 * must not depend on the order of the two faces.
 */
#include "faceops/offsets/OffsetFacesOverlap.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/SampleSolids.h"

namespace {

TEST(OffsetFacesOverlapTest, FacesAboveEachOther) {
  struct {
    char const* name;
    UV low, high;
    bool overlaps;
  } const cases[] = {
      {"crossing", {3, 3}, {9, 5}, true},     {"inside", {0.5, 0.5}, {1, 1}, true}, {"around", {-1, -1}, {9, 9}, true},
      {"in the hole", {3, 3}, {4, 4}, false}, {"apart", {7, 0}, {9, 2}, false},
  };
  // The sheet is a square of 6 with a hole from 2 to 5. The box from 3 to 4 thus lies wholly over
  // the hole and covers nothing of the sheet, while the one from 3 to 9 reaches over its right
  // rim.
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {6, 6}), makeHole({2, 2}, {5, 5})});
  for (auto const& test : cases) {
    Owner<Geometry> const box = makeBoxBetween({test.low.u, test.low.v, 1}, {test.high.u, test.high.v, 2});
    for (int i : {0, 1}) {  // the lower face looks against the sheet's normal, the upper one along it
      for (bool isFirst : {false, true}) {
        SCOPED_TRACE(testing::Message() << test.name << i << isFirst);
        Face const *a = getFace(*sheet, 0), *b = getFace(*box, i);
        // Starts with the wrong answer, so the test fails if the function doesn't write one.
        bool overlap = !test.overlaps;
        EXPECT_EQ(isFirst ? offsetFacesOverlap(b, box.get(), a, sheet.get(), false, false, &overlap)
                          : offsetFacesOverlap(a, sheet.get(), b, box.get(), false, false, &overlap),
                  ERR_SUCCESS);
        EXPECT_EQ(overlap, test.overlaps);
      }
    }
  }
}

TEST(OffsetFacesOverlapTest, SidesOfCoaxialCylinders) {
  // The envelope gives the angle around the axis first and the height second. It both limits the
  // surface and outlines the face.
  auto const makeSide = [](Geometry& geom, double radius, UV const& lo, UV const& hi) {
    Envelope const box(lo, hi);
    Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), radius));
    surface->setEnvelope(box);
    return makeFaceForEnvelope(surface, &geom, &box);
  };
  Geometry inner{TessEpsCntrl()}, outer{TessEpsCntrl()};
  Face const* const face = makeSide(inner, 1, {0, 0.2}, {1, 0.8});
  struct {
    double start, end;
    bool overlaps;
  } const cases[] = {{3.2, 4, false}, {1.5, 6, false}, {0.5, 2, true}, {6, 7, true}, {5, 6, false}, {-0.5, 1.5, true}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.start);
    Face const* const other = makeSide(outer, 1.2, {test.start, 0}, {test.end, 1});
    bool overlap = !test.overlaps;
    EXPECT_EQ(offsetFacesOverlap(face, &inner, other, &outer, false, false, &overlap), ERR_SUCCESS);
    EXPECT_EQ(overlap, test.overlaps);
    EXPECT_EQ(offsetFacesOverlap(other, &outer, face, &inner, false, false, &overlap), ERR_SUCCESS);
    EXPECT_EQ(overlap, test.overlaps) << "the other way round";
  }
}

TEST(OffsetFacesOverlapTest, EnvelopesCloseHoles) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {6, 6}), makeHole({2, 2}, {5, 5})});
  Owner<Geometry> const box = makeBoxBetween({3, 3, 1}, {4, 4, 2});
  Face const *a = getFace(*sheet, 0), *b = getFace(*box, 0);
  // The square from 3 to 4 lies in the hole, so without envelopes there is no overlap. The sheet's
  // envelope has no hole.
  bool overlap = false;
  EXPECT_EQ(offsetFacesOverlap(a, sheet.get(), b, box.get(), /*envelope1=*/true, /*envelope2=*/false, &overlap),
            ERR_SUCCESS);
  EXPECT_TRUE(overlap);
  // With the faces swapped, the second flag is the one that matters, as the box's face already
  // fills its envelope.
  EXPECT_EQ(offsetFacesOverlap(b, box.get(), a, sheet.get(), /*envelope1=*/true, /*envelope2=*/true, &overlap),
            ERR_SUCCESS);
  EXPECT_TRUE(overlap);
}

TEST(OffsetFacesOverlapTest, Refusals) {
  Owner<Geometry> const box = makeBox();
  Face const *a = getFace(*box, 0), *b = getFace(*box, 2);
  DbgReportCapture const reports;
  bool overlap = true;
  // The bottom and a wall of a box are not parallel. The call fails, yet it resets the answer to
  // false; a missing geometry is refused with a different status.
  EXPECT_EQ(offsetFacesOverlap(a, box.get(), b, box.get(), false, false, &overlap), ERR_FAILURE);
  EXPECT_EQ(reports.count("Surfaces must be offsets of each other!"), 1);
  EXPECT_FALSE(overlap);
  EXPECT_EQ(offsetFacesOverlap(a, /*geom1=*/nullptr, b, box.get(), false, false, &overlap), ERR_BAD_ARGUMENTS);
}

}
