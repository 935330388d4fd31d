// Lettering that is to become geometry.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "basalt/Text.h"
#include "pictor/draw/GText.h"

// A text with its font, its size and its place. The measures of the font follow the text, the font, the height and the
// style.
class TextOutline : public AObject {
  A_RUNTIME(TextOutline, AObject)

 public:
  TextOutline();  // nothing, at the top, with tolerance 0
  // The text starts at the point, which is at the bottom left of its first line. Complex script: glyphs are chosen and
  // placed as the script wants it, from right to left where it runs so.
  TextOutline(AString const& text, AString const& fontName, double height, bool complexScript, double const point[3],
              Trf const& trf);

  void setText(AString const& text);
  void setFontName(AString const& fontName);
  void setHeight(double height);
  void setTextStyle(bool bold, bool italic, bool underline);
  void setTextAlign(int align);  // the horizontal part alone
  // Without it letters less than 2 feet high may be refused as bodies, for their short sides, and one takes the whole text
  // with it. 0.003 serves from a quarter of a foot on.
  void setEps(double eps) { m_dEps = eps; }
  void setTransform(Trf const& trf) { m_trf = trf; }
  void setCoord(double const point[3]) { m_point = point; }
  void enableComplexScript() { m_bComplexScript = true; }
  void addTransform(Trf const& trf) { Trf::concatTrf(trf, m_trf, &m_trf); }  // after the present one; the point stays
  void move(double const vec[3]) { m_point = m_point + vec; }

  AString const& getText() const { return m_strText; }
  AString const& getFontName() const { return m_strFontName; }
  Trf const& getTransform() const { return m_trf; }
  double const* getInsertionPoint() const { return m_point; }
  void getCoord(double point[3]) const { std::copy_n(&m_point.x, 3, point); }
  double getHeight() const { return m_dHeight; }  // above the baseline
  double getFontHeight() const { return m_dFontHeight; }
  double getLineGap() const { return m_dLineGap; }
  double getEps() const { return m_dEps; }  // points that are closer become one, and curves are off by no more
  bool isBold() const { return m_bBold; }
  bool isItalic() const { return m_bItalic; }
  bool isUnderline() const { return m_bUnderline; }
  bool isComplexScript() const { return m_bComplexScript; }
  int getHorzTextAlign() const { return m_textAlign & TA_HORIZONTAL_MASK; }
  bool isBottomAligned() const { return (m_textAlign & TA_VERTICAL_MASK) == TA_AT_BOTTOM; }
  // Bottom left, top left, top right and bottom right of all lines. False when there is nothing to see.
  bool getExtents(XYZ corners[4]) const;

 private:
  void reComputeSizes();

  AString m_strText, m_strFontName;
  Trf m_trf;
  XYZ m_point;
  double m_dHeight = 0, m_dFontHeight = 0, m_dDescent = 0, m_dLineGap = 0;
  double m_dEps = 0;
  TextAlign m_textAlign = TextAlign(0);
  bool m_bBold = false, m_bItalic = false, m_bUnderline = false, m_bComplexScript = false;
};
