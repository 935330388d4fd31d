// What is worth keeping of an edge that is compared with many others.
#pragma once

#include "basalt/geometry/Envelope.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"

class Face;

// Serves one edge, and one thread, for as long as the edge doesn't change.
struct EdgeDataCache {
  Envelope m_uvEnvelopes[2];  // the edge's box on the face in the same slot, with a margin
  EdgeProjectPntCurveCacheInfo m_projectCache;
  Face const* m_envelopeFaces[2] = {nullptr, nullptr};  // null: the slot is empty

  // -1: everything, the curve too.
  void resetEdgeDataCacheSlot(int slot);
  // Widens the slot's box by a distance in space, measured with the surface's first fundamental form.
  void padEdgeDataCacheEnvelope(int slot, double tol, double const (*firstForm)[2]);
};
