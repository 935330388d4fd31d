#include <algorithm>

#include "basalt/Reports.h"
#include "curves/CurvePredicates.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// With the normalised parameter of the nearest place. False: the projection failed.
bool findPlaceOnCurve(GCurve const& curve, double const* pnt, double tol, bool* liesOn, double* param) {
  double dist = 0;
  bool inside = false;
  Err const err = curve.projectPoint(pnt, nullptr, param, true, &dist, &inside, true);
  *liesOn = inside && dist <= tol;
  return !err || err == ERR_SINGULAR;
}

// The ends of c1 that lie on c2 and the places on c1 of those ends of c2 that lie there: between them the curves either
// run together or not.
bool findPossibleCuts(GCurve const& c1, GCurve const& c2, double tol, Arr<double>* cuts) {
  GCurve const* const curves[2] = {&c1, &c2};
  for (int i = 0; i < 2; ++i)
    for (int end = 0; end < 2; ++end) {
      double pnt[3], param = 0;
      bool liesOn = false;
      curves[i]->getEnd(end, pnt);
      if (!findPlaceOnCurve(*curves[1 - i], pnt, tol, &liesOn, &param)) return false;
      if (liesOn) cuts->append(i == 0 ? end : param);
    }
  std::sort(cuts->begin(), cuts->end());
  return true;
}

bool runsAlong(GCurve const& c1, GCurve const& c2, double from, double to, double tol) {
  for (double const share : {1.0 / 3, 2.0 / 3}) {
    double pnt[3], param = 0;
    bool liesOn = false;
    c1.evaluate(true, from + share * (to - from), pnt);
    if (!findPlaceOnCurve(c2, pnt, tol, &liesOn, &param) || !liesOn) return false;
  }
  return true;
}

void appendPiece(GCurve const& curve, double from, double to, Arr<GCurve*>* pieces) {
  double const range[2] = {from, to};
  Owner<GCurve> piece = curve.copy();
  if (piece && !piece->trim(true, range)) pieces->append(piece.release());
}

}

bool removeCurveOverlaps(GCurve const* c1, GCurve const* c2, double tol, Arr<GCurve*>* pieces) {
  pieces->clear();
  if (!c1 || !c2 || !c1->isBound() || !c2->isBound()) {
    A_WARN(8, "removeCurveOverlap only works with bound curves.");
    return false;
  }
  Arr<double> cuts;
  if (!findPossibleCuts(*c1, *c2, tol, &cuts)) return false;
  double const length = c1->approxLength();
  double handled = 0;  // up to here c1 has been left out or copied
  bool found = false;
  for (int i = 1; i < cuts.size(); ++i) {
    double const from = cuts[i - 1], to = cuts[i];
    if ((to - from) * length < tol || !runsAlong(*c1, *c2, from, to, tol)) continue;
    found = true;
    if ((from - handled) * length >= tol) appendPiece(*c1, handled, from, pieces);
    handled = to;
  }
  if (found && (1 - handled) * length > tol) appendPiece(*c1, handled, 1, pieces);
  return found;
}
