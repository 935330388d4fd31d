/*
 * Cuts an interval out of a chain of curves, either as a new loop or as pieces appended to an
 * array. Both ways copy the curves and trim the copies at the interval's ends, so the chain itself
 * stays unchanged, and both leave out pieces no longer than the tolerance. Only the loop form can
 * run over the chain's end and accept normalized parameters; the other takes raw parameters in
 * forward order.
 */
#include "gnodeutil/PolycurveIntervals.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "MockUtils";

static bool isOnChain(OwnerArr<GCurve> const& chain, PolycurveParam const& place) {
  return place.curve >= 0 && place.curve < chain.size();
}

// Narrows a curve's range to the interval that starts and ends on it, or passes through: then the place is null. True when
// that changed it.
static bool narrowRange(GCurve const& curve, bool normalized, PolycurveParam const* start, PolycurveParam const* end,
                        double range[2]) {
  constexpr double NORMALIZED_END = 0.999999999;
  double const whole[2] = {range[0], range[1]};
  // Normalized places are compared with 0 and nearly 1, raw ones with the curve's own ends. A
  // place at or very near an end cuts nothing off, and the curve keeps its full range.
  bool const startsInside = start && start->param > (normalized ? 0 : whole[0]) + DOUBLE_EPS;
  bool const endsInside = end && end->param < (normalized ? NORMALIZED_END : whole[1] - DOUBLE_EPS);
  if (startsInside) range[0] = normalized ? curve.rawParam(start->param) : start->param;
  if (endsInside) range[1] = normalized ? curve.rawParam(end->param) : end->param;
  return startsInside || endsInside;
}

Err makeLoopFromPolycurveInterval(bool normalized, OwnerArr<GCurve> const& chain, bool open,
                                  PolycurveParam const& start, PolycurveParam const& end, Owner<CurveLoop>& out) {
  out.reset();
  // An interval without length is a success with a null loop.
  if (start.curve == end.curve && std::abs(start.param - end.param) < DOUBLE_EPS) return ERR_SUCCESS;
  if (!isOnChain(chain, start) || !isOnChain(chain, end))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  bool const isForward = start < end;
  if (open && !isForward) return ERR_FAILURE;

  Owner<CurveLoop> loop;
  // On curve 1 of 3, from 0.8 over the end to 0.2, this is 1 - 1 + 3 = 3. Curves 1, 2, 0 and 1 are
  // visited, and curve 1 gives two pieces: from 0.8 on, and up to 0.2.
  int const last = end.curve - start.curve + (isForward ? 0 : chain.size());
  for (int i = 0; i <= last; ++i) {
    GCurve const* const curve = chain[(start.curve + i) % chain.size()];
    if (!curve) return A_FAIL(ERR_FAILURE, 8, "Polycurve misses a curve");
    double range[2];
    curve->getEndParams(range);
    bool const isPart = narrowRange(*curve, normalized, i == 0 ? &start : nullptr, i == last ? &end : nullptr, range);
    // Happens, for example, when the interval starts at the very end of a curve.
    if (!(range[1] > range[0] + DOUBLE_EPS)) continue;
    Owner<GCurve> piece = curve->copy();
    if (isPart) piece->boundCurve(range);
    // Made with the first piece, so the result stays null if every piece is too short.
    if (!loop) loop.reset(new CurveLoop);
    loop->appendOwned(std::move(piece));
  }
  out = std::move(loop);
  return ERR_SUCCESS;
}

static bool isWithinCurve(OwnerArr<GCurve> const& chain, PolycurveParam const& place) {
  if (!isOnChain(chain, place) || !chain[place.curve]) return false;
  GCurve const& curve = *chain[place.curve];
  return place.param >= curve.getEndParam(0) - DOUBLE_EPS && place.param <= curve.getEndParam(1) + DOUBLE_EPS;
}

// Works for arrays of curves and of nodes alike, since a curve's owner can be moved into either.
template <class Node>
static Err appendPieces(OwnerArr<GCurve> const& chain, PolycurveParam const& start, PolycurveParam const& end,
                        OwnerArr<Node>& out) {
  int const sizeBefore = out.size();
  for (int i = start.curve; i <= end.curve; ++i) {
    if (!chain[i]) {
      // Takes back the pieces appended so far but keeps what the caller already had in the array.
      out.resize(sizeBefore);
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Missing curve - most strange");
    }
    Owner<GCurve> piece = chain[i]->copy();
    // The ends are set only if they lie inside the curve, so a place slightly outside can't
    // lengthen the piece.
    if (i == start.curve && start.param > piece->getEndParam(0) + DOUBLE_EPS) piece->setEndParam(0, start.param);
    if (i == end.curve && end.param < piece->getEndParam(1) - DOUBLE_EPS) piece->setEndParam(1, end.param);
    if (piece->getEndParam(1) - piece->getEndParam(0) > DOUBLE_EPS) out.append(std::move(piece));
  }
  return ERR_SUCCESS;
}

Err appendOpenPolycurveIntervalCurves(OwnerArr<GCurve> const& chain, PolycurveParam start, PolycurveParam end,
                                      OwnerArr<GCurve>* curves, OwnerArr<GNode>* nodes) {
  if ((!curves && !nodes) || end < start || !isWithinCurve(chain, start) || !isWithinCurve(chain, end))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  // If both arrays are given, only the curves are filled.
  return curves ? appendPieces(chain, start, end, *curves) : appendPieces(chain, start, end, *nodes);
}
