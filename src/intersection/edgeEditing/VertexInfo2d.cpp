/*
 * Records where vertices lie on edges, divides the edges there and can take the divisions back.
 * Callers gather vertices with findOrAddVertexInfo2d and addPntOnEdge; splitEdgesAtVertices then
 * runs one EdgeDivider over them by index. After a cut the records of the other vertices on that
 * edge are moved to the right piece and rescaled, so a later cut finds a live edge and a fitting
 * parameter. The divisions noted on the way are what undoEdgeDivisions needs, and it works through
 * them backwards.
 */
#include "intersection/edgeEditing/VertexInfo2d.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AProgressCtrl.h"
#include "history/FaceHist.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/faceSplitting/HistForSplitEdgeGenerator.h"
#include "topology/DebugDraw.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Intersect2dUtil";

// The record

Err VertexInfo2d::addPntOnEdge(PntOnEdge const& pnt, double tol, bool* added) {
  if (added) *added = false;
  if (!pnt.m_pEdge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for VertexInfo2d::addPntOnEdge.");
  XYZ xyz, storedXYZ;
  if (pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr)) return ERR_FAILURE;
  // The first entry for the same edge settles the matter: within tol the point counts as known and
  // added stays false, farther away it is a failure. So an edge that passes through the vertex
  // twice can't be recorded.
  for (PntOnEdge const& stored : m_pntsOnEdges) {
    if (stored.m_pEdge != pnt.m_pEdge) continue;
    if (stored.m_pEdge->evalxyz(stored.m_edgeParam, storedXYZ, nullptr, nullptr)) return ERR_FAILURE;
    if (vecDistSqr(xyz, storedXYZ) <= tol * tol) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "VertexInfo2d::addPntOnEdge: input point differs from stored point on same edge.");
  }
  m_pntsOnEdges.append(pnt);
  if (added) *added = true;
  return ERR_SUCCESS;
}

bool VertexInfo2d::hasEdgeEnd(Edge const* edge, double param) const {
  // Stored ends have parameter 0 or 1, so a distance below 0.5 picks the nearer one: 0.8 matches a
  // stored 1 but not a stored 0. Exactly 0.5 matches neither.
  auto const isThisEnd = [&](PntOnEdge const& pnt) {
    return pnt.m_pEdge == edge && std::abs(pnt.m_edgeParam - param) < 0.5;
  };
  return std::any_of(m_pntsOnEdges.begin(), m_pntsOnEdges.end(), isThisEnd) ||
         std::any_of(m_pntsOnNewEdges.begin(), m_pntsOnNewEdges.end(), isThisEnd);
}

Err VertexInfo2d::dbgDraw() const {
  dbgDrawPoint(m_pnt);
  for (PntOnEdge const& pnt : m_pntsOnEdges) dbgDrawGNode(pnt.m_pEdge);
  return ERR_SUCCESS;
}

VertexInfo2d* findOrAddVertexInfo2d(double const* pnt, Arr<VertexInfo2d>& vertexInfos, double tol, int* idx,
                                    bool* created) {
  // The first vertex within tol wins, not the nearest, so the result depends on the order in which
  // vertices were added.
  int i = 0;
  while (i < vertexInfos.size() && vecDistSqr(vertexInfos[i].m_pnt, pnt) > tol * tol) ++i;
  bool const isNew = i == vertexInfos.size();
  if (isNew) vertexInfos.extend().m_pnt = pnt;
  if (idx) *idx = i;
  if (created) *created = isNew;
  return &vertexInfos[i];
}

// Dividing the edges

namespace {

// Up to this many vertices, updateOthers simply scans them all for each cut; beyond it,
// indexVertices builds a map from edge to vertices.
constexpr int MAX_VERTICES_WITHOUT_INDEX = 50;

class EdgeDivider {
 public:
  EdgeDivider(Arr<VertexInfo2d>& vertices, double eps, Geometry* geom, HistForSplitEdgeGenerator* histGen, bool copyTag,
              crs::Set<Edge*>* newEdges, Arr<EdgeDivision>* divisions)
      : m_vertices(vertices),
        m_eps(eps),
        m_geom(geom),
        m_histGen(histGen),
        m_copyTag(copyTag),
        m_newEdges(newEdges),
        m_divisions(divisions) {}

  Err indexVertices() {
    // Has to run before the first cut, because updateOthers relies on the map alone once it
    // exists. For few vertices the map stays unset, which selects the plain scan.
    if (m_vertices.size() <= MAX_VERTICES_WITHOUT_INDEX) return ERR_SUCCESS;
    m_verticesOfEdge.emplace();
    for (int i = 0; i < m_vertices.size(); ++i) {
      for (PntOnEdge const& pnt : m_vertices[i].m_pntsOnEdges) {
        if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
        (*m_verticesOfEdge)[pnt.m_pEdge].insert(i);
      }
    }
    return ERR_SUCCESS;
  }

  Err divideEdgesAt(int vertexIdx) {
    // A copy: the vertex gains entries for the pieces, which end there.
    Arr<PntOnEdge> const pnts = m_vertices[vertexIdx].m_pntsOnEdges;
    for (PntOnEdge const& pnt : pnts) {
      // A vertex at an end of the edge needs no cut there. Its entry stays as it is.
      if (isEndpointOfEdge(m_vertices[vertexIdx].m_pnt, pnt.m_pEdge, m_eps) != NOT_AN_ENDPOINT) continue;
      if (divide(vertexIdx, pnt)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  struct Pieces {
    Edge *m_first = nullptr, *m_second = nullptr;
  };

  Err divide(int vertexIdx, PntOnEdge const& pnt) {
    EdgeHist hist1, hist2;
    bool firstKeepsEdge = false;
    // Without a generator firstKeepsEdge stays false, and the split is asked for two new pieces
    // instead of letting the edge live on as the first.
    if (m_histGen) m_histGen->getHists(pnt.m_pEdge->getTag(), &firstKeepsEdge, &hist1, &hist2);
    EdgeDivision division{pnt.m_pEdge, {}, pnt.m_pEdge->is3DArc(), {}};
    // The points must be saved before the split, which shortens the edge when it lives on as the
    // first piece. Otherwise the old edge keeps its own points and none are stored.
    if (m_divisions && firstKeepsEdge) pnt.m_pEdge->getEdgePnts(&division.m_pnts);
    Pieces pieces;
    if (pnt.m_pEdge->split(pnt.m_edgeParam, pnt.m_edgePnt, m_geom, &pieces.m_first, &pieces.m_second, m_copyTag,
                           firstKeepsEdge, m_histGen && !firstKeepsEdge ? &hist1 : nullptr,
                           m_histGen ? &hist2 : nullptr)) {
      return ERR_FAILURE;
    }
    if (m_newEdges) m_newEdges->insert({pieces.m_first, pieces.m_second});
    if (m_divisions) {
      division.m_pieces[0] = pieces.m_first;
      division.m_pieces[1] = pieces.m_second;
      m_divisions->append(division);
    }
    // The point comes from the copy made in divideEdgesAt, so it still holds the old edge and
    // parameter after this call has rewritten the vertex's own entries. updateOthers needs both.
    updateSplittingVertexInfo(vertexIdx, pnt.m_pEdge, pieces);
    return updateOthers(vertexIdx, pnt, pieces);
  }

  void updateSplittingVertexInfo(int vertexIdx, Edge const* edge, Pieces const& pieces) {
    Arr<PntOnEdge>& pnts = m_vertices[vertexIdx].m_pntsOnEdges;
    // The count is taken before the loop, so the entries appended for second pieces aren't
    // visited. The vertex becomes the end of the first piece, parameter 1, and the start of the
    // second, parameter 0.
    for (int i = 0, n = pnts.size(); i < n; ++i) {
      if (pnts[i].m_pEdge != edge) continue;
      EdgePnt const edgePnt = pnts[i].m_edgePnt;
      pnts[i] = PntOnEdge(pieces.m_first, 1, edgePnt);
      pnts.append(PntOnEdge(pieces.m_second, 0, edgePnt));
    }
    noteVertexOn(pieces.m_first, vertexIdx);
    noteVertexOn(pieces.m_second, vertexIdx);
  }

  Err updateOthers(int vertexIdx, PntOnEdge const& pnt, Pieces const& pieces) {
    if (!m_verticesOfEdge) {
      for (int k = 0; k < m_vertices.size(); ++k)
        if (k != vertexIdx && updateOtherVertexInfoForSplit(k, vertexIdx, pnt, pieces)) return ERR_FAILURE;
      return ERR_SUCCESS;
    }
    // A copy: the edge may live on as the first piece, whose set changes.
    std::set<int> const others = (*m_verticesOfEdge)[pnt.m_pEdge];
    for (int k : others)
      if (k != vertexIdx && updateOtherVertexInfoForSplit(k, vertexIdx, pnt, pieces)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  Err updateOtherVertexInfoForSplit(int otherIdx, int vertexIdx, PntOnEdge const& cut, Pieces const& pieces) {
    VertexInfo2d& other = m_vertices[otherIdx];
    for (PntOnEdge& pnt : other.m_pntsOnEdges) {
      // The map only grows: when the edge lives on as the first piece, a vertex that moved to the
      // second is still listed under it. This test passes over such leftovers.
      if (pnt.m_pEdge != cut.m_pEdge) continue;
      // Two vertices this close on one edge would leave a piece of almost no length, so they
      // should have been merged when they were gathered.
      if (vecDistSqr(other.m_pnt, m_vertices[vertexIdx].m_pnt) <= m_eps * m_eps) {
        return A_FAIL(ERR_FAILURE, 5, "Internal error: nearly coincident VertexInfo2ds.");
      }
      double const s = pnt.m_edgeParam, t = cut.m_edgeParam;
      pnt.m_pEdge = s < t ? pieces.m_first : pieces.m_second;
      // Rescales the parameter to the piece. With a cut at t = 0.4, a vertex at s = 0.1 goes to
      // 0.1 / 0.4 = 0.25 on the first piece, one at s = 0.7 to 0.3 / 0.6 = 0.5 on the second.
      pnt.m_edgeParam = s < t ? s / t : (s - t) / (1 - t);
      noteVertexOn(pnt.m_pEdge, otherIdx);
    }
    return ERR_SUCCESS;
  }

  void noteVertexOn(Edge const* edge, int vertexIdx) {
    if (m_verticesOfEdge) (*m_verticesOfEdge)[edge].insert(vertexIdx);
  }

  Arr<VertexInfo2d>& m_vertices;
  double m_eps;
  Geometry* m_geom;
  HistForSplitEdgeGenerator* m_histGen;
  bool m_copyTag;
  crs::Set<Edge*>* m_newEdges;
  Arr<EdgeDivision>* m_divisions;
  std::optional<std::unordered_map<Edge const*, std::set<int>>> m_verticesOfEdge;  // only for many vertices
};

}

Err splitEdgesAtVertices(Arr<VertexInfo2d>& vertexInfos, TessEpsCntrl const& tols, Geometry* geometry,
                         HistForSplitEdgeGenerator* histGen, bool copyTag, crs::Set<Edge*>* newEdges,
                         AProgressCtrl* progress, Arr<EdgeDivision>* divisions) {
  if (!geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to splitEdgesAtVertices.");
  EdgeDivider divider(vertexInfos, tols.getVertexEps(), geometry, histGen, copyTag, newEdges, divisions);
  if (divider.indexVertices()) return ERR_FAILURE;
  if (progress) {
    progress->setRange(0, vertexInfos.size());
    progress->setPos(0, 0);
  }
  for (int i = 0; i < vertexInfos.size(); ++i) {
    if (progress) {
      // A stop falls between two vertices, so the records match the edges, but cuts already made
      // remain. The caller can take them back with the divisions.
      if (progress->shouldStop()) return ERR_STOPPED;
      progress->advance(1, 0);
    }
    if (divider.divideEdgesAt(i)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

static void undo(EdgeDivision const& division, Geometry* geometry) {
  Edge* const edge = division.m_edge;
  bool const isFirstPiece = division.m_pieces[0] == edge;
  for (int side : {0, 1}) {
    Face* const face = edge->getFace(side);
    // A seam stands in one ring, through side 0.
    if (!face || edge->getSide(face) != side || !division.m_pieces[1]->m_next[side]) continue;
    // The old edge goes in before the first piece while that piece still marks the place in the
    // loop; only then are the pieces taken out. An edge that is its own first piece never left the
    // loop, so just the second piece goes.
    if (!isFirstPiece) edge->insertBefore(division.m_pieces[0], face, /*updateEnvelopes=*/false);
    for (Edge* piece : division.m_pieces)
      if (piece != edge) piece->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  }
  if (isFirstPiece) {
    edge->setEdgePnts(division.m_pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(division.m_isArc);
  }
  for (Edge* piece : division.m_pieces) {
    if (piece == edge) continue;
    if (piece->getTag() == edge->getTag()) piece->setTag(-1);  // it goes on to lead to the edge
    geometry->removeEdge(piece);
  }
}

void undoEdgeDivisions(Arr<EdgeDivision> const& divisions, Geometry* geometry) {
  // Backwards, because a piece may have been divided again. If A became B and C, and then C became
  // D and E, C must be back in its loop before A can replace B and C.
  for (int i = divisions.size() - 1; i >= 0; --i) undo(divisions[i], geometry);
}
