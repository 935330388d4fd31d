/*
 * Finds where two bound curves run along each other, and classifies curves that share a carrier.
 * OverlapFinder collects the ends of each curve that lie on the other, ordered along the first,
 * and accepts the stretch between neighbours if two points inside it also lie on the second curve.
 * A stretch can thus begin or end only at a curve's end. compareOnOneCarrier builds on this search
 * and, if nothing overlaps, may record the end points where the curves touch.
 */
#include "curves/compare/CurveOverlaps.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// An end of one of the curves that lies on the other one. Normalised parameters.
struct Contact {
  double params[2];
};

class OverlapFinder {
 public:
  OverlapFinder(GCurve const& curve1, GCurve const& curve2, double tol) : m_curves{&curve1, &curve2}, m_tol(tol) {}

  Err run(bool normalized, Arr<Interval>* overlaps1, Arr<Interval>* overlaps2) {
    if (Err const err = findContacts()) return err;
    Arr<Interval>* const outputs[2] = {overlaps1, overlaps2};
    for (int k = 1; k < m_numContacts; ++k) {
      Contact from = m_contacts[k - 1], to = m_contacts[k];
      bool isShared = false;
      if (Err const err = checkBetween(&from, &to, &isShared)) return err;
      for (int side = 0; side < 2 && isShared; ++side) {
        // The interval has its lower bound first even if the second curve runs the other way, so
        // the sense isn't handed out.
        Interval overlap;
        for (Contact const& contact : {from, to})
          overlap.add(normalized ? contact.params[side] : m_curves[side]->rawParam(contact.params[side]));
        outputs[side]->append(overlap);
      }
    }
    return ERR_SUCCESS;
  }

 private:
  // Ordered along the first curve, whose own ends come first and last.
  Err findContacts() {
    if (Err const err = addEnd(0, 0)) return err;
    int const firstOfOther = m_numContacts;
    if (Err const err = addEnd(1, 0)) return err;
    if (Err const err = addEnd(1, 1)) return err;
    // Only if both ends touched are there two to order; a second curve of opposite sense has its
    // end first.
    if (m_numContacts == firstOfOther + 2) {
      Contact &start = m_contacts[firstOfOther], &end = m_contacts[firstOfOther + 1];
      if (end.params[0] < start.params[0]) std::swap(start, end);
    }
    return addEnd(0, 1);
  }

  Err addEnd(int side, int end) {
    GCurve const& other = *m_curves[1 - side];
    double pnt[3], param, dist;
    bool inside;
    m_curves[side]->getEnd(end, pnt);
    Err const err = other.projectPoint(pnt, nullptr, &param, true, &dist, &inside);
    if (err && err != ERR_SINGULAR) return err;
    // The order matters: an ambiguous nearest point is no error for an end that is off the other
    // curve, but it is one for an end that lies on it, where the parameter is needed.
    if (dist > m_tol || !inside) return ERR_SUCCESS;
    if (err) return err;
    Contact& contact = m_contacts[m_numContacts++];
    contact.params[side] = end;
    contact.params[1 - side] = param;
    return ERR_SUCCESS;
  }

  // Whether the curves run along each other from one contact to the next.
  Err checkBetween(Contact* from, Contact* to, bool* isShared) const {
    // Curves that share an end yield two contacts in one place; the stretch of no length between
    // them is passed over.
    if (!isLongEnough(0, *from, *to)) return ERR_SUCCESS;
    double onOther[2];
    for (int i = 0; i < 2; ++i) {
      double pnt[3], dist;
      bool inside;
      // Between contacts at 0.2 and 0.8 the points are at 0.4 and 0.6. Two are needed, as their
      // order on the second curve tells its sense.
      m_curves[0]->evaluate(true, from->params[0] + (to->params[0] - from->params[0]) * (i + 1) / 3, pnt);
      if (Err const err = m_curves[1]->projectPoint(pnt, nullptr, &onOther[i], true, &dist, &inside)) return err;
      if (!inside || dist > m_tol) return ERR_SUCCESS;
    }
    // Has to precede the length test: on a full circle both contacts may project to 0, and only 0
    // and 1 give the stretch its length there.
    settleSeam(onOther[0] < onOther[1], from, to);
    *isShared = isLongEnough(1, *from, *to);
    return ERR_SUCCESS;
  }

  // Where a closed second curve ends and starts, one place has two parameters.
  void settleSeam(bool sameSense, Contact* from, Contact* to) const {
    double ends[2][3];
    m_curves[1]->getEnds(ends[0], ends[1]);
    if (vecDist(ends[0], ends[1]) > m_tol) return;
    double const near = m_tol / m_curves[1]->approxLength();
    auto const isAtSeam = [near](double param) { return param <= near || param >= 1 - near; };
    if (isAtSeam(from->params[1])) from->params[1] = sameSense ? 0 : 1;
    // A stretch that starts at 0.7 and reaches the seam in the same sense must end at 1; with 0 it
    // would seem to cover the other part of the curve.
    if (isAtSeam(to->params[1])) to->params[1] = sameSense ? 1 : 0;
  }

  bool isLongEnough(int side, Contact const& from, Contact const& to) const {
    return std::abs(to.params[side] - from.params[side]) * m_curves[side]->approxLength() >= m_tol;
  }

  GCurve const* m_curves[2];
  double m_tol;
  // Room for both ends of both curves.
  Contact m_contacts[4];
  int m_numContacts = 0;
};

// Lines never run along an arc or an ellipse.
bool mayOverlap(GCurve const& a, GCurve const& b) {
  auto const isConic = [](GCurve const& curve) {
    return curve.curveType() == GCT_ARC || curve.curveType() == GCT_ELLIPSE;
  };
  return !(a.curveType() == GCT_LINE && isConic(b)) && !(b.curveType() == GCT_LINE && isConic(a));
}

}

Err findCurveOverlaps(GCurve const* curve1, GCurve const* curve2, double tol, bool normalized, Arr<Interval>* overlaps1,
                      Arr<Interval>* overlaps2) {
  if (overlaps1) overlaps1->clear();
  if (overlaps2) overlaps2->clear();
  if (!curve1 || !curve2 || !overlaps1 || !overlaps2 || !curve1->isBound() || !curve2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findCurveOverlaps");
  if (!mayOverlap(*curve1, *curve2)) return ERR_SUCCESS;
  return OverlapFinder(*curve1, *curve2, tol).run(normalized, overlaps1, overlaps2);
}

CompareSetResult compareOnOneCarrier(CurvePair const& pair, bool touchingEndsCount) {
  if (!pair.first.withinBounds || !pair.second.withinBounds) return pair.getOverlapResult();

  GCurve const &curve1 = *pair.first.curve, &curve2 = *pair.second.curve;
  double const tol = pair.getTol(DOUBLE_EPS);
  Arr<Interval> overlaps1, overlaps2;
  if (findCurveOverlaps(&curve1, &curve2, tol, false, &overlaps1, &overlaps2)) A_WARN(8, "findCurveOverlaps failed.");
  if (!overlaps1.empty()) return CSR_OVERLAP;
  if (!touchingEndsCount) return CSR_DISJOINT;

  CompareSetResult result = CSR_DISJOINT;
  for (int end1 = 0; end1 < 2; ++end1)
    for (int end2 = 0; end2 < 2; ++end2) {
      double pnt1[3], pnt2[3];
      curve1.getEnd(end1, pnt1);
      curve2.getEnd(end2, pnt2);
      if (vecDist(pnt1, pnt2) > tol) continue;
      // Two halves of a circle touch at both ends and so append two points, with raw parameters.
      pair.append(curve1.getEndParam(end1), curve2.getEndParam(end2), pnt1);
      result = CSR_POINTS;
    }
  return result;
}
