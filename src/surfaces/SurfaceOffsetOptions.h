// The options that every surface offset takes.
#pragma once

#include "basalt/Objects.h"

class SurfaceOffsetOptions : public AObject {
 public:
  A_RUNTIME(SurfaceOffsetOptions, AObject)

  SurfaceOffsetOptions() = default;

  SurfaceOffsetOptions& setSetEnvelope(bool set);
  SurfaceOffsetOptions& setAllowFakeOffset(bool allow);
  SurfaceOffsetOptions& setExtendNonAnalyticalCurve(bool extend);
  bool getSetEnvelope() const { return m_setEnvelope; }
  bool getAllowFakeOffset() const { return m_allowFakeOffset; }
  bool getExtendNonAnalyticalCurve() const { return m_extendNonAnalyticalCurve; }

 private:
  bool m_setEnvelope = true;       // whether the offset surface receives an envelope
  bool m_allowFakeOffset = false;  // whether an approximate offset is an answer; the only stored field
  bool m_extendNonAnalyticalCurve = false;
};
