/*
 * Collects the parameters at which splines break the C2 continuity of a surface, by handing the
 * search to the curve or surface that holds the splines. The kind of surface decides what is
 * filled: a SurfRev gives values of v from its profile, a RuledSurf values of u from its two
 * profiles, and a TempImportNurbsSurf both. The two profile searches share one helper, which works
 * in the parameters of the curve, so that each caller has to convert them if its surface counts
 * differently.
 */
#include "intersection/faceSplitting/SurfaceDiscontinuities.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceDiscontinuities";

namespace {

class DiscontinuityFinder {
 public:
  DiscontinuityFinder(SplineContinuityToleranceInfo const& tolInfo, bool checkG2Continuity)
      : m_tolInfo(tolInfo), m_checkG2Continuity(checkG2Continuity) {}

  Err searchProfile(SurfRev const& surface, Arr<double>* vValues) const {
    GCurve const* const profile = surface.getProfile();
    if (!profile || !profile->isBound()) return A_FAIL(ERR_FAILURE, 8, "Invalid profile curve for SurfRev.");
    if (profile->curveType() != GCT_NURBS) return ERR_NONE_FOUND;
    double range[2], corners[2][2];
    profile->getEndParams(range);
    // Narrows the search to the part in use. The v of the surface is the parameter of the profile,
    // so the corners need no conversion. If they can't be had, the whole profile is searched.
    if (surface.isEnvelopeSet() && !surface.getEnvelopeCorners(corners)) {
      for (int end : {0, 1}) range[end] = corners[end][1];
    }
    if (Err const err = search(*profile, range, vValues)) return err;
    return vValues->empty() ? ERR_NONE_FOUND : ERR_SUCCESS;
  }

  Err searchProfiles(RuledSurf const& surface, Arr<double>* uValues) const {
    for (int i : {0, 1}) {
      // A profile that has shrunk to a point has no breaks to offer.
      if (surface.isPoint(i)) continue;
      if (Err const err = searchProfile(surface, *surface.getProfileCurve(i), uValues)) return err;
    }
    return uValues->empty() ? ERR_NONE_FOUND : ERR_SUCCESS;
  }

  Err searchImported(TempImportNurbsSurf const& surface, Arr<double> (&params)[2]) const {
    Arr<ContinuityInfo> infos[2];
    int minContinuity;
    if (Err const err = surface.findC2Discontinuities(infos, &minContinuity, m_checkG2Continuity, &m_tolInfo))
      return err;
    for (int direction : {0, 1}) {
      for (ContinuityInfo const& info : infos[direction]) params[direction].append(info.param);
    }
    return ERR_SUCCESS;
  }

 private:
  Err searchProfile(RuledSurf const& surface, GCurve const& profile, Arr<double>* uValues) const {
    if (!profile.isBound()) return A_FAIL(ERR_FAILURE, 8, "Invalid profile curve for RuledSurf.");
    if (profile.curveType() != GCT_NURBS) return ERR_SUCCESS;
    double range[2], corners[2][2];
    profile.getEndParams(range);
    // A range without length couldn't be mapped to normalized values further down.
    if (range[1] - range[0] <= DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 8, "Invalid parameter range for RuledSurf's profile curve.");
    }
    if (surface.isEnvelopeSet() && !surface.getEnvelopeCorners(corners)) {
      // The corners are in the normalized u of the surface, but the spline is searched in its own
      // parameters.
      for (int end : {0, 1}) range[end] = profile.rawParam(corners[end][0]);
    }
    // Kept apart from uValues, which may already hold normalized values of the other profile.
    Arr<double> found;
    if (search(profile, range, &found)) return ERR_SUCCESS;  // the other profile may still have some
    for (double const t : found) uValues->append(profile.normalizeParam(t));
    // Both profiles share u, so a break in either counts and one in both should appear once.
    // Values 0.3, 0.7 and then 0.3, 0.5 are sorted to 0.3, 0.3, 0.5, 0.7, with the equal ones side
    // by side.
    std::sort(uValues->begin(), uValues->end());
    NurbsSurfaceSimplificationUtils::removeDuplicates(*uValues);
    return ERR_SUCCESS;
  }

  Err search(GCurve const& spline, double const (&range)[2], Arr<double>* params) const {
    Arr<ContinuityInfo> infos;
    int minContinuity;
    // The cast relies on the callers, which have both checked for GCT_NURBS.
    if (Err const err = static_cast<GNurbSpline const&>(spline).findC2Discontinuities(
            &infos, &minContinuity, range, &m_tolInfo, m_checkG2Continuity)) {
      return err;
    }
    for (ContinuityInfo const& info : infos) params->append(info.param);
    return ERR_SUCCESS;
  }

  // A reference, so the tolerances must outlive the finder.
  SplineContinuityToleranceInfo const& m_tolInfo;
  bool m_checkG2Continuity;
};

}

Err findSurfaceC2Discontinuities(Surface const* pSurf, SplineContinuityToleranceInfo const& tolInfo,
                                 Arr<double> (&params)[2], bool checkG2Continuity) {
  // Comes before any check, so that no old values remain after a failure.
  for (Arr<double>& values : params) values.clear();
  if (!pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid pFace input to findSurfaceC2Discontinuities");
  DiscontinuityFinder const finder(tolInfo, checkG2Continuity);
  if (auto const* const revolved = surfaceCast<SurfRev>(pSurf)) return finder.searchProfile(*revolved, &params[1]);
  if (auto const* const ruled = surfaceCast<RuledSurf>(pSurf)) return finder.searchProfiles(*ruled, &params[0]);
  if (auto const* const imported = surfaceCast<TempImportNurbsSurf>(pSurf)) {
    return finder.searchImported(*imported, params);
  }
  return ERR_NONE_FOUND;
}
