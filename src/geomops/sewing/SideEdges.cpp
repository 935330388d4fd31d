// The side edges, brought to the corners between the traced edges.

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/ShellSewer.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/GCurve.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SewShell";

namespace {

// Kept by each thread, so that no side edge allocates.
struct ThreadLocalDataForExtendSideEdges {
  Arr<EdgePnt> m_pnts;
};

ThreadLocalDataForExtendSideEdges& getThreadLocalDataForExtendSideEdges() {
  thread_local ThreadLocalDataForExtendSideEdges data;
  return data;
}

bool isPlane(Surface const* surface) { return surface->surfaceType() == SURF_TYPE_PLANE; }

// The corner at the end of a traced edge, or at its start, on a side face. Usually that is the edge's own one.
Err findCornerOnFace(BSeg const& bseg, bool atEnd, Face const* face, double tol, double* uv) {
  Edge const* const edge = bseg.m_pEdge;
  Face const* const ownFace = bseg.getSideFace();
  int const last = edge->numPnts() - 1;
  // The side face is on the side opposite to m_side. The piece ends at the last point if its edge
  // runs with the loop on m_side, and at point 0 if it runs against it. For the start of the piece
  // the two swap.
  double const* const ownUV = edge->getPnt(edgeRunsWithLoop(edge, bseg.m_side) == atEnd ? last : 0)[1 - bseg.m_side];
  if (ownFace == face) {
    std::copy_n(ownUV, 2, uv);
    return ERR_SUCCESS;
  }
  if (!ownFace) return A_FAIL(ERR_FAILURE, 5, "Null side face.");
  XYZ corner;
  // The other face has parameters of its own for the same corner, so the way to them leads through
  // the point in space.
  ownFace->evaluate(ownUV, corner);
  double dist;
  if (face->projectPntToSurf(corner, uv, &dist)) {
    return A_FAIL(ERR_FAILURE, 8, "Failed to project pnt to side face.");
  }
  // A corner further off than the tolerance is still used, at its foot on the face. The caller
  // gets success, and just the warning tells of it.
  if (dist > tol) A_WARN(8, "Far away side face.");
  return ERR_SUCCESS;
}

// A straight edge that runs along a parameter line goes on doing so.
void keepOnParameterLines(Edge const* sideEdge, TessEpsCntrl const& tols, EdgePnt* corner) {
  double const tol = tols.getVertexEps();
  // An edge with more points may bend between its ends, and one without length has no line to stay
  // on.
  if (sideEdge->numPnts() != 2 || edgeIsDegenerate(sideEdge, tols)) return;
  for (int side : {0, 1}) {
    int isoIdx;
    double isoValue;
    if (!edgeIsIsoparametric(sideEdge, side, &isoIdx, &isoValue, tol)) continue;
    double& param = (*corner)[side][isoIdx];
    if (std::abs(param - isoValue) <= DOUBLE_EPS) continue;
    Face const* const face = sideEdge->getFace(side);
    XYZ before, other, after;
    face->evaluate((*corner)[side], before);
    sideEdge->getFace(1 - side)->evaluate((*corner)[1 - side], other);
    // Where both faces already put the corner at the same place, a difference in the parameter is
    // left alone, as moving it could pull the two apart.
    if (vecDist(before, other) <= tol) continue;
    // If the edge runs along u = 2 and the corner came out as (2.3, 5), it becomes (2, 5). The
    // pass for side 1 then compares with the corner as side 0 left it.
    param = isoValue;
    face->evaluate((*corner)[side], after);
    if (vecDist(before, after) > tol) {
      A_WARN(5, "Adjusting end point by a large amount; geometry may be corrupted.");
    }
  }
}

// Accepts an edge that is too short to be traced.
Err shortIntEdgeCheck(Surface const* surf0, Surface const* surf1, EdgePnt const (&ends)[2], TessEpsCntrl const& tols,
                      Arr<EdgePnt>* out) {
  if (!surf0 || !surf1 || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for shortIntEdgeCheck.");
  double const tol = tols.getVertexEps();
  Surface const* const surfaces[2] = {surf0, surf1};
  XYZ pnts[2][2];  // [surface][end]
  for (int i : {0, 1}) {
    double d1[2][3];
    surfaces[i]->evaluate(ends[0][i], pnts[i][0], d1);
    surfaces[i]->evaluate(ends[1][i], pnts[i][1]);
    // The step is measured along the derivatives at the start, not as the distance between the two
    // points. On a cylinder of radius 1 with the angle as u, going from u = 0 to 6.28 comes back
    // to the same place, yet the chord here is 6.28 long and the edge is refused.
    UV const step = UV(ends[1][i]) - UV(ends[0][i]);
    XYZ chord;
    vecLinCom(step.u, d1[0], step.v, d1[1], chord);
    if (chord.length() > tol) return ERR_FAILURE;
  }
  // Nothing is traced between the ends, so both surfaces must agree on each of them ten times more
  // closely than the vertex tolerance asks. Up to here out hasn't been touched.
  for (int end : {0, 1})
    if (vecDist(pnts[0][end], pnts[1][end]) > 0.1 * tol) return ERR_FAILURE;
  out->clear();
  out->append(ends[0]);
  out->append(ends[1]);
  return ERR_SUCCESS;
}

}

// A ring runs against the loops of the side faces. Therefore the edge before a traced edge in its
// side face is the side edge between this piece and the next, and the traced edges must already be
// in those loops. An error stops the walk at once: side edges done before it stay moved, and the
// envelopes of their faces aren't updated.
Err ShellSewer::extendSideEdges(Arr<BSeg*>& boundaries) {
  // Ordered by tags, so that the faces are updated in an order that doesn't depend on their
  // addresses.
  crs::Set<Face*, CompareGNodesByTags> touched;
  for (BSeg* ring : boundaries) {
    for (BSeg const* bseg : getRingMembers(ring)) {
      BSeg const* const next = bseg->m_pNext;
      if (!bseg->m_pEdge || !next->m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null traced edges.");
      Face* const sideFace = bseg->getSideFace();
      if (!sideFace) return A_FAIL(ERR_FAILURE, 5, "Null side face.");
      Edge* const sideEdge = bseg->m_pEdge->prev(sideFace);
      // Two pieces may follow each other on the same side face, and then no side edge lies at the
      // corner.
      if (!sideEdge || sideEdge == next->m_pEdge) continue;
      touched.insert(sideFace);
      if (extendSideEdge(*bseg, sideEdge)) return ERR_FAILURE;
    }
  }
  // A side face can have several side edges that move, so this waits until the last of them is in
  // place.
  for (Face* face : touched) face->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
  return ERR_SUCCESS;
}

// The far end stays as it is. The moved end is put together from two pieces: its parameters on the
// side face come from the end of this piece, those on the face beyond from the start of the next
// one.
Err ShellSewer::findSideEdgeEnds(BSeg const& bseg, Edge const* sideEdge, EdgePnt (&ends)[2], int* borderEnd) const {
  Face const* const sideFace = bseg.getSideFace();
  int const side = getSideOfFace(sideEdge, sideFace);
  Face const* const nextSideFace = sideEdge->getFace(1 - side);
  if (!nextSideFace) return A_FAIL(ERR_FAILURE, 5, "Null next side face.");

  // The edge ends at the border when it runs with the loop of the side face.
  *borderEnd = edgeRunsWithLoop(sideEdge, side) ? 1 : 0;
  ends[1 - *borderEnd] = sideEdge->getPnt(*borderEnd == 0 ? sideEdge->numPnts() - 1 : 0);
  EdgePnt& corner = ends[*borderEnd];
  if (findCornerOnFace(bseg, /*atEnd=*/true, sideFace, getVertexEps(), corner[side]) ||
      findCornerOnFace(*bseg.m_pNext, /*atEnd=*/false, nextSideFace, getVertexEps(), corner[1 - side])) {
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// The edge itself is changed in the last steps, when all points are known, so an error leaves it
// as it was.
Err ShellSewer::extendSideEdge(BSeg const& bseg, Edge* sideEdge) {
  TessEpsCntrl const& tols = getTessEpsCntrl();
  EdgePnt ends[2];
  int borderEnd;
  if (findSideEdgeEnds(bseg, sideEdge, ends, &borderEnd)) return ERR_FAILURE;
  // This has to come first, as both the direction and the tracing start from these ends.
  keepOnParameterLines(sideEdge, tols, &ends[borderEnd]);

  Surface const *const surf0 = sideEdge->getFace(0)->getSurface(), *const surf1 = sideEdge->getFace(1)->getSurface();
  if (!surf0 || !surf1) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  UV dirs[2];
  // Two planes meet in a straight line, which needs no direction to start with. If the direction
  // can't be found, the tracing goes on without it instead of failing.
  bool const hasDirs =
      (!isPlane(surf0) || !isPlane(surf1)) && !getSideEdgeUVDirs(sideEdge, ends[0], bseg.m_pEdge, bseg.m_side, dirs);

  // All calls on this thread share the array, so the points must reach the edge before the next
  // side edge is extended.
  Arr<EdgePnt>& pnts = getThreadLocalDataForExtendSideEdges().m_pnts;
  Err err;
  // Surfaces that coincide have no single curve in common. An edge with two points goes to the
  // intersection even then.
  if (sideEdge->numPnts() >= 3 && surfacesAreCoincident(surf0, surf1)) {
    err =
        extendTopologicalSideEdge(sideEdge, surf0, surf1, ends[0][0], hasDirs ? &dirs[0] : nullptr, ends[1][0], &pnts);
  } else {
    double const startDirs[2][2] = {{dirs[0].u, dirs[0].v}, {dirs[1].u, dirs[1].v}};
    err = intersectSurfacesBetweenPoints(surf0, surf1, ends[0], hasDirs ? startDirs : nullptr, ends[1], tols, &pnts);
  }
  // If tracing failed, the two ends alone may do, provided the edge is short enough.
  if (err && shortIntEdgeCheck(surf0, surf1, ends, tols, &pnts)) return ERR_FAILURE;

  // Read before the points are replaced, so that the mark can be put back after them.
  bool const isArc = sideEdge->is3DArc();
  sideEdge->setEdgePnts(pnts, /*updateEnvelopes=*/true);
  sideEdge->set3DArc(isArc);
  return ERR_SUCCESS;
}

// The direction in which the side edge starts, in the parameters of its two faces. The neighbour is a traced edge, with the
// side on which the face lies whose normal a side edge without length follows, if nothing is known of it.
Err ShellSewer::getSideEdgeUVDirs(Edge* sideEdge, EdgePnt const& pnt, Edge const* neighbour, int neighbourSide,
                                  UV (&dirs)[2]) const {
  double param = 0;
  EdgePnt refinedPnt = pnt;
  bool isRefined = false;
  if (sideEdge->numPnts() > 2) isRefined = !refineEdgeParamFromEdgePnt(sideEdge, &pnt, &param);
  // An edge of two points, or one on which pnt can't be placed, gives its direction at its first
  // point.
  if (!isRefined) {
    param = 0;
    refinedPnt = sideEdge->m_first;
  }
  EdgePnt place, d1;
  if (sideEdge->evalUV(param, &place, &d1)) return A_FAIL(ERR_FAILURE, 5, "evalUV failed!");
  // The end on the border has passed the other one, so the edge now runs the opposite way. With
  // the far end at 0 and the border end moved from 5 to -2, the old direction +1 must become -1.
  double const sign = sideEdgeIsInverted(sideEdge) ? -1 : 1;

  // An edge with length can be singular too, where its parameters stand still on one face. It
  // isn't degenerate and goes on with the derivative below.
  bool const isSingular = vecLength2d(d1[0]) <= DOUBLE_EPS || vecLength2d(d1[1]) <= DOUBLE_EPS;
  if (isSingular && edgeIsDegenerate(sideEdge, getTessEpsCntrl())) {
    XYZ dir;
    // SideEdgesOnTarget::chooseDirection puts a direction here when the side edge itself has none.
    auto const known = m_degenSideEdgeProjDirs.find(sideEdge);
    if (known != m_degenSideEdgeProjDirs.end()) {
      dir = known->second;
    } else {
      UV uv;
      XYZ xyz;
      // At 1 the traced edge reaches, in the loop on neighbourSide, the corner it shares with the
      // side edge.
      if (neighbour->evalUVAlongFaceLoop(1, neighbourSide, uv)) {
        return A_FAIL(ERR_FAILURE, 5, "evalUVAlongFaceLoop failed!");
      }
      neighbour->getFace(neighbourSide)->evaluate(uv, xyz, nullptr, nullptr, dir);
    }
    if (!dir.isUnit()) return ERR_FAILURE;
    dir = dir * sign;
    for (int side : {0, 1}) {
      if (sideEdge->getFace(side)->getSurface()->projectVec(refinedPnt[side], dir, dirs[side])) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  EdgePntVec refined;
  refined.m_dir = d1;
  if (isRefined) {
    Err const err = sideEdge->evalRefinedUVDirs(param, refinedPnt, &refined, /*keepChordDir=*/true);
    if (err == ERR_BAD_ARGUMENTS) return err;
    // The failed call may have written to m_dir, so the plain derivative is put back.
    if (err) refined.m_dir = d1;
  }
  for (int side : {0, 1}) dirs[side] = UV(refined.m_dir[side]) * sign;
  return ERR_SUCCESS;
}

// Side edges between two faces on one surface, where no intersection leads the way: along the edge's own line or arc.
Err ShellSewer::extendTopologicalSideEdge(Edge const* edge, Surface const* surf0, Surface const* surf1, UV const& start,
                                          UV const* startDir, UV const& end, Arr<EdgePnt>* pnts) const {
  if (pnts) pnts->clear();
  if (!edge || !surf0 || !surf1 || !pnts) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for extendTopologicalSideEdge.");
  }
  Owner<GCurve> const curve = edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false,
                                                 /*tightFitTol=*/false, /*orientAlongEdge=*/true,
                                                 /*noLineOrArcFit=*/false);
  if (!curve) return A_FAIL(ERR_FAILURE, 5, "extendTopologicalSideEdge cannot convert edge to curve.");
  // A line or an arc goes on in a known way beyond the ends of the edge, where the new corner may
  // lie.
  if (curve->curveType() != GCT_LINE && curve->curveType() != GCT_ARC) {
    return A_FAIL(ERR_FAILURE, 5, "extendTopologicalSideEdge can only handle lines and arcs.");
  }

  double const tol = getVertexEps();
  double params[2];
  UV const ends[2] = {start, end};
  for (int i : {0, 1}) {
    XYZ pnt, foot;
    double dist;
    // Both ends are given in the parameters of surf0. Those of surf1 come from projecting the
    // points below.
    surf0->evaluate(ends[i], pnt);
    if (curve->projectPoint(pnt, foot, &params[i], /*normalized=*/false, &dist)) {
      return A_FAIL(ERR_FAILURE, 5, "GCurve::projectPoint failed in extendTopologicalSideEdge.");
    }
    if (dist > tol) {
      return A_FAIL(ERR_FAILURE, 5, "Start or end point not on curve in extendTopologicalSideEdge.");
    }
  }

  if (startDir) {
    XYZ dir, pnt, tangent;
    if (surf0->evaluateVec(start, *startDir, dir)) return ERR_FAILURE;
    curve->evaluate(/*normalized=*/false, params[0], pnt, tangent);
    double const product = vecDot(dir, tangent);
    if (std::abs(product) <= DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 5, "Singular curve or start direction in extendTopologicalSideEdge.");
    }
    if (product < 0) {
      TrfParam oldToNew;
      curve->flip(&oldToNew);
      // Flipping the curve changes its parameters, so the two found before must be carried over.
      for (double& param : params) param = oldToNew.transformPoint(param);
    }
    double period;
    // The end must now lie ahead of the start. On a circle with period 6.28, a start of 5 and an
    // end of 1 give an end of 7.28, which is an arc of 2.28 across the seam. On a line an end
    // behind the start is an error.
    if (params[1] < params[0]) {
      if (!curve->isParamCyclic(&period)) {
        return A_FAIL(ERR_FAILURE, 5, "Confusion of directions in extendTopologicalSideEdge.");
      }
      params[1] += period;
      if (params[1] < params[0]) {
        return A_FAIL(ERR_FAILURE, 5, "Cannot correct direction in extendTopologicalSideEdge.");
      }
    }
  }

  // Without a start direction the end may have the smaller parameter, so the bounds are sorted
  // while params keep their order. The curve is bounded first because the number of points is then
  // asked for this stretch alone.
  curve->boundCurve(std::min(params[0], params[1]), std::max(params[0], params[1]));
  int numPnts;
  if (curve->getNumTessPnts(TessellationTols(getTessEpsCntrl()), &numPnts)) {
    return A_FAIL(ERR_FAILURE, 5, "getNumTessPnts failed in extendTopologicalSideEdge.");
  }
  // This also keeps the division by numPnts - 1 below from being one by zero.
  if (numPnts < 2) return A_FAIL(ERR_FAILURE, 5, "Too few tessellation points in extendTopologicalSideEdge.");
  for (int i = 0; i < numPnts; ++i) {
    XYZ pnt;
    // Even steps from start to end: five points from 2 to 6 lie at 2, 3, 4, 5 and 6, and those
    // from 6 to 2 at the same places in reverse.
    curve->evaluate(/*normalized=*/false, params[0] + i * (params[1] - params[0]) / (numPnts - 1), pnt);
    EdgePnt& edgePnt = pnts->extend();
    double dists[2];
    if (surf0->projectPntToSurf(pnt, edgePnt[0], &dists[0]) || surf1->projectPntToSurf(pnt, edgePnt[1], &dists[1])) {
      pnts->clear();
      return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in extendTopologicalSideEdge.");
    }
    if (dists[0] > tol && dists[1] > tol) {
      pnts->clear();
      return A_FAIL(ERR_FAILURE, 5, "Curve point far from surface in extendTopologicalSideEdge.");
    }
  }
  return ERR_SUCCESS;
}
