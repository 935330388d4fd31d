/*
 * Presents the straight edge between two vertices of a mesh as a line. It stores vertex indices
 * and reads the coordinates from the topology of the mesh whenever points are asked for. The map
 * from edges to facets is held by reference count, so the lines of one mesh can share it.
 */
#include "VHLR/quadtree/lines/FacetEdgeVHLR.h"

#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

SharedMeshVHLR::SharedMeshVHLR(GPolyMesh* mesh) : m_mesh(mesh) { buildPolyMeshEdgeMap(m_edgeMap, *mesh); }
SharedMeshVHLR::~SharedMeshVHLR() = default;

// Sorting the indices fixes the direction: an edge given as 7 and 3 is stored as 3 and 7, so t = 0
// is at vertex 3.
FacetEdgeVHLR::FacetEdgeVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace, int vertex0, int vertex1,
                             SharedMeshVHLR* sharedMesh)
    : LineVHLR(instance, index, ownerFace),
      m_vertices{std::min(vertex0, vertex1), std::max(vertex0, vertex1)},
      m_mesh(sharedMesh->m_mesh),
      m_sharedMesh(sharedMesh) {}

// The new indices are sorted again, so a piece can run against the edge it comes from: one from
// vertex 12 to 7 is stored as 7 and 12.
FacetEdgeVHLR::FacetEdgeVHLR(FacetEdgeVHLR const& o, int vertex0, int vertex1)
    : LineVHLR(o),
      m_vertices{std::min(vertex0, vertex1), std::max(vertex0, vertex1)},
      m_mesh(o.m_mesh),
      m_sharedMesh(o.m_sharedMesh) {}

FacetEdgeVHLR::~FacetEdgeVHLR() = default;

FacetedTopology const& FacetEdgeVHLR::getTopology() const {
  FacetedTopology const* const topology = m_mesh->getTopology();
  return topology ? *topology : GPolyMesh::s_defaultFacetedTopol;
}

void FacetEdgeVHLR::evaluate(double t, double pnt[3]) const {
  Arr<double[3]> const& pnts = getTopology().getPoints();
  vecLinCom(1 - t, pnts[m_vertices[0]], t, pnts[m_vertices[1]], pnt);
}

void FacetEdgeVHLR::getPoint(int i, double pnt[3], Arr<double> const&) const {
  // The two points are the ends of the whole edge, not those of the piece between m_start and
  // m_end.
  A_REQUIRE(i == 0 || i == 1);
  getTopology().getPoint(m_vertices[i], pnt);
}

void FacetEdgeVHLR::getOwnPoints(Arr<double[3]>& pnts) const {
  pnts.resize(2);
  for (int i : {0, 1}) getTopology().getPoint(m_vertices[i], pnts[i]);
}

void FacetEdgeVHLR::getViewPoints(Arr<double[3]>& pnts, bool perspective) const {
  // The perspective division keeps straight lines straight, so the two ends of the piece are
  // enough.
  pnts.resize(2);
  evaluate(m_start, pnts[0]);
  evaluate(m_end, pnts[1]);
  transformPointsToView(pnts);
  if (perspective) perspectiveDividePoints(pnts);
}

Owner<LineVHLR> FacetEdgeVHLR::clone() const {
  return Owner<LineVHLR>(new FacetEdgeVHLR(*this, m_vertices[0], m_vertices[1]));
}

Owner<GNode> FacetEdgeVHLR::makePieceNode(double t0, double t1) const {
  Arr<double[3]> pnts;
  (void)getPointsInRange(*this, pnts, t0, t1);
  // A straight piece has exactly two points; with any other number no node is made, and the result
  // is empty.
  if (pnts.size() != 2) return {};
  return Owner<GNode>(new GLine(pnts[0], pnts[1]));
}
