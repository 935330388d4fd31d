// Fonts: measures, outlines and shaping.
//
// Lengths are in logical units, of which ascent and descent together take 100.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "basalt/Containers.h"
#include "basalt/Text.h"

// The character that starts at that unit, of one unit or two. Moves on behind it.
char32_t readCharacter(std::u16string_view text, size_t* at);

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
  // By the name in menus, else by that of the family; case doesn't count. An unknown face gets the standard one; null only
  // when there is no font file at all.
  static std::shared_ptr<TextFont const> open(AString const& face, bool bold, bool italic);
  static void addFontFile(std::string const& path);
  TextFont(TextFont const&) = delete;

  double getAscent() const { return m_ascent; }
  double getDescent() const { return m_descent; }  // positive
  double getExternalLeading() const { return m_leading; }
  double getSpaceWidth() const;
  uint32_t getGlyphIndex(char32_t c) const;  // 0: the sign for missing ones, which is drawn like any other
  double getAdvance(uint32_t glyph) const;   // to the next glyph
  bool getGlyphOutline(uint32_t glyph, GlyphOutline& out) const;

  std::string const& getPath() const { return m_path; }
  double getUnit() const { return m_unit; }  // one unit of the font file

 private:
  TextFont(struct FontFile const& file, bool emboldens, bool slants);

  std::string m_path;
  double m_unit, m_ascent, m_descent, m_leading;
  bool m_emboldens, m_slants;  // where the family has no such file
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
// lineAhead: how far kerning has moved the line ahead of the pen, in units of the font file, before the run and after it.
bool shapeTextRun(TextFont const& font, char16_t const* text, TextRun const& run, Arr<PlacedGlyph>& out,
                  int* lineAhead = nullptr);
