/*
 * Checks the face region that covers whatever the existing regions of a face leave free. A helper
 * owns the face and gives it regions, either polygon by polygon or by dividing it along lines. The
 * tests then ask for the complement and look at its area, its loops and the edges it has in common
 * with the regions. Where nothing is left the call still succeeds and the result stays null.
 */
#include "faceops/regions/ComplementFaceRegion.h"

#include <gtest/gtest.h>

#include "faceops/regions/CreateFaceRegionsByCurves.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Owns a sheet with one face, and builds regions on that face.
class FaceWithRegions {
 public:
  explicit FaceWithRegions(std::vector<std::vector<UV>> const& loops) : m_geom(makeSheet(loops)) {
    m_geom->setCurGeomGenerator(&m_generator);
  }

  Face* get() const { return getFace(*m_geom, 0); }
  Geometry* getGeometry() const { return m_geom.get(); }

  // The first polygon is the outer loop and further ones are holes, wound as makeRectangle() and
  // makeHole() give them. The new edges belong to this region alone, even where they run along the
  // boundary of the face.
  void addRegion(std::vector<std::vector<UV>> const& loops) {
    auto* const region = new Face(/*hist=*/nullptr, new Plane, /*geom=*/nullptr, /*normalFlipped=*/false);
    get()->acquireOneFaceRegion(region);
    for (std::vector<UV> const& polygon : loops) {
      EdgeLoop* const loop = region->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      for (size_t i = 0; i < polygon.size(); ++i) {
        // The running number gives each edge a history of its own, across all regions of the face.
        EdgeHist const hist(1, m_numEdges++, -1, -1);
        auto* const edge = new Edge(m_geom.get(), &hist, region, nullptr, /*flip=*/false, /*is3DArc=*/false);
        Arr<EdgePnt> pnts;
        // The remainder leads from the last corner back to the first and so closes the loop.
        for (UV const& uv : {polygon[i], polygon[(i + 1) % polygon.size()]}) pnts.append(EdgePnt(uv, nullptr));
        edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
        loop->append(edge, /*updateEnvelopes=*/true);
      }
    }
  }

  // Along lines through the whole face, or none of them.
  void divide(std::vector<std::pair<UV, UV>> const& lines) {
    OwnerArr<GCurve> curves;
    for (auto const& [from, to] : lines) curves.append(new GLine(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0)));
    EXPECT_EQ(createFaceRegionsbyCurves(curves, m_geom.get(), get(), nullptr, /*asFaceRegions=*/true, nullptr, nullptr,
                                        /*useCurveIndexAsId=*/true, nullptr),
              ERR_SUCCESS);
  }

 private:
  // Declared before the geometry, which keeps a pointer to it, and therefore destroyed after it.
  LocalGeomGenerator m_generator;
  Owner<Geometry> m_geom;
  int m_numEdges = 0;
};

TEST(ComplementFaceRegionTest, CoversWhatRegionsLeave) {
  std::vector<UV> const square = makeRectangle({0, 0}, {10, 10}), hole = makeHole({4, 4}, {6, 6});
  using Loops = std::vector<std::vector<UV>>;
  struct {
    char const* name;
    Loops face;
    std::vector<Loops> regions;
    // In the ring case the region covers 36 - 4 = 32, which leaves 68: the surroundings of 64 and
    // the middle of 4.
    double area;
    // Shared edges have a face on both sides. The ring has 4 outside and 4 around its middle. A
    // region along the boundary shares just the side that faces the rest, since nothing lies
    // beyond the other three.
    int numLoops, numSharedEdges;
  } const cases[] = {
      {"no regions", {square}, {}, 100, 1, 0},
      {"inside", {square}, {{makeRectangle({4, 4}, {6, 6})}}, 96, 2, 4},
      {"along the boundary", {square}, {{makeRectangle({0, 0}, {5, 10})}}, 50, 1, 1},
      {"whole face", {square}, {{square}}, 0, 0, 0},
      {"around the hole", {square, hole}, {{makeRectangle({2, 2}, {8, 8}), hole}}, 64, 2, 4},
      {"ring", {square}, {{makeRectangle({2, 2}, {8, 8}), hole}}, 68, 3, 8},
      {"with a hole left", {square, hole}, {{makeRectangle({0, 0}, {2, 10})}}, 76, 2, 1},
  };
  for (auto const& test : cases) {
    for (bool const isFlipped : {false, true}) {
      SCOPED_TRACE(std::string(test.name) + (isFlipped ? ", flipped" : ""));
      FaceWithRegions face(test.face);
      for (Loops const& region : test.regions) face.addRegion(region);
      if (isFlipped) {
        Geometry::flipFaceAndEdgeLoops(face.get());
        // The regions are turned with their face, so that the orientations still agree and the
        // same results are expected.
        for (GFaceRegionIter it(face.get()); !it.isDone(); it.increment())
          Geometry::flipFaceAndEdgeLoops(asFace(it.current()));
      }
      Owner<Face> complement;
      EXPECT_EQ(createComplementFaceRegion(face.getGeometry(), face.get(), complement), ERR_SUCCESS);
      // An empty complement is no error, so the pointer alone tells whether something is left.
      ASSERT_EQ(static_cast<bool>(complement), test.area > 0);
      if (!complement) continue;
      // Loops that ran the wrong way round would give a negative area here.
      EXPECT_NEAR(complement->computeArea(/*allowNegative=*/true), test.area, 1e-9);
      EXPECT_EQ(complement->numLoops(), test.numLoops);
      EXPECT_TRUE(complement->loopsOrientOk());
      int numSharedEdges = 0;
      for (ConstEdgeLoopIter it(complement.get()); !it.isDone(); it.increment())
        numSharedEdges += it.data()->getFace(0) && it.data()->getFace(1);
      EXPECT_EQ(numSharedEdges, test.numSharedEdges);
    }
  }
}

// The edges between the regions belong to two of them.
TEST(ComplementFaceRegionTest, NothingIsLeftOfDividedFace) {
  FaceWithRegions face({makeRectangle({0, 0}, {2, 2})});
  // The two lines cross at (1, 1) and make four squares that fill the face.
  face.divide({{{1, 0}, {1, 2}}, {{0, 1}, {2, 1}}});
  ASSERT_EQ(face.get()->numFaceRegions(), 4);
  Owner<Face> complement;
  EXPECT_EQ(createComplementFaceRegion(face.getGeometry(), face.get(), complement), ERR_SUCCESS);
  EXPECT_FALSE(complement);
}

}
