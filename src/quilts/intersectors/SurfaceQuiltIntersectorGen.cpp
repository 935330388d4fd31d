#include "quilts/intersectors/SurfaceQuiltIntersectorGen.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"

static char const A_SOURCE[] = "SurfaceQuiltIntersector";

SurfaceQuiltIntersectorGen::SurfaceQuiltIntersectorGen(SurfaceQuiltIntersectorGen&& other) noexcept {
  *this = std::move(other);
}

SurfaceQuiltIntersectorGen& SurfaceQuiltIntersectorGen::operator=(SurfaceQuiltIntersectorGen&& other) noexcept {
  SurfaceQuiltIntersector::operator=(other);
  m_oBaseDomain.swap(other.m_oBaseDomain);
  m_patchDomains.swap(other.m_patchDomains);
  m_cornerPnts.swap(other.m_cornerPnts);
  m_cornerTypes.swap(other.m_cornerTypes);
  m_uBoundCurves.swap(other.m_uBoundCurves);
  m_vBoundCurves.swap(other.m_vBoundCurves);
  return *this;
}

SurfaceQuiltIntersectorGen::~SurfaceQuiltIntersectorGen() = default;

void SurfaceQuiltIntersectorGen::clear() {
  m_oBaseDomain.reset();
  m_patchDomains.clear();
  m_cornerPnts.clear();
  m_cornerTypes.clear();
  m_uBoundCurves.clear();
  m_vBoundCurves.clear();
  SurfaceQuiltIntersector::clear();
}

int SurfaceQuiltIntersectorGen::getNumDividers(int axis) const { return m_quilt->getDividers(axis).size(); }

int SurfaceQuiltIntersectorGen::getBoundCurveIdx(int axis, int iu, int iv) const {
  int const across = axis == 0 ? iu : iv, along = axis == 0 ? iv : iu, numInner = getNumDividers(axis) - 2;
  return across >= 0 && across < numInner ? along * numInner + across : -1;
}

Err SurfaceQuiltIntersectorGen::init(SurfaceQuilt const* quilt, TessEpsCntrl const& epsCntrl, Envelope const* env,
                                     OwnerArr<GNode>* dbgNodes) {
  clear();
  if (setQuilt(quilt, env)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (getNumDividers(0) < 2 || getNumDividers(1) < 2 || !makeBaseDomain(epsCntrl)) {
    clear();
    return ERR_FAILURE;
  }
  makePatchDomains(epsCntrl, dbgNodes);
  makeBoundCurves(0);
  makeBoundCurves(1);
  evaluateCorners();
  return ERR_SUCCESS;
}

// False when it can't be made. There is none for a working box beside the base.
bool SurfaceQuiltIntersectorGen::makeBaseDomain(TessEpsCntrl const& epsCntrl) {
  Envelope base;
  double box[2][2];
  if (m_quilt->setAsBaseEnvelope(base) || base.getCorners(box)) return false;
  for (int axis = 0; axis < 2; ++axis) {
    box[0][axis] = std::max(box[0][axis], m_corners[0][axis]);
    box[1][axis] = std::min(box[1][axis], m_corners[1][axis]);
    if (!(box[0][axis] < box[1][axis])) return true;
  }
  Envelope const env(box);
  m_oBaseDomain.reset(new FaceDomainSurfaceIntersection(/*pFace=*/nullptr, m_quilt->getSeedSurface(), epsCntrl,
                                                        FaceBoundaryEnvelope, &env));
  return m_oBaseDomain->isConstructedOK();
}

bool SurfaceQuiltIntersectorGen::getRange(int axis, int i, double (&range)[2]) const {
  Arr<double> const& dividers = m_quilt->getDividers(axis);
  range[0] = std::max(dividers[i], m_corners[0][axis]);
  range[1] = std::min(dividers[i + 1], m_corners[1][axis]);
  return range[0] + DOUBLE_EPS <= range[1];
}

void SurfaceQuiltIntersectorGen::makePatchDomains(TessEpsCntrl const& epsCntrl, OwnerArr<GNode>* dbgNodes) {
  m_patchDomains.resize((getNumDividers(0) - 1) * (getNumDividers(1) - 1));
  for (int iu = m_patchRanges[0][0]; iu <= m_patchRanges[0][1]; ++iu) {
    double column[2], row[2];
    if (!getRange(0, iu, column)) {
      A_WARN(8, "Strange, persevering");
      continue;
    }
    for (int iv = m_patchRanges[1][0]; iv <= m_patchRanges[1][1]; ++iv) {
      if (m_quilt->isBasePatchByIdx(iu, iv)) continue;
      QuiltPatch const* const patch = m_quilt->getPatchByIndices(iu, iv);
      if (!patch || !patch->hasGeometry()) continue;
      if (SurfaceAdapter const* const adapter = patch->getSurfAdapter()) {
        if (adapter->isKindOf(TriangularCrossSurfAdapter::s_GetARunTimeClass()))
          A_WARN(8, "Time to add a handling of patches with triangular adapters");
        continue;
      }
      if (!getRange(1, iv, row)) {
        A_WARN(8, "Strange, persevering");
        continue;
      }
      double const box[2][2] = {{column[0], row[0]}, {column[1], row[1]}};
      makePatchDomain(iu, iv, box, epsCntrl, dbgNodes);
    }
  }
}

void SurfaceQuiltIntersectorGen::makePatchDomain(int iu, int iv, double const (*box)[2], TessEpsCntrl const& epsCntrl,
                                                 OwnerArr<GNode>* dbgNodes) {
  QuiltPatch const& patch = *m_quilt->getPatchByIndices(iu, iv);
  Surface const& surface = patch.getSurface() ? *patch.getSurface() : *m_quilt->getSeedSurface();
  Envelope env;
  patch.translateIntoPatchUV(box, env);
  if (dbgNodes) appendBoxSides(surface, env, *dbgNodes);
  Owner<FaceDomainSurfaceIntersection> domain(
      new FaceDomainSurfaceIntersection(/*pFace=*/nullptr, &surface, epsCntrl, FaceBoundaryEnvelope, &env));
  if (!domain->isConstructedOK())
    return A_WARN(8, "Did not manage to construct face domain - strange. Trying to persevere");
  m_patchDomains.slot(getPatchIdx(iu, iv)) = std::move(domain);
}

bool SurfaceQuiltIntersectorGen::isPatchIntersected(int iu, int iv) const {
  return m_quilt->isBasePatchByIdx(iu, iv) || m_patchDomains[getPatchIdx(iu, iv)];
}

// Above the dividers between two patches that are both intersected. The patch on the base's side makes the curve.
void SurfaceQuiltIntersectorGen::makeBoundCurves(int axis) {
  int const along = 1 - axis;
  OwnerArr<GCurve>& curves = axis == 0 ? m_uBoundCurves : m_vBoundCurves;
  curves.resize((getNumDividers(axis) - 2) * (getNumDividers(along) - 1));
  for (int i = m_patchRanges[axis][0]; i < m_patchRanges[axis][1]; ++i) {
    for (int j = m_patchRanges[along][0]; j <= m_patchRanges[along][1]; ++j) {
      int below[2], above[2];
      below[axis] = i;
      above[axis] = i + 1;
      below[along] = above[along] = j;
      if (!isPatchIntersected(below[0], below[1]) || !isPatchIntersected(above[0], above[1])) continue;
      int const(&maker)[2] = i < m_quilt->getBaseRange(axis, 0) ? above : below;
      QuiltPatch const* const patch = m_quilt->getPatchByIndices(maker[0], maker[1]);
      double range[2];
      (void)getRange(along, j, range);
      Owner<GCurve>& curve = curves.slot(getBoundCurveIdx(axis, below[0], below[1]));
      if (!patch || patch->createIsoParametricCurve(curve, m_quilt->getSeedSurface(), along, range[0], range[1],
                                                    m_quilt->getDividers(axis)[i + 1], /*flipped=*/nullptr)) {
        A_WARN(8, "Interesting but unexpected");
        curve.reset();
      }
    }
  }
}

void SurfaceQuiltIntersectorGen::evaluateCorners() {
  int const numCorners = getNumDividers(0) * getNumDividers(1);
  m_cornerPnts.resize(numCorners);
  m_cornerTypes.resize(numCorners);
  for (int iu = m_patchRanges[0][0]; iu <= m_patchRanges[0][1] + 1; ++iu) {
    for (int iv = m_patchRanges[1][0]; iv <= m_patchRanges[1][1] + 1; ++iv) {
      UV uv(m_quilt->getDividers(0)[iu], m_quilt->getDividers(1)[iv]);
      for (int axis = 0; axis < 2; ++axis) uv[axis] = std::clamp(uv[axis], m_corners[0][axis], m_corners[1][axis]);
      int const corner = getCornerIdx(iu, iv);
      int singulId = NO_SINGULARITY;
      XYZ pnt;
      Err const err = m_quilt->evaluateUVq(uv, pnt, singulId, /*normal=*/nullptr, /*approximateNormal=*/false);
      if (err == ERR_NO_SINGLE_POINT) continue;
      if (err && !(err == ERR_SINGULAR && singulId != NO_SINGULARITY)) {
        A_WARN(8, "Strange, persevering");
        continue;
      }
      vecScale(pnt, 1, m_cornerPnts[corner]);
      m_cornerTypes[corner] = singulId == NO_SINGULARITY ? REGULAR_CORNER : SINGULAR_CORNER;
    }
  }
}
