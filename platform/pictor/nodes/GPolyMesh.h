// A triangle mesh in the node tree.
#pragma once

#include "pictor/nodes/GNode.h"
#include "pictor/nodes/brep/FacetedTopology.h"

class GPolyMesh : public GNode {
  A_RUNTIME(GPolyMesh, GNode)

  ElementId m_styleId2, m_materialId;
  static FacetedTopology const s_defaultFacetedTopol;  // empty; stands in where a mesh has none

  GPolyMesh();
  Owner<GPolyMesh> copy() const;  // with its own topology
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  FacetedTopology const* getTopology() const { return m_topology.get(); }  // null until one was asked for writing
  FacetedTopology* getFacetedTopologyForWrite(int flags = FacetedTopology::FT_EDGE_FLAGS);

 private:
  Owner<FacetedTopology> m_topology;
};
