#include "intersection/surfaceSurface/TangencyPoint.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "IntersectSurfacesNumeric";

namespace {

// Finds the points of both surfaces that face each other along a direction and have parallel normals. They may be apart.
class TangencyPointSolver : public NewtonSolver {
 public:
  // sense: 1 or -1, by which the second normal is turned to the side of the first.
  TangencyPointSolver(Surface const& s1, Surface const& s2, int sense, XYZ const& dir)
      : NewtonSolver(4, 4, 10, 2), m_surfaces{&s1, &s2}, m_signs{1.0, -1.0 * sense} {
    m_across[0] = getOrientedOrthoVecFrom(dir);
    vecCross(dir, m_across[0], m_across[1]);
  }

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    if (values || scale)
      for (int i = 0; i < 2; ++i) m_surfaces[i]->evaluate(&x[2 * i], m_pnts[i], m_D1[i], m_D2[i], m_normals[i]);
    if (values) {
      double gap[3], turn[3];
      vecSub(m_pnts[0], m_pnts[1], gap);
      vecLinCom(m_signs[0], m_normals[0], m_signs[1], m_normals[1], turn);
      for (int k = 0; k < 2; ++k) {
        (*values)[k] = vecDot(gap, m_across[k]);
        (*values)[2 + k] = vecDot(turn, m_across[k]);
      }
    }
    if (scale) {
      *scale = 0;
      for (XYZ const& axis : m_across)
        *scale = std::max({*scale, maxScaledCoordinateOfVectors(m_pnts[0], m_pnts[1], 3, axis),
                           maxScaledCoordinateOfVectors(m_normals[0], m_normals[1], 3, axis)});
    }
    return jacobian ? evalJacobian(jacobian) : ERR_SUCCESS;
  }

 private:
  Err evalJacobian(Matrix* jacobian) const {
    for (int i = 0; i < 2; ++i) {
      double normalDerivs[2][3];
      if (computeSurfaceNormalDerivatives(m_D1[i], m_D2[i], m_normals[i], normalDerivs)) return ERR_FAILURE;
      for (int k = 0; k < 2; ++k)
        for (int param = 0; param < 2; ++param) {
          (*jacobian)[k][2 * i + param] = (i == 0 ? 1 : -1) * vecDot(m_D1[i][param], m_across[k]);
          (*jacobian)[2 + k][2 * i + param] = m_signs[i] * vecDot(normalDerivs[param], m_across[k]);
        }
    }
    return ERR_SUCCESS;
  }

  Surface const* m_surfaces[2];
  double m_signs[2];  // of the normals in their equation
  XYZ m_across[2];
  double m_pnts[2][3] = {}, m_D1[2][2][3] = {}, m_D2[2][2][2][3] = {}, m_normals[2][3] = {};
};

// Finds where a curve runs across a direction.
class ExtremalCurvePointSolver : public NewtonSolver {
 public:
  ExtremalCurvePointSolver(GCurve const& curve, double const* dir)
      : NewtonSolver(1, 1, 10, 2), m_curve(curve), m_dir(dir) {}

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    if (values || scale) m_curve.evaluate(false, x[0], nullptr, m_first, m_second);
    if (values) (*values)[0] = vecDot(m_first, m_dir);
    if (scale) *scale = maxScaledCoordinateOfVectors(m_first, nullptr, 3, m_dir);
    if (jacobian) (*jacobian)[0][0] = vecDot(m_second, m_dir);
    return ERR_SUCCESS;
  }

 private:
  GCurve const& m_curve;
  XYZ m_dir;
  double m_first[3] = {}, m_second[3] = {};
};

Err findNearbyExtremePoint(GCurve const& curve, double const* dir, double* t) {
  Arr<double> x(1);
  x[0] = *t;
  if (ExtremalCurvePointSolver(curve, dir).solve(x, &x)) return ERR_FAILURE;
  *t = x[0];
  return ERR_SUCCESS;
}

// The frame of a cylinder or a surface of revolution.
AxialSurface const* asTouching(Surface const* surface) {
  if (auto const* surf = surfaceCast<SurfRev>(surface)) return surf;
  return surfaceCast<CylSurf>(surface);
}

// Where a surface of revolution clings to a cylinder or another one: at the top of its profile, on the side of the other's
// centre. Both parameter points are moved there.
Err findNearbyDegenPoint(Surface const* const (&surfaces)[2], EdgePnt* pnt) {
  int const a = surfaceCast<SurfRev>(surfaces[0]) ? 0 : 1, b = 1 - a;
  auto const* const revolved = surfaceCast<SurfRev>(surfaces[a]);
  AxialSurface const* const other = asTouching(surfaces[b]);
  if (!revolved || !revolved->getProfile() || !other) return ERR_FAILURE;
  XYZ x, y, axis, centre, foot;
  revolved->getVecs(x, y, axis, centre);
  if (!vecsAreParallel(axis, other->getAxis()) && !vecsAreOrthogonal(axis, other->getAxis())) return ERR_FAILURE;
  projectOnLine(other->getCenter(), centre, axis, foot);
  XYZ towards = other->getCenter() - foot;
  if (towards.unit()) return ERR_FAILURE;

  double uv[2] = {std::atan2(vecDot(towards, y), vecDot(towards, x)), (*pnt)[a][1]};
  if (findNearbyExtremePoint(*revolved->getProfile(), vecGetBasis(2), &uv[1])) return ERR_FAILURE;
  revolved->adjustUVForPeriodicities(uv, uv);
  double P[3], normals[2][3], otherUV[2], dist = 0;
  revolved->evaluate(uv, P, nullptr, nullptr, normals[0]);
  if (other->projectPntToSurfwGuess(P, otherUV, &dist, (*pnt)[b]) || dist > TessEpsCntrl().getVertexEps())
    return ERR_FAILURE;
  other->evaluate(otherUV, nullptr, nullptr, nullptr, normals[1]);
  if (!vecsAreParallel(normals[0], normals[1])) return ERR_FAILURE;
  pnt->set(a, uv);
  pnt->set(b, otherUV);
  return ERR_SUCCESS;
}

enum class Contact { none, crossing, clinging };

// What the surfaces do where their normals are parallel. The point moves when the real contact is beside it.
Err classifyContact(Surface const* const (&surfaces)[2], EdgePnt* pnt, Contact* contact) {
  *contact = Contact::none;
  Arr<EdgePntVec> dirs;
  TangentSurfIntInfo info;
  Err const err = findSurfIntDirs(surfaces[0], (*pnt)[0], surfaces[1], (*pnt)[1], &dirs, nullptr, &info);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  if (err == ERR_SINGULAR) {
    if (!info.degenerateIntersection() && findNearbyDegenPoint(surfaces, pnt)) return ERR_FAILURE;
    *contact = Contact::clinging;
    return ERR_SUCCESS;
  }
  if (info.tangentIntersection()) {
    // Surfaces that part by less than half an inch over a foot may cling to each other close by.
    constexpr double LARGEST_DEVIATION = 1.0 / 24;
    double deviations[2];
    if (info.estimateDeviations(1, &deviations[0], &deviations[1]))
      A_WARN(5, "Invalid TangentSurfIntInfo object; proceeding anyway.");
    else if (std::max(deviations[0], deviations[1]) < LARGEST_DEVIATION && !findNearbyDegenPoint(surfaces, pnt))
      *contact = Contact::clinging;
  }
  if (*contact == Contact::none && dirs.size() == 4) *contact = Contact::crossing;
  return ERR_SUCCESS;
}

}

Err locateNearbyTangencyPoint(Surface const* surf1, Surface const* surf2, double const* uv1, double const* uv2,
                              TessEpsCntrl const& tol, bool* pFound, bool* pOnTangency, EdgePnt* pTangencyEP,
                              double* pTangencyPnt, double* pDist, double* pGap) {
  if (pFound) *pFound = false;
  if (pOnTangency) *pOnTangency = false;
  if (pTangencyEP) *pTangencyEP = EdgePnt();
  if (pTangencyPnt) vecZero(pTangencyPnt);
  if (pDist) *pDist = UNSET_DOUBLE;
  if (pGap) *pGap = UNSET_DOUBLE;
  if (!surf1 || !surf2 || !uv1 || !uv2 || !pFound)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for locateNearbyTangencyPoint.");
  XYZ start, other, N1, N2;
  surf1->evaluate(uv1, start, nullptr, nullptr, N1);
  surf2->evaluate(uv2, other, nullptr, nullptr, N2);
  if (vecDist(start, other) > tol.getVertexEps()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input points do not coincide.");
  if (N1.isZero() || N2.isZero())
    return A_FAIL(ERR_SINGULAR, 5, "Singular surface passed to locateNearbyTangencyPoint.");

  EdgePnt pnt(uv1, uv2);
  if (!vecsAreParallelExact(N1, N2)) {
    int const sense = vecDot(N1, N2) < 0 ? -1 : 1;
    XYZ dir = N1 + N2 * sense;
    if (dir.unit()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistency in locateNearbyTangencyPoint.");
    Arr<double> x(4);
    for (int i = 0; i < 4; ++i) x[i] = pnt[i / 2][i % 2];
    if (TangencyPointSolver(*surf1, *surf2, sense, dir).solve(x, &x)) return ERR_SUCCESS;
    pnt = EdgePnt(&x[0], &x[2]);
    XYZ P1, P2;
    surf1->evaluate(pnt[0], P1, nullptr, nullptr, N1);
    surf2->evaluate(pnt[1], P2, nullptr, nullptr, N2);
    double const gap = vecDist(P1, P2);
    if (pGap) *pGap = gap;
    if (gap > tol.getVertexEps() || !vecsAreParallel(N1, N2)) return ERR_SUCCESS;
  }

  Contact contact;
  if (classifyContact({surf1, surf2}, &pnt, &contact)) return ERR_FAILURE;
  if (contact == Contact::none) return ERR_SUCCESS;
  XYZ P;
  surf1->evaluate(pnt[0], P);
  *pFound = true;
  if (pOnTangency) *pOnTangency = contact == Contact::clinging;
  if (pTangencyEP) *pTangencyEP = pnt;
  if (pTangencyPnt) std::copy_n(&P.x, 3, pTangencyPnt);
  if (pDist) *pDist = vecDist(start, P);
  return ERR_SUCCESS;
}
