#include "quilts/patches/TriangularCrossSurfAdapter.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceQuilt";

A_CLASS(TriangularCrossSurfAdapter,
        ADDTable{8,
                 1,
                 {A_FIELD(TriangularCrossSurfAdapter, m_uvO), A_FIELD(TriangularCrossSurfAdapter, m_uvU),
                  A_FIELD(TriangularCrossSurfAdapter, m_uvV)}})

// The singular places of the square.
enum PlaceIndex { NO_PLACE = -1, SIDE_AT_U = 0, SIDE_AT_V = 1, OPEN_CORNER = 2 };

constexpr double UPPER_END = 1 - DOUBLE_EPS;

static bool isAtZero(double coordinate) { return coordinate < DOUBLE_EPS; }
static bool isAtOne(double coordinate) { return coordinate > UPPER_END; }
static bool isInSquare(double const* uv) {
  for (int i = 0; i < 2; ++i)
    if (!(uv[i] >= -DOUBLE_EPS && uv[i] <= 1 + DOUBLE_EPS)) return false;
  return true;
}

static UV interpolate(UV const& from, UV const& to, double t) { return from * (1 - t) + to * t; }

TriangularCrossSurfAdapter::TriangularCrossSurfAdapter(double const* uvO, double const* uvU, double const* uvV) {
  UV const o = uvO ? UV(uvO) : UV();
  UV u = o + UV(1, 0), v = o + UV(0, 1);
  if (!uvO || !uvU || !uvV)
    A_WARN(8, "Abused by bad arguments");
  else if (vecAlmostEqual2d(uvO, uvU) || vecAlmostEqual2d(uvO, uvV) || vecAlmostEqual2d(uvU, uvV))
    A_WARN(8, "Attempt to contruct a degenerate TriangularCrossSurfAdapter");
  else {
    u = uvU;
    v = uvV;
  }
  for (int i = 0; i < 2; ++i) {
    m_uvO[i] = o[i];
    m_uvU[i] = u[i];
    m_uvV[i] = v[i];
  }
}

SurfaceAdapter* TriangularCrossSurfAdapter::copy() const { return new TriangularCrossSurfAdapter(m_uvO, m_uvU, m_uvV); }

int TriangularCrossSurfAdapter::getTotalSingulNumber(SingularityType type) const {
  switch (type) {
    case POINT_SINGULARITY:
      return 2;
    case SEGMENT_SINGULARITY:
      return 1;
    default:
      return A_FAIL(0, 8, "Unexpected parameter");
  }
}

Err TriangularCrossSurfAdapter::evaluateUVa(Surface const* seed, double const* uv, double* pnt, double* normal,
                                            SingularityType* type, int* index) const {
  if (!surfaceCast<Plane>(seed) || !uv || !pnt) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!isInSquare(uv)) return A_FAIL(ERR_OUTSIDE, 8, "Should not be called for such uv-coordinates");

  UV const o = m_uvO, u = m_uvU, v = m_uvV;
  double const a = uv[0], b = uv[1];
  UV image;
  bool isFound = true;
  SingularityType placeType = NOT_SINGULAR;
  int place = NO_PLACE;
  if (isAtOne(a) && isAtOne(b)) {
    image = interpolate(u, v, 0.5);
    placeType = SEGMENT_SINGULARITY;
    place = OPEN_CORNER;
  } else if (isAtOne(a)) {
    image = u;
    placeType = POINT_SINGULARITY;
    place = SIDE_AT_U;
  } else if (isAtOne(b)) {
    image = v;
    placeType = POINT_SINGULARITY;
    place = SIDE_AT_V;
  } else if (isAtZero(a)) {
    image = isAtZero(b) ? o : interpolate(o, v, b);
  } else if (isAtZero(b)) {
    image = interpolate(o, u, a);
  } else {
    // Lines of constant a run straight to V, lines of constant b to U.
    isFound = linesIntersect2d(v, interpolate(o, u, a) - v, u, interpolate(o, v, b) - u, image);
  }
  if (type) *type = placeType;
  if (index) *index = place;
  if (!isFound) {
    return A_FAIL(ERR_FAILURE, 8, "TriangularPlanarCrossedSurf::evaluate() - something is very wrong with its logic");
  }
  seed->evaluate(image, pnt, nullptr, nullptr, normal);
  return placeType == NOT_SINGULAR ? ERR_SUCCESS : ERR_SINGULAR;
}

namespace {

// What a point of the plane is in the square.
struct PlaceInSquare {
  Err err = ERR_SUCCESS;
  UV uv;
  UV image;  // the place moved onto a side or a corner of the triangle that it lies on
  SurfaceAdapter::SingularityType type = SurfaceAdapter::NOT_SINGULAR;
  int index = NO_PLACE;
};

bool coincide(UV const& p, UV const& q) { return std::abs(p.u - q.u) < DOUBLE_EPS && std::abs(p.v - q.v) < DOUBLE_EPS; }

// Ends: U and V, the far ends of the sides on which a and b run.
PlaceInSquare invert(UV const& o, UV const (&ends)[2], UV const& image) {
  if (coincide(image, o)) return {ERR_SUCCESS, {0, 0}, o};
  if (coincide(image, ends[0])) return {ERR_SINGULAR, {1, 0}, ends[0], SurfaceAdapter::POINT_SINGULARITY, SIDE_AT_U};
  if (coincide(image, ends[1])) return {ERR_SINGULAR, {0, 1}, ends[1], SurfaceAdapter::POINT_SINGULARITY, SIDE_AT_V};

  double t, dist;
  for (int k = 1; k >= 0; --k) {
    projectPointToLine2d(image, o, ends[k] - o, &t, &dist);
    if (!(dist < DOUBLE_EPS)) continue;
    if (!(t >= 0 && t <= 1)) return {ERR_OUTSIDE, {}, {}};
    PlaceInSquare place{ERR_SUCCESS, {0, 0}, interpolate(o, ends[k], t)};
    place.uv[k] = t;
    return place;
  }
  projectPointToLine2d(image, ends[0], ends[1] - ends[0], &t, &dist);
  if (dist < DOUBLE_EPS) {
    if (!(t >= 0 && t <= 1)) return {ERR_OUTSIDE, {}, {}};
    return {ERR_NO_SINGLE_POINT, {1, 1}, image, SurfaceAdapter::SEGMENT_SINGULARITY, OPEN_CORNER};
  }

  PlaceInSquare place{ERR_SUCCESS, {0, 0}, image};
  for (int k = 1; k >= 0; --k) {
    UV onSide;
    if (!linesIntersect2d(o, ends[k] - o, image, ends[1 - k] - image, onSide)) return {ERR_OUTSIDE, {}, {}};
    double const length = vecDist2d(ends[k], o);
    place.uv[k] = vecDist2d(onSide, o) / length;
    if (!(place.uv[k] <= 1 && vecDist2d(ends[k], onSide) / length <= 1)) return {ERR_OUTSIDE, {}, {}};
  }
  return place;
}

}

Err TriangularCrossSurfAdapter::projectPntToSurf(Surface const* seed, double const* pnt, double* uv, double* pntOnSurf,
                                                 double* dist, SingularityType* type, int* index) const {
  if (!surfaceCast<Plane>(seed) || !pnt || (!uv && !pntOnSurf))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (type) *type = NOT_SINGULAR;
  if (index) *index = NO_PLACE;
  UV image;
  if (seed->projectPntToSurf(pnt, image, dist))
    return A_FAIL(ERR_FAILURE, 8, "Unexpected, projection on plane should never fail");

  PlaceInSquare const place = invert(m_uvO, {UV(m_uvU), UV(m_uvV)}, image);
  bool const isOutside = place.err == ERR_OUTSIDE;
  if (pntOnSurf) seed->evaluate(isOutside ? image : place.image, pntOnSurf);
  if (isOutside) return ERR_OUTSIDE;
  if (uv) {
    uv[0] = place.uv.u;
    uv[1] = place.uv.v;
  }
  if (type) *type = place.type;
  if (index) *index = place.index;
  return place.err;
}

Err TriangularCrossSurfAdapter::computeApproximateDeriv(Surface const* seed, double const* uv,
                                                        double (*derivs)[3]) const {
  constexpr double STEP = 1e-5;
  if (!surfaceCast<Plane>(seed) || !uv || !derivs) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input");
  if (!isInSquare(uv)) return ERR_OUTSIDE;
  XYZ pnt;
  (void)evaluateUVa(seed, uv, pnt, nullptr, nullptr, nullptr);  // singular places have points too
  for (int i = 0; i < 2; ++i) {
    double const h = uv[i] < 1 - STEP ? STEP : -STEP;
    UV near = uv;
    near[i] += h;
    XYZ nearPnt;
    (void)evaluateUVa(seed, near, nearPnt, nullptr, nullptr, nullptr);
    vecScale(nearPnt - pnt, 1 / h, derivs[i]);
  }
  return ERR_SUCCESS;
}

void TriangularCrossSurfAdapter::dumpSurfaceAdapter(ADumpContext& context, Surface const* seed) const {
  double const *const o = getUvO(), *const u = getUvU(), *const v = getUvV();
  context.printf("TriangularCrossSurfAdapter...\n");
  if (!seed) {
    context.printf("   shared  end=<%.3f %.2f>\n", o[0], o[1]);
    context.printf("   U-curve end=<%.2f %.2f>\n", u[0], u[1]);
    return context.printf("   V-curve end=<%.2f %.2f>\n", v[0], v[1]);
  }
  XYZ pntO, pntU, pntV;
  seed->evaluate(o, pntO);
  seed->evaluate(u, pntU);
  seed->evaluate(v, pntV);
  context.printf("   shared  end=<%.3f %.2f> or <%.2f %.2f %.2f>\n", o[0], o[1], pntO.x, pntO.y, pntO.z);
  context.printf("   U-curve end=<%.2f %.2f> or <%.2f %.2f %.2f>. length=%.2f\n", u[0], u[1], pntU.x, pntU.y, pntU.z,
                 vecDist(pntU, pntO));
  context.printf("   V-curve end=<%.2f %.2f> or <%.2f %.2f %.2f>. length=%.2f\n", v[0], v[1], pntV.x, pntV.y, pntV.z,
                 vecDist(pntV, pntO));
  context.printf("   dist between curve ends%.2f\n", vecDist(pntU, pntV));
}
