#include "booleans/solid/SplitEdgesAtVertices.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "topology/SortByTag.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

bool canSplitEdge(PntOnEdge const& pnt, TessEpsCntrl const& tols) {
  XYZ xyz, end;
  if (pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr)) return false;
  for (double param : {0.0, 1.0}) {
    if (pnt.m_pEdge->evalxyz(param, end, nullptr, nullptr) || vecDist(xyz, end) <= tols.getVertexEps()) return false;
  }
  return true;
}

namespace {

// Knows the vertices on each edge, so that a split needn't ask all of them.
class EdgeSplitter {
 public:
  explicit EdgeSplitter(BooleanController& controller) : m_controller(controller) {}

  Err splitAt(int vertexIdx) {
    m_controller.m_vertices[vertexIdx].getAllPntsOnEdge(m_pnts);
    for (PntOnEdge const& pnt : m_pnts) {
      if (!canSplitEdge(pnt, *m_controller.m_pTessEpsCntrl)) continue;
      if (m_verticesOnEdges.empty()) findVerticesOnEdges();
      Edge *const edge = pnt.m_pEdge, *first, *second;
      bool const wasInLoop = edge->m_next[0] || edge->m_next[1];
      if (edge->split(pnt.m_edgeParam, pnt.m_edgePnt, m_controller.m_pGeom0, &first, &second, /*copyTag=*/false,
                      /*reuseThisAsEdge1=*/false, /*hist1=*/nullptr, /*hist2=*/nullptr))
        return ERR_FAILURE;
      m_controller.m_splits.append({edge, {first, second}, wasInLoop});
      m_controller.setEdgeClass(edge, EdgeClassDiscarded);
      Arr<int> idxs;
      idxs.swap(m_verticesOnEdges[edge]);
      for (int i : idxs) {
        VertexInfo& vertex = m_controller.m_vertices[i];
        Err const err = i == vertexIdx ? vertex.replaceEdgeSplitAtVertex(edge, first, second)
                                       : vertex.reparametrizeForEdgeSplit(edge, pnt.m_edgeParam, first, second);
        if (err) return ERR_FAILURE;
        vertex.getAllPntsOnEdge(m_otherPnts);
        for (PntOnEdge const& moved : m_otherPnts) {
          if (moved.m_pEdge == first || moved.m_pEdge == second) m_verticesOnEdges[moved.m_pEdge].append(i);
        }
      }
    }
    return ERR_SUCCESS;
  }

 private:
  void findVerticesOnEdges() {
    for (int i = 0; i < m_controller.m_vertices.size(); ++i) {
      m_controller.m_vertices[i].getAllPntsOnEdge(m_otherPnts);
      for (PntOnEdge const& pnt : m_otherPnts) m_verticesOnEdges[pnt.m_pEdge].append(i);
    }
  }

  BooleanController& m_controller;
  std::unordered_map<Edge const*, Arr<int>> m_verticesOnEdges;  // ascending; empty before the first split
  Arr<PntOnEdge> m_pnts, m_otherPnts;                           // keep their memory from vertex to vertex
};

}

Err BooleanController::splitEdgesAtVertex() {
  EdgeSplitter splitter(*this);
  for (int i = 0; i < m_vertices.size(); ++i) {
    if (splitter.splitAt(i)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err BooleanController::splitEdgesAtVertex(int vertexIdx) {
  if (vertexIdx < 0 || vertexIdx >= m_vertices.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::splitEdgesAtVertex.");
  return EdgeSplitter(*this).splitAt(vertexIdx);
}

// Intersection edges are gone by then, but for those that were split.
void BooleanController::undoSplits() {
  for (int i = m_splits.size(); i-- > 0;) {
    Split const& split = m_splits[i];
    if (!split.wasInLoop) {
      m_pGeom0->removeEdge(split.edge);
      continue;
    }
    for (int side : {0, 1}) {
      Face* const face = split.edge->getFace(side);
      if (!face || (side == 1 && face == split.edge->getFace(0))) continue;
      split.edge->insertBefore(split.pieces[0], face, /*updateEnvelopes=*/false);
      for (Edge* piece : split.pieces) piece->removeFromLoop(face, /*updateFaceEnvelope=*/false);
    }
    for (Edge* piece : split.pieces) m_pGeom0->removeEdge(piece);
  }
  m_splits.clear();
}

namespace {

// The intersection edges that end at other vertices alone. They are split in this order, and the pieces get their tags in it.
Arr<Edge*> findIntEdgesElsewhere(Arr<VertexInfo> const& vertices, VertexInfo const& vertex) {
  crs::Set<Edge*> seen;
  for (PntOnEdge const& pnt : vertex.m_pntsOnIntEdges) seen.insert(pnt.m_pEdge);
  Arr<Edge*> edges;
  for (VertexInfo const& other : vertices)
    for (PntOnEdge const& pnt : other.m_pntsOnIntEdges) {
      if (seen.insert(pnt.m_pEdge).second) edges.append(pnt.m_pEdge);
    }
  sortByTag(edges.begin(), edges.end());
  return edges;
}

// Whether the vertex lies in the box of one of the two faces that meet at the edge. That holds only the stored points of curved
// edges, so the chordal tolerance goes around it.
Err isNearFaces(XYZ const& vertex, Edge const& edge, crs::Map<Face const*, Outline> const& faceOutlines, double tessTol,
                bool* isNear) {
  *isNear = false;
  if (!edge.getFace(0) || !edge.getFace(1))
    return A_FAIL(ERR_FAILURE, 5, "Intersection edges does not have two faces.");
  for (int side : {0, 1}) {
    auto const outline = faceOutlines.find(edge.getFace(side));
    if (outline == faceOutlines.end() || outline->second.isEmpty())
      return A_FAIL(ERR_FAILURE, 5, "Empty Outline stored for face.");
    if (outline->second.contains(vertex, tessTol)) *isNear = true;
  }
  return ERR_SUCCESS;
}

}

Err BooleanController::addAndSplitIntEdgesAtTangencyVertices() {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  for (int i = m_numVertices; i < m_vertices.size(); ++i) {
    VertexInfo& vertex = m_vertices[i];
    for (Edge* edge : findIntEdgesElsewhere(m_vertices, vertex)) {
      bool isNear;
      if (isNearFaces(vertex.m_xyz, *edge, m_faceOutlines, m_pTessEpsCntrl->getTessTol(), &isNear)) return ERR_FAILURE;
      if (!isNear) continue;
      PntOnEdge pnt(edge, 0, EdgePnt());
      double dist;
      if (edge->projectPnt(vertex.m_xyz, &pnt.m_edgeParam, &pnt.m_edgePnt, &dist))
        return A_FAIL(ERR_FAILURE, 5, "Edge::projectPnt failed in addAndSplitIntEdgesAtTangencyVertices.");
      if (dist <= tol && vertex.addPntOnEdge(PoeIntersectionEdge, pnt, tol))
        return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in addAndSplitIntEdgesAtTangencyVertices.");
    }
    if (splitEdgesAtVertex(i))
      return A_FAIL(ERR_FAILURE, 5, "splitEdgesAtVertex failed in addAndSplitIntEdgesAtTangencyVertices.");
  }
  return ERR_SUCCESS;
}

// Between two stored points a curved edge may stick out by the chordal tolerance.
Arr<int> BooleanController::findVerticesNearEdge(Edge const* edge) {
  Arr<int> idxs;
  for (int i = 1; i < edge->numPnts(); ++i) {
    Outline box;
    for (int end : {i - 1, i}) {
      XYZ pnt;
      if (!edge->getEdgePntXyz(end, pnt)) box.addPoint(pnt);
    }
    if (edge->numPnts() > 2) box.addMargin(m_pTessEpsCntrl->getTessTol());
    for (int idx : findVerticesInBox(box)) idxs.append(idx);
  }
  return idxs;
}

// Whether two edges that meet have a face in common, or may have one when coincident faces are merged.
static bool mayBoundOneFace(PntOnEdge const& a, PntOnEdge const& b) {
  for (int sideA : {0, 1})
    for (int sideB : {0, 1}) {
      Face const *const faceA = a.m_pEdge->getFace(sideA), *const faceB = b.m_pEdge->getFace(sideB);
      if (!faceA || !faceB) continue;
      if (faceA == faceB) return true;
      XYZ normals[2];
      faceA->evaluate(a.m_edgePnt[sideA], nullptr, nullptr, nullptr, normals[0]);
      faceB->evaluate(b.m_edgePnt[sideB], nullptr, nullptr, nullptr, normals[1]);
      if (vecsAreParallel(normals[0], normals[1]) && vecDot(normals[0], normals[1]) > 0) return true;
    }
  return false;
}

Err BooleanController::splitEdgesWhereResultTouchesItself() {
  struct KeptEdge {
    Edge* edge;
    POEType list;
  };
  std::vector<KeptEdge> keptEdges;
  for (VertexInfo& vertex : m_vertices)
    for (int i = 0; i < vertex.getNumPntsOnEdge(); ++i) {
      POEType list;
      PntOnEdge const* const pnt = vertex.getPntOnEdge(i, &list);
      if (pnt->m_edgeParam < 0.5 && !isEdgeDiscarded(pnt->m_pEdge)) keptEdges.push_back({pnt->m_pEdge, list});
    }

  double const tol = m_pTessEpsCntrl->getVertexEps();
  std::set<int> touched;
  Arr<PntOnEdge> ends;
  for (auto const& [edge, list] : keptEdges)
    for (int i : findVerticesNearEdge(edge)) {
      m_vertices[i].getAllPntsOnEdge(ends);
      auto const isEdge = [edge = edge](PntOnEdge const& end) { return end.m_pEdge == edge; };
      auto const isDiscarded = [this](PntOnEdge const& end) { return isEdgeDiscarded(end.m_pEdge); };
      if (std::any_of(ends.begin(), ends.end(), isEdge) || std::all_of(ends.begin(), ends.end(), isDiscarded)) continue;
      PntOnEdge pnt(edge, 0, EdgePnt());
      double dist;
      if (edge->projectPnt(m_vertices[i].m_xyz, &pnt.m_edgeParam, &pnt.m_edgePnt, &dist)) return ERR_FAILURE;
      auto const isBesideEdge = [&](PntOnEdge const& end) {
        return !isEdgeDiscarded(end.m_pEdge) && mayBoundOneFace(pnt, end);
      };
      if (dist > tol || std::none_of(ends.begin(), ends.end(), isBesideEdge) || !canSplitEdge(pnt, *m_pTessEpsCntrl))
        continue;
      if (m_vertices[i].addPntOnEdge(list, pnt, tol)) return ERR_FAILURE;
      touched.insert(i);
    }
  EdgeSplitter splitter(*this);
  for (int i : touched)
    if (splitter.splitAt(i)) return ERR_FAILURE;
  return ERR_SUCCESS;
}
