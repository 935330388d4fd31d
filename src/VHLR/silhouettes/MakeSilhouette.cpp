#include "VHLR/silhouettes/MakeSilhouette.h"

#include "VHLR/shared/CurvePoints.h"
#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"
#include "VHLR/silhouettes/SilhouetteGeometry.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "MakeSilhouette";

namespace {

constexpr double DEFAULT_STEP = 0.04;  // of the driving parameter
constexpr double STEP_FOR_NONE = 0.01;
constexpr double SHORTEST_STEP = 1e-6;
constexpr double MAX_TURN = 0.2;  // of the other angle in a step: half a percent of the radius between arc and chord
constexpr double LONGEST_STEP = 1;

// Kept from trace to trace, so that only what is handed out is allocated.
struct ThreadLocalDataForMakeSilhouette {
  Arr<double> m_starts[2];  // for each branch, where it enters the face, by the driving parameter
  Arr<double> m_ends[2];
  Arr<XYZ> m_points;
  Arr<double[2]> m_uvs;
};

class SilhouetteMaker {
 public:
  SilhouetteMaker(SilhouetteGeometry const& geom, Face const* face, OwnerArr<GPolyLine>* polylines,
                  Arr<Arr<double[2]>>* uvLoops, ThreadLocalDataForMakeSilhouette& data)
      : m_geom(geom),
        m_view(*geom.getView()),
        m_face(face),
        m_driving(geom.getDrivingParam()),
        m_polylines(polylines),
        m_uvLoops(uvLoops),
        m_data(data) {
    m_isPeriodic = face->isParamCyclic(0, &m_period);
    m_data.m_points.clear();
    m_data.m_uvs.clear();
  }

  void findSegments(Arr<GEdge*>* edges, Arr<double>* params) const {
    SilFuncOnFaceForSilhouetteGeometry const function(&m_geom);
    Arr<RootOnEdge> crossings;
    if (findRootsOnFaceBndy(&function, m_face, &crossings, edges, params, /*numSamples=*/2)) {
      A_WARN(5, "findRootsOnFaceBndy failed");
    }
    for (int branch = 0; branch < 2; ++branch) {
      m_data.m_starts[branch].clear();
      m_data.m_ends[branch].clear();
    }
    for (RootOnEdge const& crossing : crossings) {
      bool const isStart = crossing.m_valueBefore <= crossing.m_valueAfter;
      int const branch = m_geom.getBranch(crossing.m_uv);
      (isStart ? m_data.m_starts : m_data.m_ends)[branch].append(crossing.m_uv[m_driving]);
    }
  }

  Err traceBranch(int branch) {
    Arr<double>&starts = m_data.m_starts[branch], &ends = m_data.m_ends[branch];
    if (starts.size() != ends.size()) return ERR_SUCCESS;
    std::sort(starts.begin(), starts.end());
    std::sort(ends.begin(), ends.end());
    if (m_geom.splitsBranch(branch)) splitSegments(starts, ends);
    for (int i = 0; i < starts.size(); ++i) {
      if (isConcaveSegment(branch, starts[i], ends[i]) || m_geom.isTurnedAway((starts[i] + ends[i]) / 2)) continue;
      if (Err const err = traceSegment(branch, starts[i], ends[i])) return err;
    }
    return ERR_SUCCESS;
  }

 private:
  // The pieces that are cut off come last and are looked at in their turn.
  void splitSegments(Arr<double>& starts, Arr<double>& ends) const {
    Arr<double> splits;
    m_geom.getSplitParams(&splits);
    for (int i = 0; i < starts.size(); ++i) {
      for (double const at : splits) {
        double const split = m_isPeriodic ? putInRange(at, starts[i], m_period) : at;
        double const low = std::min(starts[i], ends[i]), high = std::max(starts[i], ends[i]);
        bool const isInside = split > low + DOUBLE_EPS && split < high - DOUBLE_EPS;  // never so without a sound view
        if (!isInside) continue;
        double const end = ends[i];
        ends[i] = split;
        starts.append(split);
        ends.append(end);
      }
    }
  }

  Err solve(int branch, double t, UV* uv) const {
    (*uv)[m_driving] = t;
    return m_geom.solveOtherParam(t, branch, &(*uv)[1 - m_driving]);
  }

  // Left out of views that ask for convex places only. A segment whose middle can't be judged is traced.
  bool isConcaveSegment(int branch, double start, double end) const {
    if (!m_view.convexOnly || !m_geom.splitsBranch(branch)) return false;
    UV uv, dir;
    Surface const* const surface = m_face->getSurface();
    double curvature;
    if (!surface || solve(branch, (start + end) / 2, &uv) || surface->projectVec(uv, m_view.viewDir, dir) ||
        computeNormalCurvature(surface, uv, dir, &curvature)) {
      return false;
    }
    return (m_face->isNormalFlipped() ? -curvature : curvature) > -DOUBLE_EPS;
  }

  void append(UV const& uv) const {
    XYZ pnt;
    m_face->evaluate(uv, pnt);
    m_data.m_points.append(pnt);
    if (m_uvLoops) m_data.m_uvs.append(uv);
  }

  Err traceSegment(int branch, double start, double end) const {
    double dir = -1;
    m_geom.orderRange(&start, &end, &dir);
    double const span = (end - start) * dir;
    if (span < -DOUBLE_EPS || (m_isPeriodic && span > m_period + DOUBLE_EPS)) {
      return A_FAIL(ERR_SUCCESS, 5, "makeSilhouette is confused");
    }
    if (m_view.projectionMethod != ProjectionParallel || m_view.localToPageScale <= DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 5, "Invalid viewInfo.");
    }
    if (Err const err = walk(branch, start, end, dir)) return err;
    UV last;
    if (Err const err = solve(branch, end, &last)) return err;
    append(last);
    appendSilhouettePolyline();
    return ERR_SUCCESS;
  }

  // All points but the last. A step is the shorter one of those that the curvature allows at its two ends.
  Err walk(int branch, double start, double end, double dir) const {
    double tol = 0.5 / m_view.localToPageScale;
    if (m_view.capToTessTol) tol = std::min(tol, getDefaultTessTol());
    auto const findStep = [&](UV const& uv) {
      double found;
      return m_geom.getParamStep(uv.u, uv.v, m_driving, tol, &found) ? DEFAULT_STEP : found;
    };
    double step = DEFAULT_STEP, nextStep = DEFAULT_STEP;
    UV uv, next;
    bool isNextKnown = false;
    for (double t = start; t * dir < end * dir; t += step * dir) {
      if (isNextKnown) {
        uv = next;
      } else if (Err const err = solve(branch, t, &uv)) {
        return err;
      }
      append(uv);
      if (!m_view.viewDependentDetail) {
        if (Err const err = limitTurn(branch, uv, end, dir, &step)) return err;
        continue;
      }
      step = isNextKnown ? nextStep : findStep(uv);
      if (Err const err = solve(branch, t + step * dir, &next)) return err;
      nextStep = findStep(next);
      isNextKnown = step <= nextStep && step >= DOUBLE_EPS && step <= LONGEST_STEP;
      step = std::min(step, nextStep);
      if (step < DOUBLE_EPS) step = STEP_FOR_NONE;
      step = std::min(step, LONGEST_STEP);
    }
    return ERR_SUCCESS;
  }

  // Seen nearly across the axis, a silhouette goes around the tube within a small range of the driving parameter.
  Err limitTurn(int branch, UV const& uv, double end, double dir, double* step) const {
    int const other = 1 - m_driving;
    for (*step = DEFAULT_STEP; *step > SHORTEST_STEP; *step /= 2) {
      double const t = uv[m_driving] + *step * dir;
      UV next;
      if (Err const err = solve(branch, (end - t) * dir > 0 ? t : end, &next)) return err;
      if (std::abs(putInRange(next[other], uv[other], TWO_PI) - uv[other]) <= MAX_TURN) break;
    }
    return ERR_SUCCESS;
  }

  void appendSilhouettePolyline() const {
    Arr<XYZ>& points = m_data.m_points;
    if (!vecAlmostEqual(points.front(), points.back())) {
      if (m_uvLoops) m_uvLoops->append(m_data.m_uvs);
      auto polyline = std::make_unique<GPolyLine>();
      polyline->setCoord(points);
      m_polylines->append(polyline.release());
    }
    points.clear();
    m_data.m_uvs.clear();
  }

  SilhouetteGeometry const& m_geom;
  SilhouetteViewInfo const& m_view;
  Face const* m_face;
  int m_driving;
  bool m_isPeriodic;    // u is, whichever parameter drives
  double m_period = 0;  // of u
  OwnerArr<GPolyLine>* m_polylines;
  Arr<Arr<double[2]>>* m_uvLoops;
  ThreadLocalDataForMakeSilhouette& m_data;
};

}

Err makeSilhouette(SilhouetteGeometry const& geom, Face const* face, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                   Arr<double>* params, Arr<Arr<double[2]>>* uvLoops) {
  static thread_local ThreadLocalDataForMakeSilhouette data;
  if (!face || !face->getSurface()) return ERR_BAD_ARGUMENTS;
  SilhouetteMaker maker(geom, face, polylines, uvLoops, data);
  maker.findSegments(edges, params);
  for (int branch = 0; branch < 2; ++branch) {
    if (Err const err = maker.traceBranch(branch)) return err;
  }
  return ERR_SUCCESS;
}
