// Whether two curves have one carrier, and how their parameters correspond.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Decides whether two curves lie on one carrier and finds the linear map from the second's
// parameter to the first's. The entry point resets the outputs, brings a mixed Hermite and NURBS
// pair to one kind, moves a copy of the first curve if asked, and hands both to the comparison for
// their kind. An Agreement travels through these comparisons: it holds the tolerance, gathers the
// map and remembers whether the deviations stayed within DOUBLE_EPS. The map may then be shifted
// by whole periods, and only a successful comparison reaches the caller's outputs.
static char const A_SOURCE[] = "CurveUtil";

namespace {

// How far two curves agree, and the map from the second one's parameter to the first.
struct Agreement {
  double const tol;
  TrfParam t2ToT1 = {};
  bool isTight = true;

  // Tightness can only be lost: one deviation above DOUBLE_EPS clears it for good, even if tol
  // admits that deviation. With tol 0.01, a gap of 0.001 is accepted but not tight.
  bool accepts(double deviation) {
    isTight = isTight && deviation <= DOUBLE_EPS;
    return deviation <= tol;
  }
  bool accepts(double const* pnt1, double const* pnt2) { return accepts(vecDist(pnt1, pnt2)); }
};

// Just below a full turn it is a small negative angle.
double getSmallestTurn(double angle) {
  // Rounding can put an angle that should be 0 just under a full turn. TWO_PI - DOUBLE_EPS / 2
  // becomes -DOUBLE_EPS / 2, so two curves with the same start get a shift near 0 and not near a
  // full turn.
  double const inTurn = intoTurn(angle);
  return inTurn > TWO_PI - DOUBLE_EPS ? inTurn - TWO_PI : inTurn;
}

bool compare(GLine const& line1, GLine const& line2, Agreement* found) {
  int const sense = vecsAreParallelExact(line1.getVec(), line2.getVec());
  if (!sense) return false;
  double t, dist;
  if (line1.projectPoint(line2.getOrigin(), nullptr, &t, /*normalized=*/false, &dist, nullptr, /*extended=*/true))
    return A_FAIL(false, 5, "Line::projectPoint failed in curvesAreCoincident.");
  found->t2ToT1 = TrfParam(sense, t);
  return found->accepts(dist);
}

bool compare(GArc const& arc1, GArc const& arc2, Agreement* found) {
  double normal1[3], normal2[3];
  arc1.getVecs(nullptr, nullptr, normal1, nullptr);
  arc2.getVecs(nullptr, nullptr, normal2, nullptr);
  int const sense = vecsAreParallelExact(normal1, normal2);
  // Radius and centre may each be off by up to tol, and the two can add up; the distance of arc
  // 2's zero point is tested on top of them below.
  if (!sense || !found->accepts(std::abs(arc2.getRadius() - arc1.getRadius())) ||
      !found->accepts(arc1.getCenter(), arc2.getCenter()))
    return false;
  double start[3], t, dist;
  arc2.evaluate(false, 0, start);
  if (arc1.projectPoint(start, nullptr, &t, /*normalized=*/false, &dist, nullptr, /*extended=*/true))
    return A_FAIL(false, 5, "GArc::projectPoint failed in curvesAreCoincident.");
  found->t2ToT1 = TrfParam(sense, getSmallestTurn(t));
  return found->accepts(dist);
}

bool isCircle(Conic const& ellipse) { return almostEqual(ellipse.getXRadius(), ellipse.getYRadius()); }

// The same axes, or those of the second ellipse exchanged.
bool haveSameAxes(Conic const& a, Conic const& b, bool* isExact) {
  if (almostEqual(a.getXRadius(), b.getXRadius()) && almostEqual(a.getYRadius(), b.getYRadius()) &&
      vecsAreParallel(a.getXDir(), b.getXDir(), isExact))
    return true;
  return almostEqual(a.getXRadius(), b.getYRadius()) && almostEqual(a.getYRadius(), b.getXRadius()) &&
         vecsAreParallel(a.getXDir(), b.getYDir(), isExact);
}

bool compare(GEllipse const& ellipse1, GEllipse const& ellipse2, Agreement* found) {
  Conic const a(ellipse1), b(ellipse2);
  int const sense = vecsAreParallelExact(a.getNormal(), b.getNormal());
  if (!sense || isCircle(a) != isCircle(b) || !found->accepts(a.getCentre(), b.getCentre())) return false;
  bool isExact = true;
  // A circle has no axes of its own, so the X directions may differ and only the radius counts.
  // Radii are held to almostEqual whatever tol is; only the centres use tol.
  if (isCircle(a) ? !almostEqual(a.getXRadius(), b.getXRadius()) : !haveSameAxes(a, b, &isExact)) return false;
  found->isTight = found->isTight && isExact;
  // The angle of b's X direction in a's frame is where b's parameter 0 falls on a. If it runs
  // along a's Y axis, atan2 gives a quarter turn as the shift.
  XYZ const start = a.getCoords(b.getXDir());
  found->t2ToT1 = TrfParam(sense, getSmallestTurn(std::atan2(start.y, start.x)));
  return true;
}

// Splines agree from start to start or from start to end, in their nodes and in the rows of numbers that belong to them.
template <class CompareRow>
bool compareSplines(Arr<double> const& nodes1, Arr<double> const& nodes2, int numRows, char const* invertedMessage,
                    Agreement* found, CompareRow compareRow) {
  if (nodes1.empty()) return false;
  // The callers have found equal node counts, so nodes2 isn't empty here. Falling nodes are
  // reported as an error, while a range of almost nothing is merely no match and must not reach
  // the division below.
  double const range1 = nodes1.back() - nodes1.front(), range2 = nodes2.back() - nodes2.front();
  if (std::min(range1, range2) < -DOUBLE_EPS) return A_FAIL(false, 5, "%s", invertedMessage);
  if (!(range1 > DOUBLE_EPS && range2 > DOUBLE_EPS)) return false;

  for (bool const reversed : {false, true}) {
    auto const agree = [reversed](int count, auto const& comparePair) {
      for (int i = 0; i < count; ++i)
        if (!comparePair(i, reversed ? count - 1 - i : i)) return false;
      return true;
    };
    double const scale = (reversed ? -range1 : range1) / range2;
    // Takes the second node range onto the first, end for end when reversed. With nodes from 0 to
    // 2 on spline 1 and 0 to 4 on spline 2 the two maps are 0.5 t and 2 - 0.5 t.
    TrfParam const map(scale, (reversed ? nodes1.back() : nodes1.front()) - scale * nodes2.front());
    // A fresh record for each direction: a forward attempt that fails midway can't spoil the
    // tightness of the reversed one.
    Agreement pass{found->tol, map};
    if (!agree(nodes1.size(), [&](int i, int j) { return almostEqual(nodes1[i], map.transformPoint(nodes2[j])); }))
      continue;
    if (!agree(numRows, [&](int i, int j) { return compareRow(i, j, &pass); })) continue;
    found->t2ToT1 = map;
    found->isTight = pass.isTight;
    return true;
  }
  return false;
}

bool compare(GHermiteSpline const& spline1, GHermiteSpline const& spline2, Agreement* found) {
  Arr<double> const &nodes1 = spline1.getParams(), &nodes2 = spline2.getParams();
  Arr<double[3]> const &pnts1 = spline1.getPnts(), &pnts2 = spline2.getPnts();
  Arr<double[3]> const &tangents1 = spline1.getTangents(), &tangents2 = spline2.getTangents();
  if (nodes1.size() != nodes2.size() || pnts1.size() != pnts2.size() || tangents1.size() != tangents2.size())
    return false;
  // One row count serves both arrays in the comparison below, so they must be equally long.
  if (pnts1.size() != tangents1.size()) return A_FAIL(false, 5, "Expected numPoints=numTangents for HermiteSpline");
  return compareSplines(nodes1, nodes2, pnts1.size(), "Unexpected: inverted Hermite spline parameter sequence.", found,
                        [&](int i, int j, Agreement* pass) {
                          // Derivatives grow with the range that the same points have.
                          double tangent[3];
                          // The scale is dt1/dt2: at 0.5 a tangent (4, 0, 0) has to match (2, 0,
                          // 0) on spline 2, and a reversed map also turns its sign.
                          vecScale(tangents1[i], pass->t2ToT1.m_scale, tangent);
                          return pass->accepts(pnts1[i], pnts2[j]) && pass->accepts(tangent, tangents2[j]);
                        });
}

bool compare(GNurbSpline const& spline1, GNurbSpline const& spline2, Agreement* found) {
  Arr<WPoint> const &pnts1 = spline1.getCtrlPnts(), &pnts2 = spline2.getCtrlPnts();
  Arr<double> const &knots1 = spline1.getKnots(), &knots2 = spline2.getKnots();
  if (spline1.getDegree() != spline2.getDegree() || spline1.isRational() != spline2.isRational() ||
      spline1.isPeriodic() != spline2.isPeriodic() || pnts1.size() != pnts2.size())
    return false;
  if (knots1.size() != knots2.size()) return A_FAIL(false, 5, "Inconsistent degree/control point/knot count.");
  return compareSplines(knots1, knots2, pnts1.size(), "Unexpected: inverted knot sequence.", found,
                        [&](int i, int j, Agreement* pass) {
                          // The address of x stands for three coordinates, so x, y and z must be
                          // neighbouring doubles in WPoint. Weights have to be almostEqual however
                          // large tol is.
                          return pass->accepts(&pnts1[i].x, &pnts2[j].x) && almostEqual(pnts1[i].w, pnts2[j].w);
                        });
}

template <class Kind>
bool compareAs(GCurve const& curve1, GCurve const& curve2, Agreement* found) {
  auto const *kind1 = dynamic_cast<Kind const*>(&curve1), *kind2 = dynamic_cast<Kind const*>(&curve2);
  return kind1 && kind2 ? compare(*kind1, *kind2, found)
                        : A_FAIL(false, 5, "Inconsistency between curveType() and downcast.");
}

bool compareHelices(GCurve const& curve1, GCurve const& curve2, TessEpsCntrl const* tols, Agreement* found) {
  auto const *helix1 = dynamic_cast<GCylindricalHelix const*>(&curve1),
             *helix2 = dynamic_cast<GCylindricalHelix const*>(&curve2);
  if (!helix1 || !helix2) return A_FAIL(false, 8, "curveType and downcast are inconsistent in curvesAreCoincident().");
  return cylindricalHelixesAreCoincident(helix1, helix2, nullptr, nullptr, &found->t2ToT1, tols, &found->isTight);
}

// Looks at the kind of the first curve only; the caller has made sure that both have the same
// type.
bool compareByKind(GCurve const& curve1, GCurve const& curve2, TessEpsCntrl const* tols, Agreement* found) {
  switch (curve1.curveType()) {
    case GCT_LINE:
      return compareAs<GLine>(curve1, curve2, found);
    case GCT_ARC:
      return compareAs<GArc>(curve1, curve2, found);
    case GCT_ELLIPSE:
      return compareAs<GEllipse>(curve1, curve2, found);
    case GCT_HERMITE:
      return compareAs<GHermiteSpline>(curve1, curve2, found);
    case GCT_NURBS:
      return compareAs<GNurbSpline>(curve1, curve2, found);
    case GCT_HELIX:
      return compareHelices(curve1, curve2, tols, found);
    default:
      A_WARN(8, "Unimplemented curve type for curvesAreCoincident.");
      return false;
  }
}

// Moves the map by whole periods, so that the second curve's stretch falls onto the first one's.
void bringStretchesTogether(GCurve const& curve1, GCurve const& curve2, TrfParam* t2ToT1) {
  double period;
  if (!curve1.isBound() || !curve2.isBound() || !curve1.isParamCyclic(&period)) return;
  // The middles of the two bounded curves decide how many periods to add. A whole number of them
  // leaves the map true, because curve 1 has the same point a period later.
  double const middle2 = t2ToT1->transformPoint(curve2.rawParam(0.5));
  int numPeriods = 0;
  putInRange(middle2, curve1.rawParam(0.5), period, &numPeriods);
  t2ToT1->m_shift += numPeriods * period;
}

Owner<GHermiteSpline> convertToHermite(GCurve const& curve) {
  auto const* nurbs = dynamic_cast<GNurbSpline const*>(&curve);
  if (!nurbs) A_WARN(5, "Inconsistency between curveType() and downcast.");
  return nurbs ? convertGNurbSplineToHermiteSpline(nurbs) : nullptr;
}

}

bool curvesAreCoincident(GCurve const* curve1, GCurve const* curve2, Trf const* transform, bool* mapValid,
                         TrfParam* paramMap, TessEpsCntrl const* tolerances, bool* tight) {
  if (mapValid) *mapValid = false;
  if (tight) *tight = false;
  if (paramMap) *paramMap = TrfParam();
  if (!curve1 || !curve2) return A_FAIL(false, 5, "Null input curve(s) for curvesAreCoincident");

  int const type1 = curve1->curveType(), type2 = curve2->curveType();
  // Only the NURBS is converted, and the second call sees two Hermite splines, so it goes no
  // deeper. The transform is passed on and applied there.
  if ((type1 == 4 && type2 == 5) || (type1 == 5 && type2 == 4)) {
    Owner<GHermiteSpline> const converted = convertToHermite(type1 == 5 ? *curve1 : *curve2);
    return converted &&
           curvesAreCoincident(type1 == 5 ? converted.get() : curve1, type2 == 5 ? converted.get() : curve2, transform,
                               mapValid, paramMap, tolerances, tight);
  }
  if (type1 != type2) return false;

  Owner<GCurve> moved;
  if (transform) {
    // The caller's curve stays as it is. The owner is declared outside this block because curve1
    // points to its object until the end.
    moved = curve1->copy();
    if (!moved || moved->transform(*transform)) return false;
    curve1 = moved.get();
  }
  Agreement found{tolerances ? tolerances->getVertexEps() : DOUBLE_EPS};
  if (!compareByKind(*curve1, *curve2, tolerances, &found)) return false;
  bringStretchesTogether(*curve1, *curve2, &found.t2ToT1);
  if (mapValid) *mapValid = true;
  if (paramMap) *paramMap = found.t2ToT1;
  if (tight) *tight = found.isTight;
  return true;
}
