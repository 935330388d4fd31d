// The faces that the kept edges bound in the result.
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceBooleanOps";

// Congruent faces

// Whether the other face's own segments are just those on the boundary of this one, and each coincides with one that stays.
static bool areCongruent(FbEdgeSegmentSet const& onBoundary, FbEdgeSegmentSet ownOfOther) {
  for (FbEdgeSegment* segment : onBoundary) {
    if (!segment->m_pOverlapSeg || !segment->m_pOverlapSeg->isKept() || !ownOfOther.erase(segment)) return false;
  }
  return ownOfOther.empty();
}

bool FaceBooleanController::identifyCongruentFaces() {
  if (m_nFaceBooleanType != FbtSplit) return true;
  for (auto const& [face, partners] : m_coSurfaceFaces[0]) {
    auto const own = m_faceOwnSegments.find(face);
    auto const onBoundary = m_faceBoundarySegments.find(face);
    if (own == m_faceOwnSegments.end() || onBoundary == m_faceBoundarySegments.end()) continue;
    for (Face* partner : partners) {
      auto const ownOfPartner = m_faceOwnSegments.find(partner);
      if (ownOfPartner == m_faceOwnSegments.end() || ownOfPartner->second.size() != own->second.size()) continue;
      if (!areCongruent(onBoundary->second, ownOfPartner->second)) continue;
      traceFaceBoolean("<Ft%d is congruent to >Ft%d\n", face->getTag(), partner->getTag());
      m_congruentFaces[face] = partner;
    }
  }
  return true;
}

// Substitution

Err FaceBooleanController::substituteFaceInEdge(Edge* edge, int side, Face* face) {
  Face* const oldFace = edge->getFace(side);
  if (!face) A_WARN(5, "Substituting with NULL Face.");
  releaseEdgeFromFace(edge, side);
  edge->setFace(side, face);
  if (m_bKeepGeomWhole) return edge->recomputePntsForFace(side, /*reverseParam=*/false, /*curve=*/nullptr);

  auto const toNew = m_coSurfaceTrfUVs.find({face, oldFace});
  if (toNew != m_coSurfaceTrfUVs.end()) return edge->recomputePntsForTrf(side, toNew->second);
  auto const toOld = m_coSurfaceTrfUVs.find({oldFace, face});
  if (toOld != m_coSurfaceTrfUVs.end()) {
    TrfUV inverse = toOld->second;
    return inverse.invert() ? ERR_FAILURE : edge->recomputePntsForTrf(side, inverse);
  }
  if (isTracingFaceBoolean())
    journalFaceBoolean(
        AString::format("FBTH;?;FacePair(Ft%d,Ft%d) not found for Et%d.", tagOf(face), tagOf(oldFace), tagOf(edge)));
  return ERR_FAILURE;
}

namespace {

// Lets each kept edge name the faces of the result.
class FaceSubstitution {
 public:
  explicit FaceSubstitution(FaceBooleanController& controller) : m_controller(controller) {
    if (controller.m_bKeepGeomWhole) return;
    ActiveFaceIter const first(controller.m_pGeom0);
    if (!first.isDone()) m_remainingFace = first.data();
  }

  void run() {
    if (m_controller.m_nFaceBooleanType == FbtSplit) {
      for (auto const& [face, partners] : m_controller.m_coSurfaceFaces[0])
        visitOwnSegments(0, face, &FaceSubstitution::takeOverlaidFace);
      for (int i = 0; i < m_controller.m_edgeSegments.size(); ++i) giveSurroundingFace(*m_controller.m_edgeSegments[i]);
    } else {
      // What is left of both faces is one face, the first.
      for (Face* face : m_controller.m_faces[1]) visitOwnSegments(1, face, &FaceSubstitution::takeRemainingFace);
    }
  }

 private:
  using Rule = void (FaceSubstitution::*)(FbEdgeSegment const&, int side);

  void visitOwnSegments(int operand, Face* face, Rule rule) {
    auto const own = m_controller.m_faceOwnSegments.find(face);
    if (own == m_controller.m_faceOwnSegments.end()) return;
    for (FbEdgeSegment const* segment : own->second) {
      if (!segment->isKept()) continue;
      int const side = segment->m_pEdge->getSide(face);
      if (operand == 1 && segment->m_pOverlapSeg) {
        A_WARN(5, "should not keep overlap in nGeom1");
      } else if (side < 0) {
        A_WARN(5, "face not found");
      } else {
        (this->*rule)(*segment, side);
      }
    }
  }

  // The other operand's face that lies over the edge on that side, if any does.
  void takeOverlaidFace(FbEdgeSegment const& segment, int side) {
    Face* const face = segment.m_pEdge->getFace(side);
    Face* const overlaid = segment.m_pOverlapSeg ? segment.m_pOpposingFaces[side] : segment.m_pOverlapFace;
    if (!overlaid || !m_controller.m_coSurfaceFaces[0].at(face).count(overlaid)) return;
    substitute(segment, side, overlaid, segment.m_pOverlapSeg ? "overlayed at edge" : "overlayed at face");
  }

  // An edge of operand 1 inside a face of operand 0 cuts that face: it has the rest of it on its free side.
  void giveSurroundingFace(FbEdgeSegment const& segment) {
    if (segment.getOperand() == 0 || !segment.isKept() || !segment.m_pOverlapFace) return;
    for (int side : {0, 1}) {
      if (!segment.m_pEdge->getFace(side)) return substitute(segment, side, segment.m_pOverlapFace, "surrounding");
    }
  }

  void takeRemainingFace(FbEdgeSegment const& segment, int side) {
    if (!m_remainingFace) return A_WARN(5, "EusReplaceExisting rule has no pRemainingFace");
    substitute(segment, side, m_remainingFace, "remaining");
  }

  void substitute(FbEdgeSegment const& segment, int side, Face* face, char const* reason) {
    Edge* const edge = segment.m_pEdge;
    traceFaceBoolean("Subst %s %sEs%dt%d Fi%dt%d with Fi%dt%d\n", reason, operandMark(segment.getOperand()),
                     segment.m_id, edge->getTag(), side, tagOf(edge->getFace(side)), side, tagOf(face));
    if (m_controller.substituteFaceInEdge(edge, side, face)) A_WARN(5, "substituteFaceInEdge() failed");
  }

  FaceBooleanController& m_controller;
  Face* m_remainingFace = nullptr;
};

}

bool FaceBooleanController::updateEdgesFaces() {
  FaceSubstitution(*this).run();
  return true;
}

// Edges that have the same face on both sides by now

bool FaceBooleanController::removeSpuriousEdgeSegments() {
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment& segment = *m_edgeSegments[i];
    if (!segment.isKept()) continue;
    Edge* const edge = segment.m_pEdge;
    if (edge->getFace(0) != edge->getFace(1)) continue;
    traceFaceBoolean("DELETING: Es%dt%dg%d unnecessarily splits Ft%d.\nm_spEdgeMaybeUnused.insert(Et%d);\n",
                     segment.m_id, edge->getTag(), segment.m_pGraphEdge->m_id, tagOf(edge->getFace(0)), edge->getTag());
    segment.m_nStatus = FbssDelete;
    for (int side : {0, 1}) releaseEdgeFromFace(edge, side);
    m_spEdgeMaybeUnused.insert(edge);
  }
  return true;
}

// What is left to do

bool FaceBooleanController::identifyEdgesAndFacesToBeManaged() {
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment const& segment = *m_edgeSegments[i];
    if (!segment.isKept()) continue;
    m_spEdgeMaybeUnused.erase(segment.m_pEdge);
    for (int side : {0, 1}) {
      if (Face* const face = segment.m_pEdge->getFace(side)) m_facesToManage.insert(face);
    }
  }
  m_facesToRemove = m_faces[1];
  for (auto const& [face, partners] : m_coSurfaceFaces[0]) m_facesToRemove.insert(face);
  for (Face* face : m_facesToManage) m_facesToRemove.erase(face);
  return true;
}

bool FaceBooleanController::geometryWillChange() const { return !m_facesToRemove.empty() || !m_facesToManage.empty(); }
