#include "gnodeutil/text/TextOutline.h"

#include "gnodeutil/text/TextLayout.h"
#include "pictor/draw/TextFont.h"

static constexpr double SMALLEST_EPS = 1e-9;

A_CLASS(TextOutline,
        ADDTable{8,
                 2,
                 {A_FIELD(TextOutline, m_strText), A_FIELD(TextOutline, m_strFontName), A_FIELD(TextOutline, m_trf),
                  A_FIELD(TextOutline, m_point), A_FIELD(TextOutline, m_dHeight), A_FIELD(TextOutline, m_dFontHeight),
                  A_FIELD(TextOutline, m_dDescent), A_FIELD(TextOutline, m_dLineGap), A_FIELD(TextOutline, m_dEps),
                  A_FIELD(TextOutline, m_textAlign), A_FIELD(TextOutline, m_bBold), A_FIELD(TextOutline, m_bItalic),
                  A_FIELD(TextOutline, m_bUnderline), A_FIELD(TextOutline, m_bComplexScript)}})

TextOutline::TextOutline() = default;

TextOutline::TextOutline(AString const& text, AString const& fontName, double height, bool complexScript,
                         double const point[3], Trf const& trf)
    : m_strText(text),
      m_strFontName(fontName),
      m_trf(trf),
      m_point(point),
      m_dHeight(height),
      m_dEps(SMALLEST_EPS),
      m_textAlign(TA_AT_BOTTOM),
      m_bComplexScript(complexScript) {
  reComputeSizes();
}

void TextOutline::setText(AString const& text) {
  m_strText = text;
  reComputeSizes();
}

void TextOutline::setFontName(AString const& fontName) {
  m_strFontName = fontName;
  reComputeSizes();
}

void TextOutline::setHeight(double height) {
  m_dHeight = height;
  reComputeSizes();
}

void TextOutline::setTextStyle(bool bold, bool italic, bool underline) {
  m_bBold = bold;
  m_bItalic = italic;
  m_bUnderline = underline;
  reComputeSizes();
}

void TextOutline::setTextAlign(int align) {
  m_textAlign = TextAlign((m_textAlign & ~TA_HORIZONTAL_MASK) | (align & TA_HORIZONTAL_MASK));
}

bool TextOutline::getExtents(XYZ corners[4]) const {
  Arr<PlacedGlyphLoops> glyphs;
  buildTextOutlineLoops(glyphs, *this, corners);
  return !glyphs.empty();
}

void TextOutline::reComputeSizes() {
  double gapA = 0, gapB = 0;
  computeSizes(m_strText, m_strFontName, m_dHeight, 1, 0, 1.0 / 24, /*width=*/nullptr, &m_dFontHeight, &m_dDescent,
               &gapA, /*ascent=*/nullptr, /*total=*/nullptr, &gapB, /*fragments=*/nullptr, false, m_bBold, m_bItalic,
               m_bUnderline, 1, false);
  m_dLineGap = gapA + gapB;
  m_dEps = std::max(m_dEps, SMALLEST_EPS);
}
