#include "surfaces/analytic/AxialSurface.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/parameters/IsolineCurve.h"

void AxialSurface::getVecs(double* xVec, double* yVec, double* zVec, double* center) const {
  if (xVec) std::copy(m_xVec, m_xVec + 3, xVec);
  if (yVec) std::copy(m_yVec, m_yVec + 3, yVec);
  if (zVec) std::copy(m_zVec, m_zVec + 3, zVec);
  if (center) std::copy(m_center, m_center + 3, center);
}

void AxialSurface::getAxis(double* axis) const { getVecs(nullptr, nullptr, axis, nullptr); }
void AxialSurface::getCenter(double* center) const { getVecs(nullptr, nullptr, nullptr, center); }
bool AxialSurface::isRightHanded() const { return vecVolume(m_xVec, m_yVec, m_zVec) > 0; }

GArc const* AxialSurface::asCoaxialArc(GCurve const& curve, double tol) const {
  if (!curve.isKindOf(GArc::s_GetARunTimeClass())) return nullptr;
  auto const& arc = static_cast<GArc const&>(curve);
  double normal[3];
  arc.getVecs(nullptr, nullptr, normal, nullptr);
  return vecsAreParallel(normal, m_zVec) && linePntDist(arc.getCenter(), m_center, m_zVec) <= tol ? &arc : nullptr;
}

void AxialSurface::storeVecs(double const* xVec, double const* yVec, double const* zVec, double const* center) {
  std::copy(xVec, xVec + 3, m_xVec);
  std::copy(yVec, yVec + 3, m_yVec);
  std::copy(zVec, zVec + 3, m_zVec);
  std::copy(center, center + 3, m_center);
}

void AxialSurface::getDirs(double u, double* radial, double* turning) const {
  double const cosine = std::cos(u), sine = std::sin(u);
  vecLinCom(cosine, m_xVec, sine, m_yVec, radial);
  vecLinCom(-sine, m_xVec, cosine, m_yVec, turning);
}

XYZ AxialSurface::getRadialDir(double u) const {
  XYZ radial, turning;
  getDirs(u, radial, turning);
  return radial;
}

XYZ AxialSurface::getFrameCoords(double const* pnt) const {
  double fromCenter[3];
  vecSub(pnt ? pnt : vecGetZero(), m_center, fromCenter);
  return XYZ(vecDot(fromCenter, m_xVec), vecDot(fromCenter, m_yVec), vecDot(fromCenter, m_zVec));
}

double AxialSurface::getAngleOf(XYZ const& frameCoords) {
  if (std::hypot(frameCoords.x, frameCoords.y) <= DOUBLE_EPS) return 0;
  double const angle = std::atan2(frameCoords.y, frameCoords.x);
  return angle < 0 ? angle + TWO_PI : angle;
}

Err AxialSurface::transformFrame(Trf const& trf, double scale) {
  double vecs[3][3], center[3];
  double const* const old[3] = {m_xVec, m_yVec, m_zVec};
  for (int i = 0; i < 3; ++i) {
    trf.transformVector(old[i], vecs[i]);
    if (!almostEqual(scale, 1.0) && vecUnit(vecs[i])) return ERR_FAILURE;
  }
  trf.transformPoint(m_center, center);
  storeVecs(vecs[0], vecs[1], vecs[2], center);
  return ERR_SUCCESS;
}

double AxialSurface::adjustAngleToEnvelope(double u) const {
  return isEnvelopeSet() ? putInRange(u, (m_Envelope[0][0] + m_Envelope[1][0]) / 2, TWO_PI) : u;
}

void AxialSurface::dumpFrame(ADumpContext& context) const {
  auto const print = [&context](char const* name, double const* v) {
    context.printf("%s = (%f, %f, %f)\n", name, v[0], v[1], v[2]);
  };
  print("center", m_center);
  print("xVec", m_xVec);
  print("yVec", m_yVec);
  print("zVec", m_zVec);
}

Err AxialSurface::createRulingOrArc(int varyingIndex, double start, double end, double value, GArc const& circle,
                                    Owner<GCurve>* out, TrfParam* origToFlipped, bool* exact) const {
  Owner<GCurve> curve;
  TrfParam map;
  if (varyingIndex == 1) {
    double ends[2][3];
    evaluate(UV(value, start), ends[0]);
    evaluate(UV(value, end), ends[1]);
    curve.reset(new GLine(ends[0], ends[1]));
    map.setVectors(end < start ? -1 : 1, start);
  } else {
    curve = circle.copy();
    if (Err const err = orientIsoline(*curve, start, end, &map)) return err;
  }
  if (curve->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  *out = std::move(curve);
  if (origToFlipped) *origToFlipped = map;
  if (exact) *exact = true;
  return ERR_SUCCESS;
}
