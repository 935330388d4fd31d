/*
 * Splits a face along its cuts with a surface, if asked only along the cut nearest to a point. In
 * that case the loop on which this cut starts and ends picks the component to keep, and the other
 * components are removed before the split. The order matters: the checks that can refuse the cut
 * come before loops are deleted, so a refusal there leaves the face whole. A separate test tells
 * whether two points on the boundary are the same place in its topology.
 */
#include "intersection/faceSplitting/SplitFaceComponentWithSurface.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/faceSplitting/FindCutsAlongSurface.h"
#include "intersection/faceSplitting/SplitFaceCallback.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/faceSurface/IntersectFaceWithSurfaceOptions.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceInt";

static double distanceOfXSegFromPnt(Face* face, FaceSurfXSeg const& xSeg, double const* pnt) {
  // A temporary edge that belongs to no geometry, made just to use the projection of edges on the
  // points of the cut.
  Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  edge.setEdgePnts(xSeg.m_edgePnts, /*updateEnvelopes=*/false);
  edge.set3DArc(xSeg.is3DArc());
  double dist = UNSET_DOUBLE;
  (void)edge.projectPnt(pnt, /*t=*/nullptr, /*edgePnt=*/nullptr, &dist);  // a piece that can't be measured is far away
  return dist;
}

// The first one of several at the same distance. Without a point all stay.
static void keepXSegNearestToPnt(Face* face, Arr<FaceSurfXSeg>* xSegs, double const* pnt) {
  if (xSegs->size() < 2 || !pnt) return;
  int nearest = 0;
  // Starts as the distance of a cut that couldn't be measured. The comparison below skips equal
  // distances, so if none can be measured, the first cut is kept.
  double nearestDist = UNSET_DOUBLE;
  for (int i = 0; i < xSegs->size(); ++i) {
    double const dist = distanceOfXSegFromPnt(face, (*xSegs)[i], pnt);
    if (dist >= nearestDist) continue;
    nearest = i;
    nearestDist = dist;
  }
  // Copied out before the array that holds it is cleared.
  FaceSurfXSeg const kept = (*xSegs)[nearest];
  xSegs->clear();
  xSegs->append(kept);
}

// The loop in which the cut starts and ends.
static Err findLoopOfXSeg(Face const* face, FaceSurfXSeg const& xSeg, EdgeLoop** loop) {
  EdgeLoop* loops[2];
  for (int end : {0, 1}) {
    Edge* const edge = xSeg.m_pntsOnEdge[end].m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Invalid edge of PntOnEdge");
    loops[end] = edge->getLoop(face);
    if (!loops[end]) return A_FAIL(ERR_FAILURE, 5, "Invalid edge loop of PntOnEdge");
  }
  if (loops[0] != loops[1]) {
    return A_FAIL(ERR_FAILURE, 5, "Unhandled case: Edge loops of the end points of xSeg are not the same");
  }
  *loop = loops[0];
  return ERR_SUCCESS;
}

// Their edges go with them.
static Err removeOtherComponents(Geometry* geom, Face* face, EdgeLoop const* outerLoop) {
  // Gathered first, because removing loops during the walk would break the chain that nextLoop()
  // follows.
  Arr<EdgeLoop*> others;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop == outerLoop) continue;
    bool isInside = false;
    // A hole stays if the outer loop contains it. A counter-clockwise loop bounds another
    // component and goes even when it lies inside, as an island in a hole does. If the test of
    // containment fails, the direction of the loop alone decides.
    bool const isHoleElsewhere = !outerLoop->containsLoop(loop, geom->getVertexTol(), &isInside) && !isInside;
    if (isHoleElsewhere || loop->isCCW()) others.append(loop);
  }
  for (EdgeLoop* loop : others) {
    if (removeLoopFromFace(loop, geom)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err splitFaceComponentWithSurface(Geometry* geom, Face* face, Surface const& surface, Face** newFaces,
                                  bool nearestComponentOnly, double const* pnt) {
  if (!geom || !face || !newFaces) return ERR_BAD_ARGUMENTS;
  auto const options = IntersectFaceWithSurfaceOptions().setOmitTangentialXSegs(true);
  Arr<FaceSurfXSeg> xSegs;
  if (Err const err = findCutsAlongSurface(*face, surface, geom->getTessEpsCntrl(), options, &xSegs)) return err;
  if (nearestComponentOnly && xSegs.size() >= 2) {
    keepXSegNearestToPnt(face, &xSegs, pnt);
    // Without a point several cuts are still left here, and the call fails before the face is
    // changed.
    if (xSegs.size() != 1) return ERR_FAILURE;
    EdgeLoop* loop;
    if (findLoopOfXSeg(face, xSegs[0], &loop)) return ERR_FAILURE;
    // The face would lose the loop around the hole.
    if (!loop->isCCW()) return A_FAIL(ERR_FAILURE, 5, "Unhandled case: xSeg starts and ends on a hole");
    if (removeOtherComponents(geom, face, loop)) return ERR_FAILURE;
  }
  return splitFaceWithXSegs(geom, face, SplitFaceWithSurfaceCallback(face, &surface, /*flipSides=*/false), xSegs,
                            /*keepInputFace=*/true, newFaces, /*faceHists=*/nullptr, /*edgeHistId=*/-1,
                            /*splittingEdgeHistGen=*/nullptr, /*splitEdgeHistGen=*/nullptr, /*copyTagOnEdgeSplit=*/true,
                            /*addToGeometry=*/true, /*splitDisjointComponents=*/true);
}

void isTopologicallyEquivalent(Face const* face, Edge const* edge1, double const* uv1, Edge const* edge2,
                               double const* uv2, double tol, bool* result) {
  bool dummy;
  bool& isEquivalent = result ? *result : dummy;
  isEquivalent = true;
  if (!edge1 || !edge2) return A_WARN(5, "bad arguments to isTopologicallyEquivalent");
  if (edge1 == edge2) return;
  isEquivalent = false;
  // From here on edge1 comes directly before edge2 in the loop, swapped together with its point if
  // need be. Edges that don't follow each other share no vertex in the loop, so the answer stays
  // false.
  if (edge1->next(face) != edge2) {
    if (edge2->next(face) != edge1) return;
    std::swap(edge1, edge2);
    std::swap(uv1, uv2);
  }
  auto const findEnd = [&](Edge const* edge, double const* uv) {
    XYZ pnt;
    face->evaluate(uv, pnt);
    return isEndpointOfEdge(pnt, edge, tol);
  };
  auto const getLoopEnd = [&](Edge const* edge, bool atStart) {
    // An edge that runs against the loop has its ends exchanged: the loop enters it at END_OF_EDGE
    // and leaves it at START_OF_EDGE.
    return edgeRunsWithLoop(edge, edge->getSide(face)) == atStart ? START_OF_EDGE : END_OF_EDGE;
  };
  // The vertex between the two is where the loop leaves edge1 and enters edge2. Both points must
  // be there: if one lies at the far end of its edge, they are different places.
  isEquivalent = findEnd(edge1, uv1) == getLoopEnd(edge1, /*atStart=*/false) &&
                 findEnd(edge2, uv2) == getLoopEnd(edge2, /*atStart=*/true);
}
