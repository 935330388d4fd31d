/*
 * Answers separate questions about surfaces and their parameters: which of two is simpler, how
 * large a step on a circle may be, in which parameters a surface bends, and which uv box applies
 * or how it maps. The functions share no changing state. Several give their outputs a defined
 * value before they reject bad input, so callers can tell what a failure leaves behind.
 */
#include "intersection/SurfaceQueries.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// Only the order of the ranks matters; types not named here count as the most complex.
int getComplexity(Surface const& surface) {
  switch (surface.surfaceType()) {
    case SURF_TYPE_PLANE:
      return 0;
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      return 1;
    case SURF_TYPE_SURFREV:
      return 2;
    default:
      return 3;
  }
}

}

// A null surface loses to the other, and a tie goes to the first: a cylinder and a cone both rank
// 1, so the answer is 0.
Err chooseSimplerSurface(Surface const* s1, Surface const* s2, int* which) {
  if (which) *which = 0;
  if ((!s1 && !s2) || !which) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for chooseSimplerSurface.");
  *which = !s1 || (s2 && getComplexity(*s1) > getComplexity(*s2)) ? 1 : 0;
  return ERR_SUCCESS;
}

// The angle whose chord has the length sizeBound. Radius 1 and bound 1 give 2 * asin(0.5), about
// 1.047. A bound beyond the diameter is capped, which gives half a turn, and a vanishing radius
// takes degenerateValue.
Err getCircleGridDimFor3DSizeBound(double radius, double sizeBound, double degenerateValue, double* dim) {
  if (dim) *dim = 0;
  // Written as negated comparisons so that NaN is refused too.
  if (!(radius >= 0) || !(sizeBound > DOUBLE_EPS) || !(degenerateValue > DOUBLE_EPS) || !dim)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getCircleGridDimFor3DSizeBound.");
  *dim = radius < DOUBLE_EPS ? degenerateValue : 2 * std::asin(std::min(1.0, sizeBound / (2 * radius)));
  return ERR_SUCCESS;
}

// A given envelope takes precedence over the surface's own. One that is given but unset is an
// error, not a request for the surface's.
Err getEnvToUse(Surface const* surface, Envelope const* given, Envelope* out, double* dimensions) {
  if (dimensions) dimensions[0] = dimensions[1] = 0;
  if (!surface || !out || (given && !given->isSet())) {
    if (out) out->unset();
    A_WARN(5, "Invalid input for getEnvToUse.");
    return ERR_BAD_ARGUMENTS;
  }
  if (given)
    *out = *given;
  else if (surface->getEnvelope(out))
    return ERR_BAD_ARGUMENTS;
  // When only the dimensions fail, the envelope has already been written.
  return dimensions && out->getDimensions(dimensions) ? ERR_FAILURE : ERR_SUCCESS;
}

namespace {

// With alongU the surface is straight in v, as a cylinder is along its axis.
enum class Bending { none, alongU, both };

Bending getBending(Surface const& surface) {
  switch (surface.surfaceType()) {
    case SURF_TYPE_PLANE:
      return Bending::none;
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      return Bending::alongU;
    case SURF_TYPE_SURFREV:
      // The type code alone doesn't justify the cast, so the class is checked; otherwise the
      // cautious answer is given.
      if (!surface.isKindOf(SurfRev::s_GetARunTimeClass())) return Bending::both;
      // A surface of revolution may in fact be a plane, cylinder or cone, and is then judged as
      // one.
      switch (static_cast<SurfRev const&>(surface).getGeomType()) {
        case SurfRev::SurfRevPlane:
          return Bending::none;
        case SurfRev::SurfRevCylinder:
        case SurfRev::SurfRevCone:
          return Bending::alongU;
        default:
          return Bending::both;
      }
    case SURF_TYPE_RULEDSURF:
      if (!surface.isKindOf(RuledSurf::s_GetARunTimeClass())) return Bending::both;
      switch (static_cast<RuledSurf const&>(surface).getGeomType()) {
        case RuledSurf::RuledSurfPlane:
          return Bending::none;
        case RuledSurf::RuledSurfCylinder:
        case RuledSurf::RuledSurfCone:
          return Bending::alongU;
        default:
          return Bending::both;
      }
    default:
      return Bending::both;
  }
}

}

Err shouldAvoidSpanningTriangles(Surface const* surface, int param, bool* avoid) {
  // The cautious answer, which stands if the input is refused.
  if (avoid) *avoid = true;
  if (!surface || param < 0 || param > 1 || !avoid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for shouldAvoidSpanningTriangles.");
  Bending const bending = getBending(*surface);
  *avoid = bending == Bending::both || (bending == Bending::alongU && param == 0);
  return ERR_SUCCESS;
}

// The point is first tried in plain parameters, so the surface may be null if that already
// succeeds. Otherwise the metric at the point relates tol to lengths on the surface; if it can't
// be computed, the point counts as outside.
bool pntIsInSurfEnvelope(double const* uv, Surface const* surface, Envelope const& envelope, double tol) {
  if (!uv || !(tol >= 0)) return A_FAIL(false, 8, "Invalid input for pntIsInSurfEnvelope.");
  if (envelope.pntInside(uv, DOUBLE_EPS)) return true;
  if (!surface) return A_FAIL(false, 8, "Invalid input for pntIsInSurfEnvelope.");
  double metric[2][2];
  return !computeFundamentalForms(surface, uv, metric, nullptr) && envelope.pntInside(uv, tol, metric);
}

// Tells whether two planes differ, by the tilt of their normals or, for parallel ones, by how far
// the second origin lies from the first plane.
bool planesOriginAndNormalsAreNotCoincident(double const* normal1, double const* origin1, double const* normal2,
                                            double const* origin2) {
  return !vecsAreParallel(normal1, normal2) || planePntDist(origin2, origin1, normal1) > DOUBLE_EPS;
}

namespace {

void setParamRange(int i, double lo, double hi, double (*corners)[2]) {
  corners[0][i] = lo;
  corners[1][i] = hi;
}

Err findMeaningfulCorners(Surface const& surface, double (*corners)[2]) {
  SurfaceType const type = surface.surfaceType();
  switch (type) {
    case SURF_TYPE_PLANE:
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
    case SURF_TYPE_SURFREV:
      for (int i = 0; i < 2; ++i) setParamRange(i, -UNSET_DOUBLE, UNSET_DOUBLE, corners);
      if (type != SURF_TYPE_SURFREV) return ERR_SUCCESS;
      if (GCurve const* profile = surface.isKindOf(SurfRev::s_GetARunTimeClass())
                                      ? static_cast<SurfRev const&>(surface).getProfile()
                                      : nullptr) {
        double ends[2];
        bool startOpen = false, endOpen = false;
        profile->getEndParams(ends, &startOpen, &endOpen);
        // The second parameter runs along the profile. It is bounded only if both ends are closed;
        // a single open end leaves the whole range.
        if (!startOpen && !endOpen) setParamRange(1, ends[0], ends[1], corners);
        return ERR_SUCCESS;
      }
      A_WARN(8, "Invalid surface of revolution");
      return ERR_FAILURE;
    case SURF_TYPE_RULEDSURF:
    case SURF_TYPE_HERMITESURF:
    case SURF_TYPE_OFFSETSURF:
      if (!surface.getWorkingCorners(corners)) return ERR_SUCCESS;
      A_WARN(8, "Unable to obtain corners");
      return ERR_FAILURE;
    case SURF_TYPE_SHAREDSURFACE:
      if (!surface.getEnvelopeCorners(corners)) return ERR_SUCCESS;
      A_WARN(8, "Error - Envelope is not set in Surface::checkIsoparametricRange");
      return ERR_FAILURE;
    default:
      // The corners stay as the caller unset them, and the caller's check of their order decides
      // the outcome.
      A_WARN(5, "Unhandled surface type in Surface::checkIsoparametricRange");
      return ERR_SUCCESS;
  }
}

}

Err getEnvelopeForMeaningfulUVEvaluation(Surface const* surface, double (*corners)[2]) {
  if (!surface || !corners) return ERR_BAD_ARGUMENTS;
  Envelope::unsetCorners(corners);
  if (findMeaningfulCorners(*surface, corners)) return ERR_FAILURE;
  // A range turned round in either parameter is refused, while one of zero width passes.
  return corners[0][0] > corners[1][0] || corners[0][1] > corners[1][1] ? ERR_FAILURE : ERR_SUCCESS;
}

Err transformUVDomainIfPossible(TrfUV const& trfUV, Envelope const& uvDomain, Envelope* pMappedDomain) {
  double corners[2][2];
  // The corners are copied first because the output may be the input. In that case a refusal
  // leaves the box as it was, whereas a separate output is unset.
  Err const unset = uvDomain.getCorners(corners);
  if (pMappedDomain && pMappedDomain != &uvDomain) pMappedDomain->unset();
  if (unset || !pMappedDomain) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for transformUVDomainIfPossible.");
  auto const isZero = [](double x) { return std::abs(x) <= DOUBLE_EPS; };
  UV const &a = trfUV.m_u, &b = trfUV.m_v;
  // A box stays a box only if the parameters are kept apart or exchanged, apart from scaling and
  // shifting; other maps would tilt it.
  bool const keeps = isZero(a.v) && isZero(b.u), swaps = isZero(a.u) && isZero(b.v);
  if (!keeps && !swaps) return ERR_NOT_APPLICABLE;
  pMappedDomain->unset();
  // Two opposite corners are enough, even after a reflection: u from 1 to 3 mapped to -u gives -1
  // and -3, which the envelope takes in as -3 to -1.
  for (double* corner : corners) {
    (void)trfUV.transformPoint(corner);
    pMappedDomain->updateEnvelopeForPnt(corner);
  }
  return ERR_SUCCESS;
}

void moveUVBeside(Surface const& surface, double const* other, double* uv) {
  for (int i : {0, 1}) {
    double period = 0;
    // With a period of 2 pi, 6.2 beside 0.1 becomes about -0.083.
    if (surface.isParamCyclic(i, &period)) uv[i] = putInRange(uv[i], other[i], period);
  }
}
