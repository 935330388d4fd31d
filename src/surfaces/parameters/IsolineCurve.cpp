#include "surfaces/parameters/IsolineCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "Surface";

IsolineCurve::IsolineCurve(Surface const* surface, int fixedIndex, double value, double const* range)
    : GCurve(-1), m_surface(surface), m_fixed(fixedIndex), m_value(value) {
  if (!surface || fixedIndex < 0 || fixedIndex > 1 || !range) {
    A_WARN(8, "Invalid input for IsolineCurve constructor.");
    return;
  }
  m_start = range[0];
  m_end = range[1];
  m_reversed = m_end < m_start;
  m_valid = true;
  if (surface->isIsoparametricCurveLinear(fixedIndex, value, &m_linear)) A_WARN(8, "IsolineCurve constructor failed.");
}

void IsolineCurve::evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const {
  if (!checkValid(8)) {
    for (double* out : {P, D1, D2, unitTangent})
      if (out) vecZero(out);
    return;
  }
  if (normalized) t = m_start + (m_end - m_start) * t;
  int const varying = 1 - m_fixed;
  double uv[2];
  uv[m_fixed] = m_value;
  uv[varying] = t;

  double first[2][3], second[2][2][3];
  m_surface->evaluate(uv, P, D1 || unitTangent ? first : nullptr, D2 ? second : nullptr);
  double const sense = m_reversed ? -1 : 1;
  if (D1) vecScale(first[varying], sense, D1);
  if (D2) vecScale(second[varying][varying], 1, D2);
  if (!unitTangent) return;
  vecZero(unitTangent);
  if (vecUnit(first[varying], unitTangent))
    A_WARN(5, "IsolineCurve is singular; unit tangent will be zero.");
  else
    vecScale(unitTangent, sense, unitTangent);
}

bool IsolineCurve::isParamCyclic(double* period) const {
  if (period) *period = 0;
  return checkValid(5) && m_surface->isParamCyclic(1 - m_fixed, period);
}

double IsolineCurve::getDerivBound(int order) const {
  double bound = 0;
  if (!checkValid(5) || m_surface->getIsoLineDerivBound(m_fixed, m_value, order, &bound)) return 0;
  return bound;
}

Err IsolineCurve::move(double const*) { return refuse("move", 8); }
void IsolineCurve::flip(TrfParam*) { (void)refuse("flip", 8); }
Err IsolineCurve::transform(Trf const&, TrfParam*) { return refuse("transform", 8); }

double IsolineCurve::approxLength(double const*, bool*) const {
  (void)refuse("approxLength", 8);
  return 0;
}

GCurve* IsolineCurve::copyVirtual() const {
  (void)refuse("copyVirtual", 8);
  return nullptr;
}

Err IsolineCurve::findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects, Arr<double>*) const {
  if (singular) *singular = false;
  if (selfIntersects) *selfIntersects = false;
  return refuse("findSingularitiesAndSelfIntersections", 5);
}

Err IsolineCurve::findEquidimensionalPartition(TessEpsCntrl const&, Arr<EquidimensionalCurveSegment>*, double const*,
                                               bool, bool) const {
  return refuse("findEquidimensionalPartition", 5);
}

bool IsolineCurve::checkValid(int severity) const {
  if (!m_valid) A_WARN(severity, "Invalid IsolineCurve object.");
  return m_valid;
}

Err IsolineCurve::refuse(char const* operation, int severity) const {
  if (!checkValid(severity)) return ERR_BAD_ARGUMENTS;
  return A_FAIL(ERR_FAILURE, severity, "IsolineCurve::%s is not implemented.", operation);
}

Err orientIsoline(GCurve& curve, double start, double end, TrfParam* toSurface) {
  if (end >= start) {
    curve.boundCurve(start, end);
    if (toSurface) *toSurface = TrfParam();
    return ERR_SUCCESS;
  }
  curve.boundCurve(end, start);
  TrfParam map;
  curve.flip(&map);
  if (map.invert()) return A_FAIL(ERR_SINGULAR, 5, "Cannot invert origToFlippedParamTrf.");
  if (toSurface) *toSurface = map;
  return ERR_SUCCESS;
}
