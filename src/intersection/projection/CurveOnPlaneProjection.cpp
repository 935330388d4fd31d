#include "intersection/projection/CurveOnPlaneProjection.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/Plane.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

Err getProjectionOntoPlane(double const* origin, double const* normal, double const* dir, Trf* projection) {
  double unitDir[3];
  if (vecUnit(dir, unitDir)) return ERR_SINGULAR;
  double const slope = vecDot(unitDir, normal);
  if (std::abs(slope) <= DOUBLE_EPS) return ERR_SINGULAR;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) projection->m[i][j] = (i == j ? 1 : 0) - unitDir[i] * normal[j] / slope;
    projection->t[i] = unitDir[i] * vecDot(normal, origin) / slope;
  }
  return ERR_SUCCESS;
}

static Owner<GCurve> projectLine(GCurve const& line, double const* range, Trf const& projection) {
  double dir[3];
  line.evaluate(false, 0, nullptr, nullptr, nullptr, dir);
  projection.transformVector(dir);
  if (!range && !line.isBound()) {
    double origin[3];
    line.evaluate(false, 0, origin);
    projection.transformPoint(origin);
    return vecUnit(dir) ? nullptr : Owner<GCurve>(new GLine(false, origin, dir));
  }
  double ends[2][3];
  for (int end = 0; end < 2; ++end) {
    line.evaluate(false, range ? range[end] : line.getEndParam(end), ends[end]);
    projection.transformPoint(ends[end]);
  }
  Owner<GLine> image(new GLine(ends[0], ends[1]));
  // A segment too short to tell its direction takes that of its line.
  if (vecDist(ends[0], ends[1]) <= DOUBLE_EPS && image->changeVec(dir)) return nullptr;
  return image;
}

Owner<GCurve> projectLineOrSpline(GCurve const& curve, double const* range, Trf const& projection) {
  int const type = curve.curveType();
  if (type == GCT_LINE) return projectLine(curve, range, projection);
  if (type != GCT_HERMITE && type != GCT_NURBS) return nullptr;
  Owner<GCurve> image = curve.copy();
  if (!image || image->transform(projection)) return nullptr;
  image->boundCurve(range);
  GLine line;
  if (convertSplineToLine(image.get(), &line)) return line.copy();
  return image;
}

namespace {

// The circles and ellipses centre + cos t a + sin t b; a and b may have any lengths and angle.
struct SkewConic {
  XYZ centre, a, b;

  XYZ at(double t) const { return centre + a * std::cos(t) + b * std::sin(t); }

  SkewConic transformed(Trf const& trf) const {
    SkewConic image;
    trf.transformPoint(centre, image.centre);
    trf.transformVector(a, image.a);
    trf.transformVector(b, image.b);
    return image;
  }

  // The parameter at which one of the principal axes is reached; 0 for what is nearly a circle. Of small arcs skew and
  // stretch are tiny even where a and b aren't square.
  double findPrincipalParam() const {
    double const skew = vecDot(a, b), stretch = (vecDot(a, a) - vecDot(b, b)) / 2;
    bool const isNearCircle = almostEqual(skew, 0) && almostEqual(stretch, 0) && vecsAreOrthogonal(a, b);
    return isNearCircle ? 0 : std::atan2(skew, stretch) / 2;
  }

  // Of an image that has shrunk to a line: whether it turns back between two parameters.
  bool turnsBackWithin(double const* range) const {
    XYZ const& along = a.length() > b.length() ? a : b;
    double const turn = std::atan2(vecDot(b, along), vecDot(a, along)), middle = (range[0] + range[1]) / 2;
    for (double const t : {putInRange(turn, middle, TWO_PI), putInRange(turn + PI, middle, TWO_PI)})
      if (t > range[0] + DOUBLE_EPS && t < range[1] - DOUBLE_EPS) return true;
    return false;
  }
};

Err readConic(GCurve const& curve, SkewConic* conic) {
  double rx, ry;
  if (auto const* arc = dynamic_cast<GArc const*>(&curve)) {
    arc->getVecs(conic->a, conic->b, nullptr, conic->centre);
    rx = ry = arc->getRadius();
  } else if (auto const* ellipse = dynamic_cast<GEllipse const*>(&curve)) {
    ellipse->getVecs(conic->a, conic->b, conic->centre);
    ellipse->getRadii(&rx, &ry);
  } else {
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
  }
  conic->a = conic->a * rx;
  conic->b = conic->b * ry;
  return ERR_SUCCESS;
}

// Between parallel planes the curve merely moves.
Err moveToPlane(GCurve const& curve, double const* bounds, XYZ const& displacement, Owner<GCurve>* projCurve) {
  Owner<GCurve> copy = curve.copy();
  if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy curve.");
  (void)copy->move(displacement);
  copy->boundCurve(bounds);
  *projCurve = std::move(copy);
  return ERR_SUCCESS;
}

Err makeSegment(SkewConic const& image, double const* range, Owner<GCurve>* projCurve) {
  if (!range || image.turnsBackWithin(range)) return A_FAIL(ERR_SINGULAR, 5, "Curve projection is not one-to-one.");
  projCurve->reset(new GLine(image.at(range[0]), image.at(range[1])));
  return ERR_SUCCESS;
}

Err makeArcOrEllipse(SkewConic const& image, double const* range, bool arcOnly, Owner<GCurve>* projCurve, bool* isArc) {
  double const shift = image.findPrincipalParam();
  XYZ const x = image.at(shift) - image.centre, y = image.at(shift + HALF_PI) - image.centre;
  if (!vecsAreOrthogonal(x, y)) return A_FAIL(ERR_FAILURE, 5, "newXVec and newYVec are not orthogonal.");
  double const rx = x.length(), ry = y.length();
  if (!(rx > DOUBLE_EPS) || !(ry > DOUBLE_EPS))
    return A_FAIL(ERR_SINGULAR, 5, "Projected curve is degenerate; this case should have been caught earlier.");
  bool const isCircle = std::abs(rx - ry) < DOUBLE_EPS;
  if (isArc) *isArc = isCircle;
  if (!projCurve) return ERR_SUCCESS;
  if (!isCircle && arcOnly) return ERR_NOT_APPLICABLE;

  if (isCircle)
    projCurve->reset(new GArc(image.centre, rx, x, y));
  else
    projCurve->reset(new GEllipse(image.centre, rx, ry, x, y));
  if (range) (*projCurve)->boundCurve(range[0] - shift, range[1] - shift);
  return ERR_SUCCESS;
}

}

Err projectArcOrEllipseToPlane(GCurve const* curve, double const* bounds, Plane const* plane, TessEpsCntrl const* tol,
                               double const* projDir, bool arcOrLineOnly, Owner<GCurve>* projCurve, bool* isArc) {
  if (projCurve) projCurve->reset();
  if (isArc) *isArc = false;
  int const type = curve ? curve->curveType() : 0;
  if ((type != GCT_ARC && type != GCT_ELLIPSE) || !plane || !tol || !(projCurve || isArc) ||
      (bounds && bounds[1] < bounds[0]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectArcOrEllipseToPlane.");
  SkewConic conic;
  if (Err const err = readConic(*curve, &conic)) return err;
  XYZ const planeNormal = plane->getNorm();
  Trf projection;
  if (getProjectionOntoPlane(plane->getOrigin(), planeNormal, projDir ? XYZ(projDir) : planeNormal, &projection))
    return A_FAIL(ERR_SINGULAR, 5, "Projection direction is parallel to plane.");
  SkewConic const image = conic.transformed(projection);

  XYZ normal;
  vecCross(conic.a, conic.b, normal);
  bool const isSquare = !projDir || vecsAreParallel(planeNormal, projDir);
  if (isSquare && vecsAreParallel(normal, planeNormal)) {
    if (isArc) *isArc = type == GCT_ARC;
    if (!projCurve) return ERR_SUCCESS;
    if (arcOrLineOnly && type == GCT_ELLIPSE) return ERR_NOT_APPLICABLE;
    return moveToPlane(*curve, bounds, image.centre - conic.centre, projCurve);
  }

  double own[2];
  if (!bounds && curve->isBound()) {
    curve->getEndParams(own);
    bounds = own;
  }
  if (vecIsNull(image.a) && vecIsNull(image.b)) return A_FAIL(ERR_SINGULAR, 5, "Projected curve is degenerate.");
  if (!vecIsNull(image.a) && !vecIsNull(image.b) && !vecsAreParallel(image.a, image.b))
    return makeArcOrEllipse(image, bounds, arcOrLineOnly, projCurve, isArc);
  return projCurve ? makeSegment(image, bounds, projCurve) : ERR_SUCCESS;
}

namespace {

// Seen along its axis a helix is a circle with the same parameter.
Err projectHelixAlongAxis(GCylindricalHelix const& helix, double const* bounds, Plane const* plane,
                          TessEpsCntrl const* tol, double const* projDir, bool arcOrLineOnly, Owner<GCurve>* projCurve,
                          bool* isArc) {
  if (!bounds || bounds[1] > bounds[0] + TWO_PI - DOUBLE_EPS)
    return A_FAIL(ERR_SINGULAR, 5,
                  "The projection is not one-one and will result in unbounded arc in projectCylindricalHelixToPlane");
  double x[3], y[3], base[3];
  helix.getVecs(x, y, nullptr, base);
  GArc const arc(base, helix.getRadius(), x, y, bounds);
  return projectArcOrEllipseToPlane(&arc, bounds, plane, tol, projDir, arcOrLineOnly, projCurve, isArc);
}

}

Err projectCylindricalHelixToPlane(GCurve const* curve, double const* bounds, Plane const* plane,
                                   TessEpsCntrl const* tol, double const* projDir, bool arcOrLineOnly,
                                   Owner<GCurve>* projCurve, bool* isArc) {
  if (projCurve) projCurve->reset();
  if (isArc) *isArc = false;
  auto const* helix = dynamic_cast<GCylindricalHelix const*>(curve);
  if (!helix || !plane || !tol || !(projCurve || isArc) || (bounds && !(bounds[1] - DOUBLE_EPS > bounds[0])))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCylindricalHelixToPlane.");
  double own[2], axis[3];
  if (!bounds && helix->isBound()) {
    helix->getEndParams(own);
    bounds = own;
  }
  XYZ const planeNormal = plane->getNorm();
  XYZ const dir = projDir ? XYZ(projDir) : planeNormal;
  helix->getVecs(nullptr, nullptr, axis, nullptr);
  if (vecsAreParallel(axis, dir))
    return projectHelixAlongAxis(*helix, bounds, plane, tol, projDir, arcOrLineOnly, projCurve, isArc);

  if (arcOrLineOnly) return ERR_NOT_APPLICABLE;
  if (!helix->isBound())
    return A_FAIL(ERR_FAILURE, 8, "Unbounded Helix with non-perpendicular axis in projectCylindricalHelixToPlane().");
  Owner<GCylindricalHelix> const piece = helix->copy();
  piece->boundCurve(bounds);
  Owner<GHermiteSpline> const spline = piece->approximateByHermite(*tol);
  if (!spline) return A_FAIL(ERR_FAILURE, 8, "Unable to get approximate spline in projectCylindricalHelixToPlane().");
  Trf projection;
  if (getProjectionOntoPlane(plane->getOrigin(), planeNormal, dir, &projection))
    return A_FAIL(ERR_SINGULAR, 5, "Projection direction is parallel to plane.");
  Owner<GCurve> image = projectLineOrSpline(*spline, nullptr, projection);
  if (!image) return A_FAIL(ERR_FAILURE, 8, "Invalid projection curve in projectCylindricalHelixToPlane().");
  bool isSingular = true, crossesItself = true;
  if (Err const err = image->findSingularitiesAndSelfIntersections(&isSingular, &crossesItself)) return err;
  if (isSingular || crossesItself) return ERR_SINGULAR;
  if (projCurve) *projCurve = std::move(image);
  return ERR_SUCCESS;
}

void dbgDrawArcOrEllipse(GCurve const* curve, double const* bounds) {
  if (!curve || (curve->curveType() != GCT_ARC && curve->curveType() != GCT_ELLIPSE)) {
    A_WARN(5, "Invalid input for dbgDrawArcOrEllipse.");
    return;
  }
  if (bounds && bounds[1] < bounds[0]) {
    A_WARN(5, "Invalid curve bounds.");
    return;
  }
  if (curve->isBound() && !bounds) {
    dbgDrawGNode(curve);
    return;
  }
  constexpr double FULL_TURN[2] = {0, TWO_PI};
  Owner<GCurve> const piece = curve->copy();
  if (!piece) {
    A_WARN(5, "Cannot copy curve.");
    return;
  }
  piece->boundCurve(bounds ? bounds : FULL_TURN);
  dbgDrawGNode(piece.get());
}
