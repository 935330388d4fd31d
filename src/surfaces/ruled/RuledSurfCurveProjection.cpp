// The projection of curves onto ruled surfaces: those that run along a profile or an end ruling keep their parameter.
#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

static DebugModes::DebugMode const s_suppressProjAlongDir(
    "SuppressRuledSurfProjAlongDir", 5,
    "Suppress the use of RuledSurf::projectCurve when projecting along a given direction (use the generic algorithm "
    "instead).");

namespace {

// A side of the unit square that the image of a curve lies on.
struct SideOfDomain {
  int fixedIndex = -1;  // -1: none
  int fixedValue = 0;
  TrfParam toRunning;  // from the curve's parameter to the one that runs along the side, 0 to 1
};

// The carriers are compared, wherever the bounds are. Only one profile can be meant: where both have one carrier, the one
// that the curve overlaps.
Err findProfileUnder(RuledSurf const& surface, GCurve const& curve, double const* range, SideOfDomain* side) {
  TrfParam toU[2];
  bool isOn[2] = {false, false};
  for (int i = 0; i < 2; ++i) {
    GCurve const* const profile = surface.getProfileCurve(i);
    if (!profile) continue;
    if (!profile->isBound()) return A_FAIL(ERR_FAILURE, 5, "Unbounded profile curve.");
    bool mapIsValid = false;
    TrfParam toProfile;
    isOn[i] = curvesAreCoincident(profile, &curve, nullptr, &mapIsValid, &toProfile) && mapIsValid;
    if (!isOn[i]) continue;
    double const start = profile->getEndParam(0), span = profile->getEndParam(1) - start;
    if (span <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Invalid parameters.");
    TrfParam::concatTrfParam(TrfParam(1 / span, -start / span), toProfile, &toU[i]);
  }
  if (isOn[0] && isOn[1]) {
    for (int i = 0; i < 2; ++i) {
      double const ends[2] = {toU[i].transformPoint(range[0]), toU[i].transformPoint(range[1])};
      isOn[i] = std::min(1.0, std::max(ends[0], ends[1])) - std::max(0.0, std::min(ends[0], ends[1])) > DOUBLE_EPS;
    }
    if (isOn[0] == isOn[1])
      return A_FAIL(ERR_FAILURE, 5,
                    "Ambiguous case: projected curve overlaps both profile curves of ruled surface, or neither.");
  }
  if (isOn[0] || isOn[1]) *side = {1, isOn[0] ? 0 : 1, toU[isOn[0] ? 0 : 1]};
  return ERR_SUCCESS;
}

// For straight curves. A ruling without length holds none.
void findEndRulingUnder(RuledSurf const& surface, GCurve const& curve, double const* range, double tol,
                        SideOfDomain* side) {
  double pnts[2][3];
  for (int i = 0; i < 2; ++i) curve.evaluate(false, range[i], pnts[i]);
  for (int u = 0; u < 2; ++u) {
    double ends[2][3], dir[3], places[2];
    for (int v = 0; v < 2; ++v) surface.evaluate(UV(u, v), ends[v]);
    vecSub(ends[1], ends[0], dir);
    double const lengthSqr = vecDot(dir, dir);
    if (lengthSqr <= tol * tol) continue;
    bool isOn = true;
    for (int i = 0; i < 2; ++i) {
      double toPnt[3];
      vecSub(pnts[i], ends[0], toPnt);
      places[i] = vecDot(toPnt, dir) / lengthSqr;
      isOn = isOn && linePntDist(pnts[i], ends[0], dir) <= tol;
    }
    if (!isOn) continue;
    *side = {0, u, TrfParam()};
    (void)side->toRunning.setFromSpanningPoints(range, places);
    return;
  }
}

// How far a curve must be swept along the direction, to either side, so that it passes through the whole surface.
Err findSweepExtent(RuledSurf const& surface, GCurve const& curve, double const* range, double const* unitDir,
                    double* extent) {
  extent[0] = extent[1] = 0;
  if (curve.curveType() == GCT_LINE) return ERR_SUCCESS;
  Outline curveBox, surfaceBox;
  if (curve.computeSegmentBBox(range[0], range[1], curveBox.m_min, curveBox.m_max))
    return A_FAIL(ERR_FAILURE, 8, "Could not compute segment bounding box");
  double corners[2][2];
  (void)surface.getWorkingCorners(corners);
  Envelope const env(corners);
  for (int k = 0; k < 4; ++k) {
    double uv[2], pnt[3];
    env.getCorner(k, uv);
    surface.evaluate(uv, pnt);
    surfaceBox.addPoint(pnt);
  }
  XYZ const between = (surfaceBox.getMinimumPoint() + surfaceBox.getMaximumPoint() - curveBox.getMinimumPoint() -
                       curveBox.getMaximumPoint()) *
                      0.5;
  double const distance = vecDot(between, unitDir);
  double const reach = (curveBox.getDiagonalLength() + surfaceBox.getDiagonalLength()) / 2 + 1;
  extent[0] = distance - reach;
  extent[1] = distance + reach;
  return ERR_SUCCESS;
}

Err projectCrvToUvsInDirection(RuledSurf const& surface, GCurve const& curve, double const* range, double const* dir,
                               TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params, bool* isArc,
                               Owner<GCurve>* projected) {
  double unitDir[3], extent[2];
  if (vecUnit(dir, unitDir))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for RuledSurf::projectCurve - projDir is zero.");
  if (findSweepExtent(surface, curve, range, unitDir, extent)) return ERR_FAILURE;
  return projectCrvToSurfInDirection(&surface, &curve, range, dir, extent, &tols, uvs, params, isArc, projected)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

}

Err RuledSurf::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                            Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!findStretchToProject(curve, range, ends) || (!curve->isBound() && ends[1] < ends[0]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::projectCurve.");
  if (!(ends[1] > ends[0] + DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Reversed curve bound!");

  SideOfDomain side;
  if (Err const err = findProfileUnder(*this, *curve, ends, &side)) return err;
  bool const isOnProfile = side.fixedIndex == 1;
  if (!isOnProfile && curve->curveType() == GCT_LINE)
    findEndRulingUnder(*this, *curve, ends, tols.getVertexEps(), &side);
  if (side.fixedIndex < 0) {
    if (dir && !s_suppressProjAlongDir.isSet() &&
        !projectCrvToUvsInDirection(*this, *curve, ends, dir, tols, uvs, params, isArc, projected))
      return ERR_SUCCESS;
    return projectCurveInGeneral(*this, curve, range, dir, tols, uvs, params, isArc, projected);
  }

  int count = 2;
  if (isOnProfile && curve->getNumTessPnts(TessellationTols(tols), &count, ends, false)) return ERR_FAILURE;
  for (int i = 0; i < count; ++i) {
    double const t = std::lerp(ends[0], ends[1], static_cast<double>(i) / (count - 1));
    UV uv;
    uv[side.fixedIndex] = side.fixedValue;
    uv[1 - side.fixedIndex] = side.toRunning.transformPoint(t);
    if (uvs) uvs->append(uv);
    if (params) params->append(t);
  }
  if (isArc) *isArc = isOnProfile && curve->curveType() == GCT_ARC;
  if (projected) {
    *projected = curve->copy();
    if (!*projected) return A_FAIL(ERR_FAILURE, 5, "Cannot copy curve.");
    (*projected)->boundCurve(ends);
  }
  return ERR_SUCCESS;
}
