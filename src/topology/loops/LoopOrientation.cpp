// Which way loops run around their face, and which way they ought to.

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

bool EdgeLoop::isCCW() const {
  if (!m_pFace) return A_FAIL(false, 5, "EdgeLoop has no face.");
  // Minus twice the area that the loop surrounds in (u, v).
  double area = 0;
  double const *start = nullptr, *last = nullptr;
  auto const addSide = [&](double const* to) {
    area += (to[0] - last[0]) * (to[1] + last[1]);
    last = to;
  };
  for (GEdge const* edge : LoopEdges(*this)) {
    int const side = edge->getSide(m_pFace), n = edge->numPnts();
    for (int i = 0; i < n; ++i) {
      double const* const uv = getPntAlongLoop(edge, side, i);
      if (!last) start = last = uv;
      addSide(uv);
    }
  }
  if (last) addSide(start);

  if (std::abs(area) <= DOUBLE_EPS) {
    A_WARN(5, "EdgeLoop::isCCW() made a decision based on a zero area, with area %s 0.0", area < 0 ? "<" : ">=");
  }
  return (area < 0) != isFaceAgainstParameters(m_pFace);
}

namespace {

// Walks the loops of one face, then those of another.
class LoopsOfFaces {
 public:
  LoopsOfFaces(Face const* first, Face const* second) : m_loop(first->getFirstLoop()), m_pending(second) {
    if (!m_loop) enterPending();
  }
  EdgeLoop const* data() const { return m_loop; }
  bool isLast() const { return !m_loop->nextLoop() && !m_pending; }
  void increment() {
    m_loop = m_loop->nextLoop();
    if (!m_loop) enterPending();
  }

 private:
  void enterPending() {
    if (Face const* const face = std::exchange(m_pending, nullptr)) m_loop = face->getFirstLoop();
  }

  EdgeLoop const* m_loop;
  Face const* m_pending;
};

// Without a cache, since the loops of a face may be classified on several threads at once.
PntWithinState locate(EdgeLoop const* loop, double const* uv, double tol, double (*metric)[2] = nullptr) {
  return loop->pntWithin(uv, tol, /*edge=*/nullptr, /*box=*/nullptr, metric, /*cache=*/nullptr);
}

// A point of the edge that is none of its ends, on the loop's face. False: the edge has no two ends.
bool getTestPnt(Edge const* edge, int side, double* uv) {
  int const n = edge->numPnts();
  if (n < 2) return false;
  if (n == 2) {
    vecLinCom2d(0.5, edge->m_first[side], 0.5, edge->m_last[side], uv);
  } else {
    std::copy_n(edge->getPnt(n / 2)[side], 2, uv);
  }
  return true;
}

// Goes on from the loop's first edge, whose test point lies on the boundary of the other loop, until one is off it.
Err findStateOfLaterEdges(EdgeLoop const* loop, EdgeLoop const* other, double tol, PntWithinState* state) {
  Face const* const face = loop->getFace();
  // The second pointer moves at half the speed of the first, which meets it in a cycle that leaves out the first edge.
  Edge const* slower = loop->first();
  Edge const* edge = slower->next(face);
  for (bool slowerMoves = false; edge && edge != loop->first() && *state == PNT_ON_BOUNDARY;
       slowerMoves = !slowerMoves) {
    if (edge == slower) {
      return A_FAIL(ERR_FAILURE, 5, "Infinite loop; topology is corrupt (and function needs an error return).");
    }
    int const side = edge->getSide(face);
    UV uv;
    if (side < 0 || !getTestPnt(edge, side, uv)) {
      return A_FAIL(ERR_FAILURE, 5, "EdgeLoop::shouldBeCCW needs error return.");
    }
    *state = locate(other, uv, tol);
    edge = edge->next(face);
    if (slowerMoves) slower = slower->next(face);
  }
  return ERR_SUCCESS;
}

}

bool EdgeLoop::shouldBeCCW(Face const* face) const {
  if (m_isOpen) return A_FAIL(true, 5, "Checking orientation of open loop");
  Face const* const ownFace = getFace();
  if (!ownFace) return A_FAIL(false, 5, "Null face; function needs error return.");
  bool const isOwn = !face || face == ownFace;
  LoopsOfFaces loops(isOwn ? ownFace : face, isOwn ? nullptr : ownFace);
  if (!loops.data()) {
    return A_FAIL(false, 5, "Corrupt topology or invalid input in EdgeLoop::shouldBeCCW; function needs error return");
  }
  if (loops.isLast()) return true;

  if (!first()) return A_FAIL(true, 5, "Checking orientation of an empty loop.");
  int const side = first()->getSide(ownFace);
  if (side < 0) {
    return A_FAIL(false, 5, "Corrupt topology in EdgeLoop::shouldBeCCW; function needs error return");
  }
  UV uv;
  if (!getTestPnt(first(), side, uv)) {
    return A_FAIL(false, 5, "Bad edge in EdgeLoop::shouldBeCCW; function needs error return");
  }

  double const tol = TessEpsCntrl().getVertexEps();
  double metric[2][2];  // one for all loops of the face
  Surface const* const surface = ownFace->getSurface();
  bool const hasMetric = surface && !computeFundamentalForms(surface, uv, metric, nullptr);
  int numAround = 0;
  LoopsOfFaces slower = loops;
  for (bool slowerMoves = false; EdgeLoop const* const loop = loops.data(); slowerMoves = !slowerMoves) {
    if (loop != this && !loop->isOpen()) {
      PntWithinState state = locate(loop, uv, tol, hasMetric && loop->getFace() == ownFace ? metric : nullptr);
      if (state == PNT_ON_BOUNDARY && findStateOfLaterEdges(this, loop, tol, &state)) return false;
      if (state != PNT_OUTSIDE) ++numAround;
    }
    loops.increment();
    if (slowerMoves) slower.increment();
    if (loops.data() == slower.data()) {
      return A_FAIL(false, 5, "Infinite loop; topology is corrupt (and function needs an error return).");
    }
  }
  return numAround % 2 == 0;
}

bool EdgeLoop::loopsWithinOrientOk(Face const* face) const {
  Face const* const ownFace = getFace();
  bool const isOwn = !face || face == ownFace;
  for (GEdgeLoop const* node = (isOwn ? ownFace : face)->m_pFirstLoop; node; node = node->m_pNextLoop) {
    if (!node->isKindOf(EdgeLoop::s_GetARunTimeClass())) break;
    auto const* const loop = static_cast<EdgeLoop const*>(node);
    UV uv;
    if (loop == this || loop->isOpen() || loop->getFirstPnt(uv)) continue;
    if (locate(this, uv, DOUBLE_EPS) == PNT_OUTSIDE) continue;
    if (loop->shouldBeCCW(isOwn ? nullptr : ownFace) != loop->isCCW()) return false;
  }
  return true;
}
