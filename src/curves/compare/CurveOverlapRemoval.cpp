/*
 * Leaves in pieces the parts of c1 that c2 doesn't cover, by walking the overlaps along c1 and
 * copying each gap, trimmed to normalised bounds; the pieces are raw pointers released to the
 * caller.
 */
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "curves/compare/CurveOverlaps.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

void appendPiece(GCurve const& curve, double from, double to, Arr<GCurve*>* pieces) {
  double const range[2] = {from, to};
  Owner<GCurve> piece = curve.copy();
  if (piece && !piece->trim(true, range)) pieces->append(piece.release());
}

}

bool removeCurveOverlaps(GCurve const* c1, GCurve const* c2, double tol, Arr<GCurve*>* pieces) {
  pieces->clear();
  if (!c1 || !c2 || !c1->isBound() || !c2->isBound())
    return A_FAIL(false, 8, "removeCurveOverlap only works with bound curves.");
  Arr<Interval> overlaps, onOther;
  if (findCurveOverlaps(c1, c2, tol, true, &overlaps, &onOther) || overlaps.empty()) return false;
  double const length = c1->approxLength();
  double handled = 0;  // up to here c1 has been left out or copied
  // On a c1 of length 10, an overlap from 0.3 to 0.6 leaves 0 to 0.3 and 0.6 to 1. A gap shorter
  // than tol is dropped at either end of c1 but is an error between two overlaps.
  for (Interval const& overlap : overlaps) {
    if ((overlap.m_lo - handled) * length >= tol)
      appendPiece(*c1, handled, overlap.m_lo, pieces);
    else if (handled > 0)
      return A_FAIL(false, 8, "Two consecutive coincident curve segments found.");
    handled = overlap.m_hi;
  }
  if ((1 - handled) * length > tol) appendPiece(*c1, handled, 1, pieces);
  return true;
}
