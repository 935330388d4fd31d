// Which of two curves or segments that run along each other stays.
#include "regions/maker/RegionMaker.h"

// Goes from the strongest reason to the weakest: having a seed, bounding an element, the smaller
// second offset, the lower element id. False keeps the first curve, also on a tie.
bool RegionMaker::preferOtherCurve(GCurve const* a, GCurve const* b) const {
  if (!a || !b) return false;
  RegionCurveType typeA, typeB;
  SeedCurveRec const *const seedA = findSeedOfTag(a->getTag(), &typeA), *const seedB =
                                                                            findSeedOfTag(b->getTag(), &typeB);
  if (!seedA || !seedB) return !seedA && seedB;
  if (isBoundaryType(typeA) != isBoundaryType(typeB)) return isBoundaryType(typeB);
  if (seedA->m_elemId == seedB->m_elemId) return false;
  double offsetA, offsetB;
  // Offsets count only if both are known. With 0.5 for a and 0.2 for b, b is preferred.
  if (!getElemOffset(seedA->m_elemId, nullptr, &offsetA) && !getElemOffset(seedB->m_elemId, nullptr, &offsetB)) {
    if (offsetA - offsetB > DOUBLE_EPS) return true;
    if (offsetB - offsetA > DOUBLE_EPS) return false;
  }
  return seedB->m_elemId < seedA->m_elemId;
}

namespace {

// What speaks for a segment: its first pieces up to one that bounds an element.
struct SegmentRank {
  bool isBoundary = false;
  HostOrLinkElementId elemId;  // the lowest one
  double offset = -1e30;       // the largest one
};

}

static SegmentRank findRank(RegionMaker const& maker, LoopSegment const& seg) {
  static HostOrLinkElementId const NO_ELEMENT;
  SegmentRank rank;
  LoopSegmentIter it;
  // A segment that cannot be walked keeps the empty rank: no boundary and no element.
  if (it.init(seg)) return rank;
  // The walk stops after the first boundary piece, so later pieces have no say.
  for (; !it.isDone() && !rank.isBoundary; it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    RegionCurveType type;
    SeedCurveRec const* const seed = piece ? maker.findSeedOfTag(piece->getTag(), &type) : nullptr;
    if (!seed) continue;
    rank.isBoundary = isBoundaryType(type);
    HostOrLinkElementId const& elemId = seed->m_elemId;
    if (elemId == NO_ELEMENT || !(rank.elemId == NO_ELEMENT || elemId < rank.elemId)) continue;
    rank.elemId = elemId;
    double offset;
    if (!maker.getElemOffset(elemId, nullptr, &offset)) rank.offset = std::max(rank.offset, offset);
  }
  return rank;
}

bool RegionMaker::preferOtherLoopSegment(LoopSegment const& a, LoopSegment const& b) const {
  SegmentRank const rankA = findRank(*this, a), rankB = findRank(*this, b);
  if (rankA.isBoundary != rankB.isBoundary) return rankB.isBoundary;
  // This also covers two segments without an element.
  if (rankA.elemId == rankB.elemId) return false;
  // A segment without a known offset still has -1e30 here, so it wins over one that has an offset.
  if (rankA.offset - rankB.offset > DOUBLE_EPS) return true;
  if (rankB.offset - rankA.offset > DOUBLE_EPS) return false;
  return rankB.elemId < rankA.elemId;
}
