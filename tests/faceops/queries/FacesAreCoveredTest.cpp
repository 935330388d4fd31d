/*
 * Tests whether every face of a list is covered by a single face of another list or of a geometry.
 * Each case asks without a cache, with one shared by all cases, and through the geometry, and the
 * three answers must agree. The options decide whether holes of the cover count.
 */
#include "faceops/queries/FacesAreCovered.h"

#include <gtest/gtest.h>

#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

using Polygons = std::vector<std::vector<UV>>;

std::vector<UV> makeSquare(double low, double high) { return makeRectangle({low, low}, {high, high}); }

TEST(FacesAreCoveredTest, TheWholeBoundaryLiesInOneFace) {
  // The notch takes away u from 1 to 2 above v = 1.5. The square from 0.5 to 2.5 has its upper
  // corners in the two arms, but its top side at 2.5 runs across the gap.
  Polygons const notched = {{{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1.5}, {1, 1.5}, {1, 3}, {0, 3}}};
  Polygons const withHole = {makeSquare(0, 3), makeHole({1.2, 1.2}, {1.8, 1.8})};
  struct {
    char const* name;
    Polygons face, cover;
    // A cover has to look the other way, as solids do where they touch: the same pair fails if
    // both look to one side.
    bool looksTheOtherWay, sameParameters, mindsHoles, isCovered;
  } const cases[] = {
      {"smaller", {makeSquare(1, 2)}, {makeSquare(0, 3)}, true, true, true, true},
      {"same", {makeSquare(0, 3)}, {makeSquare(0, 3)}, true, true, true, true},
      {"larger", {makeSquare(0, 3)}, {makeSquare(1, 2)}, true, true, true, false},
      {"same side", {makeSquare(1, 2)}, {makeSquare(0, 3)}, false, true, true, false},
      {"hole inside", {makeSquare(1, 2)}, withHole, true, true, true, false},
      {"hole inside, allowed", {makeSquare(1, 2)}, withHole, true, true, false, true},
      {"hole outside", {makeSquare(0.1, 1)}, withHole, true, true, true, true},
      // All corners lie in the cover. Only crossings show the notch.
      {"notch", {makeSquare(0.5, 2.5)}, notched, true, true, true, false},
      {"notch, other parameters", {makeSquare(0.5, 2.5)}, notched, true, false, true, true},
  };
  // Keys are edge addresses. If a geometry were freed between cases, a new edge could get an old
  // address and be answered with stale data.
  crs::Map<Edge const*, EdgeDataCache> cache;
  std::vector<Owner<Geometry>> kept;  // for the cache
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Geometry* const geom = kept.emplace_back(makeSheet(test.face)).get();
    Geometry* const coverGeom = kept.emplace_back(makeSheet(test.cover)).get();
    if (test.looksTheOtherWay) coverGeom->flipOrientation();
    // Its axes are unit vectors turned within the same plane, so the cover keeps its points in
    // space but gets other uv values.
    Owner<Plane> turned(new Plane(XYZ(0.6, 0.8, 0), XYZ(-0.8, 0.6, 0), XYZ()));
    if (!test.sameParameters) ASSERT_EQ(getFace(*coverGeom, 0)->reparamPlaneUV(0, 0, &turned), ERR_SUCCESS);
    Arr<Face const*> faces, covers;
    faces.append(getFace(*geom, 0));
    // Null entries among the covers must be skipped.
    covers.append(nullptr);
    covers.append(getFace(*coverGeom, 0));
    FacesAreCoveredOptions const options(test.mindsHoles);
    EXPECT_EQ(facesAreCovered(faces, covers, nullptr, options), test.isCovered);
    EXPECT_EQ(facesAreCovered(faces, covers, &cache, options), test.isCovered);
    EXPECT_EQ(facesAreCoveredByGeom(faces, coverGeom, options), test.isCovered);
  }
}

TEST(FacesAreCoveredTest, EveryFaceNeedsACover) {
  Owner<Geometry> const box = makeBox(), below = makeBoxBetween({0, 0, -1}, {1, 1, 0});
  FacesAreCoveredOptions const options;
  Arr<Face const*> faces;
  // Without faces nothing is left uncovered, so the answer is true even with no covers.
  EXPECT_TRUE(facesAreCovered(faces, faces, nullptr, options));
  faces.append(getFace(*box, 0));
  EXPECT_FALSE(facesAreCovered(faces, {}, nullptr, options));
  EXPECT_TRUE(facesAreCoveredByGeom(faces, below.get(), options));
  // Face 0 is the bottom of the box and touches the top of the box below at z = 0. Face 1 is the
  // top, and one uncovered face makes the whole answer false.
  faces.append(getFace(*box, 1));
  EXPECT_FALSE(facesAreCoveredByGeom(faces, below.get(), options));
}

}
