#include "geomops/sewing/ProjectedEdge.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/ShellSewer.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SewShell";

Err ShellSewer::createProjectedEdge(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds const& ends,
                                    Owner<Edge>& out) const {
  int const side = getSideOfFace(edge, sideFace);
  if (out || side < 0) return ERR_BAD_ARGUMENTS;
  Face* const faces[2] = {side == 0 ? sideFace : targetFace, side == 0 ? targetFace : sideFace};
  Owner<Edge> projected(new Edge(/*geom=*/nullptr, /*hist=*/nullptr, faces[0], faces[1], /*flip=*/false,
                                 /*is3DArc=*/false));
  UV dirs[2];
  bool hasDirs;
  if (getProjectedEdgeStartDir(edge, sideFace, targetFace, ends, dirs, &hasDirs)) hasDirs = false;
  if (projected->setEdgePntsByIntersectingFaces(getTessEpsCntrl(), ends.m_start, ends.m_end, hasDirs ? dirs : nullptr,
                                                /*updateEnvelopes=*/false)) {
    return ERR_FAILURE;
  }
  out = std::move(projected);
  return ERR_SUCCESS;
}

// The start direction

Err ShellSewer::getProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                                         ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found) const {
  return findProjectedEdgeStartDir(edge, sideFace, targetFace, ends, dirs, found);
}

static constexpr double SIN_15_DEGREES = 0.25881904510252074;

static bool isPlane(Surface const* surface) { return surface->surfaceType() == SURF_TYPE_PLANE; }

// The border edge leaves the face beyond the first side edge; so does the projected edge, to the same side. 0: undecided.
static int compareWithNeighbour(Edge const* edge, Face const* sideFace, UV const& startOnNeighbour,
                                XYZ const& borderDir, XYZ const& dir) {
  Edge const* const next = edge->next(sideFace);
  if (!next) return 0;
  int const side = getSideOfFace(next, sideFace);
  if (side < 0) return A_FAIL(0, 8, "Inconsistent topology!");
  Face const* const neighbour = next->getFace(1 - side);
  UV uv;
  // The neighbour's loop runs towards the border edge: on a long side edge its other end may look the other way.
  if (!neighbour || next->evalUVAlongFaceLoop(1, 1 - side, uv)) return 0;
  XYZ pnt, normal, normalAtTarget;
  neighbour->evaluate(uv, pnt, nullptr, nullptr, normal);
  neighbour->evaluate(startOnNeighbour, pnt, nullptr, nullptr, normalAtTarget);
  double const rise = vecDot(normal, borderDir), riseAtTarget = vecDot(normalAtTarget, dir);
  if (std::abs(rise) <= TENTH_DEGREE || std::abs(riseAtTarget) <= TENTH_DEGREE) return 0;
  return (rise > TENTH_DEGREE) == (riseAtTarget > TENTH_DEGREE) ? 1 : -1;
}

// Each parameter of the target surface that changes from start to end has a vote.
static int voteByParameters(Surface const& target, UV const& change, double const* dir) {
  int votes[2];
  for (int i : {0, 1}) {
    bool const hasVote = std::abs(change[i]) > DOUBLE_EPS && std::abs(dir[i]) > DOUBLE_EPS;
    votes[i] = !hasVote ? 0 : (change[i] > 0) == (dir[i] > 0) ? 1 : -1;
  }
  if (votes[0] + votes[1] != 0) return votes[0] + votes[1] > 0 ? 1 : -1;
  bool const isPeriodic[2] = {target.isParamCyclic(0), target.isParamCyclic(1)};
  return isPeriodic[0] == isPeriodic[1] ? 0 : votes[isPeriodic[0] ? 0 : 1];
}

Err findProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                              ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found) {
  if (found) *found = false;
  dirs[0] = dirs[1] = UV();
  if (!edge || !sideFace || !targetFace || !found) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to ShellSewer::findProjectedEdgeStartDir.");
  }
  int const side = getSideOfFace(edge, sideFace), targetSide = 1 - side;
  Surface const* surfaces[2];
  surfaces[side] = sideFace->getSurface();
  surfaces[targetSide] = targetFace->getSurface();
  if (isPlane(surfaces[0]) && isPlane(surfaces[1])) return ERR_SUCCESS;

  double loopParam = 1;
  XYZ pnt, borderDir;
  if (ends.m_startMissing) {
    double t, dist;
    EdgePnt onEdge;
    surfaces[0]->evaluate(ends.m_start[0], pnt);
    if (edge->projectPnt(pnt, &t, &onEdge, &dist)) return ERR_FAILURE;
    loopParam = toLoopParam(edge, side, t);
  }
  if (edge->evalxyz(loopParam, sideFace, pnt, borderDir, nullptr) || borderDir.unit()) return ERR_FAILURE;
  borderDir = -borderDir;

  Arr<EdgePntVec> candidates;
  XYZ dir;
  if (findSurfIntDirs(surfaces[0], ends.m_start[0], surfaces[1], ends.m_start[1], &candidates) ||
      candidates.size() != 2 || surfaces[0]->isSingularPoint(ends.m_start[0]) ||
      surfaces[1]->isSingularPoint(ends.m_start[1]) ||
      surfaces[0]->evaluateVec(ends.m_start[0], candidates[1].m_dir[0], dir) || dir.isZero()) {
    return ERR_SUCCESS;
  }

  EdgePnt const& uvDirs = candidates[1].m_dir;
  int sign = ends.m_startMissing ? 0 : compareWithNeighbour(edge, sideFace, ends.m_startOnNeighbour, borderDir, dir);
  if (sign == 0) {
    double const agreement = vecDot(borderDir, dir);
    if (std::abs(agreement) > SIN_15_DEGREES) {
      sign = agreement > 0 ? 1 : -1;
    } else {
      sign = voteByParameters(*surfaces[targetSide], UV(ends.m_end[targetSide]) - UV(ends.m_start[targetSide]),
                              uvDirs[targetSide]);
    }
  }
  if (sign == 0) return A_FAIL(ERR_SUCCESS, 5, "Cannot determine direction of projected edge.");
  for (int i : {0, 1}) dirs[i] = UV(uvDirs[i]) * sign;
  *found = true;
  return ERR_SUCCESS;
}

// Comparisons with the boundary of the target face

bool edgePartlyCoincidesWithTargetEdge(Edge const* projectedEdge, Edge const* targetEdge, double param,
                                       EdgePnt const& pnt, bool isBefore, TessEpsCntrl const& tols) {
  if (!projectedEdge || !targetEdge) {
    return A_FAIL(false, 5, "Invalid input for edgePartlyCoincidesWithTargetEdge.");
  }
  if (projectedEdge->numPnts() < 2) return A_FAIL(false, 5, "Invalid edge.");
  Arr<EdgePnt> pnts;
  if (isBefore ? tessellateEdgeParamRange(projectedEdge, 0, projectedEdge->m_first, param, pnt, &pnts)
               : tessellateEdgeParamRange(projectedEdge, param, pnt, 1, projectedEdge->m_last, &pnts)) {
    return A_FAIL(false, 5, "trimEdgePoints failed in edgePartlyCoincidesWithTargetEdge.");
  }
  Edge piece(/*geom=*/nullptr, /*hist=*/nullptr, projectedEdge->getFace(0), projectedEdge->getFace(1),
             projectedEdge->isFlipped(), /*is3DArc=*/false);
  piece.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  piece.set3DArc(projectedEdge->is3DArc());
  Arr<EdgeOverlap> overlaps;
  if (findEdgeOverlaps(&piece, targetEdge, tols.getVertexEps(), &overlaps)) {
    return A_FAIL(false, 5, "findEdgeOverlaps failed in xSegIsCoincWithEdges.");
  }
  return overlaps.size() == 1;
}

bool intPntCoincidesWithTempEdgeEndpoint(Edge const* projectedEdge, double param, XYZ const& startDir,
                                         XYZ const& endDir, double tol, bool atStart) {
  if (!projectedEdge || tol < 0) return A_FAIL(false, 5, "Bad input to intPntCoincidesWithTempEdgeEndpoint.");
  XYZ pnt, ends[2];
  if (projectedEdge->evalxyz(param, pnt, nullptr, nullptr) || projectedEdge->getEndsXyz(ends[0], ends[1])) {
    return A_FAIL(true, 5, "Edge::evalxyz failed in SewShell.");
  }
  XYZ const &end = ends[atStart ? 0 : 1], &dir = atStart ? startDir : endDir;
  return (dir.isZero() ? vecDist(pnt, end) : linePntDist(pnt, end, dir)) <= tol;
}

Err addStartPointIntersection(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols,
                              Arr<ConstEdgeIntPnt>* crossings, Arr<EdgeOverlap> const& overlaps) {
  if (!edge1 || !edge2) return ERR_BAD_ARGUMENTS;
  if (edge1->numPnts() != 2 || edge2->numPnts() != 2 || !crossings->empty() || !overlaps.empty()) return ERR_SUCCESS;
  XYZ start, end;
  double t, dist;
  EdgePnt pnt;
  if (edge1->getEndsXyz(start, end) || edge2->projectPnt(start, &t, &pnt, &dist)) return ERR_FAILURE;
  if (dist <= tols.getVertexEps()) {
    crossings->append({{PntOnConstEdge(edge1, 0, edge1->m_first), PntOnConstEdge(edge2, t, pnt)}});
  }
  return ERR_SUCCESS;
}

bool envelopesOverlapModuloPeriods(Envelope const& a, Envelope const& b, double tol, double const (&periods)[2],
                                   bool const (&isPeriodic)[2]) {
  int first[2] = {0, 0}, last[2] = {0, 0};
  for (int i : {0, 1}) {
    if (!isPeriodic[i]) continue;
    first[i] = static_cast<int>(std::ceil((a[0][i] - tol - b[1][i]) / periods[i]));
    last[i] = static_cast<int>(std::floor((a[1][i] + tol - b[0][i]) / periods[i]));
  }
  for (int ku = first[0]; ku <= last[0]; ++ku) {
    for (int kv = first[1]; kv <= last[1]; ++kv) {
      UV const shift(ku * periods[0], kv * periods[1]);
      if (a.intersect(Envelope(UV(b[0]) + shift, UV(b[1]) + shift), tol)) return true;
    }
  }
  return false;
}
