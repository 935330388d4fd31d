/*
 * Holds single runs of text and groups of runs, and computes the boxes around them in space. A run
 * measures its string, places the rectangle relative to its anchor by the alignment bits and spans
 * it along its two axes. A rich text projects the corners of its runs onto the axes of the first
 * run and builds one rectangle around them. Centres and outlines are both derived from these four
 * corners, so their order matters throughout.
 */
#include "pictor/draw/GText.h"

#include "pictor/draw/TextFont.h"

// The table names all the data members of GText; a field added to the class has to be considered
// here as well.
A_CLASS(GText,
        ADDTable{8,
                 0,
                 {A_FIELD(GText, m_text), A_FIELD(GText, m_coord), A_FIELD(GText, m_xAxis), A_FIELD(GText, m_yAxis),
                  A_FIELD(GText, m_height), A_FIELD(GText, m_widthFactor), A_FIELD(GText, m_slant),
                  A_FIELD(GText, m_isBold), A_FIELD(GText, m_isItalic), A_FIELD(GText, m_isUnderlined),
                  A_FIELD(GText, m_align), A_FIELD(GText, m_justify), A_FIELD(GText, m_fixedScreenSize)}})
A_CLASS(GRichText, ADDTable{8, 0, {A_FIELD(GRichText, m_runs)}})

GText::GText() = default;

// The unnamed arguments are ignored. Text, anchor and alignment keep their defaults and come from
// the setters, so the box is meaningful only after those calls.
GText::GText(double height, double widthFactor, int, double const xAxis[3], double const yAxis[3], double slant,
             bool bold, bool italic, bool underline, int, double)
    : m_xAxis(xAxis),
      m_yAxis(yAxis),
      m_height(height),
      m_widthFactor(widthFactor),
      m_slant(slant),
      m_isBold(bold),
      m_isItalic(italic),
      m_isUnderlined(underline) {}

GNodeType GText::getGNodeType() const { return GNT_TEXT; }

// Empties the outline first, so what it held before is lost. With a null outline the points are
// not read, which lets the callers leave them unset.
static void boxPoints(double const (*pnts)[3], Outline* out) {
  if (!out) return;
  out->makeEmpty();
  for (int i = 0; i < 4; ++i) out->addPoint(pnts[i]);
}

bool GText::getBoundingBoxDirectly(Outline* out) const {
  double corners[4][3];
  if (out) getTextBoundingPoints(corners);
  boxPoints(corners, out);
  return true;
}

void GText::getOrient(double xAxis[3], double yAxis[3]) const {
  std::copy_n(&m_xAxis.x, 3, xAxis);
  std::copy_n(&m_yAxis.x, 3, yAxis);
}

void GText::getTextBoundingPoints(double p[4][3]) const {
  double width = 0, height = 0;
  computeSizes(m_text, AString(), m_height, 0, 0, 0, &width, nullptr, nullptr, nullptr, nullptr, &height, nullptr,
               nullptr, false, m_isBold, m_isItalic, m_isUnderlined, 0, false);
  // The measurement above does not get the width factor, so it is applied here, and to the width
  // only.
  width *= m_widthFactor;
  // The masked value is compared as a whole because centre (6) contains the bit of right (2); a
  // test of that single bit would take centred text for right-aligned.
  int const horizontal = m_align & TA_HORIZONTAL_MASK;
  double const left = horizontal == TA_AT_CENTER ? -width / 2 : horizontal == TA_AT_RIGHT ? -width : 0;
  double const bottom = (m_align & TA_VERTICAL_MASK) == TA_AT_BOTTOM ? 0 : -height;
  for (int i = 0; i < 4; ++i) {
    // Corners 1 and 2 are at the right, 2 and 3 at the top. Centred on a bottom anchor, a text of
    // width 4 and height 2 gives (-2, 0), (2, 0), (2, 2), (-2, 2) along the axes.
    double const x = left + (i == 1 || i == 2 ? width : 0), y = bottom + (i >= 2 ? height : 0);
    XYZ const corner = m_coord + m_xAxis * x + m_yAxis * y;
    std::copy_n(&corner.x, 3, p[i]);
  }
}

void GText::getCenterPoint(double p[3]) const {
  double corners[4][3];
  getTextBoundingPoints(corners);
  // Corners 0 and 2 are opposite, so their midpoint is the centre however the axes are turned.
  vecLinCom(0.5, corners[0], 0.5, corners[2], p);
}

GRichText::GRichText() = default;
GNodeType GRichText::getGNodeType() const { return GNT_RICHTEXT; }
// Takes ownership. The order counts: the first run sets the axes and origin of the common box.
void GRichText::addRun(Owner<GText> run) { m_runs.append(std::move(run)); }

// Without runs the result is false and the outline stays untouched.
bool GRichText::getBoundingBoxDirectly(Outline* out) const {
  if (m_runs.empty()) return false;
  double corners[4][3];
  if (out) getBBoxVertices(corners);
  boxPoints(corners, out);
  return true;
}

void GRichText::getCenter(double p[3]) const {
  double corners[4][3];
  getBBoxVertices(corners);
  vecLinCom(0.5, corners[0], 0.5, corners[2], p);
}

void GRichText::getBBoxVertices(double p[4][3]) const {
  // With no runs the corners are all zero, so getCenter then gives the zero point.
  std::fill_n(&p[0][0], 12, 0.0);
  if (m_runs.empty()) return;
  XYZ xAxis, yAxis, origin;
  m_runs[0]->getOrient(xAxis, yAxis);
  m_runs[0]->getCoord(origin);
  Outline2d box;
  for (int i = 0; i < m_runs.size(); ++i) {
    double corners[4][3];
    m_runs[i]->getTextBoundingPoints(corners);
    for (double const* corner : corners) {
      XYZ const fromOrigin = XYZ(corner) - origin;
      // Dot products are coordinates along the axes only if these are unit vectors at right
      // angles. Runs turned differently from the first are still enclosed, but less tightly.
      double const xy[2] = {vecDot(fromOrigin, xAxis), vecDot(fromOrigin, yAxis)};
      box.addPoint(xy);
    }
  }
  for (int i = 0; i < 4; ++i) {
    double const x = i == 1 || i == 2 ? box.m_max[0] : box.m_min[0], y = i >= 2 ? box.m_max[1] : box.m_min[1];
    XYZ const corner = origin + xAxis * x + yAxis * y;
    std::copy_n(&corner.x, 3, p[i]);
  }
}
