#include "surfaces/SurfaceOffsetOptions.h"

A_CLASS(SurfaceOffsetOptions, ADDTable{8, 0, {A_FIELD(SurfaceOffsetOptions, m_allowFakeOffset)}})

SurfaceOffsetOptions& SurfaceOffsetOptions::setSetEnvelope(bool set) {
  m_setEnvelope = set;
  return *this;
}

SurfaceOffsetOptions& SurfaceOffsetOptions::setAllowFakeOffset(bool allow) {
  m_allowFakeOffset = allow;
  return *this;
}

SurfaceOffsetOptions& SurfaceOffsetOptions::setExtendNonAnalyticalCurve(bool extend) {
  m_extendNonAnalyticalCurve = extend;
  return *this;
}
