#include <algorithm>

#include "pictor/curves/Tolerances.h"
#include "pictor/draw/DrawDebugModes.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GLod.h"

int LODManager::findLod(GView const* view, double) {
  int lod = 0;
  while (lod < getMaxLod() && findLocalToPixelScale(lod) < view->getLengthScale()) ++lod;
  return lod;
}

bool GLod::isForPaper() const { return (word & LOD_PAPER_SPACE) != 0 && !DebugModes::DontUseLODInVhlr.isSet(); }

static double findHalfPixel(GLod const& lod) { return 0.5 / LODManager::findLocalToPixelScale(lod.getLevel()); }

double LODManager::findChordTol(GLod const& lod) { return std::min(TessEpsCntrl().getTessTol(), findHalfPixel(lod)); }

// Finer ones than the page can show would be too small to hide anything, and too many where a body is large. Half as far off
// as the page can show, they also hide what is close behind them, as the inside of a thin dome.
double LODManager::findFacetTol(GLod const& lod) {
  return lod.isForPaper() ? findHalfPixel(lod) / 2 : findChordTol(lod);
}
