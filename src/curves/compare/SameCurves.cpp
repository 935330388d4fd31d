// Quick comparisons of lines and arcs with their ends, and of all that a curve stores.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/objects/Archive.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

bool linesAreTheSame(GCurve const* curve1, GCurve const* curve2, bool checkEnds, double tolerance) {
  auto const *line1 = dynamic_cast<GLine const*>(curve1), *line2 = dynamic_cast<GLine const*>(curve2);
  if (!line1 || !line2 || !vecsAreParallel(line1->getVec(), line2->getVec())) return false;
  if (checkEnds) return curveEndsCoincide(line1, line2, tolerance);
  double ends[2][3];
  line2->getEnds(ends[0], ends[1]);
  return line1->pntLineDist(ends[0]) <= tolerance && line1->pntLineDist(ends[1]) <= tolerance;
}

// The planes aren't compared: arcs that meet in both ends may lie in different ones.
bool arcsAreTheSame(GCurve const* curve1, GCurve const* curve2, bool checkEnds, double tolerance) {
  auto const *arc1 = dynamic_cast<GArc const*>(curve1), *arc2 = dynamic_cast<GArc const*>(curve2);
  if (!arc1 || !arc2 || !(std::abs(arc1->getRadius() - arc2->getRadius()) < tolerance) ||
      !(vecDist(arc1->getCenter(), arc2->getCenter()) < tolerance))
    return false;
  return !checkEnds || curveEndsCoincide(arc1, arc2, tolerance);
}

bool arcsOrLinesAreTheSame(GCurve const* curve1, GCurve const* curve2, double tolerance) {
  return linesAreTheSame(curve1, curve2, true, tolerance) ||
         (arcsAreTheSame(curve1, curve2, true, tolerance) && curveMiddlesCoincide(curve1, curve2, tolerance));
}

bool curveEndsCoincide(GCurve const* curve1, GCurve const* curve2, double tolerance) {
  if (!curve1 || !curve2) return false;
  for (int end = 0; end < 2; ++end) {
    double pnt1[3], pnt2[3];
    curve1->getEnd(end, pnt1);
    curve2->getEnd(end, pnt2);
    if (vecDist(pnt1, pnt2) > tolerance) return false;
  }
  return true;
}

bool curveMiddlesCoincide(GCurve const* curve1, GCurve const* curve2, double tolerance, Trf const* transform) {
  if (!curve1 || !curve2) return false;
  XYZ pnt1, pnt2;
  curve1->evaluate(/*normalized=*/true, 0.5, pnt1);
  curve2->evaluate(/*normalized=*/true, 0.5, pnt2);
  if (transform) transform->transformPoint(pnt1, pnt1);
  // The centre, the radius and the ends of an arc may all be off.
  return vecDist(pnt1, pnt2) <= 3 * tolerance;
}

bool curvesAreEqual(GCurve const* curve1, GCurve const* curve2) {
  return curve1 && curve2 && areObjectsSame(*curve1, *curve2, GCurve::s_GetARunTimeClass(), DOUBLE_EPS);
}
