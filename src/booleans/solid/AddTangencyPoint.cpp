#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BooleanController";

// Lists the new vertex where it lies on the face: with the edges that meet there, or else inside.
static Err placeOnFace(BooleanController& controller, VertexInfo* vertex, int operand, Face* face, EdgePnt const& pnt,
                       VertexOnFace* place) {
  double const tol = controller.m_pTessEpsCntrl->getVertexEps();
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    PntOnEdge foot(edge, 0, EdgePnt());
    double dist;
    if (edge->projectPnt(vertex->m_xyz, &foot.m_edgeParam, &foot.m_edgePnt, &dist)) return ERR_FAILURE;
    if (dist > tol) continue;
    place->m_side = edge->getSide(face);
    if (controller.addEdgesAtPnt(vertex, operand, foot, &place->m_idx)) return ERR_FAILURE;
    if (place->m_idx < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid edgeIdx returned from addEdgesAtPnt.");
    return ERR_SUCCESS;
  }
  place->m_isInside = true;
  vertex->m_interiorFaces[operand] = {face, pnt[operand]};
  return ERR_SUCCESS;
}

// The trace ends at the candidate that leads back most nearly along it.
static Err findTraceEnd(Face* face0, Face* face1, Arr<EdgePnt> const& tracedPnts, bool is3DArc,
                        Arr<EdgePntVec> const& candidates, int firstNew, int* traceEnd) {
  Edge trace(/*geom=*/nullptr, /*hist=*/nullptr, face0, face1, /*flip=*/false, is3DArc);
  trace.setEdgePnts(tracedPnts, /*updateEnvelopes=*/false);
  trace.set3DArc(is3DArc);
  XYZ arrival;
  if (trace.evalxyz(1, nullptr, arrival, nullptr) || arrival.unit())
    return A_FAIL(ERR_FAILURE, 5, "Singular intersection curve in addTangencyPoint.");

  *traceEnd = -1;
  double least = UNSET_DOUBLE;
  for (int i = firstNew; i < candidates.size(); ++i) {
    XYZ dir;
    if (face0->getSurface()->evaluateVec(candidates[i].m_pnt[0], candidates[i].m_dir[0], dir)) return ERR_FAILURE;
    if (dir.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular EdgePntVec in addTangencyPoint.");
    double const cosine = vecDot(dir, arrival);
    if (!(cosine < least)) continue;
    least = cosine;
    *traceEnd = i;
  }
  if (*traceEnd < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in addTangencyPoint.");
  return ERR_SUCCESS;
}

Err BooleanController::addTangencyPoint(Face* face0, Face* face1, EdgePnt const& pnt, XYZ const& xyz,
                                        Arr<EdgePnt> const* tracedPnts, bool is3DArc, int* numNewCandidates,
                                        Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs, int* traceEnd) {
  if (!face0 || !face1 || !tracedPnts || tracedPnts->size() < 2 || !numNewCandidates || !candidates || !vertexIdxs ||
      !traceEnd) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to addTangencyPoint.");
  }
  bool isNew;
  VertexInfo* const vertex = getOrCreateVertex(xyz, /*isTangencyVertex=*/true, &isNew);
  if (!isNew) return A_FAIL(ERR_FAILURE, 5, "Tangency point coincides with an existing intersection vertex.");
  int const vertexIdx = m_vertices.size() - 1;

  VertexOnFace places[2];
  if (placeOnFace(*this, vertex, 0, face0, pnt, &places[0]) || placeOnFace(*this, vertex, 1, face1, pnt, &places[1]))
    return ERR_FAILURE;
  if (splitEdgesAtVertex(vertexIdx)) return ERR_FAILURE;

  int const firstNew = candidates->size();
  if (findFaceIntDirs(*vertex, places, /*onOneSurface=*/false, /*append=*/true, *m_pTessEpsCntrl, candidates,
                      /*edgeEnds=*/nullptr)) {
    return ERR_FAILURE;
  }
  // Surfaces that touch all along may agree to second order there, and rounding alone decides where they seem to part. An edge of
  // the first operand that lies in the second face leads on.
  Arr<EdgeEnd> edgeEnds;
  if (candidates->size() == firstNew && !places[0].m_isInside &&
      findFaceIntDirs(*vertex, places, /*onOneSurface=*/true, /*append=*/true, *m_pTessEpsCntrl, candidates, &edgeEnds))
    return ERR_FAILURE;
  *numNewCandidates = candidates->size() - firstNew;
  if (*numNewCandidates == 0) return A_FAIL(ERR_FAILURE, 5, "No new EdgePntVecs at tangency point.");
  for (int i = 0; i < *numNewCandidates; ++i) vertexIdxs->append(vertexIdx);
  if (vertexIdxs->size() != candidates->size())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistent array sizes in addTangencyPoint.");
  return findTraceEnd(face0, face1, *tracedPnts, is3DArc, *candidates, firstNew, traceEnd);
}
