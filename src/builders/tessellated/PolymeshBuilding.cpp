#include "builders/tessellated/PolymeshBuilding.h"

#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GPolyMesh.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

// The facets of one face, first by the places of their corners in the list of all its points.
struct FaceMesh {
  enum Visibility : int8_t { FIRST_EDGE = 1, SECOND_EDGE = 2, THIRD_EDGE = 4, ALL_EDGES = 7 };

  Arr<double[2]> m_points;  // of all loops, then those that the triangulation adds
  Arr<int> m_ids;           // of the points of the loops
  Arr<Arr<int>> m_loops;    // places of their points
  Arr<int[3]> m_facets;     // counted from 1
  Arr<int8_t> m_visibilityFlags;
};

// The points of the mesh are the shared ones under their own numbers, then one slot for each unshared point, filled when a
// facet first uses it, then those that the triangulation adds inside faces.
class MeshCollector {
 public:
  MeshCollector(Arr<XYZ> const& partitionPoints, int unsharedPointCount, Arr<TessellatedBuildIssue>* counters,
                ShellBuildLog* log)
      : m_mesh(new PolymeshData),
        m_boundaryPointCount(partitionPoints.size() + unsharedPointCount),
        m_nextSlot(partitionPoints.size()),
        m_counters(counters),
        m_log(log) {
    m_mesh->m_points = partitionPoints;
    m_mesh->m_points.resize(m_boundaryPointCount);
  }

  // False: the face is left out, and an issue says so.
  bool addFace(int f, TessFaceData const& data) {
    if (!data.m_plane) return skip(f, "InternalError - missing plane - skipping the face for a polymesh");
    return flatten(f, data) && triangulate(f) && takeFacets(f, *data.m_plane);
  }

  // Slots of faces that were left out stay unused, and must not widen the mesh.
  Owner<PolymeshData> finish() {
    Arr<XYZ>& points = m_mesh->m_points;
    constexpr int UNUSED = -1, USED = 0;
    Arr<int> newIndex(points.size());
    std::fill(newIndex.begin(), newIndex.end(), UNUSED);
    for (int const(&facet)[3] : m_mesh->m_facets)
      for (int const index : facet) newIndex[index] = USED;
    int count = 0;
    for (int i = 0; i < points.size(); ++i) {
      if (newIndex[i] == UNUSED) continue;
      points[count] = points[i];
      newIndex[i] = count++;
    }
    points.resize(count);
    for (int(&facet)[3] : m_mesh->m_facets)
      for (int& index : facet) index = newIndex[index];
    return std::move(m_mesh);
  }

 private:
  bool skip(int f, char const* reason) const {
    recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {f}), m_log, m_counters);
    return A_FAIL(false, 8, "%s", reason);
  }

  bool flatten(int f, TessFaceData const& data) {
    m_face.m_points.clear();
    m_face.m_ids.clear();
    m_face.m_loops.resize(data.m_loops.size());
    for (int l = 0; l < data.m_loops.size(); ++l) {
      Arr<UV> const& loop = data.m_loops[l].m_projected;
      if (loop.size() != data.m_loops[l].m_vertexIds.size())
        return skip(f, "InternalError - loop point arrays are out of synch - skipping the face for a polymesh");
      m_face.m_loops[l].clear();
      for (UV const& uv : loop) {
        m_face.m_loops[l].append(m_face.m_points.size());
        m_face.m_points.append(uv);
      }
      m_face.m_ids.appendAll(data.m_loops[l].m_vertexIds);
    }
    return true;
  }

  bool triangulate(int f) {
    m_face.m_facets.clear();
    m_face.m_visibilityFlags.clear();
    if (m_face.m_points.size() == 3) {
      if (m_face.m_loops.size() != 1)
        return skip(f, "InternalError - Inconsistent data - logical error - skipping face for polymesh");
      int const facet[3] = {1, 2, 3};
      m_face.m_facets.append(facet);
      m_face.m_visibilityFlags.append(FaceMesh::ALL_EDGES);
      return true;
    }
    Err const err =
        DelaunayTriangulation::triangulatePlanarRegion(m_face.m_points, m_face.m_loops, m_face.m_facets, &m_neighbours);
    if (err || m_face.m_facets.empty() || m_neighbours.size() != m_face.m_facets.size())
      return skip(f, "InternalUtilityError - Did not manage to triangulate - skipping face for polymesh");
    if (m_face.m_points.size() < m_face.m_ids.size())
      return skip(f, "InternalError - Triangulation is removing vertices - nuts");
    // A neighbour lies across the edge opposite to its corner.
    for (int const(&neighbours)[3] : m_neighbours)
      m_face.m_visibilityFlags.append(static_cast<int8_t>((neighbours[0] < 0 ? FaceMesh::SECOND_EDGE : 0) +
                                                          (neighbours[1] < 0 ? FaceMesh::THIRD_EDGE : 0) +
                                                          (neighbours[2] < 0 ? FaceMesh::FIRST_EDGE : 0)));
    return true;
  }

  bool takeFacets(int f, Plane const& plane) {
    int const loopPointCount = m_face.m_ids.size(), firstAdded = m_mesh->m_points.size();
    for (int(&facet)[3] : m_face.m_facets) {
      for (int& corner : facet) {
        int const place = corner - 1;
        corner = place < loopPointCount ? getBoundaryPoint(place, plane) : place - loopPointCount + firstAdded;
        if (corner == NO_POINT)
          return skip(f, "InternalError - miscalculated vertex indices - skipping the remaining part of the face");
      }
    }
    for (int i = loopPointCount; i < m_face.m_points.size(); ++i)
      plane.evaluate(m_face.m_points[i], m_mesh->m_points.extend());
    m_mesh->m_facets.appendAll(m_face.m_facets);
    m_mesh->m_visibilityFlags.appendAll(m_face.m_visibilityFlags);
    return true;
  }

  int getBoundaryPoint(int place, Plane const& plane) {
    int& id = m_face.m_ids[place];
    bool const isNew = id < 0;
    if (isNew) id = m_nextSlot;
    if (id >= m_boundaryPointCount) return NO_POINT;
    if (isNew) plane.evaluate(m_face.m_points[place], m_mesh->m_points[m_nextSlot++]);
    return id;
  }

  static constexpr int NO_POINT = -1;

  Owner<PolymeshData> m_mesh;
  int const m_boundaryPointCount;
  int m_nextSlot;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;
  FaceMesh m_face;
  Arr<int[3]> m_neighbours;
};

}

Err buildPolymeshData(Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData> const& faceData,
                      Arr<XYZ> const& partitionPoints, int unsharedPointCount, Owner<PolymeshData>& mesh,
                      MaterialCounts& materialCounts, bool& hasInvalidData, int& builtFaceCount,
                      Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  hasInvalidData = false;
  builtFaceCount = 0;
  MeshCollector collector(partitionPoints, unsharedPointCount, counters, log);
  for (int f = 0; f < faceSet.size(); ++f) {
    if (faceSet[f].getStatus() == TessFaceDesc::Skipped) continue;
    if (faceSet[f].getStatus() == TessFaceDesc::MeshUnusable)
      hasInvalidData = true;
    else if (collector.addFace(f, faceData[f]))
      ++materialCounts[faceSet[f].getMaterialId()];
  }
  mesh = collector.finish();
  if (checkPolymeshData(*mesh)) return ERR_SUCCESS;
  mesh.reset();
  recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {}), log, counters);
  return A_FAIL(ERR_FAILURE, 8, "InternalError - Inavlid topology was put together - skipping face set");
}

void fillFacetedTopology(PolymeshData const& data, FacetedTopology& topology, int& degenerateCount) {
  degenerateCount = 0;
  topology.setDistributionOfNormals(FacetedTopology::OnEachFacet);
  int const pointCount = data.m_points.size();
  topology.reservePoints(pointCount);
  topology.reserveFacets(data.m_facets.size());
  Arr<int> newIndex(pointCount);
  for (int i = pointCount; i-- > 0;) newIndex[i] = topology.addPoint(data.m_points[i]);
  for (int i = data.m_facets.size(); i-- > 0;) {
    int const* const facet = data.m_facets[i];
    XYZ normal;
    if (computeNormalToTriangle(data.m_points[facet[0]], data.m_points[facet[1]], data.m_points[facet[2]], normal)) {
      ++degenerateCount;
      continue;
    }
    int const indices[3] = {newIndex[facet[0]], newIndex[facet[1]], newIndex[facet[2]]};
    topology.addFacet(indices, normal, data.m_visibilityFlags[i]);
  }
  // Views draw inner edges only with flags, and a mesh gets them by itself only with its first hidden edge.
  if (!topology.hasEdgeFlags()) topology.createEdgeFlags();
  topology.setAdmitsBackFacets(true);  // the faces may run either way
}

Owner<GPolyMesh> makePolyMesh(PolymeshData const& data, int& degenerateCount) {
  Owner<GPolyMesh> mesh(new GPolyMesh);
  FacetedTopology const* const present = mesh->getTopology();
  int const limit = (present ? *present : GPolyMesh::s_defaultFacetedTopol).getMaxNumPoints();
  int flags = FacetedTopology::FT_EDGE_FLAGS;
  if (data.m_points.size() > limit) flags |= FacetedTopology::FT_WIDE;
  fillFacetedTopology(data, *mesh->getFacetedTopologyForWrite(flags), degenerateCount);
  return mesh;
}
