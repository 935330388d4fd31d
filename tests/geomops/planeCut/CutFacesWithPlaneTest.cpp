/*
 * Cuts loose faces of a box, which need not form a solid, by a level plane and counts the faces
 * and the edges of the section that remain above it. A result and a cut face come back even where
 * nothing is cut or nothing remains, but the cut face is then inactive.
 */
#include <gtest/gtest.h>

#include "geomops/planeCut/CutFaceWithPlane.h"
#include "topology/SampleSolids.h"

TEST(CutFacesWithPlane, LooseFacesGetACutFaceThatMayBeOpen) {
  Owner<Geometry> const box = makeBox();
  XYZ const x(1, 0, 0), y(0, 1, 0);
  struct Case {
    char const* name;
    std::vector<int> faces;
    double height;
    int numKept, numEdges;  // of the cut face
  };
  Case const cases[] = {
      {"all", {0, 1, 2, 3, 4, 5}, 0.5, 5, 4},
      {"two sides", {2, 3}, 0.5, 2, 2},
      {"all above", {2, 3}, -1, 2, 0},
      {"all below", {2, 3}, 2, 0, 0},
  };
  for (Case const& c : cases) {
    // The axes alone tell which side is kept.
    for (bool const isOriented : {true, false}) {
      SCOPED_TRACE(testing::Message() << c.name << isOriented);
      Arr<Face const*> faces;
      for (int const i : c.faces) faces.append(getFace(*box, i));
      Plane const plane(x, y, XYZ(0, 0, isOriented ? 1 : -1), XYZ(0, 0, c.height));
      Face* cutFace = nullptr;
      Owner<Geometry> const result(faceXPlaneToCutFace(faces, plane, &cutFace, /*geom=*/nullptr));
      ASSERT_TRUE(result);
      ASSERT_TRUE(cutFace);
      EXPECT_EQ(cutFace->isActive(), c.numEdges > 0);
      EXPECT_EQ(result->getNumActiveFaces(), c.numKept + (c.numEdges > 0));
      int numEdges = 0;
      // The first entry of a loop is the tag of its face and the others belong to edges, hence the
      // one taken off.
      for (auto const& loop : getLoopTags(*result))
        if (cutFace->isActive() && loop[0] == cutFace->getTag()) numEdges += static_cast<int>(loop.size()) - 1;
      EXPECT_EQ(numEdges, c.numEdges);
    }
  }
}
