// What of the first operand lies apart from the second: it is neither measured nor built anew.
#include "booleans/solid/BooleanController.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/EdgeBox.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

constexpr double BOX_TOL = 1e-8;  // boxes from envelopes are larger by some rounding

// Around the stored points of the loop. Empty when only these tell.
Outline getLoopBox(EdgeLoop const& loop, Plane const& plane) {
  Outline box;
  if (!loop.isEnvelopeSet()) return box;
  Envelope const& env = *loop.GEdgeLoop::getEnvelope();
  for (double u : {env[0][0], env[1][0]})
    for (double v : {env[0][1], env[1][1]}) {
      XYZ corner;
      plane.evaluate(UV(u, v), corner);
      box.addPoint(corner);
    }
  return box;
}

bool isApart(Outline const& box, Outline const& other, double tol) {
  return !box.isEmpty() && !box.intersects(other, tol);
}

bool hasMarkedEdge(EdgeLoop const& loop) {
  for (GEdge const* edge : LoopEdges(loop))
    if (edge->m_edgeFlags & EF_MARK) return true;
  return false;
}

// Adds what the face reaches beyond the box.
Err addFaceBox(Face const* face, Outline const& roughBox, TessEpsCntrl const& tols, Outline* total) {
  if (!roughBox.isEmpty() && total->containsOtherOutline(roughBox, BOX_TOL)) return ERR_SUCCESS;
  Plane const* const plane = roughBox.isEmpty() ? nullptr : surfaceCast<Plane>(face->getSurface());
  if (!plane) {
    Outline box;
    if (face->computeBBox(tols, &box)) return ERR_FAILURE;
    total->add(box);
    return ERR_SUCCESS;
  }
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Outline const loopBox = getLoopBox(*loop, *plane);
    if (!loopBox.isEmpty() && total->containsOtherOutline(loopBox, BOX_TOL)) continue;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) total->add(computeEdgeBox(it.data(), tols));
  }
  return ERR_SUCCESS;
}

}

Err BooleanController::measureGeom0() {
  m_outlines[0].makeEmpty();
  m_geom0RoughBoxes.resize(m_geom0Faces.size());
  for (int i = 0; i < m_geom0Faces.size(); ++i) {
    GNode const& node = *m_geom0Faces[i];
    if (!node.getBoundingBoxDirectly(&m_geom0RoughBoxes[i])) m_geom0RoughBoxes[i].makeEmpty();
    if (addFaceBox(m_geom0Faces[i], m_geom0RoughBoxes[i], *m_pTessEpsCntrl, &m_outlines[0])) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// Far edges can stay only where the result has what lies outside of the second operand's box.
Err BooleanController::measureGeom0NearGeom1() {
  bool const keepsFarEdges = (m_opType == BtIntersect) == m_bGeom1Inverted;
  if (!keepsFarEdges || m_geomOpen[1])
    return m_pGeom0->computeBBoxes(nullptr, &m_faceOutlines, &m_edgeOutlines, nullptr, /*keepEntries=*/true);

  // Curves may stick out between the stored points of their edges.
  double const tol = m_pTessEpsCntrl->getTessTol() + m_pTessEpsCntrl->getVertexEps();
  for (int i = 0; i < m_geom0Faces.size(); ++i) {
    Face* const face = m_geom0Faces[i];
    Outline const& roughBox = m_geom0RoughBoxes[i];
    if (isApart(roughBox, m_outlines[1], tol)) {
      for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) m_farLoops.insert(loop);
      continue;
    }
    Plane const* const plane = roughBox.isEmpty() ? nullptr : surfaceCast<Plane>(face->getSurface());
    Outline& faceBox = m_faceOutlines[face];
    if (!plane) {
      if (face->computeBBox(*m_pTessEpsCntrl, &faceBox, &m_edgeOutlines, nullptr, /*keepMaps=*/true))
        return ERR_FAILURE;
      continue;
    }
    for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      Outline const loopBox = getLoopBox(*loop, *plane);
      if (isApart(loopBox, m_outlines[1], tol)) {
        m_farLoops.insert(loop);
        faceBox.add(loopBox);
        continue;
      }
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
        Outline& edgeBox = m_edgeOutlines[it.data()];
        if (edgeBox.isEmpty()) edgeBox = computeEdgeBox(it.data(), *m_pTessEpsCntrl);
        faceBox.add(edgeBox);
      }
    }
  }
  return ERR_SUCCESS;
}

bool BooleanController::isFaceFar(Face const* face) const {
  return !m_farLoops.empty() && !m_faceOutlines.count(face) && face->getFirstLoop() &&
         m_farLoops.count(face->getFirstLoop());
}

// They begin where new ones would: with their first edge in the geometry's list. No other loops are left by now. Faces
// whose loops may have to be sorted by these edges are added.
Err BooleanController::restartFarLoops(Arr<Edge*> const& edges, LoopsOfFaces* unsorted) {
  if (m_farLoops.empty()) return ERR_SUCCESS;
  Arr<EdgeLoop*> lateLoops;
  for (Edge* edge : edges) {
    if (!edge->isActive()) continue;
    for (GEdgeBase* before : edge->m_prev) {
      if (!before || !before->isLoop()) continue;
      auto* const loop = static_cast<EdgeLoop*>(before);
      EdgeLoop const* const next = loop->nextLoop();
      bool const isLate = hasMarkedEdge(*loop);
      if (isLate) lateLoops.append(loop);
      if (isLate || (next && hasMarkedEdge(*next))) (*unsorted)[loop->getFace()];
    }
    edge->m_edgeFlags |= EF_MARK;
  }
  for (Edge* edge : edges) edge->m_edgeFlags &= ~EF_MARK;
  if (lateLoops.empty()) return ERR_SUCCESS;

  std::unordered_map<Edge const*, int> places;
  for (int i = 0; i < edges.size(); ++i) places[edges[i]] = i;
  for (EdgeLoop* loop : lateLoops) {
    Edge* first = loop->first();
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
      if (places[it.data()] < places[first]) first = it.data();
    loop->removeFromLoop();
    if (first->insertLoop(loop)) return ERR_FAILURE;
    m_rebuiltFaces.insert(loop->getFace());
  }
  return ERR_SUCCESS;
}
