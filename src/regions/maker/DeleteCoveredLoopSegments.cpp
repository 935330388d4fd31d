// Finds the segments that no boundary of a united region runs along: those inside another region, and those on top of a
// segment that wins over them. Regions that meet this way become one.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"
#include "regions/maker/RegionMaker.h"
#include "regions/maker/StepTimer.h"

static char const A_SOURCE[] = "RegionMaker";

namespace {

// A handful of regions by their numbers.
using RegionList = std::vector<int>;

bool contains(RegionList const& list, int region) { return std::find(list.begin(), list.end(), region) != list.end(); }
void add(RegionList& list, int region) {
  if (!contains(list, region)) list.push_back(region);
}

// What the crossings at both ends tell about a segment.
struct EndRegions {
  RegionList overlapped;  // regions along whose curves the segment runs, and wins
  RegionList entered;     // at most one for each end
  int other = -1;         // the last one entered
  bool isCovered = false;
};

}

static EndRegions findEndRegions(LoopSegment const& seg) {
  EndRegions found;
  int numEntering = 0;
  for (int end = 0; end < 2; ++end) {
    RegionList notEntered, candidates;
    Arr<LoopCurveXSec*> const& group = seg.m_endXSecs[end];
    for (int i = group.size() - 1; i >= 0; --i) {
      int const side = group[i]->findSide(seg.m_loop);
      if (side < 0) {
        A_WARN(8, "Invalid end on LoopSegment.");
        found.isCovered = true;
        return found;
      }
      int const region = group[i]->m_sides[1 - side].m_rec->m_idx;
      switch (group[i]->m_types[side][1 - end]) {
        case LCX_INTO_REGION:
          if (!contains(notEntered, region)) candidates.push_back(region);
          break;
        case LCX_KEEPS_OVERLAP:
          add(found.overlapped, region);
          [[fallthrough]];
        case LCX_OUT_OF_REGION:
          add(notEntered, region);
          break;
        default:
          break;
      }
    }
    auto const entered =
        std::find_if(candidates.rbegin(), candidates.rend(), [&](int region) { return !contains(notEntered, region); });
    if (entered == candidates.rend()) continue;
    ++numEntering;
    add(found.entered, *entered);
    found.other = *entered;
  }
  found.isCovered = numEntering == 2;
  return found;
}

Err RegionMaker::deleteCoveredLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets) {
  std::vector<RegionList> bounded(segs.size());  // for each segment the regions on whose boundary it lies
  {
    StepTimer timer("--WX- Delete covered 1");
    for (int i = 0; i < segs.size(); ++i) {
      LoopSegment& seg = *segs[i];
      if (seg.m_status == LoopSegmentStatus::Discarded) continue;
      int other = -1;
      bool isCovered = false;
      if (Err const err = findWhetherCovered(seg, bounded[i], other, isCovered)) return err;
      int const own = seg.m_regionRec->m_idx;
      if (isCovered) {
        seg.m_status = LoopSegmentStatus::Discarded;
        if (other >= 0 && other != own) sets.makeUnion(other, own);
      } else if (seg.m_status != LoopSegmentStatus::OnForeignBoundary) {
        seg.m_status = LoopSegmentStatus::Kept;
      }
    }
    timer.report();
  }
  StepTimer timer("--WX- Delete covered 2");
  resolveBoundaryPairs(segs, bounded, sets);
  timer.report();
  return ERR_SUCCESS;
}

// A point where the segment runs neither along another region nor inside one.
bool RegionMaker::findFreePoint(LoopSegment const& seg, XYZ* pnt) const {
  Arr<int> const& others = m_interferingRegions[seg.m_regionRec->m_idx];
  LoopSegmentIter it;
  for (Err err = it.init(seg); !err && !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    double const t = 0.618 * range[0] + 0.382 * range[1];
    if (!piece || seg.m_regionRec->paramIsCovered(piece, t, /*checkOpposite=*/true, /*checkSame=*/true)) continue;
    XYZ here;
    piece->evaluate(/*normalized=*/true, t, here);
    if (!std::all_of(others.begin(), others.end(), [&](int region) { return isOutside(region, here); })) continue;
    *pnt = here;
    return true;
  }
  return false;
}

bool RegionMaker::isOutside(int region, XYZ const& pnt) const {
  PntWithinState state;
  return !m_regions[region]->classifyPoint(*this, pnt, &state) && state == PNT_OUTSIDE;
}

Err RegionMaker::findWhetherCovered(LoopSegment& seg, RegionList& bounded, int& other, bool& isCovered) const {
  EndRegions const ends = findEndRegions(seg);
  bounded = ends.overlapped;
  other = ends.other;
  XYZ pnt;
  if (Err const err = seg.getTestPoint(&pnt, &isCovered, nullptr))
    return A_FAIL(err, 8, "Failed to find test point on LoopSegment");
  // Where an overlap ends within one with a third region, no crossing parts it from what follows.
  if (isCovered) isCovered = !findFreePoint(seg, &pnt);
  // Where two corners of a loop touch, a segment may enter a region at both ends and run outside in between.
  if (ends.isCovered && !isCovered)
    isCovered = ends.entered.empty() || !std::all_of(ends.entered.begin(), ends.entered.end(),
                                                     [&](int region) { return isOutside(region, pnt); });
  if (isCovered) return ERR_SUCCESS;

  auto const testAgainst = [&](int region, bool mayBeBounded) {
    LoopRegionRec const& rec = *m_regions[region];
    PntWithinState state = PNT_OUTSIDE;
    if (rec.pointIsOnOppositeOverlap(pnt, m_tolerance))
      state = PNT_INSIDE;
    else if (mayBeBounded)
      (void)rec.classifyPoint(*this, pnt, &state);  // where it can't tell, the region doesn't cover
    if (state == PNT_INSIDE) {
      isCovered = true;
      other = region;
    } else if (state == PNT_ON_BOUNDARY) {
      add(bounded, region);
      seg.m_status = LoopSegmentStatus::OnForeignBoundary;
    }
  };
  int const own = seg.m_regionRec->m_idx;
  for (int region : ends.entered)
    if (region != own) testAgainst(region, /*mayBeBounded=*/true);
  if (isCovered) return ERR_SUCCESS;

  if (!isRegionIdx(own)) return A_FAIL(ERR_FAILURE, 8, "Invalid LoopRegion index");
  UV uv;
  seg.m_regionRec->m_loopRegion->projectPointToUV(pnt, uv);
  Arr<int> const& others = m_interferingRegions[own];
  for (int i = others.size() - 1; i >= 0 && !isCovered; --i) {
    int const region = others[i];
    if (!isRegionIdx(region)) {
      A_WARN(8, "Invalid index");
      continue;
    }
    if (!m_regions[region] || region == own || contains(ends.entered, region)) continue;
    if (!m_regions[region]->m_loopRegion->getEnvelope().pntInside(uv, m_tolerance)) continue;
    testAgainst(region, /*mayBeBounded=*/!contains(ends.overlapped, region));
  }
  return ERR_SUCCESS;
}

// Two segments on the boundary of each other's region: both go when they run in opposite senses, else one of them does.
void RegionMaker::resolveBoundaryPairs(OwnerArr<LoopSegment>& segs, std::vector<RegionList> const& bounded,
                                       DisjointIntSets& sets) const {
  std::vector<std::vector<int>> segsOfRegion(numRegions()), segsBounding(numRegions());
  for (int i = 0; i < segs.size(); ++i) {
    segsOfRegion[segs[i]->m_regionRec->m_idx].push_back(i);
    for (int region : bounded[i]) segsBounding[region].push_back(i);
  }
  std::vector<bool> wentWithOpposite(segs.size());
  std::vector<int> partners;
  for (int i = 0; i < segs.size(); ++i) {
    LoopSegment& seg = *segs[i];
    if (seg.m_status != LoopSegmentStatus::OnForeignBoundary || bounded[i].empty()) continue;
    int const own = seg.m_regionRec->m_idx;
    partners = segsBounding[own];
    for (int region : bounded[i])
      partners.insert(partners.end(), segsOfRegion[region].begin(), segsOfRegion[region].end());
    std::sort(partners.begin(), partners.end());
    partners.erase(std::unique(partners.begin(), partners.end()), partners.end());

    for (int j : partners) {
      if (seg.m_status != LoopSegmentStatus::OnForeignBoundary) break;
      if (j == i) continue;
      LoopSegment& partner = *segs[j];
      bool isReversed, isInside;
      if (overlappingLoopSegments(seg, partner, isReversed, isInside)) {
        bool isPartnerReversed, isPartnerInside;
        bool const isMutual = overlappingLoopSegments(partner, seg, isPartnerReversed, isPartnerInside);
        if (isReversed) {
          if (!isMutual) continue;
          seg.m_status = partner.m_status = LoopSegmentStatus::Discarded;
          wentWithOpposite[i] = wentWithOpposite[j] = true;
        } else if (wentWithOpposite[j]) {
          seg.m_status = LoopSegmentStatus::Discarded;
        } else if (partner.m_status != LoopSegmentStatus::Discarded) {
          if (isInside || (!isPartnerInside && preferOtherLoopSegment(seg, partner)))
            seg.m_status = LoopSegmentStatus::Discarded;
        }
      }
      int const other = partner.m_regionRec->m_idx;
      if (other != own) sets.makeUnion(own, other);
    }
  }
}

namespace {

// A point of one segment against the pieces of another.
struct SampleMatch {
  bool isProjected = false, isCoincident = false;
  int sense = 0;  // 1 same, -1 opposite, 0 not told
};

struct SegmentSample {
  XYZ pnt, tangent;
  bool isMiddleOfLine, isOnShortPiece;
};

}

static SampleMatch matchSample(SegmentSample const& sample, LoopSegment const& other, double tol) {
  SampleMatch match;
  LoopSegmentIter it;
  if (it.init(other)) return match;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    // The middle of a line tells nothing about another line that the ends don't.
    if (!piece || (sample.isMiddleOfLine && piece->curveType() == GCT_LINE)) continue;
    XYZ foot;
    double t, dist;
    bool isOnCurve = false;
    Err const err = piece->projectPoint(sample.pnt, foot, &t, /*normalized=*/true, &dist, &isOnCurve);
    if (err && err != ERR_SINGULAR) continue;
    match.isProjected = true;
    if (!isOnCurve || t < range[0] - DOUBLE_EPS || t > range[1] + DOUBLE_EPS || !(dist < tol)) continue;
    match.isCoincident = true;
    if (sample.isOnShortPiece || piece->approxLength() * (range[1] - range[0]) < tol) return match;
    XYZ tangent;
    piece->evaluate(/*normalized=*/true, t, foot, nullptr, nullptr, tangent);
    double const cosine = vecDot(sample.tangent, tangent);
    match.sense = cosine < -0.8 ? -1 : cosine > 0.8 ? 1 : 0;
    return match;
  }
  return match;
}

bool RegionMaker::overlappingLoopSegments(LoopSegment const& a, LoopSegment const& b, bool& reversed,
                                          bool& inside) const {
  reversed = inside = false;
  bool isAnyCoincident = false;
  LoopSegmentIter it;
  if (it.init(a)) return false;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    if (!piece) continue;
    bool const isShort = piece->approxLength() * (range[1] - range[0]) < m_tolerance;
    for (double const share : {0.99, 0.5, 0.01}) {  // near the start, in the middle, near the end
      if (share == 0.01 && !it.isLast()) continue;
      SegmentSample sample;
      sample.isMiddleOfLine = share == 0.5 && piece->curveType() == GCT_LINE;
      sample.isOnShortPiece = isShort;
      piece->evaluate(/*normalized=*/true, (1 - share) * range[1] + share * range[0], sample.pnt, nullptr, nullptr,
                      sample.tangent);
      SampleMatch const match = matchSample(sample, b, m_tolerance);
      if (match.isCoincident) {
        isAnyCoincident = true;
        if (match.sense < 0) reversed = true;
        if (match.sense > 0 && reversed) return A_FAIL(false, 8, "Back and forth LoopSegment??");
      } else if (match.isProjected) {
        PntWithinState state;
        if (b.m_regionRec->classifyPoint(*this, sample.pnt, &state) || state == PNT_OUTSIDE) return false;
        if (state == PNT_INSIDE) inside = true;
      }
    }
  }
  return isAnyCoincident;
}
