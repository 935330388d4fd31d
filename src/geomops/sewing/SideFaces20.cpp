// The side faces of the second way to sew: corners with three faces are put where these meet, and what then is wrong fails.

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "geomops/sewing/ShellSewer20.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SewShell_2_0";

namespace {

// A vertex with three edges. edges[i] ends there in the loop of faces[i], and lies between that and faces[(i + 2) % 3].
struct ThreeFaceCorner {
  Edge* edges[3];
  Face* faces[3];
};

}

// Between an edge and the next one in the loop of the face.
static bool findThreeFaceCorner(Edge* edge, Edge* next, Face* face, ThreeFaceCorner* corner) {
  Face* const second = next->getOtherFace(face);
  Edge* const last = second ? next->next(second) : nullptr;
  Face* const third = last ? last->getOtherFace(second) : nullptr;
  if (!third || last->next(third) != edge) return false;
  *corner = {{edge, next, last}, {face, second, third}};
  return !facesAreCoincident(face, second) && !facesAreCoincident(second, third) && !facesAreCoincident(third, face);
}

static bool isWellDefined(ThreeFaceCorner const& corner) {
  XYZ tangents[3];
  for (int i = 0; i < 3; ++i) {
    XYZ pnt;
    if (corner.edges[i]->evalxyz(1, corner.faces[i], pnt, tangents[i], nullptr) || tangents[i].unit()) return false;
  }
  return std::abs(vecVolume(tangents[0], tangents[1], tangents[2])) >= TENTH_DEGREE;
}

static Err moveToCommonPoint(ThreeFaceCorner const& corner) {
  UV uvs[3];
  for (int i = 0; i < 3; ++i) corner.edges[i]->getEndUV(getSideOfFace(corner.edges[i], corner.faces[i]), 1, uvs[i]);
  if (intersectThreeSurfsLoc(corner.faces[0]->getSurface(), corner.faces[1]->getSurface(),
                             corner.faces[2]->getSurface(), uvs[0], uvs[1], uvs[2])) {
    return ERR_FAILURE;
  }
  for (int i = 0; i < 3; ++i) {
    Edge* const edge = corner.edges[i];
    int const side = getSideOfFace(edge, corner.faces[i]);
    Arr<EdgePnt> pnts;
    edge->getEdgePnts(&pnts);
    EdgePnt& end = edgeRunsWithLoop(edge, side) ? pnts.back() : pnts[0];
    end.set(side, uvs[i]);
    end.set(1 - side, uvs[(i + 2) % 3]);
    bool const isArc = edge->is3DArc();
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(isArc);
  }
  return ERR_SUCCESS;
}

// Neighbours that cross beside their common vertex.
static bool neighboursCross(Edge const* edge, Edge const* next, Face const* face, bool useOldIntersectors) {
  double params[2];
  bool areInside[2];
  return edgesIntersect(edge, next, face, &params[0], &params[1], /*ignoreEnds=*/false,
                        /*simpleTest=*/useOldIntersectors, /*ignoreSharedVertices=*/true, &areInside[0], &areInside[1],
                        /*whereOnA=*/nullptr, /*whereOnB=*/nullptr, /*version=*/nullptr) &&
         (areInside[0] || areInside[1]);
}

static void repairCorners(EdgeLoop* loop, Geometry const& geom) {
  Face* const face = loop->getFace();
  GeomGenerator const* const generator = geom.getCurGeomGenerator();
  if (generator && !generator->getFaceHistForIdAndType(face->getTag(), DegenSideJoinFace, /*hist=*/nullptr)) return;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge *const next = it.data(), *const edge = next->prev(face);
    ThreeFaceCorner corner;
    if (!edge || !neighboursCross(edge, next, face, geom.useOldIntersectors()) ||
        !findThreeFaceCorner(edge, next, face, &corner) || !isWellDefined(corner)) {
      continue;
    }
    if (moveToCommonPoint(corner)) return;
  }
}

namespace SewShell20 {

Err ShellSewer::checkAndFixSideLoop(EdgeLoop* loop, crs::Set<Face*>& degenerateFaces, bool* isRepaired) {
  Face* const face = loop->getFace();
  repairCorners(loop, *m_pGeom);
  // A side edge shrinks to a point where the new top meets the old base. It would spoil the loops of the solid.
  if (removeDegenerateEdges(face, getTessEpsCntrl(), &degenerateFaces)) return ERR_FAILURE;
  bool const isDegenerate = faceIsDegenerate(face, getTessEpsCntrl());
  EdgeIntersectionCheckOptions options;
  options.checkSelfIntersection = options.ignoreDegenerateEdges = options.degenTestNoScale = true;
  options.useOldModel = m_pGeom->useOldIntersectors();
  if (loop->isLoopOk(getTessEpsCntrl(), options, /*checkOrientation=*/false, /*face=*/nullptr)) {
    return loop->shouldBeCCW(/*face=*/nullptr) == loop->isCCW() ? ERR_SUCCESS : ERR_SIDE_FACE;
  }
  if (!isDegenerate) return ERR_SIDE_FACE;

  *isRepaired = true;
  bool isRemoved = false;
  if (fixFaceDegeneracies(m_pGeom, face, /*version=*/0, /*keepUniformLoops=*/false, /*splitIntoFaces=*/true,
                          &isRemoved)) {
    return A_FAIL(ERR_FAILURE, 5, "Error fixing or removing a degenerate side face.");
  }
  if (isRemoved) return ERR_SUCCESS;
  // The loop itself may be gone.
  for (EdgeLoop const* left = face->getFirstLoop(); left; left = left->nextLoop())
    if (left->shouldBeCCW(/*face=*/nullptr) != left->isCCW()) return ERR_SIDE_FACE;
  return ERR_SUCCESS;
}

Err ShellSewer::checkAndFixSideFaces(Arr<BSeg*>& boundaries) {
  Arr<EdgeLoop*> loops;
  if (findChangedSideLoops(boundaries, &loops)) return ERR_FAILURE;
  Arr<Face*> faces;  // a repair may delete the loops
  crs::Set<Face*> degenerateFaces;
  for (EdgeLoop const* loop : loops) {
    faces.append(loop->getFace());
    if (faceIsDegenerate(faces.back(), getTessEpsCntrl())) degenerateFaces.insert(faces.back());
  }
  crs::Set<Face*> repaired;  // with all their loops
  for (int i = 0; i < loops.size(); ++i) {
    if (repaired.contains(faces[i])) continue;
    bool isRepaired = false;
    if (Err const err = checkAndFixSideLoop(loops[i], degenerateFaces, &isRepaired)) return err;
    if (isRepaired) repaired.insert(faces[i]);
  }
  return ERR_SUCCESS;
}

}
