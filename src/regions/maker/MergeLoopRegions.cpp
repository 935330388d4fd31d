// Makes new loops of the linked segments, and one region of all that meet.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "pictor/curves/analytic/GLine.h"
#include "regions/DisjointIntSets.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

// A Connected segment starts a new loop, and makeLoopFromSegments marks what it passes as
// Consumed, so one ring of segments gives one loop. All loops are built before any region is
// touched; a failure up to then leaves the regions' loops as they were.
Err RegionMaker::mergeLoopRegionsForConnectedLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets) {
  OwnerArr<CurveLoop> newLoops;
  std::vector<int> regionOfLoop;
  for (int i = 0; i < segs.size(); ++i) {
    if (segs[i]->m_status != LoopSegmentStatus::Connected) continue;
    Owner<CurveLoop> loop;
    if (Err const err = makeLoopFromSegments(*segs[i], sets, &loop)) return err;
    newLoops.append(std::move(loop));
    regionOfLoop.push_back(segs[i]->m_regionRec->m_idx);
  }

  // Kings are looked up only now, because building the loops may still have joined sets.
  OwnerArr<crs::Set<int>> sameRegion;
  sets.getAllSets(sameRegion, DisjointIntSets::ByKing);
  std::vector<std::vector<int>> loopsOfKing(numRegions());
  for (int i = newLoops.size() - 1; i >= 0; --i) loopsOfKing[sets.findKing(regionOfLoop[i])].push_back(i);

  // Nothing is changed yet, and no region may get lost.
  if (m_validateRegions)
    for (int i = 0; i < numRegions(); ++i)
      if (sameRegion[i] && !hasOutline(newLoops, loopsOfKing[i]) && reportLostRegions(*sameRegion[i]))
        return ERR_FAILURE;

  // From here on the regions change, so an error no longer returns at once: the clearing up below
  // has to run in either case.
  Err err = ERR_SUCCESS;
  for (int i = 0; i < numRegions() && !err; ++i) {
    if (!m_regions[i] || !m_regions[i]->m_loopRegion || !sameRegion[i] || sameRegion[i]->empty()) continue;
    if (!sameRegion[i]->count(i)) {
      err = A_FAIL(ERR_FAILURE, 8, "Did not find region in merged set.");
      break;
    }
    LoopRegionRec& survivor = *m_regions[i];
    // The new loops hold copies of the curves, so the old ones can go. The segments still point to
    // the old loops and must not be walked after this.
    survivor.m_loopRegion->removeAllLoops(nullptr);
    for (int loop : loopsOfKing[i])
      if (!err) err = survivor.m_loopRegion->addLoop(Owner<CurveLoop>(newLoops.release(loop)));
    for (int member : *sameRegion[i])
      if (member != i && m_regions[member]) absorbRegion(survivor, member);
  }
  // Up to here emptied places stayed null, since the sets and the loop lists go by region index.
  // Removing from the back keeps the indices still to be visited valid.
  for (int i = numRegions() - 1; i >= 0; --i)
    if (!m_regions[i] || !m_regions[i]->m_loopRegion) m_regions.remove(i);
  if (m_validateRegions && !err) dropInvalidRegions();
  resetCrossings();
  return err;
}

// An outline is a loop that does not run counterclockwise about the plane's normal and is not
// degenerate. An empty choice has none.
bool RegionMaker::hasOutline(OwnerArr<CurveLoop> const& loops, std::vector<int> const& chosen) const {
  return std::any_of(chosen.begin(), chosen.end(), [&](int i) {
    return !loops[i]->isCCW(m_planeNorm, m_tessEpsCntrl) &&
           !isCurveLoopDegenerate(*loops[i], m_planeNorm, m_tessEpsCntrl);
  });
}

// Regions that enclose next to nothing may vanish. False: all of these do.
bool RegionMaker::reportLostRegions(crs::Set<int> const& regions) const {
  // The search goes on after the first loss, so that each lost region gets its own report.
  bool isAnyLost = false;
  for (int i : regions) {
    CurveLoop const& outline = *m_regions[i]->m_loopRegion->getLoop(0);
    if (isCurveLoopDegenerate(outline, m_planeNorm, m_tessEpsCntrl)) continue;
    addFailedBoundaryElemFromCurve(outline.first(), "Failed to connect all LoopSegments");
    isAnyLost = true;
  }
  return isAnyLost;
}

// Follows the links once round.
Err RegionMaker::makeLoopFromSegments(LoopSegment& first, DisjointIntSets& sets, Owner<CurveLoop>* out) const {
  auto const fail = [&](LoopSegment const& seg, char const* reason) {
    reportSegment(seg, reason);
    return ERR_FAILURE;
  };
  static char const BROKEN[] = "Broken LoopSegment chain";
  // The walk ends at the segment before the first. Starting with that one's end point lets the
  // first step check the joint that closes the ring. A segment linked with itself is first and
  // last at once.
  LoopSegment* const last = first.m_connectedSegs[0];
  if (!last) return fail(first, BROKEN);
  Owner<CurveLoop> loop(new CurveLoop);
  XYZ runningEnd;
  if (last->getEndPoint(1, &runningEnd, nullptr)) return fail(*last, BROKEN);

  // It moves on at every second step only, so a circle that never comes back to the last segment
  // catches up with it.
  LoopSegment* slow = &first;  // to notice a circle that misses the first segment
  bool isSecond = false;
  for (LoopSegment* current = &first;; current = current->m_connectedSegs[1]) {
    XYZ start;
    if (current->getEndPoint(0, &start, nullptr)) return fail(*current, "Corrupt LoopSegment");
    if (vecDist(runningEnd, start) > m_tolerance)
      if (Err const err = closeGap(*current, runningEnd, start, *loop)) return err;
    if (current->getEndPoint(1, &runningEnd, nullptr)) return fail(*current, "Corrupt LoopSegment");

    LoopSegment* const next = current->m_connectedSegs[1];
    // A segment may be used once only, and a link must hold from both sides.
    if (current->m_status == LoopSegmentStatus::Consumed || !next || next->m_connectedSegs[0] != current)
      return fail(*current, BROKEN);
    current->m_status = LoopSegmentStatus::Consumed;
    if (Err const err = current->appendToCurveLoop(loop)) {
      reportSegment(*current, BROKEN);
      return err;
    }
    // The new loop runs through both regions, so they have to end up as one.
    int const own = current->m_regionRec->m_idx, other = next->m_regionRec->m_idx;
    if (own != other) sets.makeUnion(own, other);
    if (current == last) break;
    if (next == slow) return A_FAIL(ERR_FAILURE, 8, "Infinite loop in traversing LoopSegments.");
    if (isSecond) slow = slow->m_connectedSegs[1];
    isSecond = !isSecond;
  }

  // The open state is brought up to date first, as the checks below depend on it.
  loop->updateOpenStatus(m_tessEpsCntrl);
  if (!loop->isContinuousWithinTolerance(m_tessEpsCntrl.getVertexEps(), ValidateIfClosed))
    return fail(first, "Made an invalid CurveLoop.");
  if (loop->isOpen()) return fail(first, "LoopSegments formed an open CurveLoop?");
  *out = std::move(loop);
  return ERR_SUCCESS;
}

// With a line that comes from the same element as the segment's loop.
Err RegionMaker::closeGap(LoopSegment const& seg, XYZ const& from, XYZ const& to, CurveLoop& loop) const {
  // Only gaps above the tolerance come here. With a tolerance of 0.001, a gap of 0.004 gives 4 and
  // gets a line, while one of 0.012 gives 12 and fails.
  double const factor = vecDist(from, to) / m_tolerance;
  FYI::fyiComment(AString::format("--WX- Adding a gap closing GLine for [%2.3f * tolerance] gap", factor), false, false,
                  2);
  GCurve const* const curve = seg.m_loop->first();
  char const* reason = nullptr;
  if (!curve || factor > 10)
    reason = "Too large gap in final Loop";
  else if (!findSeedOfTag(curve->getTag(), nullptr))
    reason = "Could not locate RegionCurveData during gap closing";
  if (reason) {
    addFailedBoundaryElemFromCurve(curve, reason);
    return ERR_FAILURE;
  }
  // The borrowed tag lets the line be traced to a seed like the other curves of a region.
  loop.append(new GLine(from, to, curve->getTag()));
  return ERR_SUCCESS;
}

void RegionMaker::absorbRegion(LoopRegionRec& survivor, int idx) {
  LoopRegionRec const& absorbed = *m_regions[idx];
  // The flag survives only if it is set in both regions, and only then are the seed curves joined.
  if (survivor.m_allCurvesWereMadeOfSeeds != absorbed.m_allCurvesWereMadeOfSeeds)
    survivor.m_allCurvesWereMadeOfSeeds = false;
  if (survivor.m_allCurvesWereMadeOfSeeds) survivor.m_seedCurves.appendAll(absorbed.m_seedCurves);
  // The envelope belonged to the old loops, and being new makes the next run pair this region with
  // its neighbours again.
  survivor.m_innerEnvelope.reset();
  survivor.m_isNew = true;
  // Only the place is emptied, so that the other indices hold until the merge is done. The
  // absorbed record must not be read after this.
  m_regions.set(idx, nullptr);
}

void RegionMaker::dropInvalidRegions() {
  for (int i = numRegions() - 1; i >= 0; --i) {
    // A region goes only if neither putting its loops in order nor separating its outlines helps.
    if (m_regions[i]->m_loopRegion->validateAndNormalizeLoopOrder() || separateOutlines(i)) continue;
    A_WARN(8, "Invalid LoopRegion after seemingly successful finish.");
    m_regions.remove(i);
  }
}

// Also after a failure: crossings must not outlive the loops that they lie on.
void RegionMaker::resetCrossings() {
  for (int i = 0; i < numRegions(); ++i) {
    LoopRegionRec& rec = *m_regions[i];
    // The index must match the place again after removals, because the next run uses it as the
    // region's number in the sets.
    rec.m_idx = i;
    rec.resetCurveXSecs();
    rec.m_sameDirOverlaps.clear();
    rec.m_oppositeDirOverlaps.clear();
  }
  m_xsecs.clear();
}
