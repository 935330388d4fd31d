// Faces of bodies split where other bodies touch them.
#include "booleans/faceBooleans/FaceBoolean.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

std::vector<double> getFaceAreas(Geometry const& geom) {
  std::vector<double> areas;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment())
    areas.push_back(std::round(1e6 * it.data()->computeArea(false)) / 1e6);
  std::sort(areas.begin(), areas.end());
  return areas;
}

int countActiveEdges(Geometry const& geom) {
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  return edges.size();
}

struct SplitBody {
  explicit SplitBody(Owner<Geometry> source) : geom(std::move(source)) {
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), /*inactiveFaces=*/true, /*allEdges=*/true,
                                                    /*skipUntagged=*/true),
              ERR_SUCCESS);
    geom->setCurGeomGenerator(&generator);
  }
  Err split(Geometry const& other, bool opposingOnly = false) {
    return splitGeometriesFacesAtOverlap(geom.get(), &other, /*copyHistAux=*/1, opposingOnly, &copies, &partners,
                                         &origins);
  }

  LocalGeomGenerator generator;
  Owner<Geometry> geom;
  FaceToFaceMap copies, partners;
  EdgeOriginMap origins;
};

TEST(SplitFacesAtOverlapTest, BoxesLeaveTheirFootprints) {
  struct {
    char const* name;
    XYZ low, high;
    std::vector<double> areas;  // of the large box, 4 x 4 x 1
    int numEdges;
  } const cases[] = {
      {"on top", {1, 1, 1}, {2, 2, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"below", {1, 1, -1}, {2, 2, 0}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at a corner", {0, 0, 1}, {1, 1, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at the other corner", {3, 3, 1}, {4, 4, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at a corner below", {0, 0, -1}, {1, 1, 0}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"beside, with one height", {4, 0, 0}, {5, 2, 1}, {2, 2, 4, 4, 4, 16, 16}, 15},
      {"beside, on the other side", {-1, 0, 0}, {0, 2, 1}, {2, 2, 4, 4, 4, 16, 16}, 15},
      {"the same footprint", {0, 0, 1}, {4, 4, 2}, {4, 4, 4, 4, 16, 16}, 12},
      {"reaches beyond", {3, 3, 1}, {6, 6, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"larger", {-1, -1, 1}, {6, 6, 2}, {4, 4, 4, 4, 16, 16}, 12},
      {"across", {-1, 1, 1}, {5, 2, 2}, {4, 4, 4, 4, 4, 12, 16}, 18},
      {"inside, in a corner", {0, 0, 0}, {1, 1, 1}, {1, 1, 1, 1, 3, 3, 4, 4, 15, 15}, 22},
      {"touches an edge", {4, 0, 1}, {5, 1, 2}, {4, 4, 4, 4, 16, 16}, 13},
      {"apart", {8, 8, 8}, {9, 9, 9}, {4, 4, 4, 4, 16, 16}, 12},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    SplitBody body(makeBox({4, 4, 1}));
    Owner<Geometry> const other = makeBoxBetween(c.low, c.high);
    EXPECT_EQ(body.split(*other), ERR_SUCCESS);
    EXPECT_EQ(getFaceAreas(*body.geom), c.areas);
    EXPECT_EQ(countActiveEdges(*body.geom), c.numEdges);
    expectSolid(*body.geom, 16);
    XYZ const size = c.high - c.low;
    expectSolid(*other, size.x * size.y * size.z);
    for (auto const& [face, copy] : body.copies) EXPECT_TRUE(other->ownsFace(face) && body.geom->ownsFace(copy));
    for (auto const& [copy, partner] : body.partners)
      EXPECT_TRUE(body.geom->ownsFace(copy) && body.geom->ownsFace(partner));
    for (auto const& [edge, origin] : body.origins) EXPECT_TRUE(body.geom->ownsEdge(static_cast<Edge const*>(edge)));
  }
}

}
