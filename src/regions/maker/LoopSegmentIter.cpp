/*
 * Turns a segment, given by its loop and the crossings at its ends, into a run of curve pieces
 * with parameter ranges. Setting up finds both end positions and the number of pieces; stepping
 * then goes from curve to curve and passes over pieces too short to matter. The number is fixed at
 * the start, so a segment may run over the loop's first curve or once round to its own starting
 * curve.
 */
#include "basalt/diagnostics/Reports.h"
#include "regions/maker/LoopSegment.h"

static char const A_SOURCE[] = "RegionMaker";

static double const MIN_PIECE_LENGTH = 1e-9;

Err LoopSegmentIter::init(LoopSegment const& seg) {
  *this = LoopSegmentIter();
  int const numCurves = seg.m_loop ? seg.m_loop->numCurves() : 0;
  if (numCurves < 1) return ERR_FAILURE;

  m_startParam = m_endParam = 0;
  for (int end = 0; end < 2; ++end) {
    LoopRegionCIter& pos = end ? m_endPos : m_startPos;
    Arr<LoopCurveXSec*> const& group = seg.m_endXSecs[end];
    if (group.empty()) {
      CurveLoopCIter const first(*seg.m_loop);
      if (Err const err = pos.setCurveLoopCIter(first, seg.m_regionRec->m_loopRegion.get())) return err;
      continue;
    }
    // The ones next to the segment.
    LoopCurveXSec const& xsec = end ? *group.front() : *group.back();
    int const side = xsec.findSide(seg.m_loop);
    if (side < 0) return ERR_FAILURE;
    pos = xsec.m_sides[side];
    (end ? m_endParam : m_startParam) = xsec.m_params[side];
  }

  // With 5 curves, 1 to 3 gives 3 pieces, and 4 to 1 gives 5 - 4 + 1 + 1 = 3 (curves 4, 0, 1). On
  // a single curve an end not beyond the start means once round, so that curve counts twice;
  // without crossings the second time has the range 0 to 0 and is skipped.
  int const first = m_startPos.getCurveIdx(), last = m_endPos.getCurveIdx();
  if (first < 0 || last < 0) return ERR_SUCCESS;
  if (first < last)
    m_numPieces = last - first + 1;
  else if (last < first)
    m_numPieces = numCurves - first + 1 + last;
  else
    m_numPieces = m_startParam + DOUBLE_EPS <= m_endParam ? 1 : numCurves + 1;

  m_current = m_startPos;
  m_pieceRange[0] = m_startParam;
  m_pieceRange[1] = m_numPieces == 1 ? m_endParam : 1;
  if (isPieceSkipped()) next();
  return ERR_SUCCESS;
}

bool LoopSegmentIter::isPieceSkipped() const {
  GCurve const* const curve = m_current.getCurve();
  if (!curve) return false;
  double const span = m_pieceRange[1] - m_pieceRange[0];
  if (span < -DOUBLE_EPS) A_WARN(8, "Reversed params.");
  // A curve of length 0.001 with a span of 1e-7 leaves 1e-10, which is too short.
  return span < DOUBLE_EPS || curve->approxLength() * span < MIN_PIECE_LENGTH;
}

void LoopSegmentIter::next() {
  while (!isDone()) {
    m_current.nextCurveInCurveLoopInf();
    ++m_pieceIndex;
    if (isDone() || !m_current.getCurve()) return;
    m_pieceRange[0] = 0;
    m_pieceRange[1] = isLast() ? m_endParam : 1;
    if (isLast() && !(m_current == m_endPos)) A_WARN(8, "Inconsistent LoopSegmentIter");
    if (!isPieceSkipped()) return;
  }
}

void LoopSegmentIter::getPiece(GCurve const** curve, double range[2]) const {
  *curve = nullptr;
  if (isDone()) return;
  *curve = m_current.getCurve();
  if (!*curve) A_WARN(8, "Null curve in LoopSegment?");
  range[0] = m_pieceRange[0];
  range[1] = m_pieceRange[1];
  if (range[1] < range[0] - DOUBLE_EPS) {
    A_WARN(8, "Reversed params.");
    range[1] = range[0];
  }
}
