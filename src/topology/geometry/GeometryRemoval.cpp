// How faces, edges and loops leave a geometry.
#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/FacesRemovalEdgeCleaner.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

// It may lead to another node: those that came from elsewhere have kept their tags.
static void clearTableEntry(GNode const& node, GeomGenerator* generator) {
  if (generator && generator->getGeomFromId(node.getTag()) == &node) generator->clearGeomTableEntry(node.getTag());
}

void Geometry::removeEdge(Edge* edge, GeomGenerator* generator) {
  if (edge->m_next[0] || edge->m_next[1]) return A_WARN(8, "Bad call to Geometry::removeEdge: edge is still linked.");
  int const i = findEdge(edge);
  if (i < 0) return;
  ::clearTableEntry(*edge, generator ? generator : m_pCurGeomGenerator);
  m_pEdges.remove(i);
}

void Geometry::clearTableEntry(GNode const& node) { ::clearTableEntry(node, m_pCurGeomGenerator); }

// Removing a face

static int findFace(OwnerArr<GFace> const& faces, Face const* face) {
  int i = 0;
  while (i < faces.size() && faces[i] != face) ++i;
  return i < faces.size() ? i : -1;
}

template <class Visit>
static void visitEdges(Face const& face, Visit visit) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge* edge : LoopEdges(*loop)) visit(static_cast<Edge*>(edge));
}

static Edge const* findFirstEdge(Face const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop)) return static_cast<Edge const*>(edge);
  return nullptr;
}

// The edges behind which there is another face stay with that face, on side 0.
static void leaveSharedEdges(Face& face, crs::Set<Edge*>* swappedEdges) {
  Arr<Edge*> shared;
  visitEdges(face, [&](Edge* edge) {
    Face const* const other = edge->getOtherFace(&face);
    if (other && other != &face) shared.append(edge);
  });
  for (Edge* edge : shared) {
    int const side = edge->getSide(&face);
    edge->removeFromLoop(&face, /*updateFaceEnvelope=*/false);
    edge->setFace(side, nullptr);
    if (side != 0) continue;
    edge->swapSides();
    if (swappedEdges) swappedEdges->insert(edge);
  }
}

static void forgetFace(Edge& edge, Face const& face) {
  if (edge.m_face[0] == &face) {
    if (edge.m_face[1]) {
      edge.swapSides();
    } else {
      edge.setFace(0, nullptr);
    }
  }
  if (edge.m_face[1] == &face) edge.setFace(1, nullptr);
}

// Deletes the loops and their edges. Edges outside the loops may still name the face, which a face that goes must not leave
// behind.
void Geometry::removeLoopsWithEdges(Face& face, bool faceStays) {
  std::unordered_set<Edge const*> own;
  visitEdges(face, [&](Edge const* edge) { own.insert(edge); });
  face.removeAllLoops();
  if (faceStays && own.empty()) return;

  int numKept = 0;
  for (int i = 0; i < m_pEdges.size(); ++i) {
    Edge* const edge = m_pEdges[i];
    if (own.count(edge)) {
      clearTableEntry(*edge);
      continue;
    }
    if (edge && !faceStays) forgetFace(*edge, face);
    if (numKept < i) m_pEdges.slot(numKept).swap(m_pEdges.slot(i));
    ++numKept;
  }
  m_pEdges.resize(numKept);
}

void Geometry::removeFaceRegions(Face& face, FacesRemovalEdgeCleaner* cleaner, char const* warningForOthers) {
  for (int i = 0; i < face.m_regions.size();) {
    if (auto* const region = dynamic_cast<Face*>(face.m_regions[i])) {
      removeFace(region, /*makeInactive=*/false, nullptr, &face, cleaner);
    } else {
      A_WARN(5, "%s", warningForOthers);
      ++i;
    }
  }
}

void Geometry::removeFace(Face* pFace, bool makeInactive, crs::Set<Edge*>* swappedEdges, Face* pOwnerFace,
                          FacesRemovalEdgeCleaner* cleaner) {
  if (!pFace) return;
  if (swappedEdges) swappedEdges->clear();

  OwnerArr<GFace>* list = pOwnerFace ? &pOwnerFace->m_regions : &m_faces;
  int slot = findFace(*list, pFace);
  if (slot < 0 && pOwnerFace) {
    if (cleaner) cleaner->addRemovedFace(pFace, /*takeOwnership=*/!ownsFace(pFace));
    return A_WARN(8, "pOwnerFace is supplied, but pFace is not a face region owned by pOwnerFace.");
  }
  Face const* owner = nullptr;
  if (slot < 0 && isAFaceRegionThisIsASlowFunction(pFace, &owner)) {
    A_WARN(5, "pFace is a face region of one face in the geometry, but pOwnerFace is not supplied.");
    list = &const_cast<Face*>(owner)->m_regions;
    slot = findFace(*list, pFace);
  }
  bool const isStandalone = slot < 0;
  if (isStandalone) {
    Edge const* const edge = findFirstEdge(*pFace);
    if (edge && !ownsEdge(edge)) {
      if (cleaner) cleaner->addRemovedFace(pFace, /*takeOwnership=*/true);
      return A_WARN(8, "Edges in the standalone face pFace are not owned by the geometry.");
    }
  }

  removeFaceRegions(*pFace, cleaner, "Null face region in Geometry::removeFace.");
  leaveSharedEdges(*pFace, swappedEdges);
  if (cleaner) {
    cleaner->addRemovedFace(pFace, /*takeOwnership=*/isStandalone);
  } else {
    removeLoopsWithEdges(*pFace, /*faceStays=*/makeInactive);
  }

  if (makeInactive) {
    pFace->setInactive(true);
  } else if (!isStandalone) {
    clearTableEntry(*pFace);
    if (cleaner) {
      cleaner->keepAlive(static_cast<Face*>(list->take(slot)));
    } else {
      list->remove(slot);
    }
  }
}

// Removing loops

void Geometry::removeLoopAndAssocLoops(EdgeLoop** loop, Arr<EdgeLoop*>* loopsToClear) {
  Arr<EdgeLoop*> joined;
  std::unordered_set<EdgeLoop const*> known;
  auto const add = [&](EdgeLoop* found) {
    if (found && known.insert(found).second) joined.append(found);
  };
  add(*loop);
  for (int i = 0; i < joined.size(); ++i) {
    EdgeLoop const& current = *joined[i];
    for (GEdge* gEdge : LoopEdges(current)) {
      auto* const edge = static_cast<Edge*>(gEdge);
      if (Face* const other = edge->getOtherFace(current.getFace())) add(edge->getLoop(other));
    }
  }

  for (EdgeLoop* gone : joined) {
    Face& face = *gone->getFace();
    if (int const i = loopsToClear ? loopsToClear->find(gone) : -1; i >= 0) (*loopsToClear)[i] = nullptr;
    (void)removeLoopFromFace(gone, this);
    if (!face.getFirstLoop()) face.setInactive(true);
  }
  *loop = nullptr;
}

// Emptying

void Geometry::removeAll() {
  if (m_pCurGeomGenerator) m_pCurGeomGenerator->clearGeomTable(this);
  for (int i = 0; i < m_faces.size(); ++i)
    if (auto* const face = dynamic_cast<Face*>(m_faces[i]))
      removeFaceRegions(*face, nullptr, "Null entry in list of face regions.");
  // One by one: a shared surface that goes may renumber those of the faces that are left.
  while (!m_faces.empty()) m_faces.remove(m_faces.size() - 1);
  m_pEdges.clear();
}
