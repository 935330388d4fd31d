// Whether curves of one kind overlap, by what defines them.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/CurveKind.h"
#include "curves/compare/CurveOverlaps.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"

// Decides from directions, radii, centres and axes whether two curves of one kind overlap, without
// searching along them. curvesOverlap picks the test by kind; the tests compare the unbounded
// shapes first and then, if both curves are bound, the parameter ranges on the first curve. A
// viewing direction can remove the offset in depth, though lines and axes still have to be
// parallel in space. Splines are answered with false.
static char const A_SOURCE[] = "CurveUtil";

namespace {

// Curves that merely touch end to end don't overlap.
bool boundsMeet(GCurve const& curve, double start, double end) {
  // A curve from 0 to 2 and a stretch from 2 to 3 don't meet, as 2 <= 2 - DOUBLE_EPS is false.
  return curve.getEndParam(0) + DOUBLE_EPS <= end && start <= curve.getEndParam(1) - DOUBLE_EPS;
}

void removePartAlong(double const* dir, XYZ* vec) { vecDecompose(*vec, dir, nullptr, *vec); }

// Where the other curve, which runs in the sense given, starts and ends on this one.
bool findStretch(GCurve const& curve, GCurve const& other, int sense, double* start, double* end) {
  double pnt[3];
  // If the senses differ, the other curve's end comes first along this one. Adding its parameter
  // length then gives a rising range, which presumes that both parameters run at the same rate.
  other.getEnd(sense > 0 ? 0 : 1, pnt);
  if (curve.projectPoint(pnt, nullptr, start)) return A_FAIL(false, 5, "projectPoint failed.");
  *end = *start + other.getEndParam(1) - other.getEndParam(0);
  return true;
}

bool linesOverlap(GLine const& a, GLine const& b, double const* viewDir, bool* reversed, double tol) {
  int const sense = vecsAreParallel(a.getVec(), b.getVec());
  XYZ between = XYZ(b.getOrigin()) - XYZ(a.getOrigin());
  removePartAlong(a.getVec(), &between);
  if (viewDir) removePartAlong(viewDir, &between);
  if (!sense || between.length() > tol + DOUBLE_EPS) return false;
  if (a.isBound() && b.isBound()) {
    double ends[2][3], params[2];
    b.getEnds(ends[0], ends[1]);
    for (int i = 0; i < 2; ++i) (void)a.projectPoint(ends[i], nullptr, &params[i]);
    // If b runs against a, its ends project in falling order, hence the minimum and maximum.
    if (!boundsMeet(a, std::min(params[0], params[1]), std::max(params[0], params[1]))) return false;
  }
  *reversed = sense < 0;
  return true;
}

bool radiiAgree(Conic const& a, Conic const& b, double tol) {
  return std::abs(a.getSmallerRadius() - b.getSmallerRadius()) <= tol &&
         std::abs(a.getLargerRadius() - b.getLargerRadius()) <= tol;
}

bool conicsOverlap(GCurve const& a, GCurve const& b, double const* viewDir, bool* reversed, double tol,
                   double centreTol) {
  Conic const conicA(a), conicB(b);
  int const sense = vecsAreParallel(conicA.getNormal(), conicB.getNormal());
  if (!sense || !radiiAgree(conicA, conicB, tol)) return false;
  // With radii that differ by no more than tol the major axis may point anywhere, so it isn't
  // compared.
  bool const isRound = conicA.getLargerRadius() - conicA.getSmallerRadius() <= tol;
  if (!isRound && !vecsAreParallel(conicA.getMajorDir(), conicB.getMajorDir())) return false;
  XYZ between = conicB.getCentre() - conicA.getCentre();
  if (viewDir) {
    if (!vecsAreParallel(conicA.getNormal(), viewDir)) return false;
    removePartAlong(viewDir, &between);
  }
  if (between.length() > centreTol) return false;
  if (a.isBound() && b.isBound()) {
    double start, end;
    if (!findStretch(a, b, sense, &start, &end)) return false;
    // A start at 350 degrees and a length of 30 give 350 to 380, which misses an arc from 0 to 90;
    // a turn earlier it is -10 to 20 and meets it.
    if (!boundsMeet(a, start, end) && !boundsMeet(a, start - TWO_PI, end - TWO_PI)) return false;
  }
  *reversed = sense < 0;
  return true;
}

bool helixesOverlap(GCylindricalHelix const& a, GCylindricalHelix const& b, double const* viewDir, bool* reversed,
                    double tol) {
  XYZ axisA, axisB, baseA, baseB;
  a.getVecs(nullptr, nullptr, axisA, baseA);
  b.getVecs(nullptr, nullptr, axisB, baseB);
  int const sense = vecsAreParallel(axisA, axisB);
  if (std::abs(a.getRadius() - b.getRadius()) > tol || !almostEqual(a.getRise(), b.getRise()) || !sense ||
      linePntDist(baseB, baseA, axisA) > tol)
    return false;
  // Along the axis a shift in height can't be seen, so no point of b has to lie on a; for bound
  // helices the arcs in the base plane decide.
  bool const seenAlongAxis = viewDir && vecsAreParallel(viewDir, axisA);
  if (!seenAlongAxis) {
    double pnt[3], dist;
    // Equal axes, radii and rise still allow one helix to be turned or shifted against the other;
    // a point of b that lies on a rules that out.
    b.evaluate(false, 0, pnt);
    if (a.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist) || dist > tol) return false;
  }
  if (a.isBound() && b.isBound()) {
    if (seenAlongAxis) {
      Owner<GArc> const arcA = projectCylindricalHelixOntoBasePlane(&a),
                        arcB = projectCylindricalHelixOntoBasePlane(&b);
      if (arcA && arcB) return conicsOverlap(*arcA, *arcB, viewDir, reversed, tol, tol);
      A_WARN(8, "Invalid projections in cylindricalHelixesOverlap");
      return false;
    }
    double start, end;
    if (!findStretch(a, b, sense, &start, &end) || !boundsMeet(a, start, end)) return false;
  }
  *reversed = sense < 0;
  return true;
}

}

bool curvesOverlap(GCurve const* c1, GCurve const* c2, double const* viewDir, bool* reversed, double tol) {
  bool ignored;
  if (!reversed) reversed = &ignored;
  *reversed = false;
  if (!c1 || !c2 || tol < DOUBLE_EPS) return A_FAIL(false, 5, "Invalid input for curvesOverlap.");
  CurveKind const kind = getCurveKind(*c1);
  if (getCurveKind(*c2) != kind) return false;
  switch (kind) {
    case CurveKind::line:
      return linesOverlap(static_cast<GLine const&>(*c1), static_cast<GLine const&>(*c2), viewDir, reversed, tol);
    case CurveKind::arc:
      // Arcs need centres that agree within DOUBLE_EPS, whatever tol allows for the radii;
      // ellipses get tol for both.
      return conicsOverlap(*c1, *c2, viewDir, reversed, tol, DOUBLE_EPS);
    case CurveKind::ellipse:
      return conicsOverlap(*c1, *c2, viewDir, reversed, tol, tol);
    case CurveKind::helix:
      return helixesOverlap(static_cast<GCylindricalHelix const&>(*c1), static_cast<GCylindricalHelix const&>(*c2),
                            viewDir, reversed, tol);
    default:
      if (c1->curveType() < 4 || c1->curveType() > 5) A_WARN(5, "curvesOverlap does not handle curve type.");
      return false;
  }
}
