/*
 * Unites glyph loops that overlap, within a glyph and between glyphs, and compares the number of
 * loops and the enclosed area with figures worked out by hand. Outlines run counter-clockwise and
 * holes clockwise, so a signed sum of areas subtracts the holes.
 */
#include "gnodeutil/text/OverlappingGlyphs.h"

#include <gtest/gtest.h>

namespace {

// Closes the loop by repeating its first corner, so n corners give n + 1 points and n segments.
Arr<UV> makeLoop(std::initializer_list<UV> corners) {
  Arr<UV> loop;
  for (UV const& pnt : corners) loop.append(pnt);
  loop.append(UV(loop.front()));
  return loop;
}
Arr<UV> makeBox(double left, double bottom, double right, double top) {
  return makeLoop({{left, bottom}, {right, bottom}, {right, top}, {left, top}});
}
// Goes round clockwise, against the direction of makeBox, and therefore counts as negative area.
Arr<UV> makeHole(double left, double bottom, double right, double top) {
  return makeLoop({{left, bottom}, {left, top}, {right, top}, {right, bottom}});
}

struct Shape {
  int numLoops;
  double area;
  bool operator==(Shape const& o) const { return numLoops == o.numLoops && std::fabs(area - o.area) < 1e-3; }
};
void PrintTo(Shape const& shape, std::ostream* out) { *out << shape.numLoops << " loops, area " << shape.area; }

// Adds half the cross product of the ends of each segment. A 6 by 6 ring with a 4 by 4 hole gives
// 36 - 16 = 20.
Shape measure(GlyphLoops const& glyph) {
  Shape shape = {glyph.size(), 0};
  for (Arr<UV> const& loop : glyph)
    for (int i = 0; i + 1 < loop.size(); ++i) shape.area += vecCross2d(loop[i], loop[i + 1]) / 2;
  return shape;
}

TEST(OverlappingGlyphsTest, WhatOverlapsIsUnited) {
  using Loops = std::vector<Arr<UV>>;
  Arr<UV> const ring = makeBox(0, 0, 6, 6), hole = makeHole(1, 1, 5, 5);
  // The map holds only glyphs that changed, by index. The bar adds 8 to the ring's 20 but shares 2
  // with it, which leaves 26. A glyph absorbed by an earlier one stays in the map with no loops,
  // as glyph 2 does in the case with the dot.
  struct {
    char const* name;
    std::vector<Loops> glyphs;
    std::map<int, Shape> united;
  } const cases[] = {
      {"apart, and a dot in a ring", {{ring, hole, makeBox(2, 2, 4, 4)}, {makeBox(7, 0, 8, 8)}}, {}},
      {"a bar across a ring", {{hole, makeBox(2, -1, 3, 7), ring}}, {{0, {3, 26}}}},
      {"an outline in another one", {{makeBox(0, 0, 6, 6), makeBox(1, 1, 5, 5)}}, {{0, {1, 36}}}},
      {"a stroke that crosses itself",
       {{makeLoop({{0, 0}, {5, 0}, {5, 4}, {2, 4}, {2, -2}, {3, -2}, {3, 3}, {4, 3}, {4, 1}, {0, 1}})}},
       {{0, {2, 14}}}},
      {"a glyph with a dot behind a side in common",
       {{makeBox(0, 0, 1, 1)}, {makeBox(1, 0, 2, 1), makeBox(1, 2, 2, 3)}, {makeBox(1.5, 0, 3, 1)}},
       {{0, {1, 3}}, {1, {1, 1}}, {2, {0, 0}}}},
      {"a crossing beside a corner", {{makeBox(0, 0, 4, 4), makeBox(3.9999, 3, 6, 3.9999)}}, {{0, {1, 18}}}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<GlyphLoops> glyphs;
    for (Loops const& loops : c.glyphs)
      for (GlyphLoops& glyph = glyphs.extend(); Arr<UV> const& loop : loops) glyph.append(loop);
    std::map<int, Shape> found;
    for (auto const& [i, loops] : uniteOverlappingGlyphs(glyphs, 0.01)) {
      found[i] = measure(loops);
      // No segment of a result may be as short as the tolerance of 0.01 that was passed in.
      for (Arr<UV> const& loop : loops)
        for (int k = 0; k + 1 < loop.size(); ++k) EXPECT_GT(vecDist2d(loop[k], loop[k + 1]), 0.01);
    }
    EXPECT_EQ(found, c.united);
  }
}

}
