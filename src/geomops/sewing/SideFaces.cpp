// The side faces, tested and repaired when they reach the top faces.

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

static char const A_SOURCE[] = "SewShell";

Err ShellSewer::getDegenSideJoinFaces(crs::Set<Face*>* faces, bool onlyDegenerate, bool keepContents) const {
  if (!faces) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ShellSewer::getDegenSideJoinFaces.");
  if (!keepContents) faces->clear();
  if (!m_pGeom) return A_FAIL(ERR_FAILURE, 5, "ShellSewer stored a null Geometry.");
  GeomGenerator* const generator = m_pGeom->getCurGeomGenerator();
  if (!generator) return A_FAIL(ERR_FAILURE, 5, "No active GeomGenerator for SewShell.");

  FaceHist const pattern(DegenSideJoinFace, -1, -1);
  for (MatchingActiveFaceTableIter it(*generator, pattern, /*exact=*/false); !it.isDone(); ++it) {
    Face* const face = dynamic_cast<Face*>(generator->getGeomFromIdForWrite(it.getId()));
    if (!face || !face->isActive()) {
      A_WARN(10, "Error in MatchingActiveFaceTableIter");
      continue;
    }
    if (!onlyDegenerate || faceIsDegenerate(face, getTessEpsCntrl())) faces->insert(face);
  }
  return ERR_SUCCESS;
}

Err ShellSewer::findChangedSideLoops(Arr<BSeg*> const& boundaries, Arr<EdgeLoop*>* loops) {
  crs::Set<EdgeLoop const*> known;
  for (BSeg* ring : boundaries) {
    for (BSeg const* bseg : getRingMembers(ring)) {
      Face* const sideFace = bseg->getSideFace();
      if (!sideFace) return A_FAIL(ERR_FAILURE, 5, "Internal error: null side face for bseg.");
      Edge* const before = bseg->m_pEdge->prev(sideFace);
      if (!before || before == bseg->m_pNext->m_pEdge) continue;
      EdgeLoop* const loop = before->getLoop(sideFace);
      if (!loop || !loop->first()) {
        return A_FAIL(ERR_FAILURE, 5, "Internal error: null or empty side edge loop for bseg.");
      }
      if (known.insert(loop).second) loops->append(loop);
    }
  }
  return ERR_SUCCESS;
}

static EdgeIntersectionCheckOptions getSideLoopOptions(Geometry const& geom) {
  EdgeIntersectionCheckOptions options;
  options.checkSelfIntersection = true;
  options.ignoreDegenerateEdges = true;
  options.useOldModel = options.degenTestNoScale = geom.useOldIntersectors();
  return options;
}

// After a repair, by the edge that the loop began with; the first loop when there is none.
static Err findLoopAgain(Face* face, Edge const* firstEdge, EdgeLoop** out) {
  *out = face->getFirstLoop();
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first()) return A_FAIL(ERR_FAILURE, 5, "Unexpected error: pAfterLoop is empty");
    if (loop->first() == firstEdge) {
      *out = loop;
      break;
    }
  }
  return ERR_SUCCESS;
}

Err ShellSewer::checkAndFixSideLoop(EdgeLoop* loop, bool isDegenerate, crs::Set<Face*>& degenerateFaces,
                                    bool* isRepaired) {
  *isRepaired = false;
  Face* const face = loop->getFace();
  if (removeDegenerateEdges(face, getTessEpsCntrl(), &degenerateFaces)) return ERR_FAILURE;
  if (!loop->isLoopOk(getTessEpsCntrl(), getSideLoopOptions(*m_pGeom), /*checkOrientation=*/false, /*face=*/nullptr)) {
    if (!isDegenerate && !m_allowFixingInvalidSideFaces) return ERR_SIDE_FACE;
    *isRepaired = true;
    Edge const* const firstEdge = loop->first();
    bool isRemoved = false, isFlipped = false, isChanged = false;
    if (fixFaceDegeneracies(m_pGeom, face, /*version=*/isDegenerate ? 0 : 1, /*keepUniformLoops=*/false,
                            /*splitIntoFaces=*/true, &isRemoved, &isFlipped, &isChanged)) {
      return A_FAIL(isDegenerate ? ERR_FAILURE : ERR_SIDE_FACE, 5, "Error fixing or removing a side face.");
    }
    if (isRemoved) return ERR_SUCCESS;
    if (isChanged && findLoopAgain(face, firstEdge, &loop)) return ERR_FAILURE;
  }
  if (loop && loop->isCCW() != loop->shouldBeCCW(/*face=*/nullptr)) face->flipNormal();
  return ERR_SUCCESS;
}

Err ShellSewer::checkAndFixSideFaces(Arr<BSeg*>& boundaries) {
  Arr<EdgeLoop*> loops;
  crs::Set<Face*> joinFaces;
  if (findChangedSideLoops(boundaries, &loops) ||
      getDegenSideJoinFaces(&joinFaces, /*onlyDegenerate=*/true, /*keepContents=*/false)) {
    return ERR_FAILURE;
  }
  crs::Set<Face*> degenerateFaces = joinFaces;
  std::vector<Face*> faces;  // a repair may delete the loops
  for (EdgeLoop const* loop : loops) {
    faces.push_back(loop->getFace());
    if (!faces.back()) return A_FAIL(ERR_FAILURE, 5, "EdgeLoop has no face.");
    if (faceIsDegenerate(faces.back(), getTessEpsCntrl())) degenerateFaces.insert(faces.back());
  }

  crs::Set<Face const*> repaired;  // with all their loops
  for (int i = 0; i < loops.size(); ++i) {
    Face* const face = faces[i];
    if (repaired.contains(face) || joinFaces.contains(face)) continue;
    bool isRepaired;
    if (Err const err = checkAndFixSideLoop(loops[i], degenerateFaces.contains(face), degenerateFaces, &isRepaired)) {
      return err;
    }
    if (isRepaired) repaired.insert(face);
  }
  return ERR_SUCCESS;
}
