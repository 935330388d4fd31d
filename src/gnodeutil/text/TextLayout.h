// Texts as closed loops in space.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class TextOutline;

// Closed: the last point is the first one again.
using PlacedGlyphLoops = Arr<Arr<XYZ>>;

// An entry for each glyph that has an outline, line by line. The extents are the corners of the text: bottom left, top left,
// top right, bottom right.
//
// `united` gets other loops for glyphs that overlap, by their entries: see uniteOverlappingGlyphs.
void buildTextOutlineLoops(Arr<PlacedGlyphLoops>& glyphs, TextOutline const& text, XYZ extents[4],
                           crs::Map<int, PlacedGlyphLoops>* united = nullptr);
