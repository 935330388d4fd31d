#include "regions/loops/LoopRegionIter.h"

Err LoopRegionCIter::setCurveLoopCIter(CurveLoopCIter const& it, LoopRegion const* region) {
  if (region) m_region = region;
  if (!m_region || !it.getCurveLoop()) return ERR_FAILURE;
  for (int i = 0; i < m_region->numLoops(); ++i) {
    if (m_region->getLoop(i) != it.getCurveLoop()) continue;
    m_loopIdx = i;
    m_curveIdx = it.getIndex();
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}
