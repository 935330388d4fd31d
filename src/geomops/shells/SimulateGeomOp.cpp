#include "geomops/shells/SimulateGeomOp.h"

#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/Surface.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SimulateGeomOp";

namespace {

// What the operation takes from its input.
struct Operation {
  crs::Map<int, Face*> const& m_replacementFaces;
  Trf const& m_transform;
  int m_historyIndex;
  Geometry& m_result;
  crs::Map<int, Face const*> m_movedFaces;                   // by their tags
  std::unordered_map<Face const*, TrfUV> m_toReplacementUV;  // by the input face

  Err scan(Geometry const& input, crs::Set<int> const& movedTags) {
    for (ConstActiveFaceIter it(&input); !it.isDone(); it.increment()) {
      Face const* const face = it.data();
      if (movedTags.count(face->getTag())) m_movedFaces.emplace(face->getTag(), face);
      auto const replacement = m_replacementFaces.find(face->getTag());
      if (replacement == m_replacementFaces.end()) continue;
      if (Err const err = mapToReplacement(face, replacement->second)) return err;
    }
    return m_movedFaces.size() == movedTags.size() && !hasAmbiguousEdge() ? ERR_SUCCESS : ERR_BAD_ARGUMENTS;
  }

  // Between two moved faces one of which is also replaced, an edge would have two faces on one side.
  bool hasAmbiguousEdge() const {
    for (auto const& [tag, face] : m_movedFaces) {
      if (!m_replacementFaces.count(tag)) continue;
      for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
        Face const* const neighbour = it.data()->getFace(1 - it.data()->getSide(face));
        if (neighbour && m_movedFaces.count(neighbour->getTag())) return true;
      }
    }
    return false;
  }

  Err mapToReplacement(Face const* face, Face const* replacement) {
    if (!replacement) return ERR_BAD_ARGUMENTS;
    Surface const *const surface = face->getSurface(), *const newSurface = replacement->getSurface();
    if (!surface || !newSurface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
    bool hasMap = false;
    TrfUV uvMap;
    if (!surfacesAreCoincident(surface, newSurface, &m_transform, &hasMap, &uvMap) || !hasMap || uvMap.invert()) {
      return ERR_BAD_ARGUMENTS;
    }
    m_toReplacementUV[face] = uvMap;
    return ERR_SUCCESS;
  }
};

// Joins copies of the input's edges to the replacement faces.
//
// A trial does so on copies of these faces, without the moved faces, to see whether the loops would be sound. In a trial the
// replacement is on side 0 of an edge, and side 1 is empty.
class Joining {
 public:
  Joining(Operation const& operation, Geometry& target, bool isTrial)
      : m_operation(operation), m_target(target), m_isTrial(isTrial) {}

  Err run() {
    if (m_isTrial ? copyReplacementFaces() : copyMovedFaces()) return ERR_FAILURE;
    for (auto const& [tag, face] : m_operation.m_movedFaces) {
      if (joinFace(face)) return ERR_FAILURE;
    }
    for (Receiver& receiver : m_receivers) {
      Arr<EdgeLoop*> loops;
      if (rebuildEdgeLoops(receiver.m_face, receiver.m_edges, /*keepDegenerateLoops=*/false, &loops)) {
        return ERR_FAILURE;
      }
      if (!m_isTrial) continue;
      if (Err const err = checkLoops(loops, m_originals.at(receiver.m_face))) return err;
    }
    return ERR_SUCCESS;
  }

 private:
  struct MovedFace {
    Face* m_copy;
    TrfUV m_uvMap;  // the motion may change the parameters of the surface
  };
  // A face and the new edges in its loops.
  struct Receiver {
    Face* m_face;
    Arr<Edge*> m_edges;
  };

  // --- Faces

  Err copyReplacementFaces() {
    for (auto const& [tag, face] : m_operation.m_replacementFaces) {
      if (!face) return A_FAIL(ERR_FAILURE, 5, "Corrupt data in simulateGeomOp.");
      if (m_trialFaces.count(face)) continue;
      Face* const copy = face->copy(/*hist=*/nullptr, &m_target, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
      if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy face.");
      m_trialFaces[face] = copy;
      m_originals[copy] = face;
    }
    return ERR_SUCCESS;
  }

  Err copyMovedFaces() {
    for (auto const& [tag, face] : m_operation.m_movedFaces) {
      FaceHist const hist(CopiedFace, tag, m_operation.m_historyIndex);
      Face* const copy = face->copy(&hist, &m_target, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
      if (!copy) return ERR_FAILURE;
      MovedFace& moved = m_movedFaces[face];
      moved.m_copy = copy;
      if (face->getSurface()->copySurface()->transform(m_operation.m_transform, &moved.m_uvMap) ||
          copy->transformIsolatedFace(m_operation.m_transform)) {
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // --- Edges

  Err joinFace(Face const* face) {
    Face* newFace = nullptr;
    if (!m_isTrial) {
      auto const moved = m_movedFaces.find(face);
      if (moved == m_movedFaces.end()) return A_FAIL(ERR_FAILURE, 5, "Corrupt data in simulateGeomOp.");
      newFace = moved->second.m_copy;
    }
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      EdgeLoop* const newLoop = newFace ? newFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false) : nullptr;
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
        if (joinEdge(it.data(), face, newFace, newLoop)) return ERR_FAILURE;
      }
    }
    if (newFace) newFace->updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }

  Err joinEdge(Edge const* edge, Face const* face, Face* newFace, EdgeLoop* newLoop) {
    int const side = edge->getSide(face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology.");
    Face const* const neighbour = edge->getFace(1 - side);
    bool const isReplaced = neighbour && m_operation.m_replacementFaces.count(neighbour->getTag()) > 0;
    if (m_isTrial && !isReplaced) return ERR_SUCCESS;
    Edge*& copy = m_copies[edge];
    if (!copy && copyEdge(edge, side, newFace, neighbour, isReplaced, &copy)) return ERR_FAILURE;
    if (newLoop) newLoop->append(copy, /*updateEnvelopes=*/false);
    return isReplaced ? linkEdge(edge, neighbour, copy, m_isTrial ? 0 : 1 - side) : ERR_SUCCESS;
  }

  Err copyEdge(Edge const* edge, int side, Face* newFace, Face const* neighbour, bool isReplaced, Edge** out) {
    Face* newNeighbour = nullptr;
    TrfUV const* neighbourMap = nullptr;
    if (isReplaced) {
      newNeighbour = m_operation.m_replacementFaces.at(neighbour->getTag());
      if (m_isTrial) newNeighbour = m_trialFaces.at(newNeighbour);
      auto const uvMap = m_operation.m_toReplacementUV.find(neighbour);
      if (uvMap == m_operation.m_toReplacementUV.end()) return reportInconsistency();
      neighbourMap = &uvMap->second;
    } else if (neighbour) {
      auto const moved = m_movedFaces.find(neighbour);
      if (moved == m_movedFaces.end()) return ERR_FAILURE;  // it neither moves nor has a replacement
      newNeighbour = moved->second.m_copy;
      neighbourMap = &moved->second.m_uvMap;
    }

    EdgeHist const hist(CopiedEdge, edge->getTag(), m_operation.m_historyIndex, -1);
    Edge* const copy = edge->copy(&m_target, m_isTrial ? nullptr : &hist, /*copyLinks=*/false, /*keepTag=*/false);
    if (!copy) return ERR_FAILURE;
    copy->setFace(side, newFace);
    copy->setFace(1 - side, newNeighbour);
    if (newFace && copy->transformEdgePnts(side, m_movedFaces.at(edge->getFace(side)).m_uvMap)) return ERR_FAILURE;
    if (neighbourMap && copy->transformEdgePnts(1 - side, *neighbourMap)) return ERR_FAILURE;
    copy->set3DArc(edge->is3DArc());  // new points clear it
    if (m_isTrial && side == 0) copy->swapSides();
    *out = copy;
    return ERR_SUCCESS;
  }

  // Where the edge lies in the loop of the neighbour, its copy comes into the ring of the face that replaces that one.
  Err linkEdge(Edge const* edge, Face const* neighbour, Edge* copy, int side) {
    Face* const newNeighbour = copy->getFace(side);
    if (Edge* const before = findCopy(edge->prev(neighbour))) {
      int const sideBefore = before->getSide(newNeighbour);
      if (sideBefore < 0) return reportInconsistency();
      before->setNext(copy, sideBefore);
      copy->setPrev(before, side);
    }
    if (Edge* const after = findCopy(edge->next(neighbour))) {
      int const sideAfter = after->getSide(newNeighbour);
      if (sideAfter < 0) return reportInconsistency();
      after->setPrev(copy, sideAfter);
      copy->setNext(after, side);
    }
    auto const [place, isNew] = m_receiverIdxs.emplace(newNeighbour, m_receivers.size());
    if (isNew) m_receivers.append({newNeighbour, {}});
    m_receivers[place->second].m_edges.append(copy);
    return ERR_SUCCESS;
  }

  Edge* findCopy(Edge const* edge) const {
    auto const copy = m_copies.find(edge);
    return copy == m_copies.end() ? nullptr : copy->second;
  }

  static Err reportInconsistency() { return A_FAIL(ERR_FAILURE, 5, "Inconsistency in simulateGeomOp."); }

  // --- Loops

  // The loops lie on a copy of the face, which has none of its loops.
  Err checkLoops(Arr<EdgeLoop*> const& loops, Face const* face) const {
    TessEpsCntrl const& tol = m_operation.m_result.getTessEpsCntrl();
    EdgeIntersectionCheckOptions options;
    options.useOldModel = options.degenTestNoScale = m_operation.m_result.useOldIntersectors();
    options.useEdgeDataCache = true;
    for (EdgeLoop const* loop : loops) {
      if (!loop) return A_FAIL(ERR_FAILURE, 5, "Null edge loop.");
      if (!loop->isLoopOk(tol, options, /*checkOrientation=*/false, face) ||
          (!loop->isOpen() && !loop->loopsWithinOrientOk(face)) ||
          (!loop->isCCW() && isHoleOutside(loop, loops, face, tol.getVertexEps()))) {
        return ERR_NOT_APPLICABLE;
      }
    }
    return ERR_SUCCESS;
  }

  // A hole that lies outside one of the new outer loops, or on it, isn't sought in the face.
  static bool isHoleOutside(EdgeLoop const* hole, Arr<EdgeLoop*> const& loops, Face const* face, double tol) {
    UV uv;
    if (hole->getFirstPnt(uv)) return false;
    for (EdgeLoop const* loop : loops) {
      if (loop && loop != hole && loop->isCCW() &&
          loop->pntWithin(uv, tol, nullptr, nullptr, nullptr, nullptr) != PNT_INSIDE) {
        return false;
      }
    }
    PntWithinState state = PNT_INSIDE;
    return face->isPntWithinFace(uv, tol, &state) == ERR_SUCCESS && state == PNT_OUTSIDE;
  }

  Operation const& m_operation;
  Geometry& m_target;
  bool m_isTrial;

  std::unordered_map<Edge const*, Edge*> m_copies;           // by the edge of the input
  std::unordered_map<Face const*, MovedFace> m_movedFaces;   // by the face of the input; none in a trial
  std::unordered_map<Face const*, Face*> m_trialFaces;       // by the replacement face
  std::unordered_map<Face const*, Face const*> m_originals;  // and back
  Arr<Receiver> m_receivers;
  std::unordered_map<Face const*, int> m_receiverIdxs;
};

}

Err simulateGeomOp(Geometry const* input, crs::Set<int> const& movedTags, crs::Map<int, Face*> const& replacementFaces,
                   Trf const& transform, int historyIndex, Geometry* result) {
  if (!input || !result) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to simulateGeomOp.");
  if (movedTags.empty()) return ERR_SUCCESS;
  bool mirrors = false;
  if (transform.isConformal(&mirrors) && mirrors) return ERR_BAD_ARGUMENTS;  // the loops would run the wrong way round
  Operation operation{replacementFaces, transform, historyIndex, *result, {}, {}};
  if (Err const err = operation.scan(*input, movedTags)) return err;
  Geometry trial{TessEpsCntrl(0)};
  if (Err const err = Joining(operation, trial, /*isTrial=*/true).run()) return err;
  return Joining(operation, *result, /*isTrial=*/false).run();
}
