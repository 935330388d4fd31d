/*
 * Checks constructFaceForPixelatedDomain, which puts a face on the surface of a source face and
 * bounds it by loops of grid vertices. makeGrid maps pixel indices to the surface's parameters and
 * makeDomain holds the loops as indices, so the two together fix the boundary. The first test
 * compares edge counts, orientation and area on a plane, a cylinder and a cone. The second looks
 * at refused input.
 */
#include "faceops/construction/FaceForPixelatedDomain.h"

#include <gtest/gtest.h>

#include <array>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

using Vertices = std::vector<std::array<int, 2>>;

PixelatedDomain makeDomain(std::vector<Vertices> const& loops) {
  PixelatedDomain domain;
  for (Vertices const& vertices : loops) {
    PixelatedLoop& loop = domain.extend();
    for (auto const& vertex : vertices) loop.append(vertex.data());
  }
  return domain;
}

// The grid starts at the parameters (0, 0) and ends at high, so 4 by 4 pixels up to (8, 4) are 2
// by 1 each.
PlanarPixelGrid makeGrid(int numPixelsU, int numPixelsV, UV const& high) {
  int const numPixels[2] = {numPixelsU, numPixelsV};
  double const domain[2][2] = {{0, 0}, {high.u, high.v}};
  PlanarPixelGrid grid;
  // ASSERT_EQ can't be used here, since it returns without a value and this function has to return
  // the grid.
  EXPECT_EQ(grid.initialize(numPixels, domain), ERR_SUCCESS);
  return grid;
}

TEST(FaceForPixelatedDomainTest, LoopsBecomeIsolines) {
  // The sources are smaller than the faces made from them, a sheet of 1 by 1 against an area of
  // 30. This shows that the source's own loops don't limit the result.
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})}), cone = makeConeSector();
  Frame const frame = getObliqueFrame(/*leftHanded=*/false);
  Owner<Geometry> const tube =
      makePatch(Owner<Surface>(new CylSurf(frame.m_x, frame.m_y, frame.m_z, frame.m_origin, 1)), UV(0, 0), UV(1, 1));
  PlanarPixelGrid const grid = makeGrid(4, 4, {8, 4}), coneGrid = makeGrid(2, 1, {1, 1}),
                        tubeGrid = makeGrid(4, 4, {TWO_PI, 4});
  // Two pixels side by side. The loop starts in the middle of the lower side, so one edge a chain
  // gives 4 only if the chain is joined across the start. One edge a pixel gives 6.
  Vertices const twoPixels = {{1, 0}, {2, 0}, {2, 1}, {1, 1}, {0, 1}, {0, 0}};
  // The outer loop runs counterclockwise and the hole clockwise. On the sheet that leaves 8 * 4 -
  // 2 * 1 = 30.
  Vertices const outer = {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, hole = {{1, 1}, {1, 2}, {2, 2}, {2, 1}};
  struct {
    char const* name;
    Geometry const* source;
    PlanarPixelGrid const& grid;
    std::vector<Vertices> loops;
    bool oneCurvePerChain;
    std::vector<int> numEdges;  // of each loop
    double area;
  } const cases[] = {{"one edge a chain", sheet.get(), grid, {twoPixels}, true, {4}, 4},
                     {"one edge a pixel", sheet.get(), grid, {twoPixels}, false, {6}, 4},
                     {"hole", sheet.get(), grid, {outer, hole}, true, {4, 4}, 30},
                     {"all around", tube.get(), tubeGrid, {outer, hole}, false, {4, 4}, 15 * HALF_PI},
                     {"up to the seam", tube.get(), tubeGrid, {{{3, 0}, {4, 0}, {4, 4}, {3, 4}}}, true, {4}, TWO_PI},
                     {"apex", cone.get(), coneGrid, {twoPixels}, false, {4}, 0}};
  for (auto const& test : cases) {
    for (bool const reverseLoops : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << reverseLoops);
      Geometry geom{TessEpsCntrl()};
      Face const* const source = getFace(*test.source, 0);
      Face* face = nullptr;
      ASSERT_EQ(constructFaceForPixelatedDomain(source, test.grid, makeDomain(test.loops), reverseLoops,
                                                test.oneCurvePerChain, &face, &geom),
                ERR_SUCCESS);
      ASSERT_TRUE(geom.ownsFace(face));
      std::vector<int> numEdges;
      // getLoopTags lists one entry more than the loop has edges.
      for (auto const& tags : getLoopTags(geom)) numEdges.push_back(static_cast<int>(tags.size()) - 1);
      EXPECT_EQ(numEdges, test.numEdges);
      EXPECT_TRUE(face->loopsOrientOk());
      // The flag is compared with the surface's own orientation, so the expectation holds for
      // surfaces of either orientation.
      EXPECT_EQ(face->isNormalFlipped() == face->getSurface()->getOrientFlag(), reverseLoops);
      if (test.area == 0) continue;
      EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
      EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), test.area, 1e-9);
    }
  }
}

TEST(FaceForPixelatedDomainTest, RefusesUnusableDomains) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  struct {
    char const* message;
    Face const* source;
    std::vector<Vertices> loops;
  } const cases[] = {{"Invalid input for constructFaceForPixelatedDomain.", nullptr, {}},
                     {"PixelatedDomain has no boundary loops.", getFace(*sheet, 0), {}},
                     {"PixelatedLoop has fewer than four vertices.", getFace(*sheet, 0), {{{0, 0}, {1, 0}, {1, 1}}}}};
  for (auto const& test : cases) {
    Geometry geom{TessEpsCntrl()};
    // Starts with a real face, so that the last check shows that a refused call clears the result.
    Face* face = getFace(*sheet, 0);
    DbgReportCapture const reports;
    EXPECT_EQ(constructFaceForPixelatedDomain(test.source, makeGrid(4, 4, {8, 4}), makeDomain(test.loops), false, true,
                                              &face, &geom),
              ERR_BAD_ARGUMENTS);
    EXPECT_EQ(reports.count(test.message), 1);
    EXPECT_FALSE(face);
  }
}

}
