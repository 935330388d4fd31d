// The loops of the result, from the edges that were kept.
#include <unordered_set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "faceops/repair/RelinkEdgesAtVertex.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BooleanController";

static constexpr char ONE_SIDED[] = "Invalid input geometry for Booleans: single-sided edge.";

// Whether two edges that leave a vertex run along one curve to one end.
static Err runTogether(PntOnEdge const& a, PntOnEdge const& b, double tol, bool* together) {
  *together = false;
  XYZ farEnds[2], middle;
  for (PntOnEdge const* pnt : {&a, &b}) {
    if (pnt->m_pEdge->evalxyz(pnt->m_edgeParam < 0.5 ? 1 : 0, farEnds[pnt == &b], nullptr, nullptr)) return ERR_FAILURE;
  }
  if (vecDist(farEnds[0], farEnds[1]) > tol) return ERR_SUCCESS;
  double dist;
  if (a.m_pEdge->evalxyz(0.5, middle, nullptr, nullptr) || b.m_pEdge->projectPnt(middle, nullptr, nullptr, &dist))
    return ERR_FAILURE;
  *together = dist <= tol;
  return ERR_SUCCESS;
}

// A solid that touches the inside of a face along a curve would leave it with two edges there, and no valid loops.
static Err refuseSlits(Arr<PntOnEdge*> const& pnts, double tol) {
  for (int i = 0; i < pnts.size(); ++i)
    for (int j = 0; j < i; ++j) {
      bool together;
      if (runTogether(*pnts[i], *pnts[j], tol, &together)) return ERR_FAILURE;
      if (together) return A_FAIL(ERR_FAILURE, 5, "The result would touch itself along an edge inside a face.");
    }
  return ERR_SUCCESS;
}

Err BooleanController::rebuildFaceLoops() {
  m_faceTopologyChanged = true;
  Arr<EndsOnFaces> endsAtVertices(m_vertices.size());
  for (int i = 0; i < m_vertices.size(); ++i)
    if (Err err = collectKeptEdges(&m_vertices[i], &endsAtVertices[i])) return err;
  for (EndsOnFaces const& ends : endsAtVertices)
    for (auto const& [face, pnts] : ends) {
      if (pnts.size() % 2) return A_FAIL(ERR_FAILURE, 5, "Odd number of edges at a vertex.");
      if (refuseSlits(pnts, m_pTessEpsCntrl->getVertexEps())) return ERR_FAILURE;
    }

  if (hasDiscardedFarEdge()) return A_FAIL(ERR_FAILURE, 5, "An edge far from the second operand was discarded.");

  EdgeSet edgesWithoutLoop[2];  // by side
  removeLoops(edgesWithoutLoop);
  for (EndsOnFaces const& ends : endsAtVertices)
    for (auto const& [face, pnts] : ends)
      for (PntOnEdge const* pnt : pnts) edgesWithoutLoop[pnt->m_pEdge->getSide(face)].insert(pnt->m_pEdge);
  for (EndsOnFaces const& ends : endsAtVertices)
    for (auto const& [face, pnts] : ends)
      if (relinkEdgesAtVertexOnFace(face, pnts, /*alternating=*/true, /*allowUnlinked=*/false)) return ERR_TOPOLOGY;
  return buildLoops(edgesWithoutLoop);
}

bool BooleanController::hasDiscardedFarEdge() const {
  if (m_farLoops.empty()) return false;
  for (auto const& [edge, edgeClass] : m_edgeClass) {
    if (edgeClass != EdgeClassDiscarded) continue;
    for (int side : {0, 1})
      if (edge->getFace(side) && m_farLoops.count(edge->getLoop(edge->getFace(side)))) return true;
  }
  return false;
}

Err BooleanController::collectKeptEdges(VertexInfo* vertex, EndsOnFaces* ends) {
  for (int i = 0; i < vertex->getNumPntsOnEdge(); ++i) {
    POEType list;
    PntOnEdge* const pnt = vertex->getPntOnEdge(i, &list);
    if (!pnt) return A_FAIL(ERR_FAILURE, 5, "getPntOnEdge failed");
    Edge* const edge = pnt->m_pEdge;
    if (!edge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Internal error: null edge in PntOnEdge list.");
    if (isEdgeDiscarded(edge)) continue;
    // What an open shell keeps is a part of it, bounded by the second operand.
    if (m_geomOpen[0] && list == PoeIntersectionEdge) edge->setFace(1, nullptr);
    for (int side : {0, 1}) {
      if (Face* const face = edge->getFace(side)) {
        (*ends)[face].append(pnt);
      } else if (!m_geomOpen[0]) {
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, ONE_SIDED);
      }
    }
  }
  return ERR_SUCCESS;
}

// All but the far ones.
void BooleanController::removeLoops(EdgeSet* edgesWithoutLoop) {
  for (auto const* faces : {&m_geom0Faces, &m_geom1Faces})
    for (Face* face : *faces) {
      bool hasFarLoop = false;
      for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
        if (m_farLoops.count(loop)) {
          hasFarLoop = true;
          continue;
        }
        for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
          if (!isEdgeDiscarded(it.data())) edgesWithoutLoop[it.data()->getSide(face)].insert(it.data());
        loop->removeFromLoop();
        m_rebuiltFaces.insert(face);
      }
      if (!hasFarLoop) {
        face->removeAllLoops();
      } else if (m_rebuiltFaces.count(face)) {
        for (EdgeLoop *loop = face->getFirstLoop(), *next; loop; loop = next) {
          next = loop->nextLoop();
          if (!m_farLoops.count(loop)) face->deleteLoop(loop);
        }
      }
    }
}

// Loops come in the order of the geometry's edges, and each starts with its first edge there.
Err BooleanController::buildLoops(EdgeSet* edgesWithoutLoop) {
  LoopsOfFaces loopsOfFaces;  // of those that get new loops or have them out of order
  for (int side : {0, 1})
    for (Edge const* edge : edgesWithoutLoop[side]) loopsOfFaces[edge->getFace(side)];
  Arr<Edge*> edges;
  m_pGeom0->getEdges(edges, /*activeOnly=*/false);
  if (restartFarLoops(edges, &loopsOfFaces)) return ERR_TOPOLOGY;
  for (Edge* edge : edges) {
    if (!edge->isActive() || isEdgeDiscarded(edge)) continue;
    if (!m_geomOpen[0] && !(edge->getFace(0) && edge->getFace(1)) &&
        (edgesWithoutLoop[0].count(edge) || edgesWithoutLoop[1].count(edge)))
      return A_FAIL(ERR_TOPOLOGY, 5, ONE_SIDED);
    for (int side : {0, 1}) {
      Face* const face = edge->getFace(side);
      if (!face) continue;
      if (!edgesWithoutLoop[side].erase(edge)) {
        GEdgeBase* const before = m_farLoops.empty() ? nullptr : edge->m_prev[side];
        if (!before || !before->isLoop()) continue;
        auto const loops = loopsOfFaces.find(face);
        if (loops != loopsOfFaces.end() && m_farLoops.count(static_cast<EdgeLoop*>(before)))
          loops->second.append(static_cast<EdgeLoop*>(before));
        continue;
      }
      EdgeLoop* const loop = face->addLoop(/*atFront=*/true, /*withChainEnvelopes=*/false);
      if (!loop) return A_FAIL(ERR_TOPOLOGY, 5, "Cannot add loop to face");
      if (edge->insertLoop(loop)) return ERR_TOPOLOGY;
      loopsOfFaces[face].append(loop);
      m_rebuiltFaces.insert(face);
      for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
        int const loopSide = it.data()->getSide(face);
        bool const isFirst = it.data() == edge && loopSide == side;
        if (loopSide < 0 || (!isFirst && !edgesWithoutLoop[loopSide].erase(it.data())))
          return A_FAIL(ERR_TOPOLOGY, 5, "Corrupt topology");
      }
    }
  }
  sortLoops(loopsOfFaces);
  return ERR_SUCCESS;
}

void BooleanController::sortLoops(LoopsOfFaces const& loopsOfFaces) {
  for (auto const& [face, loops] : loopsOfFaces) {
    if (loops.size() != face->numLoops()) continue;
    GEdgeLoop** link = &face->m_pFirstLoop;
    for (EdgeLoop* loop : loops) {
      *link = loop;
      link = &loop->m_pNextLoop;
    }
    *link = nullptr;
  }
}

Err BooleanController::removeDiscardedEdgesAndEmptyFaces() {
  Arr<Edge*> edges;
  m_pGeom0->getEdges(edges, /*activeOnly=*/false);
  for (Edge* edge : edges) {
    if (!edge->isActive() || !isEdgeDiscarded(edge)) continue;
    for (int side : {0, 1}) {
      edge->setNext(nullptr, side);
      edge->setPrev(nullptr, side);
    }
  }
  for (auto const* faces : {&m_geom0Faces, &m_geom1Faces})
    for (Face* face : *faces) {
      if (!face->isActive() || face->getFirstLoop()) continue;
      m_pGeom0->removeFace(face, /*makeInactive=*/true);
      if (faces == &m_geom0Faces) m_geom0Changed = true;
    }
  return ERR_SUCCESS;
}

// Long loops keep envelopes of their parts, which are made for all loops of a face at once.
static bool isLong(EdgeLoop const* loop) {
  constexpr int MAX_EDGES = 12;
  int numEdges = 0;
  for (ConstEdgeLoopIter it(loop); !it.isDone() && numEdges <= MAX_EDGES; it.increment()) ++numEdges;
  return loop->hasChainsWithEnvelopes() || numEdges > MAX_EDGES;
}

Err BooleanController::updateFaceEnvelopes() {
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) {
    Face* const face = it.data();
    bool const isAllNew = m_farLoops.empty();
    if (!isAllNew && !m_rebuiltFaces.count(face)) continue;
    bool hasLongLoop = isAllNew;
    for (EdgeLoop* loop = face->getFirstLoop(); loop && !hasLongLoop; loop = loop->nextLoop()) {
      if (loop->isEnvelopeSet() && !loop->hasChainsWithEnvelopes()) continue;
      hasLongLoop = isLong(loop);
      if (!hasLongLoop) loop->updateEnvelope();
    }
    if (hasLongLoop) {
      face->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
    } else {
      face->updateEnvelope(/*updateLoops=*/false);
    }
  }
  return ERR_SUCCESS;
}

static bool hasCurvedEdge(EdgeLoop const* loop) {
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
    if (it.data()->numPnts() > 2) return true;
  return false;
}

// Straight edges alone are known to cross nowhere, and far loops are out of the reach of new edges.
static bool crossesLoops(EdgeLoop const* loop, std::unordered_set<EdgeLoop const*> const& farLoops,
                         TessEpsCntrl const& tols) {
  EdgeIntersectionCheckOptions options;
  options.checkType = ICT_ALLOW_BORDERLINE;
  bool const isCurved = hasCurvedEdge(loop);
  if (isCurved && loop->intersectsSelf(options, tols, /*tag1=*/nullptr, /*tag2=*/nullptr, /*version=*/nullptr))
    return true;
  // The boxes hold only the stored points of the edges, which bulge between them. As in validation, the first loop is
  // compared without them. Where loops touch, the answer may depend on which one is asked: validation asks the later one, and
  // the next Boolean may change their order.
  EdgeLoop const* const first = loop->getFace()->getFirstLoop();
  Envelope box, otherBox;
  if (loop->getEnvelope(&box)) return true;
  for (EdgeLoop const* other = first; other; other = other->nextLoop()) {
    if (other == loop || other->getEnvelope(&otherBox)) continue;
    bool const mayMeet = loop == first || other == first || box.intersect(otherBox, /*tol=*/0);
    if (mayMeet && (isCurved || hasCurvedEdge(other)) && !farLoops.count(other) &&
        (loop->intersectsLoop(other, tols, options, /*tag1=*/nullptr, /*tag2=*/nullptr) ||
         other->intersectsLoop(loop, tols, options, /*tag1=*/nullptr, /*tag2=*/nullptr)))
      return true;
  }
  return false;
}

// To four times as many points. The result keeps them: else its validation would find the crossings again.
static Err refineEdges(Face* face, std::unordered_set<EdgeLoop const*> const& farLoops) {
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (farLoops.count(loop)) continue;
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      if (it.data()->refineTessellationForScaling(16)) return ERR_FAILURE;
      it.data()->updateLoopAndFaceEnvelopes(/*wholeEdge=*/true);
    }
  }
  return ERR_SUCCESS;
}

Err BooleanController::checkNewLoops() {
  // Beside a pole, ends that are one in space may be far from each other on the face.
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) {
    if (it.data()->isPlanar() || !m_rebuiltFaces.count(it.data())) continue;
    for (EdgeLoop* loop = it.data()->getFirstLoop(); loop; loop = loop->nextLoop()) {
      loop->updateOpenStatus(*m_pTessEpsCntrl);
      if (loop->isOpen()) return A_FAIL(ERR_FAILURE, 5, "A face of the result has a loop that doesn't close.");
    }
  }

  crs::Set<EdgeLoop const*> checked;
  for (VertexInfo const& vertex : m_vertices)
    for (PntOnEdge const& pnt : vertex.m_pntsOnIntEdges)
      for (int side : {0, 1}) {
        Face* const face = pnt.m_pEdge->getFace(side);
        if (!face || isEdgeDiscarded(pnt.m_pEdge)) continue;
        EdgeLoop const* const loop = pnt.m_pEdge->getLoop(face);
        if (!loop) continue;  // merged faces had it between them
        if (!checked.insert(loop).second || !crossesLoops(loop, m_farLoops, *m_pTessEpsCntrl)) continue;
        // Close beside each other, edges may only seem to cross between their stored points.
        if (!m_refinesEdges || refineEdges(face, m_farLoops) || crossesLoops(loop, m_farLoops, *m_pTessEpsCntrl))
          return A_FAIL(ERR_FAILURE, 5, "A face of the result has loops that cross.");
      }
  return ERR_SUCCESS;
}
