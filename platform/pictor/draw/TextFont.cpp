/*
 * Measures text and reads glyph outlines with FreeType, in units that make ascent and descent
 * together 100. A TextFont keeps only a path and factors taken from the font file; each query gets
 * the face by that path, asks for unscaled values and multiplies them by m_unit. Outlines pass
 * through ContourReader, which turns the points of a contour into lines and quadratic curves.
 * computeSizes rescales the same measures to the height the caller wants.
 */
#include "pictor/draw/TextFont.h"

#include <ft2build.h>
#include FT_ADVANCES_H
#include FT_OUTLINE_H

#include <algorithm>

#include "basalt/Planar.h"
#include "pictor/draw/FontFiles.h"

static constexpr double CELL_HEIGHT = 100;

std::shared_ptr<TextFont const> TextFont::open(AString const& face, bool bold, bool italic) {
  FontFile file;
  if (!findFontFile(face.str(), bold, italic, &file)) return nullptr;
  // A style is imitated only if it was asked for and the file found lacks it.
  return std::shared_ptr<TextFont const>(new TextFont(file, bold && !file.isBold, italic && !file.isItalic));
}

void TextFont::addFontFile(std::string const& path) { registerFontFile(path); }

// The descender is negative in the file. With ascender 1500, descender -500 and height 2300, a
// file unit is 100 / 2000 = 0.05, the ascent 75, the descent 25 and the leading 300 * 0.05 = 15. A
// line height below ascent plus descent gives leading 0. The later members use m_unit, so it has
// to be declared ahead of them.
TextFont::TextFont(FontFile const& file, bool emboldens, bool slants)
    : m_path(file.path),
      m_unit(CELL_HEIGHT / (file.ascender - file.descender)),
      m_ascent(file.ascender * m_unit),
      m_descent(-file.descender * m_unit),
      m_leading(std::max(0, file.height - file.ascender + file.descender) * m_unit),
      m_emboldens(emboldens),
      m_slants(slants) {}

uint32_t TextFont::getGlyphIndex(char32_t c) const {
  FT_Face const face = getFontFace(m_path);
  return face ? FT_Get_Char_Index(face, c) : 0;
}

double TextFont::getAdvance(uint32_t glyph) const {
  FT_Face const face = getFontFace(m_path);
  FT_Fixed advance = 0;
  if (!face || FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance)) return 0;
  return advance * m_unit;
}

double TextFont::getSpaceWidth() const { return getAdvance(getGlyphIndex(U' ')); }

namespace {
// Turns the points of one contour into curves. Between two neighbouring control points of quadratic curves lies a point of
// the curve that isn't stored.
class ContourReader {
 public:
  ContourReader(FT_Outline const& outline, int first, int last, double unit, double slant)
      : m_outline(outline), m_first(first), m_count(last - first + 1), m_unit(unit), m_slant(slant) {}

  // Starts at the first point on the curve and goes once round from there. If all points are
  // control points, the start is the unstored middle between the last and the first; start = -1
  // then makes the loop visit all m_count points instead of skipping the one it began with.
  // Control points left at the end lead back to the start, while a straight last side is not
  // stored.
  bool read(GlyphContour& out) {
    if (m_count < 2) return false;
    int start = 0;
    while (start < m_count && getTag(start) != FT_CURVE_TAG_ON) ++start;
    bool const hasCorner = start < m_count;
    if (hasCorner)
      getPoint(start, out.start);
    else
      getMiddle(0, m_count - 1, out.start), start = -1;

    std::copy_n(out.start, 2, m_pen);
    for (int i = 1; i < m_count + !hasCorner; ++i) add((start + i) % m_count, out);
    if (!m_controls.empty()) close(out);
    return true;
  }

 private:
  int getTag(int i) const { return FT_CURVE_TAG(m_outline.tags[m_first + i]); }
  void getPoint(int i, double* out) const {
    FT_Vector const& pnt = m_outline.points[m_first + i];
    // The shear grows with the height above the baseline, so points on the baseline stay: at slant
    // 0.2, a point 500 up moves 100 to the right.
    out[0] = (pnt.x + m_slant * pnt.y) * m_unit;
    out[1] = pnt.y * m_unit;
  }
  void getMiddle(int i, int j, double* out) const {
    double a[2], b[2];
    getPoint(i, a);
    getPoint(j, b);
    vecLinCom2d(0.5, a, 0.5, b, out);
  }

  // Control points wait in m_controls until a point on the curve ends them.
  void add(int i, GlyphContour& out) {
    double pnt[2];
    getPoint(i, pnt);
    int const tag = getTag(i);
    if (tag == FT_CURVE_TAG_ON) return finish(pnt, out);
    m_isCubic = tag == FT_CURVE_TAG_CUBIC;
    m_controls.append(pnt);
  }
  void close(GlyphContour& out) {
    double const start[2] = {out.start[0], out.start[1]};
    finish(start, out);
  }

  // Quadratic control points stay together in one curve: with controls c1, c2 and an end, it holds
  // two arcs that meet at (c1 + c2) / 2. The pen moves last, because addCubic still needs it as
  // the start of the curve.
  void finish(double const* end, GlyphContour& out) {
    if (m_isCubic && m_controls.size() == 2) {
      addCubic(m_controls[0], m_controls[1], end, out);
    } else {
      GlyphCurve& curve = out.curves.extend();
      curve.type = m_controls.empty() ? 1 : 2;
      curve.pnts = m_controls;
      curve.pnts.append(end);
    }
    m_controls.clear();
    m_isCubic = false;
    std::copy_n(end, 2, m_pen);
  }

  // One quadratic curve for each quarter.
  void addCubic(double const* b, double const* c, double const* d, GlyphContour& out) const {
    double const a[2] = {m_pen[0], m_pen[1]};
    for (int quarter = 0; quarter < 4; ++quarter) {
      double part[4][2];
      double const from = quarter / 4.0, to = (quarter + 1) / 4.0;
      for (int k = 0; k < 2; ++k) {
        // With three equal arguments this is the point of the cubic at that parameter; mixing from
        // and to gives the control points of the piece between them.
        auto const blossom = [&](double r, double s, double t) {
          auto const mix = [](double p, double q, double x) { return p + (q - p) * x; };
          double const ab = mix(a[k], b[k], r), bc = mix(b[k], c[k], r), cd = mix(c[k], d[k], r);
          return mix(mix(ab, bc, s), mix(bc, cd, s), t);
        };
        part[0][k] = blossom(from, from, from);
        part[1][k] = blossom(from, from, to);
        part[2][k] = blossom(from, to, to);
        part[3][k] = blossom(to, to, to);
      }
      GlyphCurve& curve = out.curves.extend();
      curve.type = 2;
      curve.pnts.resize(2);
      for (int k = 0; k < 2; ++k) {
        // This control point makes the quadratic meet the cubic piece at its middle as well as at
        // its ends. For coordinates 0, 1, 2, 3 the first quarter is 0, 0.25, 0.5, 0.75, and the
        // control becomes (3 * 0.75 - 0 - 0.75) / 4 = 0.375.
        curve.pnts[0][k] = (3 * (part[1][k] + part[2][k]) - part[0][k] - part[3][k]) / 4;
        curve.pnts[1][k] = part[3][k];
      }
    }
  }

  FT_Outline const& m_outline;
  int const m_first, m_count;
  double const m_unit, m_slant;
  double m_pen[2] = {0, 0};
  Arr<double[2]> m_controls;
  bool m_isCubic = false;
};
}

bool TextFont::getGlyphOutline(uint32_t glyph, GlyphOutline& out) const {
  constexpr double SLANT = 0.2;
  constexpr int BOLD_PART_OF_EM = 24;
  out.contours.clear();
  out.cellIncX = out.cellIncY = 0;
  FT_Face const face = getFontFace(m_path);
  if (!face || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)) return false;
  FT_GlyphSlot const slot = face->glyph;
  // Set before the format check, so a glyph that isn't an outline still yields its advance along
  // with false. Emboldening doesn't widen it.
  out.cellIncX = slot->metrics.horiAdvance * m_unit;
  if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return false;
  if (m_emboldens) FT_Outline_Embolden(&slot->outline, face->units_per_EM / BOLD_PART_OF_EM);
  // FreeType stores the index of the last point of each contour, so the next contour starts one
  // behind it. A glyph without contours, such as a space, still succeeds.
  for (int i = 0, first = 0; i < slot->outline.n_contours; first = slot->outline.contours[i++] + 1) {
    GlyphContour contour;
    if (ContourReader(slot->outline, first, slot->outline.contours[i], m_unit, m_slants ? SLANT : 0).read(contour))
      out.contours.append(std::move(contour));
  }
  return true;
}

void computeSizes(AString const& text, AString const& face, double height, double, double, double, double* width,
                  double* fontHeight, double* descent, double* gapA, double* ascent, double* total, double* gapB, void*,
                  bool, bool bold, bool italic, bool, double, bool) {
  auto const set = [](double* out, double value) {
    if (out) *out = value;
  };
  std::shared_ptr<TextFont const> const font = TextFont::open(face, bold, italic);
  // The height is that of the ascent alone. With ascent 75, descent 25, leading 15 and height 15
  // the scale is 0.2, the descent 5 and the gap 3, so three lines take 15 + 2 * (15 + 5 + 3) = 61;
  // the descent of the last line isn't counted. Without a font, ascent and total are still the
  // height and the rest is 0.
  double const scale = font ? height / font->getAscent() : 0;
  double const below = font ? font->getDescent() * scale : 0, between = font ? font->getExternalLeading() * scale : 0;
  set(fontHeight, CELL_HEIGHT * scale);
  set(descent, below);
  set(gapA, below);
  set(gapB, between);
  set(ascent, height);

  int numLines = 1;
  double widest = 0, line = 0;
  std::u16string const units = text.utf16();
  for (size_t i = 0; font && i < units.size();) {
    char32_t const c = readCharacter(units, &i);
    // Skipped so that a carriage return with a line feed counts as one break.
    if (c == u'\r') continue;
    if (c == u'\n') {
      ++numLines;
      line = 0;
      continue;
    }
    line += font->getAdvance(font->getGlyphIndex(c)) * scale;
    widest = std::max(widest, line);
  }
  set(width, widest);
  set(total, height + (numLines - 1) * (height + below + between));
}
