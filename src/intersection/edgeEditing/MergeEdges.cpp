/*
 * Joins runs of edges that separate the same two faces into single edges and relinks the loops on
 * both sides. For one run the ends are checked, the run is walked and tested, its points are
 * gathered into a new edge, and only then do the rings change. For whole faces a first pass notes
 * the vertices inside the runs and counts the edge ends there. A second pass finds the runs again,
 * cuts them where a boundary touches itself and merges each remaining part of two or more edges.
 */
#include "intersection/edgeEditing/MergeEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/surfaceSurface/IntersectionSpacing.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "EdgeUtils";

static constexpr int MAX_CHAIN_LENGTH = 100000;

namespace {

// Makes one edge of a run of edges between the same two faces. The other face may be missing.
class ChainMerger {
 public:
  // The other face and the side come from the first edge alone. checkEnds has to pass before merge
  // is called, because merge uses m_side as an array index and a side below 0 would be out of
  // range.
  ChainMerger(Geometry* geom, Face* face, Edge* firstEdge, Edge* lastEdge, Surface const* otherSurf)
      : m_geom(geom),
        m_face(face),
        m_otherFace(firstEdge->getOtherFace(face)),
        m_otherSurf(otherSurf),
        m_firstEdge(firstEdge),
        m_lastEdge(lastEdge),
        m_side(firstEdge->getSide(face)) {}

  Err checkEnds() const {
    if (!m_otherFace && !m_otherSurf) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input pOtherSurf must be supplied for one-sided edges.");
    }
    if (m_side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input pFirstEdge does not lie on input face.");
    if (m_lastEdge->getSide(m_face) < 0) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input pLastEdge does not lie on input face.");
    }
    // One-sided edges skip this test, but collectChain still compares the other face of each edge
    // in the run with null.
    if (m_otherFace && m_lastEdge->getOtherFace(m_face) != m_otherFace) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Faces of input edges do not match.");
    }
    return ERR_SUCCESS;
  }

  Err merge(bool removeOldEdges, bool recomputeOtherSide, Edge** newEdge) {
    // If the first and the last edge have no points but their ends, the merged edge gets two
    // points as well and the vertices in between drop out.
    bool const hasTwoPnts = m_firstEdge->numPnts() <= 2 && m_lastEdge->numPnts() <= 2;
    if (hasTwoPnts && m_firstEdge->is3DArc() && m_lastEdge->is3DArc()) {
      return A_FAIL(ERR_FAILURE, 5, "Edge is marked as a 3D arc but it has only two EdgePnts.");
    }
    EdgeHist const hist(MergedEdge, m_firstEdge->getTag(), -1, -1);
    Face* const faces[2] = {m_face, m_otherFace};
    // The face keeps the side it has on the first edge: with m_side 1 the other face, faces[1],
    // goes to side 0 and the face itself to side 1. Points are handed over in the order of the
    // face's loop whichever side that is, so flip has to follow the side.
    auto* const merged =
        new Edge(m_geom, &hist, faces[m_side], faces[1 - m_side], /*flip=*/m_side == 1, /*is3DArc=*/false);
    if (collectChain()) return ERR_FAILURE;
    if (hasTwoPnts ? setEndPnts(merged) : setAllPnts(merged, recomputeOtherSide)) return ERR_FAILURE;
    replaceChain(merged, removeOldEdges);
    if (newEdge) *newEdge = merged;
    return ERR_SUCCESS;
  }

 private:
  // All checks come before the first change to a ring.
  Err collectChain() {
    // Starts at the first edge and stops at the last, which may be the same edge; the run then has
    // one member.
    for (Edge* edge = m_firstEdge;; edge = edge->next(m_face)) {
      // A null link means that an open loop ended before the last edge came. Meeting the first
      // edge again means that the last edge stands in another loop.
      if (!edge || (edge == m_firstEdge && !m_chain.empty())) return failForBadChain();
      if (edge->getSide(m_face) < 0 || edge->getOtherFace(m_face) != m_otherFace) {
        return A_FAIL(ERR_FAILURE, 5, "Inconsistent input edge types for mergeTopologicallyEquivalentEdges");
      }
      // Links that circle without passing the first edge again would otherwise keep this walk
      // going for ever.
      if (m_chain.size() == MAX_CHAIN_LENGTH) {
        return A_FAIL(ERR_FAILURE, 5, "Possible infinite program loop in mergeTopologicallyEquivalentEdges.");
      }
      // In the other ring the chain runs backwards, without anything in between.
      if (hasOtherRing() && !m_chain.empty() && edge->next(m_otherFace) != m_chain.back()) return failForBadChain();
      m_chain.append(edge);
      if (edge == m_lastEdge) return ERR_SUCCESS;
    }
  }
  static Err failForBadChain() {
    return A_FAIL(ERR_FAILURE, 5, "Bad input or internal error in mergeTopologicallyEquivalentEdges");
  }

  // A seam has one face on both sides, but stands in its ring once.
  bool hasOtherRing() const { return m_otherFace && m_otherFace != m_face && m_firstEdge->m_next[1 - m_side]; }

  // Counted as the edge runs in the face's loop, with the sides of the merged edge.
  EdgePnt getPnt(Edge const* edge, int i) const {
    // Edges of one run may have the face on different sides. The swap puts the face's UV at index
    // m_side in every point, so that points of several edges can stand in one array.
    EdgePnt pnt = edge->getEdgePntAlongFaceLoop(m_face, i);
    if (edge->getSide(m_face) != m_side) pnt.swapSides();
    return pnt;
  }

  Err setEndPnts(Edge* merged) const {
    for (EdgePnt const& pnt : {getPnt(m_firstEdge, 0), getPnt(m_lastEdge, m_lastEdge->numPnts() - 1)}) {
      if (merged->addEdgePnt(pnt, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err setAllPnts(Edge* merged, bool recomputeOtherSide) const {
    Arr<EdgePnt> pnts, evenPnts;
    // The start is added once, then each edge gives its points from index 1, because its point 0
    // is the end of the edge before. Edges with 3, 2 and 4 points give 1 + 2 + 1 + 3 = 7 points.
    pnts.append(getPnt(m_firstEdge, 0));
    bool isArc = true;
    for (Edge const* edge : m_chain) {
      // One edge that is no arc is enough to make the merged edge none.
      isArc = isArc && edge->is3DArc();
      for (int i = 1; i < edge->numPnts(); ++i) pnts.append(getPnt(edge, i));
    }
    // Has to come before the spacing below, which works on the UV pairs of both surfaces and would
    // otherwise start from the old points of the other side.
    if (!m_otherFace && recomputeOtherSide && projectOntoOtherSurf(merged, pnts)) return ERR_FAILURE;

    Surface const* surfs[2];
    // The surfaces stand in the order of the merged edge's sides, as the UVs in each point do. The
    // side without a face takes m_otherSurf.
    for (int side : {0, 1}) surfs[side] = merged->getFace(side) ? merged->getFace(side)->getSurface() : m_otherSurf;
    if (!surfs[0] || !surfs[1]) {
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency in mergeTopologicallyEquivalentEdges.");
    }
    if (uniformizeSurfIntPnts(surfs[0], surfs[1], pnts, &evenPnts, /*adjustCount=*/false, /*noRefine=*/false)) {
      return ERR_FAILURE;
    }
    merged->setEdgePnts(evenPnts, /*updateEnvelopes=*/false);
    merged->set3DArc(isArc);
    return ERR_SUCCESS;
  }

  // Recomputing points needs a face on that side, so a temporary one is put around a copy of the
  // surface. The face takes over the copy, hence the release.
  Err projectOntoOtherSurf(Edge* merged, Arr<EdgePnt>& pnts) const {
    Owner<Surface> surface = m_otherSurf->copy(/*copyEnvelope=*/false);
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Cannot create temporary face.");
    Face face(/*hist=*/nullptr, surface.release(), /*geom=*/nullptr, /*normalFlipped=*/false);
    merged->setFace(1 - m_side, &face);
    merged->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    Err const err = merged->recomputePntsForFace(1 - m_side, /*reverseParam=*/false, /*curve=*/nullptr);
    // Done before the error is looked at: the temporary face dies with this method, and the merged
    // edge must not keep a pointer to it.
    merged->setFace(1 - m_side, nullptr);
    merged->getEdgePnts(&pnts);
    return err;
  }

  // The merged edge is linked in while the chain still stands in the rings, since the chain's
  // neighbours mark the place. mergeTopologicallyEquivalentEdges has turned whole loops away, so
  // the edge before the chain is not part of it.
  void replaceChain(Edge* merged, bool removeOldEdges) {
    // The merged edge goes behind the edge before the chain, even where that is the last one of its loop and the chain stood
    // at the front.
    if (Edge* const before = m_firstEdge->prev(m_face)) {
      merged->insertAfter(before, m_face, /*updateEnvelopes=*/false);
    } else {
      merged->insertBefore(m_firstEdge, m_face, /*updateEnvelopes=*/false);
    }
    // Asked once, before the removals, because the answer depends on a link of the first edge.
    bool const isInOtherRing = hasOtherRing();
    if (isInOtherRing) {
      // The other ring passes the chain from the last edge to the first, so what follows the first
      // edge there lies behind the whole chain. If that is the last edge again, the chain fills
      // this ring and has no neighbour to go by.
      Edge* const after = m_firstEdge->next(m_otherFace);
      if (after && after != m_lastEdge) {
        merged->insertBefore(after, m_otherFace, /*updateEnvelopes=*/false);
      } else {
        merged->insertAfter(m_firstEdge, m_otherFace, /*updateEnvelopes=*/false);
      }
    }
    for (Edge* edge : m_chain) {
      // Envelopes are left alone by the insertions and the earlier removals. The last removal
      // updates them, when both rings have their final edges.
      bool const updateEnvelopes = edge == m_lastEdge;
      edge->removeFromLoop(m_face, updateEnvelopes);
      if (isInOtherRing) edge->removeFromLoop(m_otherFace, updateEnvelopes);
      // Without removal the old edges stay in the geometry, though in no loop of these two faces.
      if (removeOldEdges) m_geom->removeEdge(edge);
    }
  }

  Geometry* m_geom;
  Face* m_face;
  // Null for one-sided edges; m_otherSurf is used only then.
  Face* m_otherFace;
  Surface const* m_otherSurf;
  Edge* m_firstEdge;
  Edge* m_lastEdge;
  int m_side;  // of the face on the first edge and on the merged one
  Arr<Edge*> m_chain;
};

}

Err mergeTopologicallyEquivalentEdges(Geometry* geom, Face* face, Edge* firstEdge, Edge* lastEdge, bool removeOldEdges,
                                      Surface const* otherSurf, bool recomputeOtherSide, Edge** newEdge) {
  // Stays null on failure and for a whole loop, so success alone does not promise a new edge.
  if (newEdge) *newEdge = nullptr;
  if (!geom || !face || !firstEdge || !lastEdge) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeTopologicallyEquivalentEdges.");
  }
  // Such a run has no edge outside it that could fix where the merged edge begins and ends. A
  // single closed edge, followed by itself, counts as a whole loop too.
  bool const isWholeLoop = lastEdge->next(face) == firstEdge;
  if (isWholeLoop) return ERR_SUCCESS;
  ChainMerger merger(geom, face, firstEdge, lastEdge, otherSurf);
  if (Err err = merger.checkEnds()) return err;
  return merger.merge(removeOldEdges, recomputeOtherSide, newEdge);
}

namespace {

using EdgeChain = std::pair<Edge const*, Edge const*>;

// Vertices within chains at which the boundary of a face touches itself: besides the two edges there it has others.
class TouchedVertices {
 public:
  void collect(Arr<EdgeChain> const& chains, Face const* face) {
    // Takes the start of each edge but the first, thus the vertices inside the run: three edges
    // give two. The outer ends stay in any case.
    for (auto const& [first, last] : chains)
      for (Edge const* edge = first; edge != last;) {
        edge = edge->next(face);
        XYZ const start = getStart(edge, face);
        // The same vertex can come up again, for instance when the run is found from the face on
        // its other side. It must keep its first number.
        if (m_vertices.find(start) >= 0) continue;
        m_vertices.add(start, m_numVertices++);
      }
  }

  // Needs all vertices collected beforehand, as ends at unknown places are not counted. It goes
  // through all active edges once, however many faces are handled.
  void countEnds(Geometry const& geom) {
    if (!m_numVertices) return;
    Arr<Edge const*> edges;
    geom.getEdges(edges, /*activeOnly=*/true);
    for (Edge const* edge : edges)
      for (int i : {0, edge->numPnts() - 1}) {
        XYZ end;
        int const vertex = edge->getEdgePntXyz(i, end) ? -1 : m_vertices.find(end);
        if (vertex < 0) continue;
        // Where a boundary just passes through, two edges end and the face counts 2. Another pass
        // through the same vertex makes it 4. A seam has the face on both sides and adds 2 per
        // end, so two seam edges meeting also give 4 and stay apart.
        for (int side : {0, 1}) ++m_numEnds[{vertex, edge->getFace(side)}];
      }
  }

  bool isAtStartOf(Edge const* edge, Face const* face) const {
    int const vertex = m_vertices.find(getStart(edge, face));
    return touches(vertex, face) || touches(vertex, edge->getOtherFace(face));
  }

 private:
  static XYZ getStart(Edge const* edge, Face const* face) {
    XYZ start;
    (void)edge->evalxyz(0, face, start, /*d1=*/nullptr, /*d2=*/nullptr);
    return start;
  }

  // An unknown vertex is -1, which is never a key of the counts, so it does not touch. Ends
  // without a face are counted under null but ruled out here.
  bool touches(int vertex, Face const* face) const {
    auto const ends = m_numEnds.find({vertex, face});
    return face && ends != m_numEnds.end() && ends->second > 2;
  }

  PointFinder m_vertices{DOUBLE_EPS};
  int m_numVertices = 0;
  crs::Map<std::pair<int, Face const*>, int> m_numEnds;  // at a vertex, of the edges of a face
};

// The parts between vertices that have to stay. A whole loop stays as it is.
void splitChain(EdgeChain const& chain, Face const* face, TouchedVertices const& touched, Arr<EdgeChain>* parts) {
  auto const [first, last] = chain;
  if (last->next(face) == first) return;
  // With edges A, B, C, D and a touched vertex at the start of C the parts are A to B and C to D.
  // If it is at the start of B, A stands alone and is dropped, and B to D remains.
  Edge const* start = first;
  for (Edge const *edge = first, *next; edge != last; edge = next) {
    next = edge->next(face);
    if (!touched.isAtStartOf(next, face)) continue;
    if (start != edge) parts->append({start, edge});
    start = next;
  }
  if (start != last) parts->append({start, last});
}

}

Err mergeTopologicallyEquivalentEdgesOfFace(Geometry* geom, Face* face) {
  Arr<Face*> faces;
  faces.append(face);
  return mergeTopologicallyEquivalentEdgesOfFaces(geom, faces);
}

Err mergeTopologicallyEquivalentEdgesOfFaces(Geometry* geom, Arr<Face*> const& faces) {
  Arr<EdgeChain> chains, parts;
  TouchedVertices touched;
  for (Face const* face : faces) {
    // Every face is checked in this pass, before the first loop is changed.
    if (!geom || !face || !face->isActive()) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeTopologicallyEquivalentEdgesOfFace.");
    }
    if (findCoincidentEdgeChains(face, geom->getTessEpsCntrl(), /*test=*/nullptr, &chains)) return ERR_FAILURE;
    touched.collect(chains, face);
  }
  // The counts hold through all merges below: a merged edge keeps the outer ends of its run, and
  // only vertices inside the run disappear.
  touched.countEnds(*geom);
  for (Face* face : faces) {
    // Some are gone, as chains of a face before this one.
    if (findCoincidentEdgeChains(face, geom->getTessEpsCntrl(), /*test=*/nullptr, &chains)) return ERR_FAILURE;
    parts.clear();
    for (EdgeChain const& chain : chains) splitChain(chain, face, touched, &parts);
    for (auto const& [first, last] : parts) {
      Err const err = mergeTopologicallyEquivalentEdges(geom, face, const_cast<Edge*>(first), const_cast<Edge*>(last),
                                                        /*removeOldEdges=*/false, /*otherSurf=*/nullptr,
                                                        /*recomputeOtherSide=*/false);
      // The edges were chosen here and not by the caller, so bad arguments are passed on as a
      // plain failure. Runs merged before this one stay merged.
      if (err) return err == ERR_BAD_ARGUMENTS ? ERR_FAILURE : ERR_TOPOLOGY;
    }
  }
  return ERR_SUCCESS;
}
