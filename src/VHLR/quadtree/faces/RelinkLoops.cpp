// The loops of a wire.

#include <algorithm>

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/faces/LoopNesting.h"
#include "VHLR/quadtree/faces/RelinkWire.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/Orientation.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// Angles

double directionAngle(double const dir[2]) {
  if (std::fabs(dir[0]) <= DOUBLE_EPS && std::fabs(dir[1]) <= DOUBLE_EPS)
    return A_FAIL(0, 8, "Invalid parameters to calculate angle between.");
  double const angle = std::atan2(dir[1], dir[0]);
  return angle < 0 ? angle + TWO_PI : angle;
}

static double& getAngleAt(RelinkLink& link, RelinkVertex const* vertex) {
  return vertex == link.m_from ? link.m_angleAtFrom : link.m_angleAtTo;
}

void RelinkWire::computeLinkAngles() {
  A_REQUIRE(m_face->getSurface());
  for (int i = 0; i < m_vertices.size(); ++i) {
    RelinkVertex const* const vertex = m_vertices[i];
    if (vertex->m_links.size() < 3) continue;
    for (RelinkLink* link : vertex->m_links) {
      XYZ const dir = link->getOtherEnd(vertex)->m_pnt - vertex->m_pnt;
      getAngleAt(*link, vertex) = directionAngle(dir);
    }
  }
}

void RelinkWireParametric::computeLinkAngles() {
  A_REQUIRE(m_face->getSurface());
  for (int i = 0; i < m_vertices.size(); ++i) {
    RelinkVertex const* const vertex = m_vertices[i];
    if (vertex->m_links.size() < 3) continue;
    for (RelinkLink* link : vertex->m_links) {
      A_REQUIRE(!link->isDead());
      RelinkSequence const* const sequence = link->m_forward ? link->m_forward : link->m_backward;
      Edge const* const edge = static_cast<RelinkEdgeSequence const*>(sequence)->m_edge;
      int const side = edge->getSide(m_face);
      double const step = 1.0 / (edge->numPnts() - 1);
      bool const isAtFrom = vertex == link->m_from;
      double here[2], next[2], dir[2] = {0, 0};
      if (edge->evalUVAlongFaceLoop(isAtFrom ? 0 : 1, side, here) ||
          edge->evalUVAlongFaceLoop(isAtFrom ? step : 1 - step, side, next)) {
        A_WARN(8, "Error in method evalUVAlongFaceLoop was found.");
      } else {
        vecSub2d(next, here, dir);
      }
      getAngleAt(*link, vertex) = directionAngle(dir);
    }
  }
}

bool RelinkWire::isReversed() const { return false; }
bool RelinkWireParametric::isReversed() const { return isFaceAgainstParameters(m_face); }

// Tracing

RelinkLink* RelinkWire::findStartLink(RelinkVertex** start) {
  while (m_scanCursor < m_links.size()) {
    RelinkLink* const link = m_links[m_scanCursor];
    // A link with both sequences starts a second loop.
    if (!link->m_forward || !link->m_backward) ++m_scanCursor;
    if (link->isDead()) continue;
    *start = (link->m_forward != nullptr) != isReversed() ? link->m_to : link->m_from;
    return link;
  }
  return nullptr;
}

namespace {

// One walk over the wire. At each vertex it takes the next link clockwise, so that it stays on the boundary of one region.
class LoopWalk {
 public:
  explicit LoopWalk(bool reversed) : m_reversed(reversed) {}

  void run(RelinkLink* startLink, RelinkVertex* start) {
    RelinkLink* link = startLink;
    RelinkVertex* vertex = start;
    do {
      if (link->m_isVisited) {
        m_first = findLast(link) + 1;
        m_closingLink = link;
        break;
      }
      A_REQUIRE(!link->isDead());
      bool const wantsForward = (vertex == link->m_to) != m_reversed;
      RelinkSequence* const wanted = wantsForward ? link->m_forward : link->m_backward;
      m_links.append(link);
      m_sequences.append(wanted ? wanted : wantsForward ? link->m_backward : link->m_forward);
      link->m_isVisited = true;

      link = findNextLink(link, vertex);
      if (!link) {
        m_isStuck = true;
        break;
      }
      vertex = link->getOtherEnd(vertex);
      if (link == startLink && vertex != start) {  // it comes back over the start link
        m_first = 1;
        m_closingLink = link;
      }
    } while (link != startLink);
    for (RelinkLink* visited : m_links) visited->m_isVisited = false;
  }

  bool isLoop() const { return !m_isStuck && m_links.size() - m_first >= 3; }
  RelinkLink* getClosingLink() const { return m_closingLink; }

  // Uses the sequences up. Links that follow each other with one source go into one group.
  void takeGroups(Arr<RelinkSequence*>& sequences, Arr<RelinkWire::Chain>& chains) {
    int const end = m_links.size();
    RelinkSequence const* source = m_sequences.back();
    int start = m_first;
    while (start < end && m_sequences[start]->hasSameSource(*source)) ++start;
    if (start == end) start = m_first;

    RelinkLink const* before = start > m_first ? m_links[start - 1] : m_links.back();
    for (int k = 0; k < end - m_first; ++k) {
      int const i = m_first + (start - m_first + k) % (end - m_first);
      RelinkLink* const link = m_links[i];
      RelinkSequence* const sequence = m_sequences[i];
      (link->m_forward == sequence ? link->m_forward : link->m_backward) = nullptr;
      if (link->isDead()) link->kill();

      bool const isFromShared = link->m_from == before->m_from || link->m_from == before->m_to;
      if (k == 0 || !sequence->hasSameSource(*source)) {
        source = sequence;
        sequences.append(sequence);
        chains.extend().append(isFromShared ? link->m_from : link->m_to);
      }
      chains.back().append(isFromShared ? link->m_to : link->m_from);
      before = link;
    }
  }

 private:
  static RelinkLink* findNextLink(RelinkLink* link, RelinkVertex const* vertex) {
    Arr<RelinkLink*> const& links = vertex->m_links;
    if (links.size() == 2) return links[links[0] == link ? 1 : 0];
    double const angle = getAngleAt(*link, vertex);
    RelinkLink* best = nullptr;
    double bestTurn = 0;
    for (int i = links.size() - 1; i >= 0; --i) {
      if (links[i] == link || links[i]->isDead()) continue;
      double const otherAngle = getAngleAt(*links[i], vertex);
      double const turn = angle - otherAngle + (angle < otherAngle ? TWO_PI : 0);
      if (best && !(turn < bestTurn)) continue;
      best = links[i];
      bestTurn = turn;
    }
    return best;
  }

  int findLast(RelinkLink const* link) const {
    int i = m_links.size() - 1;
    while (i >= 0 && m_links[i] != link) --i;
    A_REQUIRE(i >= 0, i);
    return i;
  }

  bool const m_reversed;
  Arr<RelinkLink*> m_links;
  Arr<RelinkSequence*> m_sequences;     // one a link
  int m_first = 0;                      // the loop begins here
  RelinkLink* m_closingLink = nullptr;  // leads to the loop without being part of it
  bool m_isStuck = false;
};

}

bool RelinkWire::traceLoop(RelinkLink* startLink, RelinkVertex* start, Arr<RelinkSequence*>& sequences,
                           Arr<Chain>& chains) {
  LoopWalk walk(isReversed());
  walk.run(startLink, start);
  walk.takeGroups(sequences, chains);
  if (RelinkLink* const link = walk.getClosingLink()) {
    link->kill();
    pruneDanglingChain(link->m_from);
    pruneDanglingChain(link->m_to);
  }
  if (walk.isLoop()) return true;
  pruneAllDanglingChains();
  return false;
}

void RelinkWire::createLoops(FaceVHLR const& owner, Face* face, bool backFacing, bool perspective) {
  RelinkVertex* start;
  while (RelinkLink* const link = findStartLink(&start)) {
    Arr<RelinkSequence*> sequences;
    Arr<Chain> chains;
    if (traceLoop(link, start, sequences, chains)) createLoop(owner, face, backFacing, sequences, chains, perspective);
  }
}

// Loops of faces

static EdgeLoop* linkLoop(Face* face, Arr<Edge*> const& edges, bool reversed, EdgeLoop* nearEnd) {
  int const n = edges.size();
  for (int i = 0; i < n; ++i) {
    Edge* const next = edges[(i + 1) % n];
    (reversed ? next : edges[i])->setNext(reversed ? edges[i] : next, face);
    (reversed ? edges[i] : next)->setPrev(reversed ? next : edges[i], face);
  }
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false, nearEnd);
  (void)edges[0]->insertLoop(loop);
  return loop;
}

// Hidden, across a gap between two edges of a loop.
static Edge* makeGapEdge(Geometry* geom, Face* face, EdgePnt const& from, EdgePnt const& to) {
  Edge* const edge = new Edge(geom, /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  edge->setVisibleType(VT_HIDDEN);
  Arr<EdgePnt> pnts;
  pnts.append(from);
  pnts.append(to);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  return edge;
}

// The chords of an outline lie a little beside a curved face. Where they are seen at a small angle, its surface passes behind
// them far away from the face: no region may be judged by a place out there.
static bool isAstray(EdgeLoop& loop, Envelope const& whole) {
  UV inside;
  (void)loop.updateEnvelope();
  return !findAPointInsideLoopVHLR(&loop, inside, DOUBLE_EPS) && !whole.pntInside(inside, getDefaultTessTol());
}

static void keepOnFace(EdgeLoop& loop, Face const& face) {
  Envelope whole;
  if (face.isPlanar() || face.getEnvelope(&whole) || !isAstray(loop, whole)) return;
  for (EdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
    Edge& edge = *it.data();
    for (int i = 0; i < edge.numPnts(); ++i) {
      double* const uv = edge.getPnt(i)[0];
      for (int c : {0, 1}) uv[c] = std::clamp(uv[c], whole[0][c], whole[1][c]);
    }
  }
}

void RelinkWire::createLoop(FaceVHLR const& owner, Face* face, bool backFacing, Arr<RelinkSequence*> const& sequences,
                            Arr<Chain> const& chains, bool perspective) {
  Arr<Edge*> edges;
  int numSegments = 0;
  for (int i = 0; i < sequences.size(); ++i) {
    A_REQUIRE(chains[i].size() >= 2);
    Edge* const edge = RelinkSequence::createEdgeFromPoints(owner, m_geom, face, backFacing, chains[i], perspective);
    if (!edge) continue;
    edges.append(edge);
    numSegments += edge->numPnts() - 1;
  }
  if (numSegments < 3) {
    for (Edge* edge : edges) m_geom->removeEdge(edge);
    return;
  }

  Arr<Edge*> ring;
  for (int i = 0; i < edges.size(); ++i) {
    Edge const* const next = edges[(i + 1) % edges.size()];
    ring.append(edges[i]);
    XYZ end, start;
    (void)edges[i]->getEdgePntXyz(edges[i]->numPnts() - 1, /*side=*/0, end);
    (void)next->getEdgePntXyz(0, /*side=*/0, start);
    if (vecDist(end, start) >= getDefaultVertexEps())
      ring.append(makeGapEdge(m_geom, face, edges[i]->m_last, next->m_first));
  }
  EdgeLoop* const loop = linkLoop(face, ring, isReversed(), m_lastLoop);
  keepOnFace(*loop, *m_face);
  double const tol = getDefaultTessTol();
  if (tol * tol > std::fabs(loop->signedAreaOfPolygonWRTCoordSys()))
    (void)removeLoopFromFace(loop, m_geom);
  else
    m_lastLoop = loop;
}

void RelinkWireParametric::createLoop(FaceVHLR const&, Face* face, bool, Arr<RelinkSequence*> const& sequences,
                                      Arr<Chain> const&, bool) {
  if (sequences.empty()) return;
  Arr<Edge*> edges;
  for (RelinkSequence const* sequence : sequences)
    edges.append(static_cast<RelinkEdgeSequence const*>(sequence)->m_edge);
  m_lastLoop = linkLoop(face, edges, isReversed(), m_lastLoop);
}
