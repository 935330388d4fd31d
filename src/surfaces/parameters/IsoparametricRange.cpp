// Whether a range of one parameter fits a surface: within a period, or within the surface's extent.
#include <algorithm>

#include "basalt/Solvers.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "Surface";

namespace {

struct Extent {
  double ends[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
  double corners[2][2] = {};
  bool hasCorners = false;

  void setUnbounded() {
    ends[0] = -UNSET_DOUBLE;
    ends[1] = UNSET_DOUBLE;
  }
  void setFromCorners(int index) {
    hasCorners = true;
    ends[0] = corners[0][index];
    ends[1] = corners[1][index];
  }
};

Err findProfileExtent(Surface const& surface, Extent* extent) {
  auto const* const surfRev = surfaceCast<SurfRev>(&surface);
  GCurve const* const profile = surfRev ? surfRev->getProfile() : nullptr;
  if (!profile) return A_FAIL(ERR_FAILURE, 8, "Invalid surface of revolution");
  bool startOpen = false, endOpen = false;
  profile->getEndParams(extent->ends, &startOpen, &endOpen, true);
  if (startOpen || endOpen) extent->setUnbounded();
  return ERR_SUCCESS;
}

Err unboundParallelRulings(Surface const& surface, Extent* extent) {
  auto const* const ruled = surfaceCast<RuledSurf>(&surface);
  if (!ruled) return A_FAIL(ERR_FAILURE, 8, "Inconsistency between surfaceType() and downcast().");
  bool isExtruded = false;
  if (!ruled->isExtrudedRuledSurf(&isExtruded) && isExtruded) extent->setUnbounded();
  return ERR_SUCCESS;
}

Err findExtent(Surface const& surface, int index, Extent* extent) {
  SurfaceType const type = surface.surfaceType();
  bool const isRound = type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF || type == SURF_TYPE_SURFREV;
  if (isRound && index == 0) return A_FAIL(ERR_FAILURE, 8, "This should have been taken care of by the periodic case");
  switch (type) {
    case SURF_TYPE_PLANE:
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      return ERR_SUCCESS;
    case SURF_TYPE_SURFREV:
      return findProfileExtent(surface, extent);
    case SURF_TYPE_RULEDSURF:
    case SURF_TYPE_HERMITESURF:
    case SURF_TYPE_TEMPIMPORTNURBSSURF:
    case SURF_TYPE_OFFSETSURF:
      if (surface.getWorkingCorners(extent->corners)) return A_FAIL(ERR_FAILURE, 8, "Unable to obtain corners");
      extent->setFromCorners(index);
      return type == SURF_TYPE_RULEDSURF && index == 1 ? unboundParallelRulings(surface, extent) : ERR_SUCCESS;
    case SURF_TYPE_SHAREDSURFACE:
      if (surface.getEnvelopeCorners(extent->corners))
        return A_FAIL(ERR_FAILURE, 8, "Error - Envelope is not set in Surface::checkIsoparametricRange");
      extent->setFromCorners(index);
      return ERR_SUCCESS;
    default:
      return A_FAIL(ERR_FAILURE, 8, "Unhandled surface type in Surface::checkIsoparametricRange");
  }
}

// The vertex tolerance as a parameter length at the middle of the extent's box; 0 when it can't be told.
double findParamTolerance(Surface const& surface, Extent const& extent) {
  if (!extent.hasCorners) {
    A_WARN(8, "Expected bSetCorners to be true; proceeding anyway.");
    return 0;
  }
  double const centre[2] = {(extent.corners[0][0] + extent.corners[1][0]) * 0.5,
                            (extent.corners[0][1] + extent.corners[1][1]) * 0.5};
  double first[2][2], smallest = 0, largest = 0;
  if (computeFundamentalForms(&surface, centre, first, nullptr)) {
    A_WARN(8, "computeFundamentalForms failed in Surface::checkIsoparametricRange; proceeding anyway.");
    return 0;
  }
  if (getMinMaxSurfScaleAtPoint(first, &smallest, &largest)) {
    A_WARN(8, "getMinMaxSurfScaleAtPoint failed in Surface::checkIsoparametricRange; proceeding anyway.");
    return 0;
  }
  if (smallest < DOUBLE_EPS) {
    A_WARN(8, "Singular point in the interior of a surface in Surface::checkIsoparametricRange; proceeding anyway.");
    return 0;
  }
  return TessEpsCntrl().getVertexEps() / smallest;
}

}

Err Surface::checkIsoparametricRange(int index, double a, double b, bool* fits, double* clipped,
                                     double* extentOut) const {
  if (fits) *fits = false;
  for (double* out : {clipped, extentOut})
    if (out) out[0] = out[1] = 0;
  if (index < 0 || index > 1 || !fits)
    return A_FAIL(ERR_FAILURE, 8, "Invalid input for Surface::checkIsoparametricRange.");
  double const lo = std::min(a, b), hi = std::max(a, b);
  auto const clip = [clipped](double from, double to) {
    if (!clipped) return;
    clipped[0] = from;
    clipped[1] = to;
  };

  double period = 0;
  if (isParamCyclic(index, &period)) {
    *fits = hi - lo <= period + DOUBLE_EPS;
    clip(lo, *fits ? hi : lo + period);
    return ERR_SUCCESS;
  }

  Extent extent;
  if (findExtent(*this, index, &extent)) return ERR_FAILURE;
  double const start = extent.ends[0], end = extent.ends[1];
  if (extentOut) std::copy(extent.ends, extent.ends + 2, extentOut);
  clip(std::max(lo, start), std::min(hi, end));

  *fits = lo > start - DOUBLE_EPS && end + DOUBLE_EPS > hi;
  if (!*fits) {
    double const tol = findParamTolerance(*this, extent);
    *fits = tol > DOUBLE_EPS && lo > start - tol && end + tol > hi;
  }
  return end + DOUBLE_EPS > lo && hi > start - DOUBLE_EPS ? ERR_SUCCESS : ERR_OUT_OF_EXTENT;
}
