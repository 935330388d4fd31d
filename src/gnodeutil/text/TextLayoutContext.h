// What the steps of a text's layout share.
#pragma once

#include <algorithm>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/TextFont.h"

// Closed: the last point is the first one again. In the order of the font's contours.
using GlyphLoops = Arr<Arr<UV>>;

struct TextLine {
  Arr<GlyphLoops> glyphs;  // those that have an outline
  double width = 0;
};

struct TextLayoutContext {
  TextFont const* font = nullptr;  // null: glyphs have no outline and no width
  double scale = 1, spaceWidth = 1, lineAdvance = 0, eps = 0;
  double penX = 0, penY = 0, widestX = 0, lowestY = 0;  // the extremes are those that the pen has reached
  GlyphOutline outline;                                 // kept for its memory

  void movePenTo(double x, double y) {
    penX = x;
    penY = y;
    widestX = std::max(widestX, x);
    lowestY = std::min(lowestY, y);
  }
};
