// The side faces, tested and repaired when they reach the top faces.

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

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

// To which side of the face the one beyond an edge goes on. loopParam: along the loop of the face.
static double getRiseOfFaceBeyond(Edge const* edge, double loopParam, Face const* face) {
  int const side = getSideOfFace(edge, face);
  Face const* const beyond = edge->getFace(1 - side);
  UV uv, uvBeyond;
  XYZ pnt, tangent, normal, normalBeyond;
  if (!beyond || edge->evalUVAlongFaceLoop(loopParam, side, uv) ||
      edge->evalUVAlongFaceLoop(1 - loopParam, 1 - side, uvBeyond) ||
      edge->evalxyz(1 - loopParam, beyond, pnt, tangent, nullptr) || tangent.unit()) {
    return 0;
  }
  face->evaluate(uv, pnt, nullptr, nullptr, normal);
  beyond->evaluate(uvBeyond, pnt, nullptr, nullptr, normalBeyond);
  return vecVolume(normalBeyond, tangent, normal);
}

// Where edges of a side face cross, it can be split into one that looks one way and one that looks the other. But if the
// faces beyond them go on to the same side, these cross as well, and a part of the body would be inside out.
static bool facesBeyondCross(EdgeLoop const* loop, bool useOldIntersectors) {
  Face const* const face = loop->getFace();
  std::vector<Edge const*> edges;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) edges.push_back(it.data());
  for (size_t i = 0; i < edges.size(); ++i) {
    for (size_t j = i + 1; j < edges.size(); ++j) {
      double params[2];
      bool areInside[2];
      if (edgesIntersect(edges[i], edges[j], face, &params[0], &params[1], /*ignoreEnds=*/true,
                         /*simpleTest=*/useOldIntersectors, /*ignoreSharedVertices=*/true, &areInside[0], &areInside[1],
                         /*whereOnA=*/nullptr, /*whereOnB=*/nullptr, /*version=*/nullptr) &&
          areInside[0] && areInside[1] &&
          getRiseOfFaceBeyond(edges[i], params[0], face) * getRiseOfFaceBeyond(edges[j], params[1], face) >
              DOUBLE_EPS) {
        return true;
      }
    }
  }
  return false;
}

Err ShellSewer::checkAndFixSideLoop(EdgeLoop* loop, bool isDegenerate, crs::Set<Face*>& degenerateFaces,
                                    bool* isRepaired) {
  *isRepaired = false;
  Face* const face = loop->getFace();
  if (removeDegenerateEdges(face, getTessEpsCntrl(), &degenerateFaces)) return ERR_FAILURE;
  if (!loop->isLoopOk(getTessEpsCntrl(), getSideLoopOptions(*m_pGeom), /*checkOrientation=*/false, /*face=*/nullptr)) {
    if (!isDegenerate && (!m_allowFixingInvalidSideFaces || facesBeyondCross(loop, m_pGeom->useOldIntersectors()))) {
      return ERR_SIDE_FACE;
    }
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
  std::vector<Face*> faces;
  for (EdgeLoop const* loop : loops) {
    faces.push_back(loop->getFace());
    if (!faces.back()) return A_FAIL(ERR_FAILURE, 5, "EdgeLoop has no face.");
    if (faceIsDegenerate(faces.back(), getTessEpsCntrl())) degenerateFaces.insert(faces.back());
  }

  // A repair may delete loops of neighbours too: from the first one on, each face is asked with the loops that it has then.
  bool isAnyRepaired = false;
  crs::Set<Face const*> done;
  for (int i = 0; i < loops.size(); ++i) {
    Face* const face = faces[i];
    if (done.contains(face) || joinFaces.contains(face)) continue;
    EdgeLoop* loop = isAnyRepaired ? face->getFirstLoop() : loops[i];
    while (loop) {
      bool isRepaired;
      if (Err const err = checkAndFixSideLoop(loop, degenerateFaces.contains(face), degenerateFaces, &isRepaired)) {
        return err;
      }
      loop = isAnyRepaired && !isRepaired ? loop->nextLoop() : nullptr;
      isAnyRepaired |= isRepaired;
    }
    if (isAnyRepaired) done.insert(face);
  }
  return ERR_SUCCESS;
}
