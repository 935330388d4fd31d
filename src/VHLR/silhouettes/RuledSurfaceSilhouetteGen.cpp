#include <cmath>

#include "VHLR/silhouettes/SimpleSilhouetteGen.h"
#include "basalt/Solvers.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

constexpr double DEFAULT_STEP = 0.01;
constexpr int MIN_STEPS = 10;    // the curvature tells nothing where one bend turns into the other
constexpr int MAX_STEPS = 1000;  // as long as steps follow the curvature alone
constexpr int MAX_BOUNDARY_SAMPLES = 500;

// The cusp of a silhouette, by its stepped parameter.
class FindSilSplit final : public BracketedRoot {
 public:
  explicit FindSilSplit(SimpleSilhouetteGen const* generator)
      : m_pGen(generator), m_dirIdx(generator->getDirIdx()), m_pSurface(generator->getFace()->getSurface()) {}

  Err f(double s, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    *value = 0;
    UV uv, dir;
    uv[m_dirIdx] = s;
    if (m_pGen->solve(s, &uv[1 - m_dirIdx])) return ERR_FAILURE;
    return m_pSurface->findSilhouetteDir(m_pGen->getViewInfo()->viewDir, uv, dir, value) ? ERR_FAILURE : ERR_SUCCESS;
  }

 private:
  SimpleSilhouetteGen const* m_pGen;
  int m_dirIdx;
  Surface const* m_pSurface;
};

}

RuledSurfaceSilhouetteGen::RuledSurfaceSilhouetteGen(Face const* face, SilhouetteViewInfo const* viewInfo,
                                                     TessEpsCntrl const* tessEps, RuledSurf const* surface)
    : SimpleSilhouetteGen(face, viewInfo, /*dirIdx=*/0, tessEps), m_pRuledSurf(surface) {
  A_REQUIRE(surface);
}

Err RuledSurfaceSilhouetteGen::getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3],
                                                     double (*D2)[2][3], double normal[3]) const {
  if (!m_valid || !uv) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurfaceSilhouetteGen::getViewVecAndFaceData.");
  }
  std::copy_n(&m_pViewInfo->viewDir[0], 3, view);
  if (xyz || D1 || D2 || normal) m_pFace->evaluate(uv, xyz, D1, D2, normal);
  return checkNormal(normal);
}

int RuledSurfaceSilhouetteGen::getNumBoundarySamples(Face const*) const {
  if (!m_valid) return A_FAIL(2, 5, "Invalid RuledSurfaceSilhouetteGen.");
  int numSamples = 2;
  for (int i = 0; i < 2; ++i) {
    GCurve const* const profile = m_pRuledSurf->getProfileCurve(i);
    int numPnts;
    if (profile && !profile->getNumTessPnts(TessellationTols(*m_pTessEps), &numPnts)) {
      numSamples = std::max(numSamples, numPnts);
    }
  }
  if (numSamples <= MAX_BOUNDARY_SAMPLES) return numSamples;
  return A_FAIL(MAX_BOUNDARY_SAMPLES, 5,
                "Suspiciously large number of tessellation points for RuledSurface; generating curve may be bad.");
}

// --- The silhouette on one ruling

Err RuledSurfaceSilhouetteGen::evalProfile(int idx, double s, double P[3], double D1[3], double D2[3]) const {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid RuledSurfaceSilhouetteGen.");
  if (GCurve const* const curve = m_pRuledSurf->getProfileCurve(idx)) {
    curve->evaluate(/*normalized=*/true, s, P, D1, D2);
    return ERR_SUCCESS;
  }
  if (D1) vecZero(D1);
  if (D2) vecZero(D2);
  return m_pRuledSurf->getProfilePoint(idx, P) ? ERR_FAILURE : ERR_SUCCESS;
}

// ((C0' + t e) x d) . view = 0, with the ruling d and its derivative e.
Err RuledSurfaceSilhouetteGen::solve(double s, double* t) const {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid RuledSurfaceSilhouetteGen.");
  if (!t) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurfaceSilhouetteGen::solve.");
  XYZ P[2], D1[2];
  for (int i = 0; i < 2; ++i) {
    if (evalProfile(i, s, P[i], D1[i], /*D2=*/nullptr)) return ERR_FAILURE;
  }
  XYZ const d = P[1] - P[0], e = D1[1] - D1[0];
  double const a = vecVolume(e, d, m_pViewInfo->viewDir), b = vecVolume(D1[0], d, m_pViewInfo->viewDir);
  if (std::abs(a) <= DOUBLE_EPS) return ERR_FAILURE;
  *t = -b / a;
  return ERR_SUCCESS;
}

Err RuledSurfaceSilhouetteGen::getUorVStep(double const uv[2], int k, double tol, double* step) {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid RuledSurfaceSilhouetteGen.");
  if (k < 0 || k > 1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurfaceSilhouetteGen::getUorVStep.");
  }
  XYZ P[2], D1[2], D2[2];
  for (int i = 0; i < 2; ++i) {
    if (evalProfile(i, uv[0], P[i], D1[i], D2[i])) return ERR_FAILURE;
  }
  double const t = uv[1];
  XYZ const view = m_pViewInfo->viewDir, d = P[1] - P[0], e = D1[1] - D1[0], f = D2[1] - D2[0];
  // The derivatives of the silhouette function along t and along s.
  double const a = vecVolume(e, d, view);
  double const b = vecVolume(D2[0], d, view) + vecVolume(D1[0], e, view) + t * vecVolume(f, d, view);
  XYZ const tangent = (D1[0] + e * t) * -a + d * b;
  double const speed = tangent.length();
  if (speed < DOUBLE_EPS) return ERR_FAILURE;
  double length, lengthSqr;
  if (getStepLen3d(uv, UV(-a, b), tol, &length, &lengthSqr)) return ERR_FAILURE;
  *step = std::abs(length / speed * (k == 0 ? -a : b));
  return ERR_SUCCESS;
}

// --- From one end point to the other

// Steps the profile parameter from the lower end point to the higher one.
class RuledSurfaceSilhouetteGen::March {
 public:
  March(RuledSurfaceSilhouetteGen* generator, UV const& low, UV const& high, double tol, Arr<Arr<double[2]>>* uvs,
        Arr<Arr<XYZ>>* points)
      : m_generator(generator),
        m_low(low),
        m_high(high),
        m_tol(tol),
        m_range(high.u - low.u),
        m_uvs(uvs),
        m_points(points) {
    openLists();
    m_step = findStep(low);
  }

  double getFirstStep() const { return m_step; }

  void joinStraight() {
    if (m_generator->m_pViewInfo->convexOnly && getCurvature((m_low + m_high) * 0.5) >= -DOUBLE_EPS) return;
    append(m_low);
    append(m_high);
  }

  Err run() {
    double const numSteps = std::ceil(m_range / m_step);
    m_sizeHint = numSteps < MAX_STEPS ? static_cast<int>(numSteps) : MAX_STEPS;
    append(m_low);
    m_curvature = getCurvature(m_low);
    UV uv(m_low.u + m_step, m_low.v);
    for (m_numSteps = 0; m_step > DOUBLE_EPS && uv.u <= m_high.u + DOUBLE_EPS; ++m_numSteps, uv.u += m_step) {
      if (m_generator->solve(uv.u, &uv.v)) {
        m_step = limitStep(m_step);
        continue;
      }
      if (addPoint(uv)) return ERR_FAILURE;
      m_step = findStep(uv);
    }
    return ERR_SUCCESS;
  }

 private:
  double findStep(UV const& uv) const {
    double step;
    if (m_generator->getUorVStep(uv, 0, m_tol, &step)) step = DEFAULT_STEP;
    return std::min({limitStep(step), m_range / MIN_STEPS, m_high.u - uv.u});
  }

  // Where the curvature would ask for ever more points, an even division does.
  double limitStep(double step) const { return m_numSteps < MAX_STEPS ? step : std::max(step, m_range / MAX_STEPS); }

  double getCurvature(UV const& uv) const {
    double curvature;
    (void)m_generator->getViewDirNormalCurvature(uv, &curvature);
    return curvature;
  }

  void openLists() {
    m_uvs->extend();
    m_points->extend();
  }

  void append(UV const& uv) {
    (void)m_generator->appendToSilhouetteSeg(uv, &m_uvs->back(), &m_points->back(), m_sizeHint);
  }

  Err addPoint(UV const& uv) {
    bool const convexOnly = m_generator->m_pViewInfo->convexOnly;
    double const curvature = getCurvature(uv);
    if (std::abs(m_curvature) > DOUBLE_EPS && (m_curvature > 0) != (curvature > 0)) {
      FindSilSplit finder(m_generator);
      UV cusp;
      Err const err = finder.solve(uv.u - m_step, uv.u, &cusp.u);
      if (err && err != ERR_NONE_FOUND) return ERR_FAILURE;
      if (!m_generator->solve(cusp.u, &cusp.v)) {
        if (!convexOnly || m_curvature < -DOUBLE_EPS) append(cusp);
        openLists();
        append(cusp);
      }
    }
    bool const isConcave = m_curvature >= DOUBLE_EPS || curvature >= DOUBLE_EPS;
    if (!convexOnly || !isConcave) append(uv);
    m_curvature = curvature;
    return ERR_SUCCESS;
  }

  RuledSurfaceSilhouetteGen* m_generator;
  UV m_low, m_high;
  double m_tol;
  double m_range;
  Arr<Arr<double[2]>>* m_uvs;
  Arr<Arr<XYZ>>* m_points;
  int m_sizeHint = 2;
  int m_numSteps = 0;
  double m_step = 0;
  double m_curvature = 0;  // along the line of sight, at the last point
};

Err RuledSurfaceSilhouetteGen::traceOneSilhouette(double const uvA[2], double const uvB[2], double tol,
                                                  Arr<Arr<double[2]>>* uvLists, Arr<Arr<XYZ>>* pointLists) {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid RuledSurfaceSilhouetteGen.");
  if (!uvA || !uvB || !uvLists || !pointLists) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurfaceSilhouetteGen::traceOneSilhouette.");
  }
  bool const isAscending = uvA[0] <= uvB[0];
  March march(this, isAscending ? uvA : uvB, isAscending ? uvB : uvA, tol, uvLists, pointLists);
  bool const isOnOneRuling = uvB[0] - uvA[0] < (uvB[1] - uvA[1]) * TENTH_DEGREE;
  if (march.getFirstStep() > DOUBLE_EPS && !isOnOneRuling) return march.run();
  march.joinStraight();
  return ERR_SUCCESS;
}

Err RuledSurfaceSilhouetteGen::traceSilhouettes(Arr<RootOnEdge> const& endPoints, OwnerArr<GPolyLine>* polylines,
                                                Arr<Arr<double[2]>>* uvLoops) {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid RuledSurfaceSilhouetteGen.");
  polylines->clear();
  if (uvLoops) uvLoops->clear();
  if (endPoints.size() < 2) return ERR_SUCCESS;
  if (endPoints.size() % 2 != 0) {
    return A_FAIL(ERR_FAILURE, 5, "RuledSurfaceSilhouetteGen::traceSilhouettes: Odd number of end points.");
  }
  Arr<UV> ends;
  for (RootOnEdge const& end : endPoints) ends.append(end.m_uv);
  std::stable_sort(ends.begin(), ends.end(), [&](UV const& a, UV const& b) { return a[m_dirIdx] < b[m_dirIdx]; });
  Arr<Arr<double[2]>> uvs;
  Arr<Arr<XYZ>> points;
  for (int i = 0; i + 1 < ends.size(); i += 2) {
    double tol;
    if (!findPairTolerance(ends[i], ends[i + 1], &tol)) continue;
    uvs.clear();
    points.clear();
    if (traceOneSilhouette(ends[i], ends[i + 1], tol, &uvs, &points)) continue;
    for (int j = 0; j < points.size(); ++j) {
      if (points[j].size() > 1) appendPolyline(points[j], uvs[j], polylines, uvLoops);
    }
  }
  return ERR_SUCCESS;
}

bool RuledSurfaceSilhouetteGen::findPairTolerance(UV const& uvA, UV const& uvB, double* tol) const {
  *tol = m_pTessEps->getTessTol();
  if (!m_pViewInfo->viewDependentDetail) return true;
  XYZ a, b;
  m_pRuledSurf->evaluate(uvA, a);
  m_pRuledSurf->evaluate(uvB, b);
  if (m_pViewInfo->getDisplayDistance(a, b) < m_pViewInfo->minDisplayDistance) return false;
  // The view is a parallel one, else there would be no view direction.
  double scale = m_pViewInfo->localToPageScale;
  if (scale < DOUBLE_EPS) scale = A_FAIL(1.0, 5, "Invalid localToPageScale.");
  *tol = 0.5 / scale;
  return true;
}
