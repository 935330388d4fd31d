// Surfaces with curves of any kind but lines: each chord of the curve is intersected with the surface, and what it finds is
// carried over to the curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "curves/CurveSpans.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/projection/CurveOnSurface.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

struct Contact {
  double param;  // raw
  XYZ pnt;
  UV uv;
};

// Where a curve passes from one side of a surface to the other.
class SideChange : public BracketedRoot {
 public:
  SideChange(GCurve const& curve, SurfaceGap const& gap) : m_curve(curve), m_gap(gap) {}

 private:
  Err f(double t, double* value) override {
    XYZ pnt;
    SurfaceGap::Gap gap;
    m_curve.evaluate(false, t, pnt);
    if (m_gap.measure(pnt, &gap)) return ERR_FAILURE;
    *value = gap.size;
    return ERR_SUCCESS;
  }

  GCurve const& m_curve;
  SurfaceGap const& m_gap;
};

class ChordSearch {
 public:
  ChordSearch(Surface const& surface, GCurve const& curve, bool bounded)
      : m_surface(surface), m_curve(curve), m_bounded(bounded), m_gap(surface) {}

  CompareSetResult run(Err* err) {
    *err = ERR_FAILURE;
    if (findRange()) return CSR_FAILURE;
    samplePoints();
    for (int i = 0; i + 1 < m_pnts.size(); ++i)
      if (searchChord(i)) return A_FAIL(CSR_FAILURE, 5, "intersectSurfWithCurve failed in intersectSurfWithSpline");
    removeDuplicates();
    mergeNearTangencies();
    *err = ERR_SUCCESS;
    if (m_numOnSurface == m_pnts.size() - 1) return CSR_WHOLE_A;
    if (m_numOnSurface > 0) {
      *err = ERR_ON_BOUNDARY;
      return CSR_FAILURE;
    }
    return m_contacts.empty() ? CSR_DISJOINT : CSR_POINTS;
  }
  Arr<Contact> const& getContacts() const { return m_contacts; }

 private:
  Err findRange() {
    double period;
    if (m_bounded) {
      if (m_curve.getGeomParamRange(m_range)) return ERR_FAILURE;
    } else if (m_curve.isParamCyclic(&period)) {
      m_range[0] = m_range[1] = 0;
      if (m_curve.isBound()) m_curve.getEndParams(m_range);
      double const middle = m_curve.isBound() ? (m_range[0] + m_range[1]) / 2 : period / 2;
      m_range[0] = middle - period / 2;
      m_range[1] = middle + period / 2;
    } else if (!m_curve.getNaturalRange(m_range)) {
      if (!m_curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "No natural bounds for non-linear curve.");
      m_curve.getEndParams(m_range);
    }
    return ERR_SUCCESS;
  }

  void samplePoints() {
    int count = 0;
    if (m_curve.getNumTessPnts(TessellationTols(1.0 / 12, 0, TessDefaults::TessAngleTol), &count, m_range) ||
        count < 2) {
      A_WARN(5, "getNumTessPnts failed in intSurfWithComplexCurve.");
      count = 10;
    }
    for (int i = 0; i < count; ++i) m_params.push_back(std::lerp(m_range[0], m_range[1], double(i) / (count - 1)));
    addCorners();
    for (double const param : m_params) m_curve.evaluate(false, param, m_pnts.extend());
  }

  // A chord that cuts a corner says nothing about the curve.
  void addCorners() {
    constexpr double CORNER_STEP = 1e-9;
    if (m_curve.curveType() != GCT_HERMITE && m_curve.curveType() != GCT_NURBS) return;
    for (double knot = m_curve.getNextKnot(m_range[0]); knot < m_range[1]; knot = m_curve.getNextKnot(knot)) {
      XYZ before, after;
      m_curve.evaluate(false, knot - CORNER_STEP * (m_range[1] - m_range[0]), nullptr, before);
      m_curve.evaluate(false, knot, nullptr, after);
      auto const place = std::lower_bound(m_params.begin(), m_params.end(), knot);
      if (*place != knot && vecsAreParallelApprox(before, after) != 1) m_params.insert(place, knot);
    }
  }

  double getParam(int chord, double fraction) const {
    return std::lerp(m_params[chord], m_params[chord + 1], fraction);
  }

  Err searchChord(int i) {
    GLine const chord(m_pnts[i], m_pnts[i + 1]);
    double const length = chord.approxLength(), margin = std::sqrt(length * length / 4 + 1.0 / 144) + m_eps;
    XYZ const middle = (m_pnts[i] + m_pnts[i + 1]) * 0.5;
    if (!isNear(middle, length / 2 + margin)) return ERR_SUCCESS;
    if (!isNear(middle, length / 2 + m_eps)) {
      searchNearEnds(i, margin);
      return ERR_SUCCESS;
    }
    Arr<double[2]> uvs;
    Arr<double> params;
    Arr<double[3]> pnts;
    Err err = ERR_SUCCESS;
    CompareSetResult const result =
        intersectSurfWithCurve(&m_surface, &chord, /*bounded=*/true, /*normalized=*/false, &uvs, &params, &pnts, &err);
    if (result == CSR_FAILURE || err) return ERR_FAILURE;
    if (result == CSR_DISJOINT) {
      searchNearEnds(i, margin);
    } else if (result == CSR_WHOLE_A) {
      searchChordOnSurface(i, margin);
    } else {
      for (int k = 0; k < uvs.size(); ++k) carryOver(i, margin, UV(uvs[k]), chord.normalizeParam(params[k]));
    }
    return ERR_SUCCESS;
  }

  // The curve may touch the surface where its chord misses it, or pass through it and back. From both ends the search then
  // finds one contact twice, or each of the two.
  void searchNearEnds(int i, double margin) {
    for (int j = 0; j < 2; ++j) {
      SurfaceGap::Gap gap;
      if (m_gap.measure(m_pnts[i + j], &gap) || std::abs(gap.size) > margin) continue;
      UV uv;
      // From the nearest point itself: a cone can't project what lies behind its apex.
      if (m_surface.projectPntToSurf(m_pnts[i + j] - gap.way * gap.size, uv)) continue;
      double t = getParam(i, j);
      if (refineSurfCurveIntersection(&m_surface, &m_curve, uv, &t)) continue;
      if (isOnChordsStretch(i, t) && isInside(t)) accept(uv, t);
    }
  }

  void searchStretch(int i, double margin) {
    UV uv;
    double t;
    XYZ pnt;
    if (SideChange(m_curve, m_gap).solve(m_params[i], m_params[i + 1], &t)) return searchNearEnds(i, margin);
    m_curve.evaluate(false, t, pnt);
    if (!m_surface.projectPntToSurf(pnt, uv) && isInside(t)) accept(uv, t);
  }

  bool isOnChordsStretch(int i, double t) const {
    double const place = (t - m_params[i]) / (m_params[i + 1] - m_params[i]);
    return place >= -m_eps && place <= 1 + m_eps;
  }

  void searchChordOnSurface(int i, double margin) {
    double middle[3], dist = 0;
    UV uv;
    m_curve.evaluate(false, getParam(i, 0.5), middle);
    if (m_surface.projectPntToSurfwGuess(middle, uv, &dist, nullptr)) {
      A_WARN(5, "projectPntToSurfwGuess failed in intSurfWithComplexCurve");
      return;
    }
    if (dist <= m_eps) {
      ++m_numOnSurface;
      return;
    }
    for (int j = 0; j < 2; ++j)
      if (!m_surface.projectPntToSurf(m_pnts[i + j], uv)) carryOver(i, margin, uv, j);
  }

  void carryOver(int i, double margin, UV uv, double fraction) {
    UV refinedUV = uv;
    double t = getParam(i, fraction), refined = t;
    if (!refineSurfCurveIntersection(&m_surface, &m_curve, refinedUV, &refined)) {
      // At a flat angle the refinement may run past the crossing on this chord to another one, or fail.
      if (!isOnChordsStretch(i, refined)) searchStretch(i, margin);
      uv = refinedUV;
      t = refined;
    } else {
      XYZ onSurface, onCurve;
      m_surface.evaluate(uv, onSurface);
      m_curve.evaluate(false, t, onCurve);
      if (vecDist(onSurface, onCurve) > m_eps) return searchStretch(i, margin);
    }
    if (isInside(t)) accept(uv, t);
  }

  bool isInside(double t) const {
    m_curve.adjustParamForPeriodicities(&t);
    return !m_bounded || m_curve.isParamWithin(t);
  }
  bool isNear(XYZ const& pnt, double dist) const {
    SurfaceGap::Gap gap;
    return m_gap.measure(pnt, &gap) || std::abs(gap.size) <= dist;
  }
  // A refinement may end on a part of the carrier that the surface doesn't have.
  void accept(UV const& uv, double t) {
    m_curve.adjustParamForPeriodicities(&t);
    Contact contact{t, XYZ(), uv};
    m_curve.evaluate(false, t, contact.pnt);
    if (isNear(contact.pnt, m_eps)) m_contacts.append(contact);
  }

  void removeDuplicates() {
    for (int a = 0; a < m_contacts.size(); ++a)
      for (int b = a + 1; b < m_contacts.size();)
        if (areDuplicates(m_contacts[a], m_contacts[b]))
          m_contacts.remove(b);
        else
          ++b;
  }

  // One place in space, on the curve and on the surface: either may come there twice.
  bool areDuplicates(Contact const& a, Contact const& b) const {
    if (vecDist(a.pnt, b.pnt) >= m_eps) return false;
    double period, param = b.param, deriv[3];
    if (m_curve.isParamCyclic(&period)) param = putInRange(param, a.param, period);
    m_curve.evaluate(false, (a.param + param) / 2, nullptr, deriv);
    if (vecLength(deriv) * std::abs(param - a.param) > m_eps) return false;
    double uv[2] = {b.uv.u, b.uv.v};
    double const first[2] = {a.uv.u, a.uv.v};
    for (int k = 0; k < 2; ++k)
      if (m_surface.isParamCyclic(k, &period)) uv[k] = putInRange(uv[k], first[k], period);
    double const middle[2] = {(uv[0] + first[0]) / 2, (uv[1] + first[1]) / 2};
    double derivs[2][3];
    m_surface.evaluate(middle, nullptr, derivs);
    return vecLength(derivs[0]) * std::abs(uv[0] - first[0]) <= m_eps &&
           vecLength(derivs[1]) * std::abs(uv[1] - first[1]) <= m_eps;
  }

  // Two sides of one place where the curve touches the surface.
  void mergeNearTangencies() {
    for (int k = 1; k < m_contacts.size(); ++k) {
      double const dist = vecDist(m_contacts[k - 1].pnt, m_contacts[k].pnt);
      if (dist > std::sqrt(m_eps) || dist < m_eps) continue;
      Contact merged{0, (m_contacts[k - 1].pnt + m_contacts[k].pnt) * 0.5, UV()};
      double fromCurve, fromSurface;
      if (m_curve.projectPoint(merged.pnt, nullptr, &merged.param, /*normalized=*/false, &fromCurve) ||
          m_surface.projectPntToSurfwGuess(merged.pnt, merged.uv, &fromSurface, nullptr)) {
        A_WARN(5, "projectPntToSurfwGuess or projectPoint failed in curveSurfIntersectionIsANearTangency.");
      } else if (fromCurve < m_eps && fromSurface < m_eps) {
        m_contacts[k - 1] = merged;
        m_contacts.remove(k);
      }
    }
  }

  Surface const& m_surface;
  GCurve const& m_curve;
  bool const m_bounded;
  SurfaceGap const m_gap;
  double const m_eps = TessEpsCntrl().getVertexEps();
  double m_range[2] = {0, 0};
  std::vector<double> m_params;  // ascending
  Arr<XYZ> m_pnts;               // at these
  Arr<Contact> m_contacts;
  int m_numOnSurface = 0;
};

// Most curves leave the surface at once.
bool mayLieOnSurface(Surface const& surface, GCurve const& curve) {
  SurfaceGap const gauge(surface);
  double range[2];
  if (curve.getGeomParamRange(range)) return true;
  for (double const place : {0.0, 0.3, 0.7, 1.0}) {
    XYZ pnt;
    SurfaceGap::Gap gap;
    curve.evaluate(false, std::lerp(range[0], range[1], place), pnt);
    if (!gauge.measure(pnt, &gap) && std::abs(gap.size) > TessEpsCntrl().getVertexEps()) return false;
  }
  return true;
}

}

CompareSetResult intersectSurfWithCurveGeneric(Surface const* surface, GCurve const* curve, bool bounded,
                                               bool normalized, Arr<double[2]>* uvs, Arr<double>* params,
                                               Arr<double[3]>* pnts, Err* err) {
  Err ownErr;
  if (!err) err = &ownErr;
  *err = ERR_BAD_ARGUMENTS;
  if (!surface || !curve || ((bounded || normalized) && !curve->isBound()))
    return A_FAIL(CSR_FAILURE, 8, "Invalid input for intSurfWithComplexCurve.");
  if (uvs) uvs->clear();
  if (params) params->clear();
  if (pnts) pnts->clear();
  *err = ERR_SUCCESS;
  bool liesOn = false;
  if (surface->surfaceType() == SURF_TYPE_PLANE) {
    if (curveLiesInPlane(curve, static_cast<Plane const&>(*surface), &liesOn))
      A_WARN(8, "curveLiesInPlane failed in intSurfWithComplexCurve; computations may be numerically unstable.");
  } else if (mayLieOnSurface(*surface, *curve) && curveLiesOnSurface(curve, surface, TessEpsCntrl(), &liesOn)) {
    liesOn = false;
  }
  if (liesOn) return CSR_WHOLE_A;
  XYZ deriv;
  curve->evaluate(true, 0.5, nullptr, deriv);
  if (vecIsNull(deriv)) A_WARN(5, "Singular curve.");
  ChordSearch search(*surface, *curve, bounded);
  CompareSetResult const result = search.run(err);
  if (result != CSR_POINTS) return result;
  for (Contact const& contact : search.getContacts()) {
    if (uvs) uvs->append(contact.uv);
    if (params) params->append(normalized ? curve->normalizeParam(contact.param) : contact.param);
    if (pnts) pnts->append(contact.pnt);
  }
  return result;
}
