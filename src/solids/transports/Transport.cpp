#include "solids/transports/Transport.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "Transport";

A_CLASS(Transport, ADDTable{8, 1, {A_FIELD(Transport, m_tessEpsCntrl)}})

Err Transport::isParallel(GCurve const* curve, bool* parallel) const {
  if (parallel) *parallel = false;
  if (!curve || !parallel) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Transport::isParallel.");
  return ERR_SUCCESS;
}

Err Transport::isSweepPathCurveAcceptable(GCurve const*, bool* acceptable) const {
  if (acceptable) *acceptable = true;
  return ERR_SUCCESS;
}

Err Transport::transportFrame(Frame const& in, GCurve const* curve, double startPar, double endPar, Frame& out) const {
  if (!curve) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Transport::transportFrame.");
  Trf trf;
  if (getCurveTransportTrf(curve, startPar, endPar, &trf, nullptr)) return ERR_FAILURE;
  out = in;
  if (out.transform(trf)) return A_FAIL(ERR_FAILURE, 5, "Cannot transform coordinate frame.");
  return ERR_SUCCESS;
}

Err Transport::getTransportTrf(Arr<GCurve const*> const& pathCurves, OwnerArr<Transport> const& transports,
                               int startCurve, double startPar, int endCurve, double endPar, Trf* trf) {
  int const numCurves = pathCurves.size();
  auto const isOnPath = [&](int curve) { return curve >= 0 && curve < numCurves; };
  if (!trf || !isOnPath(startCurve) || !isOnPath(endCurve) || transports.size() != numCurves)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Transport::getTransportTrf.");

  if (startCurve > endCurve) {
    if (Err const err = getTransportTrf(pathCurves, transports, endCurve, endPar, startCurve, startPar, trf))
      return err;
    (void)trf->invert();  // it is rigid
    return ERR_SUCCESS;
  }

  trf->identity();
  for (int k = startCurve; k <= endCurve; ++k) {
    GCurve const* const curve = pathCurves[k];
    if (!transports[k]) return A_FAIL(ERR_FAILURE, 5, "Null Transport.");
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Invalid input for Transport::getTransportTrf.");
    double const from = k == startCurve ? startPar : curve->getEndParam(0);
    double const to = k == endCurve ? endPar : curve->getEndParam(1);
    Trf alongCurve, turn;
    if (transports[k]->getCurveTransportTrf(curve, from, to, &alongCurve, nullptr)) return ERR_FAILURE;
    Trf::concatTrf(alongCurve, *trf, trf);
    if (k == endCurve) break;
    if (getCornerTurningTrf(curve, pathCurves[k + 1], transports[k], transports[k + 1], &turn)) return ERR_FAILURE;
    Trf::concatTrf(turn, *trf, trf);
  }
  return ERR_SUCCESS;
}

namespace {

// Opposite tangents alone don't tell about which axis the path turns back: the plane of both curves does.
Err turnBack(GCurve const& first, GCurve const& second, XYZ const& corner, XYZ const& next, Trf* trf) {
  CurveLoop loop;
  for (GCurve const* curve : {&first, &second}) {
    Owner<GCurve> copy = curve->copy();
    if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy curve.");
    loop.appendOwned(std::move(copy));
  }
  Plane plane;
  if (loop.getPlane(&plane, nullptr, nullptr, /*useStrata=*/false) ||
      trf->setToRotationAtPoint(PI, plane.getNorm(), corner))
    return A_FAIL(ERR_FAILURE, 5, "Problem determine corner turning transform.");
  vecAdd(trf->t, next - corner, trf->t);
  return ERR_SUCCESS;
}

}

Err Transport::getCornerTurningTrf(GCurve const* first, GCurve const* second, Transport const* firstTransport,
                                   Transport const* secondTransport, Trf* trf) {
  if (!first || !second || !firstTransport || !secondTransport || !trf)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Transport::getCornerTurningTrf.");
  XYZ pnts[2], tangents[2];
  first->evaluate(false, first->getEndParam(1), pnts[0], nullptr, nullptr, tangents[0]);
  second->evaluate(false, second->getEndParam(0), pnts[1], nullptr, nullptr, tangents[1]);
  double const eps = TessEpsCntrl().getVertexEps();
  if (vecDistSqr(pnts[0], pnts[1]) > eps * eps) return ERR_BAD_ARGUMENTS;

  Err const err = trf->setToMinimalTransform(tangents[0], tangents[1], pnts[0], pnts[1]);
  if (err == ERR_SINGULAR) return turnBack(*first, *second, pnts[0], pnts[1], trf);
  return err ? ERR_FAILURE : ERR_SUCCESS;
}
