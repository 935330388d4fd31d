/*
 * Checks the order in which faces are tried as occluders, where -1 puts the first of a pair ahead.
 * Layers decide first; for model faces the volume or the area comes next, and then the lower
 * entity number. The comparison by volume is also made the other way round, which has to turn the
 * sign.
 */
#include <gtest/gtest.h>

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "VHLR/bsp/TreeSwitches.h"

namespace {

TEST(SortAndPaintTest, FacesThatHideMuchAreTriedFirst) {
  struct Face {
    uint32_t layers;
    double size, z;
    int entityNumber;
  };
  // In the first case a covers 2 * 2 * 5 = 20 above depth 0 and b 1 * 1 * 10 = 10, so a leads. In
  // "details" the larger face loses to the lower entity number, and in "priorities alike" neither
  // size nor number breaks the tie.
  struct {
    char const* what;
    Face a, b;
    int expected, expectedByArea;
  } const cases[] = {
      {"volume", {SiftModelDefault, 2, 5, 2}, {SiftModelDefault, 1, 10, 1}, -1, -1},
      {"depth", {SiftModelDefault, 1, 5, 1}, {SiftModelDefault, 1, 10, 2}, 1, -1},
      {"entity", {SiftModelDefault, 1, 5, 2}, {SiftModelDefault, 1, 5, 1}, 1, 1},
      {"same", {SiftModelDefault, 1, 5, 1}, {SiftModelDefault, 1, 5, 1}, 0, 0},
      {"layers", {SiftModelDefault, 1, 5, 1}, {SiftDetailBackground, 9, 9, 2}, 1, 1},
      {"no layer", {SiftNone, 1, 5, 2}, {SiftDetailBackground, 9, 9, 1}, -1, -1},
      {"last layer", {SiftDetailForeground, 9, 9, 1}, {SiftUnderlay, 1, 5, 2}, 1, 1},
      {"priorities alike", {SiftModelDefault | SiftRetouched, 1, 1, 2}, {SiftModelDefault, 9, 9, 1}, 0, 0},
      {"details", {SiftDetailForeground, 1, 1, 1}, {SiftDetailForeground, 9, 9, 2}, -1, -1},
  };
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  auto const make = [&](Face const& face) {
    RefPtr<GPolymeshAttrVhlr> const attr =
        makePolymeshAttr(makeElementAttr(viewport.get(), /*elementId=*/-1, face.layers).get());
    attr->m_entityNumber = face.entityNumber;
    return makeRectangle(attr.get(), {0, 0}, {face.size, face.size}, face.z);
  };
  Owner<GQuadVhlr> const lowest = make({SiftModelDefault, 1, 0, 0});
  for (auto const& c : cases) {
    Owner<GQuadVhlr> const a = make(c.a), b = make(c.b);
    EXPECT_EQ(GBspTreeVhlr::compareOccluders(*a, *b), c.expected) << c.what;
    EXPECT_EQ(GBspTreeVhlr::compareOccluders(*b, *a), -c.expected) << c.what;
    EXPECT_EQ(GBspTreeVhlr::compareOccludersByArea(*a, *b), c.expectedByArea) << c.what;
  }
  // Without volumes b leads the first pair, though it has the smaller area. The switch is global
  // and has to be reset.
  DebugModes::DontUseOccludedVolumeInVhlrSorting.set(true);
  EXPECT_EQ(GBspTreeVhlr::compareOccluders(*make(cases[0].a), *make(cases[0].b)), 1);
  DebugModes::DontUseOccludedVolumeInVhlrSorting.set(false);
}

}
