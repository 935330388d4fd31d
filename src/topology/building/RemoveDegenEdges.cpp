// Slits in faces: pairs of edges between the same two faces that lie on each other.
#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

Err Geometry::findAndRemoveDegenEdges(Face* face, EdgeIntersectionCheckOptions const& options) {
  auto const remove = [this](EdgeLoop*(&loops)[2], Edge*(&edges)[2]) {
    if (m_pCurGeomGenerator) m_pCurGeomGenerator->onDegenerateEdgesDetected();
    return removeDegenEdges(loops, edges);
  };

  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (EdgeLoop* other = loop->nextLoop(); other;) {
      if (loop->isOpen() || other->isOpen()) {
        return A_FAIL(ERR_FAILURE, 5, "Open EdgeLoop found in findAndRemoveDegenEdges.");
      }
      Edge* edges[2];
      if (!other->foundDegenEdges(loop, m_tessEpsCntrl, options, &edges[1], &edges[0])) {
        other = other->nextLoop();
        continue;
      }
      EdgeLoop* loops[2] = {loop, other};
      if (remove(loops, edges)) return ERR_FAILURE;
      if (!loops[0]) return findAndRemoveDegenEdges(face, options);  // both loops are gone
      other = loop->nextLoop();
    }
  }

  // A loop that is split off comes at the end of the chain, and has its turn there.
  for (EdgeLoop* loop = face->getFirstLoop(); loop;) {
    EdgeLoop* const next = loop->nextLoop();
    EdgeLoop* loops[2] = {loop, loop};
    Edge* edges[2];
    if (loop->foundDegenEdges(m_tessEpsCntrl, options, &edges[0], &edges[1]) && remove(loops, edges)) {
      return ERR_FAILURE;
    }
    loop = loops[0] ? loops[0]->nextLoop() : next;
  }
  return ERR_SUCCESS;
}

// Making the two edges equally long

namespace {

double getLengthOnFace(Edge const* edge, Face const* face) {
  int const side = edge->getSide(face);
  UV ends[2];
  for (int end : {0, 1}) edge->getEndUV(side, end, ends[end]);
  return vecDist2d(ends[0], ends[1]);
}

// A stretch of an edge between two places on it, which become its ends.
class StretchOfEdge {
 public:
  // Where the short edge lies on the long one. Around each face they run in opposite directions.
  Err init(Edge* longEdge, Edge const* shortEdge, Face const* face, Face const* otherFace) {
    m_edge = longEdge;
    for (int end : {0, 1}) {
      m_pnts[end] = EdgePnt();
      for (Face const* onFace : {face, otherFace}) {
        if (!onFace) continue;
        UV uv;
        shortEdge->getEndUV(shortEdge->getSide(onFace), onFace == face ? end : 1 - end, uv);
        m_pnts[end].set(longEdge->getSide(onFace), uv);
      }
      m_params[end] = 0.5;
      if (longEdge->projectUVPnt(face, m_pnts[end][longEdge->getSide(face)], &m_params[end], /*dist=*/nullptr,
                                 /*cache=*/nullptr)) {
        return A_FAIL(ERR_FAILURE, 5, "unable to compute edge parameter - should not happen");
      }
    }
    if (m_params[1] < m_params[0]) {
      std::swap(m_params[0], m_params[1]);
      std::swap(m_pnts[0], m_pnts[1]);
    }
    return ERR_SUCCESS;
  }

  // Null when nothing lies between the places.
  Err cutOut(Geometry* geom, Edge** stretch) {
    *stretch = nullptr;
    Edge *before, *rest, *after;
    if (Err const err = split(m_edge, m_params[0], m_pnts[0], geom, &before, &rest)) return err;
    if (!rest) return ERR_SUCCESS;
    double const param = (m_params[1] - m_params[0]) / (1 - m_params[0]);
    return split(rest, param, m_pnts[1], geom, stretch, &after);
  }

 private:
  // At an end of the edge there is nothing to split, and one of the parts is null.
  static Err split(Edge* edge, double param, EdgePnt const& pnt, Geometry* geom, Edge** before, Edge** after) {
    *before = *after = nullptr;
    if (param < DOUBLE_EPS) {
      *after = edge;
    } else if (param > 1 - DOUBLE_EPS) {
      *before = edge;
    } else {
      return edge->split(param, pnt, geom, before, after, /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                         /*hist1=*/nullptr, /*hist2=*/nullptr);
    }
    return ERR_SUCCESS;
  }

  Edge* m_edge;
  EdgePnt m_pnts[2];
  double m_params[2];
};

}

Err Geometry::removeDegenEdges(EdgeLoop* loops[2], Edge* edges[2]) {
  if (!m_pCurGeomGenerator) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No GeomGenerator for Geometry::removeDegenEdges.");
  }
  Face* const face = loops[0]->getFace();
  Face* const otherFace = edges[0]->getOtherFace(face);
  bool const areStraightHere =
      edges[0]->lineOnFace(edges[0]->getSide(face)) && edges[1]->lineOnFace(edges[1]->getSide(face));
  Face const* const measuringFace = areStraightHere || !otherFace ? face : otherFace;
  int const longIdx =
      getLengthOnFace(edges[0], measuringFace) > getLengthOnFace(edges[1], measuringFace) + DOUBLE_EPS ? 0 : 1;

  StretchOfEdge stretch;
  Edge* middle = nullptr;
  Err err = stretch.init(edges[longIdx], edges[1 - longIdx], face, otherFace);
  if (!err) err = stretch.cutOut(this, &middle);
  if (err) {
    return A_FAIL(err, 8, "should not have failed trying to split edges - leaving possible corrupt geometry");
  }
  if (!middle) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Geometry::removeDegenEdges.");
  edges[longIdx] = middle;
  removeCoincidentEdges(loops, edges);
  return ERR_SUCCESS;
}

// Taking the edges out of the loops

namespace {

// The rings around one face from which two edges go that lie on each other. What ran into one of them goes on behind the
// other.
class RingsWithoutPair {
 public:
  RingsWithoutPair(Face* face, Edge* const (&edges)[2]) : m_face(face), m_edges{edges[0], edges[1]} {
    for (int i : {0, 1}) {
      m_before[i] = edges[i]->prev(face);
      m_after[i] = edges[i]->next(face);
    }
    m_loops[0] = edges[0]->getLoop(face);
    m_loops[1] = edges[1]->getLoop(face);
  }

  // One ring becomes two, and two become one; so the second loop is new, or gone and null. Where the edges were neighbours
  // there is still one ring, or nothing is left and both loops are null.
  //
  // lead: the first loop starts with what came before that edge, a new one with what came behind it.
  void close(int lead, EdgeLoop* (&loops)[2]) {
    for (Edge* edge : m_edges) edge->removeFromLoop(m_face, /*updateFaceEnvelope=*/true);
    bool const wasOneLoop = m_loops[0] == m_loops[1];
    bool const wereNeighbours = isInPair(m_before[0]) || isInPair(m_after[0]);
    m_loops[0]->removeFromLoop();
    if (!wasOneLoop) absorbSecondLoop();
    for (int i : {0, 1}) {
      if (!isInPair(m_before[i])) link(m_before[i], findFollower(i));
    }

    Edge* const start = isInPair(m_before[lead]) ? m_before[1 - lead] : m_before[lead];
    if (isInPair(start)) {
      m_face->deleteLoop(m_loops[0]);
      m_loops[0] = m_loops[1] = nullptr;
    } else {
      (void)start->insertLoop(m_loops[0]);
      if (wasOneLoop && !wereNeighbours) {
        m_loops[1] = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
        (void)m_after[lead]->insertLoop(m_loops[1]);
        for (EdgeLoop* loop : m_loops) loop->updateEnvelope();
      }
    }
    std::copy_n(m_loops, 2, loops);
  }

 private:
  bool isInPair(Edge const* edge) const { return edge == m_edges[0] || edge == m_edges[1]; }

  void absorbSecondLoop() {
    m_loops[1]->removeFromLoop();
    if (Envelope const* const envelope = m_loops[1]->GEdgeLoop::getEnvelope()) m_loops[0]->addEnvToEnvelope(*envelope);
    m_face->deleteLoop(m_loops[1]);
    m_loops[1] = nullptr;
  }

  Edge* findFollower(int i) const {
    Edge* follower = m_after[1 - i];
    while (isInPair(follower)) follower = m_after[follower == m_edges[0] ? 1 : 0];
    return follower;
  }

  void link(Edge* before, Edge* after) const {
    before->setNext(after, m_face);
    after->setPrev(before, m_face);
  }

  Face* m_face;
  Edge* const m_edges[2];
  Edge *m_before[2], *m_after[2];
  EdgeLoop* m_loops[2];
};

}

void Geometry::removeCoincidentEdges(EdgeLoop* loops[2], Edge* edges[2]) {
  Face* const face = loops[0]->getFace();
  Face* const otherFace = edges[0]->getOtherFace(face);
  Edge* const pair[2] = {edges[0], edges[1]};
  EdgeLoop* changed[2];
  RingsWithoutPair(face, pair).close(/*lead=*/0, changed);
  std::copy_n(changed, 2, loops);
  bool const isLinkedThere =
      otherFace && otherFace != face && pair[0]->getLoop(otherFace) && pair[1]->getLoop(otherFace);
  if (isLinkedThere) RingsWithoutPair(otherFace, pair).close(/*lead=*/1, changed);
  edges[0] = edges[1] = nullptr;
}
