#include "geomops/offset/TangentSideDirection.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

constexpr double MIN_DOT_WITH_MEAN = 0.49825467074800567;  // 0.5 less a tenth of a degree
constexpr double MIN_DOT_WITH_EXPECTED_NORMAL = 0.1;

XYZ getNormal(Edge const* edge, Face const* face, int pnt) {
  XYZ normal;
  face->evaluate(edge->getPnt(pnt)[edge->getSide(face)], nullptr, nullptr, nullptr, normal);
  return normal;
}

// The part of the vector across the direction, as a unit vector.
bool findAcross(XYZ const& vec, XYZ const& dir, XYZ* across) {
  if (vecsAreParallel(vec, dir)) return false;
  *across = vec - dir * vecDot(vec, dir);
  return !across->unit();
}

// In the plane of the boundary curve.
bool findForPlanarCurve(XYZ const* axes, XYZ const& extrusionDir, XYZ const& faceNormal, XYZ* sideDir) {
  XYZ planeNormal;
  vecCross(axes[0], axes[1], planeNormal);
  if (planeNormal.unit()) return false;
  if (findAcross(extrusionDir, planeNormal, sideDir) || findAcross(faceNormal, planeNormal, sideDir)) return true;
  *sideDir = vecsAreParallel(axes[0], extrusionDir) ? axes[1] : axes[0];
  return true;
}

bool findForStraightCurve(XYZ const& axis, Edge const* edge, Face const* face, XYZ const& extrusionDir, XYZ* sideDir) {
  if (vecsAreParallel(extrusionDir, axis)) return false;
  XYZ const faceNormal = getNormal(edge, face, 0);
  XYZ tangent, alongFace;
  if (edge->evalxyz(1, face, nullptr, tangent, nullptr) || tangent.unit()) return false;
  vecCross(faceNormal, extrusionDir, alongFace);
  if (std::fabs(vecDot(tangent, alongFace)) <= DOUBLE_EPS) return false;
  *sideDir = -faceNormal;
  return true;
}

bool findForCurve(Edge const* edge, Face const* face, XYZ const& extrusionDir, XYZ* sideDir) {
  Owner<GCurve> const curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  int dim = 0;
  double pnt[3], dirs[3][3];
  if (!curve || curve->findAffineSpan(&dim, pnt, dirs)) return false;
  XYZ const axes[2] = {dirs[0], dirs[1]};
  if (dim == 2) return findForPlanarCurve(axes, extrusionDir, getNormal(edge, face, 0), sideDir);
  return dim == 1 && findForStraightCurve(axes[0], edge, face, extrusionDir, sideDir);
}

// The mean of the face's normals across the extrusion direction, if they don't spread too far.
bool findByNormals(Edge const* edge, Face const* face, XYZ const& extrusionDir, XYZ* sideDir) {
  Arr<XYZ> normals;
  XYZ sum;
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ const normal = getNormal(edge, face, i);
    XYZ across = normal - extrusionDir * vecDot(normal, extrusionDir);
    if (across.unit()) return false;
    sum = sum + normals.append(across);
  }
  if (sum.unit()) return false;
  for (XYZ const& normal : normals) {
    if (vecDot(sum, normal) < MIN_DOT_WITH_MEAN) return false;
  }
  *sideDir = sum;
  return true;
}

// Whether the edge, moved by the offset, stays on the surface that it sweeps along the side direction.
bool holdsMovedEdge(Edge const* edge, XYZ const& offset, XYZ const& sideDir, double tol) {
  int const numSegs = edge->numPnts() - 1;
  for (int i = 0; i <= numSegs; ++i) {
    XYZ tangent, sideNormal;
    if (edge->evalxyz(static_cast<double>(i) / numSegs, nullptr, tangent, nullptr)) return false;
    if (vecCrossUnit(tangent, sideDir, sideNormal)) continue;  // the edge turns there
    if (!(std::fabs(vecDot(sideNormal, offset)) <= tol)) return false;
  }
  return true;
}

}

bool findTangentSideDirection(Edge const* edge, Face const* face, XYZ const& offset, double tol, XYZ* sideDir) {
  XYZ extrusionDir = offset, found;
  if (edge->numPnts() < 2 || extrusionDir.unit()) return false;
  auto const isTangentAt = [&](int pnt) {
    return std::fabs(vecDot(extrusionDir, getNormal(edge, face, pnt))) <= TENTH_DEGREE;
  };
  if (!isTangentAt(0) && !isTangentAt(edge->numPnts() - 1)) return false;
  if (!findForCurve(edge, face, extrusionDir, &found) && !findByNormals(edge, face, extrusionDir, &found)) return false;
  if (!holdsMovedEdge(edge, offset, found, tol)) return false;
  *sideDir = found;
  return true;
}

void orientTangentSide(Edge const* edge, Face const* face, Face* sideFace) {
  UV uv, uvDir, sideUV;
  XYZ normal, expected, sideNormal;
  (void)edge->evalUVAlongFaceLoop(0.5, edge->getSide(face), uv, uvDir);
  (void)edge->evalUVAlongFaceLoop(0.5, edge->getSide(sideFace), sideUV);
  double derivs[2][3];
  face->evaluate(uv, nullptr, derivs, nullptr, normal);
  XYZ tangent = XYZ(derivs[0]) * uvDir.u + XYZ(derivs[1]) * uvDir.v;
  (void)tangent.unit();
  vecCross(tangent, normal, expected);
  sideFace->evaluate(sideUV, nullptr, nullptr, nullptr, sideNormal);
  double const agreement = vecDot(sideNormal, expected);
  if (std::fabs(agreement) <= MIN_DOT_WITH_EXPECTED_NORMAL) A_WARN(8, "The dot product should be close to +/- 1");
  if (agreement < -TENTH_DEGREE) sideFace->flipNormal();
}
