#include "intersection/faceSplitting/FacesAmongEdges.h"

#include <unordered_map>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/Orientation.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SplitFaceWithCurves";

namespace {

// One of the edge ends that meet at a vertex.
struct EdgeEnd {
  int m_vertexIdx = -1, m_position = -1;

  bool operator==(EdgeEnd const&) const = default;
};

struct EdgeState {
  EdgeEnd m_ends[2];                   // at parameter 0 and at parameter 1
  bool m_isInner = false;              // has, or had, the face on both sides
  bool m_wasLeft[2] = {false, false};  // a walk went away from that end
};

struct EdgeSide {
  Edge* m_edge;
  int m_side;
};

class EdgeArrangement {
 public:
  EdgeArrangement(Geometry* geom, Face* face, Arr<VertexInfo2d>& vertices)
      : m_geom(geom), m_face(face), m_vertices(vertices) {}

  // Counter-clockwise about the normal of the face, so that the edge before another one is the next one clockwise.
  Err sortEdgesAtVertices() {
    for (VertexInfo2d& vertex : m_vertices) {
      Arr<PntOnEdge*> pnts;
      for (PntOnEdge& pnt : vertex.m_pntsOnEdges) pnts.append(&pnt);
      Arr<int> order;
      if (sortEdgesAtVertexOnFace(pnts, m_face, /*mode=*/0, &order, /*ambiguous=*/nullptr))
        return A_FAIL(ERR_FAILURE, 5, "sortEdgesAtVertexOnFace failed in splitFaceWithProjectedCurves.");
      Arr<PntOnEdge> sorted;
      for (int i : order) sorted.append(*pnts[i]);
      vertex.m_pntsOnEdges.swap(sorted);
    }
    return ERR_SUCCESS;
  }

  void findEnds() {
    for (int i = 0; i < m_vertices.size(); ++i) {
      for (int k = 0; k < getPnts(i).size(); ++k) {
        PntOnEdge const& pnt = getPnts(i)[k];
        EdgeState& state = m_edges[pnt.m_pEdge];
        state.m_ends[getEnd(pnt)] = {i, k};
        state.m_isInner = pnt.m_pEdge->m_face[0] == pnt.m_pEdge->m_face[1];
      }
    }
  }

  Err makeFaces() {
    for (int i = 0; i < m_vertices.size(); ++i) {
      for (int k = 0; k < getPnts(i).size(); ++k) {
        if (!canStartAt(getPnts(i)[k])) continue;
        std::vector<EdgeSide> boundary;
        if (walk({i, k}, &boundary) || makeFace(boundary)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  Arr<PntOnEdge> const& getPnts(int vertexIdx) const { return m_vertices[vertexIdx].m_pntsOnEdges; }
  static int getEnd(PntOnEdge const& pnt) { return pnt.m_edgeParam < 0.5 ? 0 : 1; }

  // Inner edges are walked in both directions, boundary edges in that of their loop.
  bool canStartAt(PntOnEdge const& pnt) const {
    Edge const* const edge = pnt.m_pEdge;
    EdgeState const& state = m_edges.at(edge);
    int const end = getEnd(pnt);
    if (state.m_isInner) return !state.m_wasLeft[end];
    if (state.m_wasLeft[0] || state.m_wasLeft[1]) return false;
    return edgeRunsWithLoop(edge, edge->getSide(m_face)) == (end == 0);
  }

  // Turns to the next edge clockwise at each vertex until it is back at the first one.
  Err walk(EdgeEnd start, std::vector<EdgeSide>* boundary) {
    EdgeEnd current = start;
    size_t const maxEdges = 2 * m_edges.size();  // no walk leaves an end twice
    for (size_t i = 0; i < maxEdges; ++i) {
      PntOnEdge const& pnt = getPnts(current.m_vertexIdx)[current.m_position];
      EdgeState& state = m_edges.at(pnt.m_pEdge);
      int const end = getEnd(pnt);
      int const side = state.m_isInner ? end : pnt.m_pEdge->getSide(m_face);
      if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid face index.");
      boundary->push_back({pnt.m_pEdge, side});
      state.m_wasLeft[end] = true;

      if (!(state.m_ends[end] == current)) return A_FAIL(ERR_FAILURE, 5, "End of edge is not in edgeToParamEndsMap.");
      EdgeEnd const arrival = state.m_ends[1 - end];
      if (arrival.m_vertexIdx < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid indices in edgeEndMap.");
      if (arrival.m_vertexIdx == start.m_vertexIdx) return ERR_SUCCESS;
      int const numPnts = getPnts(arrival.m_vertexIdx).size();
      current = {arrival.m_vertexIdx, (arrival.m_position + numPnts - 1) % numPnts};
    }
    return A_FAIL(ERR_FAILURE, 5, "Probable infinite program loop in splitFaceWithProjectedCurves.");
  }

  Err makeFace(std::vector<EdgeSide> const& boundary) {
    FaceHist const hist(SplitWithCurvesFace, m_numFaces++, -1);
    Owner<Surface> surface = m_face->getSurface()->copy(/*copyEnvelope=*/false);
    auto* const face = new Face(&hist, surface.release(), m_geom, m_face->isNormalFlipped());
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (auto const& [edge, side] : boundary) {
      if (edge->getFace(1 - side) == face)
        return A_FAIL(ERR_FAILURE, 5, "Corrupt topology in splitFaceWithProjectedCurves.");
      edge->setFace(side, face);
      loop->append(edge, /*updateEnvelopes=*/false);
    }
    face->updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }

  Geometry* const m_geom;
  Face* const m_face;
  Arr<VertexInfo2d>& m_vertices;
  std::unordered_map<Edge const*, EdgeState> m_edges;
  int m_numFaces = 0;
};

}

Err makeFacesAmongEdges(Geometry* geom, Face* face, Arr<VertexInfo2d>& vertices) {
  EdgeArrangement arrangement(geom, face, vertices);
  if (arrangement.sortEdgesAtVertices()) return ERR_FAILURE;
  arrangement.findEnds();
  face->removeAllLoops();
  return arrangement.makeFaces();
}
