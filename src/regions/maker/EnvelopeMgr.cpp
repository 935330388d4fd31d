#include "regions/maker/EnvelopeMgr.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "gnodeutil/FrameExtents.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "EnvelopeMgr";

EnvelopeMgr::EnvelopeMgr(Plane const* plane) : m_tolerance(TessEpsCntrl().getVertexEps()), m_plane(plane) {}

Err EnvelopeMgr::setPlane(Plane const* plane) {
  bool const isEmpty = m_curveEnvelopes.empty() && m_loopEnvelopes.empty();
  if (!isEmpty && !planesAreCompatible(m_plane, plane))
    return A_FAIL(ERR_FAILURE, 8, "Plane of a non-empty manager cannot be changed to a non-compatible one");
  m_plane = plane;
  return ERR_SUCCESS;
}

Err EnvelopeMgr::getCurveEnvelope(GCurve const* curve, Envelope* out) {
  if (!curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  auto found = m_curveEnvelopes.find(curve);
  if (found == m_curveEnvelopes.end()) {
    double box[2][3];
    if (mockProjectCurveOnCoordinateSystem(curve, m_plane, box)) {
      if (out) out->unset();
      return A_FAIL(ERR_FAILURE, 8, "mockProjectCurveOnCoordinateSystem() failed");
    }
    if (!almostEqual(box[0][2], box[1][2])) A_WARN(8, "Curve tilted with respect to the manager's plane");
    found = m_curveEnvelopes.emplace(curve, Envelope(box[0], box[1])).first;
  }
  if (out) *out = found->second;
  return ERR_SUCCESS;
}

Err EnvelopeMgr::getLoopEnvelope(CurveLoop const* loop, Envelope* out) {
  if (!loop) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  auto found = m_loopEnvelopes.find(loop);
  if (found == m_loopEnvelopes.end()) {
    Envelope all;
    for (Owner<GCurve> const& curve : loop->getCurves()) {
      Envelope envelope;
      if (getCurveEnvelope(curve.get(), &envelope)) return ERR_FAILURE;
      all.updateEnvelopeForEnv(envelope);
    }
    if (!all.isSet()) {
      if (out) out->unset();
      return ERR_FAILURE;
    }
    found = m_loopEnvelopes.emplace(loop, all).first;
  }
  if (out) *out = found->second;
  return ERR_SUCCESS;
}

static void getFrame(Plane const* plane, XYZ frame[4]) {
  if (plane) {
    plane->getVecs(frame[0], frame[1], frame[2], frame[3]);
    return;
  }
  for (int i = 0; i < 3; ++i) frame[i] = vecGetBasis(i);
  frame[3] = vecGetZero();
}

bool EnvelopeMgr::planesAreCompatible(Plane const* p, Plane const* q) {
  if (p == q) return true;
  XYZ frameP[4], frameQ[4];
  getFrame(p, frameP);
  getFrame(q, frameQ);
  for (int i = 0; i < 4; ++i)
    if (!almostEqual(frameP[i], frameQ[i])) return false;
  return true;
}

bool EnvelopeMgr::curvesMayInterfere(GCurve const* a, GCurve const* b, EnvelopeMgr* other) {
  if (a == b) return true;
  if (other && !planesAreCompatible(m_plane, other->m_plane))
    return A_FAIL(true, 8, "Check upon managers with incompatible planes");
  Envelope boxA, boxB;
  if (getCurveEnvelope(a, &boxA) || (other ? other : this)->getCurveEnvelope(b, &boxB)) return true;
  return boxA.intersect(boxB, m_tolerance);
}

bool EnvelopeMgr::loopsMayInterfere(CurveLoop const* a, CurveLoop const* b, EnvelopeMgr* other) {
  if (a == b) return true;
  Envelope boxA, boxB;
  if (getLoopEnvelope(a, &boxA) || (other ? other : this)->getLoopEnvelope(b, &boxB)) return true;
  return boxA.intersect(boxB, m_tolerance);
}
