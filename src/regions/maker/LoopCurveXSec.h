// Where the curves of two regions meet.
#pragma once

#include "regions/maker/LoopRegionRec.h"

class LoopSegment;

// How a curve goes on from a crossing, forwards or backwards.
enum LoopCurveXSecType : int {
  LCX_NONE = 0,         // not told yet
  LCX_UNKNOWN = 1,      // tangent to the other curve
  LCX_INTO_REGION = 2,  // into the other region, or along a stretch that this curve gives up
  LCX_OUT_OF_REGION = 3,
  LCX_KEEPS_OVERLAP = 4,  // along a stretch that the other curve gives up
  LCX_IGNORED = 5         // of the first type only: the whole crossing is left out
};

struct LoopCurveXSec {
  LoopCurveXSec(LoopRegionRecIter const& a, LoopRegionRecIter const& b, double paramA, double paramB)
      : m_sides{a, b}, m_params{paramA, paramB} {}

  // Finds the point and how both curves go on. Types that the caller knows stay. ERR_FAR_POINT: the curves don't meet there.
  Err classifySides(RegionMaker const& maker, LoopCurveXSecType const* typesA, LoopCurveXSecType const* typesB);

  // The side whose curve is on the loop, -1 for none. Without a loop it is 0.
  int findSide(CurveLoop const* loop) const;
  bool isIgnored() const { return m_types[0][0] == LCX_IGNORED; }
  void ignore() { m_types[0][0] = LCX_IGNORED; }
  void setSegment(LoopSegment* seg, int end);  // the segment has this crossing at that end

  LoopRegionRecIter m_sides[2];
  double m_params[2];  // normalised, in [0, 1]
  XYZ m_point;
  LoopCurveXSecType m_types[2][2] = {{LCX_UNKNOWN, LCX_UNKNOWN}, {LCX_UNKNOWN, LCX_UNKNOWN}};  // before, after
  LoopSegment* m_segments[2][2] = {{nullptr, nullptr},
                                   {nullptr, nullptr}};  // the one that ends here, the one that starts
  int m_order = 0;                                       // of making
};

// By the parameter on the loop, within 1e-9 by their order of making. No strict order: never for std::sort.
class LoopCurveXSecLess {
 public:
  explicit LoopCurveXSecLess(CurveLoop const* loop) : m_loop(loop) {}
  bool operator()(LoopCurveXSec const* x, LoopCurveXSec const* y) const;

 private:
  CurveLoop const* m_loop;
};
