/*
 * Finds where loops, or intervals of them, meet each other or a given point. The search over whole
 * loops compares curves pair by pair, sorts the crossings along this loop and then drops those
 * that repeat a place. The interval searches check and tighten their intervals first, then cut
 * them into pieces with LoopIntervalWalk and stop at the first piece that gives a hit. An interval
 * that has shrunk to one place is treated as a point and answered with ERR_SINGULAR.
 */
#include <optional>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/loops/LoopIntervalWalk.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuilt";

using LoopCrossing = std::pair<PolycurveParam, PolycurveParam>;

// The end, 0 or 1, is itself the normalized parameter; a raw one has to come from the curve.
static double getBound(GCurve const& curve, bool normalized, int end) {
  return normalized ? end : curve.getEndParam(end);
}

static double clampToCurve(GCurve const& curve, bool normalized, double t) {
  return std::max(std::min(t, getBound(curve, normalized, 1)), getBound(curve, normalized, 0));
}

Err SurfaceQuiltLoop::findIntersectionsWith(bool normalized, SurfaceQuiltLoop const* other,
                                            Arr<LoopCrossing>& out) const {
  constexpr char const* MISSING_CURVE = "Curve is missing";
  if (!other) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  // Checked up front, since the loop below passes over curves on other patches and would not
  // notice that one of them is missing. A failure here leaves `out` untouched, while a later one
  // may leave it partly filled.
  for (int j = 0; j < other->m_curves.size(); ++j)
    if (!other->m_curves[j]) return A_FAIL(ERR_FAILURE, 8, "%s", MISSING_CURVE);
  out.clear();
  Arr<double> params, otherParams;
  for (int i = m_curves.size() - 1; i >= 0; --i) {
    if (!m_curves[i]) return A_FAIL(ERR_FAILURE, 8, "%s", MISSING_CURVE);
    for (int j = other->m_curves.size() - 1; j >= 0; --j) {
      // Curves without a known patch carry (-1, -1) and so are compared with each other.
      if (getPatchIdxs(i) != other->getPatchIdxs(j)) continue;
      GCurve const &curve = *m_curves[i], &otherCurve = *other->m_curves[j];
      params.clear();
      otherParams.clear();
      if (intersectCurves(&curve, &otherCurve, /*withinBounds1=*/true, /*withinBounds2=*/true, normalized, normalized,
                          &params, &otherParams, /*points=*/nullptr) == CSR_FAILURE)
        return A_FAIL(ERR_FAILURE, 8, "Geom utility failed");
      for (int k = 0; k < params.size(); ++k)
        out.append(LoopCrossing({i, clampToCurve(curve, normalized, params[k])},
                                {j, clampToCurve(otherCurve, normalized, otherParams[k])}));
    }
  }
  // removeRepeats looks only at the crossing kept last and at the very first one, so repeats must
  // be neighbours by now. This also makes the backward order of the loops above irrelevant.
  std::sort(out.begin(), out.end());
  removeRepeats(normalized, out);
  return ERR_SUCCESS;
}

// Where two curves of this loop meet, both of them find the crossing.
void SurfaceQuiltLoop::removeRepeats(bool normalized, Arr<LoopCrossing>& crossings) const {
  auto const isAtEnd = [&](PolycurveParam const& p, int end) {
    return std::abs(p.param - getBound(*m_curves[p.curve], normalized, end)) <= DOUBLE_EPS;
  };
  // Only the place on this loop counts: two crossings at one place here become one even if they
  // lie apart on the other loop. The end of curve 2 and the start of curve 3 are one place as
  // well.
  auto const isRepeat = [&](PolycurveParam const& p, PolycurveParam const& last) {
    if (p.curve == last.curve && std::abs(p.param - last.param) <= DOUBLE_EPS) return true;
    if (p.curve == last.curve + 1 && isAtEnd(p, 0) && isAtEnd(last, 1)) return true;
    // On a closed loop the end of the last curve is also the start of curve 0. A crossing there
    // was sorted to the very front, so comparing with the one kept last would miss it.
    PolycurveParam const& first = crossings.front().first;
    return !m_open && p.curve == m_curves.size() - 1 && isAtEnd(p, 1) && first.curve == 0 && isAtEnd(first, 0);
  };
  // An empty list keeps 0 and skips the loop. Otherwise the first crossing stays and the kept ones
  // are packed to the front: with A, A, B the count goes 1, 1, 2 and B moves to index 1.
  int numKept = std::min(crossings.size(), 1);
  for (int i = 1; i < crossings.size(); ++i)
    if (!isRepeat(crossings[i].first, crossings[numKept - 1].first)) crossings[numKept++] = crossings[i];
  crossings.resize(numKept);
}

// Whether a parameter lies in the piece, or beyond it by no more than the vertex tolerance in space.
static bool isOnPiece(LoopIntervalWalk::Piece const& piece, bool normalized, double t) {
  if (piece.low - DOUBLE_EPS < t && t < piece.high + DOUBLE_EPS) return true;
  XYZ pnt, atLow, atHigh;
  piece.curve->evaluate(normalized, piece.low, pnt, atLow);
  piece.curve->evaluate(normalized, piece.high, pnt, atHigh);
  // Dividing a distance in space by the speed gives a distance in the parameter: at speed 5 a
  // tolerance of 0.01 allows 0.002 beyond the end. Each end uses its own speed. A speed near zero
  // at either end rules this wider test out, since the quotient would be huge.
  double const tol = TessEpsCntrl().getVertexEps(), lowSpeed = atLow.length(), highSpeed = atHigh.length();
  return lowSpeed > DOUBLE_EPS && highSpeed > DOUBLE_EPS && piece.low - tol / lowSpeed < t &&
         t < piece.high + tol / highSpeed;
}

Err SurfaceQuiltLoop::findFirstPntOn(bool normalized, PolycurveParam start, PolycurveParam end, bool forward,
                                     double const* pnt, PolycurveParam& found, int, int, bool mode, double tol) const {
  // Set before the checks, so that the index is -1 after a refused call too.
  found = {-1, 0};
  if (!mode) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "This mode has not been implemented yet - failing. Sorry");
  bool isCollapsed = false;
  if (!pnt || !validateAndTightenInterval(normalized, start, end, &isCollapsed, nullptr))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  constexpr char const* MISSING_CURVE = "Missing curve - failing";
  if (isCollapsed) {
    GCurve const* const curve = getCurve(start.curve);
    if (!curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "%s", MISSING_CURVE);
    XYZ place;
    curve->evaluate(normalized, start.param, place);
    // A single place is compared to within DOUBLE_EPS; tol applies only to the walk below.
    if (vecDist(place, pnt) <= DOUBLE_EPS) found = start;
    return ERR_SINGULAR;
  }

  LoopIntervalWalk const walk(m_curves, normalized, start, end, forward);
  std::optional<double> fromFirstVisit;  // of a curve that the walk comes back to
  for (int k = 0; k < walk.getNumPieces(); ++k) {
    LoopIntervalWalk::Piece const piece = walk[k];
    if (!piece.curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "%s", MISSING_CURVE);
    double t;
    // The first and the last piece then lie on one curve, so projecting again would give the same
    // parameter. Take a walk from 0.6 on curve 0 all around to 0.3 on it, and a point at 0.2: the
    // first piece refuses 0.2 and remembers it, the last one accepts it. If nothing was
    // remembered, the point was too far from the curve and the walk is over.
    if (walk.comesBackToFirstCurve() && k == walk.getNumPieces() - 1) {
      if (!fromFirstVisit) break;
      t = *fromFirstVisit;
    } else {
      XYZ foot;
      double dist;
      // The projection may run past the ends of the curve and knows nothing of the piece, so a
      // foot near enough still has to pass isOnPiece.
      if (piece.curve->projectPoint(pnt, foot, &t, normalized, &dist, /*inside=*/nullptr, /*extended=*/true))
        return A_FAIL(ERR_FAILURE, 8, "Utility failed");
      if (dist > tol) continue;
    }
    if (isOnPiece(piece, normalized, t)) {
      // isOnPiece lets a parameter lie slightly beyond the piece; clamping keeps the answer within
      // the interval.
      found = {piece.curveIdx, std::max(std::min(t, piece.high), piece.low)};
      break;
    }
    if (walk.comesBackToFirstCurve() && k == 0) fromFirstVisit = t;
  }
  // A point that lies nowhere on the interval is no error: the caller must look at the index,
  // which is still -1.
  return ERR_SUCCESS;
}

namespace {

// Outer and inner are roles, not fixed loops: in a search along B, onOuter is the place on B.
struct FirstCrossing {
  bool isFound = false;
  XYZ pnt;
  PolycurveParam onOuter, onInner;
};

// A value within the range or next to it is moved into it.
bool fitsInto(LoopIntervalWalk::Piece const& piece, double& t) {
  // Written as a negation so that a NaN is refused as well.
  if (!(t >= piece.low - DOUBLE_EPS && t <= piece.high + DOUBLE_EPS)) return false;
  t = std::max(std::min(t, piece.high), piece.low);
  return true;
}

// The first place along the outer interval where it meets the inner one.
Err findFirstCrossing(LoopIntervalWalk const& outer, LoopIntervalWalk const& inner, bool normalized,
                      FirstCrossing& first) {
  Arr<double> outerParams, innerParams;
  Arr<double[3]> pnts;
  // Pieces come in walking order, so later outer pieces can't hold an earlier crossing and the
  // search ends with the first one that has any.
  for (int i = 0; i < outer.getNumPieces() && !first.isFound; ++i) {
    LoopIntervalWalk::Piece const piece = outer[i];
    // Runs through the inner pieces even after a hit, because a later one may cross the same outer
    // piece earlier.
    for (int j = 0; j < inner.getNumPieces(); ++j) {
      LoopIntervalWalk::Piece const other = inner[j];
      if (!piece.curve || !other.curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Missing curve - failing");
      outerParams.clear();
      innerParams.clear();
      pnts.clear();
      if (intersectCurves(piece.curve, other.curve, /*withinBounds1=*/true, /*withinBounds2=*/true, normalized,
                          normalized, &outerParams, &innerParams, &pnts) == CSR_FAILURE)
        return A_FAIL(ERR_FAILURE, 8, "Utility failure - failing");
      for (int k = 0; k < outerParams.size(); ++k) {
        double t = outerParams[k], otherT = innerParams[k];
        // The curves were intersected over their full length, so crossings outside either piece
        // must be sorted out here.
        if (!fitsInto(piece, t) || !fitsInto(other, otherT)) continue;
        // With crossings at 0.7 and 0.4 on one outer piece, 0.4 wins going forward and 0.7 going
        // backward. Of equal ones the first found stays.
        if (first.isFound && !(outer.isForward() ? t < first.onOuter.param : t > first.onOuter.param)) continue;
        first = {true, pnts[k], {piece.curveIdx, t}, {other.curveIdx, otherT}};
      }
    }
  }
  return ERR_SUCCESS;
}

}

// A place where two curves meet is reported on the one that the walk leaves there.
PolycurveParam SurfaceQuiltLoop::moveOffJunction(bool normalized, bool forward, PolycurveParam p) const {
  // `reached` is the end at which the walk enters a curve: the start when going forward, the end
  // when going backward.
  int const last = m_curves.size() - 1, reached = forward ? 0 : 1;
  if (std::abs(p.param - getBound(*m_curves[p.curve], normalized, reached)) > DOUBLE_EPS) return p;
  if (m_open && p.curve == (forward ? 0 : last)) return p;  // nothing lies before it
  // The neighbour wraps around. Going forward on a closed loop of four curves, the normalized
  // place 0 on curve 0 becomes 1 on curve 3.
  int const before = forward ? (p.curve == 0 ? last : p.curve - 1) : (p.curve == last ? 0 : p.curve + 1);
  return m_curves[before] ? PolycurveParam(before, getBound(*m_curves[before], normalized, 1 - reached)) : p;
}

Err SurfaceQuiltLoop::findFirstIntersections(bool normalized, SurfaceQuiltLoop const* loopA, PolycurveParam startA,
                                             PolycurveParam endA, bool forwardA, SurfaceQuiltLoop const* loopB,
                                             PolycurveParam startB, PolycurveParam endB, bool forwardB, int& status,
                                             double* pntA, PolycurveParam& foundA, double* pntB, PolycurveParam& foundB,
                                             bool mode, bool pairedResult, double tol) {
  enum { NOWHERE = 0, IN_ONE_POINT = 1, IN_TWO_POINTS = 2 };
  if (!mode) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "This mode has not been implemented yet - failing. Sorry");
  bool isCollapsedA = false, isCollapsedB = false;
  if (!loopA || !loopB || !pntA || !pntB ||
      !loopA->validateAndTightenInterval(normalized, startA, endA, &isCollapsedA, nullptr) ||
      !loopB->validateAndTightenInterval(normalized, startB, endB, &isCollapsedB, nullptr))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  // From here on the outputs are written; a call refused above leaves them as they were.
  status = NOWHERE;
  // For an interval that is a single place, its start is already the answer.
  foundA = startA;
  foundB = startB;

  if (isCollapsedA || isCollapsedB) {
    GCurve const *const curveA = loopA->getCurve(startA.curve), *const curveB = loopB->getCurve(startB.curve);
    if ((isCollapsedA && !curveA) || (isCollapsedB && !curveB))
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Missing curve - failing");
    if (isCollapsedA) curveA->evaluate(normalized, startA.param, pntA);
    if (isCollapsedB) curveB->evaluate(normalized, startB.param, pntB);
    if (isCollapsedA && isCollapsedB) {
      status = vecDist(pntA, pntB) < tol ? IN_ONE_POINT : NOWHERE;
      return ERR_SINGULAR;
    }
    constexpr int ANY = QuiltPatchCurve::ANY_PATCH;
    // Refers to the output of the interval that still has length; the search below fills it, with
    // the index -1 if the point isn't on it.
    PolycurveParam& found = isCollapsedA ? foundB : foundA;
    Err const err = isCollapsedA ? loopB->findFirstPntOn(normalized, startB, endB, forwardB, pntA, found, ANY, ANY,
                                                         /*mode=*/true, tol)
                                 : loopA->findFirstPntOn(normalized, startA, endA, forwardA, pntB, found, ANY, ANY,
                                                         /*mode=*/true, tol);
    // findFirstPntOn gives ERR_SINGULAR only for an interval without length, and this one was
    // found to have some.
    if (err == ERR_SINGULAR) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Error in logic - failing");
    if (err) return err;
    status = found.curve >= 0 ? IN_ONE_POINT : NOWHERE;
    // Returned whether or not the point was met; the status tells which.
    return ERR_SINGULAR;
  }

  LoopIntervalWalk const walkA(loopA->m_curves, normalized, startA, endA, forwardA);
  LoopIntervalWalk const walkB(loopB->m_curves, normalized, startB, endB, forwardB);
  FirstCrossing alongA, alongB;
  if (Err const err = findFirstCrossing(walkA, walkB, normalized, alongA)) return err;
  // The same crossing seen from B, with the two roles swapped. Otherwise B gets a walk of its own,
  // which may first meet A somewhere else.
  if (pairedResult)
    alongB = {alongA.isFound, alongA.pnt, alongA.onInner, alongA.onOuter};
  else if (Err const err = findFirstCrossing(walkB, walkA, normalized, alongB))
    return err;
  if (!alongA.isFound || !alongB.isFound) return ERR_SUCCESS;

  // Scaling by 1 copies the point.
  vecScale(alongA.pnt, 1, pntA);
  vecScale(alongB.pnt, 1, pntB);
  // Done only after the searches, which need each place on the piece where it was found.
  foundA = loopA->moveOffJunction(normalized, forwardA, alongA.onOuter);
  foundB = loopB->moveOffJunction(normalized, forwardB, alongB.onOuter);
  // If the walk along A first meets B at X, and the walk along B first meets A at Y, the status is
  // 2 unless X and Y are within tol.
  status = pairedResult || vecDist(pntA, pntB) <= tol ? IN_ONE_POINT : IN_TWO_POINTS;
  return ERR_SUCCESS;
}

// Compares each pair of curves whatever their patches, unlike findIntersectionsWith, and works in
// normalized parameters. Missing curves and failed pairs don't stop it, so the rest still gets
// printed.
void SurfaceQuiltLoop::dumpCurveCurveIntersections(ADumpContext& context, SurfaceQuiltLoop const* one,
                                                   SurfaceQuiltLoop const* two) {
  if (!one || !two)
    return context.printf("   SurfaceQuiltLoop::dumpCurveCurveIntersections() - at least one loop is missing\n");
  auto const dumpLoop = [&](SurfaceQuiltLoop const& loop) {
    context.changeIndent(6);
    loop.dump(context, /*quilt=*/nullptr, /*full=*/false);
    context.changeIndent(-6);
  };
  context.printf("SurfaceQuiltLoop::dumpCurveCurveIntersections()\n");
  context.printf("  loop one :\n");
  dumpLoop(*one);
  context.printf("\n  loop two :\n");
  dumpLoop(*two);
  context.printf("\n");
  bool isAnyFound = false;
  for (int i = 0; i < one->m_curves.size(); ++i) {
    for (int j = 0; j < two->m_curves.size(); ++j) {
      if (!one->m_curves[i] || !two->m_curves[j]) continue;
      Arr<double> params1, params2;
      Arr<double[3]> pnts;
      CompareSetResult const result =
          intersectCurves(one->m_curves[i], two->m_curves[j], /*withinBounds1=*/true, /*withinBounds2=*/true,
                          /*normalized1=*/true, /*normalized2=*/true, &params1, &params2, &pnts);
      if (result == CSR_FAILURE) {
        context.printf("   %d x %d intersection failed\n", i, j);
        continue;
      }
      if (pnts.empty()) continue;
      isAnyFound = true;
      context.printf("   %d x %d intersection - code=%d, %d intersections\n", i, j, result, pnts.size());
      for (int k = 0; k < pnts.size(); ++k)
        context.printf("      %d) params %.3f and %.3f at <%.2f %.2f %.2f>\n", k, params1[k], params2[k], pnts[k][0],
                       pnts[k][1], pnts[k][2]);
    }
  }
  if (!isAnyFound) context.printf("   no intersections!\n");
}
