// The stretches of loops between crossings.
#pragma once

#include "regions/maker/LoopCurveXSec.h"

enum class LoopSegmentStatus : int {
  Discarded = -1,  // covered, or not to be connected
  Fresh = 0,
  Kept = 1,
  Connected = 2,  // at both ends; a whole loop with itself
  Consumed = 3,   // copied into a new loop
  OnForeignBoundary = 4
};

// Runs along its loop from one group of crossings to the next. Without crossings it is the whole loop. Neither the loop nor the
// crossings are its own.
class LoopSegment {
 public:
  LoopSegment(LoopRegionRec* regionRec, CurveLoop const* loop, int idx)
      : m_regionRec(regionRec), m_loop(loop), m_idx(idx) {}

  void setEnd(int end, LoopCurveXSec* xsec);  // adds the crossing to the group at that end
  Err validate(double tol) const;

  bool isLinked(int end) const { return m_connectedSegs[end] != nullptr; }
  // The other segment goes on from this one's end. Segments linked at both ends are connected.
  void linkTo(LoopSegment& other, int end);

  // The tangent is that of the curve, at either end.
  Err getEndPoint(int end, XYZ* pnt, XYZ* tangent) const;
  // The first and the last piece; null for none.
  GCurve const* getStartCurve(double range[2]) const;
  GCurve const* getEndCurve(double range[2]) const;
  // A point well inside the longest piece, and whether any piece runs along another region's curve.
  Err getTestPoint(XYZ* pnt, bool* onOverlap, GCurve const** curve) const;
  // Some of it bounds an element, or comes from nowhere.
  bool hasReportableCurve(RegionMaker const& maker) const;
  // Copies of the pieces.
  Err appendToCurveLoop(Owner<CurveLoop>& loop) const;

  LoopSegmentStatus m_status = LoopSegmentStatus::Fresh;
  LoopRegionRec* m_regionRec;
  CurveLoop const* m_loop;
  Arr<LoopCurveXSec*> m_endXSecs[2];                     // in the order along the loop
  LoopSegment* m_connectedSegs[2] = {nullptr, nullptr};  // the one before, the one after
  int m_idx;                                             // among all segments

 private:
  Err validateXSec(LoopCurveXSec const& xsec, XYZ* pnt) const;
};

// Walks along a segment, curve by curve. Pieces without length are left out.
//
//   LoopSegmentIter it;
//   for (Err err = it.init(segment); !err && !it.isDone(); it.next()) ...
class LoopSegmentIter {
 public:
  Err init(LoopSegment const& seg);
  void next();
  bool isDone() const { return m_pieceIndex >= m_numPieces; }
  bool isLast() const { return m_pieceIndex == m_numPieces - 1; }
  void getPiece(GCurve const** curve, double range[2]) const;  // the range is normalised

 private:
  bool isPieceSkipped() const;

  LoopRegionCIter m_startPos, m_endPos;
  double m_startParam = -1, m_endParam = -1;
  double m_pieceRange[2] = {-1, -1};
  LoopRegionCIter m_current;
  int m_pieceIndex = 0, m_numPieces = 0;
};
