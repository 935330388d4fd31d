#include "VHLR/quadtree/faces/FacetFaceVHLR.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

FacetFaceVHLR::FacetFaceVHLR(GInstanceVHLR* instance, int index, GPolyMesh* mesh)
    : FaceVHLR(instance, index), m_mesh(mesh) {
  setFlag(FLAGGED);
}
FacetFaceVHLR::FacetFaceVHLR(FacetFaceVHLR const& o) : FaceVHLR(o), m_mesh(o.m_mesh) {}
FacetFaceVHLR::~FacetFaceVHLR() = default;

FacetedTopology const& FacetFaceVHLR::getTopology() const {
  FacetedTopology const* const topology = m_mesh->getTopology();
  return topology ? *topology : GPolyMesh::s_defaultFacetedTopol;
}

Owner<FaceVHLR> FacetFaceVHLR::clone() const { return Owner<FaceVHLR>(new FacetFaceVHLR(*this)); }

void FacetFaceVHLR::setNodes(GNode*, GNode*) { A_WARN(8, "We should not be here."); }
