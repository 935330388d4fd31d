#include "gnodeutil/text/ComplexText.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/text/GlyphOutlineLoops.h"

static char const A_SOURCE[] = "TextOutline";

// From left to right. A run that can't be shaped is left out.
static Arr<ShapedGlyph> shapeTextLine(TextFont const* font, std::u16string const& line) {
  Arr<ShapedGlyph> shaped;
  Arr<TextRun> runs;
  Arr<int> order;
  if (!itemizeText(line.data(), int(line.size()), runs)) return shaped;
  getVisualOrder(runs, order);
  Arr<PlacedGlyph> glyphs;
  for (int const i : order) {
    if (!font || !shapeTextRun(*font, line.data(), runs[i], glyphs)) {
      A_WARN(8, "getGlyphsForItem failed");
      continue;
    }
    for (PlacedGlyph const& glyph : glyphs)
      shaped.append({uint16_t(glyph.glyph), int32_t(std::lround(glyph.du)), int32_t(std::lround(glyph.dv))});
  }
  return shaped;
}

static void addShapedGlyphsToLine(TextLine& line, TextLayoutContext& context, Arr<ShapedGlyph> const& shaped) {
  for (ShapedGlyph const& glyph : shaped) {
    GlyphLoops loops = getShapedGlyphLoops(context, glyph);
    if (!loops.empty()) line.glyphs.append(std::move(loops));
  }
  line.width = std::max(line.width, context.penX);
}

void layOutComplexText(Arr<TextLine>& lines, AString const& text, TextLayoutContext& context) {
  std::u16string const units = removeLineFeeds(text).utf16();
  for (size_t start = 0;;) {
    size_t const end = std::min(units.find(u'\r', start), units.size());
    if (end > start) {
      Arr<ShapedGlyph> const shaped = shapeTextLine(context.font, units.substr(start, end - start));
      addShapedGlyphsToLine(lines.extend(), context, shaped);
    }
    if (end == units.size()) return;
    context.movePenTo(0, context.penY - context.lineAdvance);
    start = end + 1;
  }
}
