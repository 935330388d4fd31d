/*
 * Gives callers without elements a region maker by inventing an element id for each outline they
 * add. Add the regions, resolve, then read the results; each call is handed on to the one maker
 * owned here. After a move that maker is gone, and calls report a failure and return an error, 0
 * or null.
 */
#include "regions/maker/RegionMakerForCurveLoops.h"

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "RegionMaker";

static char const UNSET[] = "Should not be called upon unset maker";

RegionMakerForCurveLoops::RegionMakerForCurveLoops(Plane const& plane) : m_maker(new RegionMaker(plane)) {}

Err RegionMakerForCurveLoops::addRegion(OwnerArr<CurveLoop> const& loops, int* lastCounter) {
  if (!m_maker) return A_FAIL(ERR_FAILURE, 8, UNSET);
  // Counted up before use, so the first region gets 11100001. A region that fails to be added uses
  // up its number too.
  m_roomBoundingItem = HostOrLinkElementId(ElementId(-1), ElementId(m_roomBoundingItem.m_elementId + 1));
  // Starts afresh for each region, so the curve numbers of different regions overlap.
  int counter = -1;
  Err const err = m_maker->addRegion(loops, m_roomBoundingItem, /*keepCurveTypes=*/false, counter);
  if (lastCounter) *lastCounter = counter;
  return err;
}

Err RegionMakerForCurveLoops::resolveRegions() {
  return m_maker ? m_maker->resolveRegions() : A_FAIL(ERR_FAILURE, 8, UNSET);
}

int RegionMakerForCurveLoops::numRegions() const { return m_maker ? m_maker->numRegions() : A_FAIL(0, 8, UNSET); }

LoopRegion const* RegionMakerForCurveLoops::getLoopRegion(int i) const {
  return m_maker ? m_maker->getLoopRegion(i) : A_FAIL(nullptr, 8, UNSET);
}

LoopRegion* RegionMakerForCurveLoops::getLoopRegionFW(int i) {
  return m_maker ? m_maker->getLoopRegionFW(i) : A_FAIL(nullptr, 8, UNSET);
}

void RegionMakerForCurveLoops::dump(ADumpContext& context) const {
  context.printf("RegionMakerForCurveLoops : roomBoundingItem=%d\n", m_roomBoundingItem.m_elementId.m_id);
  if (!m_maker) {
    context.printf("   without region maker\n");
    return;
  }
  context.changeIndent(6);
  m_maker->dump(context);
  context.changeIndent(-6);
}
