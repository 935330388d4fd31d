/*
 * Decides whether a mesh edge is drawn, mainly by comparing how the facets along it face the
 * viewer. The facets come from the edge map of the shared mesh, so m_sharedMesh must be set
 * before. Normals and the direction to the viewer are compared in model coordinates.
 */
#include "VHLR/quadtree/lines/MeshEdgeSilhouettes.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// In model coordinates, from the middle of the edge.
static XYZ getDirToViewer(FacetEdgeVHLR const& edge, bool perspective) {
  XYZ dir = vecGetBasis(2);
  if (perspective) {
    XYZ middle;
    edge.evaluate((edge.m_start + edge.m_end) * 0.5, middle);
    edge.getViewTrf().transformPoint(middle);
    dir = -middle;
  }
  if (edge.m_instance) {
    edge.getInverseViewTrf().transformVector(dir);
    (void)dir.unit();  // at the eye there is no direction
  }
  return dir;
}

// Whether no other facet goes on from the first one, as seen by the viewer.
static bool isFoldOrBoundary(FacetEdgeVHLR const& edge, XYZ const& toViewer) {
  auto const [first, last] = getFacetsOfEdge(edge);
  A_REQUIRE(first != last, false);
  int firstSide = 0;
  for (auto entry = first; entry != last; ++entry) {
    XYZ normal;
    // An edge counts as a silhouette if one of its facets has no normal.
    if (getFacetNormal(edge, entry->second, nullptr, nullptr, normal, nullptr)) return true;
    // Each normal is built from the same edge direction, not from the order of the facet's
    // corners. For an edge along x with third corners at y = 1 and y = -1, the normals are +z and
    // -z: opposite signs mean that the surface goes on, equal signs that it folds back.
    double const facing = vecDot(normal, toViewer);
    if (entry == first)
      firstSide = signOf(facing, DOUBLE_EPS);
    else if (firstSide != 0 && signOf(-facing, DOUBLE_EPS) == firstSide)
      return false;
  }
  return true;
}

bool isSilhouetteMeshEdge(FacetEdgeVHLR& edge, bool perspective) {
  Arr<double[3]> pnts;
  edge.getViewPoints(pnts, perspective);
  // An edge without length in the view isn't drawn, and its OUTLINE flag stays as it was.
  if (vecDist(pnts[0], pnts[1]) < DOUBLE_EPS) return false;

  bool const isSilhouette = isFoldOrBoundary(edge, getDirToViewer(edge, perspective));
  edge.setFlag(LineVHLR::OUTLINE, isSilhouette);
  // The flags must be asked for first, because isVisible() answers true for a mesh that has none.
  return isSilhouette || (edge.getTopology().hasEdgeFlags() && edge.isVisible());
}

FacetRange getFacetsOfEdge(FacetEdgeVHLR const& edge) {
  auto const& facets = edge.m_sharedMesh->m_edgeMap.m_facets;
  // An edge that the map doesn't know gives an empty range, with both ends equal.
  return facets.equal_range({edge.m_vertices[0], edge.m_vertices[1]});
}

Err getFacetNormal(FacetEdgeVHLR const& edge, int facet, double* e1, double* e2, double* normal, double* third) {
  Arr<double[3]> const& pnts = edge.getTopology().getPoints();
  int vertex = 0;
  getThirdFacetVertex(edge, facet, &vertex);
  XYZ const a = pnts[edge.m_vertices[0]], b = pnts[edge.m_vertices[1]], c = pnts[vertex];
  // Both vectors start at the first vertex of the edge. They and the third point are handed out
  // even if no normal can be found.
  XYZ const alongEdge = b - a, toThird = c - a;
  if (e1) std::copy_n(&alongEdge.x, 3, e1);
  if (e2) std::copy_n(&toThird.x, 3, e2);
  if (third) std::copy_n(&c.x, 3, third);
  XYZ unitNormal;
  Err const err = vecCrossUnit(alongEdge, toThird, unitNormal);
  if (normal) std::copy_n(&unitNormal.x, 3, normal);
  return err;
}

int getThirdFacetVertex(FacetEdgeVHLR const& edge, int facet, int* vertex) {
  int vertices[3];
  edge.getTopology().getFacet(facet, vertices);
  int corner = 0;
  while (corner < 3 && (vertices[corner] == edge.m_vertices[0] || vertices[corner] == edge.m_vertices[1])) ++corner;
  // All corners are ends of the edge, as in a facet that names a vertex twice. Corner 0 is used so
  // that the index stays valid.
  if (corner == 3) {
    A_WARN(8, "Facet corrupt!!!");
    corner = 0;
  }
  if (vertex) *vertex = vertices[corner];
  return corner;
}
