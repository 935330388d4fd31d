/*
 * Ties a profile curve to the parameters of its surface, and holds the helpers that lay points
 * along arcs about the axis. createSurface records the kind that getUV and sweepEnd rely on, so it
 * has to run before them when the face lies on a plane or a cylinder.
 */
#include "solids/revolve/RevolvedProfile.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveFunctions.h"
#include "solids/revolve/RevolveUtils.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"

Owner<Surface> RevolvedProfile::createSurface(TessEpsCntrl const& tols, CreateRevolvedSolidOptions const* options) {
  return Owner<Surface>(
      createRevolvedSurface(m_frame, m_curve, tols, /*setEnvelope=*/false, /*angles=*/nullptr, &m_kind, options));
}

double RevolvedProfile::getRadius(int end) const {
  XYZ pnt;
  m_curve->getEnd(end, pnt);
  return linePntDist(pnt, m_frame.m_origin, m_frame.m_z);
}

Err RevolvedProfile::findParams(TessEpsCntrl const& tols, Arr<double>* params) const {
  return tessellateCurve(m_curve, TessellationTols(tols), params, /*pnts=*/nullptr, /*range=*/nullptr,
                         /*oldRule=*/tols.getVersion() == 0);
}

UV RevolvedProfile::getUV(double angle, double param) const {
  UV uv(angle, param);
  profileParamToRevolvedUV(m_frame.m_z, m_frame.m_origin, m_kind, m_curve, uv);
  return uv;
}

void RevolvedProfile::sweepEnd(int end, double startAngle, double angle, int side, Arr<EdgePnt>& pnts) const {
  turnAlongArc(m_kind, getUV(startAngle, m_curve->getEndParam(end)), angle, side, pnts);
}

Err turnFrame(Frame const& frame, double angle, Frame* turned, Trf* turn) {
  // The rotation is taken from frame before turned is written, so both may be the same object. The
  // origin and z lie on the axis and need no turn.
  if (!std::isfinite(angle) || turn->setToRotationAtPoint(angle, frame.m_z, frame.m_origin)) return ERR_FAILURE;
  *turned = frame;
  turn->transformVector(turned->m_x);
  turn->transformVector(turned->m_y);
  return ERR_SUCCESS;
}

Err resizeForArc(Geometry const& geometry, double radius, double angle, Arr<EdgePnt>* pnts) {
  int count = 0;
  if (Err const err = getNumTessPntsFromDeriv2Bnd(geometry.getTessTol(), radius, std::fabs(angle), &count)) return err;
  pnts->clear();
  // At least three points, so that even a short arc has one between its ends. The count ignores
  // the sign of the angle.
  pnts->resize(std::max(count, 3));
  return ERR_SUCCESS;
}

void turnAlongArc(SurfRev::SurfRevGeomType kind, UV const& first, double angle, int side, Arr<EdgePnt>& pnts) {
  // Five points over an angle of pi give steps of pi/4, with the first point at the start and the
  // last at pi. There must be at least two points, or the division is by zero.
  double const step = angle / (pnts.size() - 1);
  UV uv = first;
  for (EdgePnt& pnt : pnts) {
    pnt.set(side, uv);
    rotateRevolvedUV(kind, step, uv, uv);
  }
}

void replaceEdgePnts(Edge& edge, Arr<EdgePnt> const& pnts) {
  // The flag is read before the points are set and put back afterwards, so it holds whatever
  // setEdgePnts does to it.
  bool const isArc = edge.is3DArc();
  edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge.set3DArc(isArc);
}
