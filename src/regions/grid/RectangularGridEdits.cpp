// Splits, merges and removes the regions of a rectangular grid, and moves segments. What the edits leave untidy, regen mends.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/VecArithmetic.h"
#include "regions/grid/RectangularGrid.h"

// Edits regions by rewriting their boundaries, which are closed loops of segment ids. Split, merge
// and move work on a copy of the grid that is cloned back only on success, so a failing edit
// leaves the grid as it was. Their Internal halves first drop the block grid, whose cells describe
// the old regions, then change lists and segments and finish with regen, unless a move skips it.
// removeRegionFromGrid and removeTJoinsAlongCoord work on the grid itself and don't call regen. As
// a loop may start anywhere, merging and the removal of joins first rotate it so that the stretch
// to cut doesn't wrap around.
static char const A_SOURCE[] = "RectangularGrid";

// Splitting

Err RectangularGrid::splitRegion(int regionId, double coordinate, GridSegment::Orientation orientation,
                                 int* pNewRegionId, int* pNewSegmentId) {
  BlockGrid const* const cells = getBlockGrid();
  if (!cells) return ERR_FAILURE;
  bool const isHorizontal = orientation == RectangularGridSegmentOrientation::Horizontal;
  Arr<double> const& across = isHorizontal ? cells->m_yCoords : cells->m_xCoords;
  Arr<double> const& along = isHorizontal ? cells->m_xCoords : cells->m_yCoords;
  if (across.size() < 2 || almostEqual(coordinate, across.front()) || almostEqual(coordinate, across.back()))
    return ERR_FAILURE;
  int band = 0;
  while (band + 1 < across.size() && !(across[band] < coordinate && coordinate < across[band + 1])) ++band;
  if (band + 1 == across.size()) return ERR_FAILURE;

  int i = 0;
  while (i + 1 < along.size() && (isHorizontal ? cells->cell(band, i) : cells->cell(i, band)) != regionId) ++i;
  if (i + 1 >= along.size()) return ERR_FAILURE;
  // The middle of the region's first cell in the band gives the point version a spot inside the
  // region. If the band meets the region in separate places, the first one is used.
  double const middle = (along[i] + along[i + 1]) / 2;
  return isHorizontal ? splitRegion(middle, coordinate, orientation, pNewRegionId, pNewSegmentId)
                      : splitRegion(coordinate, middle, orientation, pNewRegionId, pNewSegmentId);
}

Err RectangularGrid::splitRegion(double x, double y, GridSegment::Orientation orientation, int* pNewRegionId,
                                 int* pNewSegmentId) {
  RectangularGrid copy(*this);
  Err const err = copy.splitRegionInternal(x, y, orientation, pNewRegionId, pNewSegmentId);
  if (!err) clone(copy);
  return err;
}

Err RectangularGrid::splitRegionInternal(double x, double y, GridSegment::Orientation orientation, int* pNewRegionId,
                                         int* pNewSegmentId) {
  invalidateBlockGrid();
  if (pNewRegionId) *pNewRegionId = -1;
  if (pNewSegmentId) *pNewSegmentId = -1;
  int regionId, segment1, segment2;
  if (Err const err = findEnclosingRegionAndSegments(x, y, orientation, &regionId, &segment1, &segment2)) return err;
  // A copy, since both boundaries are built from the old list and adding a region may move the
  // others in memory.
  Arr<int> const ids = findRegion(regionId)->m_segmentIds;
  auto const [lo, hi] = std::minmax({ids.find(segment1), ids.find(segment2)});
  if (lo < 0) return ERR_FAILURE;

  int const numBefore = numRegions(), newRegionId = addRegion().getId();
  double const coordinate = orientation == RectangularGridSegmentOrientation::Horizontal ? y : x;
  int const cutId = addSegment(orientation, coordinate, regionId, newRegionId).getId();
  Arr<int>& newBoundary = findRegion(newRegionId)->m_segmentIds;
  // The new region takes the stretch between the two segments found, closed by the cut, and the
  // old one keeps the rest. With ids 1 2 3 4, segments 1 and 3 and cut 9, the new boundary is 1 2
  // 3 9 and the old one becomes 1 9 3 4.
  for (int i = lo; i <= hi; ++i) newBoundary.append(ids[i]);
  newBoundary.append(cutId);
  Arr<int>& boundary = findRegion(regionId)->m_segmentIds;
  boundary.removeRange(lo + 1, std::max(0, hi - lo - 1));
  boundary.insert(lo + 1, cutId);

  if (Err const err = regen()) return err;
  if (numRegions() == numBefore) return ERR_FAILURE;  // one of the two had no extent
  // Written only after the last check, so a failure leaves -1 in both outputs.
  if (pNewRegionId) *pNewRegionId = newRegionId;
  if (pNewSegmentId) *pNewSegmentId = cutId;
  return ERR_SUCCESS;
}

// Merging

Err RectangularGrid::mergeRegions(int regionId1, int regionId2) {
  RectangularGrid copy(*this);
  Err const err = copy.mergeRegionsInternal(regionId1, regionId2);
  if (!err) clone(copy);
  return err;
}

Err RectangularGrid::prepBndyFragmentsForMerge(int position, int regionId, Arr<int>* boundary) const {
  if (!boundary) return ERR_BAD_ARGUMENTS;
  // Puts the id at position last: 4 1 2 3 with position 1 becomes 2 3 4 1. The loop then drops an
  // id from either end if its segment doesn't bound the region.
  std::rotate(boundary->begin(), boundary->begin() + position + 1, boundary->end());
  for (bool const atStart : {true, false}) {
    if (boundary->empty()) return ERR_FAILURE;
    int const i = atStart ? 0 : boundary->size() - 1;
    GridSegment const* const segment = findSegment((*boundary)[i]);
    if (!segment) return ERR_FAILURE;
    if (!segment->boundsRegion(regionId)) boundary->remove(i);
  }
  return ERR_SUCCESS;
}

// Two pieces of one side that meet at an end of the removed stretch, before and at the position.
Err RectangularGrid::repairMergeJoint(int position, int stemId, Arr<int>* boundary) {
  int const count = boundary->size();
  int const before = (position + count - 1) % count, after = position % count;
  GridSegment const *const a = findSegment((*boundary)[before]), *const b = findSegment((*boundary)[after]);
  if (!a || !b) return ERR_FAILURE;
  if (a->getOrientation() != b->getOrientation()) return ERR_SUCCESS;
  int commonId;
  bool areBothExterior;
  if (Err const err = findCommonRegion(a->getId(), b->getId(), &commonId, &areBothExterior)) return err;
  if (commonId == -1 && !areBothExterior) {
    // The pieces have neither a common region nor the outside beyond them, so the stem goes back
    // in between and the orientations still alternate.
    boundary->insert(position, stemId);
    return ERR_SUCCESS;
  }
  // The piece with the lower id stays. If 3 is kept, 8 removed and 5 is the stem, a common
  // region's 3 5 8 6 becomes 3 6.
  bool const removesA = a->getId() >= b->getId();
  int const removedId = (removesA ? a : b)->getId(), keptId = (removesA ? b : a)->getId();
  boundary->remove(removesA ? before : after);
  RectGridRegion* const common = commonId == -1 ? nullptr : findRegion(commonId);
  if (!common) return ERR_SUCCESS;
  Arr<int>& ids = common->m_segmentIds;
  for (int i = 0; i < ids.size(); ++i) {
    int const prev = (i + ids.size() - 1) % ids.size(), next = (i + 1) % ids.size();
    bool const removesPrev = ids[prev] == removedId && ids[next] == keptId;
    if (ids[i] != stemId || !(removesPrev || (ids[prev] == keptId && ids[next] == removedId))) continue;
    int const other = removesPrev ? prev : next;
    // The higher index goes first, so that the lower one still points at the right id.
    ids.remove(std::max(i, other));
    ids.remove(std::min(i, other));
    break;
  }
  return ERR_SUCCESS;
}

Err RectangularGrid::mergeRegionsInternal(int regionId1, int regionId2) {
  invalidateBlockGrid();
  int const index1 = findRegionIdx(regionId1), index2 = findRegionIdx(regionId2);
  if (index1 < 0 || index2 < 0) return ERR_FAILURE;
  Arr<Arr<int>> runs;
  if (findSharedBoundary(index1, index2, &runs) || runs.size() != 1 || runs[0].empty()) return ERR_FAILURE;
  int const first = runs[0].front(), last = runs[0].back(), numShared = runs[0].size();
  Arr<int> merged = m_regions[index1].m_segmentIds, other = m_regions[index2].m_segmentIds;
  if (merged.find(first) < 0 || merged.find(last) < 0 || other.find(first) < 0 || other.find(last) < 0)
    return ERR_FAILURE;
  // Each loop is turned so that the shared stretch comes last; the second region runs along it the
  // other way, so there it ends with first. Loops 1 2 3 9 and 4 5 6 9 that share 9 join to 1 2 3 4
  // 5 6, with joints between 3 and 4 and between 6 and 1.
  if (Err const err = prepBndyFragmentsForMerge(merged.find(last), regionId1, &merged)) return err;
  if (Err const err = prepBndyFragmentsForMerge(other.find(first), regionId2, &other)) return err;
  int const joint = merged.size() - numShared;
  if (joint < 1 || other.size() <= numShared) return ERR_FAILURE;
  merged.resize(joint);
  other.resize(other.size() - numShared);
  merged.appendAll(other);

  if (Err const err = repairMergeJoint(joint, first, &merged)) return err;
  // The size is read anew because the first repair may have added or removed an id.
  if (Err const err = repairMergeJoint(merged.size(), last, &merged)) return err;
  // Stored before deleteRegion, which can shift index1.
  m_regions[index1].m_segmentIds = merged;
  deleteRegion(regionId2);
  return regen();
}

// Removing

void RectangularGrid::deleteRegion(int regionId) {
  int const index = findRegionIdx(regionId);
  if (index < 0) return;
  m_regions.remove(index);
  // The segments stay in the grid; only their side towards the region is set to -1.
  for (GridSegment& segment : m_segments)
    if (segment.boundsRegion(regionId)) segment.setRegionId(segment.getRegionId(0) == regionId ? 0 : 1, -1);
}

Err RectangularGrid::removeRegionFromGrid(int regionId) {
  invalidateBlockGrid();
  if (!isValidRegionId(regionId)) return ERR_BAD_ARGUMENTS;
  deleteRegion(regionId);
  return ERR_SUCCESS;
}

Err RectangularGrid::removeTJoinsAlongCoord(GridSegment::Orientation orientation, double coordinate, int regionId) {
  RectGridRegion* const region = findRegion(regionId);
  if (!region) return A_FAIL(ERR_FAILURE, 8, "invalid region id");
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(*region, &boundary)) return A_FAIL(ERR_FAILURE, 8, "invalid segment id");
  // Looks for a side of the region perpendicular to the orientation, to start the loop there. The
  // side along the coordinate then isn't split between the end and the start of the list. Both
  // lists are turned alike, so one index fits both.
  int start = boundary.size() - 1;
  while (start >= 0 && !(boundary[start]->boundsRegion(regionId) && boundary[start]->getOrientation() != orientation))
    --start;
  if (start < 0) return A_FAIL(ERR_FAILURE, 8, "invalid region");
  std::rotate(boundary.begin(), boundary.begin() + start, boundary.end());
  Arr<int>& ids = region->m_segmentIds;
  std::rotate(ids.begin(), ids.begin() + start, ids.end());

  int first = -1, last = -1;
  for (int i = 1; i < boundary.size(); ++i) {
    if (boundary[i]->boundsRegion(regionId) || boundary[i]->getOrientation() == orientation ||
        !almostEqual(boundary[i - 1]->getCoordinate(), coordinate))
      continue;
    if (first < 0) first = i;
    last = i;
  }
  // Removes everything from the first join to the piece after the last one. If joins sit at 2 and
  // 4 in a list of 7, indices 2 to 5 go, and the piece at index 1 stands for the whole side.
  if (first >= 0) ids.removeRange(first, std::min(last + 2, ids.size()) - first);
  return ERR_SUCCESS;
}

// Moving

Err RectangularGrid::moveSegment(int segmentId, double coordinate, bool skipRegen) {
  RectangularGrid copy(*this);
  Err const err = copy.moveSegmentInternal(segmentId, coordinate, skipRegen);
  if (!err) clone(copy);
  return err;
}

Err RectangularGrid::moveSegmentInternal(int segmentId, double coordinate, bool skipRegen) {
  invalidateBlockGrid();
  GridSegment* const segment = findSegment(segmentId);
  if (!segment) return ERR_FAILURE;
  // The neighbours' ends need no update, as they are read from this coordinate.
  segment->setCoordinate(coordinate);
  return skipRegen ? ERR_SUCCESS : regen();
}
