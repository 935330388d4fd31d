#include "solids/sweeps/ConicMiterCurves.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/SplineFunctions.h"
#include "solids/sweeps/PathTangent.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

constexpr double REACH_MARGIN = 0.16666666666666666;

bool areReaches(double radius1, double radius2) { return radius1 >= -DOUBLE_EPS && radius2 >= -DOUBLE_EPS; }

Trf* findPlacement(XYZ const& origin, XYZ const& x, XYZ const& y, Trf* trf) {
  return Trf::findRigidBodyTrf(vecGetZero(), vecGetBasis(0), vecGetBasis(1), origin, x, y, trf);
}

Err handOver(Owner<GCurve> curve, double param, Trf const& placement, Owner<GCurve>* pMiterCurve, double* pMiterParam) {
  if (curve->transform(placement)) return ERR_FAILURE;
  *pMiterCurve = std::move(curve);
  if (pMiterParam) *pMiterParam = param;
  return ERR_SUCCESS;
}

// A line and a circle that cross each other, in the plane of both.
struct LineAndCircle {
  XYZ foot;         // of the centre on the line; the origin of the mitre's frame
  XYZ toCenter;     // x
  XYZ toJoint;      // y, along the line
  XYZ normal;       // z
  double dist = 0;  // of the centre from the line, never negative
  double radius = 0;
  double jointX = 0;  // 0 but for rounding
  double side = 0;    // 1: mitre points lie as deep inside the circle as on the centre's side of the line; -1: outside

  Err find(GLine const& line, GArc const& arc, bool arcFirst);
};

Err LineAndCircle::find(GLine const& line, GArc const& arc, bool arcFirst) {
  int const lineEnd = arcFirst ? 0 : 1;
  XYZ const center = arc.getCenter();
  arc.getVecs(nullptr, nullptr, normal, nullptr);
  if (line.projectPoint(center, foot, nullptr)) return ERR_FAILURE;
  vecCross(line.getVec(), normal, toCenter);
  dist = vecDot(toCenter, center - foot);
  if (dist < 0) {
    toCenter = -toCenter;
    dist = -dist;
  }
  vecCross(normal, toCenter, toJoint);

  XYZ joint;
  line.getEnd(lineEnd, joint);
  joint = joint - foot;
  jointX = vecDot(joint, toCenter);
  if (std::abs(vecDot(joint, normal)) > DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  if (std::abs(jointX) > DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurveForLineArc.");
  if (vecDot(joint, toJoint) < 0) {
    toJoint = -toJoint;
    normal = -normal;
  }
  radius = arc.getRadius();
  if (radius <= DOUBLE_EPS || radius - dist <= DOUBLE_EPS) return ERR_BAD_ARGUMENTS;

  double const turn = vecVolume(getPathTangent(line, lineEnd), getPathTangent(arc, 1 - lineEnd), normal);
  if (!(std::abs(turn) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurveForLineArc.");
  side = turn < 0 ? 1 : -1;
  return ERR_SUCCESS;
}

}

// With the centre's side of the line as x, mitre points lie at |X - centre| = radius - side x. That is a parabola with its
// focus in the centre, and t^2 = radius + side (dist - 2 x).
Err getMiterCurveForLineArc(GLine const* line, GArc const* arc, double radius1, double radius2, double const* normVec,
                            bool arcFirst, Owner<GCurve>* pMiterCurve, double* pMiterParam) {
  if (pMiterCurve) pMiterCurve->reset();
  if (pMiterParam) *pMiterParam = 0;
  if (!line || !arc || !areReaches(radius1, radius2) || !pMiterCurve || !normVec) return ERR_BAD_ARGUMENTS;
  LineAndCircle shape;
  if (Err const err = shape.find(*line, *arc, arcFirst)) return err;

  XYZ arcNormal;
  arc->getVecs(nullptr, nullptr, arcNormal, nullptr);
  double const sense = vecDot(arcNormal, shape.normal), normalSense = vecDot(shape.normal, normVec);
  if (std::abs(sense) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurveForLineArc.");
  if (std::abs(normalSense) <= DOUBLE_EPS)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad normVec for getMiterCurveForLineArc.");
  double lowerReach = std::max(radius1, 0.0) + REACH_MARGIN, upperReach = std::max(radius2, 0.0) + REACH_MARGIN;
  if ((normalSense > 0) != (sense > 0)) std::swap(lowerReach, upperReach);

  double const onLine = shape.radius + shape.side * shape.dist;  // t^2 where the mitre crosses the line
  double const low = std::max(0.0, onLine - 2 * lowerReach), high = onLine + 2 * upperReach;
  double const joint = onLine - 2 * shape.side * shape.jointX;
  if (high <= 0) return A_FAIL(ERR_FAILURE, 5, "Degenerate miter curve?");
  if (high < joint || joint < low) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurveForLineArc");

  double const c0[3] = {(shape.side * shape.radius + shape.dist) / 2, 0, 0};
  double const c1[3] = {0, guardedSqrt(shape.radius - shape.side * shape.dist), 0};
  double const c2[3] = {-shape.side / 2, 0, 0};
  Owner<GCurve> parabola;
  if (constructRationalQuadraticSplineCurve(c0, c1, c2, nullptr, guardedSqrt(low), guardedSqrt(high), &parabola))
    return ERR_FAILURE;
  Trf placement;
  if (!findPlacement(shape.foot, shape.toCenter, shape.toJoint, &placement))
    return A_FAIL(ERR_FAILURE, 5, "findRigidBodyTrf failed in getMiterCurveForLineArc.");
  return handOver(std::move(parabola), guardedSqrt(joint), placement, pMiterCurve, pMiterParam);
}

namespace {

// The root of a coordinate of C(t) = (c0 + c1 t + c2 t^2) / (1 + w t^2) less its target.
Err findParam(double c0, double c1, double c2, double w, double target, double* t) {
  double const coefs[3] = {c0 - target, c1, c2 - target * w};
  return findUniqueNonNegativeRoot(coefs, t);
}

// Two circles that cross each other in one plane. The frame's origin lies half way between their centres, x leads from the
// first centre to the second, z along the normal of the first arc.
class CirclePair {
 public:
  Err find(GArc const& arc1, GArc const& arc2);
  Err setReaches(double radius1, double radius2, double const* normVec);

  // In the frame, with the parameter at the joint.
  Err makeCurve(Owner<GCurve>* curve, double* jointParam) const;
  Trf* findPlacement(Trf* trf) const { return ::findPlacement(m_origin, m_x, m_y, trf); }

 private:
  bool isSymmetric() const { return !m_isEllipse && std::abs(m_joint.x) <= DOUBLE_EPS; }
  Err makeBisector(Owner<GCurve>* curve, double* jointParam) const;
  Err makeConic(Owner<GCurve>* curve, double* jointParam) const;
  // Where points lie that have these distances from the centres.
  double findX(double dist1, double dist2) const { return (dist1 * dist1 - dist2 * dist2) / (4 * m_halfDist); }
  double findEllipseEnd(double alpha) const;
  double findHyperbolaEnd(double beta) const;

  XYZ m_origin, m_x, m_y, m_z;
  XYZ m_joint;  // in the frame
  double m_halfDist = 0;
  double m_radii[2] = {0, 0};
  bool m_isEllipse =
      false;            // mitre points lie as deep inside one circle as outside the other; else equally far from both
  double m_inward = 0;  // the profile's reach to the centre of the first circle
  double m_outward = 0;
};

Err CirclePair::find(GArc const& arc1, GArc const& arc2) {
  XYZ const centers[2] = {arc1.getCenter(), arc2.getCenter()};
  XYZ normal2;
  double dist = 0;
  arc1.getVecs(nullptr, nullptr, m_z, nullptr);
  arc2.getVecs(nullptr, nullptr, normal2, nullptr);
  m_origin = 0.5 * (centers[0] + centers[1]);
  if (vecUnit(centers[1] - centers[0], m_x, &dist))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "getMiterCurveForArcArc: concentric input circles.");
  if (!vecsAreParallel(m_z, normal2)) return ERR_BAD_ARGUMENTS;
  vecCross(m_z, m_x, m_y);
  m_halfDist = dist / 2;
  double const r1 = m_radii[0] = arc1.getRadius(), r2 = m_radii[1] = arc2.getRadius();
  if (r1 <= DOUBLE_EPS || r2 <= DOUBLE_EPS || std::abs(r2 - r1) + DOUBLE_EPS > dist || dist > r1 + r2 - DOUBLE_EPS)
    return ERR_BAD_ARGUMENTS;

  XYZ joint;
  arc2.getEnd(0, joint);
  joint = joint - m_origin;
  m_joint = XYZ(vecDot(joint, m_x), vecDot(joint, m_y), vecDot(joint, m_z));
  if (std::abs(m_joint.y) <= DOUBLE_EPS || std::abs(m_joint.z) > DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  double const turn = vecVolume(getPathTangent(arc1, 1), getPathTangent(arc2, 0), m_z) * (m_joint.y < 0 ? -1 : 1);
  if (!(std::abs(turn) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurveForArcArc.");
  m_isEllipse = turn < 0;
  return ERR_SUCCESS;
}

Err CirclePair::setReaches(double radius1, double radius2, double const* normVec) {
  double const sense = vecDot(m_z, normVec);
  if (std::abs(sense) <= DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad normVec for getMiterCurveForArcArc.");
  m_inward = std::max(sense > 0 ? radius1 : radius2, 0.0);
  m_outward = std::max(sense > 0 ? radius2 : radius1, 0.0);
  return ERR_SUCCESS;
}

Err CirclePair::makeCurve(Owner<GCurve>* curve, double* jointParam) const {
  return isSymmetric() ? makeBisector(curve, jointParam) : makeConic(curve, jointParam);
}

Err CirclePair::makeBisector(Owner<GCurve>* curve, double* jointParam) const {
  if (std::abs(m_radii[1] - m_radii[0]) > DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "getMiterCurveForArcArc: symmetric intersection point but radii differ.");
  auto const getPoint = [&](double radius) {
    double const y = guardedSqrt(std::pow(std::max(radius, m_halfDist), 2) - m_halfDist * m_halfDist);
    return XYZ(0, m_joint.y < 0 ? -y : y, 0);
  };
  Owner<GLine> line(new GLine(getPoint(m_radii[0] - m_inward), getPoint(m_radii[0] + m_outward)));
  if (line->projectPoint(m_joint, nullptr, jointParam)) return ERR_FAILURE;
  *curve = std::move(line);
  return ERR_SUCCESS;
}

// x = alpha (1 - w t^2) / (1 + w t^2), y = 2 beta t / (1 + w t^2), from the vertex on the line of the centres, which are the
// foci, past the joint.
Err CirclePair::makeConic(Owner<GCurve>* curve, double* jointParam) const {
  double const dist = 2 * m_halfDist, sum = m_radii[0] + m_radii[1], diff = m_radii[1] - m_radii[0];
  double alpha = (m_isEllipse ? sum : diff) / 2;
  double beta = guardedSqrt(m_isEllipse ? sum * sum - dist * dist : dist * dist - diff * diff) / 2;
  if ((alpha < 0) != (m_joint.x < 0)) alpha = -alpha;
  if (m_joint.y < 0) beta = -beta;
  double const w = m_isEllipse ? 1 : -1;
  if (m_halfDist <= DOUBLE_EPS) return ERR_BAD_ARGUMENTS;

  double const end = m_isEllipse ? findEllipseEnd(alpha) : findHyperbolaEnd(beta);
  if (m_isEllipse ? findParam(alpha, 0, -alpha, w, m_joint.x, jointParam)
                  : findParam(0, 2 * beta, 0, w, m_joint.y, jointParam))
    return A_FAIL(ERR_FAILURE, 5, "getMiterCurveForArcArc cannot find base point parameter");
  double const c0[3] = {alpha, 0, 0}, c1[3] = {0, 2 * beta, 0}, c2[3] = {-alpha * w, 0, 0}, weights[3] = {1, 0, w};
  return constructRationalQuadraticSplineCurve(c0, c1, c2, weights, 0, end, curve) ? ERR_FAILURE : ERR_SUCCESS;
}

// The mitre stops short of the vertex on the far side, however far the profile reaches.
double CirclePair::findEllipseEnd(double alpha) const {
  constexpr double FAR_END = 100;
  double const r1 = m_radii[0], r2 = m_radii[1];
  double const outward = std::min(m_outward + REACH_MARGIN, std::abs(alpha) + m_halfDist - r1 - DOUBLE_EPS);
  double const inward = std::min(m_inward + REACH_MARGIN, m_halfDist + r1 - std::abs(alpha) - DOUBLE_EPS);
  double const shift = alpha > 0 ? -inward : outward;
  double end = 0;
  return findParam(alpha, 0, -alpha, 1, findX(r1 + shift, r2 - shift), &end) ? FAR_END : end;
}

double CirclePair::findHyperbolaEnd(double beta) const {
  constexpr double FAR_END = 0.99;
  double const outward = m_outward + REACH_MARGIN;
  double const dist1 = m_radii[0] + outward, dist2 = m_radii[1] + outward;
  double const x = findX(dist1, dist2);
  double const ySqr = dist1 * dist1 - (x + m_halfDist) * (x + m_halfDist);
  if (ySqr < 0) A_WARN(5, "Error computing hyperbola bounds in getMiterCurveForArcArc.");
  double const y = ySqr < 0 ? 0 : std::copysign(std::sqrt(ySqr), m_joint.y);
  double end = 0;
  return findParam(0, 2 * beta, 0, -1, y, &end) ? FAR_END : end;
}

}

Err getMiterCurveForArcArc(GArc const* prevArc, GArc const* arc, double radius1, double radius2, double const* normVec,
                           Owner<GCurve>* pMiterCurve, double* pMiterParam) {
  if (pMiterCurve) pMiterCurve->reset();
  if (pMiterParam) *pMiterParam = 0;
  if (!prevArc || !arc || !areReaches(radius1, radius2) || !pMiterCurve || !normVec) return ERR_BAD_ARGUMENTS;
  CirclePair circles;
  if (Err const err = circles.find(*prevArc, *arc)) return err;
  if (Err const err = circles.setReaches(radius1, radius2, normVec)) return err;
  Owner<GCurve> curve;
  double jointParam = 0;
  if (Err const err = circles.makeCurve(&curve, &jointParam)) return err;
  Trf placement;
  if (!circles.findPlacement(&placement)) return ERR_FAILURE;
  return handOver(std::move(curve), jointParam, placement, pMiterCurve, pMiterParam);
}

Err findUniqueNonNegativeRoot(double const* coefs, double* root) {
  if (!coefs || !root) return ERR_BAD_ARGUMENTS;
  *root = 0;
  double roots[2];
  int const numRoots = quadraticEqnRoots(coefs[0], coefs[1], coefs[2], roots);
  if (numRoots == 0 || (numRoots == 1 && roots[0] < 0)) return ERR_BAD_ARGUMENTS;
  if (numRoots == 2 && (roots[0] < 0) == (roots[1] < 0)) return ERR_BAD_ARGUMENTS;
  *root = roots[0] >= 0 ? roots[0] : roots[1];
  return ERR_SUCCESS;
}
