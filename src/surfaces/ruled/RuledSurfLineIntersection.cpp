// Where a line meets a ruled surface: from one crossing of a profile where the rulings are parallel, else by a search
// through the grid of rulings.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "intersection/surfaceCurve/CurveStations.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "surfaces/ruled/RuledSurfTessGrid.h"

static char const A_SOURCE[] = "RuledSurf";

// Cells between neighbouring rulings start a Newton iteration where the line enters their box. That finds one crossing, but
// a twisted cell may have two: at last others start where the line meets the simplest surface through a cell's corners.
class RuledSurf::LineSearch {
 public:
  LineSearch(RuledSurf const& surface, GLine const& line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
             Arr<double>* params, Arr<double[3]>* pnts)
      : m_surface(surface),
        m_line(line),
        m_withinBounds(withinBounds),
        m_hits(surface, line, withinBounds, normalized, uvs, params, pnts) {
    if (withinBounds) line.getEndParams(m_lineRange);
    double corners[2][2];
    (void)surface.getWorkingCorners(corners);
    m_middleU = (corners[0][0] + corners[1][0]) / 2;
    if (!surface.isParamCyclic(0, &m_period)) m_period = 0;
  }

  CompareSetResult run() {
    if (isRulingThroughApex()) return CSR_WHOLE_A;
    std::shared_ptr<RuledSurfTessGrid const> const kept = m_surface.findTessGrid(TessEpsCntrl().getTessTol(), false);
    if (!kept) return A_FAIL(CSR_FAILURE, 5, "initTessGrid failed in RuledSurf::intWithLine.");
    RuledSurfTessGrid const& grid = *kept;
    if (grid.m_bins.empty()) examineRulings(grid, 0, grid.getNumUPnts() - 1);
    for (int bin = 0; bin < grid.m_bins.size(); ++bin) {
      double place;
      if (meetsBox(grid.m_bins[bin], &place)) examineRulings(grid, grid.getFirstRuling(bin), grid.getLastRuling(bin));
    }
    for (Start const& start : m_laterStarts)
      if (!m_liesOnSurface) refine(start.uv, start.param);
    return m_liesOnSurface ? CSR_WHOLE_A : m_hits.getResult();
  }

 private:
  struct Start {
    UV uv;
    double param = 0;
  };

  // Newton's method would go to the apex from everywhere.
  bool isRulingThroughApex() const {
    double apex[3], v = 0;
    if (!m_surface.findApex(apex, &v) || m_line.pntLineDist(apex) > m_eps) return false;
    Owner<GCurve> extended;
    return intersectCurves(&m_line, m_surface.getProfileOverDomain(v > 0 ? 0 : 1, &extended), /*withinBounds1=*/false,
                           /*withinBounds2=*/true, /*normalized1=*/false, /*normalized2=*/false, nullptr, nullptr,
                           nullptr) == CSR_POINTS;
  }

  // The place is the middle of the line's way through the box.
  bool meetsBox(Outline const& box, double* place) const {
    double flattest = UNSET_DOUBLE;
    for (int i = 0; i < 3; ++i) flattest = std::min(flattest, box.m_max[i] - box.m_min[i]);
    double high = 0, low = 0;
    if (!lineIntersectBox(m_line.getOrigin(), m_line.getVec(), std::max(0.01 * flattest, DOUBLE_EPS), box.m_min,
                          box.m_max, &high, &low))
      return false;
    *place = (high + low) / 2;
    double const margin = std::max(0.1 * (high - low), 20 * m_eps) + DOUBLE_EPS;
    return !m_withinBounds || (low - margin <= m_lineRange[1] && high + margin >= m_lineRange[0]);
  }

  void examineRulings(RuledSurfTessGrid const& grid, int first, int last) {
    double const(*box)[2] = grid.m_box;
    double const stepU = (box[1][0] - box[0][0]) / (grid.getNumUPnts() - 1);
    double const stepV = (box[1][1] - box[0][1]) / (grid.m_numV - 1);
    for (int i = first; i < last && !m_liesOnSurface; ++i)
      for (int j = 0; j + 1 < grid.m_numV; ++j) {
        UV const start(box[0][0] + i * stepU, box[0][1] + j * stepV), size(stepU, stepV);
        Outline cell;
        XYZ corners[4];
        for (int corner = 0; corner < 4; ++corner) {
          (void)grid.getTessGridPnt(i + corner / 2, start.v + corner % 2 * stepV, corners[corner]);
          cell.addPoint(corners[corner]);
        }
        double place = 0;
        if (!meetsBox(cell, &place)) continue;
        refine(UV(box[0][0] + (i + 0.5) * stepU, start.v + stepV / 2), place);
        appendLaterStarts(corners, start, size);
      }
  }

  // The surface through the corners is F + s G at (r, s), seen from the line's origin. F and G change evenly with r, and
  // the line is met where it lies in one plane with both.
  void appendLaterStarts(XYZ const (&corners)[4], UV const& start, UV const& size) {
    constexpr double MARGIN = 0.1;  // for profiles that bend
    auto const isInside = [](double t) { return t > -MARGIN && t < 1 + MARGIN; };
    XYZ const dir(m_line.getVec()), F = corners[0] - XYZ(m_line.getOrigin()), G = corners[1] - corners[0];
    XYZ const changeF = corners[2] - corners[0], changeG = corners[3] - corners[2] - G;
    double roots[2];
    int const count = quadraticEqnRoots(vecVolume(F, G, dir), vecVolume(F, changeG, dir) + vecVolume(changeF, G, dir),
                                        vecVolume(changeF, changeG, dir), roots);
    for (int i = 0; i < count; ++i) {
      XYZ const from = F + changeF * roots[i], along = G + changeG * roots[i], across = vecCross(along, dir);
      double const s = -vecDot(vecCross(from, dir), across) / vecDot(across, across);
      if (isInside(roots[i]) && isInside(s))
        m_laterStarts.append({UV(start.u + roots[i] * size.u, start.v + s * size.v), vecDot(from + along * s, dir)});
    }
  }

  void refine(double const* start, double startParam) {
    double uv[2], param, pnt[3];
    if (m_surface.intersectSurfWithLineByNewton(&m_line, start, startParam, uv, &param, pnt)) return;
    if (m_period > 0) uv[0] = putInRange(uv[0], m_middleU, m_period);
    for (double const known : m_found)
      if (std::abs(known - param) <= m_eps) return;
    m_found.append(param);
    m_liesOnSurface = m_liesOnSurface || isAlongStraightIsoline(uv);
    if (!m_withinBounds || m_line.isParamWithin(param)) m_hits.add(param, pnt, uv);
  }

  bool isAlongStraightIsoline(double const* uv) const {
    double D1[2][3];
    m_surface.evaluate(uv, nullptr, D1);
    for (int varying = 0; varying < 2; ++varying) {
      bool isStraight = false;
      (void)m_surface.isIsoparametricCurveLinear(1 - varying, uv[1 - varying], &isStraight);
      if (isStraight && vecsAreParallel(D1[varying], m_line.getVec())) return true;
    }
    return false;
  }

  RuledSurf const& m_surface;
  GLine const& m_line;
  bool m_withinBounds;
  SurfaceCurveHits m_hits;

  double m_eps = TessEpsCntrl().getVertexEps();
  double m_lineRange[2] = {0, 0};
  double m_middleU = 0, m_period = 0;  // 0: not periodic
  Arr<double> m_found;                 // also beyond the line's bounds
  Arr<Start> m_laterStarts;
  bool m_liesOnSurface = false;
};

GCurve const* RuledSurf::getProfileOverDomain(int index, Owner<GCurve>* extended) const {
  GCurve const* const profile = curveAt(index);
  double corners[2][2];
  (void)getWorkingCorners(corners);
  double const start = corners[0][0], end = corners[1][0];
  if (start >= -DOUBLE_EPS && end <= 1 + DOUBLE_EPS) return profile;
  *extended = profile->copy();
  if (!*extended) return profile;
  (*extended)->boundCurve(profile->rawParam(start), profile->rawParam(end));
  return extended->get();
}

// All spans of a spline have to be looked at for them, and there may be thousands.
std::shared_ptr<CurveStations const> RuledSurf::findProfileStations(GCurve const& profile) const {
  double range[2];
  if (!isSpline(0) || profile.getGeomParamRange(range)) return nullptr;
  std::shared_ptr<CurveStations const> const kept = m_profileStations.get();
  if (kept && std::equal(range, range + 2, kept->range)) return kept;
  auto const stations = std::make_shared<CurveStations>();
  if (findCurveStations(profile, /*bounded=*/true, stations.get()) || profile.findAffineSpan(&stations->span))
    return nullptr;
  m_profileStations.set(stations);
  return stations;
}

CompareSetResult RuledSurf::intWithLine(GLine const* line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
                                        Arr<double>* params, Arr<double[3]>* pnts) const {
  auto const clear = [&] {
    if (uvs) uvs->clear();
    if (params) params->clear();
    if (pnts) pnts->clear();
  };
  clear();
  if (!line) return A_FAIL(CSR_FAILURE, 5, "Null input for RuledSurf::intWithLine.");
  if (withinBounds && !line->isBound())
    return A_FAIL(CSR_FAILURE, 5, "withinCurveBounds is true but curve is unbounded.");
  CompareSetResult result = CSR_FAILURE;
  if (!intersectParallelRulings(*line, withinBounds, normalized, uvs, params, pnts, &result)) return result;
  result = LineSearch(*this, *line, withinBounds, normalized, uvs, params, pnts).run();
  if (result == CSR_WHOLE_A) clear();
  if (!shouldKeepTessGrid()) releaseTessGrid();
  return result;
}

// The plane through the line that contains the rulings' direction holds all rulings that meet the line.
Err RuledSurf::intersectParallelRulings(GLine const& line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
                                        Arr<double>* params, Arr<double[3]>* pnts, CompareSetResult* result) const {
  bool areParallel = false;
  double dir[3], normal[3];
  if (rulingsAreParallel(&areParallel, dir)) return ERR_FAILURE;
  if (!areParallel) return ERR_NOT_APPLICABLE;
  Owner<GCurve> extended;
  GCurve const& profile = *getProfileOverDomain(0, &extended);
  if (vecsAreParallel(line.getVec(), dir)) {
    CompareSetResult const crossing =
        intersectCurves(&line, &profile, /*withinBounds1=*/false, /*withinBounds2=*/true, /*normalized1=*/false,
                        /*normalized2=*/false, nullptr, nullptr, nullptr);
    if (crossing != CSR_POINTS && crossing != CSR_DISJOINT)
      A_WARN(5, "Unexpected return value from intersectCurves; treating as CS_DISJOIN.");
    *result = crossing == CSR_POINTS ? CSR_WHOLE_A : CSR_DISJOINT;
    return ERR_SUCCESS;
  }
  if (vecCrossUnit(line.getVec(), dir, normal))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectExtrudedRuledSurfWithLine.");

  Plane const plane(normal, line.getOrigin());
  Arr<double> profileParams;
  Arr<double[3]> feet;
  std::shared_ptr<CurveStations const> const stations = findProfileStations(profile);
  CompareSetResult const crossing =
      stations ? intersectSurfWithCurveGeneric(&plane, &profile, /*bounded=*/true, /*normalized=*/false, nullptr,
                                               &profileParams, &feet, nullptr, stations.get())
               : intersectSurfWithCurve(&plane, &profile, /*bounded=*/true, /*normalized=*/false, nullptr,
                                        &profileParams, &feet);
  if (crossing == CSR_FAILURE) return ERR_FAILURE;
  if (crossing != CSR_POINTS && crossing != CSR_DISJOINT) return ERR_NOT_APPLICABLE;
  double const eps = TessEpsCntrl().getVertexEps();
  SurfaceCurveHits hits(*this, line, withinBounds, normalized, uvs, params, pnts);
  for (int i = 0; i < feet.size(); ++i) {
    GLine const ruling(false, feet[i], dir);
    double param = 0, dist = 0, pnt[3], ends[2][3], along[3], toPnt[3];
    if (lineXline(&line, &ruling, &param, nullptr, &dist, pnt)) return ERR_FAILURE;
    if (withinBounds && !line.isParamWithin(param)) continue;
    if (dist >= eps) return A_FAIL(ERR_FAILURE, 5, "Expected lines to intersect.");
    double const u = curveAt(0)->normalizeParam(profileParams[i]);
    for (int k = 0; k < 2; ++k) evaluateProfile(k, u, ends[k]);
    vecSub(ends[1], ends[0], along);
    vecSub(pnt, ends[0], toPnt);
    double const length = vecDot(along, dir);
    if (std::abs(length) < eps) return ERR_SINGULAR;
    hits.add(param, pnt, UV(u, vecDot(toPnt, dir) / length));
  }
  *result = hits.getResult();
  return ERR_SUCCESS;
}
