// Glyphs as closed polygons.
#pragma once

#include "gnodeutil/text/TextLayoutContext.h"

// A glyph of a shaped line, and how far it stands from the pen, in logical units of the font. dv points downwards.
struct ShapedGlyph {
  uint16_t glyph = 0;
  int32_t du = 0, dv = 0;
};

// Both place the glyph at the pen and move the pen on by its cell. A glyph that can't be had gives a warning and no loops,
// and leaves the pen.
GlyphLoops getCharacterLoops(TextLayoutContext& context, char32_t character);
GlyphLoops getShapedGlyphLoops(TextLayoutContext& context, ShapedGlyph const& glyph);
