// The loops of the faces that have changed, and the end of what isn't needed any more.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "FaceBooleanOps";

namespace {

class LoopRebuilder {
 public:
  explicit LoopRebuilder(FaceBooleanController& controller) : m_controller(controller) {}

  Err run() {
    bool const areFacesSet = collectKeptEdges();
    collectLinkedEdges();
    if (!areFacesSet) return A_FAIL(ERR_FAILURE, 5, "At least one edge's face is not properly set.");

    // Each pass is done for all faces before the next, because they share edges.
    tracePass(0, "");
    bool isRelinked = leaveUnchangedFaces();
    for (auto const& [face, edges] : m_edgesOfFace) dismantleLoops(face, edges);
    tracePass(1, "");
    releaseUnusedEdges();
    tracePass(2, "Removing edge's prev and next for faces\n");
    for (auto const& [face, edges] : m_edgesOfFace) clearLinks(face, edges);
    tracePass(3, ">>>>>>>>>>>>>>>>>> all modified edges:\n");
    for (auto const& [face, edges] : m_edgesOfFace) {
      isRelinked &= relink(face, edges);
      if (!isRelinked && isTracingFaceBoolean()) reportRelinkedFace(face, edges);
    }
    tracePass(4, "");
    for (auto const& [face, edges] : m_edgesOfFace) reportNumEdges(face, edges);
    if (!isRelinked && isTracingFaceBoolean())
      dbgReportGraphStructure(m_controller, "-;Relink Failure", isFaceBooleanTestHarnessOn());
    return isRelinked ? ERR_SUCCESS : ERR_FAILURE;
  }

 private:
  static void tracePass(int pass, char const* text) { traceFaceBoolean(">>> IAUL() pass %d\n%s", pass, text); }

  // False: some edge lacks a face that it should have.
  bool collectKeptEdges() {
    bool areFacesSet = true;
    for (int i = 0; i < m_controller.m_edgeSegments.size(); ++i) {
      FbEdgeSegment const& segment = *m_controller.m_edgeSegments[i];
      if (!segment.isKept()) continue;
      Face* const faces[] = {segment.m_pEdge->getFace(0), segment.m_pEdge->getFace(1)};
      int const tag = segment.m_pEdge->getTag();
      traceFaceBoolean("Es%dt%d faces: {Ft%d,Ft%d}", segment.m_id, tag, tagOf(faces[0]), tagOf(faces[1]));
      if (m_controller.m_nFaceBooleanType == FbtSplit ? !faces[0] || !faces[1] : !faces[0] && !faces[1]) {
        areFacesSet = false;
        AString const text = AString::format("Es%dt%d has improper faces: {Ft%d,Ft%d}", segment.m_id, tag,
                                             tagOf(faces[0]), tagOf(faces[1]));
        traceFaceBoolean("%s", text.c_str());
        if (isFaceBooleanTestHarnessOn()) journalFaceBoolean(AString::format("FBTH;-;%s;", text.c_str()));
      }
      for (Face* face : faces) {
        if (face && m_controller.m_facesToManage.count(face)) m_edgesOfFace[face].insert(segment.m_pEdge);
      }
    }
    return areFacesSet;
  }

  void collectLinkedEdges() {
    for (Face* face : m_controller.m_facesToManage) {
      for (EdgeLoopIter it(face); !it.isDone(); it.increment()) m_edgesOfFace[face].insert(it.data());
    }
  }

  // False: one of them isn't valid any more, for its edges may have been cut.
  bool leaveUnchangedFaces() {
    bool areValid = true;
    for (auto const& [face, edges] : m_controller.m_faceEdges) {
      auto const now = m_edgesOfFace.find(face);
      if (now == m_edgesOfFace.end() || now->second != edges) continue;
      traceFaceBoolean("%sFt%d will be unchanged.\n", getMark(face), face->getTag());
      m_edgesOfFace.erase(now);
      m_controller.m_facesToManage.erase(face);
      areValid &= m_controller.m_bKeepGeomWhole || isFaceValid(face);
    }
    return areValid;
  }

  static void dismantleLoops(Face* face, FbEdgeSet const& edges) {
    for (Edge* edge : edges) FaceBooleanController::unlinkEdgeFromFaceLoop(edge, face);
    for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
    face->removeAllLoops();
  }

  void releaseUnusedEdges() {
    for (Edge* edge : FbEdgeSet(m_controller.m_spEdgeMaybeUnused)) m_controller.releaseEdgeFromFaces(edge);
    m_controller.m_spEdgeMaybeUnused.clear();
  }

  void clearLinks(Face* face, FbEdgeSet const& edges) const {
    for (Edge* edge : edges) {
      int const side = edge->getSide(face);
      if (side < 0) continue;
      clearLinksOnSide(edge, side);
      if (m_edgesOfFace.count(edge->getFace(1 - side))) clearLinksOnSide(edge, 1 - side);
    }
  }
  static void clearLinksOnSide(Edge* edge, int side) {
    traceFaceBoolean("  Et%dp%p's Fi%dt%d\n", edge->getTag(), static_cast<void*>(edge), side,
                     tagOf(edge->getFace(side)));
    edge->setPrev(nullptr, side);
    edge->setNext(nullptr, side);
  }

  bool relink(Face* face, FbEdgeSet const& edgeSet) const {
    Arr<Edge*> edges;
    for (Edge* edge : edgeSet) edges.append(edge);
    bool succeeded = false;
    try {
      succeeded =
          !relinkEdgesOnFaceGeometrically(face, edges, *m_controller.m_pTessEpsCntrl, /*allowUnlinked=*/false) &&
          (m_controller.m_bKeepGeomWhole ? boundsFace(edges, face) : isFaceValid(face));
    } catch (...) {
      if (isFaceBooleanTestHarnessOn()) journalFaceBoolean("FBTH;-;relink exception;");
      traceFaceBoolean("Exception caused Ft%d relink failure.\n", face->getTag());
      return false;
    }
    AString const text = AString::format("Ft%d relink %s.", face->getTag(), succeeded ? "succeeded" : "failed");
    traceFaceBoolean("%s", text.c_str());
    if (isFaceBooleanTestHarnessOn())
      journalFaceBoolean(AString::format("FBTH;%s;%s;", succeeded ? "+" : "-", text.c_str()));
    return succeeded;
  }

  // The relinking leaves out edges that enclose nothing. The face beyond them would stay open.
  static bool boundsFace(Arr<Edge*> const& edges, Face const* face) {
    return std::all_of(edges.begin(), edges.end(), [face](Edge const* edge) { return edge->getSide(face) >= 0; });
  }

  // Where corners of the operands almost agree, the relinking may join ends further apart than those of a valid face, or lead
  // loops across themselves or the wrong way round. Faces of a whole geometry stay that way as long as no edge is left out: a
  // failure would leave the geometry half changed.
  bool isFaceValid(Face* face) const {
    TessEpsCntrl const& tols = *m_controller.m_pTessEpsCntrl;
    for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      loop->updateOpenStatus(tols);
      if (loop->isOpen()) return false;
    }
    face->updateEnvelope(/*updateLoops=*/true);
    return isSoundFace(*face, tols);
  }

  char const* getMark(Face* face) const { return operandMark(m_controller.m_faces[1].count(face) ? 1 : 0); }

  void reportRelinkedFace(Face* face, FbEdgeSet const& edges) {
    AString text = AString::format("%sFt%d reports using:", getMark(face), face->getTag()), report;
    for (Edge const* edge : edges) text += AString::format(" Et%d", edge->getTag());
    m_controller.reportSuspiciousPoints(/*check=*/true, &report);
    text += report;
    traceFaceBoolean("%s", text.c_str());
    if (isFaceBooleanTestHarnessOn()) journalFaceBoolean(AString::format("FBTH;-;%s", text.c_str()));
  }

  void reportNumEdges(Face* face, FbEdgeSet const& edges) const {
    if (!isListingFaceBooleanGraph()) return;
    AString const text =
        AString::format("%sFt%d has %d edges.\n", getMark(face), face->getTag(), static_cast<int>(edges.size()));
    traceFaceBoolean("%s", text.c_str());
    if (isFaceBooleanTestHarnessOn()) journalFaceBoolean(AString::format("FBTH:?;%s", text.c_str()));
  }

  FaceBooleanController& m_controller;
  FbFaceMap<FbEdgeSet> m_edgesOfFace;  // that are to bound it
};

}

Err FaceBooleanController::identifyAndUpdateLoops() { return LoopRebuilder(*this).run(); }

// Clean-up

template <class Map, class Value>
static void eraseValue(Map* map, Value const* value) {
  std::erase_if(*map, [value](auto const& entry) { return entry.second == value; });
}

// The copy that is turned the other way may have stayed instead.
static void replaceByTurnedCopy(FaceBooleanController const& controller, Face* face) {
  auto const turned = controller.m_turnedCopies.find(face);
  if (turned == controller.m_turnedCopies.end() || controller.m_facesToRemove.count(turned->second)) return;
  for (auto& [source, copy] : *controller.m_pGeom1FaceMap) {
    if (copy == face) copy = turned->second;
  }
}

static void forgetFace(FaceBooleanController& controller, Face* face) {
  if (controller.m_pGeom1FaceMap) {
    replaceByTurnedCopy(controller, face);
    eraseValue(controller.m_pGeom1FaceMap, face);
  }
  if (FaceToFaceMap* const partners = controller.m_pGeom1FaceMap2) {
    partners->erase(face);
    eraseValue(partners, face);
  }
  if (!controller.m_pEdgeOriginMap) return;
  // Edges between faces that all go are deleted with them.
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Face* const other = it.data()->getOtherFace(face);
    if (!other || controller.m_facesToRemove.count(other)) controller.m_pEdgeOriginMap->erase(it.data());
  }
}

bool FaceBooleanController::cleanUpGeometry() {
  GeomGenerator* const generator = m_pGeom0->getCurGeomGenerator();
  Arr<Edge*> edges;
  m_pGeom0->getEdges(edges, /*activeOnly=*/false);
  for (Edge* edge : edges) {
    if (edge->isActive() || !m_geom1CopiedEdges.erase(edge)) continue;
    traceFaceBoolean("removing inactive edge Et%dp%p has Ft%d and Ft%d\n", edge->getTag(), static_cast<void*>(edge),
                     tagOf(edge->getFace(0)), tagOf(edge->getFace(1)));
    if (m_pEdgeOriginMap) {
      m_pEdgeOriginMap->erase(edge);
      eraseValue(m_pEdgeOriginMap, edge);
    }
    m_pGeom0->removeEdge(edge, generator);
  }
  for (Face* face : m_facesToRemove) forgetFace(*this, face);
  while (!m_facesToRemove.empty()) {
    Face* const face = *m_facesToRemove.begin();
    m_facesToRemove.erase(m_facesToRemove.begin());
    m_pGeom0->removeFace(face, /*makeInactive=*/false);
  }
  dbgReportSingleSidedEdges(*m_pGeom0, "FBC::CUG:", m_bKeepGeomWhole);
  return true;
}

Err FaceBooleanController::updateEnvelopes() {
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) it.data()->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}
