#include "geomops/sewing/MergeFaces.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceChecks.h"
#include "faceops/queries/FaceCoincidence.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "MergeFaces";

Edge const* findSharedEdge(Face const* result, Face const* other) {
  for (ConstEdgeLoopIter it(other); !it.isDone(); it.increment())
    if (it.data()->getOtherFace(other) == result) return it.data();
  return nullptr;
}

// Moves the other face by whole turns to where a shared edge asks for it. Without one, parts of one face keep their places,
// whatever turn the map has put their surfaces in, unless they don't lie within one. False: they still don't.
bool moveIntoTurn(Face const* result, Face const* other, TrfUV* map) {
  Envelope range, toMap;
  if (result->getEnvelope(&range) || other->getEnvelope(&toMap)) return false;
  if (std::abs(map->m_u[1]) > DOUBLE_EPS || std::abs(map->m_v[0]) > DOUBLE_EPS) return false;
  Edge const* const shared = findSharedEdge(result, other);
  double const scales[2] = {map->m_u[0], map->m_v[1]};
  for (int d : {0, 1}) {
    double period;
    if (!result->isParamCyclic(d, &period)) continue;
    auto const transform = [&, d](double param) { return scales[d] * param + map->m_t[d]; };
    auto const fits = [&, d] {
      auto const [low, high] = std::minmax({transform(toMap[0][d]), transform(toMap[1][d])});
      return std::max(high, range[1][d]) - std::min(low, range[0][d]) <= period + DOUBLE_EPS;
    };
    if (!shared) {
      map->m_t[d] = putInRange(map->m_t[d], 0, period);
      if (fits()) continue;
    }
    EdgePnt const pnt = shared ? shared->getPnt(0) : EdgePnt();
    double const param = transform(shared ? pnt[shared->getSide(other)][d] : (toMap[0][d] + toMap[1][d]) / 2);
    double const place = shared ? pnt[shared->getSide(result)][d] : (range[0][d] + range[1][d]) / 2;
    map->m_t[d] += putInRange(param, place, period) - param;
    if (!fits()) return false;
  }
  return true;
}

// How (u, v) of the other face become those of the result face.
class UVTransfer {
 public:
  Err init(Face const* result, Face const* other, TessEpsCntrl const* tols) {
    bool orientationsAgree = false, foundMap = false, isExact = false;
    if (!facesAreCoincident(result, other, &orientationsAgree, &foundMap, &m_map, tols, /*trf=*/nullptr, &isExact) ||
        !orientationsAgree) {
      return ERR_BAD_ARGUMENTS;
    }
    m_usesMap =
        foundMap && isExact && (canUseUVTrfForMergeFaces(result, other, &m_map) || moveIntoTurn(result, other, &m_map));
    return ERR_SUCCESS;
  }

  // Of stored point i of the edge on that side, which is still the other face's.
  Err apply(Edge const& edge, int i, int side, Face const* result, double* uv) const {
    if (m_usesMap) return m_map.isIdentity() ? ERR_SUCCESS : m_map.transformPoint(uv);
    XYZ pnt;
    if (Err const err = edge.getEdgePntXyz(i, side, pnt)) return err;
    Err const err = result->projectPntToSurf(pnt, uv);
    return err == ERR_SINGULAR ? ERR_SUCCESS : err;  // one of several places, which will do
  }

 private:
  bool m_usesMap = false;  // else points go through space
  TrfUV m_map;
};

class FaceMerger {
 public:
  FaceMerger(Face* result, Face* other, UVTransfer const& transfer)
      : m_result(result), m_other(other), m_transfer(transfer) {}

  // Finds out, without a change, what the merged boundary will be.
  Err scan() {
    for (Face* face : {m_result, m_other}) {
      for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
        if (Err const err = scanLoop(loop, face)) return err;
      }
    }
    return ERR_SUCCESS;
  }
  bool foundSharedEdges() const { return !m_sharedEdges.empty(); }

  // A failure leaves both faces partly rebuilt.
  Err merge() {
    std::vector<Edge*> const otherStarts = dissolveLoops();
    for (Edge* start : otherStarts) {
      if (Err const err = takeOverRing(start)) return err;
    }
    if (Err const err = relink()) return err;
    if (Err const err = rebuildLoops()) return err;
    m_result->updateEnvelope(/*updateLoops=*/true);
    m_other->setInactive(true);
    return ERR_SUCCESS;
  }

  void unlinkSharedEdges(Arr<int>* tags) const {
    for (Edge* edge : m_sharedEdges) {
      if (tags) tags->append(edge->getTag());
      for (int side : {0, 1}) {
        edge->setNext(nullptr, side);
        edge->setPrev(nullptr, side);
      }
    }
  }

 private:
  Face* getTwin(Face const* face) const { return face == m_result ? m_other : m_result; }
  bool isShared(Edge const* edge) const { return edge->getOtherFace(m_result) == m_other; }

  Err scanLoop(EdgeLoop* loop, Face* face) {
    if (!loop->first()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null edge.");
    if (!isShared(loop->first())) m_starts.push_back(loop->first());
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      if (isShared(edge)) {
        if (face == m_result) m_sharedEdges.push_back(edge);
        continue;
      }
      Edge* const next = findMergedNext(edge, face);
      if (!next) return A_FAIL(ERR_FAILURE, 5, "Null edge; invalid input face.");
      if (next == edge->next(face)) continue;
      m_relinks.emplace_back(edge, next);
      m_starts.push_back(edge);
    }
    return ERR_SUCCESS;
  }

  // Where a shared edge follows, the boundary goes on behind it on the other side.
  Edge* findMergedNext(Edge* edge, Face* face) const {
    Edge* next = edge->next(face);
    while (next && isShared(next)) {
      face = getTwin(face);
      next = next->next(face);
    }
    return next;
  }

  // The rings of edges stay, without loops. Returns an edge of each ring of the other face.
  std::vector<Edge*> dissolveLoops() {
    std::vector<Edge*> otherStarts;
    for (Face* face : {m_result, m_other}) {
      for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
        if (face == m_other) otherStarts.push_back(loop->first());
        loop->removeFromLoop();
      }
      face->removeAllLoops();
    }
    return otherStarts;
  }

  Err takeOverRing(Edge* start) {
    for (Edge *edge = start, *next = nullptr;; edge = next) {
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      next = edge->next(m_other);
      if (!isShared(edge)) {
        if (Err const err = takeOverEdge(edge)) return err;
      }
      if (next == start) return ERR_SUCCESS;
    }
  }

  Err takeOverEdge(Edge* edge) {
    int const side = edge->getSide(m_other);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in mergeFaces.");
    Arr<EdgePnt> pnts;
    edge->getEdgePnts(&pnts);
    for (int i = 0; i < pnts.size(); ++i) {
      if (Err const err = m_transfer.apply(*edge, i, side, m_result, pnts[i][side])) return err;
    }
    bool const isArc = edge->is3DArc();
    edge->setFace(side, m_result);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(isArc);
    return ERR_SUCCESS;
  }

  Err relink() const {
    for (auto const& [edge, next] : m_relinks) {
      if (edge->getSide(m_result) < 0 || next->getSide(m_result) < 0)
        return A_FAIL(ERR_FAILURE, 5, "Invalid topology in mergeFaces.");
      edge->setNext(next, m_result);
      next->setPrev(edge, m_result);
    }
    return ERR_SUCCESS;
  }

  // One loop for each ring, headed by the first start on it.
  Err rebuildLoops() const {
    for (Edge* start : m_starts) {
      if (start->getLoop(m_result)) continue;
      EdgeLoop* const loop = m_result->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      if (start->insertLoop(loop)) return ERR_FAILURE;
      if (!start->getLoop(m_result)) return A_FAIL(ERR_FAILURE, 5, "mergeFaces created corrupt topology.");
    }
    return ERR_SUCCESS;
  }

  Face *const m_result, *const m_other;
  UVTransfer const& m_transfer;
  std::vector<Edge*> m_starts, m_sharedEdges;
  std::vector<std::pair<Edge*, Edge*>> m_relinks;  // edges with their new successors
};

}

Err mergeFaces(Face* pResultFace, Face* pOtherFace, bool mergeWithoutSharedEdges, Arr<int>* pRemovedEdgeTags,
               bool skipCoincidenceTest, TessEpsCntrl const* pTessEpsCntrl) {
  if (!pResultFace || !pOtherFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeFaces.");
  UVTransfer transfer;
  if (!skipCoincidenceTest) {
    if (Err const err = transfer.init(pResultFace, pOtherFace, pTessEpsCntrl)) return err;
  }
  FaceMerger merger(pResultFace, pOtherFace, transfer);
  if (Err const err = merger.scan()) return err;
  if (!mergeWithoutSharedEdges && !merger.foundSharedEdges()) return ERR_SUCCESS;
  if (Err const err = merger.merge()) return err;
  merger.unlinkSharedEdges(pRemovedEdgeTags);
  return ERR_SUCCESS;
}
