/*
 * Builds a NURBS curve from data read through the virtual getters and recognises curves that
 * shrink to a point or follow a circle or an ellipse. For the latter the curve is constructed and
 * sampled, the samples are expressed in the frame of their plane, and a conic is fitted to these
 * plane coordinates. The conic is then placed back in space and checked against the original
 * samples, whose order also yields the angles and the sense of rotation. Nothing is kept between
 * calls, so each one reads the data again.
 */
#include "pictor/curves/splines/NurbsCurveDataAccessor.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/planar/PointSets.h"
#include "basalt/solvers/Fitting.h"
#include "basalt/solvers/Matrix.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/splines/GNurbSpline.h"

NurbsCurveDataAccessor::~NurbsCurveDataAccessor() = default;

// The data isn't checked while it is copied: the new spline judges it, and a refused one is
// destroyed on return.
Owner<GNurbSpline> NurbsCurveDataAccessor::constructCurve() const {
  Arr<WPoint> pnts;
  Arr<double> knots;
  for (int i = 0; i < getNumControlPoints(); ++i) pnts.append(getCtrlPoint(i));
  for (int i = 0; i < getNumKnots(); ++i) knots.append(getKnot(i));
  Owner<GNurbSpline> curve(new GNurbSpline(getDegree(), isRational(), false, pnts, knots));
  return curve->isConstructed() ? std::move(curve) : nullptr;
}

// Measures from the middle of the bounding box, so two points may be up to twice the tolerance
// apart. Weights play no part. No points give false, as does a distance that isn't a number, and p
// is written only on success.
bool NurbsCurveDataAccessor::isDegenerate(double p[3]) const {
  int const count = getNumControlPoints();
  if (count <= 0) return false;
  Outline box;
  for (int i = 0; i < count; ++i) box.addPoint(&getCtrlPoint(i).x);
  double middle[3];
  vecLinCom(0.5, box.m_min, 0.5, box.m_max, middle);
  for (int i = 0; i < count; ++i)
    if (!(vecDist(&getCtrlPoint(i).x, middle) <= TessDefaults::VertexEps)) return false;
  if (p) vecScale(middle, 1, p);
  return true;
}

namespace {
// Both radii with their directions; equal radii make a circle.
struct PlaneEllipse {
  // In the coordinates of the samples' frame, as is the angle.
  UV centre;
  double angle;  // of the first radius
  double radii[2];
};

bool fitCircle(Arr<double[2]> const& pnts, PlaneEllipse* ellipse) {
  double radius;
  if (fitCircleToPoints2d(pnts, ellipse->centre, &radius)) return false;
  // Measured from the start of the curve.
  ellipse->angle = std::atan2(pnts[0][1] - ellipse->centre.v, pnts[0][0] - ellipse->centre.u);
  ellipse->radii[0] = ellipse->radii[1] = radius;
  return true;
}

// The conic A x² + B x y + C y² + D x + E y + F = 0 with A + C = 1, which holds for every ellipse.
bool fitEllipse(Arr<double[2]> const& pnts, PlaneEllipse* ellipse) {
  // Coordinates are divided by the largest distance from the origin, so that squares, linear terms
  // and the constant 1 have similar magnitudes in the equations. Centre and radii are scaled back
  // at the end.
  double size = 0;
  for (auto const& pnt : pnts) size = std::max(size, vecLength2d(pnt));
  Matrix equations(pnts.size(), 5);
  Arr<double> rhs(pnts.size()), solution;
  for (int i = 0; i < pnts.size(); ++i) {
    double const x = pnts[i][0] / size, y = pnts[i][1] / size;
    // With q = A - C, A is (1 + q) / 2 and C is (1 - q) / 2. The unknowns are q, B, D, E and F,
    // and the part free of them, (x² + y²) / 2, goes to the right side.
    double const row[5] = {(x * x - y * y) / 2, x * y, x, y, 1};
    std::copy_n(row, 5, equations[i]);
    rhs[i] = -(x * x + y * y) / 2;
  }
  bool singular = false;
  if (solveOrLsq(equations, rhs, &solution, &singular) || singular) return false;
  double const difference = solution[0], b = solution[1], d = solution[2], e = solution[3], f = solution[4];

  // Eigenvalues of the quadratic part; the smaller one belongs to the longer radius.
  double const spread = std::hypot(difference, b) / 2;
  // This is 4AC - B².
  double const determinant = 1 - difference * difference - b * b;
  if (determinant <= DOUBLE_EPS) return false;  // a parabola or hyperbola
  // The centre is where both partial derivatives of the conic vanish.
  double const cx = ((difference - 1) * d + b * e) / determinant, cy = (b * d - (1 + difference) * e) / determinant;
  // The negated value of the conic at its centre. If it isn't positive, the conic is a single
  // point or has no real points.
  double const level = -(f + (d * cx + e * cy) / 2);
  if (!(level > 0)) return false;
  ellipse->centre = UV(cx, cy) * size;
  ellipse->angle = (std::atan2(b, difference) + PI) / 2;
  // The eigenvalues are 0.5 - spread and 0.5 + spread. With size 1, x²/4 + y² = 1 becomes 0.2 x² +
  // 0.8 y² - 0.8 = 0: the difference is -0.6, spread 0.3 and level 0.8, which gives the radii 2
  // and 1.
  ellipse->radii[0] = size * std::sqrt(level / (0.5 - spread));
  ellipse->radii[1] = size * std::sqrt(level / (0.5 + spread));
  return true;
}

// The places of a curve that are looked at, and the plane they lie in.
class PlanarSamples {
 public:
  Arr<XYZ> pnts;
  Arr<double[2]> uvs;
  Frame frame;

  // Appends to the arrays, so it needs a fresh object. Points on a line and curves that leave the
  // plane are refused, because their span doesn't have dimension 2.
  bool take(GNurbSpline const& curve) {
    int const stepsPerSpan = std::max(16, 4 * curve.getDegree());
    double range[2];
    curve.getNaturalRange(range);
    for (double const t : getParamsByPiece(curve, range[0], range[1], stepsPerSpan))
      curve.evaluate(false, t, pnts.extend());

    AffineSpan span;
    ConstVecAccessorFromArray<XYZ> const accessor(pnts);
    if (findAffineSpanOfPoints(accessor, TessDefaults::VertexEps, &span, nullptr) || span.dimension() != 2)
      return false;
    frame = span.m_frame;
    for (XYZ const& pnt : pnts) {
      XYZ const offset = pnt - frame.m_origin;
      uvs.append(UV(vecDot(offset, frame.m_x), vecDot(offset, frame.m_y)));
    }
    return true;
  }
};

GEllipse placeEllipse(PlaneEllipse const& ellipse, Frame const& frame) {
  XYZ const centre = frame.m_origin + frame.m_x * ellipse.centre.u + frame.m_y * ellipse.centre.v;
  XYZ const x = frame.m_x * std::cos(ellipse.angle) + frame.m_y * std::sin(ellipse.angle);
  XYZ y;
  // Makes angles grow counter-clockwise about the frame's z, on which the sign of the sweep
  // relies.
  vecCross(frame.m_z, x, y);
  return GEllipse(centre, ellipse.radii[0], ellipse.radii[1], x, y);
}

// Checks that the points follow the ellipse without turning back. The sweep is negative when they run clockwise.
bool followsEllipse(Arr<XYZ> const& pnts, GEllipse const& ellipse, double tol, double* start, double* sweep) {
  double last = 0, sense = 0;
  for (int i = 0; i < pnts.size(); ++i) {
    double angle, dist;
    if (ellipse.projectPoint(pnts[i], nullptr, &angle, false, &dist) || dist > tol) return false;
    if (i == 0) {
      // A start just below a full turn is the axis too. Taken as 0, it keeps the start from being
      // reported as almost a full turn.
      bool const atAxis = std::min(angle, TWO_PI - angle) <= DOUBLE_EPS;
      *start = last = atAxis ? 0 : angle;
      continue;
    }
    angle = putInRange(angle, last, TWO_PI);
    // The second point settles the sense. From then on a step against it by more than DOUBLE_EPS
    // is a turn back.
    if (sense == 0) sense = angle < last ? -1 : 1;
    if ((angle - last) * sense < -DOUBLE_EPS) return false;
    last = angle;
  }
  *sweep = last - *start;
  // Without this, rounding could lift a closed curve just above a full turn, and the next line
  // would refuse it.
  if (std::fabs(std::fabs(*sweep) - TWO_PI) <= DOUBLE_EPS) *sweep = std::copysign(TWO_PI, *sweep);
  return std::fabs(*sweep) <= TWO_PI;
}
}  // namespace

bool NurbsCurveDataAccessor::isCircularOrElliptical(double* centre, double* normal, double* radiusVec, double* ratio,
                                                    double ends[2]) const {
  Owner<GNurbSpline> const curve = constructCurve();
  PlanarSamples samples;
  if (!centre || !normal || !radiusVec || !ratio || !ends || !curve || !samples.take(*curve)) return false;

  // Exact data tells circles from ellipses; approximations count as circles if they can.
  constexpr double exact = 1e-8;
  // The order is exact circle, exact ellipse, rough circle, rough ellipse. A slightly flattened
  // ellipse is thus found as such before the rough circle could claim it.
  for (double const tol : {exact, TessDefaults::VertexEps}) {
    for (auto const fit : {fitCircle, fitEllipse}) {
      PlaneEllipse ellipse;
      double start = 0, sweep = 0;
      if (!fit(samples.uvs, &ellipse)) continue;
      GEllipse const placed = placeEllipse(ellipse, samples.frame);
      if (!followsEllipse(samples.pnts, placed, tol, &start, &sweep)) continue;
      // Seen from the other side a clockwise curve runs counter-clockwise.
      bool const clockwise = sweep < 0;
      XYZ x;
      placed.getVecs(x, nullptr, centre);
      vecScale(x, ellipse.radii[0], radiusVec);
      vecScale(samples.frame.m_z, clockwise ? -1 : 1, normal);
      *ratio = ellipse.radii[1] / ellipse.radii[0];
      // About the reversed normal an angle a becomes 2π - a. A clockwise half turn from π/2 is
      // reported as 3π/2 to 5π/2, so the second end may exceed a full turn.
      ends[0] = clockwise && start > 0 ? TWO_PI - start : start;
      ends[1] = ends[0] + std::fabs(sweep);
      return true;
    }
  }
  return false;
}
