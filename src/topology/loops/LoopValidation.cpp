// The checks of single loops.

#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeomValidateStopHere.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Edge";

namespace {

// With two points, the polygon of a lone edge would run out and back along one segment and enclose
// nothing.
constexpr int LEAST_PNTS_OF_ONLY_EDGE = 3;
constexpr double LARGEST_SPARE_EXTENT = 1.2;  // of a loop's envelope, relative to what it must hold

// Runs the checks in their order and records the first problem.
class LoopValidator {
 public:
  LoopValidator(EdgeLoop const& loop, TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                GeomValidationInfo* info)
      : m_loop(loop), m_tol(tol), m_options(options), m_info(*info) {}

  // The order matters. checkLoopNode sets m_face and shows that the loop has a first and a last
  // edge, checkRing relies on both, and checkEnvelopes walks the ring, whose links must be sound
  // by then. An unset envelope fails whatever the options say; only the comparison of envelopes
  // depends on them.
  bool run() {
    if (!checkLoopNode() || !checkRing()) return false;
    if (!m_loop.isEnvelopeSet()) return fail(GVI_EDGELOOP_HAS_UNSET_ENVELOPE, {&m_loop});
    return !m_options.checkEdgeLoopAndFaceEnvelopes() || checkEnvelopes();
  }

 private:
  // Returns false so that a check can pass the result straight on. As run stops at the first
  // false, m_info keeps the first problem. It is filled before geomValidateStopHere gets it.
  bool fail(GeomValidationInfoType type, std::initializer_list<void const*> ptrs,
            std::initializer_list<int> ints = {}) {
    m_info.set(type, ptrs, ints);
    geomValidateStopHere(m_options.getGeomValidateWarnType(), &m_info);
    return false;
  }

  // Null for a null node and for one of another class. The ring also runs through the loop node
  // itself, which is no edge, and so the walk in checkRing ends there.
  static Edge const* asEdge(GEdgeBase const* node) {
    return node && node->isKindOf(Edge::s_GetARunTimeClass()) ? static_cast<Edge const*>(node) : nullptr;
  }

  bool checkLoopNode() {
    Edge const *const first = asEdge(m_loop.m_pNext), *const last = asEdge(m_loop.m_pPrev);
    if (!first) return fail(GVI_EDGELOOP_HAS_NO_EDGES, {&m_loop});
    if (!m_loop.m_pFace || !m_loop.m_pFace->isKindOf(Face::s_GetARunTimeClass())) {
      return fail(GVI_EDGELOOP_HAS_NO_FACE, {&m_loop});
    }
    m_face = m_loop.getFace();
    if (!m_face->getSurface()) return fail(GVI_FACE_OF_EDGELOOP_HAS_NO_SURFACE, {&m_loop});
    // A null last can't equal first, which is known to be an edge here, so a bad back pointer is
    // left to the final return.
    if (!m_loop.isOpen() && first == last && first->numPnts() < LEAST_PNTS_OF_ONLY_EDGE) {
      return fail(GVI_SINGLE_EDGE_IN_EDGELOOP, {&m_loop});
    }
    return last || fail(GVI_EDGELOOP_HAS_INVALID_PREV_PTR, {&m_loop});
  }

  // Follows the next pointers on the side of m_face until it reaches something that is not an
  // edge. A ring that runs back into itself, such as A, B, C, B, is reported at the second B,
  // before its links are looked at.
  bool checkRing() {
    std::unordered_set<Edge const*> visited;
    Edge const* before = nullptr;
    GEdgeBase const* after = m_loop.m_pNext;
    while (Edge const* const edge = asEdge(after)) {
      if (!visited.insert(edge).second) return fail(GVI_EDGE_APPEARS_TWICE_IN_EDGELOOP, {edge, &m_loop});
      // The first edge must point back to the loop node, a later one to the edge before it.
      if (!checkLinks(edge, before ? static_cast<GEdgeBase const*>(before) : &m_loop) || !checkJunction(before, edge)) {
        return false;
      }
      before = edge;
      // The side can serve as an index because checkLinks has refused edges that don't have
      // m_face.
      after = edge->m_next[edge->getSide(m_face)];
    }
    // The walk used next pointers only, so this ties the loop's back pointer to the edge that was
    // really reached last.
    if (m_loop.m_pPrev != before) {
      return fail(GVI_EDGELOOP_HAS_INCORRECT_PREV_PTR, {&m_loop, m_loop.m_pPrev, before});
    }
    return after == &m_loop || fail(GVI_LAST_EDGE_HAS_INVALID_NEXT_PTR, {before, &m_loop, after});
  }

  bool checkLinks(Edge const* edge, GEdgeBase const* before) {
    if (edge->m_face[0] == m_face && edge->m_face[1] == m_face) return fail(GVI_FACES_OF_EDGE_ARE_IDENTICAL, {edge});
    // For a side of -1, other would be 2, but neither is used as an index until the next line has
    // refused that case.
    int const side = edge->getSide(m_face), other = 1 - side;
    if (side < 0) return fail(GVI_EDGE_OF_EDGELOOP_POINTS_TO_DIFFERENT_FACE, {edge, &m_loop});
    if (edge->m_prev[side] != before) return fail(GVI_EDGE_HAS_INVALID_PREV_PTR, {edge, edge->m_prev[side], before});
    // Null links on the other side are a problem only if an active face is there; an edge with no
    // second face, or an inactive one, passes.
    if (edge->m_face[other] && edge->m_face[other]->isActive() && (!edge->m_prev[other] || !edge->m_next[other])) {
      return fail(GVI_EDGE_HAS_NULL_PREV_OR_NEXT_PTR_ON_OTHER_SIDE, {edge}, {other});
    }
    return true;
  }

  // The first edge of a closed loop follows the last.
  bool checkJunction(Edge const* before, Edge const* edge) {
    // An open loop has no junction at its first edge. For a closed one, checkLoopNode has shown
    // that m_pPrev is an edge, though checkRing compares it with the walk only at the end.
    if (!before) {
      if (m_loop.isOpen()) return true;
      before = asEdge(m_loop.m_pPrev);
    } else if (before->numPnts() < 2) {
      return A_FAIL(false, 5, "Inconsistency in EdgeLoop::internalValidate.");
    }
    return twoEdgesMeetOnFace(before, edge, m_face, m_tol, m_options.getGeomValidateWarnType()) ||
           fail(GVI_EDGES_DO_NOT_MEET_ON_FACE, {before, edge, m_face});
  }

  bool checkEnvelopes() {
    Envelope needed;
    for (ConstEdgeLoopIter it(&m_loop); !it.isDone(); it.increment()) {
      Envelope box;
      if (!it.data()->calculateEnvelope(it.data()->getSide(m_face), &box)) needed.updateEnvelopeForEnv(box);
    }
    Envelope const& envelope = *static_cast<GEdgeLoop const&>(m_loop).getEnvelope();
    // Two corners suffice, since a box that holds both of them holds everything between them.
    if (!envelope.pntInside(needed[0], DOUBLE_EPS) || !envelope.pntInside(needed[1], DOUBLE_EPS)) {
      return fail(GVI_EDGELOOP_ENVELOPE_IS_TOO_SMALL, {&m_loop});
    }
    if (!areChainsInOrder()) return fail(GVI_EDGELOOP_HAS_INVALID_EDGE_CHAINS, {&m_loop});
    for (int i : {0, 1}) {
      double const extent = needed[1][i] - needed[0][i];
      // If 10 is needed, an envelope extent of 12.5 gives 1.25 and a warning, while 11 passes. The
      // loop remains valid in both cases. Extents near zero are left out because they are the
      // divisor.
      if (extent > DOUBLE_EPS && (envelope[1][i] - envelope[0][i]) / extent > LARGEST_SPARE_EXTENT) {
        A_WARN(5, "EdgeLoop's envelope is larger than necessary.");
      }
    }
    return true;
  }

  // Whether a walk around the ring meets the start of each chain, one after the other.
  bool areChainsInOrder() const {
    auto const* const loop = getEdgeLoopWithChainEnvelopes(&m_loop);
    int const numChains = loop ? loop->numChains() : 0;
    int numMet = 0;
    // With the ring A, B, C, D and chains starting at A and C, numMet becomes 1 at A and 2 at C.
    // Were the chains listed as C, A, the walk would end with 1 met and fail. The bound on numMet
    // keeps getByIndex in range, and a loop without chains passes with 0 of 0.
    for (ConstEdgeLoopIter it(&m_loop); !it.isDone() && numMet < numChains; it.increment()) {
      if (it.data() == loop->getByIndex(numMet).m_pStartEdge) ++numMet;
    }
    return numMet == numChains;
  }

  EdgeLoop const& m_loop;
  TessEpsCntrl const& m_tol;
  DebugGeomValidationOptions const& m_options;
  GeomValidationInfo& m_info;
  Face const* m_face = nullptr;
};

}

bool EdgeLoop::internalValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                                GeomValidationInfo* info) const {
  // Lets callers pass null when they want only the verdict, as the validator needs an object to
  // write to.
  GeomValidationInfo unused;
  if (!info) info = &unused;
  info->clear();
  return LoopValidator(*this, tol, options, info).run();
}

bool EdgeLoop::validate(TessEpsCntrl const& tol, GeomValidationOptions const& options, GeomValidationInfo* info) const {
  DebugGeomValidationOptions all;
  all.setFromGeomValidationOptions(options);
  return internalValidate(tol, all, info);
}

bool EdgeLoop::validate(TessEpsCntrl const& tol, GeomValidationInfo* info) const {
  GeomValidationOptions options;
  options.setCheckForShortEdges(true);
  return validate(tol, options, info);
}

bool EdgeLoop::debugValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                             GeomValidationInfo* info) const {
  return internalValidate(tol, options, info);
}

bool EdgeLoop::debugValidate(TessEpsCntrl const& tol, GeomValidationInfo* info) const {
  return internalValidate(tol, DebugGeomValidationOptions(), info);
}
