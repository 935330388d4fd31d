/*
 * Intersects lines with surfaces, and polylines with planes. Both members of SurfaceHits fill
 * three parallel arrays, so one index picks the uv, the parameter and the point of a hit.
 * findNearestSurfaceHit gathers hits with find and then filters them by the normal of the face.
 * findPlaneCrossings works on its own and yields parameters of the polyline.
 */
#include "VHLR/quadtree/faces/SurfaceHits.h"

#include "basalt/Geometry.h"
#include "basalt/geometry/SignOf.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

bool SurfaceHits::find(Surface const* surface, GLine const& line, bool bounded, bool normalized) {
  Err err = ERR_SUCCESS;
  CompareSetResult const result =
      intersectSurfWithCurve(surface, &line, bounded, normalized, &m_uvs, &m_params, &m_pnts, &err);
  return result == CSR_POINTS && !err && size() > 0;
}

bool SurfaceHits::findEnds(Surface const* surface, double const start[3], double const end[3], double tol) {
  m_uvs.clear();
  m_params.clear();
  m_pnts.clear();
  for (int i : {0, 1}) {
    double uv[2], dist;
    // A nonzero code from the projection skips this end. The negated comparison also turns away a
    // distance that is not a number.
    if (surface->projectPntToSurf(i == 0 ? start : end, uv, &dist) || !(dist < tol)) continue;
    XYZ pnt;
    surface->evaluate(uv, pnt);
    m_params.append(i);
    m_uvs.append(uv);
    m_pnts.append(pnt);
  }
  return size() > 0;
}

Err findNearestSurfaceHit(double const pnt[3], double const dir[3], double hit[3], double* uv, Face const* face,
                          double const towards[3], bool flip) {
  SurfaceHits hits;
  GLine const line(/*bounded=*/false, pnt, dir);
  if (!hits.find(face->getSurface(), line, /*bounded=*/false, /*normalized=*/false)) return ERR_FAILURE;
  int best = -1;
  for (int i = 0; i < hits.size(); ++i) {
    XYZ normal;
    face->evaluate(hits.m_uvs[i], nullptr, nullptr, nullptr, normal);
    double const agreement = vecDot(normal, towards) * (flip ? -1 : 1);
    // The smallest parameter wins, negative ones included: of two agreeing hits at -5 and 2, the
    // one at -5 is taken.
    double const nearest = best < 0 ? 1e30 : hits.m_params[best];
    if (agreement > -DOUBLE_EPS && hits.m_params[i] < nearest) best = i;
  }
  if (best < 0) return ERR_FAILURE;
  std::copy_n(hits.m_pnts[best], 3, hit);
  if (uv) std::copy_n(hits.m_uvs[best], 2, uv);
  return ERR_SUCCESS;
}

void findPlaneCrossings(Arr<double[3]> const& pnts, double const planePnt[3], double const planeNormal[3],
                        Arr<double>& params) {
  auto const getHeight = [&](int i) { return vecDot(XYZ(pnts[i]) - XYZ(planePnt), planeNormal); };
  int const numSegments = pnts.size() - 1;
  double before = numSegments > 0 ? getHeight(0) : 0;
  for (int i = 1; i <= numSegments; ++i) {
    double const height = getHeight(i);
    int const sideBefore = signOf(before, DOUBLE_EPS);
    // A vertex on the plane is recorded by the segment that starts there, not by the one that ends
    // there, so it isn't counted twice. Each segment has an equal share of the range: heights 3,
    // -1, -1 give (3 / 4 + 0) / 2 = 0.375.
    if (sideBefore == 0)
      params.append(double(i - 1) / numSegments);
    else if (signOf(height, DOUBLE_EPS) == -sideBefore)
      params.append((before / (before - height) + i - 1) / numSegments);
    before = height;
  }
}
