#include "VHLR/silhouettes/GenericSilhouetteGenerator.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "intersection/PntOnEdge.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

// --- Where silhouettes start

namespace {

enum Entry { ENTERS, ALONG_BOUNDARY, LEAVES, UNKNOWN };

// Tells how a direction leads from an end point.
class EntryTest {
 public:
  EntryTest(Face const* face, RootOnEdge const& end, TessEpsCntrl const& tols)
      : m_face(face), m_end(end), m_tols(tols), m_pnt(end.m_pEdge, end.m_param, EdgePnt()) {
    (void)end.m_pEdge->evalUV(end.m_param, &m_pnt.m_edgePnt);
  }

  Err ask(UV const& dir, EntersFaceType* type) const {
    return dirEntersFace(m_face, m_end.m_uv, dir, m_pnt, m_tols, type);
  }

  // Turns the direction into the face. False: neither way leads there, or it can't be told.
  bool turnInside(UV* dir, bool* bothWays) const {
    EntersFaceType type;
    if (ask(*dir, &type)) return false;
    *bothWays = type != EFT_ENTERS && type != EFT_DOES_NOT_ENTER;
    if (type != EFT_DOES_NOT_ENTER) return true;
    *dir = *dir * -1;
    return !ask(*dir, &type) && type != EFT_DOES_NOT_ENTER;
  }

  bool runsAlongEdge(UV const& dir) const {
    EntersFaceType type;
    return !ask(dir, &type) && (type == EFT_ALONG_OUT_EDGE || type == EFT_ALONG_IN_EDGE);
  }

 private:
  Face const* m_face;
  RootOnEdge const& m_end;
  TessEpsCntrl const& m_tols;
  PntOnEdge m_pnt;
};

bool isNullDir(UV const& dir) { return std::abs(dir.u) <= DOUBLE_EPS && std::abs(dir.v) <= DOUBLE_EPS; }

}

Err GenericSilhouetteGenerator::findInitialDirections(Arr<RootOnEdge> const& endPoints,
                                                      Arr<SilStartPoint>* starts) const {
  if (!starts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findInitialDirections.");
  starts->clear();
  if (!m_pFace->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  for (RootOnEdge const& endPoint : endPoints) {
    if (addStartPoints(endPoint, starts)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err GenericSilhouetteGenerator::addStartPoints(RootOnEdge const& endPoint, Arr<SilStartPoint>* starts) const {
  Surface const* const surface = m_pFace->getSurface();
  EntryTest const entry(m_pFace, endPoint, *m_pTessEps);
  SilStartPoint start;
  start.uv = endPoint.m_uv;
  start.onExtraEdge = endPoint.m_mark;
  Err const err = getSilhouetteDirAndCurvature(start.uv, start.dirUV, &start.curvature);
  start.singular = err || surface->isSingularPoint(start.uv);
  bool const hasDir = !err || (err == ERR_NONE_FOUND && !isNullDir(start.dirUV));
  if (hasDir && !start.onExtraEdge && !entry.turnInside(&start.dirUV, &start.bothWays)) return ERR_SUCCESS;
  if (surface->evaluateVec(start.uv, start.dirUV, start.dir3, start.xyz)) return ERR_FAILURE;
  starts->append(start);

  if (!start.onExtraEdge && !start.bothWays) return ERR_SUCCESS;
  start.dirUV = start.dirUV * -1;
  start.dir3 = -start.dir3;
  if (start.onExtraEdge || entry.runsAlongEdge(start.dirUV)) starts->append(start);
  return ERR_SUCCESS;
}

// --- From start to end

namespace {

// Shares of the tolerance, for steps a quarter and a sixteenth as long.
constexpr double SHORTER_STEP_TOLS[] = {1.0 / 16, 1.0 / 256};

bool isSameStart(SilStartPoint const& a, SilStartPoint const& b) {
  return a.uv.u == b.uv.u && a.uv.v == b.uv.v && a.dirUV.u == b.dirUV.u && a.dirUV.v == b.dirUV.v;
}

// Starts with a clear direction first: those that may lead along the boundary are often reached from elsewhere.
int pickStart(Arr<SilStartPoint> const& starts) {
  for (int i = starts.size() - 1; i >= 0; --i) {
    if (!starts[i].singular && !starts[i].bothWays) return i;
  }
  for (int i = 0; i < starts.size(); ++i) {
    if (!starts[i].singular) return i;
  }
  return 0;
}

}

Err GenericSilhouetteGenerator::traceSilhouettes(Arr<RootOnEdge> const& endPoints, OwnerArr<GPolyLine>* polylines,
                                                 Arr<Arr<double[2]>>* uvLoops) {
  polylines->clear();
  if (uvLoops) uvLoops->clear();
  Arr<SilStartPoint> starts;
  bool isStraight = false;
  if (findInitialDirections(endPoints, &starts) || m_pFace->faceHasStraightSilhouettes(&isStraight)) {
    return ERR_FAILURE;
  }
  m_stepTol = m_pTessEps->getTessTol();
  Arr<TracedCurve> curves;
  int const numLost = traceFrom(starts, isStraight, &curves);
  if (numLost > 0) traceInShorterSteps(starts, numLost, &curves);
  for (TracedCurve& curve : curves) {
    for (int i = 0; i < curve.points.size(); ++i) {
      if (curve.points[i].size() > 1) appendPolyline(curve.points[i], curve.uvs[i], polylines, uvLoops);
    }
  }
  return ERR_SUCCESS;
}

int GenericSilhouetteGenerator::traceFrom(Arr<SilStartPoint> starts, bool isStraight, Arr<TracedCurve>* curves) {
  int numLost = 0;
  while (!starts.empty()) {
    int const picked = pickStart(starts);
    TracedCurve curve;
    curve.start = starts[picked];
    starts.remove(picked);
    int endIdx = -1;
    Err const err = isStraight ? traceStraightSilhouette(curve.start, starts, &curve.points, &curve.uvs, &endIdx)
                               : traceSilhouetteCurve(curve.start, starts, &curve.points, &curve.uvs, &endIdx);
    if (err && !curve.start.bothWays && !curve.start.singular) ++numLost;
    if (err || endIdx < 0) continue;
    curve.end = starts[endIdx];
    starts.remove(endIdx);
    curves->append(std::move(curve));
  }
  return numLost;
}

// A long step can hop from one silhouette to another close by. That one's end point is taken then, and a trace from its start
// leads nowhere. The result with the fewest failures stands. Curves between the same two points as before stay as they were, and
// so do those whose ends are free again: short steps may not lead to the end of a long curve.
void GenericSilhouetteGenerator::traceInShorterSteps(Arr<SilStartPoint> const& starts, int numLost,
                                                     Arr<TracedCurve>* curves) {
  Arr<TracedCurve> const first = *curves;
  for (double const share : SHORTER_STEP_TOLS) {
    m_stepTol = m_pTessEps->getTessTol() * share;
    Arr<TracedCurve> again;
    int numLostAgain = traceFrom(starts, /*isStraight=*/false, &again);
    for (TracedCurve& curve : again) {
      auto const isSame = [&](TracedCurve const& other) {
        return isSameStart(curve.start, other.start) && isSameStart(curve.end, other.end);
      };
      auto const found = std::find_if(first.begin(), first.end(), isSame);
      if (found != first.end()) curve = *found;
    }
    for (TracedCurve const& curve : first) {
      auto const sharesEnd = [&](TracedCurve const& other) {
        return isSameStart(curve.start, other.start) || isSameStart(curve.start, other.end) ||
               isSameStart(curve.end, other.start) || isSameStart(curve.end, other.end);
      };
      if (std::any_of(again.begin(), again.end(), sharesEnd)) continue;
      again.append(curve);
      --numLostAgain;
    }
    if (numLostAgain >= numLost) continue;
    numLost = numLostAgain;
    curves->swap(again);
    if (numLost <= 0) return;
  }
}

// To the nearest end point straight ahead.
Err GenericSilhouetteGenerator::traceStraightSilhouette(SilStartPoint const& start, Arr<SilStartPoint> const& starts,
                                                        Arr<Arr<XYZ>>* points, Arr<Arr<double[2]>>* uvs,
                                                        int* endIdx) const {
  if (!points || !uvs) return ERR_BAD_ARGUMENTS;
  points->clear();
  uvs->clear();
  points->extend();
  uvs->extend();
  XYZ startDir = start.dir3;
  (void)startDir.unit();
  *endIdx = -1;
  double nearest = UNSET_DOUBLE;
  for (int i = 0; i < starts.size(); ++i) {
    XYZ toEnd = starts[i].xyz - start.xyz;
    double const dist = toEnd.length();
    if (dist >= nearest || toEnd.unit() || !almostEqual(vecDot(toEnd, startDir), 1)) continue;
    nearest = dist;
    *endIdx = i;
  }
  if (*endIdx < 0) return ERR_SUCCESS;
  SilStartPoint const& end = starts[*endIdx];
  if (m_pViewInfo->viewDependentDetail &&
      m_pViewInfo->getDisplayDistance(start.xyz, end.xyz) < m_pViewInfo->minDisplayDistance) {
    return ERR_SUCCESS;
  }
  double curvature;
  if (m_pViewInfo->convexOnly && !getViewDirNormalCurvature((start.uv + end.uv) * 0.5, &curvature) &&
      curvature > -DOUBLE_EPS) {
    return ERR_SUCCESS;
  }
  for (SilStartPoint const* point : {&start, &end}) {
    points->front().append(point->xyz);
    uvs->front().append(point->uv);
  }
  return ERR_SUCCESS;
}

// --- Directions

Err GenericSilhouetteGenerator::getSilhouetteDirAndCurvature(double const uv[2], double dirUV[2], double* k) const {
  dirUV[0] = dirUV[1] = *k = 0;
  XYZ view;
  if (getViewVecAndFaceData(uv, view, /*xyz=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, /*normal=*/nullptr)) {
    return ERR_FAILURE;
  }
  return findSilhouetteDirAndCurvature(view, uv, dirUV, k);
}

Err GenericSilhouetteGenerator::findSilhouetteDirAndCurvature(double const* view, double const* uv, double* dirUV,
                                                              double* k) const {
  Surface const* const surface = m_pFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  Err const err = surface->findSilhouetteDir(view, uv, dirUV, k);
  if (err && err != ERR_NONE_FOUND) return ERR_FAILURE;
  if (err) *k = UNSET_DOUBLE;
  if (m_pFace->isNormalFlipped()) *k = -*k;
  return err;
}

// --- Parallel views

OrthogonalSilGen::OrthogonalSilGen(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps)
    : GenericSilhouetteGenerator(face, viewInfo, tessEps) {
  if (viewInfo->projectionMethod == ProjectionUnset) {
    A_WARN(8, "Invalid viewInfo for OrthogonalSilGen constructor.");
    return;
  }
  m_valid = vecUnit(viewInfo->viewDir, mViewDir) == ERR_SUCCESS;
}

Err OrthogonalSilGen::getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3],
                                            double (*D2)[2][3], double normal[3]) const {
  if (!m_valid || !uv) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for OrthogonalSilGen::getViewVecAndFaceData.");
  }
  std::copy_n(&mViewDir[0], 3, view);
  if (xyz || D1 || D2 || normal) m_pFace->evaluate(uv, xyz, D1, D2, normal);
  return checkNormal(normal);
}

Err OrthogonalSilGen::getSilhouetteDirAndCurvature(double const uv[2], double dirUV[2], double* k) const {
  dirUV[0] = dirUV[1] = *k = 0;
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid OrthogonalSilGen.");
  return findSilhouetteDirAndCurvature(mViewDir, uv, dirUV, k);
}

// --- Perspective views

PerspectiveSilGen::PerspectiveSilGen(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps)
    : GenericSilhouetteGenerator(face, viewInfo, tessEps), m_eyePoint(viewInfo->eyePoint) {
  if (viewInfo->projectionMethod != ProjectionPerspective) {
    A_WARN(8, "Invalid input for PerspectiveSilGen constructor.");
  }
}

Err PerspectiveSilGen::getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3],
                                             double (*D2)[2][3], double normal[3]) const {
  if (!uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for PerspectiveSilGen::getViewVecAndFaceData.");
  XYZ pnt;
  m_pFace->evaluate(uv, pnt, D1, D2, normal);
  if (xyz) std::copy_n(&pnt[0], 3, xyz);
  if (vecUnit(pnt - m_eyePoint, view)) return ERR_FAILURE;
  return checkNormal(normal);
}
