/*
 * Builds arcs through points, in a corner between two lines, or on a cylinder. create3PntArc and
 * createArcTangent2Lines work out the centre, normal and zero direction, then leave the angles and
 * the sense of rotation to createArcBetweenPoints. lineXlineLoc finds the centre for the first of
 * them and reports trouble by a non-zero code, where the arc makers answer null.
 */
#include "curves/ArcConstruction.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"

static char const A_SOURCE[] = "CurveUtil";

GArc* create3PntArc(double const* start, double const* end, double const* onArc) {
  double toEnd[3], toStart[3], normal[3];
  vecSub(end, onArc, toEnd);
  vecSub(start, onArc, toStart);
  vecCross(toEnd, toStart, normal);
  // Three points on one line, or two that coincide, give a zero product and so no plane for the
  // arc.
  if (vecUnit(normal)) return nullptr;

  // The centre lies where the perpendicular bisectors of two chords meet.
  GLine bisectors[2];
  double const* const ends[2] = {start, end};
  for (int i = 0; i < 2; ++i) {
    double middle[3], chord[3], dir[3];
    vecLinCom(0.5, ends[i], 0.5, onArc, middle);
    vecSub(onArc, middle, chord);
    if (vecUnit(chord)) return nullptr;
    // Perpendicular to the chord and within the plane of the arc. For start (1, 0, 0), end (-1, 0,
    // 0) and (0, 1, 0) between them, the bisectors start at (0.5, 0.5, 0) and (-0.5, 0.5, 0) and
    // meet at the origin.
    vecCross(normal, chord, dir);
    bisectors[i].setOrigin(middle);
    (void)bisectors[i].changeVec(dir);
  }
  double centre[3], xVec[3];
  if (lineXlineLoc(&bisectors[0], &bisectors[1], nullptr, nullptr, nullptr, centre)) return nullptr;
  vecSub(start, centre, xVec);
  if (vecUnit(xVec)) return nullptr;
  return createArcBetweenPoints(centre, start, end, onArc, normal, xVec).release();
}

namespace {

bool findAngleOnArc(GArc const& arc, double const* pnt, double* angle) {
  // A missing point counts as found and leaves the angle untouched.
  return !pnt || !arc.projectPoint(pnt, nullptr, angle);
}

}

Owner<GArc> createArcBetweenPoints(double const* centre, double const* start, double const* end, double const* middle,
                                   double const* normal, double const* xVec) {
  double arcNormal[3], x[3];
  if (vecUnit(normal ? normal : vecGetBasis(2), arcNormal)) return A_FAIL(nullptr, 8, "Failed to normalize zVec");
  if (vecUnit(xVec ? xVec : vecGetBasis(0), x)) return A_FAIL(nullptr, 8, "Failed to normalize xVec");
  // Just the default x axis gives way to the normal; a direction passed in is used as it stands.
  if (!xVec && !vecsAreOrthogonal(x, arcNormal)) getOrientedOrthoVecFrom(arcNormal, x);
  vecScale(arcNormal, -1, arcNormal);

  for (double const* pnt : {start, end, middle}) {
    double fromCentre[3];
    if (!pnt) continue;
    vecSub(pnt, centre, fromCentre);
    if (!almostEqual(vecDot(fromCentre, arcNormal), 0)) return A_FAIL(nullptr, 8, "Trying to make arc on wrong plane.");
  }
  // The start alone sets the radius; end and middle count by their angles.
  double const radius = vecDist(start, centre);
  if (radius < DOUBLE_EPS) return nullptr;

  // Without a point between the ends the arc runs clockwise about the given normal; with one, through that point.
  for (int attempt = 0; attempt < 2; ++attempt) {
    Owner<GArc> arc(new GArc(centre, arcNormal, x, radius));
    double startAngle = 0, endAngle = 0, middleAngle = 0;
    if (!findAngleOnArc(*arc, start, &startAngle) || !findAngleOnArc(*arc, end, &endAngle) ||
        !findAngleOnArc(*arc, middle, &middleAngle))
      return A_FAIL(nullptr, 8, "is projectErr handled properly?");
    if (!middle || angleBetween(startAngle, endAngle, middleAngle, DOUBLE_EPS)) {
      // Shifts the end by whole turns so that it comes after the start: from 270 to 90 degrees,
      // the end becomes 450 and the arc spans 180.
      arc->boundCurve(startAngle, putInRange(endAngle, startAngle + PI, TWO_PI));
      return arc;
    }
    // The middle lies on the other part of the circle. With the normal reversed, the same two ends
    // bound that part.
    vecScale(arcNormal, -1, arcNormal);
  }
  return A_FAIL(nullptr, 8, "Arc flip failed!");
}

Owner<GArc> createArcTangent2Lines(XYZ const& a, XYZ const& b, XYZ const& c, double radius, XYZ* tangentAB,
                                   bool* insideAB, XYZ* tangentBC, bool* insideBC) {
  if (radius < DOUBLE_EPS) return nullptr;
  XYZ const along[2] = {b - a, c - b};
  XYZ normal, inward[2];
  vecCross(along[0], along[1], normal);
  if (normal.unit()) return nullptr;
  for (int i = 0; i < 2; ++i) {
    vecCross(normal, along[i], inward[i]);
    if (inward[i].unit()) return nullptr;
  }
  XYZ const bisector = (inward[0] + inward[1]) * 0.5;
  // Puts the centre at the distance radius from both lines. For a (1, 0, 0), b at the origin, c
  // (0, 1, 0) and radius 1, the bisector is (0.5, 0.5, 0), its square 0.5, and the centre (1, 1,
  // 0).
  XYZ const centre = b + bisector * (radius / vecDot(bisector, bisector));

  XYZ tangentPnts[2];
  bool inside[2] = {false, false};
  (void)GLine(a, b).projectPoint(centre, tangentPnts[0], nullptr, /*normalized=*/false, nullptr, &inside[0]);
  (void)GLine(b, c).projectPoint(centre, tangentPnts[1], nullptr, /*normalized=*/false, nullptr, &inside[1]);
  if (tangentAB) *tangentAB = tangentPnts[0];
  if (tangentBC) *tangentBC = tangentPnts[1];
  if (insideAB) *insideAB = inside[0];
  if (insideBC) *insideBC = inside[1];
  // Corner b is not on the circle, but seen from the centre its angle falls between the tangent
  // points, which picks the part facing the corner.
  return createArcBetweenPoints(centre, tangentPnts[0], tangentPnts[1], b, normal, along[0]);
}

void setCircleForCylSurf(GArc* arc, CylSurf const& surf, double angle1, double angle2, double height) {
  surf.getBaseCircle(arc, false);
  arc->setCenter(XYZ(arc->getCenter()) + surf.getAxis() * height);
  // Sorted, so the angles may come in either order.
  arc->boundCurve(std::min(angle1, angle2), std::max(angle1, angle2));
}

int lineXlineLoc(GLine const* a, GLine const* b, double* ta, double* tb, double* dist, double* midpoint) {
  double paramA, paramB, gap, middle[3];
  Err const err = lineXline(a, b, &paramA, &paramB, &gap, middle);
  if (err && err != ERR_PARALLEL) return A_FAIL(1, 5, "Something slipped through lineXlineLoc.");
  // Handed out for parallel lines too, unlike the parameters and the midpoint.
  if (dist) *dist = gap;
  if (err == ERR_PARALLEL) return 2;
  if (ta) *ta = paramA;
  if (tb) *tb = paramB;
  if (midpoint) std::copy(middle, middle + 3, midpoint);
  return 0;
}
