/*
 * Keeps a curve's parameter bounds and converts between raw and normalised parameters. The bounds
 * live in `m_bound` and `m_params`; while unbound, queries fall back on `getNaturalRange`, which
 * here rests on the concrete curve's `isParamCyclic`. `trim` goes through `boundCurve`, which like
 * `setEndParam` keeps the pair ascending and an arc or ellipse within one turn.
 */
#include "pictor/curves/GCurve.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FieldDump.h"

static char const A_SOURCE[] = "GCurve";

A_CLASS(GCurve, ADDTable{alignof(GCurve), 0, {A_FIELD(GCurve, m_bound), A_FIELD(GCurve, m_params)}})

GCurve::GCurve(int tag) { setTag(tag); }

void GCurve::dump(ADumpContext& context) const { dumpFields(*this, GNode::s_GetARunTimeClass(), context); }

GNodeType GCurve::getGNodeType() const { return GNT_CURVE; }

bool GCurve::getBoundingBoxDirectly(Outline* out) const {
  double range[2], min[3], max[3];
  // The range must come first: an open curve fails there and has no box.
  if (getGeomParamRange(range) || computeSegmentBBox(range[0], range[1], min, max)) return false;
  if (out) *out = Outline(min, max);
  return true;
}

void GCurve::getEnd(int end, double* p) const {
  double range[2];
  bool open[2];
  getEndParams(range, &open[0], &open[1]);
  // An open end's range value is plus or minus UNSET_DOUBLE, no place to evaluate, so 0 stands in.
  evaluate(false, open[end != 0] ? 0 : range[end != 0], p);
}

void GCurve::getEnds(double* p0, double* p1) const {
  if (p0) getEnd(0, p0);
  if (p1) getEnd(1, p1);
}

Owner<GCurve> GCurve::copy() const { return Owner<GCurve>(copyVirtual()); }

bool GCurve::getNaturalRange(double r[2]) const {
  double period = 0;
  bool const cyclic = isParamCyclic(&period);
  r[0] = cyclic ? 0 : -UNSET_DOUBLE;
  r[1] = cyclic ? period : UNSET_DOUBLE;
  return cyclic;
}

Err GCurve::getGeomParamRange(double r[2]) const {
  if (m_bound) {
    std::copy_n(m_params, 2, r);
    return ERR_SUCCESS;
  }
  double natural[2];
  // `r` is left untouched on failure, since the natural range goes to a local first.
  if (!getNaturalRange(natural)) return ERR_FAILURE;
  std::copy_n(natural, 2, r);
  return ERR_SUCCESS;
}

bool GCurve::isBound() const { return m_bound; }

static bool runsAround(GCurve const& curve) { return curve.curveType() == GCT_ARC || curve.curveType() == GCT_ELLIPSE; }

void GCurve::boundCurve(double t0, double t1) {
  if (!std::isfinite(t0) || !std::isfinite(t1)) return;
  if (t1 < t0) {
    A_WARN(8, "Inverted parameters in GCurve::boundCurve.");
    std::swap(t0, t1);
  }
  // An arc given 0 to 7 has an excess of about 0.717: the start moves to 0.358 and the end to
  // 6.642, so the middle stays at 3.5.
  double const excess = runsAround(*this) ? t1 - t0 - TWO_PI : 0;
  if (excess > 0) {
    // Rounding is taken off the end alone, so that a full turn keeps its start.
    if (excess > DOUBLE_EPS) t0 += excess / 2;
    t1 = t0 + TWO_PI;
  }
  m_bound = true;
  m_params[0] = t0;
  m_params[1] = t1;
}

void GCurve::boundCurve(double const range[2]) {
  if (range) boundCurve(range[0], range[1]);
}

void GCurve::unBoundCurve() {
  m_bound = false;
  m_params[0] = m_params[1] = 0;
}

void GCurve::getEndParams(double r[2], bool* startOpen, bool* endOpen, bool natural) const {
  bool open = false;
  if (m_bound && !natural) {
    std::copy_n(m_params, 2, r);
  } else {
    open = !getNaturalRange(r);
  }
  if (startOpen) *startOpen = open;
  if (endOpen) *endOpen = open;
}

double GCurve::getEndParam(int end) const {
  double range[2];
  getEndParams(range);
  return range[end != 0];
}

void GCurve::setEndParam(int end, double t) {
  if (!std::isfinite(t)) return;
  double range[2];
  getEndParams(range);
  double& moved = range[end != 0];
  double& other = range[end == 0];
  moved = t;
  // With bounds 0 to 1, setting the start to 5 gives 5 to 5; setting the end to 8 then gives 5 to
  // 8.
  if (range[1] < range[0]) other = t;
  if (runsAround(*this) && range[1] - range[0] > TWO_PI) {
    double const turn = end ? TWO_PI : -TWO_PI;
    // Beyond a turn the far end follows: 0 to TWO_PI with its end set to 7 starts at about 0.717.
    // Within the slack the moved end yields instead, so rounding leaves the other end alone.
    if (range[1] - range[0] > TWO_PI + DOUBLE_EPS) {
      other = moved - turn;
    } else {
      moved = other + turn;
    }
  }
  m_bound = true;
  std::copy_n(range, 2, m_params);
}

double GCurve::rawParam(double normalized) const {
  toRawParam(true, &normalized);
  return normalized;
}

double GCurve::normalizeParam(double raw) const {
  double range[2];
  if (getGeomParamRange(range)) return raw;
  double const length = range[1] - range[0];
  return length < 1e-30 ? 0 : (raw - range[0]) / length;
}

double GCurve::toRawParam(bool normalized, double* t) const {
  double range[2];
  // 1 is the neutral factor: the parameter counts as raw already, or the curve is open.
  if (!normalized || getGeomParamRange(range)) return 1;
  *t = std::lerp(range[0], range[1], *t);
  return range[1] - range[0];
}

bool GCurve::isParamWithin(double t, int* which) const {
  double range[2];
  bool const open = getGeomParamRange(range) != ERR_SUCCESS;
  if (which)
    *which = open ? -1 : std::fabs(t - range[0]) <= DOUBLE_EPS ? 0 : std::fabs(t - range[1]) <= DOUBLE_EPS ? 1 : -1;
  return open || (t >= range[0] - DOUBLE_EPS && t <= range[1] + DOUBLE_EPS);
}

void GCurve::adjustParamForPeriodicities(double* t) const {
  double range[2], period;
  if (!t || !isParamCyclic(&period) || getGeomParamRange(range)) return;
  // A parameter at either end of a bound full turn stays put, where a shift could swap one end for
  // the other.
  if (m_bound && isParamWithin(*t)) return;
  // A range of at most a period lies in the window about its middle, so a parameter that can reach it does.
  *t = putInRange(*t, (range[0] + range[1]) / 2, period);
}

Err GCurve::trim(bool normalized, double const range[2]) {
  if (!range || !std::isfinite(range[0]) || !std::isfinite(range[1]) || !(range[0] < range[1]))
    return ERR_BAD_ARGUMENTS;
  double old[2], trimmed[2] = {range[0], range[1]};
  getEndParams(old);
  for (int end = 0; end < 2; ++end) {
    // Reads the old bounds, which hold until `boundCurve`: with 2 to 6, normalised 0.25 to 0.5
    // gives 3 to 4.
    toRawParam(normalized, &trimmed[end]);
    // Snapping to an old end keeps rounding from shifting it.
    if (std::fabs(trimmed[end] - old[end]) <= DOUBLE_EPS) trimmed[end] = old[end];
  }
  boundCurve(trimmed);
  return ERR_SUCCESS;
}

void GCurve::negateParams(TrfParam* oldToNew) {
  // 0 - t, because -t would store a negative zero.
  double const start = 0 - m_params[1];
  // The ends swap as their signs turn, so the range stays ascending: 2 to 5 becomes -5 to -2.
  m_params[1] = 0 - m_params[0];
  m_params[0] = start;
  if (oldToNew) oldToNew->setVectors(-1, 0);
}
