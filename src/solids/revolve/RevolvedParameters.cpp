/*
 * Converts profile parameters to those of the swept surface and turns them about the axis. Planes
 * and cylinders need their own formulas; for other kinds (theta, t) already fits, so it passes
 * unchanged and a turn just adds to theta.
 */
#include "solids/revolve/RevolvedParameters.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CreateRevolved";

bool flipRevolveNorm(double const* axis, double const* xAxis, SurfRev::SurfRevGeomType kind, GCurve const* curve) {
  if (!axis || !xAxis || !curve) return A_FAIL(false, 5, "Invalid input for flipRevolveNorm.");
  if (kind != SurfRev::SurfRevPlane && kind != SurfRev::SurfRevCylinder) return false;
  XYZ start, end;
  curve->getEnd(0, start);
  curve->getEnd(1, end);
  XYZ along = end - start;
  if (along.unit()) return A_FAIL(false, 5, "Cannot create a line.");
  // A cylinder is flipped when the line runs against the axis, a plane when it runs outwards, as
  // from (1,0,0) to (3,0,0) with xAxis (1,0,0).
  return kind == SurfRev::SurfRevCylinder ? vecDot(axis, along) <= 0 : vecDot(xAxis, along) > 0;
}

void profileParamToRevolvedUV(double const* axis, double const* origin, SurfRev::SurfRevGeomType kind,
                              GCurve const* curve, double* uv) {
  if (kind != SurfRev::SurfRevPlane && kind != SurfRev::SurfRevCylinder) return;
  double const angle = uv[0];
  XYZ pnt;
  curve->evaluate(/*normalized=*/false, uv[1], pnt);
  if (kind == SurfRev::SurfRevCylinder) {
    uv[1] = vecDot(pnt - XYZ(origin), axis);
    return;
  }
  XYZ start;
  curve->getEnd(0, start);
  // The foot is the plane's centre on the axis. A point 3 away from it at theta = pi/2 gets (0,
  // 3).
  XYZ const foot = XYZ(origin) + XYZ(axis) * vecDot(start - XYZ(origin), axis);
  double const radius = vecDist(pnt, foot);
  uv[0] = radius * std::cos(angle);
  uv[1] = radius * std::sin(angle);
}

void rotateRevolvedUV(SurfRev::SurfRevGeomType kind, double angle, double const* uv, double* out) {
  // Both values are read before out is written, so that uv and out may share storage.
  double const u = uv[0], v = uv[1];
  if (kind != SurfRev::SurfRevPlane) {
    out[0] = u + angle;
    out[1] = v;
    return;
  }
  double const cosine = std::cos(angle), sine = std::sin(angle);
  out[0] = u * cosine - v * sine;
  out[1] = u * sine + v * cosine;
}
