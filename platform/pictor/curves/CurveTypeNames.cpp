#include "pictor/curves/CurveFunctions.h"

char const* getCurveTypeStr(int curveType) {
  static constexpr char const* names[] = {"Line", "Arc", "Ellipse", "HermiteSpline", "NurbSpline", "Helix"};
  return curveType >= 1 && curveType <= 6 ? names[curveType - 1] : "Unknown";
}
