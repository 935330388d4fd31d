/*
 * Holds the parameters, points and distance of one closest pair, each with a flag that its setter
 * raises and its getter checks. The values are independent: none is derived from another or
 * compared with it, so whoever fills the object has to keep them consistent.
 */
#include "curves/distance/ClosestPointsPairBetweenTwoCurves.h"

#include "basalt/diagnostics/ImplementationId.h"

static char const A_SOURCE[] = "ClosestPointsPairBetweenTwoCurves";

A_CLASS_NO_FACTORY(ClosestPointsPairBetweenTwoCurves)

Owner<ClosestPointsPairBetweenTwoCurves> ClosestPointsPairBetweenTwoCurves::copy() const {
  return Owner<ClosestPointsPairBetweenTwoCurves>(copyVirtual());
}

// Copies as this very class; a derived class has to override it for copy() to keep its type. The
// new object belongs to the caller, and copy() hands it straight to an Owner.
ClosestPointsPairBetweenTwoCurves* ClosestPointsPairBetweenTwoCurves::copyVirtual() const {
  return new ClosestPointsPairBetweenTwoCurves(*this);
}

// The getter passes its own id, so the exception points to it rather than to this helper.
static void checkSet(bool isSet, FunctionId const& getter) {
  if (!isSet) throw InvalidOperationException(getter, AString());
}

XYZ ClosestPointsPairBetweenTwoCurves::getXYZPointOnFirstCurve_() const {
  checkSet(m_hasPointOnFirstCurve, getImplementationId(A_SOURCE));
  return m_pointOnFirstCurve;
}

XYZ ClosestPointsPairBetweenTwoCurves::getXYZPointOnSecondCurve_() const {
  checkSet(m_hasPointOnSecondCurve, getImplementationId(A_SOURCE));
  return m_pointOnSecondCurve;
}

double ClosestPointsPairBetweenTwoCurves::getParameterOnFirstCurve_() const {
  checkSet(m_hasParameterOnFirstCurve, getImplementationId(A_SOURCE));
  return m_parameterOnFirstCurve;
}

double ClosestPointsPairBetweenTwoCurves::getParameterOnSecondCurve_() const {
  checkSet(m_hasParameterOnSecondCurve, getImplementationId(A_SOURCE));
  return m_parameterOnSecondCurve;
}

double ClosestPointsPairBetweenTwoCurves::getDistance_() const {
  checkSet(m_hasDistance, getImplementationId(A_SOURCE));
  return m_distance;
}

void ClosestPointsPairBetweenTwoCurves::setXYZPointOnFirstCurve_(XYZ const& point) {
  m_pointOnFirstCurve = point;
  m_hasPointOnFirstCurve = true;
}

void ClosestPointsPairBetweenTwoCurves::setXYZPointOnSeconCurve_(XYZ const& point) {
  m_pointOnSecondCurve = point;
  m_hasPointOnSecondCurve = true;
}

void ClosestPointsPairBetweenTwoCurves::setParameterOnFirstCurve_(double param) {
  m_parameterOnFirstCurve = param;
  m_hasParameterOnFirstCurve = true;
}

void ClosestPointsPairBetweenTwoCurves::setParameterOnSecondCurve_(double param) {
  m_parameterOnSecondCurve = param;
  m_hasParameterOnSecondCurve = true;
}

// A distance of 0, as for curves that meet, counts as set like any other value.
void ClosestPointsPairBetweenTwoCurves::setDistance_(double distance) {
  m_distance = distance;
  m_hasDistance = true;
}
