#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/intersectors/SurfaceQuiltIntersectorGen.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuiltIntersector";

Err SurfaceQuiltIntersectorGen::computeIntersection(bool nonBaseOnly, Surface const* surf,
                                                    Arr<GCurve const*> const* extrusionCurves, Plane const* plane,
                                                    OwnerArr<SurfaceQuiltLoop>& loops, double tol,
                                                    bool baseConnectedOnly, bool openOnly,
                                                    OwnerArr<GNode>* dbgNodes) const {
  Target const target{surf, extrusionCurves, plane};
  if (Err const err = checkRequest(target, openOnly)) return err;
  OwnerArr<SurfaceQuiltLoop> patchLoops, baseLoops;
  bool hasFailed = false;
  if (m_oBaseDomain && !nonBaseOnly) {
    OwnerArr<CurveLoop> const found = intersectDomain(*m_oBaseDomain, target, hasFailed);
    for (int i = found.size() - 1; i >= 0; --i) appendPatchLoop(*found[i], -1, -1, baseLoops);
  }
  for (int iu = m_patchRanges[0][0]; iu <= m_patchRanges[0][1]; ++iu) {
    for (int iv = m_patchRanges[1][0]; iv <= m_patchRanges[1][1]; ++iv) {
      FaceDomainSurfaceIntersection const* const domain = m_patchDomains[getPatchIdx(iu, iv)];
      if (!domain) continue;
      OwnerArr<CurveLoop> const found = intersectDomain(*domain, target, hasFailed);
      for (int i = found.size() - 1; i >= 0; --i) {
        // A curve on the border of the base belongs to the base, where it is one piece along several patches.
        bool const isOfBase =
            runsAlongBase(iu, iv, *found[i], tol) && (nonBaseOnly || liesOn(*found[i], baseLoops, tol));
        if (!isOfBase) appendPatchLoop(*found[i], iu, iv, patchLoops);
      }
    }
  }
  patchLoops.appendAll(std::move(baseLoops));
  if (hasFailed && patchLoops.empty()) return ERR_FAILURE;  // nothing was found, but not for lack of a curve
  if (dbgNodes)
    for (int i = patchLoops.size() - 1; i >= 0; --i) (void)patchLoops[i]->copyWhole(dbgNodes);
  return aggregatePatchLoopsInQuiltLoops(patchLoops, loops, tol, baseConnectedOnly);
}

bool SurfaceQuiltIntersectorGen::runsAlongBase(int iu, int iv, CurveLoop const& loop, double tol) const {
  int const idxs[2] = {iu, iv};
  for (int axis = 0; axis < 2; ++axis) {  // across the shared edge
    int const along = 1 - axis, first = m_quilt->getBaseRange(axis, 0), last = m_quilt->getBaseRange(axis, 1);
    bool const isBeside =
        idxs[along] >= m_quilt->getBaseRange(along, 0) && idxs[along] <= m_quilt->getBaseRange(along, 1);
    if (!isBeside || (idxs[axis] != first - 1 && idxs[axis] != last + 1)) continue;
    XYZ start, end;
    loop.first()->getEnd(0, start);
    loop.last()->getEnd(1, end);
    auto const endsInCorner = [&](int corner) {
      UV uv;
      uv[axis] = m_quilt->getDividers(axis)[idxs[axis] < first ? first : last + 1];
      uv[along] = m_quilt->getDividers(along)[corner];
      XYZ pnt;
      m_quilt->getSeedSurface()->evaluate(uv, pnt);
      return vecDist(start, pnt) < tol || vecDist(end, pnt) < tol;
    };
    return endsInCorner(idxs[along]) && endsInCorner(idxs[along] + 1);
  }
  return false;
}

static bool areInSameCorners(SurfaceQuiltIntersector::SniAdjDesc const& a,
                             SurfaceQuiltIntersector::SniAdjDesc const& b) {
  int const a0 = a.m_ends[0].m_elemId, a1 = a.m_ends[1].m_elemId;
  int const b0 = b.m_ends[0].m_elemId, b1 = b.m_ends[1].m_elemId;
  return (a0 == b0 && a1 == b1) || (a0 == b1 && a1 == b0);
}

// A curve above a divider is found on both sides of it. That of the base patches is kept.
static void markDuplicates(OwnerArr<SurfaceQuiltLoop> const& patchLoops,
                           Arr<SurfaceQuiltIntersector::SniAdjDesc>& descs) {
  auto const runsFromCornerToCorner = [&](int i) {
    return descs[i].m_ends[0].m_endType == SurfaceQuiltIntersector::RegularCorner &&
           descs[i].m_ends[1].m_endType == SurfaceQuiltIntersector::RegularCorner;
  };
  for (int i = descs.size() - 1; i > 0; --i) {
    if (!runsFromCornerToCorner(i)) continue;
    for (int j = i - 1; j >= 0; --j) {
      if (!runsFromCornerToCorner(j) || !areInSameCorners(descs[i], descs[j])) continue;
      bool const isOtherOnBase = patchLoops[j]->getLoopPatchIdxs().front().first < 0;
      descs[isOtherOnBase ? i : j].m_chainIdx = SurfaceQuiltIntersector::DUPLICATE;
      if (isOtherOnBase) break;
    }
  }
}

Err SurfaceQuiltIntersectorGen::aggregatePatchLoopsInQuiltLoops(OwnerArr<SurfaceQuiltLoop>& patchLoops,
                                                                OwnerArr<SurfaceQuiltLoop>& loops, double tol,
                                                                bool baseConnectedOnly) const {
  Arr<SniAdjDesc> descs = describeEnds(patchLoops);
  for (int i = descs.size() - 1; i >= 0; --i) {
    auto& [start, end] = descs[i].m_ends;
    auto const [patchU, patchV] = patchLoops[i]->getLoopPatchIdxs().front();
    if (classifyEndPoints(start.m_endPnt, end.m_endPnt, patchU, patchV, start.m_endType, end.m_endType, start.m_elemId,
                          end.m_elemId, tol))
      A_WARN(8, "Strange, persevering");
  }
  markDuplicates(patchLoops, descs);
  int nIsolated = 0, nDangling = 0;
  for (int i = descs.size() - 1; i >= 0; --i) {
    if (descs[i].m_chainIdx == DUPLICATE) continue;
    if (Err const err = joinKnownEnds(descs, i, tol)) return err;
    countLooseEnds(descs[i], nIsolated, nDangling);
  }
  return doAggregate(nIsolated, nDangling, baseConnectedOnly, patchLoops, descs, loops) ? ERR_FAILURE : ERR_SUCCESS;
}

// The ends of a loop among themselves, and with those of the loops before it on the same corner or bounding curve.
Err SurfaceQuiltIntersectorGen::joinKnownEnds(Arr<SniAdjDesc>& descs, int i, double tol) {
  auto const& ends = descs[i].m_ends;
  if (vecDist(ends[0].m_endPnt, ends[1].m_endPnt) < tol)
    if (Err const err = joinEnds(descs, i, 0, i, 1)) return err;
  for (int e = 1; e >= 0; --e) {
    SniAdjDesc::End const& end = ends[e];
    if (end.m_endType < RegularCorner) continue;
    for (int j = i - 1; j >= 0; --j) {
      if (descs[j].m_chainIdx == DUPLICATE) continue;
      for (int f = 1; f >= 0; --f) {
        SniAdjDesc::End const& other = descs[j].m_ends[f];
        if (other.m_endType != end.m_endType || other.m_elemId != end.m_elemId) continue;
        if (end.m_endType != RegularCorner && vecDist(end.m_endPnt, other.m_endPnt) > tol) continue;
        if (Err const err = joinEnds(descs, i, e, j, f)) return err;
      }
    }
  }
  return ERR_SUCCESS;
}

// The corners and the bounding curves around one patch, or around all base patches.
struct SurfaceQuiltIntersectorGen::EndSites {
  Arr<int> corners;
  Arr<std::pair<EndType, int>> curves;
};

SurfaceQuiltIntersectorGen::EndSites SurfaceQuiltIntersectorGen::findEndSites(int patchU, int patchV) const {
  EndSites sites;
  auto const addCorner = [&](int iu, int iv) {
    int const corner = getCornerIdx(iu, iv);
    if (m_cornerTypes[corner] != NO_CORNER) sites.corners.append(corner);
  };
  auto const addCurve = [&](int axis, int iu, int iv) {
    int const i = getBoundCurveIdx(axis, iu, iv);
    if (i >= 0 && getBoundCurves(axis)[i]) sites.curves.append({axis == 0 ? OnUBoundingCurve : OnVBoundingCurve, i});
  };
  bool const isOnBase = patchU < 0 || patchV < 0 || m_quilt->isBasePatchByIdx(patchU, patchV);
  int const u0 = isOnBase ? m_quilt->getBaseRange(0, 0) : patchU, u1 = isOnBase ? m_quilt->getBaseRange(0, 1) : patchU;
  int const v0 = isOnBase ? m_quilt->getBaseRange(1, 0) : patchV, v1 = isOnBase ? m_quilt->getBaseRange(1, 1) : patchV;
  if (u0 == u1 && v0 == v1) {
    addCorner(u0 + 1, v0 + 1);
    addCorner(u0 + 1, v0);
    addCorner(u0, v0 + 1);
    addCorner(u0, v0);
  } else {
    for (int iu = u0; iu <= u1 + 1; ++iu) {
      addCorner(iu, v0);
      addCorner(iu, v1 + 1);
    }
    for (int iv = v0 + 1; iv <= v1; ++iv) {
      addCorner(u0, iv);
      addCorner(u1 + 1, iv);
    }
  }
  for (int iv = v0; iv <= v1; ++iv) addCurve(0, u0 - 1, iv);
  for (int iu = u0; iu <= u1; ++iu) addCurve(1, iu, v0 - 1);
  for (int iv = v0; iv <= v1; ++iv) addCurve(0, u1, iv);
  for (int iu = u0; iu <= u1; ++iu) addCurve(1, iu, v1);
  return sites;
}

Err SurfaceQuiltIntersectorGen::classifyEndPoints(double const (&pnt0)[3], double const (&pnt1)[3], int patchU,
                                                  int patchV, EndType& type0, EndType& type1, int& id0, int& id1,
                                                  double tol) const {
  type0 = type1 = FreeEnd;
  id0 = id1 = -1;
  if (!m_quilt) return A_FAIL(ERR_FAILURE, 8, "Something is very wrong");
  EndSites const sites = findEndSites(patchU, patchV);
  classifyEnd(sites, pnt1, tol, type1, id1);
  classifyEnd(sites, pnt0, tol, type0, id0);
  return ERR_SUCCESS;
}

void SurfaceQuiltIntersectorGen::classifyEnd(EndSites const& sites, double const* pnt, double tol, EndType& type,
                                             int& id) const {
  for (int i = sites.corners.size() - 1; i >= 0; --i) {
    int const corner = sites.corners[i];
    if (!(vecDist(m_cornerPnts[corner], pnt) < tol)) continue;
    type = m_cornerTypes[corner] == SINGULAR_CORNER ? SingularCorner : RegularCorner;
    id = corner;
    return;
  }

  double best = UNSET_DOUBLE;
  int nearest = -1;
  for (int i = sites.curves.size() - 1; i >= 0; --i) {  // of equally near curves the first one wins
    auto const [curveType, curveIdx] = sites.curves[i];
    XYZ foot;
    double t, dist;
    bool isFound = false;
    if (getBoundCurves(curveType == OnUBoundingCurve ? 0 : 1)[curveIdx]->projectPoint(pnt, foot, &t,
                                                                                      /*normalized=*/true, &dist,
                                                                                      &isFound)) {
      A_WARN(8, "Projection failed. Persevering");
      continue;
    }
    // The ends of the curve are corners.
    if (!isFound || t < DOUBLE_EPS || t > 1 - DOUBLE_EPS || dist > best) continue;
    best = dist;
    nearest = i;
  }
  if (best < tol) std::tie(type, id) = sites.curves[nearest];
}
