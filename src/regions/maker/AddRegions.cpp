// How regions and bubbles enter the maker. All their curves are registered as seeds, by which those of the results can be
// traced back. A failure leaves the seeds that are registered by then.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Timers.h"
#include "curves/projection/CurveProjection.h"
#include "regions/loops/PlanarCurveEnvelope.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

int64_t s_addRegion = 0, s_addRegion__Count = 0;

// A curve that lies parallel to the plane goes onto it.
static Err moveOntoPlane(GCurve& curve, XYZ const& pntOnCurve, Plane const& plane, XYZ const& normal) {
  XYZ toPlane;
  vecDecompose(plane.getOrigin() - pntOnCurve, normal, toPlane);
  return toPlane.isZero() ? ERR_SUCCESS : curve.move(toPlane);
}

Err RegionMaker::addRegion(OwnerArr<CurveLoop> const& loops, HostOrLinkElementId elemId, bool keepCurveTypes,
                           int& curveCounter) {
  { TimeAccumulator const calls(s_addRegion, s_addRegion__Count, DebugModes::RoomAlgorithmTimer.isSet()); }
  Owner<LoopRegion> region(new LoopRegion(m_plane));
  for (int i = 0; i < loops.size(); ++i) {
    if (!loops[i]) {
      A_WARN(8, "Why do you pass missing loops");
      continue;
    }
    Owner<CurveLoop> loop = loops[i]->copy(/*keepTags=*/true);
    if (!loop) return ERR_FAILURE;
    if (Err const err = region->addLoop(std::move(loop))) return err;
  }
  if (region->numLoops() == 0) return ERR_SUCCESS;

  for (int i = 0; i < region->numLoops(); ++i) {
    for (Owner<GCurve> const& curve : region->getLoop(i)->getCurves()) {
      if (!curve) return ERR_FAILURE;
      if (Err const err = registerBoundaryCurve(*curve, elemId, keepCurveTypes, curveCounter)) return err;
    }
  }
  return acquireLoopRegion(region.release(), nullptr) ? ERR_SUCCESS : ERR_FAILURE;
}

Err RegionMaker::registerBoundaryCurve(GCurve& curve, HostOrLinkElementId elemId, bool keepCurveType,
                                       int& curveCounter) {
  RegionCurveType type = RCT_RIGHT_SIDE;
  if (keepCurveType) {
    if (curve.getTag() < 0 || curve.getTag() >= NUM_REGION_CURVE_TYPES)
      return A_FAIL(ERR_FAILURE, 8, "Invalid curve tag for setting RegionCurveType.");
    type = RegionCurveType(curve.getTag());
  }
  int const seedIndex = m_ggen.acquireSeedCurve(curve.copy().release(), 0, elemId, curveCounter++);
  setSeedEnvelope(seedIndex, curve);
  curve.setTag(seedIndex);
  (void)m_ggen.updateForRegionCurve(&curve, seedIndex, type);
  return ERR_SUCCESS;
}

void RegionMaker::setSeedEnvelope(int seedIndex, GCurve const& curve) {
  Envelope envelope;
  if (!computePlanarCurveEnvelope(&curve, envelope, &m_plane)) m_ggen.updateSeedEnvelope(seedIndex, envelope);
}

Err RegionMaker::addBubble(CurveLoop const& seedLoop, double offset, HostOrLinkElementId elemId, int& curveCounter) {
  { TimeAccumulator const calls(s_addRegion, s_addRegion__Count, DebugModes::RoomAlgorithmTimer.isSet()); }
  if (seedLoop.numCurves() == 0) return A_FAIL(ERR_SUCCESS, 8, "Empty seedLoop.");
  if (!seedLoop.isContinuousWithinTolerance(DOUBLE_EPS, ValidateIfClosed)) return ERR_FAILURE;
  bool hasCurve = false;
  for (Owner<GCurve> const& curve : seedLoop.getCurves()) {
    if (!curve) {
      A_WARN(8, "Null curve in seed loop?");
      continue;
    }
    if (Err const err = addBubbleAround(*curve, offset, elemId, curveCounter)) return err;
    hasCurve = true;
  }
  if (!hasCurve) A_WARN(8, "Did not find any good seed curves for this loop region");
  return ERR_SUCCESS;
}

Err RegionMaker::addBubbleAround(GCurve const& curve, double offset, HostOrLinkElementId elemId, int& curveCounter) {
  int dimension;
  XYZ origin;
  double dirs[3][3];
  if (curve.findAffineSpan(&dimension, origin, dirs))
    return A_FAIL(ERR_FAILURE, 8, "Failed to compute affine span for seed curve.");
  if (dimension > 2) return A_FAIL(ERR_FAILURE, 8, "Trying to add non-planar curve to LoopRegion.");
  Owner<GCurve> copy = curve.copy();
  if (!copy) return ERR_FAILURE;
  if (Err const err = moveOntoPlane(*copy, origin, m_plane, m_planeNorm)) return err;
  GCurve const* const seed = copy.get();
  setSeedEnvelope(m_ggen.acquireSeedCurve(copy.release(), offset, elemId, curveCounter++), *seed);

  Owner<LoopRegion> region(new LoopRegion(m_plane));
  Arr<GCurve const*> seeds;
  seeds.append(seed);
  if (Err const err = inflateSeedCurves(seeds, offset, *region)) return A_FAIL(err, 8, "Failed to inflate seeds");
  return acquireLoopRegion(region.release(), &seeds) ? ERR_SUCCESS : ERR_FAILURE;
}

static void removeDegenerateCurves(LoopRegion& region) {
  for (int i = 0; i < region.numLoops(); ++i) {
    for (int j = region.getLoop(i)->numCurves() - 1; j >= 0; --j) {
      GCurve const* const curve = region.getLoop(i)->getCurves()[j].get();
      if (curve && curve->isDegenerate(DOUBLE_EPS)) region.getLoopFW(i)->removeCurveFromLoop(curve);
    }
  }
}

LoopRegionRec* RegionMaker::acquireLoopRegion(LoopRegion* region, Arr<GCurve const*>* seedCurves) {
  if (!region) return nullptr;
  Owner<LoopRegion> owned(region);
  removeDegenerateCurves(*region);
  if (!region->isValid()) return A_FAIL(nullptr, 8, "Trying to acquire an invalid LoopRegion");
  m_regions.append(new LoopRegionRec(owned.release(), numRegions(), seedCurves));
  LoopRegionRec* const rec = m_regions[numRegions() - 1];
  if (seedCurves) {
    GCurve const* const seedCurve = rec->m_seedCurves.empty() ? nullptr : rec->m_seedCurves[0];
    SeedCurveRec const* const seed = seedCurve ? m_ggen.findSeed(seedCurve->getTag()) : nullptr;
    rec->computeInnerEnvelope(seed ? seed->m_bubbleOffset : 0, m_tolerance);
  }
  return rec;
}

GCurve* RegionMaker::shiftCurveToPlane(GCurve const* curve) const {
  if (!curve) return nullptr;
  int dimension;
  XYZ origin;
  double dirs[3][3];
  if (curve->findAffineSpan(&dimension, origin, dirs)) return A_FAIL(nullptr, 8, "Failed to compute affine span.");
  Owner<GCurve> shifted;
  if (dimension < 3) {
    if (!vecsAreOrthogonal(dirs[0], m_planeNorm) || (dimension == 2 && !vecsAreOrthogonal(dirs[1], m_planeNorm)))
      return A_FAIL(nullptr, 8, "Planar curve is on tilted plane.");
    shifted = curve->copy();
    if (!shifted || moveOntoPlane(*shifted, origin, m_plane, m_planeNorm)) return nullptr;
  } else {
    A_WARN(8, "Trying to shift non-planar curve.");
    shifted = projectCurveOnToPlane(curve, m_plane, /*arcsOnly=*/false);
  }
  if (shifted) shifted->setTag(curve->getTag());
  return shifted.release();
}
