// How far edges reach along a direction.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Finds the smallest and largest signed distance of an edge along a direction, measured from an
// origin. Special cases come first: a plane perpendicular to the direction gives one value for the
// whole edge, and an arc is projected as a curve. Everything else, including an arc whose
// conversion or projection fails, goes through the generic projection of the edge on a line.
static char const A_SOURCE[] = "Edge";

// An arc reaches beyond its stored points.
static Err findExtremaOfArc(Edge const& edge, GLine const& line, double* range) {
  Owner<GCurve> const arc = edge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                              /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (!arc || !arc->isBound() || arc->curveType() != GCT_ARC) {
    return A_FAIL(ERR_FAILURE, 5,
                  "Edge's curve is null, unbounded, or of the wrong type; resorting to generic branch.");
  }
  if (projectCurveOnLine(arc.get(), &line, &range[0], &range[1])) {
    return A_FAIL(ERR_FAILURE, 5,
                  "projectCurveOnLine failed in Edge::findExtremaInDirection; resorting to generic branch.");
  }
  return ERR_SUCCESS;
}

Err Edge::findExtremaInDirection(double const* dir, TessEpsCntrl const& tol, double* range,
                                 double const* origin) const {
  if (range) {
    range[0] = UNSET_DOUBLE;
    range[1] = -UNSET_DOUBLE;
  }
  if (!dir || !range) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for  Edge::findExtremaInDirection.");
  XYZ unitDir;
  if (vecUnit(dir, unitDir)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Zero length direction vector passed to Edge::findExtremaInDirection.");
  }
  // Without an origin, distances are measured from the zero point.
  XYZ const start = origin ? XYZ(origin) : XYZ();

  Surface const* surfaces[2];
  for (int side : {0, 1}) {
    // Inactive faces count as missing, so an edge with only such faces fails below.
    surfaces[side] = m_face[side] && m_face[side]->isActive() ? getFace(side)->getSurface() : nullptr;
  }
  if (!surfaces[0] && !surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Edge has no surfaces.");
  if (numPnts() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
  for (Surface const* surface : surfaces) {
    if (numPnts() == 2 || !surface || surface->surfaceType() != SURF_TYPE_PLANE) continue;
    XYZ normal, onPlane;
    static_cast<Plane const*>(surface)->getVecs(/*x=*/nullptr, /*y=*/nullptr, normal, onPlane);
    if (!vecsAreParallel(normal, unitDir)) continue;
    // The whole edge lies in this plane, so both ends of the range agree. For the plane z = 3 and
    // dir (0, 0, -2), unitDir is (0, 0, -1) and the range is -3 to -3.
    range[0] = range[1] = vecDot(onPlane - start, unitDir);
    return ERR_SUCCESS;
  }

  GLine const line(/*bounded=*/false, start, unitDir);
  if (is3DArc() && !findExtremaOfArc(*this, line, range)) return ERR_SUCCESS;
  // The null curve makes the edge itself the thing projected. It also overwrites whatever a failed
  // arc attempt has left in the range.
  return projectGenericCurveOrEdgeOnLine(/*curve=*/nullptr, /*range=*/nullptr, this, &line, tol, &range[0], &range[1])
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
