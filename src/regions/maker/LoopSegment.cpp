/*
 * Handles stretches of a region's loop that run between crossings and are joined end to end into
 * new outlines. setEnd ties a segment to its crossings and linkTo to its neighbours, both writing
 * the relation on both sides. The geometric queries and appendToCurveLoop walk the segment piece
 * by piece with LoopSegmentIter, each piece being a curve and a normalised range on it. Appending
 * copies and trims these pieces, so the region's own curves stay as they are.
 */
#include "regions/maker/LoopSegment.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

// An end can gather several crossings. The loop is checked before anything is stored, as
// setSegment would ignore a foreign crossing silently and the two records would disagree.
void LoopSegment::setEnd(int end, LoopCurveXSec* xsec) {
  if (end < 0 || end > 1 || !xsec) return;
  if (xsec->findSide(m_loop) < 0) {
    A_WARN(8, "Trying to set invalid end for LoopSegment.");
    return;
  }
  xsec->setSegment(this, end);
  m_endXSecs[end].append(xsec);
}

// This end meets the opposite end of the other segment. A segment linked to itself gets both ends
// in one call and is Connected at once. A Discarded one also becomes Connected when its second end
// is linked, which is how leadOn brings it back.
void LoopSegment::linkTo(LoopSegment& other, int end) {
  m_connectedSegs[end] = &other;
  other.m_connectedSegs[1 - end] = this;
  for (LoopSegment* seg : {this, &other})
    if (seg->isLinked(0) && seg->isLinked(1)) seg->m_status = LoopSegmentStatus::Connected;
}

Err LoopSegment::validate(double tol) const {
  for (Arr<LoopCurveXSec*> const& group : m_endXSecs) {
    XYZ previous;
    for (int i = 0; i < group.size(); ++i) {
      XYZ pnt;
      if (Err const err = validateXSec(*group[i], &pnt)) return err;
      // Only neighbours in the list are compared, and a wide gap warns without failing.
      if (i > 0 && vecDist(previous, pnt) > tol)
        A_WARN(8, "Not quite valid LoopSegment. End XSecs are not tightly grouped.");
      previous = pnt;
    }
  }
  return ERR_SUCCESS;
}

// An ignored crossing fails without a report. The point is written only on success, and the
// iterator is checked before its curve is asked for.
Err LoopSegment::validateXSec(LoopCurveXSec const& xsec, XYZ* pnt) const {
  if (xsec.isIgnored()) return ERR_FAILURE;
  int const side = xsec.findSide(m_loop);
  if (side < 0) return A_FAIL(ERR_FAILURE, 8, "Invalid LoopSegment. Not on the proper CurveLoop.");
  LoopRegionRecIter const& pos = xsec.m_sides[side];
  if (pos.isRegionDone() || pos.isLoopDone())
    return A_FAIL(ERR_FAILURE, 8, "Invalid LoopSegment. Overstepped iterator.");
  double const t = xsec.m_params[side];
  if (t < -DOUBLE_EPS || t > 1.000000001) return A_FAIL(ERR_FAILURE, 8, "Invalid LoopSegment. Param out of bounds.");
  GCurve const* const curve = pos.getCurve();
  if (!curve) return A_FAIL(ERR_FAILURE, 8, "Invalid LoopSegment. Null curve.");
  curve->evaluate(/*normalized=*/true, t, *pnt);
  return ERR_SUCCESS;
}

GCurve const* LoopSegment::getStartCurve(double range[2]) const {
  LoopSegmentIter it;
  if (it.init(*this) || it.isDone()) return nullptr;
  GCurve const* curve;
  it.getPiece(&curve, range);
  return curve;
}

// Each step overwrites the range, so the last piece's range remains. It means nothing when null is
// returned.
GCurve const* LoopSegment::getEndCurve(double range[2]) const {
  LoopSegmentIter it;
  if (it.init(*this)) return nullptr;
  GCurve const* curve = nullptr;
  for (; !it.isDone(); it.next()) {
    it.getPiece(&curve, range);
    if (!curve) return nullptr;
  }
  return curve;
}

Err LoopSegment::getEndPoint(int end, XYZ* pnt, XYZ* tangent) const {
  if (end < 0 || end > 1) return ERR_BAD_ARGUMENTS;
  double range[2];
  GCurve const* const curve = end ? getEndCurve(range) : getStartCurve(range);
  if (!curve) return A_FAIL(ERR_FAILURE, 8, "Failed to get end curve");
  // Index end picks the start of the first piece or the finish of the last. The tangent follows
  // the curve's direction at both ends.
  curve->evaluate(/*normalized=*/true, range[end], *pnt, nullptr, nullptr, tangent ? &tangent->x : nullptr);
  return ERR_SUCCESS;
}

// The point lies on the longest piece, while the overlap flag is set if any piece is covered.
// Without a usable piece the call still succeeds and leaves the point unwritten; a null curve
// tells that.
Err LoopSegment::getTestPoint(XYZ* pnt, bool* onOverlap, GCurve const** curve) const {
  if (onOverlap) *onOverlap = false;
  if (curve) *curve = nullptr;
  double longest = -1;
  LoopSegmentIter it;
  if (Err const err = it.init(*this)) return err;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    if (!piece) continue;
    if (onOverlap && !*onOverlap)
      *onOverlap = m_regionRec->intervalIsCovered(piece, Interval(range[0], range[1]), /*checkOpposite=*/true,
                                                  /*checkSame=*/true);
    double const length = std::abs(piece->approxLength() * (range[1] - range[0]));
    if (length <= longest) continue;
    longest = length;
    // The range 0.2 to 0.7 gives 0.391, clear of both ends.
    if (pnt) piece->evaluate(/*normalized=*/true, 0.618 * range[0] + 0.382 * range[1], *pnt);
    if (curve) *curve = piece;
  }
  return ERR_SUCCESS;
}

// Doubt counts as reportable: a failed walk, a null piece or a tag without a seed gives true.
// False needs every piece to come from a seed of a type that is no boundary.
bool LoopSegment::hasReportableCurve(RegionMaker const& maker) const {
  LoopSegmentIter it;
  if (it.init(*this)) return true;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    RegionCurveType type;
    if (!piece || !maker.findSeedOfTag(piece->getTag(), &type) || isBoundaryType(type)) return true;
  }
  return false;
}

Err LoopSegment::appendToCurveLoop(Owner<CurveLoop>& loop) const {
  LoopSegmentIter it;
  if (Err const err = it.init(*this)) return err;
  GCurve const* const lastBefore = loop->last();
  GCurve const* firstAppended = nullptr;
  for (; !it.isDone(); it.next()) {
    GCurve const* piece;
    double range[2];
    it.getPiece(&piece, range);
    if (!piece) return ERR_FAILURE;
    if (range[1] - range[0] < DOUBLE_EPS) {
      A_WARN(8, "LoopSegment::appendToCurveLoop: Too short curve returned by LoopSegmentIter");
      continue;
    }
    Owner<GCurve> copy = piece->copy();
    if (!copy || copy->trim(/*normalized=*/true, range)) return ERR_FAILURE;
    copy->setTag(piece->getTag());
    // The address is taken before the move empties the owner; the loop then keeps the curve alive
    // for the check below.
    if (!firstAppended) firstAppended = copy.get();
    loop->appendOwned(std::move(copy));
  }
  if (!lastBefore || !firstAppended) return ERR_SUCCESS;

  // Only the joint between the old last curve and the first new one is tested. The pieces are
  // already in the loop by then, so a failure leaves it extended.
  Arr<GCurve const*> joint;
  joint.append(lastBefore);
  joint.append(firstAppended);
  bool isContinuous = false;
  if (CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(joint, CurveLoop::getGapTol(), &isContinuous,
                                                               /*isOpen=*/nullptr, /*gapIndices=*/nullptr) ||
      !isContinuous)
    return A_FAIL(ERR_FAILURE, 8, "LoopSegment::appendToCurveLoop made a CurveLoop with a gap.");
  return ERR_SUCCESS;
}
