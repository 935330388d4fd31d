// Links the segments that are left end to end.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

namespace {

// The place where a segment ends, with the other segments that go on from there. It spreads through crossings that lie
// together in the end groups of segments.
class Junction {
 public:
  Junction(LoopSegment const& seg, int end) : m_excluded(&seg), m_slot(end) {
    collectJunctionCandidates(seg, end);
    std::sort(m_candidates.begin(), m_candidates.end(),
              [](LoopSegment const* a, LoopSegment const* b) { return a->m_idx < b->m_idx; });
  }
  std::vector<LoopSegment*> const& getCandidates() const { return m_candidates; }

 private:
  template <class T>
  static bool addNew(std::vector<T*>& seen, T* x) {
    if (std::find(seen.begin(), seen.end(), x) != seen.end()) return false;
    seen.push_back(x);
    return true;
  }

  void collectJunctionCandidates(LoopSegment const& seg, int end) {
    if (seg.isLinked(end)) return;
    Arr<LoopCurveXSec*> const& group = seg.m_endXSecs[end];
    for (int i = group.size() - 1; i >= 0; --i) {
      if (!addNew(m_xsecs, group[i])) continue;
      for (auto const& links : group[i]->m_segments) {
        LoopSegment* const candidate = links[m_slot];
        if (candidate && candidate != m_excluded && addNew(m_candidates, candidate))
          collectJunctionCandidates(*candidate, 1 - m_slot);
      }
    }
  }

  LoopSegment const* m_excluded;
  int m_slot;  // 1 for segments that start here, 0 for those that end here
  std::vector<LoopCurveXSec*> m_xsecs;
  std::vector<LoopSegment*> m_candidates;
};

struct FreeEnd {
  LoopSegment* seg;
  XYZ pnt;
};

}

Err RegionMaker::findNextSegment(LoopSegment const& seg, int end, LoopSegment** next) const {
  *next = nullptr;
  if (seg.m_endXSecs[end].empty() || seg.isLinked(end)) return ERR_SUCCESS;
  XYZ pnt, tangent;
  if (Err const err = seg.getEndPoint(end, &pnt, &tangent)) return err;

  double smallest = 1e30;
  Junction const junction(seg, end);
  for (LoopSegment* candidate : junction.getCandidates()) {
    if (candidate->m_status == LoopSegmentStatus::Discarded || candidate->isLinked(1 - end)) continue;
    XYZ otherPnt, otherTangent;
    if (Err const err = candidate->getEndPoint(1 - end, &otherPnt, &otherTangent)) return err;
    if (vecDist(pnt, otherPnt) > 10 * m_tolerance) {
      A_WARN(8, "Large gap between intersecting segments");
      continue;
    }
    // From the direction in which the boundary leaves to where it came from.
    double const angle =
        end ? vecAngle(otherTangent, -tangent, m_planeNorm) : vecAngle(-tangent, otherTangent, m_planeNorm);
    bool const isSmaller = angle < smallest - DOUBLE_EPS;
    bool const isBetterLinked = *next && candidate->isLinked(end) && !(*next)->isLinked(end);
    if (!isSmaller && !(isBetterLinked && angle <= smallest + DOUBLE_EPS)) continue;
    smallest = angle;
    *next = candidate;
  }
  return ERR_SUCCESS;
}

// Follows the boundary from the segment's end as far as both sides of each joint choose each other.
Err RegionMaker::connectFrom(LoopSegment& seg, int end, DisjointIntSets& sets) {
  LoopSegment* current = &seg;
  while (!current->isLinked(end)) {
    LoopSegment *next, *back;
    if (Err const err = findNextSegment(*current, end, &next)) return err;
    if (!next || findNextSegment(*next, 1 - end, &back) || back != current) break;
    current->linkTo(*next, end);
    int const own = current->m_regionRec->m_idx, other = next->m_regionRec->m_idx;
    if (own != other) sets.makeUnion(own, other);
    current = next;
  }
  return ERR_SUCCESS;
}

static void linkNearEnds(std::vector<FreeEnd>& starts, std::vector<FreeEnd>& ends, double tol) {
  for (int i = int(starts.size()) - 1; i >= 0; --i) {
    for (int j = int(ends.size()) - 1; j >= 0; --j) {
      if (!(vecDist(starts[i].pnt, ends[j].pnt) < tol)) continue;
      ends[j].seg->linkTo(*starts[i].seg, 1);
      starts.erase(starts.begin() + i);
      ends.erase(ends.begin() + j);
      break;
    }
  }
}

// Links ends that no crossing joins. Finds the segments that are left with a free end; both ends free, they come twice.
static Err closeGaps(OwnerArr<LoopSegment>& segs, double tol, std::vector<LoopSegment*>* loose) {
  loose->clear();
  std::vector<FreeEnd> freeEnds[2];
  for (int i = 0; i < segs.size(); ++i) {
    for (int end = 0; end < 2; ++end) {
      if (segs[i]->m_status == LoopSegmentStatus::Discarded || segs[i]->isLinked(end)) continue;
      FreeEnd& freeEnd = freeEnds[end].emplace_back(segs[i], XYZ());
      if (Err const err = segs[i]->getEndPoint(end, &freeEnd.pnt, nullptr)) return err;
    }
  }
  if (freeEnds[0].size() != freeEnds[1].size()) return A_FAIL(ERR_FAILURE, 8, "Asymmetric unconnected ends");
  if (freeEnds[0].empty()) return ERR_SUCCESS;
  FYI::fyiComment(AString::format("--WX- Found %2d unconnected ends.", int(freeEnds[0].size())), false, false, 2);
  linkNearEnds(freeEnds[0], freeEnds[1], tol);
  for (std::vector<FreeEnd> const& list : freeEnds)
    for (auto entry = list.rbegin(); entry != list.rend(); ++entry) loose->push_back(entry->seg);
  return ERR_SUCCESS;
}

// Its neighbours are free again: they may close without it.
static void discard(LoopSegment& seg, std::vector<LoopSegmentStatus> const& unlinkedStatus) {
  seg.m_status = LoopSegmentStatus::Discarded;
  for (int end = 0; end < 2; ++end) {
    LoopSegment* const neighbour = seg.m_connectedSegs[end];
    seg.m_connectedSegs[end] = nullptr;
    if (!neighbour || neighbour->m_connectedSegs[1 - end] != &seg) continue;
    neighbour->m_connectedSegs[1 - end] = nullptr;
    neighbour->m_status = unlinkedStatus[neighbour->m_idx];
  }
}

// Adds the segment's ends unless one of them lies at a place that is there already.
static bool addNewPlaces(LoopSegment const& seg, double width, std::vector<XYZ>& places) {
  XYZ ends[2];
  for (int end = 0; end < 2; ++end) {
    if (seg.getEndPoint(end, &ends[end], nullptr)) return true;
    if (std::any_of(places.begin(), places.end(), [&](XYZ const& place) { return vecDist(ends[end], place) < width; }))
      return false;
  }
  places.insert(places.end(), ends, ends + 2);
  return true;
}

// Whether a region lies to its right and none to its left, both as wide as the largest gap that is closed. Segments too short
// for that are what the caller takes them for.
bool RegionMaker::isOutline(LoopSegment const& seg, bool ifShort) const {
  double const width = 10 * m_tolerance;
  XYZ start, pnt, foot, tangent, left;
  GCurve const* curve;
  double t;
  if (seg.getEndPoint(0, &start, nullptr) || seg.getTestPoint(&pnt, nullptr, &curve)) return true;
  if (vecDist(start, pnt) < width) return ifShort;
  if (curve->projectPoint(pnt, foot, &t, /*normalized=*/true)) return false;
  curve->evaluate(/*normalized=*/true, t, foot, nullptr, nullptr, tangent);
  vecCross(m_planeNorm, tangent, left);
  int const own = seg.m_regionRec->m_idx;
  auto const isInAnyRegion = [&](XYZ const& place) {
    auto const contains = [&](int region) {
      PntWithinState state;
      return !m_regions[region]->classifyPoint(*this, place, &state) && state == PNT_INSIDE;
    };
    Arr<int> const& others = m_interferingRegions[own];
    return contains(own) || std::any_of(others.begin(), others.end(), contains);
  };
  return isInAnyRegion(pnt - left * width) && !isInAnyRegion(pnt + left * width);
}

// Whether some stretch has its own region alone to its right and none to its left: no other segment could bound it there.
bool RegionMaker::isOnlyBoundary(LoopSegment const& seg) const {
  double const width = 10 * m_tolerance;
  int const own = seg.m_regionRec->m_idx;
  Arr<int> const& others = m_interferingRegions[own];
  LoopSegmentIter it;
  if (it.init(seg)) return true;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    if (!piece || piece->approxLength() * (range[1] - range[0]) < width) continue;
    XYZ pnt, tangent, left;
    piece->evaluate(/*normalized=*/true, 0.618 * range[0] + 0.382 * range[1], pnt, nullptr, nullptr, tangent);
    vecCross(m_planeNorm, tangent, left);
    XYZ const inner = pnt - left * width, outer = pnt + left * width;
    auto const isApart = [&](int region) { return isOutside(region, inner) && isOutside(region, outer); };
    if (!isOutside(own, inner) && std::all_of(others.begin(), others.end(), isApart)) return true;
  }
  return false;
}

// Whether the chain that ends here has segments that are linked at both ends: no loop could be made of them.
static bool isEndOfChain(LoopSegment const& seg) {
  return std::any_of(seg.m_connectedSegs, seg.m_connectedSegs + 2, [](LoopSegment const* neighbour) {
    return neighbour && neighbour->m_status == LoopSegmentStatus::Connected;
  });
}

Err RegionMaker::connectLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets) {
  std::vector<LoopSegmentStatus> unlinkedStatus;
  for (int i = 0; i < segs.size(); ++i) unlinkedStatus.push_back(segs[i]->m_status);
  auto const isAnyNeeded = [&](std::vector<LoopSegment*> const& loose) {  // without it the region would be another one
    return std::any_of(loose.begin(), loose.end(), [&](LoopSegment const* seg) {
      return isEndOfChain(*seg) || isOutline(*seg, /*ifShort=*/false);
    });
  };
  std::vector<LoopSegment*> loose;
  if (Err const err = linkSegments(segs, unlinkedStatus, /*isOneAtATime=*/false, sets, &loose)) return err;
  bool hasFailed = isAnyNeeded(loose);
  if (hasFailed) {
    // Of two segments on top of each other one may have to stay.
    for (int i = 0; i < segs.size(); ++i) {
      segs[i]->m_status = unlinkedStatus[i];
      segs[i]->m_connectedSegs[0] = segs[i]->m_connectedSegs[1] = nullptr;
    }
    if (Err const err = linkSegments(segs, unlinkedStatus, /*isOneAtATime=*/true, sets, &loose)) return err;
    hasFailed = isAnyNeeded(loose);
  }
  if (hasFailed) {
    if (Err const err = leadOverGaps(segs)) return err;
    if (Err const err = closeGaps(segs, m_tolerance, &loose)) return err;
    hasFailed = isAnyNeeded(loose);
    // A segment that was dropped because it runs along others for most of its way may go round a region of its own.
    for (int i = 0; i < segs.size() && !hasFailed; ++i) {
      bool const isDropped =
          segs[i]->m_status == LoopSegmentStatus::Discarded && unlinkedStatus[i] != segs[i]->m_status;
      hasFailed = isDropped && isOnlyBoundary(*segs[i]);
      if (hasFailed) loose.push_back(segs[i]);
    }
  }
  for (LoopSegment const* seg : loose) reportSegment(*seg, "Failed to connect all LoopSegments");
  return hasFailed ? ERR_FAILURE : ERR_SUCCESS;
}

// Drops what runs along other regions and can't be linked. Finds the other segments with a free end.
Err RegionMaker::linkSegments(OwnerArr<LoopSegment>& segs, std::vector<LoopSegmentStatus> const& unlinkedStatus,
                              bool isOneAtATime, DisjointIntSets& sets, std::vector<LoopSegment*>* loose) {
  if (Err const err = linkAtCrossings(segs, sets)) return err;
  for (bool isAnyDiscarded = true; isAnyDiscarded;) {
    if (Err const err = closeGaps(segs, m_tolerance, loose)) return err;
    isAnyDiscarded = false;
    std::vector<XYZ> places;
    for (LoopSegment* seg : *loose) {
      if (seg->m_status == LoopSegmentStatus::Discarded) continue;
      if (seg->m_status != LoopSegmentStatus::OnForeignBoundary && seg->hasReportableCurve(*this)) continue;
      if (isOneAtATime && !addNewPlaces(*seg, 10 * m_tolerance, places)) continue;
      discard(*seg, unlinkedStatus);
      isAnyDiscarded = true;
    }
    if (!isOneAtATime || !isAnyDiscarded) continue;
    if (Err const err = linkAtCrossings(segs, sets)) return err;
  }
  return ERR_SUCCESS;
}

Err RegionMaker::linkAtCrossings(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets) {
  for (int i = 0; i < segs.size(); ++i) {
    LoopSegment& seg = *segs[i];
    if (seg.m_status == LoopSegmentStatus::Discarded || seg.m_status == LoopSegmentStatus::Connected) continue;
    if (seg.m_endXSecs[0].empty() && seg.m_endXSecs[1].empty()) {  // a whole loop
      seg.linkTo(seg, 1);
      continue;
    }
    for (int end = 0; end < 2; ++end)
      if (!seg.m_endXSecs[end].empty())
        if (Err const err = connectFrom(seg, end, sets)) return err;
  }
  return ERR_SUCCESS;
}
