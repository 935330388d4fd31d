// Cuts a mesh along one of its edges: each facet there falls into two.
#include "VHLR/quadtree/lines/MeshEdgeSilhouettes.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

namespace {

// Does one cut: it adds the vertex, splits each facet at the edge, and keeps the mesh's map from
// edges to facets in step. It holds references to the edge, the topology and that map, so all
// three must outlive it. m_facetsOfPart collects the facets at each half of the edge, 0 for the
// half at m_vertices[0], until split enters them into the map.
class FacetEdgeSplitter {
 public:
  FacetEdgeSplitter(FacetEdgeVHLR const& edge, FacetedTopology& topology)
      : m_edge(edge), m_topology(topology), m_facetsOf(edge.m_sharedMesh->m_edgeMap.m_facets) {}

  int split(double t);  // the new vertex; -1: the edge has no facets

 private:
  int addVertex(double t);
  void splitFacet(int facet, int vertex);
  int addFacetLike(int facet, int const vertices[3], int edgeFlags);
  void moveSide(int a, int b, int oldFacet, int newFacet);

  FacetEdgeVHLR const& m_edge;
  FacetedTopology& m_topology;
  crs::MultiMap<PolyMeshEdgeMap::Edge, int>& m_facetsOf;
  Arr<int> m_facetsOfPart[2];
};

int FacetEdgeSplitter::split(double t) {
  // The facets are copied out first, because the loop below changes the map that the range points
  // into. Without facets it ends here, before the mesh is touched.
  Arr<int> facets;
  auto const [first, last] = getFacetsOfEdge(m_edge);
  for (auto entry = first; entry != last; ++entry) facets.append(entry->second);
  A_REQUIRE(!facets.empty(), -1);

  int const vertex = addVertex(t);
  for (int facet : facets) splitFacet(facet, vertex);
  // The old edge no longer exists, so its entries give way to those of its two halves. Keys hold
  // the smaller vertex first, hence the minmax for the new ones.
  if (int(m_facetsOf.erase({m_edge.m_vertices[0], m_edge.m_vertices[1]})) != facets.size())
    A_WARN(8, "Strange inconsistency splitting facet");
  for (int part : {0, 1})
    for (int facet : m_facetsOfPart[part]) m_facetsOf.emplace(std::minmax({m_edge.m_vertices[part], vertex}), facet);
  return vertex;
}

int FacetEdgeSplitter::addVertex(double t) {
  int const a = m_edge.m_vertices[0], b = m_edge.m_vertices[1];
  XYZ pnt, normal;
  m_edge.evaluate(t, pnt);
  bool const hasNormals =
      m_topology.getDistributionOfNormals() == FacetedTopology::AtEachPoint && m_topology.hasNormals();
  // Normal and UV are blended linearly with the weights 1 - t and t; the blended normal isn't
  // brought back to unit length.
  if (hasNormals) normal = XYZ(m_topology.getNormals()[a]) * (1 - t) + XYZ(m_topology.getNormals()[b]) * t;
  UV uv;
  if (m_topology.hasUVs()) {
    UV uvA, uvB;
    m_topology.getUV(a, uvA);
    m_topology.getUV(b, uvB);
    uv = uvA * (1 - t) + uvB * t;
  }
  double const* const givenNormal = normal;
  return m_topology.addPoint(pnt, hasNormals ? givenNormal : nullptr, uv);
}

// The facet keeps the part of the edge where it enters it, in its own order, and a new one gets the rest. The line between
// them isn't drawn.
void FacetEdgeSplitter::splitFacet(int facet, int vertex) {
  // Each side of a facet has two flag bits, three apart, and is numbered by the corner where it
  // starts: corner 2 gives 4 | 32 = 36.
  constexpr auto bothBitsOf = [](int corner) { return 1 << corner | 1 << (corner + 3); };
  int old[3];
  m_topology.getFacet(facet, old);
  int const opposite = getThirdFacetVertex(m_edge, facet, /*vertex=*/nullptr);
  int const start = (opposite + 1) % 3, end = (opposite + 2) % 3;
  int const edgeFlags = m_topology.getEdgeFlags(facet);

  // With the corners {7, 4, 5}, opposite 0 and the new vertex 9, start is 1 and end is 2. The
  // facet becomes {7, 4, 9} and loses the flags of side 2, from 9 to 7; the added one is {7, 9, 5}
  // and loses those of side 0, from 7 to 9. Both are the new inner line.
  int kept[3] = {old[0], old[1], old[2]}, added[3] = {old[0], old[1], old[2]};
  kept[end] = vertex;
  added[start] = vertex;
  m_topology.setFacet(facet, kept);
  m_topology.setEdgeFlags(facet, edgeFlags & ~bothBitsOf(end));
  int const newFacet = addFacetLike(facet, added, edgeFlags & ~bothBitsOf(opposite));
  for (int const* vertices : {kept, added})
    if (vertices[0] == vertices[1] || vertices[1] == vertices[2] || vertices[2] == vertices[0])
      A_WARN(8, "Coincident vertices");

  // The side from end to opposite now belongs to the new facet. The one from opposite to start
  // stays with the old facet, so its entry remains right.
  moveSide(old[end], old[opposite], facet, newFacet);
  // A facet may run along the edge in either direction, so which half it kept depends on the
  // vertex it starts from.
  bool const runsWithEdge = old[start] == m_edge.m_vertices[0];
  m_facetsOfPart[runsWithEdge ? 0 : 1].append(facet);
  m_facetsOfPart[runsWithEdge ? 1 : 0].append(newFacet);
}

int FacetEdgeSplitter::addFacetLike(int facet, int const vertices[3], int edgeFlags) {
  XYZ normal;
  double const* given = nullptr;
  // The new facet lies in the plane of the old one and takes over its normal. Normals at points
  // need nothing here, as addVertex has supplied the one for the new vertex.
  if (m_topology.getDistributionOfNormals() == FacetedTopology::OnEachFacet && m_topology.hasNormals()) {
    normal = XYZ(m_topology.getNormals()[facet]);
    given = normal;
  }
  return m_topology.addFacet(vertices, given, edgeFlags);
}

// Several facets can share a side, so the entry is searched by facet among those with the same
// key.
void FacetEdgeSplitter::moveSide(int a, int b, int oldFacet, int newFacet) {
  auto const [first, last] = m_facetsOf.equal_range(std::minmax({a, b}));
  auto const entry = std::find_if(first, last, [&](auto const& facetOf) { return facetOf.second == oldFacet; });
  if (entry == last)
    A_WARN(8, "No such facet");
  else
    entry->second = newFacet;
}

}

Err FacetEdgeVHLR::splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) {
  reversed = false;
  FacetedTopology& topology = *m_mesh->getFacetedTopologyForWrite();
  // The flags must exist before the cut, since splitFacet hides the inner line through them. The
  // shared mesh must exist too: the splitter binds to its edge map.
  if (!topology.hasEdgeFlags()) topology.createEdgeFlags();
  if (!m_sharedMesh) m_sharedMesh = new SharedMeshVHLR(m_mesh);

  int const vertex = FacetEdgeSplitter(*this, topology).split(t);
  if (vertex < 0) return ERR_FAILURE;
  Owner<FacetEdgeVHLR> secondPart(new FacetEdgeVHLR(*this, vertex, m_vertices[1]));
  // The new part may store its two vertices in the other order; the caller then has to count its
  // parameters backwards.
  reversed = secondPart->m_vertices[1] != m_vertices[1];
  first = Owner<LineVHLR>(new FacetEdgeVHLR(*this, m_vertices[0], vertex));
  second = std::move(secondPart);
  return ERR_SUCCESS;
}
