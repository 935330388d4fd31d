#include "geomops/offset/BuildEdgePoints.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

// The end of the reference edge that is nearer to the start of the edge; -1 when there is no telling.
int findNearerEnd(Edge const& edge, Edge const& refEdge) {
  XYZ start, ends[2];
  if (edge.evalxyz(0, start, /*d1=*/nullptr, /*d2=*/nullptr)) return -1;
  int nearest = -1;
  double smallest = UNSET_DOUBLE;
  for (int end : {0, 1}) {
    if (refEdge.evalxyz(end, ends[end], /*d1=*/nullptr, /*d2=*/nullptr)) return -1;
    double const dist = vecDist(start, ends[end]);
    if (!(dist < smallest)) continue;
    smallest = dist;
    nearest = end;
  }
  return nearest;
}

// The unit tangent that points from the end into the edge.
Err findDirFromEnd(Edge const& edge, int end, XYZ* dir) {
  if (edge.evalxyz(end, /*xyz=*/nullptr, *dir, /*d2=*/nullptr) || dir->unit()) return ERR_FAILURE;
  if (end == 1) *dir = -*dir;
  return ERR_SUCCESS;
}

// The branch of the intersection that leaves the point most nearly in the direction; false without any. Of equals the last
// one counts.
bool chooseBranch(Surface const* const* surfaces, EdgePnt const& pnt, XYZ const& dir, EdgePntVec* branch) {
  Arr<EdgePntVec> branches;
  Arr<double[3]> dirs;
  if (findSurfIntDirs(surfaces[0], pnt[0], surfaces[1], pnt[1], &branches, &dirs)) return false;
  double best = -2;
  for (int i = dirs.size() - 1; i >= 0; --i) {
    XYZ unit = dirs[i];
    if (unit.unit() || vecDot(unit, dir) <= best) continue;
    best = vecDot(unit, dir);
    *branch = branches[i];
  }
  return best > -2;
}

// Where the edge leaves its start, by a reference edge. A branch of the intersection also gives the exact start.
bool findStartByReference(Edge const& edge, Edge const& refEdge, int refEdgeEnd, EdgePntVec* start) {
  if (refEdgeEnd != 0 && refEdgeEnd != 1) refEdgeEnd = findNearerEnd(edge, refEdge);
  XYZ dir;
  if (refEdgeEnd < 0 || findDirFromEnd(refEdge, refEdgeEnd, &dir)) return false;
  Surface const* surfaces[2];
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    surfaces[side] = face ? face->getSurface() : nullptr;
    if (!surfaces[side]) return false;
  }
  if (chooseBranch(surfaces, start->m_pnt, dir, start)) return true;
  return !surfaces[0]->projectVec(start->m_pnt[0], dir, start->m_dir[0]) &&
         !surfaces[1]->projectVec(start->m_pnt[1], dir, start->m_dir[1]);
}

}

Err setAndBuildEdgePoints(TessEpsCntrl const& tol, Edge& edge, EdgePnt const* startPnt, EdgePnt const* endPnt,
                          bool buildMiddlePoints, bool updateEnvelopes, Edge const* refEdge, int refEdgeEnd,
                          bool warnOnFailure, bool recomputeStartDirs) {
  EdgePntVec start;
  start.m_pnt = startPnt ? *startPnt : edge.m_first;
  EdgePnt const end = endPnt ? *endPnt : edge.numPnts() > 1 ? edge.m_last : edge.m_first;
  Arr<EdgePnt> ends;
  ends.append(start.m_pnt);
  ends.append(end);
  edge.setEdgePnts(ends, updateEnvelopes);
  if (!buildMiddlePoints) return ERR_SUCCESS;
  if (edge.isSingleSided(nullptr)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Can not build middle points of single sided edge");
  }

  bool const isFound = refEdge && findStartByReference(edge, *refEdge, refEdgeEnd, &start);
  if (!isFound || recomputeStartDirs) {
    EdgePntVec own;
    if (edge.computeRefinedUVDirs(0, start.m_pnt, &own, /*keepChordDir=*/false, /*requireAlignment=*/false)) {
      if (Err const err = edge.computeRefinedUVDirs(0, start.m_pnt, &own, /*keepChordDir=*/true,
                                                    /*requireAlignment=*/false)) {
        return A_FAIL(err, 5, "Failed to get start dir");
      }
    }
    start.m_dir = own.m_dir;
  }

  UV dirs[2] = {start.m_dir[0], start.m_dir[1]};
  Err const err = edge.setEdgePntsByIntersectingFaces(tol, start.m_pnt, end, dirs, updateEnvelopes);
  if (err && warnOnFailure) A_WARN(5, "Failed to set EdgePnts by intersecting faces");
  return err;
}

// The distance counts as 1 when there is no foot.
static double projectOntoSurface(Surface const& surface, XYZ const& pnt, double* uv) {
  double dist = 0;
  Err const err = surface.projectPntToSurf(pnt, uv, &dist);
  if (!err || err == ERR_SINGULAR) return dist;
  uv[0] = uv[1] = 0;
  return 1;
}

Err refineVertex(Surface const* surf1, Surface const* surf2, Surface const* surf3, double* uv1, double* uv2,
                 double* uv3) {
  if (!surf1 || !surf2) return ERR_BAD_ARGUMENTS;
  XYZ pnt;
  surf1->evaluate(uv1, pnt);
  double const dist2 = projectOntoSurface(*surf2, pnt, uv2);
  if (!surf3) return ERR_SUCCESS;
  double const dist3 = projectOntoSurface(*surf3, pnt, uv3);
  if (dist2 <= DOUBLE_EPS && dist3 <= DOUBLE_EPS) return ERR_SUCCESS;
  Err const err = intersectThreeSurfsLoc(surf1, surf2, surf3, uv1, uv2, uv3);
  return err ? A_FAIL(err, 5, "Failed to intersect three surfaces for corner") : err;
}
