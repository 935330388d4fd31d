// The curve of an edge, kept between projections onto it.
#pragma once

#include "basalt/Containers.h"

class Edge;
class GCurve;

// Filled by the first projection, for that edge alone. An edge without a curve: none can be made.
struct EdgeProjectPntCurveCacheInfo {
  Edge const* m_pEdge = nullptr;
  Owner<GCurve> m_pCurve;

  EdgeProjectPntCurveCacheInfo();
  EdgeProjectPntCurveCacheInfo(EdgeProjectPntCurveCacheInfo const& o);  // with a copy of the curve
  EdgeProjectPntCurveCacheInfo(EdgeProjectPntCurveCacheInfo&& o) noexcept;
  EdgeProjectPntCurveCacheInfo& operator=(EdgeProjectPntCurveCacheInfo o) noexcept;
  ~EdgeProjectPntCurveCacheInfo();
  void clear();
};
