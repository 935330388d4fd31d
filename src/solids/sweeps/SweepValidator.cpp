#include "solids/sweeps/SweepValidator.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/transports/Transport.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CreateSweptSolid";

// --- Widths of the profile

Err SweepValidator::getProfileWidths(OwnerArr<CurveLoop> const* loops, Frame const* frame, double* widthNeg,
                                     double* widthPos, double* radius) {
  if (!loops || !frame) return ERR_BAD_ARGUMENTS;
  bool const isFrameOfSweep = almostEqual(frame->m_x, m_frame.m_x) && almostEqual(frame->m_y, m_frame.m_y) &&
                              almostEqual(frame->m_z, m_frame.m_z);
  if (!m_pathIsPlanar || !m_transportsAreParallel || !isFrameOfSweep)
    return computeProfileWidths(this, loops, frame, widthNeg, widthPos, radius) ? ERR_FAILURE : ERR_SUCCESS;

  if (!m_widthsCached) {
    if (computeProfileWidths(this, m_pProfileLoops, &m_frame, &m_widthNeg, &m_widthPos, &m_radius)) return ERR_FAILURE;
    m_widthsCached = true;
  }
  if (widthNeg) *widthNeg = m_widthNeg;
  if (widthPos) *widthPos = m_widthPos;
  if (radius) *radius = m_radius;
  return ERR_SUCCESS;
}

Err computeProfileWidths(SweepValidator const* validator, OwnerArr<CurveLoop> const* loops, Frame const* frame,
                         double* widthNeg, double* widthPos, double* radius) {
  if (!validator || !loops || !frame) return ERR_BAD_ARGUMENTS;
  double largest[3] = {-UNSET_DOUBLE, -UNSET_DOUBLE, -UNSET_DOUBLE};
  for (int i = 0; i < loops->size(); ++i) {
    double ofLoop[3];
    if (Err const err = computeCurveLoopExtents((*loops)[i], frame->m_origin, frame->m_x, validator->m_tessEpsCntrl,
                                                &ofLoop[0], &ofLoop[1], frame->m_z, /*below2=*/nullptr,
                                                /*above2=*/nullptr, &ofLoop[2]))
      return err;
    for (int k = 0; k < 3; ++k) largest[k] = std::max(largest[k], ofLoop[k]);
  }
  if (widthNeg) *widthNeg = largest[0];
  if (widthPos) *widthPos = largest[1];
  if (radius) *radius = largest[2];
  return ERR_SUCCESS;
}

// --- Mitres of a straight piece

namespace {

// The curve in which the surface cuts the plane; empty unless there is just one, which has ends.
Owner<GCurve> cutWithPlane(Surface const* surface, Plane const& plane) {
  OwnerArr<GCurve> curves;
  if (intersectSurfaces(surface, &plane, &curves, /*analyticOnly=*/false) || curves.size() != 1 ||
      !curves[0]->isBound())
    return nullptr;
  return Owner<GCurve>(curves.release(0));
}

// Where curved mitres that stand on the plane of the path meet.
Owner<GLine> findCornerLineAcrossPath(Surface const* startMiter, Surface const* endMiter, Frame const& frame) {
  Surface const* const miters[2] = {startMiter, endMiter};
  Plane const pathPlane(frame.m_z, frame.m_origin);
  Owner<GCurve> cuts[2];
  for (int end : {0, 1}) {
    if (miters[end]->surfaceType() != SURF_TYPE_RULEDSURF || !miters[end]->isParallelToVec(frame.m_z)) return nullptr;
  }
  for (int end : {0, 1}) {
    cuts[end] = cutWithPlane(miters[end], pathPlane);
    if (!cuts[end]) return nullptr;
  }
  Arr<double[3]> pnts;
  CompareSetResult const result = intersectCurves(
      cuts[0].get(), cuts[1].get(), /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/false,
      /*normalized2=*/false, /*params1=*/nullptr, /*params2=*/nullptr, &pnts);
  if (result != CSR_POINTS || pnts.size() != 1) return nullptr;
  return Owner<GLine>(new GLine(/*bounded=*/false, pnts[0], frame.m_z));
}

}

int SweepValidator::validateMiters(OwnerArr<CurveLoop> const* loops, Frame const* frame, Surface const* startMiter,
                                   Surface const* endMiter) {
  bool const arePlanes = startMiter->surfaceType() == SURF_TYPE_PLANE && endMiter->surfaceType() == SURF_TYPE_PLANE;
  if (!arePlanes && !m_pathIsPlanar) return ERR_FAILURE;

  int const checkLevel = m_pOptions ? m_pOptions->getSingularityCheckLevel() : 3;
  Owner<GLine> acrossPath;
  OwnerArr<GCurve> curves;
  Err const err = intersectSurfaces(startMiter, endMiter, &curves, /*analyticOnly=*/false);
  auto const* corner = !err && curves.size() == 1 ? dynamic_cast<GLine const*>(curves[0]) : nullptr;
  if (!corner && m_pathIsPlanar && checkLevel >= 3) {
    acrossPath = findCornerLineAcrossPath(startMiter, endMiter, m_frame);
    corner = acrossPath.get();
  }
  if (!corner) return ERR_FAILURE;

  // The corner line as it is seen along the path.
  Plane const profilePlane(frame->m_y, frame->m_origin);
  UV uv, uvDir;
  if (profilePlane.projectPntToSurf(corner->getOrigin(), uv))
    return A_FAIL(ERR_FAILURE, 5, "Plane::projectPntToSurf; skipping miter validation.");
  XYZ pnt, dir;
  if (profilePlane.projectVec(uv, corner->getVec(), uvDir) || profilePlane.evaluateVec(uv, uvDir, dir, pnt) ||
      dir.unit())
    return ERR_FAILURE;

  Frame across(frame->m_origin, XYZ(), profilePlane.getNorm(), dir);
  vecCross(across.m_y, dir, across.m_x);
  double widthNeg, widthPos;
  if (getProfileWidths(loops, &across, &widthNeg, &widthPos, /*radius=*/nullptr))
    return A_FAIL(ERR_FAILURE, 5, "getProfileWidths failed; skipping miter validation.");

  double const dist = vecDot(across.m_x, pnt - frame->m_origin);
  if (std::fabs(dist) <= DOUBLE_EPS)
    return widthPos > DOUBLE_EPS && widthNeg > DOUBLE_EPS && checkLevel >= 1 ? ERR_ON_BOUNDARY : ERR_SUCCESS;
  double const width = dist > 0 ? widthPos : widthNeg;
  return width > std::fabs(dist) + DOUBLE_EPS ? ERR_ON_BOUNDARY : ERR_SUCCESS;
}

// --- Curved pieces

int SweepValidator::validateSweep(GCurve const* pathCurve, Transport const* transport, OwnerArr<CurveLoop> const* loops,
                                  Frame const* frame) {
  bool isParallel = false;
  if (transport->isParallel(pathCurve, &isParallel) || !isParallel || pathCurve->curveType() != GCT_ARC)
    return ERR_SUCCESS;
  if (!dynamic_cast<GArc const*>(pathCurve))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
  return validateSweepAlongArc(pathCurve, transport, loops, frame);
}

int SweepValidator::validateSweepAlongArc(GCurve const* pathCurve, Transport const* transport,
                                          OwnerArr<CurveLoop> const* loops, Frame const* frame) {
  auto const* const arc = dynamic_cast<GArc const*>(pathCurve);
  if (!arc || !arc->isBound() || !transport || !loops || !frame)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SweepValidator::validateSweepAlongArc.");
  bool isParallel = false;
  if (transport->isParallel(arc, &isParallel) || !isParallel) return ERR_UNSUPPORTED;

  XYZ normal, centre;
  arc->getVecs(/*x=*/nullptr, /*y=*/nullptr, normal, centre);
  Frame across = *frame;
  if (!m_pathIsPlanar) {
    vecCross(across.m_y, normal, across.m_x);
    across.m_z = normal;
  }
  double widthNeg = -UNSET_DOUBLE, widthPos = -UNSET_DOUBLE;
  if (getProfileWidths(loops, &across, &widthNeg, &widthPos, /*radius=*/nullptr)) return ERR_FAILURE;
  double const toCentre = vecDot(across.m_x, centre - across.m_origin) > 0 ? widthPos : widthNeg;
  return toCentre >= arc->getRadius() - DOUBLE_EPS ? ERR_BAD_ARGUMENTS : ERR_SUCCESS;
}
