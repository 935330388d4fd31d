// Boxes of node trees in space.
#pragma once

#include "basalt/Codes.h"
#include "basalt/geometry/Outline.h"
#include "pictor/nodes/NodeTypes.h"

class GInstance;

// Gathers nodes in one box. The box contains the surfaces of curved faces, not just their edges. Edges count with their
// stored points: an arc may stick out by the chordal tolerance.
class GOutliner {
 public:
  explicit GOutliner(GView const* view = nullptr, void const* options = nullptr, int = 0);
  void resetOutline(Outline const* start = nullptr);
  void addGNode(GNode const& node);          // with its sub-nodes, hidden ones too, but no inactive face or edge
  void addGFaceInterior(GFace const& face);  // the bulge between the edges
  Outline const& getOutline() const { return m_outline; }

  // The output is always written. Nothing to box: empty, and a failure.
  static Err computeOutline(GNode const* node, Outline* out, GView const* view = nullptr,
                            void const* exclusions = nullptr);
  // Keeps the box in the node; a failure clears the one that was there.
  static Err computeAndSetBBox(GNode* node, GView const* view = nullptr, void const* exclusions = nullptr);

 private:
  void addGInstance(GInstance const& instance);
  void addGFace(GFace const& face);
  void addGEdge(GEdge const& edge);
  void addSampledSurface(GFace const& face);

  Outline m_outline;
};
