// The projection of curves onto the cone, along its normal or a given direction.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/GEdge.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "ConeSurf";

namespace {

// Slides the arc along the axis until it lies on the cone.
Err projectCoaxialArcToCurveOnCone(GArc const& arc, double const* range, ConeSurf const& cone, Owner<GCurve>* out) {
  double start[3];
  arc.evaluate(false, range[0], start);
  GLine const line(false, start, cone.getAxis());
  Arr<double[3]> pnts;
  if (intersectSurfWithCurve(&cone, &line, /*bounded=*/false, /*normalized=*/false, nullptr, nullptr, &pnts) !=
          CSR_POINTS ||
      pnts.size() != 1)
    return A_FAIL(ERR_FAILURE, 5, "Expected a single line/cone intersectin.");
  Owner<GArc> moved = arc.copy();
  moved->boundCurve(range);
  double slide[3];
  vecSub(pnts[0], start, slide);
  (void)moved->move(slide);
  *out = std::move(moved);
  return ERR_SUCCESS;
}

// The arc of the cone's circle at v whose points are nearest to those of a coaxial arc, with the same parameters.
Owner<GCurve> fitToCone(GArc const& arc, double const* range, ConeSurf const& cone, double v) {
  GArc circle;
  (void)cone.getCircle(v, &circle);
  Owner<GArc> fitted = arc.copy();
  fitted->setRadius(circle.getRadius());
  fitted->setCenter(circle.getCenter());
  fitted->boundCurve(range);
  return fitted;
}

// Brings the parameters u of a projected line's start, end and a point between them onto one branch.
Err adjustPeriodicCoordOfLinePnts(Surface const& surface, double* start, double* end, double* middle) {
  bool const startSingular = surface.isSingularPoint(start), endSingular = surface.isSingularPoint(end);
  if (startSingular && endSingular) return A_FAIL(ERR_FAILURE, 5, "Only one end can be singular");
  if (startSingular || endSingular) {
    double const u = startSingular ? end[0] : start[0];
    start[0] = end[0] = middle[0] = u;
    return ERR_SUCCESS;
  }
  if (surface.isSingularPoint(middle)) return A_FAIL(ERR_FAILURE, 5, "Middle is not allowed to be singular");
  double const middleU = putInRange(middle[0], start[0], TWO_PI), endU = putInRange(end[0], middleU, TWO_PI);
  if (std::abs(endU - start[0]) > PI + DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Should not happen");
  double const toMiddle = middleU - start[0], toEnd = endU - start[0];
  if (std::abs(toMiddle) > DOUBLE_EPS && std::abs(toEnd) > DOUBLE_EPS && (toMiddle > 0) != (toEnd > 0))
    return A_FAIL(ERR_FAILURE, 8, "adjustPeriodicCoordOfLinePnts: endU and middleU are on opposite sides of startU.");
  middle[0] = middleU;
  end[0] = endU;
  return ERR_SUCCESS;
}

// A line sweeps a plane along the direction: its projection is a stretch of the plane's section of the cone.
class LineAlongDirection {
 public:
  LineAlongDirection(ConeSurf const& cone, GLine const& line, double const* range, XYZ const& dir,
                     TessEpsCntrl const& tols)
      : m_cone(cone), m_line(line), m_range(range), m_dir(dir), m_tols(tols) {}

  Err project(Arr<double[2]>* uvs, Arr<double>* params) {
    double normal[3];
    if (vecCrossUnit(m_dir, m_line.getVec(), normal))
      return A_FAIL(ERR_FAILURE, 5, "Line is parallel to projection direction.");
    Plane const plane(normal, m_line.getOrigin());
    EdgePnt start, end, middle;
    if (shoot(m_range[0], plane, &start) || shoot(m_range[1], plane, &end) ||
        shoot(0.9 * m_range[0] + 0.1 * m_range[1], plane, &middle))
      return ERR_FAILURE;
    if (adjustPeriodicCoordOfLinePnts(m_cone, start[0], end[0], middle[0]))
      A_WARN(5, "Cannot adjust periodic parameter of end points; proceeding without adjustment.");

    double startDir[2][2];
    Arr<EdgePnt> trace;
    if (findStartDir(plane, start, startDir) ||
        intersectSurfacesBetweenPoints(&m_cone, &plane, start, startDir, end, m_tols, &trace))
      return ERR_FAILURE;
    for (EdgePnt const& pnt : trace) {
      uvs->append(pnt[0]);
      if (params) params->append(getLineParam(plane, pnt[1]));
    }
    return ERR_SUCCESS;
  }

 private:
  // The point of the cone that a point of the line is projected to: the only one, or that inside the envelope, near, and
  // rather ahead.
  Err shoot(double param, Plane const& plane, EdgePnt* out) const {
    double pnt[3];
    m_line.evaluate(false, param, pnt);
    GLine const ray(false, pnt, m_dir);
    Arr<double[2]> uvs;
    Arr<double> offsets;
    Err err = ERR_SUCCESS;
    if (intersectSurfWithCurve(&m_cone, &ray, /*bounded=*/false, /*normalized=*/false, &uvs, &offsets, nullptr, &err) !=
            CSR_POINTS ||
        (err && err != ERR_SINGULAR))
      return ERR_FAILURE;
    int best = -1;
    for (int i = 0; i < uvs.size(); ++i) {
      bool inside = true;
      if (uvs.size() > 1) (void)m_cone.isPntWithinEnvelope(uvs[i], DOUBLE_EPS, &inside);
      if (!inside) continue;
      double const gain = best < 0 ? 1 : std::abs(offsets[best]) - std::abs(offsets[i]);
      if (gain > DOUBLE_EPS || (gain > -DOUBLE_EPS && offsets[i] > -DOUBLE_EPS)) best = i;
    }
    if (best < 0) return ERR_FAILURE;
    double onCone[3], planeUV[2];
    m_cone.evaluate(uvs[best], onCone);
    if (plane.projectPntToSurf(onCone, planeUV)) return ERR_FAILURE;
    *out = EdgePnt(uvs[best], planeUV);
    return ERR_SUCCESS;
  }

  // Of the two senses of the section, that in which the line runs.
  Err findStartDir(Plane const& plane, EdgePnt const& start, double (*startDir)[2]) const {
    Arr<EdgePntVec> vecs;
    Arr<double[3]> dirs;
    if (findSurfIntDirs(&m_cone, start[0], &plane, start[1], &vecs, &dirs)) return ERR_FAILURE;
    if (vecs.size() != dirs.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent output from findSurfIntDirs.");
    if (vecs.empty()) return A_FAIL(ERR_FAILURE, 5, "Line does not project onto cone.");
    if (vecs.size() > 2)
      return A_FAIL(ERR_FAILURE, 5,
                    "projectCrvToUvsInDirection (cone version) expected at most two intersection directions.");
    double along[3], across[3];
    vecDecompose(m_line.getVec(), m_dir, along, across);
    int chosen = 0;
    if (vecs.size() == 2) {
      bool const fits[2] = {vecDot(dirs[0], across) > DOUBLE_EPS, vecDot(dirs[1], across) > DOUBLE_EPS};
      if (fits[0] == fits[1]) A_WARN(5, "Unexpected: two intersection directions match the projected line direction.");
      chosen = fits[1] && !fits[0] ? 1 : 0;
    }
    for (int side = 0; side < 2; ++side)
      std::copy(vecs[chosen].m_dir[side], vecs[chosen].m_dir[side] + 2, startDir[side]);
    return ERR_SUCCESS;
  }

  double getLineParam(Plane const& plane, double const* planeUV) const {
    double pnt[3], param = 0;
    plane.evaluate(planeUV, pnt);
    GLine const ray(false, pnt, m_dir);
    (void)lineXline(&m_line, &ray, &param, nullptr);
    return param;
  }

  ConeSurf const& m_cone;
  GLine const& m_line;
  double const* m_range;
  XYZ m_dir;
  TessEpsCntrl const& m_tols;
};

// Along the axis, each point of a coaxial arc meets the cone once on the nappe that the envelope holds.
Err projectCoaxialArcToUvs(ConeSurf const& cone, GArc const& arc, double const* range, XYZ const& dir,
                           TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params) {
  Arr<double> arcParams;
  Arr<double[3]> pnts;
  if (tessellateCurve(&arc, TessellationTols(tols), &arcParams, &pnts, range)) return ERR_FAILURE;
  for (int i = 0; i < pnts.size(); ++i) {
    GLine const ray(false, pnts[i], dir);
    Arr<double[2]> found;
    CompareSetResult const result =
        intersectSurfWithCurve(&cone, &ray, /*bounded=*/false, /*normalized=*/false, &found, nullptr, nullptr);
    if (result == CSR_FAILURE)
      return A_FAIL(ERR_FAILURE, 5, "Cannot project point onto cone in direction of cone's axis.");
    if (result != CSR_POINTS) return A_FAIL(ERR_FAILURE, 5, "Expected line to intersect cone.");
    int chosen = 0;
    if (found.size() == 2) {
      if (!cone.isEnvelopeSet()) return A_FAIL(ERR_FAILURE, 5, "Cone's envelope is not set.");
      bool inside[2];
      for (int k = 0; k < 2; ++k) (void)cone.isPntWithinEnvelope(found[k], tols.getVertexEps(), &inside[k]);
      if (inside[0] && inside[1]) return A_FAIL(ERR_FAILURE, 5, "Cannot resolve intersection based on envelope.");
      if (!inside[0] && !inside[1]) return A_FAIL(ERR_FAILURE, 5, "chosenSrfParamIdx is unset.");
      chosen = inside[0] ? 0 : 1;
    }
    double* const uv = found[chosen];
    if (uvs->empty())
      cone.adjustUVForPeriodicities(uv, uv);
    else
      uv[0] = putInRange(uv[0], uvs->back()[0], TWO_PI);
    uvs->append(uv);
    if (params) params->append(arcParams[i]);
  }
  return ERR_SUCCESS;
}

Err projectCrvToUvsInDirection(ConeSurf const& cone, GCurve const& curve, double const* range, double const* dir,
                               TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params, bool* isArc,
                               Owner<GCurve>* projected) {
  XYZ unitDir(dir);
  if (unitDir.unit()) return A_FAIL(ERR_FAILURE, 5, "Zero projection direction vector.");
  if (curve.curveType() == GCT_LINE) {
    if (!curve.isKindOf(GLine::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
    if (LineAlongDirection(cone, static_cast<GLine const&>(curve), range, unitDir, tols).project(uvs, params))
      return ERR_FAILURE;
    return projected
               ? constructProjectedCurveFromTessellation(&curve, range, &cone, dir, *uvs, nullptr, &tols, projected)
               : ERR_SUCCESS;
  }
  if (curve.curveType() != GCT_ARC)
    return A_FAIL(ERR_FAILURE, 5, "Unimplemented curve type for projectCrvToUvsInDirection (ConeSurf version).");
  GArc const* arc = cone.asCoaxialArc(curve, tols.getVertexEps());
  if (!arc || !vecsAreParallel(unitDir, cone.getAxis()))
    return A_FAIL(ERR_FAILURE, 5, "Unimplemented case of projectCrvToUvsInDirection for ConeSurf.");
  if (projected && projectCoaxialArcToCurveOnCone(*arc, range, cone, projected)) return ERR_FAILURE;
  if (isArc) *isArc = true;
  return projectCoaxialArcToUvs(cone, *arc, range, unitDir, tols, uvs, params);
}

// The nearest points of samples of the curve. Only a curve of two samples may start or end at the apex.
Err projectToNearest(ConeSurf const& cone, GCurve const& curve, double const* range, TessEpsCntrl const& tols,
                     Arr<double[2]>* uvs, Arr<double>* params) {
  Arr<double> samples;
  Arr<double[3]> pnts;
  if (tessellateCurve(&curve, TessellationTols(tols), &samples, &pnts, range)) return ERR_FAILURE;
  int apex = -1;
  for (int i = 0; i < pnts.size(); ++i) {
    double uv[2];
    Err const err = cone.projectPntToSurf(pnts[i], uv);
    if (err) {
      bool const isApex = err == ERR_SINGULAR && vecDist(pnts[i], cone.getCenter()) < tols.getVertexEps();
      if (!isApex || apex >= 0 || pnts.size() != 2) return ERR_FAILURE;
      apex = i;
      uv[0] = uv[1] = 0;
    } else if (!uvs->empty() && apex < 0) {
      uv[0] = putInRange(uv[0], uvs->back()[0], TWO_PI);
    }
    uvs->append(uv);
  }
  if (apex >= 0) (*uvs)[apex][0] = (*uvs)[1 - apex][0];
  if (params) *params = samples;
  return ERR_SUCCESS;
}

}

Err ConeSurf::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                           Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!findStretchToProject(curve, range, ends) || !uvs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::projectCurve");
  if (ends[1] < ends[0]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inverted curve bounds");
  if (dir) {
    if (!projectCrvToUvsInDirection(*this, *curve, ends, dir, tols, uvs, params, isArc, projected)) return ERR_SUCCESS;
    return projectCurveInGeneral(*this, curve, ends, dir, tols, uvs, params, isArc, projected);
  }

  if (projectToNearest(*this, *curve, ends, tols, uvs, params)) return ERR_FAILURE;
  // Two samples are enough for a ruling only: any other line bends as it goes round the cone.
  if (uvs->size() == 2 && std::abs((*uvs)[1][0] - (*uvs)[0][0]) > DOUBLE_EPS)
    return Surface::projectCurve(curve, ends, nullptr, tols, uvs, params, isArc, projected);
  if (GArc const* arc = asCoaxialArc(*curve, DOUBLE_EPS)) {
    if (isArc) *isArc = true;
    if (projected) *projected = fitToCone(*arc, ends, *this, uvs->front()[1]);
    return ERR_SUCCESS;
  }
  if (projected && constructProjectedCurveFromTessellation(curve, ends, this, nullptr, *uvs, nullptr, &tols, projected))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}
