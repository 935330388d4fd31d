#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/shells/GeometryServices.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/draw/BoundedSpace.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

namespace {

Plane makeBoundPlane(BoundedSpace const& space, int axis, int side) {
  XYZ point, normal;
  space.getPlane(axis, side, point, normal);
  return Plane(normal, point);
}

Err findCrossing(Plane const& plane, GCurve const& line, double* param) {
  Arr<double> params;
  Err err = ERR_SUCCESS;
  (void)intersectSurfWithCurve(&plane, &line, /*bounded=*/false, /*normalized=*/false, /*uvs=*/nullptr, &params,
                               /*pnts=*/nullptr, &err);
  if (err || params.size() != 1) return ERR_FAILURE;
  *param = params[0];
  return ERR_SUCCESS;
}

// The line where the planes meet, from one neighbour to the other.
Owner<GCurve> makeSide(Plane const& base, Plane const& side, Plane const& before, Plane const& after) {
  OwnerArr<GCurve> curves;
  if (intersectSurfaces(&base, &side, &curves, /*analyticOnly=*/false) || curves.size() != 1) return nullptr;
  Owner<GCurve> line(curves.take(0));
  double start = 0, end = 0;
  if (findCrossing(before, *line, &start) || findCrossing(after, *line, &end)) return nullptr;
  if (start > end) {
    line->flip();
    start = -start;
    end = -end;
  }
  line->boundCurve(start, end);
  return line;
}

}

Err createGeometryFromBoundedSpace(BoundedSpace const& space, Geometry* geom) {
  if (!geom) return ERR_BAD_ARGUMENTS;
  Plane const base = makeBoundPlane(space, 2, 1);
  Plane const sides[4] = {makeBoundPlane(space, 0, 0), makeBoundPlane(space, 1, 0), makeBoundPlane(space, 0, 1),
                          makeBoundPlane(space, 1, 1)};
  CurveLoop loop(/*open=*/false);
  for (int k = 0; k < 4; ++k) {
    Owner<GCurve> side = makeSide(base, sides[k], sides[(k + 3) % 4], sides[(k + 1) % 4]);
    if (!side) return ERR_FAILURE;
    side->setTag(k);
    loop.appendOwned(std::move(side));
  }
  double const height = std::fabs(space.getBoundOffset(2, 0) - space.getBoundOffset(2, 1));
  return geom->extrudeCurveLoop(&loop, base.getNorm(), height, /*bottomType=*/-1, /*topType=*/-1, /*capKey=*/-1,
                                /*edgeKey=*/-1, ElementId(), ElementId())
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
