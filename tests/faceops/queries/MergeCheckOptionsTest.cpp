/*
 * Tests when shouldMergeFaces lets two faces become one. The helper always asks about faces 0 and
 * 1 of a geometry, and the cases change one condition at a time: flatness, normals, activity, a
 * shared edge, and the mode for curved surfaces.
 */
#include "faceops/queries/MergeCheckOptions.h"

#include <gtest/gtest.h>

#include "pictor/curves/Tolerances.h"
#include "topology/SampleSolids.h"

namespace {

bool shouldMerge(Geometry const& geom, MergeCheckOptions const& options = {}) {
  TessEpsCntrl const tols;
  return shouldMergeFaces(getFace(geom, 0), getFace(geom, 1), &tols, &options);
}

TEST(MergeCheckOptionsTest, PlanarNeighboursMerge) {
  // The far end of the second face is off the plane of the first by a height.
  auto const makeNeighbours = [](double height) {
    return makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1000, 0, height}, {1000, 1, height}},
                          {{{0, 1, 2, 3}}, {{1, 4, 5, 2}}});
  };
  // A rise of 5e-4 over 999 units tilts the normal by only about 5e-7, so the check of boundary
  // points is what refuses the bent pair.
  Owner<Geometry> const flat = makeNeighbours(0), bent = makeNeighbours(5e-4);
  EXPECT_TRUE(shouldMerge(*flat));
  EXPECT_FALSE(shouldMerge(*bent));
  EXPECT_TRUE(shouldMerge(*bent, {.m_checkBoundaryPoints = false}));

  getFace(*flat, 1)->flipNormal();
  EXPECT_FALSE(shouldMerge(*flat));
  // Restores the normal, so that the next refusal is due to the inactive face alone.
  getFace(*flat, 1)->flipNormal();
  getFace(*flat, 0)->setInactive();
  EXPECT_FALSE(shouldMerge(*flat));

  // The triangles share vertex 2 but no edge.
  Owner<Geometry> const touching =
      makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}}, {{{0, 1, 2}}, {{2, 3, 4}}});
  EXPECT_FALSE(shouldMerge(*touching));
}

TEST(MergeCheckOptionsTest, OtherSurfacesNeedAUsableMap) {
  Owner<Geometry> const geom = makeCylinder();
  EXPECT_FALSE(shouldMerge(*geom));
  EXPECT_FALSE(shouldMerge(*geom, {.m_mode = 1}));
  // The envelope of the first face must span the full turn before mode 1 accepts the map to the
  // other half.
  getFace(*geom, 0)->updateEnvelopeForEnv(Envelope(UV(0, 0), UV(TWO_PI, 1)), /*force=*/true);
  EXPECT_TRUE(shouldMerge(*geom, {.m_mode = 1}));
  EXPECT_FALSE(shouldMerge(*geom));
}

}
