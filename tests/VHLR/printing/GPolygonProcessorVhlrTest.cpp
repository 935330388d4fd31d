/*
 * Adds rectangles as polygons to a GPolygonProcessorVhlr and checks the regions that the host
 * receives once the stage is flushed. Without combining, the tests look at the order in which
 * polygons are drawn; with it, at the outlines and the area of their union. SamplePolygons holds
 * the host, the stage and the faces together, since the polygons are made from faces that have to
 * last until the flush.
 */
#include "VHLR/printing/GPolygonProcessorVhlr.h"

#include <gtest/gtest.h>

#include <random>

#include "VHLR/printing/SamplePrint.h"

namespace {

struct SamplePolygons {
  // Declared before the stage, which takes the address of its context: members are built in this
  // order and destroyed in reverse.
  SamplePrint m_print;
  GPolygonProcessorVhlr m_stage;
  RefPtr<GViewportAttrVhlr> const m_viewport = makeViewportAttr();
  OwnerArr<GBspTreeObjVhlr> m_faces;  // that the polygons show

  explicit SamplePolygons(bool combine) : m_stage(&m_print.m_context, combine) {}

  // Each call makes a new element attribute, so polygons of one element share just the ids, not
  // the attribute objects.
  RefPtr<GPolymeshAttrVhlr> makeAttr(int elementId = -1, int64_t faceId = 0) {
    RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr(m_viewport.get(), elementId).get());
    attr->m_faceId = faceId;
    return attr;
  }
  void add(GPolymeshAttrVhlr* attr, UV const& low, UV const& high, uint32_t color = 0xFF) {
    Owner<GQuadVhlr> face = makeRectangle(attr, low, high, 0);
    Arr<double[3]> points;
    getPoints(*face, &points);
    m_stage.addPolygon(Owner<GPolygonVhlr>(new GPolygonVhlr(color, points, {}, *face, /*isPerspective=*/false)));
    // Kept beyond this call because the polygon was built from a reference to the face.
    m_faces.append(std::move(face));
  }
};

// Sums the cross products of successive points, loop by loop. A loop has to repeat its first point
// at the end, as no closing edge is added here, and a hole that runs the other way round is
// subtracted: 900 - 100 = 800 for the ring below.
double getArea(GRecordingContext::Entry const& region) {
  double twice = 0;
  int first = 0;
  for (int count : region.counts) {
    for (int i = first; i + 1 < first + count; ++i) twice += vecCross2d(region.pnts[i], region.pnts[i + 1]);
    first += count;
  }
  return twice / 2;
}

TEST(GPolygonProcessorVhlrTest, PolygonsAreDrawnByElementFaceAndColor) {
  SamplePolygons sample(/*combine=*/false);
  struct {
    int element;
    int64_t face;
    uint32_t color;
  } const added[] = {{7, 2, 5}, {7, 1, 9}, {3, 1, 4}, {7, 1, 8}, {-1, 1, 6}, {7, 2, 0x80000005}, {9, 1, 1}};
  // The width grows by one with each polygon and the height is 1, so an area of 4 means the fourth
  // one added.
  double size = 1;
  for (auto const& a : added) sample.add(sample.makeAttr(a.element, a.face).get(), {0, 0}, {size++, 1}, a.color);

  auto const getSizes = [&] {
    std::vector<double> sizes;
    for (auto const& region : sample.m_print.getRegions()) sizes.push_back(getArea(region));
    return sizes;
  };
  // No polygon has element 8, so this draws nothing, and the next call draws just the one of
  // element 9.
  sample.m_stage.flush(ElementId(8));
  sample.m_stage.flush(ElementId(9));
  EXPECT_EQ(getSizes(), (std::vector<double>{7}));
  sample.m_stage.flush(ElementId(-1));
  // The id -1 flushes all that is left, by rising element, then face, then colour: element -1
  // gives 5, element 3 gives 3, and element 7 gives 4 and 2 for face 1, then 1 and 6 for face 2.
  EXPECT_EQ(getSizes(), (std::vector<double>{7, 5, 3, 4, 2, 1, 6}));
  sample.m_stage.flush(ElementId(-1));
  EXPECT_EQ(getSizes().size(), 7u);
}

TEST(GPolygonProcessorVhlrTest, PolygonsOfAFaceAreUnited) {
  using Rectangle = std::pair<UV, UV>;
  struct {
    char const* what;
    std::vector<Rectangle> rectangles;
    // Points of each loop with the repeated first one, so a plain rectangle has 5.
    std::vector<int> counts;
    double area;
  } const cases[] = {
      {"side by side", {{{0, 0}, {10, 10}}, {{10, 0}, {20, 10}}}, {5}, 200},
      {"a corner on an edge", {{{0, 0}, {10, 20}}, {{10, 0}, {20, 10}}, {{10, 10}, {20, 20}}}, {5}, 400},
      {"corners that nearly meet", {{{0, 0}, {10, 10}}, {{10.0005, 0}, {20, 10}}}, {5}, 200},
      {"apart", {{{0, 0}, {10, 10}}, {{10.1, 0}, {20, 10}}}, {5, 5}, 199},
      {"round a hole",
       {{{0, 0}, {30, 10}}, {{0, 20}, {30, 30}}, {{0, 10}, {10, 20}}, {{20, 10}, {30, 20}}},
       {6, 5},  // the corner before the last stays
       800},
      {"less than a line wide", {{{0, 0}, {10, 0.4}}}, {}, 0},
  };
  for (auto const& c : cases) {
    SamplePolygons sample(/*combine=*/true);
    RefPtr<GPolymeshAttrVhlr> const attr = sample.makeAttr();
    for (auto const& [low, high] : c.rectangles) sample.add(attr.get(), low, high);
    sample.m_stage.flush(ElementId(-1));
    auto const regions = sample.m_print.getRegions();
    // Separate loops still share one region, and a face too thin to leave a loop gives a region
    // without points.
    ASSERT_EQ(regions.size(), 1u) << c.what;
    EXPECT_EQ(std::vector<int>(regions[0].counts.begin(), regions[0].counts.end()), c.counts) << c.what;
    EXPECT_NEAR(getArea(regions[0]), c.area, 0.1) << c.what;
  }
}

// Any part of a grid, with holes and cells that only touch at corners.
TEST(GPolygonProcessorVhlrTest, NothingIsLostOfMosaics) {
  std::mt19937 random(7);
  for (int round = 0; round < 50; ++round) {
    SamplePolygons sample(/*combine=*/true);
    RefPtr<GPolymeshAttrVhlr> const attr = sample.makeAttr();
    int numCells = 0;
    for (int i = 0; i < 12; ++i) {
      for (int j = 0; j < 12; ++j) {
        // Keeps a cell with a chance of 1/8 in round 0 up to 7/8 in round 6, then starts over, so
        // both sparse and dense grids occur.
        if (random() % 8 >= 1 + unsigned(round) % 7) continue;
        sample.add(attr.get(), UV(2 * i, 2 * j), UV(2 * i + 2, 2 * j + 2));
        ++numCells;
      }
    }
    sample.m_stage.flush(ElementId(-1));
    // Each cell is 2 by 2 and none overlap, so the union must have exactly 4 per cell.
    EXPECT_NEAR(getArea(sample.m_print.getRegions().at(0)), 4 * numCells, 1e-9) << round;
  }
}

}
