#include "quilts/loops/SurfaceQuiltLoop.h"

SurfaceQuiltLoop::~SurfaceQuiltLoop() = default;

bool SurfaceQuiltLoop::validateAndTightenInterval(bool normalized, PolycurveParam& start, PolycurveParam& end,
                                                  bool* collapsed, bool* moved) const {
  return !tightenPolycurveInterval(m_curves, m_open, normalized, start, end, collapsed, moved);
}
