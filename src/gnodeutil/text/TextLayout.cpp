#include "gnodeutil/text/TextLayout.h"

#include "gnodeutil/text/ComplexText.h"
#include "gnodeutil/text/GlyphOutlineLoops.h"
#include "gnodeutil/text/OverlappingGlyphs.h"
#include "gnodeutil/text/StraightenLoop.h"
#include "gnodeutil/text/TextOutline.h"
#include "gnodeutil/text/TextOutlineDC.h"

// Character by character, from the left. A carriage return alone starts again on the same line.
static void layOutSimpleText(Arr<TextLine>& lines, AString const& text, TextLayoutContext& context) {
  bool startsLine = true;
  std::u16string const units = text.utf16();
  for (size_t i = 0; i < units.size();) {
    char32_t const c = readCharacter(units, &i);
    if (c == U' ' || c == U'\t') {
      context.movePenTo(context.penX + context.spaceWidth, context.penY);
    } else if (c == U'\n') {
      context.movePenTo(0, context.penY - context.lineAdvance);
      startsLine = true;
    } else if (c == U'\r') {
      context.movePenTo(0, context.penY);
    } else {
      if (startsLine) lines.extend();
      startsLine = false;
      GlyphLoops loops = getCharacterLoops(context, c);
      TextLine& line = lines.back();
      if (!loops.empty()) line.glyphs.append(std::move(loops));
      line.width = std::max(line.width, context.penX);
    }
  }
}

// The share of the free width that lies to the left of the text.
static double getLeftShare(int horizontalAlign) {
  if (horizontalAlign == TA_AT_RIGHT) return 1;
  return horizontalAlign == TA_AT_CENTER ? 0.5 : 0;
}

static void alignTextLines(Arr<TextLine>& lines, int horizontalAlign, double eps) {
  double widest = 0;
  for (TextLine const& line : lines) widest = std::max(widest, line.width);
  if (widest <= DOUBLE_EPS) return;
  double const share = getLeftShare(horizontalAlign);
  for (TextLine& line : lines) {
    double const shift = share * widest - share * line.width;
    if (shift <= eps) continue;
    for (GlyphLoops& glyph : line.glyphs)
      for (Arr<UV>& loop : glyph)
        for (UV& pnt : loop) pnt.u += shift;
  }
}

// Bodies take none shorter than 0.0026. Letters too small for that keep their shape.
static double getShortestSide(TextOutline const& text) {
  return std::max(text.getEps(), std::min(0.003, 0.01 * text.getHeight()));
}

static Arr<XYZ> placeLoop(Arr<UV> const& loop, Trf const& trf, XYZ const& offset) {
  Arr<XYZ> placed;
  placed.reserve(loop.size());
  for (UV const& pnt : loop) trf.transformPoint(XYZ(pnt.u, pnt.v, 0), placed.extend());
  straightenAndCloseLoop(placed);
  for (XYZ& pnt : placed) pnt = pnt + offset;
  return placed;
}

void buildTextOutlineLoops(Arr<PlacedGlyphLoops>& glyphs, TextOutline const& text, XYZ extents[4],
                           crs::Map<int, PlacedGlyphLoops>* united) {
  double const baseline = text.isBottomAligned() ? 0 : -text.getHeight(), top = text.getHeight() + baseline;
  TextOutlineDC const dc(text);
  TextLayoutContext context;
  context.font = dc.getFont();
  context.scale = dc.getScale();
  context.spaceWidth = dc.getSpaceWidth();
  context.lineAdvance = text.getLineGap() + text.getHeight();
  context.eps = text.getEps();
  context.movePenTo(0, baseline);

  Arr<TextLine> lines;
  if (text.isComplexScript())
    layOutComplexText(lines, text.getText(), context);
  else
    layOutSimpleText(lines, text.getText(), context);
  alignTextLines(lines, text.getHorzTextAlign(), context.eps);

  Trf const& trf = text.getTransform();
  double const left = 0, right = context.widestX, bottom = context.lowestY;
  XYZ xDir;
  trf.transformVector(XYZ(1, 0, 0), xDir);
  XYZ const offset = XYZ(text.getInsertionPoint()) - getLeftShare(text.getHorzTextAlign()) * right * xDir;
  auto const place = [&](GlyphLoops const& glyph) {
    PlacedGlyphLoops placed;
    for (Arr<UV> const& loop : glyph) placed.append(placeLoop(loop, trf, offset));
    return placed;
  };
  Arr<GlyphLoops> flatGlyphs;
  for (TextLine& line : lines)
    for (GlyphLoops& glyph : line.glyphs) flatGlyphs.append(std::move(glyph));
  for (GlyphLoops const& glyph : flatGlyphs) glyphs.append(place(glyph));
  if (united) {
    for (auto const& [i, glyph] : uniteOverlappingGlyphs(flatGlyphs, getShortestSide(text)))
      united->emplace(i, place(glyph));
  }
  XYZ const corners[4] = {{left, bottom, 0}, {left, top, 0}, {right, top, 0}, {right, bottom, 0}};
  for (int i = 0; i < 4; ++i) {
    trf.transformPoint(corners[i], extents[i]);
    extents[i] = extents[i] + offset;
  }
}
