// The styles that are in force at a node.
#pragma once

#include "basalt/system/ElementId.h"

class GNode;

// Faces and edges take the style of their body over, not that of nodes between. -1 is none.
class GNodeContext {
 public:
  GNodeContext() = default;
  GNodeContext(GNodeContext const& parent, GNode const& node);  // one step down, into the node

  ElementId getGStyleId() const { return m_gStyleId; }
  ElementId getMaterialId() const { return m_materialId; }  // of faces only

 private:
  ElementId m_gStyleId;
  ElementId m_bRepGStyleId;  // at the nearest body above
  ElementId m_materialId;
};
