/*
 * Gathers hits in up to three parallel arrays, where entry i of each belongs to the same hit, and
 * evaluates or projects only as far as the arrays asked for need it.
 */
#include "intersection/surfaceCurve/SurfaceCurveHits.h"

#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

SurfaceCurveHits::SurfaceCurveHits(Surface const& surface, GCurve const& curve, bool bounded, bool normalized,
                                   Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts)
    : m_surface(surface),
      m_curve(curve),
      m_bounded(bounded),
      m_normalized(normalized),
      m_uvs(uvs),
      m_params(params),
      m_pnts(pnts) {
  clear();
}

Err SurfaceCurveHits::add(double param) {
  // Bounds are tested on the raw parameter; a hit outside them is dropped as a success and leaves
  // the result as it was.
  if (m_bounded && !m_curve.isParamWithin(param)) return ERR_SUCCESS;
  double pnt[3] = {}, uv[2] = {};
  if (m_uvs || m_pnts) m_curve.evaluate(false, param, pnt);
  if (m_uvs) {
    Err const err = m_surface.projectPntToSurf(pnt, uv);
    // A singular projection still counts as a hit, recorded with what uv then holds.
    if (err && err != ERR_SINGULAR) {
      clear();
      return err;
    }
  }
  add(param, pnt, uv);
  return ERR_SUCCESS;
}

void SurfaceCurveHits::add(double param, double const* pnt, double const* uv) {
  if (m_uvs) m_uvs->append(uv);
  if (m_params) m_params->append(m_normalized ? m_curve.normalizeParam(param) : param);
  if (m_pnts) m_pnts->append(pnt);
  m_found = true;
}

void SurfaceCurveHits::clear() {
  if (m_uvs) m_uvs->clear();
  if (m_params) m_params->clear();
  if (m_pnts) m_pnts->clear();
  m_found = false;
}
