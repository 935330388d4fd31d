#include <algorithm>
#include <cmath>

#include "pictor/draw/GView.h"
#include "pictor/nodes/GLod.h"

int LODManager::findLod(GView const* view, double) {
  int lod = 0;
  while (lod < getMaxLod() && findLocalToPixelScale(lod) < view->getLengthScale()) ++lod;
  return lod;
}
