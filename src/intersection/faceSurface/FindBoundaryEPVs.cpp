#include "intersection/faceSurface/FindBoundaryEPVs.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/faceSurface/BoundaryContacts.h"
#include "intersection/faceSurface/BoundaryPntArrays.h"
#include "intersection/faceSurface/IntersectFaceWithSurfaceOptions.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// What is known about each direction that leads from the boundary into the face.
struct DirectionArrays {
  Arr<EdgePntVec>& m_dirs;
  Arr<double[3]>& m_spaceDirs;
  Arr<EntersFacePair>& m_entries;

  int size() const { return m_dirs.size(); }
  void remove(int i) {
    m_dirs.remove(i);
    m_spaceDirs.remove(i);
    m_entries.remove(i);
  }
};

Err removeDirsAlongCoincEdges(int first, PntOnEdge const& pnt, Face const& face,
                              crs::Set<Edge const*> const& coincEdges, TessEpsCntrl const& tols,
                              DirectionArrays& dirs) {
  for (int i = dirs.size() - 1; i >= first; --i) {
    if (dirs.m_entries[i][0] == EFT_ENTERS) continue;
    bool pointsIntoEdge;
    if (epvPointsIntoACoincEdge(dirs.m_dirs[i], pnt.m_edgeParam, pnt.m_pEdge, &face, coincEdges, tols, &pointsIntoEdge))
      return ERR_FAILURE;
    if (pointsIntoEdge) dirs.remove(i);
  }
  return ERR_SUCCESS;
}

// Those of the whole surfaces, less what lies outside the face. False where the contact doesn't tell that.
bool appendDirsOfContact(BoundaryContact const& contact, Face const& face, Surface const& surface,
                         DirectionArrays& dirs) {
  if (!contact.isKnown) return false;
  double const* const uv = contact.place.m_edgePnt[contact.place.m_pEdge->getSide(&face)];
  Arr<EdgePntVec> surfaceDirs;
  Arr<double[3]> spaceDirs;
  if (findSurfIntDirs(face.getSurface(), uv, &surface, contact.surfUV, &surfaceDirs, &spaceDirs)) return false;
  for (int i = 0; i < surfaceDirs.size(); ++i) {
    if (!(vecDot(contact.ahead, spaceDirs[i]) > 0 ? contact.runsAhead : contact.runsBehind)) continue;
    dirs.m_dirs.append(surfaceDirs[i]);
    dirs.m_spaceDirs.append(spaceDirs[i]);
    EntersFacePair& entry = dirs.m_entries.extend();
    entry[0] = EFT_ALONG_OUT_EDGE;  // it may: removeDirsAlongCoincEdges looks
    entry[1] = EFT_ENTERS;
  }
  return true;
}

// Appends the directions at one boundary point.
Err findDirsAtPnt(PntOnEdge const& pnt, double const* surfUV, Face const& face, Surface const& surface,
                  TessEpsCntrl const& tols, IntersectFaceWithSurfaceOptions const& options,
                  crs::Set<Edge const*> const& coincEdges, BoundaryContact const& contact, DirectionArrays& dirs,
                  bool* noDirection) {
  int const first = dirs.size();
  FaceOrSurfPnt const sides[2] = {{&face, /*surface=*/nullptr, /*uv=*/nullptr, &pnt},
                                  {/*face=*/nullptr, &surface, surfUV, /*pntOnBndEdge=*/nullptr}};
  if (!appendDirsOfContact(contact, face, surface, dirs) &&
      findFaceOrSurfIntDirs(sides, /*append=*/true, tols, &dirs.m_dirs, &dirs.m_spaceDirs, &dirs.m_entries,
                            /*allowDegenerate=*/false)) {
    return ERR_FAILURE;
  }
  if (dirs.size() == first) *noDirection = true;
  if (options.omitXSegsCoincWithEdges() && !coincEdges.empty() &&
      removeDirsAlongCoincEdges(first, pnt, face, coincEdges, tols, dirs)) {
    return ERR_FAILURE;
  }
  if (options.dontSplitAtInteriorPoints() && dirs.size() - first > 1 &&
      removeOppositeEPVs(&face, &surface, dirs.size(), dirs.size() - first, &dirs.m_dirs, &dirs.m_spaceDirs,
                         &dirs.m_entries)) {
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// The direction of the oriented intersection curve: with the normal of the face up and that of the surface to the right it
// runs ahead. False where the surfaces touch and the face doesn't bend along the direction.
bool findCurveDirection(EdgePntVec const& dir, Face const& face, Surface const& surface, bool flipSurfaceNormal,
                        XYZ* curveDir) {
  XYZ faceNormal, surfaceNormal;
  face.evaluate(dir.m_pnt[0], nullptr, nullptr, nullptr, faceNormal);
  surface.evaluate(dir.m_pnt[1], nullptr, nullptr, nullptr, surfaceNormal);
  if (flipSurfaceNormal) surfaceNormal = -surfaceNormal;
  vecCross(faceNormal, surfaceNormal, *curveDir);
  if (!curveDir->unit()) return true;

  XYZ normalDeriv;
  if (face.getSurface()->evaluateVec(dir.m_pnt[0], dir.m_dir[0], /*tangent=*/nullptr, /*P=*/nullptr,
                                     /*uvDir2=*/nullptr, /*second=*/nullptr, normalDeriv)) {
    return A_FAIL(false, 5, "Cannot resolve intersection direction at tangency; proceeding anyway.");
  }
  if (face.isNormalFlipped()) normalDeriv = -normalDeriv;
  vecCross(normalDeriv, surfaceNormal, *curveDir);
  if (!curveDir->unit()) return true;
  return A_FAIL(false, 5, "Ambiguous orientation in intersectFaceWithSurface; result may be incorreect.");
}

void findEntryKinds(Face const& face, Surface const& surface, bool flipSurfaceNormal, Arr<EdgePntVec> const& dirs,
                    Arr<double[3]> const& spaceDirs, Arr<int>* entryKinds) {
  bool const arePlanes = face.surfaceType() == SURF_TYPE_PLANE && surface.surfaceType() == SURF_TYPE_PLANE;
  bool hasCurveDir = false;
  XYZ curveDir;
  entryKinds->clear();
  for (int i = 0; i < dirs.size(); ++i) {
    int& kind = entryKinds->append(0);
    // Two planes meet in one line, which has one direction.
    if (!arePlanes || i == 0) hasCurveDir = findCurveDirection(dirs[i], face, surface, flipSurfaceNormal, &curveDir);
    if (!hasCurveDir) continue;
    double const along = vecDot(curveDir, spaceDirs[i]);
    if (along > DOUBLE_EPS) {
      kind = 1;
    } else if (along < -DOUBLE_EPS) {
      kind = -1;
    } else {
      A_WARN(5, "Inconsistent intersection directions in intersectFaceWithSurface; result may be incorreect.");
    }
  }
}

}

Err findBoundaryEPVs(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                     IntersectFaceWithSurfaceOptions const* options, Arr<Edge*>* edges, Arr<double>* edgeParams,
                     Arr<EdgePnt>* edgePnts, Arr<double[2]>* surfUVs, Arr<double[3]>* xyzPnts,
                     crs::Set<Edge const*> const& coincEdges, Arr<EdgePntVec>* dirs, Arr<double[3]>* spaceDirs,
                     Arr<int>* entryKinds, bool* noDirection, Arr<BoundaryContact> const* contacts) {
  BoundaryPntArrays pnts{*edges, *edgeParams, *edgePnts, *surfUVs, *xyzPnts};
  *noDirection = false;
  if (pnts.size() == 0) return ERR_SUCCESS;
  IntersectFaceWithSurfaceOptions const usedOptions = options ? *options : IntersectFaceWithSurfaceOptions();
  Arr<EntersFacePair> entries;
  DirectionArrays found{*dirs, *spaceDirs, entries};

  for (int i = 0, place = 0; i < pnts.size(); ++place) {
    PntOnEdge const pnt(pnts.m_edges[i], pnts.m_edgeParams[i], pnts.m_edgePnts[i]);
    if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (getSideOfFace(pnt.m_pEdge, &face) < 0)
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency: edge is not on input face.");
    int const numBefore = found.size();
    if (findDirsAtPnt(pnt, pnts.m_surfUVs[i], face, surface, tols, usedOptions, coincEdges,
                      contacts ? (*contacts)[place] : BoundaryContact(), found, noDirection))
      return ERR_FAILURE;
    int const numOfPnt = found.size() - numBefore;
    if (numOfPnt == 0) {
      pnts.remove(i);
    } else {
      pnts.repeat(i, numOfPnt - 1);
      i += numOfPnt;
    }
  }
  if (!pnts.haveOneSize() || pnts.size() != dirs->size() || pnts.size() != spaceDirs->size())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectFaceWithSurface.");
  if (dirs->size() >= 2) findEntryKinds(face, surface, usedOptions.flipSurfaceNormal(), *dirs, *spaceDirs, entryKinds);
  return ERR_SUCCESS;
}

Err epvPointsIntoACoincEdge(EdgePntVec const& dir, double edgeParam, Edge const* edge, Face const* face,
                            crs::Set<Edge const*> const& coincEdges, TessEpsCntrl const& tols, bool* pointsIntoEdge) {
  if (pointsIntoEdge) *pointsIntoEdge = false;
  if (!edge || !face || !pointsIntoEdge)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for epvPointsIntoACoincEdge.");
  if (coincEdges.empty()) return ERR_SUCCESS;
  if (getSideOfFace(edge, face) < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid face index.");
  Surface const* const faceSurface = face->getSurface();
  if (!faceSurface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no surface.");

  // The edge, and at its end the neighbour there.
  struct Candidate {
    Edge const* edge;
    double param;
    WhichEnd end;
  };
  WhichEnd const end = isEndpointOfEdge(edgeParam, edge, tols.getVertexEps());
  Candidate candidates[2] = {{edge, edgeParam, end}, {nullptr, 0, NOT_AN_ENDPOINT}};
  if (end != NOT_AN_ENDPOINT) {
    PntOnConstEdge const neighbour = getNeighbourAtEnd(edge, end, face);
    if (!neighbour.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge; open EdgeLoop?");
    bool const atItsStart = neighbour.m_edgeParam == 0;
    if (neighbour.m_pEdge->numPnts() <= (atItsStart ? 0 : 1)) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
    candidates[1] = {neighbour.m_pEdge, neighbour.m_edgeParam, atItsStart ? START_OF_EDGE : END_OF_EDGE};
  }

  for (Candidate const& candidate : candidates) {
    if (!coincEdges.contains(candidate.edge)) continue;
    int const candidateSide = getSideOfFace(candidate.edge, face);
    EdgePnt pnt;
    EdgePntVec edgeDirs;
    XYZ spaceDir, edgeSpaceDir;
    if (candidate.edge->evalUV(candidate.param, &pnt) ||
        evalUVDirsOfBoundaryEdge(*candidate.edge, candidate.param, pnt, &edgeDirs)) {
      return ERR_FAILURE;
    }
    double const* const uv = edgeDirs.m_pnt[candidateSide];
    if (faceSurface->evaluateVec(uv, dir.m_dir[0], spaceDir) ||
        faceSurface->evaluateVec(uv, edgeDirs.m_dir[candidateSide], edgeSpaceDir)) {
      return ERR_FAILURE;
    }
    int const sense = vecsAreParallel(spaceDir, edgeSpaceDir);
    int const senseIntoEdge = candidate.end == START_OF_EDGE ? 1 : candidate.end == END_OF_EDGE ? -1 : sense;
    if (sense != 0 && sense == senseIntoEdge) {
      *pointsIntoEdge = true;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}

Err removeOppositeEPVs(Face const* face, Surface const* surface, int numDirs, int numOfPnt, Arr<EdgePntVec>* dirs,
                       Arr<double[3]>* spaceDirs, Arr<EntersFacePair>* entries, bool* removed) {
  if (removed) *removed = false;
  if (numOfPnt < 2) return ERR_SUCCESS;
  if (!face || !surface || !dirs || !spaceDirs || !entries || numOfPnt > numDirs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for removeOppositeEPVs.");
  DirectionArrays found{*dirs, *spaceDirs, *entries};
  for (int i = numDirs - numOfPnt; i < found.size(); ++i) {
    for (int j = i + 1; j < found.size(); ++j) {
      if (vecsAreParallel((*spaceDirs)[i], (*spaceDirs)[j]) != -1) continue;
      found.remove(j);
      found.remove(i--);
      if (removed) *removed = true;
      break;
    }
  }
  return ERR_SUCCESS;
}
