// Closes the outlines that stay open when segments are linked at crossings only. A stretch that runs along several others, each
// for only a part of its way, has lost to them all: there discarded segments lead on.
#include <map>
#include <vector>

#include "basalt/Vectors.h"
#include "regions/maker/RegionMaker.h"

// Where segments start that none leads to, discarded ones too.
class FreeStarts {
 public:
  Err init(OwnerArr<LoopSegment>& segs) {
    for (int i = 0; i < segs.size(); ++i) {
      if (segs[i]->isLinked(0)) continue;
      XYZ pnt;
      if (Err const err = segs[i]->getEndPoint(0, &pnt, nullptr)) return err;
      m_byX.emplace(pnt.x, std::pair(pnt, segs[i]));
    }
    return ERR_SUCCESS;
  }

  // By their distance.
  std::multimap<double, LoopSegment*> findNear(XYZ const& pnt, double maxDist) const {
    std::multimap<double, LoopSegment*> found;
    auto const end = m_byX.upper_bound(pnt.x + maxDist);
    for (auto it = m_byX.lower_bound(pnt.x - maxDist); it != end; ++it) {
      auto const& [start, seg] = it->second;
      double const dist = vecDist(start, pnt);
      if (dist < maxDist && !seg->isLinked(0)) found.emplace(dist, seg);
    }
    return found;
  }

 private:
  std::multimap<double, std::pair<XYZ, LoopSegment*>> m_byX;
};

Err RegionMaker::leadOverGaps(OwnerArr<LoopSegment>& segs) const {
  FreeStarts starts;
  if (Err const err = starts.init(segs)) return err;
  for (int i = 0; i < segs.size(); ++i)
    if (segs[i]->m_status != LoopSegmentStatus::Discarded && !segs[i]->isLinked(1))
      if (Err const err = leadOn(*segs[i], starts)) return err;
  return ERR_SUCCESS;
}

// To the nearest segment that is kept, else to an outline that discarded ones lead to, over as few of them as it takes.
Err RegionMaker::leadOn(LoopSegment& open, FreeStarts const& starts) const {
  std::vector<LoopSegment*> reached{&open};
  std::map<LoopSegment*, LoopSegment*> previous{{&open, nullptr}};
  for (size_t i = 0; i < reached.size(); ++i) {
    LoopSegment* seg = reached[i];
    XYZ pnt;
    if (Err const err = seg->getEndPoint(1, &pnt, nullptr)) return err;
    for (auto [dist, next] : starts.findNear(pnt, 10 * m_tolerance)) {
      if (next->m_status != LoopSegmentStatus::Discarded) {
        if (seg != &open && !isOutline(*next, /*ifShort=*/true)) continue;
        for (; seg; next = seg, seg = previous[seg]) seg->linkTo(*next, 1);
        return ERR_SUCCESS;
      }
      if (previous.emplace(next, seg).second && isOutline(*next, /*ifShort=*/true)) reached.push_back(next);
    }
  }
  return ERR_SUCCESS;
}
