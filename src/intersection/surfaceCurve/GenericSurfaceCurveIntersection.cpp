// Surfaces with curves of any kind but lines: each chord of the curve is intersected with the surface, and what it finds is
// carried over to the curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/projection/CurveOnSurface.h"
#include "intersection/surfaceCurve/CurveStations.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SurfaceCurvePairs.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

struct Hits {
  Arr<double> params;  // raw
  Arr<double[3]> pnts;
  Arr<double[2]> uvs;

  void append(double param, double const* pnt, double const* uv) {
    params.append(param);
    pnts.append(pnt);
    uvs.append(uv);
  }
  void remove(int i) {
    params.remove(i);
    pnts.remove(i);
    uvs.remove(i);
  }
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
  ChordSearch(Surface const& surface, GCurve const& curve, bool bounded, CurveStations const& stations)
      : m_surface(surface),
        m_curve(curve),
        m_bounded(bounded),
        m_params(stations.params),
        m_pnts(stations.pnts),
        m_gap(surface) {}

  CompareSetResult run(Err* err) {
    *err = ERR_FAILURE;
    findBox();
    for (int i = 0; i + 1 < m_pnts.size(); ++i)
      if (searchChord(i)) return A_FAIL(CSR_FAILURE, 5, "intersectSurfWithCurve failed in intersectSurfWithSpline");
    if (removeDuplicates() || mergeNearTangencies()) return CSR_FAILURE;
    *err = ERR_SUCCESS;
    if (m_numOnSurface == m_pnts.size() - 1) return CSR_WHOLE_A;
    if (m_numOnSurface > 0) {
      *err = ERR_ON_BOUNDARY;
      return CSR_FAILURE;
    }
    return m_hits.params.empty() ? CSR_DISJOINT : CSR_POINTS;
  }
  Hits const& getHits() const { return m_hits; }

 private:
  // Surfaces that are costly to ask have one.
  void findBox() {
    int const type = m_surface.surfaceType();
    auto const* const ruled = dynamic_cast<RuledSurf const*>(&m_surface);
    auto const* const hermite = dynamic_cast<HermiteSurf const*>(&m_surface);
    if ((type == SURF_TYPE_RULEDSURF && !ruled) || (type == SURF_TYPE_HERMITESURF && !hermite)) {
      A_WARN(8, "surfaceType and downcast are inconsistent.");
      return;
    }
    Err err = ERR_NOT_APPLICABLE;
    if (type == SURF_TYPE_RULEDSURF) err = computeBBoxOfExtendedRuledSurf(ruled, &m_box);
    if (type == SURF_TYPE_HERMITESURF) err = hermite->computeBoundingBoxOfFullSurface(&m_box);
    if (err) m_box.makeEmpty();
  }

  // At an apex ERR_SINGULAR comes with a good point.
  bool findFoot(XYZ const& pnt, double* uv) const {
    Err const err = m_surface.projectPntToSurf(pnt, uv);
    return !err || err == ERR_SINGULAR;
  }

  double getParam(int chord, double fraction) const {
    return std::lerp(m_params[chord], m_params[chord + 1], fraction);
  }

  Err searchChord(int i) {
    GLine const chord(m_pnts[i], m_pnts[i + 1]);
    double const length = chord.approxLength(), margin = std::sqrt(length * length / 4 + 1.0 / 144) + m_eps;
    XYZ const middle = (m_pnts[i] + m_pnts[i + 1]) * 0.5;
    if (!m_box.isEmpty() && !m_box.contains(middle, margin)) return ERR_SUCCESS;
    double const dist = getDist(middle);
    if (dist > length / 2 + margin) return ERR_SUCCESS;
    if (dist > length / 2 + m_eps) {
      searchNearEnds(i, margin);
      return ERR_SUCCESS;
    }
    Arr<double[2]> uvs;
    Arr<double> params;
    Arr<double[3]> pnts;
    Err err = ERR_SUCCESS;
    CompareSetResult const result =
        intersectSurfWithCurve(&m_surface, &chord, /*bounded=*/true, /*normalized=*/false, &uvs, &params, &pnts, &err);
    if (result == CSR_FAILURE || (err && err != ERR_SINGULAR)) return ERR_FAILURE;
    if (result == CSR_WHOLE_A) {
      searchChordOnSurface(i, margin);
      return ERR_SUCCESS;
    }
    if (result == CSR_DISJOINT) searchNearEnds(i, margin);
    for (int k = 0; k < uvs.size(); ++k) carryOver(i, margin, UV(uvs[k]), chord.normalizeParam(params[k]));
    searchBesideEnds(i);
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
      if (!findFoot(m_pnts[i + j] - gap.way * gap.size, uv)) continue;
      double t = getParam(i, j);
      if (refineSurfCurveIntersection(&m_surface, &m_curve, uv, &t)) continue;
      if (isOnChordsStretch(i, t) && isInside(t)) accept(uv, t);
    }
  }

  // From an end on the surface the curve may come back to it unseen by the chord. Two crossings nearer to each other than the
  // inset can be one contact.
  void searchBesideEnds(int i) {
    double const inset = std::min(std::sqrt(m_eps) / vecDist(m_pnts[i], m_pnts[i + 1]), 0.5);
    bool const isOn[2] = {getDist(m_pnts[i]) <= m_eps, getDist(m_pnts[i + 1]) <= m_eps};
    if (isOn[0] || isOn[1]) (void)searchSideChange(i, isOn[0] ? inset : 0, isOn[1] ? 1 - inset : 1);
  }

  void searchStretch(int i, double margin) {
    if (searchSideChange(i, 0, 1)) searchNearEnds(i, margin);
  }

  // Between two places on the stretch.
  Err searchSideChange(int i, double from, double to) {
    UV uv;
    double t;
    XYZ pnt;
    if (Err const err = SideChange(m_curve, m_gap).solve(getParam(i, from), getParam(i, to), &t)) return err;
    m_curve.evaluate(false, t, pnt);
    if (findFoot(pnt, uv) && isInside(t)) accept(uv, t);
    return ERR_SUCCESS;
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
      if (!acceptAsTouch(i)) ++m_numOnSurface;
      return;
    }
    for (int j = 0; j < 2; ++j)
      if (findFoot(m_pnts[i + j], uv)) carryOver(i, margin, uv, j);
  }

  // A chord on the surface that is short enough is a place where the curve touches it.
  bool acceptAsTouch(int i) {
    Arr<double[3]> ends;
    for (int j = 0; j < 2; ++j) ends.append(m_pnts[i + j]);
    bool isTouch = false;
    double pnt[3], param, uv[2];
    if (curveSurfIntersectionIsANearTangency(&m_curve, &m_surface, &ends, nullptr, nullptr, /*normalized=*/false, 0, 1,
                                             m_tols, &isTouch, pnt, &param, uv) ||
        !isTouch)
      return false;
    m_hits.append(param, pnt, uv);
    return true;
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
  // 0 where the surface can't tell.
  double getDist(XYZ const& pnt) const {
    SurfaceGap::Gap gap;
    return m_gap.measure(pnt, &gap) ? 0 : std::abs(gap.size);
  }
  // A refinement may end on a part of the carrier that the surface doesn't have.
  void accept(UV const& uv, double t) {
    m_curve.adjustParamForPeriodicities(&t);
    XYZ pnt;
    m_curve.evaluate(false, t, pnt);
    if (getDist(pnt) <= m_eps) m_hits.append(t, pnt, uv);
  }

  Err removeDuplicates() {
    for (int a = 0; a < m_hits.params.size(); ++a)
      for (int b = a + 1; b < m_hits.params.size();) {
        int status;
        if (Err const err =
                curveSurfIntersectionPointsAreDuplicates(&m_curve, &m_surface, &m_hits.pnts, &m_hits.params,
                                                         &m_hits.uvs, /*normalized=*/false, b, a, m_tols, &status))
          return err;
        if (status == 2)
          m_hits.remove(b);
        else
          ++b;
      }
    return ERR_SUCCESS;
  }

  Err mergeNearTangencies() {
    for (int k = 1; k < m_hits.params.size(); ++k) {
      bool isOne;
      double pnt[3], param, uv[2];
      if (Err const err =
              curveSurfIntersectionIsANearTangency(&m_curve, &m_surface, &m_hits.pnts, &m_hits.params, &m_hits.uvs,
                                                   /*normalized=*/false, k - 1, k, m_tols, &isOne, pnt, &param, uv))
        return err;
      if (!isOne) continue;
      std::copy_n(pnt, 3, m_hits.pnts[k - 1]);
      std::copy_n(uv, 2, m_hits.uvs[k - 1]);
      m_hits.params[k - 1] = param;
      m_hits.remove(k);
    }
    return ERR_SUCCESS;
  }

  Surface const& m_surface;
  GCurve const& m_curve;
  bool const m_bounded;
  std::vector<double> const& m_params;
  Arr<XYZ> const& m_pnts;
  SurfaceGap const m_gap;
  TessEpsCntrl const m_tols;
  double const m_eps = m_tols.getVertexEps();
  Outline m_box;  // empty: none
  Hits m_hits;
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
                                               Arr<double[3]>* pnts, Err* err, CurveStations const* stations) {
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
    auto const& plane = static_cast<Plane const&>(*surface);
    if (stations ? curveWithSpanLiesInPlane(curve, stations->span, plane, &liesOn)
                 : curveLiesInPlane(curve, plane, &liesOn))
      A_WARN(8, "curveLiesInPlane failed in intSurfWithComplexCurve; computations may be numerically unstable.");
  } else if (mayLieOnSurface(*surface, *curve) && curveLiesOnSurface(curve, surface, TessEpsCntrl(), &liesOn)) {
    liesOn = false;
  }
  if (liesOn) return CSR_WHOLE_A;
  XYZ deriv;
  curve->evaluate(true, 0.5, nullptr, deriv);
  if (vecIsNull(deriv)) A_WARN(5, "Singular curve.");
  CurveStations own;
  if (!stations) *err = findCurveStations(*curve, bounded, &own);
  if (*err) return CSR_FAILURE;
  ChordSearch search(*surface, *curve, bounded, stations ? *stations : own);
  CompareSetResult const result = search.run(err);
  if (result != CSR_POINTS) return result;
  Hits const& hits = search.getHits();
  if (uvs) *uvs = hits.uvs;
  if (pnts) *pnts = hits.pnts;
  for (double const param : hits.params)
    if (params) params->append(normalized ? curve->normalizeParam(param) : param);
  return result;
}
