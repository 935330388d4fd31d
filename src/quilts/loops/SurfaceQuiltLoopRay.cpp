/*
 * Follows a ray, which is an interval of another loop, and finds where it first meets an interval
 * of this loop and where it meets it again. The ray is taken piece by piece in its own direction,
 * and each piece is compared with all pieces of the loop interval. The nearest crossing becomes
 * the entry and the next one the exit, which is then drawn back along the ray by tol. If either
 * interval is a single place, a point search replaces all this and can give an entry only.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/DividedSurfIntersectCurvesWrapper.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/loops/LoopIntervalWalk.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuilt";

namespace {

// Serves both as the least tol a caller may pass and as the distance at which a single place
// counts as met.
constexpr double SMALLEST_TOL = 0.001;

struct RayCrossing {
  PolycurveParam onLoop, onRay;
  XYZ pnt;
};

// Appends the crossings in the order of the loop's pieces, not along the ray; takeNearest sorts
// that out.
Err findCrossingsOfRayPiece(LoopIntervalWalk const& loopWalk, LoopIntervalWalk::Piece const& rayPiece,
                            Arr<RayCrossing>& crossings) {
  // The intervals were tightened before the walk, so a piece without length points to an
  // inconsistency and ends the search. The negated comparison also catches a NaN.
  auto const isTooShort = [](LoopIntervalWalk::Piece const& piece) {
    return !piece.curve || !(piece.high - piece.low >= DOUBLE_EPS);
  };
  if (isTooShort(rayPiece)) return A_FAIL(ERR_FAILURE, 8, "Should not be the case");
  Arr<double> params, rayParams;
  Arr<double[3]> pnts;
  for (int k = 0; k < loopWalk.getNumPieces(); ++k) {
    LoopIntervalWalk::Piece const piece = loopWalk[k];
    if (isTooShort(piece)) return A_FAIL(ERR_FAILURE, 8, "Should not be the case");
    params.clear();
    rayParams.clear();
    pnts.clear();
    // The bounds of both pieces go into the call, so the results are not filtered by piece
    // afterwards.
    switch (DividedSurfIntersectCurvesWrapper::mockIntersectCurveIntervals(
        piece.curve, piece.low, piece.high, rayPiece.curve, rayPiece.low, rayPiece.high, &params, &rayParams, &pnts,
        /*findLineOverlaps=*/true)) {
      case CSR_FAILURE:
        return A_FAIL(ERR_FAILURE, 8, "Utility failed. Unexpected");
      // Curves that run along each other have no single crossing point to take as the entry.
      case CSR_OVERLAP:
        return A_FAIL(ERR_FAILURE, 8, "Coincidencies currently arte not handled properly. Failing instead");
      case CSR_DISJOINT:
        break;
      case CSR_POINTS:
      case CSR_WHOLE_A:
        for (int i = 0; i < params.size(); ++i)
          crossings.append({{piece.curveIdx, params[i]}, {rayPiece.curveIdx, rayParams[i]}, pnts[i]});
        break;
      // An unknown result costs only the crossings of this pair; the search goes on.
      default:
        A_WARN(8, "Unexpected utility return (am I missing something?). Pretending that there is no intersection");
    }
  }
  return ERR_SUCCESS;
}

// Of equally near ones the last when walking forward, the first when walking backward.
RayCrossing takeNearest(Arr<RayCrossing>& crossings, bool forward) {
  // There must be at least one crossing. Comparing bare parameters is enough because all of them
  // come from one piece of the ray, hence from one curve.
  int nearest = 0;
  for (int i = 1; i < crossings.size(); ++i) {
    double const t = crossings[i].onRay.param, best = crossings[nearest].onRay.param;
    if (forward ? t <= best : t > best) nearest = i;
  }
  RayCrossing const taken = crossings[nearest];
  // Taking it out lets the next call give the second nearest: from 0.5 and 0.2, going forward,
  // first 0.2 and then 0.5.
  crossings.remove(nearest);
  return taken;
}

}

// The place at the distance tol before the exit, but never before the entry.
PolycurveParam SurfaceQuiltLoop::pullBackExit(PolycurveParam entry, PolycurveParam exit, bool forward,
                                              double tol) const {
  constexpr double ACCURACY = 1e-6;
  // Not so on a ray that went all around and came back to the curve of the entry.
  bool const isEntryBefore =
      entry.curve == exit.curve && (forward ? entry.param <= exit.param : entry.param >= exit.param);
  // Has a meaning only when both places are on one curve with the entry first, so it is used only
  // then.
  PolycurveParam const middle(exit.curve, (exit.param + entry.param) / 2);
  double t;
  // Measures along the curve against the direction of the ray, hence the negated flag.
  Err const err = m_curves[exit.curve]->findNextParamGivenDist(exit.param, tol, !forward, ACCURACY, &t);
  // The curve ends before the distance is used up. With the entry on the same curve the middle is
  // taken, otherwise the near end of the curve before, without measuring the rest of the distance
  // there. The wrap-around concerns closed rays: on an open one, an exit on the first curve has
  // its entry on that curve too.
  if (err == ERR_LEFT_WINDOW) {
    if (isEntryBefore) return middle;
    int const last = m_curves.size() - 1;
    int const before = forward ? (exit.curve == 0 ? last : exit.curve - 1) : (exit.curve == last ? 0 : exit.curve + 1);
    return {before, m_curves[before]->getEndParam(forward ? 1 : 0)};
  }
  // Reports the failure but returns the exit as it was, so the caller still gets a valid place.
  if (err) return A_FAIL(exit, 8, "This utility should not fail - peresevering, but clipping was not performed");
  // Going forward with the entry at 2 and the exit at 2.5, a place drawn back to 1.8 would lie
  // before the entry, so 2.25 is returned.
  bool const hasPassedEntry = isEntryBefore && (forward ? t < entry.param : t >= entry.param);
  return hasPassedEntry ? middle : PolycurveParam(exit.curve, t);
}

Err SurfaceQuiltLoop::intersectIntervalWithRay(bool normalized, PolycurveParam start, PolycurveParam end,
                                               SurfaceQuiltLoop const* ray, bool rayNormalized, PolycurveParam rayStart,
                                               PolycurveParam rayEnd, bool rayForward, TwoLoopInterStatus& status,
                                               double* pnt, PolycurveParam& entryOnLoop, PolycurveParam& entryOnRay,
                                               PolycurveParam& exitOnRay, bool mode, double tol) const {
  bool isCollapsed = false, isRayCollapsed = false;
  if (!ray || !pnt || !validateAndTightenInterval(normalized, start, end, &isCollapsed, nullptr) ||
      !ray->validateAndTightenInterval(rayNormalized, rayStart, rayEnd, &isRayCollapsed, nullptr) ||
      !(tol >= SMALLEST_TOL))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!mode || normalized || rayNormalized)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "This mode has not been implemented yet - failing. Sorry");
  // Outputs are reset only after the checks; a refused call leaves them alone.
  status = NoIntersection;
  vecZero(pnt);
  entryOnLoop = entryOnRay = exitOnRay = {-1, 0};
  // Such a case returns ERR_SUCCESS, unlike in findFirstIntersections, and the status shows
  // whether the place was met.
  if (isCollapsed || isRayCollapsed) {
    if (Err const err = meetCollapsedInterval(start, end, isCollapsed, *ray, rayStart, rayEnd, isRayCollapsed, pnt,
                                              entryOnLoop, entryOnRay))
      return err;
    if (entryOnLoop.curve >= 0) status = EntryOnly;
    return ERR_SUCCESS;
  }

  // The direction on the loop doesn't matter, since crossings are ranked by their place on the
  // ray.
  LoopIntervalWalk const loopWalk(m_curves, /*normalized=*/false, start, end, /*forward=*/true);
  LoopIntervalWalk const rayWalk(ray->m_curves, /*normalized=*/false, rayStart, rayEnd, rayForward);
  for (int k = 0; k < rayWalk.getNumPieces() && exitOnRay.curve < 0; ++k) {
    Arr<RayCrossing> crossings;
    if (Err const err = findCrossingsOfRayPiece(loopWalk, rayWalk[k], crossings)) return err;
    if (crossings.empty()) continue;
    RayCrossing const nearest = takeNearest(crossings, rayForward);
    // The entry was on an earlier piece of the ray, so the nearest crossing on this one is the
    // exit.
    if (entryOnRay.curve >= 0) {
      exitOnRay = nearest.onRay;
      break;
    }
    entryOnLoop = nearest.onLoop;
    entryOnRay = nearest.onRay;
    vecScale(nearest.pnt, 1, pnt);
    // Both may lie on one piece: crossings at 0.3 and 0.8 going forward give the entry 0.3 and the
    // exit 0.8. With just one, the next pieces are searched for the exit.
    if (!crossings.empty()) exitOnRay = takeNearest(crossings, rayForward).onRay;
  }
  if (entryOnRay.curve < 0) return ERR_SUCCESS;
  status = EntryOnly;
  if (exitOnRay.curve < 0) return ERR_SUCCESS;
  // Needs the ray's own curves, hence the call on `ray`. It comes last because it depends on the
  // final entry.
  exitOnRay = ray->pullBackExit(entryOnRay, exitOnRay, rayForward, tol);
  status = EntryAndExit;
  return ERR_SUCCESS;
}

// At least one of the two intervals is a single place. The entries stay unset when it doesn't lie on the other interval.
Err SurfaceQuiltLoop::meetCollapsedInterval(PolycurveParam start, PolycurveParam end, bool isCollapsed,
                                            SurfaceQuiltLoop const& ray, PolycurveParam rayStart, PolycurveParam rayEnd,
                                            bool isRayCollapsed, double* pnt, PolycurveParam& entryOnLoop,
                                            PolycurveParam& entryOnRay) const {
  constexpr int ANY = QuiltPatchCurve::ANY_PATCH;
  XYZ place, rayPlace;
  if ((isCollapsed && evaluate(/*normalized=*/false, start, place)) ||
      (isRayCollapsed && ray.evaluate(/*normalized=*/false, rayStart, rayPlace)))
    return ERR_FAILURE;
  // A single place is its own answer; the search below overwrites the place on the other interval.
  PolycurveParam onLoop = start, onRay = rayStart;
  if (isCollapsed && isRayCollapsed) {
    if (!(vecDist(place, rayPlace) < SMALLEST_TOL)) return ERR_SUCCESS;
  } else if (isRayCollapsed) {
    // Can't come back with ERR_SINGULAR, because this branch is reached only when the loop's
    // interval has length.
    if (findFirstPntOn(/*normalized=*/false, start, end, /*forward=*/true, rayPlace, onLoop, ANY, ANY, /*mode=*/true,
                       SMALLEST_TOL))
      return A_FAIL(ERR_FAILURE, 8, "Failed - shoudld not be a case");
  } else if (ray.findFirstPntOn(/*normalized=*/false, rayStart, rayEnd, /*forward=*/true, place, onRay, ANY, ANY,
                                /*mode=*/true, SMALLEST_TOL)) {
    return A_FAIL(ERR_FAILURE, 8, "Failed - shoulld not be a case");
  }
  // The search succeeded but the place isn't on the other interval, which leaves the entries at -1
  // for the caller to see.
  if (onLoop.curve < 0 || onRay.curve < 0) return ERR_SUCCESS;
  entryOnLoop = onLoop;
  entryOnRay = onRay;
  // The point given is the single place itself, not its foot on the other curve; if both are
  // single places, it is the loop's.
  vecScale(isCollapsed ? place : rayPlace, 1, pnt);
  return ERR_SUCCESS;
}
