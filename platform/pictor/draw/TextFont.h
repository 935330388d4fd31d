// Fonts: measures, outlines and shaping.
//
// Lengths are in logical units, of which ascent and descent together take 100.
#pragma once

#include <memory>
#include <string>

#include "basalt/Containers.h"
#include "basalt/Text.h"

struct GlyphCurve {
  int type = 1;         // 1: a line to each point; 2: quadratic, control points and last the end, which is on the curve
  Arr<double[2]> pnts;  // between two control points lies their midpoint
};

struct GlyphContour {
  double start[2] = {0, 0};
  Arr<GlyphCurve> curves;
};

struct GlyphOutline {
  Arr<GlyphContour> contours;
  double cellIncX = 0, cellIncY = 0;  // to the next glyph
};

// May be used on several threads at once.
class TextFont {
 public:
  // Case doesn't count. An unknown face gets the standard one; null only when there is no font file at all.
  static std::shared_ptr<TextFont const> open(AString const& face, bool bold, bool italic);
  static void addFontFile(std::string const& path);
  TextFont(TextFont const&) = delete;
  ~TextFont();

  double getAscent() const;
  double getDescent() const;  // positive
  double getExternalLeading() const;
  double getSpaceWidth() const;
  uint32_t getGlyphIndex(char32_t c) const;  // 0: the sign for missing ones, which is drawn like any other
  bool getGlyphOutline(uint32_t glyph, GlyphOutline& out) const;

 private:
  struct Impl;
  explicit TextFont(std::unique_ptr<Impl> impl);
  std::unique_ptr<Impl> m_impl;
  friend bool shapeTextRun(TextFont const&, char16_t const*, struct TextRun const&, Arr<struct PlacedGlyph>&);
};

// The size of lines of text whose height above the baseline is `height`. All outputs may be null. gapA is the gap between
// the lines' descent and the next one's top that the descent takes, gapB what the font wants beside it.
void computeSizes(AString const& text, AString const& face, double height, double, double, double, double* width,
                  double* fontHeight, double* descent, double* gapA, double* ascent, double* total, double* gapB,
                  void* fragments, bool, bool bold, bool italic, bool underline, double, bool);

// A stretch of one direction and one script.
struct TextRun {
  int start = 0, length = 0;
  uint8_t level = 0;  // odd: from right to left
  uint32_t script = 0;
};

// Where a glyph stands, against a pen that moves on by the cell increment of each glyph. dv points downwards.
struct PlacedGlyph {
  uint32_t glyph = 0;
  double du = 0, dv = 0;
};

bool itemizeText(char16_t const* text, int length, Arr<TextRun>& runs);  // in logical order, for a line from the left
void getVisualOrder(Arr<TextRun> const& runs, Arr<int>& order);          // from left to right
bool shapeTextRun(TextFont const& font, char16_t const* text, TextRun const& run, Arr<PlacedGlyph>& out);
