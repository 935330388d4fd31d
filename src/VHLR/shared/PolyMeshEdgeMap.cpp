#include "VHLR/shared/PolyMeshEdgeMap.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/XYZ.h"
#include "pictor/nodes/GPolyMesh.h"

static char const A_SOURCE[] = "VhlrUtil";

void buildPolyMeshEdgeMap(PolyMeshEdgeMap& map, GPolyMesh const& mesh) {
  constexpr double SHORTEST = 3e-5f;  // as long as a float tells apart
  map = {{}, &mesh};
  FacetedTopology const& topology = mesh.getTopology() ? *mesh.getTopology() : GPolyMesh::s_defaultFacetedTopol;
  Arr<double[3]> const& pnts = topology.getPoints();
  for (int f = topology.numFacets() - 1; f >= 0; --f) {
    int facet[3];
    topology.getFacet(f, facet);
    if (facet[0] == 0 && facet[1] == 0 && facet[2] == 0) {
      A_WARN(8, "Facet with (0, 0, 0) vertices");
      continue;
    }
    for (int k = 0; k < 3; ++k) {
      int const a = facet[k], b = facet[(k + 1) % 3];
      if (a == b)
        A_WARN(8, "Facet edge with coincident vtx indices");
      else if (vecDist(pnts[a], pnts[b]) > SHORTEST)
        map.m_facets.emplace(std::minmax(a, b), f);
    }
  }
}

void destroyPolyMeshEdgeMap(PolyMeshEdgeMap& map) { map.m_facets.clear(); }
