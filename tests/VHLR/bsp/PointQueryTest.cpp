/*
 * Paints one scene and then asks the tree whether single points are hidden, which takes a face of
 * a matching layer that lies over the point and is in front of it as a whole.
 */
#include <gtest/gtest.h>

#include "VHLR/bsp/SampleScene.h"

namespace {

TEST(PointQueryTest, FacesInFrontAsAWholeHidePoints) {
  SampleScene scene;
  scene.addSquare(10, 5);
  scene.add(makeConvex(scene.makeAttr().get(), {{30, 30, 0}, {40, 30, 10}, {40, 40, 10}, {30, 40, 0}}));
  scene.add(makeTriangle(scene.makeAttr().get(), {{70, 10, 5}, {80, 10, 5}, {70, 20, 5}}));
  for (int i = 0; i < 50; ++i) scene.addSquare(45 + 0.01 * i, 5);  // across the middle of the page
  scene.paint();
  // At x = 35 the slope has depth 5, above the point at 1, but its lowest corners are at 0, so it
  // doesn't count.
  struct {
    XYZ pnt;
    uint32_t mask;
    bool isHidden;
  } const cases[] = {
      {{15, 15, 0}, SiftModelDefault, true}, {{15, 15, 6}, SiftModelDefault, false},
      {{15, 15, 0}, SiftUnderlay, false},    {{15, 15, 0}, SiftNone, false},
      {{9, 15, 0}, SiftModelDefault, false}, {{35, 35, 1}, SiftModelDefault, false},  // behind the slope's plane only
      {{50, 50, 0}, SiftModelDefault, true}, {{35, 35, -1}, SiftModelDefault, true},
      {{72, 12, 0}, SiftModelDefault, true}, {{79, 19, 0}, SiftModelDefault, false},
  };
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr(scene.m_viewport.get()).get());
  for (auto const& c : cases)
    EXPECT_EQ(scene.m_tree.isPointHidden(GPointVhlr(attr.get(), c.pnt), c.mask), c.isHidden) << &c - cases;
}

}
