#include "quilts/intersectors/SurfaceQuiltIntersectorRev.h"

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuiltIntersector";

SurfaceQuiltIntersectorRev::SurfaceQuiltIntersectorRev(SurfaceQuiltIntersectorRev&& other) noexcept
    : SurfaceQuiltIntersector(other), m_baseIdx(other.m_baseIdx) {
  for (int span = 0; span < 2; ++span) m_spanDomains[span].swap(other.m_spanDomains[span]);
}

SurfaceQuiltIntersectorRev& SurfaceQuiltIntersectorRev::operator=(SurfaceQuiltIntersectorRev&& other) noexcept {
  SurfaceQuiltIntersector::operator=(other);
  m_baseIdx = other.m_baseIdx;
  for (int span = 0; span < 2; ++span) m_spanDomains[span].swap(other.m_spanDomains[span]);
  return *this;
}

SurfaceQuiltIntersectorRev::~SurfaceQuiltIntersectorRev() = default;

void SurfaceQuiltIntersectorRev::clear() {
  for (OwnerArr<FaceDomainSurfaceIntersection>& domains : m_spanDomains) domains.clear();
  SurfaceQuiltIntersector::clear();
}

static bool isSurfaceOfRotation(Surface const* surface) {
  if (!surface) return false;
  SurfaceType const type = surface->surfaceType();
  return type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF || type == SURF_TYPE_SURFREV;
}

Err SurfaceQuiltIntersectorRev::init(SurfaceQuilt const* quilt, TessEpsCntrl const& epsCntrl, Envelope const* env,
                                     OwnerArr<GNode>* dbgNodes) {
  clear();
  if (setQuilt(quilt, env)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!isSurfaceOfRotation(quilt->getSeedSurface()) || !quilt->isUcompressed()) {
    clear();
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Should not be called for non SurfRev/CylSurf/ConeSurf-based quilts");
  }
  if (quilt->getBaseRange(0, 0) != quilt->getBaseRange(0, 1) ||
      quilt->getBaseRange(1, 0) != quilt->getBaseRange(1, 1)) {
    clear();
    return A_FAIL(ERR_FAILURE, 8, "Badly set quilt? Am I missing something in the structure of surf rev quilts?");
  }
  for (int iv = m_patchRanges[1][0]; iv <= m_patchRanges[1][1]; ++iv) {
    if (makeDomainsOfRow(iv, epsCntrl, dbgNodes)) continue;
    clear();
    return A_FAIL(ERR_FAILURE, 8, "Unexpected failure");
  }
  m_baseIdx = quilt->getBaseRange(1, 0) - getVShift();
  return ERR_SUCCESS;
}

// The base patch may go all around by itself. Closed curves aren't found on a piece that does, so it is cut in halves.
bool SurfaceQuiltIntersectorRev::isBaseWholeTurn() const {
  Arr<double> const& dividers = m_quilt->getDividers(0);
  int const baseColumn = m_quilt->getBaseRange(0, 0);
  return dividers[baseColumn] + TWO_PI - dividers[baseColumn + 1] < DOUBLE_EPS;
}

bool SurfaceQuiltIntersectorRev::makeDomainsOfRow(int iv, TessEpsCntrl const& epsCntrl, OwnerArr<GNode>* dbgNodes) {
  int const baseColumn = m_quilt->getBaseRange(0, 0);
  bool const isBaseRow = iv == m_quilt->getBaseRange(1, 0);
  QuiltPatch const* const patch = m_quilt->getPatchByIndices(baseColumn, iv);
  Surface const* const surface = !patch ? nullptr : isBaseRow ? m_quilt->getSeedSurface() : patch->getSurface();
  if (!surface) return false;

  Arr<double> const &columns = m_quilt->getDividers(0), &rows = m_quilt->getDividers(1);
  double const low = iv == m_patchRanges[1][0] ? m_corners[0][1] : rows[iv];
  double const high = iv == m_patchRanges[1][1] ? m_corners[1][1] : rows[iv + 1];
  double const turnStart = columns[baseColumn];
  double const bounds[3] = {turnStart, isBaseWholeTurn() ? turnStart + PI : columns[baseColumn + 1],
                            turnStart + TWO_PI};
  for (int span = 1; span >= 0; --span) {
    double const box[2][2] = {{bounds[span], low}, {bounds[span + 1], high}};
    Envelope env(box);
    if (!isBaseRow) patch->translateIntoPatchUV(box, env);
    if (dbgNodes) appendBoxSides(*surface, env, *dbgNodes);
    Owner<FaceDomainSurfaceIntersection> domain(
        new FaceDomainSurfaceIntersection(/*pFace=*/nullptr, surface, epsCntrl, FaceBoundaryEnvelope, &env));
    if (!domain->isConstructedOK()) return false;
    m_spanDomains[span].append(std::move(domain));
  }
  return true;
}

Err SurfaceQuiltIntersectorRev::computeIntersection(bool nonBaseOnly, Surface const* surf,
                                                    Arr<GCurve const*> const* extrusionCurves, Plane const* plane,
                                                    OwnerArr<SurfaceQuiltLoop>& loops, double tol,
                                                    bool baseConnectedOnly, bool openOnly, OwnerArr<GNode>*) const {
  Target const target{surf, extrusionCurves, plane};
  if (Err const err = checkRequest(target, openOnly)) return err;
  OwnerArr<SurfaceQuiltLoop> patchLoops;
  bool hasFailed = false;
  for (int row = m_spanDomains[0].size() - 1; row >= 0; --row) {
    for (int span = 1; span >= 0; --span) {
      bool const isBase = row == getBaseIdx() && (span == 0 || isBaseWholeTurn());
      if (isBase && nonBaseOnly) continue;
      OwnerArr<CurveLoop> const found = intersectDomain(*m_spanDomains[span][row], target, hasFailed);
      for (int i = found.size() - 1; i >= 0; --i) {
        // Both halves of a turn find what runs along their common border.
        if (span == 0 && isBaseWholeTurn() && liesOn(*found[i], patchLoops, tol)) continue;
        appendPatchLoop(*found[i], isBase ? -1 : span, isBase ? -1 : row + getVShift(), patchLoops);
      }
    }
  }

  if (hasFailed && patchLoops.empty()) return ERR_FAILURE;  // nothing was found, but not for lack of a curve

  Arr<SniAdjDesc> descs = describeEnds(patchLoops);
  int nIsolated = 0, nDangling = 0;
  for (int i = descs.size() - 1; i >= 0; --i) {
    if (Err const err = joinNearEnds(descs, i, tol)) return err;
    countLooseEnds(descs[i], nIsolated, nDangling);
  }
  return doAggregate(nIsolated, nDangling, baseConnectedOnly, patchLoops, descs, loops) ? ERR_FAILURE : ERR_SUCCESS;
}

// The ends of a loop among themselves, and with those of the loops before it.
Err SurfaceQuiltIntersectorRev::joinNearEnds(Arr<SniAdjDesc>& descs, int i, double tol) {
  auto const& ends = descs[i].m_ends;
  if (vecDist(ends[0].m_endPnt, ends[1].m_endPnt) < tol)
    if (Err const err = joinEnds(descs, i, 0, i, 1)) return err;
  for (int e = 1; e >= 0; --e)
    for (int j = i - 1; j >= 0; --j)
      for (int f = 1; f >= 0; --f)
        if (vecDist(ends[e].m_endPnt, descs[j].m_ends[f].m_endPnt) <= tol)
          if (Err const err = joinEnds(descs, i, e, j, f)) return err;
  return ERR_SUCCESS;
}

void SurfaceQuiltIntersectorRev::dump(ADumpContext& context) const {
  context.printf("SurfaceQuiltIntersectorRev\n");
  if (!m_quilt) return context.printf("   without quilt!!!\n");
  context.changeIndent(6);
  SurfaceQuiltIntersector::dump(context);
  context.changeIndent(-6);
  context.printf("   %d patches in a column, baseIdx=%d\n", m_spanDomains[0].size(), m_baseIdx);
}
