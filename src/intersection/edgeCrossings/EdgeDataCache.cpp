#include "intersection/edgeCrossings/EdgeDataCache.h"

#include "basalt/diagnostics/Reports.h"

void EdgeDataCache::resetEdgeDataCacheSlot(int slot) {
  for (int i = 0; i < 2; ++i) {
    if (slot != -1 && slot != i) continue;
    m_envelopeFaces[i] = nullptr;
    m_uvEnvelopes[i].unset();
  }
  if (slot == -1) m_projectCache.clear();
}

void EdgeDataCache::padEdgeDataCacheEnvelope(int slot, double tol, double const (*firstForm)[2]) {
  if (slot < 0 || slot > 1 || !firstForm || !m_uvEnvelopes[slot].isSet()) return;
  Envelope& envelope = m_uvEnvelopes[slot];
  double corners[2][2];
  (void)envelope.getCorners(corners);
  for (int i = 0; i < 2; ++i) {
    double const scale = guardedSqrt(firstForm[i][i] + DOUBLE_EPS);
    double const margin = tol / scale;  // without a scale there are no bounds, and the envelope gets unset
    corners[0][i] -= margin;
    corners[1][i] += margin;
  }
  envelope.set(corners);
}
