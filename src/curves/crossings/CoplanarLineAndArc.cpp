#include "curves/crossings/CoplanarLineAndArc.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

struct Contact {
  double dist, lineParam, arcParam;
};

// The ends that come near the other curve, the nearest ones first.
class EndContacts {
 public:
  EndContacts(GLine const& line, GArc const& arc, bool withinBounds1, bool withinBounds2, double tol)
      : m_curves{&line, &arc}, m_withinBounds{withinBounds1, withinBounds2}, m_tol(tol) {}

  BoundedArr<Contact, 8> find() {
    for (int side = 0; side < 2; ++side)
      for (int end = 0; end < 2 && m_withinBounds[side]; ++end) addEnd(side, end);
    for (int end1 = 0; end1 < 2 && m_withinBounds[0] && m_withinBounds[1]; ++end1)
      for (int end2 = 0; end2 < 2; ++end2) addEnds(end1, end2);
    stableInsertionSort(m_found.m_items, m_found.m_items + m_found.size(), [](Contact const& a, Contact const& b) {
      return almostEqual(a.dist, b.dist) ? a.lineParam < b.lineParam : a.dist < b.dist;
    });
    return select();
  }

 private:
  void addEnd(int side, int end) {
    double pnt[3], params[2], dist;
    bool inside;
    m_curves[side]->getEnd(end, pnt);
    params[side] = m_curves[side]->getEndParam(end);
    if (m_curves[1 - side]->projectPoint(pnt, nullptr, &params[1 - side], /*normalized=*/false, &dist, &inside)) {
      A_WARN(5, "GCurve::projectPoint failed in intersectCoplanarLineAndArc.");
      return;
    }
    if (dist < m_tol && (inside || !m_withinBounds[1 - side])) m_found.append({dist, params[0], params[1]});
  }

  void addEnds(int end1, int end2) {
    double pnts[2][3];
    m_curves[0]->getEnd(end1, pnts[0]);
    m_curves[1]->getEnd(end2, pnts[1]);
    double const dist = vecDist(pnts[0], pnts[1]);
    if (dist <= m_tol) m_found.append({dist, m_curves[0]->getEndParam(end1), m_curves[1]->getEndParam(end2)});
  }

  BoundedArr<Contact, 8> select() const {
    double const eps = TessEpsCntrl().getVertexEps();
    BoundedArr<Contact, 8> selected;
    for (int i = 0; i < m_found.size(); ++i) {
      Contact const &contact = m_found[i], &before = m_found[i > 0 ? i - 1 : 0];
      bool const isRepeated =
          i > 0 && almostEqual(contact.lineParam, before.lineParam) && almostEqual(contact.arcParam, before.arcParam);
      if (!isRepeated && contact.dist <= m_found[0].dist + eps) selected.append(contact);
    }
    return selected;
  }

  GCurve const* const m_curves[2];
  bool const m_withinBounds[2];
  double const m_tol;
  BoundedArr<Contact, 8> m_found;
};

}

Err intersectCoplanarLineAndArc(GLine const* line, GArc const* arc, bool withinBounds1, bool withinBounds2, double tol,
                                CompareSetResult* outcome, Arr<double>* lineParams, Arr<double>* arcParams) {
  if (outcome) *outcome = CSR_DISJOINT;
  for (Arr<double>* const params : {lineParams, arcParams})
    if (params) params->clear();
  if (!outcome || !line || !arc || (withinBounds1 && !line->isBound()) || (withinBounds2 && !arc->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectCoplanarLineAndArc.");
  Conic const circle(*arc);
  XYZ const origin = circle.getCoords(XYZ(line->getOrigin()) - circle.getCentre()),
            dir = circle.getCoords(line->getVec());
  if (std::abs(dir.z) > DOUBLE_EPS || std::abs(origin.z) > DOUBLE_EPS) return ERR_NOT_APPLICABLE;
  double const radius = circle.getLargerRadius();
  if (withinBounds1) {
    double middle[3];
    line->evaluate(true, 0.5, middle);
    if (vecDist(circle.getCentre(), middle) - radius - line->approxLength() / 2 > tol) return ERR_SUCCESS;
  }

  auto const add = [&](double lineParam, double arcParam) {
    if (lineParams) lineParams->append(lineParam);
    if (arcParams) arcParams->append(arcParam);
    *outcome = CSR_POINTS;
  };
  auto const isInside = [&](double lineParam, double arcParam) {
    return (!withinBounds1 || line->isParamWithin(lineParam)) && (!withinBounds2 || arc->isParamWithin(arcParam));
  };
  UV const origin2d(origin), dir2d(dir);
  double crossings[2];
  int const count = circXLine2d(radius, origin2d, dir2d, DOUBLE_EPS, crossings);
  if (count == 0) {
    // The line passes near the circle.
    double const nearest = -vecDot2d(origin2d, dir2d);
    double pnt[3], arcParam, dist;
    line->evaluate(false, nearest, pnt);
    if (arc->projectPoint(pnt, nullptr, &arcParam, /*normalized=*/false, &dist))
      return A_FAIL(ERR_FAILURE, 5, "GArc::projectPoint failed in intersectCoplanarLineAndArc.");
    if (dist > tol) return ERR_SUCCESS;
    if (isInside(nearest, arcParam)) {
      add(nearest, arcParam);
      return ERR_SUCCESS;
    }
  }
  double before = UNSET_DOUBLE;
  for (int i = 0; i < count; ++i) {
    double const arcParam = circle.getParam(origin2d + dir2d * crossings[i]);
    if (!isInside(crossings[i], arcParam)) continue;
    if (std::abs(crossings[i] - before) < TessEpsCntrl().getVertexEps()) break;
    add(crossings[i], arcParam);
    before = crossings[i];
  }
  if (*outcome == CSR_POINTS) return ERR_SUCCESS;

  // They may still meet where one of them ends.
  BoundedArr<Contact, 8> const contacts = EndContacts(*line, *arc, withinBounds1, withinBounds2, tol).find();
  for (int i = 0; i < contacts.size(); ++i) add(contacts[i].lineParam, contacts[i].arcParam);
  return ERR_SUCCESS;
}
