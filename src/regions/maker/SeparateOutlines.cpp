// Regions that meet in a corner, but not quite, are united and keep an outline each.
#include "curves/loops/CurveLoopMeasures.h"
#include "regions/maker/RegionMaker.h"

static double getBoxArea(LoopRegion const& region) {
  double extents[2];
  return region.getEnvelope().getDimensions(extents) ? 0 : extents[0] * extents[1];
}

// The smallest region around the loop; null for none.
static LoopRegion* findRegionAround(CurveLoop const& loop, OwnerArr<LoopRegion> const& regions, double tol) {
  XYZ pnt;
  loop.first()->evaluate(/*normalized=*/true, 0.5, pnt);
  LoopRegion* best = nullptr;
  for (int i = 0; i < regions.size(); ++i) {
    PntWithinState state;
    if (regions[i]->pntxyzWithinRegion(pnt, tol, state) || state == PNT_OUTSIDE) continue;
    if (!best || getBoxArea(*regions[i]) < getBoxArea(*best)) best = regions[i];
  }
  return best;
}

// Makes a region of each outline, with the holes in it. Loops that enclose next to nothing go. False: no outline is left.
bool RegionMaker::separateOutlines(int idx) {
  OwnerArr<CurveLoop> loops;
  m_regions[idx]->m_loopRegion->removeAllLoops(&loops);
  OwnerArr<LoopRegion> regions;
  for (int i = 0; i < loops.size(); ++i) {
    if (isCurveLoopDegenerate(*loops[i], m_planeNorm, m_tessEpsCntrl)) {
      loops.set(i, nullptr);
    } else if (!loops[i]->isCCW(m_planeNorm, m_tessEpsCntrl)) {
      Owner<LoopRegion> region(new LoopRegion(m_plane));
      if (region->addLoop(Owner<CurveLoop>(loops.release(i))) || !region->isValid()) return false;
      regions.append(std::move(region));
    }
  }
  // Not before all are placed: a hole would hide what lies in it.
  Arr<LoopRegion*> regionOfHole;
  for (int i = 0; i < loops.size(); ++i)
    regionOfHole.append(loops[i] ? findRegionAround(*loops[i], regions, m_tolerance) : nullptr);
  for (int i = 0; i < loops.size(); ++i)
    if (regionOfHole[i] && regionOfHole[i]->addLoop(Owner<CurveLoop>(loops.release(i)))) return false;

  for (int i = 0; i < regions.size(); ++i) {
    if (!regions[i]->isValid()) return false;
    // The seeds are those of all parts: from now on the loops tell what is inside.
    Owner<LoopRegionRec> rec(new LoopRegionRec(regions.release(i), numRegions(), /*seedCurves=*/nullptr));
    if (i == 0)
      m_regions.slot(idx) = std::move(rec);
    else
      m_regions.append(std::move(rec));
  }
  return !regions.empty();
}
