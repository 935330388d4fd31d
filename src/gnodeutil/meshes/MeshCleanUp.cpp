#include <deque>

#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/MeshGraph.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GPolyMesh.h"
#include "regions/polygons/GraphUtil.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/analytic/PlaneUtil.h"

static char const A_SOURCE[] = "GPolyMeshUtil";

namespace {

// Takes flat triangles off the border of a mesh, which makes their neighbours border triangles.
class BorderPeeler {
 public:
  BorderPeeler(double const (*vertices)[3], Arr<int[3]> const& triangles) : m_vertices(vertices) {
    GPolyMeshUtil::makeGraphFromMesh(triangles, &m_graph);
    for (auto const& [a, neighbours] : m_graph) {
      for (auto const& [b, edge] : neighbours) {
        int empty;
        if (a < b && MeshGraphFaceAccessor::isFaceIdOnEdge(*edge, -1, &empty)) addBorder(a, b, *edge, empty);
      }
    }
  }

  crs::Set<int> const& peel() {
    int const limit = 2 * int(m_graph.size());
    for (int taken = 0; taken < limit && !m_borders.empty(); ++taken) {
      Border const border = m_borders.front();
      m_borders.pop_front();
      if (border.a < 0 || border.b < 0 || border.apex < 0) {
        if (border.face >= 0) A_WARN(8, " should not happen in discardDegenerateBoundaryTriangles");
      } else if (border.face >= 0 && isFlatInPlan(border)) {
        discard(border);
      }
    }
    return m_discarded;
  }

 private:
  // A border edge with the one triangle there.
  struct Border {
    int a, b, apex, face;
  };

  void addBorder(int a, int b, MeshEdge const& edge, int emptySlot) {
    int const slot = 1 - emptySlot;
    m_borders.push_back(
        {a, b, MeshGraphFaceAccessor::getThirdVertex(edge, slot), MeshGraphFaceAccessor::getFaceId(edge, slot)});
  }

  bool isFlatInPlan(Border const& border) const {
    double side[2], toApex[2];
    vecSub2d(m_vertices[border.b], m_vertices[border.a], side);
    vecSub2d(m_vertices[border.apex], m_vertices[border.a], toApex);
    return vecUnit2d(side, side) || std::abs(vecCross2d(side, toApex)) < m_tol;
  }

  void discard(Border const& border) {
    m_discarded.insert(border.face);
    MeshEdge const* const edge = MeshGraphUtil::findEdge(m_graph, border.a, border.b);
    if (!edge || !MeshGraphFaceAccessor::isFaceIdOnEdge(*edge, border.face)) return;
    MeshGraphUtil::removeEdgeFace(m_graph, border.a, border.b, border.apex);
    for (int const end : {border.a, border.b}) {
      MeshEdge const* const inner = MeshGraphUtil::findEdge(m_graph, end, border.apex);
      int empty;
      if (!inner) {
        A_WARN(8, "An edge could not be found");
      } else if (!MeshGraphFaceAccessor::isFaceIdOnEdge(*inner, -1, &empty)) {
        A_WARN(8, "I would have expected the face to belong to this edge as well");
      } else {
        addBorder(end, border.apex, *inner, empty);
      }
    }
  }

  double const (*m_vertices)[3];
  double const m_tol = TessEpsCntrl().getVertexEps();
  MeshGraph m_graph;
  std::deque<Border> m_borders;
  crs::Set<int> m_discarded;
};

// In which directions triangles run along an edge: an inner one has both.
struct EdgeUse {
  bool isUpward, isDownward;
};
using VertexGraph = Arr<crs::Map<int, std::shared_ptr<EdgeUse>>>;

VertexGraph makeVertexGraph(FacetedTopology const& topology) {
  VertexGraph graph(topology.numPoints());
  for (auto const& facet : topology.getFacets()) {
    for (int k = 0; k < 3; ++k) {
      int const a = facet[k], b = facet[(k + 1) % 3];
      EdgeUse& use = *GraphUtil::addEdge(graph, a, b).first->second;
      (a < b ? use.isUpward : use.isDownward) = true;
    }
  }
  return graph;
}

// Such points have no plane of their own, but any through the line would fit.
bool areOnLine(Arr<double[3]> const& pnts) {
  AffineSpan span;
  double farthest;
  return findAffineSpanOfPoints(ConstVecAccessorFromArray<XYZ>(pnts), DOUBLE_EPS, &span, &farthest) ||
         span.dimension() < 2;
}

}

void GPolyMeshUtil::discardDegenerateBoundaryTriangles(double const (*vertices)[3], Arr<int[3]>& triangles) {
  BorderPeeler peeler(vertices, triangles);
  crs::Set<int> const& discarded = peeler.peel();
  int const remaining = triangles.size() - int(discarded.size());
  int last = triangles.size();
  for (int const gap : discarded) {
    if (gap >= remaining) break;
    do --last;
    while (discarded.count(last));
    std::swap(triangles[gap], triangles[last]);
  }
  triangles.resize(remaining);
}

int GPolyMeshUtil::findInsignificantMeshVerts(GPolyMesh const* mesh, double tolerance, Arr<bool>& flags) {
  FacetedTopology const& topology = mesh->getTopology() ? *mesh->getTopology() : GPolyMesh::s_defaultFacetedTopol;
  VertexGraph const graph = makeVertexGraph(topology);
  flags.clear();
  flags.resize(topology.numPoints());
  int count = 0;
  Arr<double[3]> around;
  for (int i = 0; i < graph.size(); ++i) {
    if (!std::all_of(graph[i].begin(), graph[i].end(), [&](auto const& edge) {
          return !flags[edge.first] && edge.second->isUpward && edge.second->isDownward;
        }))
      continue;
    around.clear();
    for (auto const& edge : graph[i]) around.append(topology.getPoints()[edge.first]);
    Plane plane;
    if (areOnLine(around) || computeBestFitPlane(around, &plane, /*orient=*/true)) continue;
    XYZ const pnt = topology.getPoints()[i];
    flags[i] = std::abs(vecDot(plane.getNorm(), pnt - plane.getOrigin())) < tolerance / 2;
    count += flags[i];
  }
  return count;
}
