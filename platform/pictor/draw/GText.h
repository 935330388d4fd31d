// Text in the node tree.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Text.h"
#include "pictor/nodes/GNode.h"

enum TextAlign : int {
  TA_HORIZONTAL_MASK = 6,  // 0: the anchor is at the left
  TA_AT_RIGHT = 2,
  TA_AT_CENTER = 6,
  TA_VERTICAL_MASK = 0x38,  // anything but the bottom: the anchor is at the top
  TA_AT_BOTTOM = 8
};

// One run of text in the plane of its two axes.
class GText : public GNode {
  A_RUNTIME(GText, GNode)

  GText();
  // The height is that above the baseline.
  GText(double height, double widthFactor, int, double const xAxis[3], double const yAxis[3], double slant, bool bold,
        bool italic, bool underline, int, double);
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;

  AString const& getText() const { return m_text; }
  void setText(AString const& text) { m_text = text; }
  void getCoord(double p[3]) const { std::copy_n(&m_coord.x, 3, p); }
  void setCoord(double const p[3]) { m_coord = p; }
  void setTextAlign(int align) { m_align = align; }
  void setTextJustify(int justify) { m_justify = justify; }
  void setTextFixedScreenSize(int size) { m_fixedScreenSize = size; }

  void getOrient(double xAxis[3], double yAxis[3]) const;
  // The corners of the box around the text: lower left, lower right, upper right, upper left.
  void getTextBoundingPoints(double p[4][3]) const;
  void getCenterPoint(double p[3]) const;

 private:
  AString m_text;
  XYZ m_coord, m_xAxis = {1, 0, 0}, m_yAxis = {0, 1, 0};
  double m_height = 1, m_widthFactor = 1, m_slant = 0;
  bool m_isBold = false, m_isItalic = false, m_isUnderlined = false;
  int32_t m_align = 0, m_justify = 0, m_fixedScreenSize = 0;
};

// Several runs that belong together.
class GRichText : public GNode {
  A_RUNTIME(GRichText, GNode)

  GRichText();
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  void addRun(Owner<GText> run);
  OwnerArr<GText> const& getRuns() const { return m_runs; }

  void getCenter(double p[3]) const;
  // Around all runs, along the axes of the first; corners as those of one run.
  void getBBoxVertices(double p[4][3]) const;

 private:
  OwnerArr<GText> m_runs;
};
