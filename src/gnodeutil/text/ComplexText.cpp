#include "gnodeutil/text/ComplexText.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/text/GlyphOutlineLoops.h"

static char const A_SOURCE[] = "TextOutline";

namespace {
struct ShapedLine {
  Arr<ShapedGlyph> glyphs;  // from left to right
  int32_t endDu = 0;        // from the pen behind the last glyph to the end of the line
};
}

// A run that can't be shaped is left out.
static ShapedLine shapeTextLine(TextFont const* font, std::u16string line) {
  ShapedLine shaped;
  Arr<TextRun> runs;
  Arr<int> order;
  if (!itemizeText(line.data(), int(line.size()), runs)) return shaped;
  getVisualOrder(runs, order);
  std::replace(line.begin(), line.end(), u'\t', u' ');  // fonts have no glyph for it, but runs end at it
  Arr<PlacedGlyph> glyphs;
  int ahead = 0;
  for (int const i : order) {
    if (!font || !shapeTextRun(*font, line.data(), runs[i], glyphs, &ahead)) {
      A_WARN(8, "getGlyphsForItem failed");
      continue;
    }
    for (PlacedGlyph const& glyph : glyphs)
      shaped.glyphs.append({uint16_t(glyph.glyph), int32_t(std::lround(glyph.du)), int32_t(std::lround(glyph.dv))});
  }
  if (font) shaped.endDu = int32_t(std::lround(ahead * font->getUnit()));
  return shaped;
}

static void addShapedGlyphsToLine(TextLine& line, TextLayoutContext& context, ShapedLine const& shaped) {
  double const widest = context.widestX;
  for (ShapedGlyph const& glyph : shaped.glyphs) {
    GlyphLoops loops = getShapedGlyphLoops(context, glyph);
    if (!loops.empty()) line.glyphs.append(std::move(loops));
  }
  context.widestX = widest;  // the pen has moved by whole cells, and may have passed the end of the line
  context.movePenTo(context.penX + shaped.endDu * context.scale, context.penY);
  line.width = std::max(line.width, context.penX);
}

void layOutComplexText(Arr<TextLine>& lines, AString const& text, TextLayoutContext& context) {
  std::u16string const units = removeLineFeeds(text).utf16();
  for (size_t start = 0;;) {
    size_t const end = std::min(units.find(u'\r', start), units.size());
    if (end > start) {
      ShapedLine const shaped = shapeTextLine(context.font, units.substr(start, end - start));
      addShapedGlyphsToLine(lines.extend(), context, shaped);
    }
    if (end == units.size()) return;
    context.movePenTo(0, context.penY - context.lineAdvance);
    start = end + 1;
  }
}
