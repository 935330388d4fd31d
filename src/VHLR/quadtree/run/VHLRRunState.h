// What the stages of a run share. One run at a time in a process.
#pragma once

#include "VHLR/quadtree/run/ApplyVHLR.h"

class GSymbolVHLR;

// The drawing order of a detail layer becomes an order in depth.
struct DetailLayerDepths {
  double m_scale = 0;  // from one drawing position to the next
  int m_step = 0;      // kept free for each nested instance
  int m_next = 0;      // the position of the next representation
};

struct VHLRRunState {
  AuxDataVHLR* m_driverView = nullptr;   // that of the call
  AuxDataVHLR* m_currentView = nullptr;  // for objects without an instance, while results are written
  OwnerArr<GSymbolVHLR>* m_symbols = nullptr;
  crs::MultiMap<ElementId, GSymbolVHLR*>* m_symbolMap = nullptr;  // by symbol id

  // These outlive a run; a layer without instances keeps its scale and step.
  DetailLayerDepths m_foreground, m_background;
  int m_instanceDepth = 0;  // the last position handed out inside a representation of a detail layer

  // Asked for once in a process. A null one says no.
  ElementEdgeTestFunc m_elementEdgeTest = nullptr;
  SuppressedEdgeIdsFunc m_suppressedEdgeIds = nullptr;
  ExtraCurvesFunc m_extraCurves = nullptr;

  DetailLayerDepths& getDepths(SiftLayer layer) { return layer == SiftDetailForeground ? m_foreground : m_background; }
};

inline VHLRRunState& getVHLRRunState() {
  static VHLRRunState state;
  return state;
}

constexpr bool isDetailLayer(SiftLayer layer) { return layer == SiftDetailBackground || layer == SiftDetailForeground; }
