/*
 * Moves frames along a curve by rigid motions that are composed from segment to segment. For each
 * curve an info is kept with its partition and the accumulated motions across whole segments, so a
 * query evaluates only the segment that holds its parameter. A transport between two parameters
 * undoes the motion from the start to the first and then applies the one from the start to the
 * second. The infos are mutable, so const calls fill and replace them, and setCurveInfo has to
 * succeed before anything is read from one.
 */
#include "solids/transports/FrenetTransport.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FrenetTransport";

A_CLASS(FrenetTransport, ADDTable{8, 0, {}})

Err FrenetTransport::getCurveTransportTrf(GCurve const* curve, double startPar, double endPar, Trf* trf,
                                          Trf* dTrf) const {
  if (!curve || (!trf && !dTrf))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to FrenetTransport::getCurveTransportTrf.");

  // All of the curve at once, so that later calls find it.
  double range[2] = {std::min(startPar, endPar), std::max(startPar, endPar)};
  // The bounds can only widen the range: a request from -1 to 5 on a curve from 0 to 10 sets up -1
  // to 10.
  if (curve->isBound()) {
    range[0] = std::min(range[0], curve->getEndParam(0));
    range[1] = std::max(range[1], curve->getEndParam(1));
  }
  FrenetTransportCurveInfo& info = m_curveInfos[curve];
  if (info.setCurveInfo(m_tessEpsCntrl, curve, range)) return ERR_FAILURE;
  double const start = info.getStart(), end = info.getEnd();
  // The test is negated so that a parameter that is not a number fails it too.
  for (double const par : {startPar, endPar})
    if (!(par > start - DOUBLE_EPS && par < end + DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "startPar or endPar is out of range.");

  Trf back, there, thereDeriv;
  bool const startsAtStart = std::abs(startPar - start) < DOUBLE_EPS;
  // At the start this motion is skipped, and back keeps its initial value as the identity.
  if (!startsAtStart && (info.computeTrfFromStart(startPar, &back, nullptr) || back.invert())) return ERR_FAILURE;
  bool const endsAtStart = std::abs(endPar - start) < DOUBLE_EPS;
  // At the start the motion itself can be skipped but its derivative cannot, as the frame is
  // already turning there.
  if ((!endsAtStart || dTrf) && info.computeTrfFromStart(endPar, &there, dTrf ? &thereDeriv : nullptr))
    return ERR_FAILURE;
  // The second argument acts first. From 3 to 7 on a curve that starts at 0, this is the inverse
  // of the motion 0 to 3 followed by the motion 0 to 7. Only the latter depends on endPar, so the
  // derivative needs no other term.
  if (trf) Trf::concatTrf(there, back, trf);
  if (dTrf) Trf::concatTrf(thereDeriv, back, dTrf);
  return ERR_SUCCESS;
}

// By the curve as a whole: a planar one may have several segments.
Err FrenetTransport::isParallel(GCurve const* curve, bool* parallel) const {
  if (parallel) *parallel = false;
  if (!curve || !parallel) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for FrenetTransport::isParallel.");
  int dimension = 3;
  if (curve->findAffineSpan(&dimension, nullptr, nullptr)) return ERR_FAILURE;
  *parallel = dimension < 3;
  return ERR_SUCCESS;
}

bool FrenetTransport::FrenetTransportCurveInfo::covers(double const range[2]) const {
  // The check for emptiness comes first because getStart and getEnd read the first and last
  // segment.
  return !m_segments.empty() && range[0] >= getStart() - DOUBLE_EPS && range[1] <= getEnd() + DOUBLE_EPS;
}

Err FrenetTransport::FrenetTransportCurveInfo::setCurveInfo(TessEpsCntrl const& tols, GCurve const* curve,
                                                            double const range[2]) {
  CurveFingerprint const fingerprint(*curve);
  if (covers(range) && fingerprint == m_fingerprint) return ERR_SUCCESS;

  *this = FrenetTransportCurveInfo();
  // Needed before the loop below, where computeTrfForSegment evaluates the curve through this
  // pointer.
  m_pCurve = curve;
  m_fingerprint = fingerprint;
  Arr<EquidimensionalCurveSegment> segments;
  if (curve->findEquidimensionalPartition(tols, &segments, range, /*withFrames=*/true, /*beyondBounds=*/true))
    return ERR_FAILURE;
  if (segments.empty()) return A_FAIL(ERR_FAILURE, 5, "No equidimensional curve segments.");

  // Three segments give two entries: the motion across segment 0, and that one followed by the
  // motion across segment 1. A parameter in segment 2 then starts from entry 1.
  for (int i = 0; i + 1 < segments.size(); ++i) {
    Trf trf;
    if (computeTrfForSegment(segments[i], segments[i].end, &trf, nullptr)) return ERR_FAILURE;
    if (i > 0) Trf::concatTrf(trf, m_cumulativeTrfs[i - 1], &trf);
    m_cumulativeTrfs.append(trf);
  }
  // The segments go in last. After a failure above they are still empty, so covers() is false and
  // the next call starts over.
  m_segments.swap(segments);
  return ERR_SUCCESS;
}

Err FrenetTransport::FrenetTransportCurveInfo::computeTrfFromStart(double par, Trf* trf, Trf* dTrf) const {
  int const segment = findSegForParam(par);
  if (Err const err = computeTrfForSegment(m_segments[segment], par, trf, dTrf)) return err;
  if (segment == 0) return ERR_SUCCESS;
  Trf const& before = m_cumulativeTrfs[segment - 1];
  Trf::concatTrf(*trf, before, trf);
  if (dTrf) Trf::concatTrf(*dTrf, before, dTrf);
  return ERR_SUCCESS;
}

// Binary search over the segment starts. With boundaries 0, 1, 2, 3 and par 2.5, middle is 1, low
// becomes 2 and the search ends at segment 2. For par 1.5 it breaks off with middle still 1. If
// par lies just below the first start, high may become -1, and -1 / 2 is 0, so the result stays in
// range.
int FrenetTransport::FrenetTransportCurveInfo::findSegForParam(double par) const {
  int const last = m_segments.size() - 1;
  int low = 0, high = last, middle = last / 2;
  while (low < high) {
    if (getBoundaryParam(middle) > par) {
      high = middle - 1;
    } else {
      low = middle + 1;
      if (par <= getBoundaryParam(middle + 1)) break;
    }
    middle = (low + high) / 2;
  }
  // Close to a boundary the segment across it has the say.
  if (middle > 0 && getBoundaryParam(middle) + DOUBLE_EPS > par) return middle - 1;
  if (middle < last && par > getBoundaryParam(middle + 1) - DOUBLE_EPS) return middle + 1;
  return middle;
}

namespace {

// dT/ds = curvature N, dN/ds = -curvature T + torsion B, dB/ds = -torsion N
Frame deriveFrenetFrame(Frame const& frame, XYZ const& d1, double curvature, double torsion) {
  // The formulas above are by arc length; the speed turns them into derivatives by the parameter.
  // On a circle of radius 2 run through at speed 4, the curvature is 0.5 and bend is 2.
  double const bend = curvature * d1.length(), twist = torsion * d1.length();
  return {d1, bend * frame.m_y, twist * frame.m_z - bend * frame.m_x, -twist * frame.m_y};
}

}

Err FrenetTransport::FrenetTransportCurveInfo::computeTrfForSegment(EquidimensionalCurveSegment const& segment,
                                                                    double par, Trf* trf, Trf* dTrf) const {
  AffineSpan const& span = segment.span;
  if (span.dimension() < 1) return A_FAIL(ERR_FAILURE, 5, "Singular curve.");
  XYZ const startPnt = span.origin(), startTangent = span[0];
  XYZ pnt, d1, d2, tangent;
  m_pCurve->evaluate(false, par, pnt, d1, d2, tangent);
  if (span.dimension() == 1) {
    // A straight stretch does not turn the frame, so the motion is a translation and its
    // derivative has d1 as translation and nothing else.
    trf->setToTranslation(pnt - startPnt);
    if (dTrf) {
      dTrf->setToZero();
      std::copy_n(&d1[0], 3, dTrf->t);
    }
    return ERR_SUCCESS;
  }

  // A planar stretch keeps its plane's normal, also where it bends the other way.
  bool const isPlanar = span.dimension() == 2;
  XYZ const startBinormal = span[2];
  XYZ normal, binormal = startBinormal;
  if (isPlanar) {
    vecCross(startBinormal, tangent, normal);
  } else {
    // The principal normal is the part of the second derivative across the tangent. Where that
    // vanishes there is no such direction, and the call fails.
    vecDecompose(d2, tangent, nullptr, normal);
    if (normal.unit()) return A_FAIL(ERR_FAILURE, 5, "Degenerate point on a 3D curve.");
    vecCross(tangent, normal, binormal);
  }
  // Both ends must be described by the same pair of directions: tangent and binormal in a plane,
  // tangent and principal normal on a twisted stretch.
  if (!Trf::findRigidBodyTrf(startPnt, startTangent, isPlanar ? startBinormal : XYZ(span[1]), pnt, tangent,
                             isPlanar ? binormal : normal, trf))
    return A_FAIL(ERR_FAILURE, 5, "findRigidBodyTrf failed in FrenetTransportCurveInfo::computeTrfForSegment.");
  if (!dTrf) return ERR_SUCCESS;

  double curvature = 0, torsion = 0;
  // In a plane the normal does not flip where the bend does, so the curvature is taken relative to
  // the binormal. Torsion stays zero there.
  Err err = GCurve::curvature(d1, d2, isPlanar ? static_cast<double const*>(startBinormal) : nullptr, &curvature);
  if (!err && !isPlanar) torsion = m_pCurve->torsion(par, d1, d2, /*side=*/0, /*normalized=*/false, &err);
  if (err) return ERR_FAILURE;
  if (!binormal.isUnit()) return A_FAIL(ERR_FAILURE, 5, "Unexpected singularity.");
  XYZ startNormal;
  vecCross(startBinormal, startTangent, startNormal);
  Frame const start(startPnt, startTangent, startNormal, startBinormal), end(pnt, tangent, normal, binormal),
      derivative = deriveFrenetFrame(end, d1, curvature, torsion);
  return computeTrfFromFrames(start, end, &derivative, nullptr, dTrf);
}

OwnerArr<Transport> getTransportersListFrenet(TessEpsCntrl const& tols, Arr<GCurve const*> const& pathCurves) {
  OwnerArr<Transport> transports;
  if (pathCurves.empty()) A_WARN(8, "Invalid input for getTransportersListFrenet.");
  // The curves are only counted here. Each transporter has its own infos, filled when it is first
  // asked about a curve.
  for (int i = 0; i < pathCurves.size(); ++i) transports.append(new FrenetTransport(tols));
  return transports;
}
