#include "VHLR/printing/MeshFaces.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "regions/DisjointIntSets.h"

namespace {

constexpr double MIN_NORMAL_Z = 1;
constexpr double COPLANAR_TOL = 1e-9;

XYZ getNormal(XYZ const& a, XYZ const& b, XYZ const& c) {
  XYZ normal;
  vecCross(b - a, c - a, normal);
  return normal;
}

template <int N>
void reverse(XYZ (&corners)[N], UV (&uvs)[N], XYZ& normal) {
  std::reverse(corners, corners + N);
  std::reverse(uvs, uvs + N);
  normal = -normal;
}

// The edges that an odd number of facets share: those are drawn. Where a closed mesh turns away from the viewer, its outline
// is drawn, too.
class BoundaryEdges {
 public:
  explicit BoundaryEdges(Arr<FacetOnPage> const& facets) {
    Arr<Edge> edges;
    edges.reserve(3 * facets.size());
    for (FacetOnPage const& facet : facets) {
      int const(&corners)[3] = facet.m_indices;
      for (int k = 0; k < 3; ++k) edges.append(makeEdge(corners[k], corners[(k + 1) % 3]));
    }
    std::sort(edges.begin(), edges.end());
    for (Edge const *edge = edges.begin(), *next; edge != edges.end(); edge = next) {
      next = std::upper_bound(edge, std::as_const(edges).end(), *edge);
      if ((next - edge) % 2 != 0) m_edges.append(*edge);
    }
  }

  bool contains(int a, int b) const { return std::binary_search(m_edges.begin(), m_edges.end(), makeEdge(a, b)); }

 private:
  using Edge = std::uint64_t;  // the lower corner in the upper half
  static Edge makeEdge(int a, int b) {
    return static_cast<Edge>(std::min(a, b)) << 32 | static_cast<Edge>(std::max(a, b));
  }

  Arr<Edge> m_edges;  // ascending
};

class MeshFaceMaker {
 public:
  MeshFaceMaker(GPolymeshAttrVhlr* attr, FacetedTopology const& mesh, Arr<double[3]> const& points,
                Arr<double[2]> const* uvs, bool twoSided, bool reversed, OwnerArr<GBspTreeObjVhlrBase>& faces)
      : m_attr(attr),
        m_mesh(mesh),
        m_points(points),
        m_uvs(uvs),
        m_twoSided(twoSided),
        m_reversed(reversed),
        m_faces(faces) {}

  void make() {
    if (m_mesh.numFacets() == 1 && m_mesh.numPoints() == 3) {
      makeTriangle();
    } else if (!(m_mesh.numFacets() == 2 && m_mesh.numPoints() == 4 && makeQuad())) {
      makeIndexTriangles();
    }
  }

 private:
  template <int N>
  void getCorners(int const (&indices)[N], XYZ (&corners)[N], UV (&uvs)[N]) const {
    for (int i = 0; i < N; ++i) {
      corners[i] = m_points[indices[i]];
      if (m_uvs) uvs[i] = (*m_uvs)[indices[i]];
    }
  }
  void append(GBspTreeObjVhlrBase* face) { m_faces.append(face); }

  void makeTriangle() {
    FacetOnPage facet(m_mesh, 0, m_points, m_reversed);
    if (!facet.isWanted(m_twoSided)) return;
    XYZ corners[3];
    UV uvs[3];
    getCorners(facet.m_indices, corners, uvs);
    if (facet.getFacing() == FACES_AWAY) reverse(corners, uvs, facet.m_normal);
    append(new GTriangleVhlr(corners, m_uvs ? uvs : nullptr, ALL_EDGES_VISIBLE, facet.m_normal, m_attr));
  }

  // Around two triangles that share an edge. False when they don't.
  bool findQuad(int quad[4]) const {
    int first[3], second[3];
    m_mesh.getFacet(0, first);
    m_mesh.getFacet(1, second);
    int const* const apex =
        std::find_if(first, first + 3, [&](int i) { return std::count(second, second + 3, i) == 0; });
    if (apex == first + 3) return false;
    int const at = apex - first, b = first[(at + 1) % 3], c = first[(at + 2) % 3];
    int const* const opposite = std::find_if(second, second + 2, [&](int i) { return i != b && i != c; });
    int const found[4] = {*apex, b, *opposite, c};
    std::copy_n(found, 4, quad);
    if (m_reversed) std::reverse(quad, quad + 4);
    return true;
  }

  // False when the two triangles aren't the halves of a flat quadrangle.
  bool makeQuad() {
    int quad[4];
    if (!findQuad(quad)) return false;
    XYZ corners[4];
    UV uvs[4];
    getCorners(quad, corners, uvs);
    XYZ normal = getNormal(corners[0], corners[1], corners[2]);
    FacingViewer const facing = classifyNormalOnPage(normal);
    if (facing != classifyNormalOnPage(getNormal(corners[0], corners[2], corners[3]))) return false;
    if (facing == FACES_EDGE_ON || (facing == FACES_AWAY && !m_twoSided)) return true;
    if (std::abs(vecDot(normal, corners[3] - corners[0])) >= COPLANAR_TOL * normal.length()) return false;

    if (facing == FACES_AWAY) reverse(corners, uvs, normal);
    append(new GQuadVhlr(corners, m_uvs ? uvs : nullptr, normal, m_attr));
    return true;
  }

  void makeIndexTriangles() {
    Arr<FacetOnPage> facets;
    facets.reserve(m_mesh.numFacets());
    for (int i = 0; i < m_mesh.numFacets(); ++i) {
      FacetOnPage const facet(m_mesh, i, m_points, m_reversed);
      if (facet.isWanted(m_twoSided)) facets.append(facet);
    }
    BoundaryEdges const boundary(facets);
    Arr<int> places(m_mesh.numPoints());  // of the points in the attribute
    std::fill(places.begin(), places.end(), -1);
    for (FacetOnPage& facet : facets) {
      if (facet.getFacing() == FACES_AWAY) {
        std::swap(facet.m_indices[0], facet.m_indices[2]);
        facet.m_normal = -facet.m_normal;
      }
      int const(&corners)[3] = facet.m_indices;
      EdgeVisibility visibleEdges = 0;
      for (int k = 0; k < 3; ++k)
        if (boundary.contains(corners[k], corners[(k + 1) % 3])) visibleEdges |= 1 << k;
      int const stored[3] = {store(corners[0], places), store(corners[1], places), store(corners[2], places)};
      append(new GIndexTriangleVhlr(stored, visibleEdges, facet.m_normal, m_attr));
    }
  }

  int store(int point, Arr<int>& places) {
    int& place = places[point];
    if (place != -1) return place;
    place = m_attr->m_points.size();
    m_attr->m_points.append(m_points[point]);
    if (m_uvs) m_attr->m_uvs.append((*m_uvs)[point]);
    return place;
  }

  GPolymeshAttrVhlr* const m_attr;
  FacetedTopology const& m_mesh;
  Arr<double[3]> const& m_points;
  Arr<double[2]> const* const m_uvs;
  bool const m_twoSided, m_reversed;
  OwnerArr<GBspTreeObjVhlrBase>& m_faces;
};

}

FacingViewer classifyNormalOnPage(double const normal[3]) {
  return normal[2] > MIN_NORMAL_Z ? FACES_VIEWER : normal[2] < -MIN_NORMAL_Z ? FACES_AWAY : FACES_EDGE_ON;
}

FacetOnPage::FacetOnPage(FacetedTopology const& mesh, int i, Arr<double[3]> const& points, bool reversed) {
  mesh.getFacet(i, m_indices);
  if (reversed) std::swap(m_indices[0], m_indices[2]);
  m_normal = getNormal(points[m_indices[0]], points[m_indices[1]], points[m_indices[2]]);
}

bool closesOffBodies(FacetedTopology const& mesh) {
  struct Side {
    std::uint64_t m_key;  // both corners, the lower one first; the last bit tells the direction
    int m_facet;
  };
  Arr<int[3]> const& facets = mesh.getFacets();
  Arr<Side> sides;
  sides.reserve(3 * facets.size());
  for (int i = 0; i < facets.size(); ++i)
    for (int k = 0; k < 3; ++k) {
      auto const [low, high] = std::minmax({facets[i][k], facets[i][(k + 1) % 3]});
      sides.append({std::uint64_t(low) << 32 | std::uint64_t(high) << 1 | (facets[i][k] == high), i});
    }
  std::sort(sides.begin(), sides.end(), [](Side const& a, Side const& b) { return a.m_key < b.m_key; });

  DisjointIntSets parts(facets.size());
  for (int i = 0; i < sides.size(); i += 2) {
    if (i + 1 == sides.size() || sides[i].m_key % 2 != 0 || sides[i + 1].m_key != sides[i].m_key + 1) return false;
    parts.makeUnion(sides[i].m_facet, sides[i + 1].m_facet);
  }

  Arr<double> volumes(facets.size());  // of the parts, by their kings
  for (int i = 0; i < facets.size(); ++i) {
    double corners[3][3];
    mesh.getFacetPnts(i, corners);
    for (double* const corner : corners) vecSub(corner, mesh.getPoints()[0], corner);
    volumes[parts.findKing(i)] += vecVolume(corners[0], corners[1], corners[2]);
  }
  for (int i = 0; i < facets.size(); ++i)
    if (parts.findKing(i) == i && !(volumes[i] > 0)) return false;
  return true;
}

bool hasFineFront(FacetedTopology const& mesh, Arr<double[3]> const& points, bool reversed) {
  constexpr double MIN_SLOPE = 0.1;  // steeper ones stand along the outline, and cover next to nothing
  double leftOut = 0;
  for (int i = 0; i < mesh.numFacets(); ++i) {
    XYZ const normal = FacetOnPage(mesh, i, points, reversed).m_normal;
    if (normal.z <= MIN_NORMAL_Z && normal.z > MIN_SLOPE * normal.length()) leftOut += normal.z;
  }
  return leftOut > MIN_NORMAL_Z;
}

void makeFacesOfMesh(GPolymeshAttrVhlr* attr, FacetedTopology const& mesh, Arr<double[3]> const& points,
                     Arr<double[2]> const* uvs, bool twoSided, bool reversed, OwnerArr<GBspTreeObjVhlrBase>& faces) {
  MeshFaceMaker(attr, mesh, points, uvs, twoSided, reversed, faces).make();
}
