// Faces and bodies in the shape of letters.
#pragma once

#include "basalt/Codes.h"

class Geometry;
class TextOutline;

// All add to the first geometry, and eight two-sided faces around the text to the other one. ERR_FAILURE: the text has no
// outline, or a face can't be made; what was added until then stays, and the second geometry gets nothing.
//
// Glyphs that overlap are one face or body, with the keys of the first of them.

// One face for each glyph.
Err createFacesFromTextOutline(TextOutline const& text, Geometry* geom, Geometry* textBoxGeom);
// One face for all glyphs together.
Err createFaceFromTextOutline_old(TextOutline const& text, Geometry* geom, Geometry* textBoxGeom);
// A body for each glyph, from the plane of the text along its normal, or against it when the depth is negative. See
// TextOutline::setEps for small letters.
Err create3DText(TextOutline const& text, double depth, Geometry* geom, Geometry* textBoxGeom);
