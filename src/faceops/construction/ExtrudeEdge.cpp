#include "faceops/construction/ExtrudeEdge.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Validation.h"
#include "faceops/construction/FaceFromCurves.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceUtil";

// For edges whose points lie on a circle, seen along the sweep.
static Face* extrudeEdgeAsProjectedArc(Edge const* edge, XYZ const& vec, FaceHist const* hist, Geometry* geom,
                                       bool fromEnd, XYZ const& anchor, int side) {
  Plane plane;
  plane.setArbitraryPlane(vec, anchor);
  Arr<double[2]> pnts;
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ xyz;
    edge->getFace(side)->evaluate(edge->getPnt(i)[side], xyz);
    UV uv;
    (void)plane.projectPntToSurf(xyz, uv);
    pnts.append(uv);
  }
  UV centreUV;
  double radius = 0, deviation = 0;
  if (fitCircleToPoints2d(pnts, centreUV, &radius, &deviation)) return nullptr;
  if (!(deviation <= 0.1 * geom->getVertexTol())) return nullptr;
  XYZ centre;
  plane.evaluate(centreUV, centre);
  // An edge that is straight but for noise may lie on a circle too large for a cylinder.
  if (!DoubleValidation::isPositiveLength_(radius) || !XYZValidation::isWithinLengthLimits_(centre)) return nullptr;
  if (deviation > DOUBLE_EPS) {
    A_WARN(5, "Suspicious approximation by a circle in extrudeEdgeAsProjectedArc; proceeding anyway.");
  }
  if (radius < geom->getTessEpsCntrl().getShortCurveTol()) return nullptr;
  XYZ x = anchor - centre, z = vec, y;
  if (x.unit() || z.unit()) return nullptr;
  vecCross(z, x, y);
  bool const isFlipped = (((side == 1) != edge->isFlipped()) != isPolygonClockwise(pnts)) != fromEnd;
  return new Face(hist, new CylSurf(x, y, z, centre, radius), geom, isFlipped);
}

Face* extrudeEdge(Edge const* edge, double const* vec, FaceHist const* hist, Geometry* geom, bool fromEnd) {
  if (!edge || !edge->isSingleSided(nullptr) || !vec || !geom) {
    return A_FAIL(nullptr, 5, "Invalid input for extrudeEdge.");
  }
  if (vecUnit(vec, nullptr)) return nullptr;
  int const side = edge->getFace(0) ? 0 : 1;
  Face const* const face = edge->getFace(side);
  XYZ anchor;
  if (edge->evalxyz(fromEnd ? 1 : 0, face, anchor, nullptr, nullptr)) return nullptr;
  GLine const segment(anchor, anchor + XYZ(vec));
  Owner<GCurve> const curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (curve && fromEnd) curve->flip();
  bool const isSpline = curve && (curve->curveType() == GCT_HERMITE || curve->curveType() == GCT_NURBS);
  if (curve && !isSpline) {
    if (Face* const made = createFaceFromCurves(curve.get(), &segment, hist, geom, /*generator=*/nullptr)) return made;
  }
  if (Face* const made = extrudeEdgeAsProjectedArc(edge, vec, hist, geom, fromEnd, anchor, side)) return made;
  return !curve || isSpline ? createFaceFromCurves(curve.get(), &segment, hist, geom, /*generator=*/nullptr) : nullptr;
}
