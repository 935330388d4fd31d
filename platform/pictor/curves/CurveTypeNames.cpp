/*
 * Maps a curve type to its fixed name; values outside the enum read as "Unknown".
 */
#include "pictor/curves/CurveFunctions.h"

char const* getCurveTypeStr(int curveType) {
  static constexpr char const* names[] = {"Unknown", "Line", "Arc", "Ellipse", "HermiteSpline", "NurbSpline", "Helix"};
  return names[curveType >= GCT_LINE && curveType <= GCT_HELIX ? curveType : GCT_OTHER];
}
