#include "quilts/intersectors/SurfaceQuiltIntersector.h"

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuilt";

SurfaceQuiltIntersector::~SurfaceQuiltIntersector() = default;

bool SurfaceQuiltIntersector::isSet() const { return m_quilt != nullptr; }

void SurfaceQuiltIntersector::clear() {
  m_quilt = nullptr;
  for (double* corner : m_corners) corner[0] = corner[1] = 0;
  for (int* range : m_patchRanges) {
    range[0] = 1;
    range[1] = 0;
  }
}

void SurfaceQuiltIntersector::getCorners(double (*corners)[2]) const {
  if (!corners) return A_WARN(8, "Abused by bad arguments");
  for (int i = 0; i < 2; ++i)
    for (int axis = 0; axis < 2; ++axis) corners[i][axis] = m_corners[i][axis];
}

Err SurfaceQuiltIntersector::setQuilt(SurfaceQuilt const* quilt, Envelope const* env) {
  clear();
  if (!quilt || !quilt->isSet()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!setAxis(1, *quilt, env) || !setAxis(0, *quilt, env)) {
    A_WARN(8, "Abused by bad arguments or troubled in other mysterious ways");
    clear();
    return ERR_FAILURE;
  }
  m_quilt = quilt;
  return ERR_SUCCESS;
}

bool SurfaceQuiltIntersector::setAxis(int axis, SurfaceQuilt const& quilt, Envelope const* env) {
  Arr<double> const& dividers = quilt.getDividers(axis);
  int& first = m_patchRanges[axis][0];
  int& last = m_patchRanges[axis][1];
  double& low = m_corners[0][axis];
  double& high = m_corners[1][axis];
  if (quilt.getPatchIdxsWithGeomRange(axis, first, last)) return false;
  low = dividers[first];
  high = dividers[last + 1];
  if (!env) return true;

  double const envLow = (*env)[0][axis], envHigh = (*env)[1][axis];
  int a, b;
  if (quilt.getPatchIdxsForUvRange(axis, envLow, envHigh, a, b)) return false;
  if (a >= first) {
    first = a;
    low = std::max(dividers[a], envLow);
  }
  if (b <= last) {
    last = b;
    high = std::min(dividers[b + 1], envHigh);
  }
  return first <= last && high > low + DOUBLE_EPS;
}

Err SurfaceQuiltIntersector::findNonBaseIntersection(Surface const* surf, Arr<GCurve const*> const* extrusionCurves,
                                                     Plane const* plane, OwnerArr<SurfaceQuiltLoop>& loops,
                                                     OwnerArr<GNode>* dbgNodes) const {
  if (Err const err = computeIntersection(/*nonBaseOnly=*/true, surf, extrusionCurves, plane, loops,
                                          TessEpsCntrl().getVertexEps(), /*baseConnectedOnly=*/false,
                                          /*openOnly=*/true, dbgNodes))
    return err;
  for (int i = loops.size() - 1; i >= 0; --i)
    if (!loops[i]->isOpen()) loops.remove(i);
  return ERR_SUCCESS;
}

Err SurfaceQuiltIntersector::checkRequest(Target const& target, bool openOnly) const {
  if (!openOnly) return A_FAIL(ERR_FAILURE, 8, "This mode is not currently supported");
  bool const isSurface = target.surf && !target.extrusionCurves && !target.plane;
  bool const isExtrusion = !target.surf && target.extrusionCurves && target.plane;
  if (!isSurface && !isExtrusion)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "You have to decide whether you are trying to find intersection with a surface or with a polycurve");
  return isSet() ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Intersector is not set properly - failing");
}

OwnerArr<CurveLoop> SurfaceQuiltIntersector::intersectDomain(FaceDomainSurfaceIntersection const& domain,
                                                             Target const& target, bool& hasFailed) {
  OwnerArr<CurveLoop> loops;
  Arr<PolycurveParam[2]> params;
  Err const err = target.surf ? domain.computeIntersection(*target.surf, loops, /*openOnly=*/true, /*trimToFace=*/false,
                                                           /*omitTouchingPnts=*/false)
                              : domain.computeIntersectionWithPolyCurveExtrusion(*target.extrusionCurves, *target.plane,
                                                                                 loops, params,
                                                                                 /*openOnly=*/true, /*ignored=*/false);
  if (err) {
    hasFailed = true;
    A_WARN(8, "Failed to find an intersection with a face domain. Persevring");
    return {};
  }
  for (int i = loops.size() - 1; i >= 0; --i) {
    if (loops[i] && loops[i]->first() && loops[i]->last()) continue;
    A_WARN(8, "Most strange");
    loops.remove(i);
  }
  return loops;
}

void SurfaceQuiltIntersector::appendPatchLoop(CurveLoop& found, int patchU, int patchV,
                                              OwnerArr<SurfaceQuiltLoop>& patchLoops) {
  OwnerArr<GCurve> curves;
  found.relinquishCurves(curves);
  patchLoops.append(new SurfaceQuiltLoop);
  SurfaceQuiltLoop& loop = *patchLoops[patchLoops.size() - 1];
  for (int i = 0; i < curves.size(); ++i) loop.append(std::move(curves.slot(i)), {patchU, patchV});
}

bool SurfaceQuiltIntersector::liesOn(CurveLoop const& found, OwnerArr<SurfaceQuiltLoop> const& loops, double tol) {
  for (int i = 0; i < loops.size(); ++i) {
    auto const isOnLoop = [&](double t) {
      XYZ pnt, foot;
      found.first()->evaluate(/*normalized=*/true, t, pnt);
      PolycurveParam place;
      double dist;
      constexpr int ANY = QuiltPatchCurve::ANY_PATCH;
      return !loops[i]->projectPointOnLoop(pnt, foot, place, &dist, ANY, ANY, /*quilt=*/nullptr) && dist < tol;
    };
    if (isOnLoop(0.5) && isOnLoop(0.25)) return true;  // one place alone may be a crossing
  }
  return false;
}

Arr<SurfaceQuiltIntersector::SniAdjDesc> SurfaceQuiltIntersector::describeEnds(
    OwnerArr<SurfaceQuiltLoop> const& patchLoops) {
  Arr<SniAdjDesc> descs(patchLoops.size());
  for (int i = 0; i < descs.size(); ++i) {
    OwnerArr<GCurve> const& curves = patchLoops[i]->getCurves();
    curves[0]->getEnd(0, descs[i].m_ends[0].m_endPnt);
    curves[curves.size() - 1]->getEnd(1, descs[i].m_ends[1].m_endPnt);
  }
  return descs;
}

Err SurfaceQuiltIntersector::joinEnds(Arr<SniAdjDesc>& descs, int loop1, int end1, int loop2, int end2) {
  SniAdjDesc::End &a = descs[loop1].m_ends[end1], &b = descs[loop2].m_ends[end2];
  if (a.m_adjLoop != -1 || b.m_adjLoop != -1)
    return A_FAIL(ERR_FAILURE, 8,
                  "Patch curve chains forms a forrest. Not necessarily illegal - at least, due to the singularity "
                  "points - but still carrently not handled. Failing");
  a.m_adjLoop = loop2;
  a.m_adjEnd = end2;
  b.m_adjLoop = loop1;
  b.m_adjEnd = end1;
  return ERR_SUCCESS;
}

void SurfaceQuiltIntersector::countLooseEnds(SniAdjDesc const& desc, int& nIsolated, int& nDangling) {
  bool const isStartLoose = desc.m_ends[0].m_adjLoop == -1, isEndLoose = desc.m_ends[1].m_adjLoop == -1;
  if (isStartLoose && isEndLoose)
    ++nIsolated;
  else if (isStartLoose || isEndLoose)
    ++nDangling;
}

void SurfaceQuiltIntersector::appendBoxSides(Surface const& surface, Envelope const& box, OwnerArr<GNode>& nodes) {
  for (int varIdx = 1; varIdx >= 0; --varIdx) {
    for (int side = 1; side >= 0; --side) {
      Owner<GCurve> curve;
      if (surface.createIsoparametricCurve(varIdx, box[0][varIdx], box[1][varIdx], box[side][1 - varIdx], &curve) ||
          !curve)
        A_WARN(8, "Strange");
      else
        nodes.append(std::move(curve));
    }
  }
}

void SurfaceQuiltIntersector::dump(ADumpContext& context) const {
  context.printf("SurfaceQuiltIntersector with quilt:\n");
  context.printf("   patch ranges 0=<%d %d> and 1=<%d %d>, corners <%.3f %.3f> - <%.3f %.3f>\n", m_patchRanges[0][0],
                 m_patchRanges[0][1], m_patchRanges[1][0], m_patchRanges[1][1], m_corners[0][0], m_corners[0][1],
                 m_corners[1][0], m_corners[1][1]);
}
