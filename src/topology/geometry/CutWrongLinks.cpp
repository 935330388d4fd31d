#include "topology/geometry/CutWrongLinks.h"

#include <algorithm>
#include <cmath>
#include <typeinfo>
#include <unordered_set>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

// What a sound envelope may leave out, in parameters and as a share of its size: vertices are moved within the tolerance.
constexpr double ENVELOPE_TOL = 1e-6, ENVELOPE_SLACK = 0.1;

// Sound loops go round their surface once, but neighbouring edges may be stored a turn or two apart.
constexpr double MOST_TURNS = 10;

enum Direction { FORWARD, BACKWARD };

// The link of a node in the ring of a face; null when the node doesn't belong there.
GEdgeBase** findLink(GEdgeBase* node, GFace const* face, Direction direction) {
  if (node->isLoop()) {
    auto* const loop = static_cast<GEdgeLoop*>(node);
    if (loop->m_pFace != face) return nullptr;
    return direction == FORWARD ? &loop->m_pNext : &loop->m_pPrev;
  }
  auto* const edge = static_cast<GEdge*>(node);
  int const side = edge->getSide(face);
  if (side < 0) return nullptr;
  return direction == FORWARD ? &edge->m_next[side] : &edge->m_prev[side];
}

class LinkCutter {
 public:
  void run(Geometry& geometry) {
    collectFaces(geometry);
    OwnerArr<Edge> const& edges = geometry.getEdgeList();
    for (int i = 0; i < edges.size(); ++i)
      if (edges[i]) addOutsideFaces(*edges[i]);
    for (GFace* face : m_faces) claimLoops(face);
    for (int i = 0; i < edges.size(); ++i)
      if (edges[i]) leaveUnknownFaces(*edges[i]);
    for (int i = 0; i < edges.size(); ++i)
      if (edges[i]) checkEdge(*edges[i]);
    for (GFace* face : m_faces) checkLoops(face);
    report();
  }

  void run(GFace* face) {
    if (!face->getSurface() && face->isActive()) {
      face->setInactive();
      ++m_numCut;
    }
    checkKinds(face);
    claimLoops(face);
    for (GEdgeLoop* loop = face->m_pFirstLoop; loop; loop = loop->m_pNextLoop)
      for (Direction const direction : {FORWARD, BACKWARD}) checkRing(loop, face, direction);
    report();
  }

 private:
  void report() const {
    if (m_numCut > 0) A_WARN(8, "Damaged body: %d wrong links or envelopes were mended.", m_numCut);
  }

  // A face may own regions, and damaged ones may own further faces.
  void collectFaces(Geometry const& geometry) {
    add(geometry.m_faces);
    for (int i = 0; i < m_faces.size(); ++i) {
      GFace* const face = m_faces[i];
      add(face->m_regions);
      checkKinds(face);
      if (face->getSurface()) m_usable.insert(face);
    }
  }

  void add(OwnerArr<GFace> const& faces) {
    for (int i = 0; i < faces.size(); ++i)
      if (faces[i]) m_faces.append(faces[i]);
  }

  static void checkKinds(GFace const* face) {
    for (GEdgeLoop const* loop = face->m_pFirstLoop; loop; loop = loop->m_pNextLoop)
      if (!loop->isKindOf(EdgeLoop::s_GetARunTimeClass())) throw std::bad_cast();
  }

  // A caller may keep a face for itself whose edges the body owns, and store both together. Some edges only lie on it.
  void addOutsideFaces(GEdge& edge) {
    for (GFace* face : edge.m_face) {
      if (!face || m_usable.count(face) || !belongsTo(edge, face)) continue;
      checkKinds(face);
      if (!face->getSurface()) continue;
      m_faces.append(face);
      m_usable.insert(face);
    }
  }

  // A loop belongs to the face that owns it.
  void claimLoops(GFace* face) {
    for (GEdgeLoop* loop = face->m_pFirstLoop; loop; loop = loop->m_pNextLoop) {
      if (loop->m_pFace == face) continue;
      leaveRing(loop, loop->m_pFace);
      loop->m_pFace = face;
    }
  }

  void leaveUnknownFaces(GEdge& edge) {
    for (GFace*& face : edge.m_face) {
      if (!face || m_usable.count(face)) continue;
      leaveRing(&edge, face);
      face = nullptr;
    }
  }

  // An edge that names a face of another body by mistake has links there, but none is answered.
  static bool belongsTo(GEdge& edge, GFace const* face) {
    GEdgeBase *const next = *findLink(&edge, face, FORWARD), *const previous = *findLink(&edge, face, BACKWARD);
    return (!next && !previous) || findAnswer(&edge, next, face, FORWARD) ||
           findAnswer(&edge, previous, face, BACKWARD);
  }

  // Cuts both ends of both links.
  void leaveRing(GEdgeBase* node, GFace const* face) {
    for (Direction const direction : {FORWARD, BACKWARD})
      if (GEdgeBase** const link = findLink(node, face, direction)) {
        if (GEdgeBase** const answer = findAnswer(node, *link, face, direction)) *answer = nullptr;
        cut(link);
      }
  }

  // Ends the ring at the first link that isn't answered.
  void checkRing(GEdgeLoop* loop, GFace const* face, Direction direction) {
    GEdgeBase* node = loop;
    do {
      GEdgeBase** const link = findLink(node, face, direction);
      if (!findAnswer(node, *link, face, direction)) cut(link);
      node = *link;
    } while (node && node != loop);
  }

  void checkEdge(GEdge& edge) {
    for (int side : {0, 1})
      if (GFace const* const face = edge.m_face[side]; edge.getSide(face) == side) checkLinks(&edge, face);
  }

  void checkLoops(GFace* face) {
    for (GEdgeLoop* loop = face->m_pFirstLoop; loop; loop = loop->m_pNextLoop) {
      checkLinks(loop, face);
      checkChains(static_cast<EdgeLoop*>(loop));
      checkEnvelope(static_cast<EdgeLoop*>(loop));
    }
    if (m_usable.count(face)) checkEnvelope(asFace(face));
  }

  void checkLinks(GEdgeBase* node, GFace const* face) {
    for (Direction const direction : {FORWARD, BACKWARD}) {
      GEdgeBase** const link = findLink(node, face, direction);
      if (*link && !findAnswer(node, *link, face, direction)) cut(link);
    }
  }

  // The link that leads back from the target; null when there is none.
  static GEdgeBase** findAnswer(GEdgeBase const* node, GEdgeBase* target, GFace const* face, Direction direction) {
    if (!target) return nullptr;
    GEdgeBase** const back = findLink(target, face, direction == FORWARD ? BACKWARD : FORWARD);
    return back && *back == node ? back : nullptr;
  }

  void cut(GEdgeBase** link) {
    if (*link) ++m_numCut;
    *link = nullptr;
  }

  // Each chain ends where the next one starts.
  void checkChains(EdgeLoop* loop) {
    auto* const withChains = getEdgeLoopWithChainEnvelopes(loop);
    int const numChains = withChains ? withChains->numChains() : 0;
    if (numChains == 0) return;
    int found = 0;
    for (GEdge const* edge : LoopEdges(*loop))
      if (found < numChains && withChains->getByIndex(found).m_pStartEdge == edge) ++found;
    if (found == numChains && withChains->getByIndex(0).m_pStartEdge == loop->m_pNext) {
      loop->m_pFace->m_faceFlags |= FF_LOOPS_HAVE_CHAINS;
    } else {
      withChains->unsetChainsWithEnvelopes();
      ++m_numCut;
    }
  }

  // The facets of a face are as small as the envelopes say. Beside a wrong one there would be millions.
  void checkEnvelope(EdgeLoop* loop) {
    if (!loop->isEnvelopeSet()) return;
    for (GEdge const* edge : LoopEdges(*loop)) {
      Envelope box;
      if (edge->calculateEnvelope(edge->getSide(loop->m_pFace), &box) || holds(loop->m_envelope, box)) continue;
      ++m_numCut;
      bringBackPoints(*loop);
      return loop->updateEnvelope();
    }
  }

  // Facets would follow a single wrong point round the surface, thousands of times. The other points tell where it belongs.
  static void bringBackPoints(EdgeLoop const& loop) {
    auto* const face = asFace(loop.m_pFace);
    if (!face->getSurface()) return;
    for (int param : {0, 1}) {
      double period = 0;
      if (!face->isParamCyclic(param, &period) || !(period > 0)) continue;
      std::vector<double*> places;
      for (GEdge* edge : LoopEdges(loop))
        for (int i = 0; i < edge->numPnts(); ++i) places.push_back(&edge->getPnt(i)[edge->getSide(face)][param]);
      auto const middle = places.begin() + places.size() / 2;
      std::nth_element(places.begin(), middle, places.end(), [](double const* a, double const* b) { return *a < *b; });
      double const usual = **middle;
      for (double* place : places)
        if (std::fabs(*place - usual) > MOST_TURNS * period) *place = usual + std::remainder(*place - usual, period);
    }
  }

  void checkEnvelope(Face* face) {
    Envelope envelope;
    if (face->getEnvelope(&envelope)) return;
    for (GEdgeLoop const* loop = face->m_pFirstLoop; loop; loop = loop->m_pNextLoop) {
      if (!loop->isEnvelopeSet() || holds(envelope, loop->m_envelope)) continue;
      ++m_numCut;
      return face->updateEnvelope(/*updateLoops=*/false);
    }
  }

  static bool holds(Envelope const& envelope, Envelope const& inner) {
    for (int i : {0, 1}) {
      double const slack = ENVELOPE_TOL + ENVELOPE_SLACK * (envelope[1][i] - envelope[0][i]);
      if (inner[0][i] < envelope[0][i] - slack || inner[1][i] > envelope[1][i] + slack) return false;
    }
    return true;
  }

  Arr<GFace*> m_faces;  // with regions
  std::unordered_set<GFace const*> m_usable;
  int m_numCut = 0;
};

}

void cutWrongLinks(void* geometry) { LinkCutter().run(*static_cast<Geometry*>(geometry)); }

void cutWrongLinksOfFace(void* face) { LinkCutter().run(static_cast<Face*>(face)); }
