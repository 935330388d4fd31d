// Letters whose outlines overlap, as many fonts draw accents, strokes and joined scripts.
#pragma once

#include "gnodeutil/text/TextLayoutContext.h"

// The loops around what glyphs fill that overlap or touch each other along a side, or whose own outlines do, by the indices
// of the glyphs. What two of them share belongs to the first; the other keeps its separate parts, such as a dot, or nothing.
// All other glyphs are left out. Outlines and holes run as they did.
//
// Outlines may cross close to a corner: points that are closer than the shortest side become one.
crs::Map<int, GlyphLoops> uniteOverlappingGlyphs(Arr<GlyphLoops> const& glyphs, double shortestSide);
