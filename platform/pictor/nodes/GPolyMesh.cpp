/*
 * Holds a triangle mesh whose topology may be absent: boxing then reports false, and asking for
 * write access is what brings one into being.
 */
#include "pictor/nodes/GPolyMesh.h"

A_CLASS(GPolyMesh,
        ADDTable{
            8, 0, {A_FIELD(GPolyMesh, m_topology), A_FIELD(GPolyMesh, m_styleId2), A_FIELD(GPolyMesh, m_materialId)}})

FacetedTopology const GPolyMesh::s_defaultFacetedTopol;

GPolyMesh::GPolyMesh() = default;
GNodeType GPolyMesh::getGNodeType() const { return GNT_POLYMESH; }

Owner<GPolyMesh> GPolyMesh::copy() const {
  Owner<GPolyMesh> out(new GPolyMesh);
  out->assignGInfo(*this);
  out->m_styleId2 = m_styleId2;
  out->m_materialId = m_materialId;
  // Cloned, so that writing to one mesh leaves the other as it is.
  if (m_topology) out->m_topology.reset(new FacetedTopology(*m_topology));
  return out;
}

bool GPolyMesh::getBoundingBoxDirectly(Outline* out) const { return m_topology && m_topology->getOutline(out); }

// Ask again after each upgrade instead of keeping an older pointer.
FacetedTopology* GPolyMesh::getFacetedTopologyForWrite(int flags) {
  (void)FacetedTopology::upgradeFacetedTopology(m_topology, flags);
  return m_topology.get();
}
