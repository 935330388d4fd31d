#include "geomops/sewing/ReplaceFaces.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "ReplaceFaces";

using AttachmentMap = crs::Map<int, Arr<EdgeOnFace>>;
using FaceSet = crs::Set<Face*>;

// The attachment map

static bool isAttached(Edge const* edge, AttachmentMap const& attachments) {
  if (!edge) return A_FAIL(false, 5, "Null edge.");
  auto const found = attachments.find(edge->getTag());
  if (found == attachments.end()) {
    return A_FAIL(false, 5,
                  "A boundary edge of the set of faces to be replaced is not included in the attachment map.");
  }
  return !found->second.empty() || A_FAIL(false, 5, "Missing target information in attachment map.");
}

static bool areTargetsValid(Arr<EdgeOnFace> const& targets, FaceSet const& newFaces) {
  if (targets.empty()) return A_FAIL(false, 5, "An edge in the attachment map has no target information.");
  for (EdgeOnFace const& target : targets) {
    Face* onlyFace;
    if (!target.m_pEdge || !target.m_pEdge->isSingleSided(&onlyFace)) {
      return A_FAIL(false, 5, "A target edge is not one-sided.");
    }
    if (!newFaces.contains(target.m_pFace)) {
      return A_FAIL(false, 5, "A target face listed in the attachment map is not contained in pNewFacesGeom.");
    }
    if (getSideOfFace(target.m_pEdge, target.m_pFace) < 0) {
      return A_FAIL(false, 5, "A target edge listed in the attachment map is not part of the associated target face.");
    }
  }
  return true;
}

static Err validateAttachmentInfo(FaceSet const* facesToReplace, Geometry* newFacesGeom,
                                  AttachmentMap const* attachments, bool* isValid, Arr<Arr<EdgeOnFace>>* boundaries,
                                  Arr<Face*>* newFaces) {
  if (isValid) *isValid = false;
  if (!facesToReplace || !newFacesGeom || !attachments || !isValid) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for validateAttachmentInfo.");
  }
  for (ActiveFaceIter it(newFacesGeom); !it.isDone(); it.increment()) newFaces->append(it.data());
  if (getFaceSetBoundary(facesToReplace, boundaries, /*backwards=*/false)) return ERR_FAILURE;

  for (Arr<EdgeOnFace> const& loop : *boundaries)
    for (EdgeOnFace const& place : loop)
      if (!isAttached(place.m_pEdge, *attachments)) return ERR_SUCCESS;
  FaceSet const newFaceSet(newFaces->begin(), newFaces->end());
  for (auto const& [tag, targets] : *attachments)
    if (!areTargetsValid(targets, newFaceSet)) return ERR_SUCCESS;
  *isValid = true;
  return ERR_SUCCESS;
}

// The border, as a sewer knows it

static Err createBoundary(Arr<Arr<EdgeOnFace>> const& loops, FaceSet const& facesToReplace,
                          AttachmentMap const& attachments, ShellSewer& sewer, Arr<BSeg*>* boundaries) {
  boundaries->resize(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    for (EdgeOnFace const& place : loops[i]) {
      Edge* const edge = place.m_pEdge;
      bool const isReplaced[2] = {facesToReplace.contains(edge->getFace(0)), facesToReplace.contains(edge->getFace(1))};
      if (isReplaced[0] == isReplaced[1]) return A_FAIL(ERR_FAILURE, 5, "Non-boundary boundary edge?!");
      int const side = isReplaced[0] ? 0 : 1;
      for (EdgeOnFace const& target : attachments.at(edge->getTag())) {
        BSeg* const bseg = sewer.createInitialOutSideBSeg(edge, !edgeRunsWithLoop(edge, 1 - side), 1 - side);
        bseg->m_pTargetEdge = target.m_pEdge;
        bseg->m_targetPnt = target.m_pEdge->m_first;
        bseg->m_bOverlap = true;
        bseg->m_pTargetFace = target.m_pFace;
        bseg->m_bAlongTargetNormal = !target.m_pFace->isNormalFlipped();
        appendBSegToRing((*boundaries)[i], bseg);
      }
    }
  }
  return ERR_SUCCESS;
}

// Edges that join new faces to side faces

namespace {

class EdgeGluer {
 public:
  explicit EdgeGluer(Geometry* geom) : m_geom(geom) {}

  Err glueRing(BSeg* ring) {
    m_previousBorderEdge = m_previousNewEdge = nullptr;
    for (BSeg* bseg : getRingMembers(ring))
      if (glue(bseg)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

 private:
  Err glue(BSeg* bseg) {
    Edge *const borderEdge = bseg->m_pEdge, *const targetEdge = bseg->m_pTargetEdge;
    Face *const newFace = bseg->m_pTargetFace, *sideFace = nullptr;
    if (!borderEdge->isSingleSided(&sideFace)) A_WARN(5, "Edge should be one-sided.");
    if (!targetEdge || !newFace || !sideFace) return A_FAIL(ERR_FAILURE, 5, "Null edge or face.");
    int const sideFaceSide = getSideOfFace(borderEdge, sideFace);
    if (sideFaceSide < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology information.");
    if (bseg->m_side != 1 - sideFaceSide) {
      A_WARN(8, "BSeg's sides do not match edge's sides.");
      bseg->swapSides();
    }

    Edge* const edge = createEdge(*bseg, sideFace);
    if (!edge) return ERR_FAILURE;
    edge->getEdgePnts(&bseg->m_pnts);
    edge->insertBefore(targetEdge, newFace, /*updateEnvelopes=*/false);
    targetEdge->removeFromLoop(newFace, /*updateFaceEnvelope=*/false);

    // The loop of the side face runs against the border, so that later pieces of one edge come first.
    if (borderEdge == m_previousBorderEdge) {
      edge->insertBefore(m_previousNewEdge, sideFace, /*updateEnvelopes=*/false);
    } else {
      edge->insertBefore(borderEdge, sideFace, /*updateEnvelopes=*/false);
      borderEdge->removeFromLoop(sideFace, /*updateFaceEnvelope=*/false);
    }
    bseg->m_pEdge = edge;
    m_previousBorderEdge = borderEdge;
    m_previousNewEdge = edge;
    return ERR_SUCCESS;
  }

  // A copy of the target edge that has the side face on its free side.
  Edge* createEdge(BSeg const& bseg, Face* sideFace) const {
    int const side = getSideOfFace(bseg.m_pTargetEdge, bseg.m_pTargetFace);
    if (side < 0) return A_FAIL(nullptr, 5, "Target edge is not on target face.");
    EdgeHist const hist(ReplacedEdge, bseg.m_pTargetEdge->getTag(), -1, -1);
    Edge* const edge = bseg.m_pTargetEdge->copy(m_geom, &hist, /*copyLinks=*/false, /*keepTag=*/false);
    edge->setFace(1 - side, sideFace);
    if (edge->recomputePntsForFace(1 - side, /*reverseParam=*/false, /*curve=*/nullptr)) return nullptr;
    if (!edgeRunsWithLoop(edge, side) && edge->reverseParametrization()) return nullptr;
    if (side != bseg.m_side) edge->swapSides();
    return edge;
  }

  Geometry* m_geom;
  Edge *m_previousBorderEdge = nullptr, *m_previousNewEdge = nullptr;
};

}

static Err replaceFacesInternal(Geometry* geom, FaceSet const* facesToReplace, Geometry* newFacesGeom,
                                AttachmentMap const* attachments, bool checkSideFaces) {
  if (!geom || !facesToReplace || !newFacesGeom || !attachments) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for replaceFacesInternal.");
  }
  bool isValid;
  Arr<Arr<EdgeOnFace>> loops;
  Arr<Face*> newFaces;
  if (validateAttachmentInfo(facesToReplace, newFacesGeom, attachments, &isValid, &loops, &newFaces)) {
    return ERR_FAILURE;
  }
  if (!isValid) return ERR_BAD_ARGUMENTS;

  Arr<Face const*> targetFaces;
  for (Face const* face : newFaces) targetFaces.append(face);
  ShellSewer sewer(geom, &targetFaces, facesToReplace, SSD_NONE, /*allowFixingInvalidSideFaces=*/true,
                   /*splitDisjointTopFaces=*/true);
  Arr<BSeg*> boundaries;
  if (Err const err = createBoundary(loops, *facesToReplace, *attachments, sewer, &boundaries)) return err;
  if (sewer.removeFacesToReplace(boundaries)) return ERR_FAILURE;

  geom->transferContent(newFacesGeom);
  EdgeGluer gluer(geom);
  for (BSeg* ring : boundaries)
    if (gluer.glueRing(ring)) return ERR_TOPOLOGY;
  if (sewer.extendSideEdges(boundaries)) return ERR_TOPOLOGY;
  if (checkSideFaces && sewer.checkAndFixSideFaces(boundaries)) return ERR_TOPOLOGY;
  return ERR_SUCCESS;
}

Err replaceFaces(Geometry* pGeom, crs::Set<Face*> const* pFacesToReplace, Geometry* pNewFacesGeom,
                 crs::Map<int, Arr<EdgeOnFace>>& attachmentMap) {
  return replaceFacesInternal(pGeom, pFacesToReplace, pNewFacesGeom, &attachmentMap, /*checkSideFaces=*/true);
}

Err replaceFaces(Geometry* pGeom, Arr<crs::Set<Face*>> const& faceSets, Arr<Geometry*>& newFacesGeoms,
                 Arr<crs::Map<int, Arr<EdgeOnFace>>>& attachmentMaps) {
  if (!pGeom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for replaceFaces.");
  int const count = attachmentMaps.size();
  if (count <= 0 || faceSets.size() != count || newFacesGeoms.size() != count) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input array count.");
  }
  for (int i = 0; i < count; ++i) {
    if (replaceFacesInternal(pGeom, &faceSets[i], newFacesGeoms[i], &attachmentMaps[i],
                             /*checkSideFaces=*/i == count - 1)) {
      return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}
