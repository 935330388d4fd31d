// Neighbours on the outline of a shadow that are one line or one circle.
#pragma once

#include "intersection/edgeCrossings/EdgeOverlaps.h"

class GCurve;
class Surface;

// The outline often consists of the shadows of several edges of the solid on one line. This tells which of them belong
// together, and gives the wall that merging them asks for, since shadow edges have a face on one side only.
class AreShadowEdgesEquivalent : public CEdgesAreEquivalent {
 public:
  AreShadowEdgesEquivalent();
  AreShadowEdgesEquivalent(AreShadowEdgesEquivalent const&) = delete;
  ~AreShadowEdgesEquivalent() override;

  bool areEdgesEquivalent(Edge const* first, Edge const* second, bool surfacesCoincide) const override;
  // Stands on the chain, square to the shadow face. Empty on failure, and for a chain that is the whole loop.
  Owner<Surface> getOtherSurfForEdgeMerge(Face const* shadowFace, Edge const* firstInChain,
                                          Edge const* lastInChain) const;

 private:
  GCurve const* getEdgeCurve(Edge const* edge) const;

  mutable crs::Map<Edge const*, Owner<GCurve>> m_edgeCurves;  // along the loop; each is made once
};
