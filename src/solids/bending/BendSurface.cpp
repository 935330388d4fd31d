// The images of surfaces under a bending map.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/SurfaceEnvelopeProjection.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "solids/bending/BentSurfApproximatorHelper.h"
#include "solids/bending/GeometryBender.h"
#include "solids/bending/SurfaceBendingType.h"
#include "solids/sweptSurfaces/CreateSweptSurface.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/Orientation.h"

static char const A_SOURCE[] = "GeometryBending";

// Picks a method by how the surface lies to the guide line and builds the result in a local owner,
// so bentSurf takes a new surface on success alone. After a failure it is empty, unless it held
// pSurfToBend itself, which then stays.
Err GeometryBender::bendSurface(Surface const* pSurfToBend, Owner<Surface>& bentSurf, bool keepPlanesIfPossible,
                                bool* pBentSurfIsFlipped) const {
  // A holder may have the very surface to bend, which is then needed to the end.
  if (bentSurf.get() != pSurfToBend) bentSurf.reset();
  if (pBentSurfIsFlipped) *pBentSurfIsFlipped = false;
  if (!constructedOk() || !pSurfToBend)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::bendSurface.");

  SurfaceBendingType type;
  if (getSurfaceBendingType(pSurfToBend, &m_guideLine, &m_tessEpsCntrl, &type)) return ERR_FAILURE;
  Owner<Surface> bent;
  bool isFlipped = false;
  Err err = ERR_SUCCESS;
  switch (type) {
    case Generic:
      err = approximateBentSurface(*pSurfToBend, bent);
      break;
    case PerpendicularToLine:
      err = bendSurfacePerpendicularToLine(*pSurfToBend, bent);
      break;
    case ParallelToLine:
      err = bendSurfaceParallelToLine(*pSurfToBend, bent, keepPlanesIfPossible, &isFlipped);
      break;
    case ParallelToOrthoLine:
      err = bendSurfaceParallelToOrthoLine(*pSurfToBend, bent, &isFlipped);
      break;
  }
  // The fit is a second try for the special cases; ERR_SINGULAR goes straight to the caller. A
  // flip noted by the failed method must not survive, because approximateBentSurface sets the
  // orientation flag itself.
  if (err && err != ERR_SINGULAR && type != Generic) {
    A_WARN(5, "Specialized surface bending function failed; trying generic branch as a backup.");
    isFlipped = false;
    err = approximateBentSurface(*pSurfToBend, bent);
  }
  if (err) return err;
  bentSurf = std::move(bent);
  if (pBentSurfIsFlipped) *pBentSurfIsFlipped = isFlipped;
  return ERR_SUCCESS;
}

// Fits a Hermite surface to the bending map over the envelope, which bounds the fit and so must be
// set.
Err GeometryBender::approximateBentSurface(Surface const& surf, Owner<Surface>& bentSurf) const {
  if (!surf.isEnvelopeSet())
    return A_FAIL(ERR_FAILURE, 5, "Invalid input for GeometryBender::getSurfaceExtensionInfo.");
  BentSurfApproximatorHelper helper(surf, *this);
  Owner<HermiteSurf> bent(new HermiteSurf);
  if (Err const err = bent->approximateFcn(helper)) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  // The fit has the u and v of the source, so whether the normal runs along the parameters carries
  // over.
  bent->setOrientFlag(isNormalAlongParameters(surf));
  bentSurf = std::move(bent);
  return ERR_SUCCESS;
}

// The plane lies within one cross-section, so a single section transform, taken where the guide
// line pierces it, moves it whole. surf must be a Plane.
Err GeometryBender::bendSurfacePerpendicularToLine(Surface const& surf, Owner<Surface>& bentSurf) const {
  auto const* const plane = surfaceCast<Plane>(&surf);
  double lineParam = 0;
  if (intersectPlaneWithLine(plane, &m_guideLine, /*bounded=*/false, /*normalized=*/false, /*uv=*/nullptr,
                             &lineParam) != CSR_POINTS)
    return A_FAIL(ERR_FAILURE, 5, "Line doesn't intersect perpendicular plane?");
  Trf section;
  if (getSectionTrfAtLineParam(lineParam, &section)) return ERR_FAILURE;
  Owner<Surface> moved = plane->copy(/*copyEnvelope=*/false);
  if (!moved) return A_FAIL(ERR_FAILURE, 5, "Cannot copy plane.");
  if (moved->transform(section)) return ERR_FAILURE;
  bentSurf = std::move(moved);
  return ERR_SUCCESS;
}

// Surfaces swept along the guide line

namespace {

// Whether the surface's normal points along profile tangent x line direction.
Err compareWithProfile(Surface const& surf, GCurve const& profile, double const* lineDir, bool* sameSense) {
  // The centre of the envelope stands for the whole surface: its normal is compared with the
  // profile's tangent at the projected point. For tangent (1,0,0) and line (0,0,1), across is
  // (0,-1,0); a normal of (0,-1,0) gives sense 1 and sameSense true, the opposite normal false.
  XYZ pnt, normal, tangent, across;
  double profileParam = 0;
  if (surf.evaluateAtCenterOfEnvelope(pnt, /*D1=*/nullptr, /*D2=*/nullptr, normal) ||
      profile.projectPoint(pnt, /*foot=*/nullptr, &profileParam))
    return ERR_FAILURE;
  profile.evaluate(/*normalized=*/false, profileParam, /*P=*/nullptr, tangent);
  vecCross(tangent, lineDir, across);
  int const sense = vecsAreParallel(normal, across);
  if (!sense) return A_FAIL(ERR_FAILURE, 5, "Normal directions do not match.");
  *sameSense = sense == 1;
  return ERR_SUCCESS;
}

// The parameters of the guide line between which the surface's envelope lies.
Err findExtentAlongLine(Surface const& surf, GLine const& line, double extent[2]) {
  Envelope env;
  if (surf.getEnvelope(&env))
    return A_FAIL(ERR_FAILURE, 5, "getEnvelope() failed even though pSurfToBend's envelope is set.");
  // The extent starts inside out, so the first corner sets both ends. Corners at line parameters
  // 2, 2, 7 and 7 leave {2, 7}.
  extent[0] = UNSET_DOUBLE;
  extent[1] = -UNSET_DOUBLE;
  for (int corner = 0; corner < 4; ++corner) {
    double uv[2], lineParam = 0;
    XYZ pnt;
    env.getCorner(corner, uv);
    surf.evaluate(uv, pnt);
    if (line.projectPoint(pnt, /*foot=*/nullptr, &lineParam)) return ERR_FAILURE;
    extent[0] = std::min(extent[0], lineParam);
    extent[1] = std::max(extent[1], lineParam);
  }
  if (!(extent[0] < UNSET_DOUBLE && extent[1] > -UNSET_DOUBLE))
    return A_FAIL(ERR_FAILURE, 5, "lineBoundsForSurf is unset.");
  return ERR_SUCCESS;
}

}

Err GeometryBender::bendSurfaceParallelToLine(Surface const& surf, Owner<Surface>& bentSurf, bool keepPlanesIfPossible,
                                              bool* isFlipped) const {
  // A plane can stay flat when the bending curve's affine span has fewer than three dimensions.
  // Its normal, turned by m_trfAtStart, is tested against that span, and if it stands across, one
  // transform moves the plane whole. Otherwise the plane is swept like other surfaces.
  if (auto const* const plane = keepPlanesIfPossible ? surfaceCast<Plane>(&surf) : nullptr) {
    if (setAffineSpanOfBendingCurve()) return ERR_FAILURE;
    if (m_bendingCurveAffineSpan.dimension() < 1)
      return A_FAIL(ERR_FAILURE, 5, "Bending curve has degenerate affine span.");
    XYZ normal = plane->getNorm();
    m_trfAtStart.transformVector(normal);
    bool isAcrossCurve = false;
    if (m_bendingCurveAffineSpan.dimension() < 3 &&
        m_bendingCurveAffineSpan.isVecOrthogonalOrTangentToSpan(normal, &isAcrossCurve))
      return ERR_FAILURE;
    if (isAcrossCurve) {
      bentSurf = surf.copy(/*copyEnvelope=*/false);
      if (!bentSurf) return A_FAIL(ERR_FAILURE, 5, "Cannot copy surface.");
      return bentSurf->transform(m_trfAtStart) ? ERR_FAILURE : ERR_SUCCESS;
    }
  }
  if (!surf.isEnvelopeSet())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::bendSurfaceParallelToLine.");

  XYZ lineStart;
  m_guideLine.getEnd(0, lineStart);
  // The profile is the envelope's projection onto the cross-section at the start of the guide
  // line; sweeping it along the bending curve gives the bent surface.
  Plane const startSection(m_guideLine.getVec(), lineStart);
  Owner<GCurve> profile;
  bool sameSense = false;
  double lineParams[2], curveParams[2];
  if (projectSurfEnvToCurve(&surf, &startSection, &profile) ||
      compareWithProfile(surf, *profile, m_guideLine.getVec(), &sameSense) ||
      findExtentAlongLine(surf, m_guideLine, lineParams))
    return ERR_FAILURE;
  for (int end : {0, 1}) {
    if (lineParamToBendingCurveParam(lineParams[end], &curveParams[end])) return ERR_FAILURE;
  }
  // The profile still lies at the start of the straight line and has to be moved to the start of
  // the bending curve before the sweep.
  Trf toCurveStart;
  if (getSectionTrfAtLineParam(m_guideLine.getEndParam(0), &toCurveStart) || profile->transform(toCurveStart))
    return ERR_FAILURE;

  // The sweep covers the whole bending curve, and more at an end that the surface reaches.
  bool const extend[2] = {curveParams[0]<m_bendingCurveBounds[0] + DOUBLE_EPS, curveParams[1]> m_bendingCurveBounds[1] -
                          DOUBLE_EPS};
  // With bounds 0 and 10 and curveParams 2 and 10, extend is {false, true} and the sweep gets
  // sweepParams. With 2 and 8 neither end is reached, and null leaves the sweep to the curve's own
  // bounds.
  bool const isExtended = extend[0] || extend[1];
  double sweepParams[2];
  if (getExtendedBendingCurveParams(extend, sweepParams)) return ERR_FAILURE;
  // The flip joins two senses: sameSense true and mustFlip false give no flip, a change of either
  // one alone gives a flip, and a change of both cancels out.
  bool mustFlip = false;
  if (Err const err =
          createSweptSurface(m_oBendingCurve.get(), isExtended ? sweepParams : nullptr, profile.get(),
                             m_oTransporter.get(), &m_tessEpsCntrl, /*bSetSurfEnvelope=*/true, &bentSurf, &mustFlip))
    return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  *isFlipped = sameSense == mustFlip;
  return ERR_SUCCESS;
}

// Surfaces ruled by lines within cross-sections

namespace {

// The same part of the plane with axes of which the second is square to the guide line.
Err turnPlaneAxes(Plane const& plane, double const* lineDir, Owner<Surface>& turned) {
  // The cross products make yDir square to the normal and the line, and xDir completes axes with
  // the same normal as before. For normal (0,0,1) and line (1,1,1), yDir is (-0.707,0.707,0) and
  // xDir (0.707,0.707,0). A line along the normal would leave yDir zero.
  XYZ normal, xDir, yDir;
  vecCross(plane.getXDir(), plane.getYDir(), normal);
  vecCross(normal, lineDir, yDir);
  if (yDir.unit()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in GeometryBender::bendSurfaceParallelToOrthoLine.");
  vecCross(yDir, normal, xDir);
  turned.reset(new Plane(xDir, yDir, /*zVec=*/nullptr, plane.getOrigin()));

  // The corners are carried over one by one, as the old rectangle is askew to the new axes. A unit
  // square turned by 45 degrees gets an envelope of 1.414 by 1.414 that contains it.
  Envelope env;
  if (plane.getEnvelope(&env)) return ERR_BAD_ARGUMENTS;
  for (int corner = 0; corner < 4; ++corner) {
    double uv[2];
    XYZ pnt;
    env.getCorner(corner, uv);
    plane.evaluate(uv, pnt);
    if (turned->projectPntToSurf(pnt, uv)) return ERR_FAILURE;
    turned->updateEnvelopeForPnt(uv);
  }
  return ERR_SUCCESS;
}

// Which parameter of the surface runs along its rulings across the guide line. A plane without such a parameter is replaced
// by one that has it.
Err findRulings(Surface const& surf, double const* lineDir, int* rulingParam, Owner<Surface>& replacement) {
  *rulingParam = 1;
  auto const* const plane = surfaceCast<Plane>(&surf);
  if (!plane) return ERR_SUCCESS;
  XYZ const xDir = plane->getXDir(), yDir = plane->getYDir();
  XYZ normal;
  vecCross(xDir, yDir, normal);
  if (vecsAreOrthogonal(normal, lineDir) || vecsAreParallel(normal, lineDir))
    return A_FAIL(ERR_FAILURE, 5,
                  "Plane is parallel or perpendicular to guide line; this case should have been handled earlier.");
  // With xDir square to the line, lines of varying u lie in cross-sections, hence 0. With yDir
  // square the default 1 holds, as it does for the replacement, whose second axis is built to be
  // square.
  if (vecsAreOrthogonal(xDir, lineDir)) {
    *rulingParam = 0;
  } else if (!vecsAreOrthogonal(yDir, lineDir)) {
    return turnPlaneAxes(*plane, lineDir, replacement);
  }
  return ERR_SUCCESS;
}

}

// A ruling within a cross-section stays straight, since the section moves by one transform. So it
// is enough to bend the two boundary curves that cross the rulings and to span a ruled surface
// between them.
Err GeometryBender::bendSurfaceParallelToOrthoLine(Surface const& surf, Owner<Surface>& bentSurf,
                                                   bool* isFlipped) const {
  if (!surf.isEnvelopeSet())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::bendSurfaceParallelToOrthoLine.");
  int rulingParam = 1;
  Owner<Surface> replacement;
  if (Err const err = findRulings(surf, m_guideLine.getVec(), &rulingParam, replacement)) return err;
  Surface const& workingSurf = replacement ? *replacement : surf;
  double corners[2][2];
  if (workingSurf.getEnvelopeCorners(corners)) return A_FAIL(ERR_FAILURE, 5, "pWorkingSurfToBend's envelope is unset.");

  // The boundary curves across the rulings.
  int const varyingParam = 1 - rulingParam;
  // For rulingParam 1, varyingParam is 0: both curves run in u from corners[0][0] to
  // corners[1][0], the first at v = corners[0][1], the second at v = corners[1][1].
  Owner<GCurve> bentCurves[2];
  for (int i : {0, 1}) {
    Owner<GCurve> boundary;
    if (workingSurf.createIsoparametricCurve(varyingParam, corners[0][varyingParam], corners[1][varyingParam],
                                             corners[i][rulingParam], &boundary, /*exactOnly=*/true))
      return ERR_FAILURE;
    if (!boundary) return A_FAIL(ERR_FAILURE, 5, "oGenCrv is unset.");
    if (bendCurve(boundary.get(), bentCurves[i])) return ERR_FAILURE;
  }

  Err err = ERR_FAILURE;
  // For a normal along the parameters, rulingParam 1 gives no flip and rulingParam 0 gives one,
  // because the two parameters then swap roles in the ruled surface. isReversed inverts the
  // outcome.
  bool isReversed = false;
  bentSurf = createRuledSurf(bentCurves[0].get(), bentCurves[1].get(), /*point1=*/nullptr, /*point2=*/nullptr,
                             /*envelope=*/true, &err, /*type=*/nullptr, &isReversed);
  if (err == ERR_SINGULAR)
    return A_FAIL(ERR_SINGULAR, 5, "Failed to create a ruled surface: a singular surface would result.");
  if (err || !bentSurf) return A_FAIL(ERR_FAILURE, 5, "Failed to acquire a ruled surface.");
  *isFlipped = (isNormalAlongParameters(surf) == (rulingParam == 0)) != isReversed;
  return ERR_SUCCESS;
}
