// Walks over the curves of a region, loop after loop.
//
//   for (LoopRegionCIter it(region); !it.isRegionDone(); it.nextCurveInRegion()) use(it.getCurve());
#pragma once

#include <type_traits>

#include "regions/loops/LoopRegion.h"

// A position on a region, null allowed, at first on the first curve of loop 0. A loop without curves is a position too, without
// a curve. Edits of the loops make the position stand for whatever took its place.
template <class Region>
class LoopRegionWalk {
 public:
  static constexpr bool IS_CONST = std::is_const_v<Region>;
  using Loop = std::conditional_t<IS_CONST, CurveLoop const, CurveLoop>;
  using Curve = std::conditional_t<IS_CONST, GCurve const, GCurve>;

  explicit LoopRegionWalk(Region* region) : m_region(region) { nextLoop(); }

  void nextLoop() {
    if (!m_region || m_loopIdx >= m_region->numLoops()) return;
    ++m_loopIdx;
    m_curveIdx = 0;
    getLoop();  // a walk that may change the loops makes the region to be validated anew
  }
  void nextCurveInLoop() {
    if (!isLoopDone()) ++m_curveIdx;
  }
  void nextCurveInRegion() {
    nextCurveInLoop();
    if (isLoopDone()) nextLoop();
  }
  // From the last curve to the first one.
  void nextCurveInCurveLoopInf() {
    nextCurveInLoop();
    if (isLoopDone()) m_curveIdx = 0;
  }

  bool isLoopDone() const { return m_curveIdx >= numCurves(); }
  bool isRegionDone() const { return !m_region || m_loopIdx >= m_region->numLoops(); }
  bool isOuterLoop() const { return m_loopIdx == 0 && !isRegionDone(); }

  Region* getLoopRegion() const { return m_region; }
  Loop* getLoop() const {
    if (isRegionDone()) return nullptr;
    if constexpr (IS_CONST)
      return m_region->getLoop(m_loopIdx);
    else
      return m_region->getLoopFW(m_loopIdx);
  }
  Curve* getCurve() const { return getCurve(m_curveIdx); }
  int getLoopIdx() const { return isRegionDone() ? -1 : m_loopIdx; }
  int getCurveIdx() const { return isLoopDone() ? -1 : m_curveIdx; }

 protected:
  int numCurves() const {
    CurveLoop const* const loop = isRegionDone() ? nullptr : std::as_const(*m_region).getLoop(m_loopIdx);
    return loop ? loop->numCurves() : 0;
  }
  Curve* getCurve(int i) const { return i >= 0 && i < numCurves() ? getLoop()->getCurves()[i].get() : nullptr; }

  Region* m_region;
  int m_loopIdx = -1, m_curveIdx = 0;
};

class LoopRegionIter : public LoopRegionWalk<LoopRegion> {
 public:
  explicit LoopRegionIter(LoopRegion* region = nullptr) : LoopRegionWalk(region) {}
  explicit LoopRegionIter(LoopRegion& region) : LoopRegionWalk(&region) {}
};

class LoopRegionCIter : public LoopRegionWalk<LoopRegion const> {
 public:
  explicit LoopRegionCIter(LoopRegion const* region = nullptr) : LoopRegionWalk(region) {}
  LoopRegionCIter(LoopRegionIter const& other) : LoopRegionWalk(other.getLoopRegion()) {
    m_loopIdx = other.getLoopIdx() < 0 && m_region ? m_region->numLoops() : other.getLoopIdx();
    m_curveIdx = other.getCurveIdx() < 0 ? numCurves() : other.getCurveIdx();
  }

  // The neighbours in the loop, around its end. A finished position lies between the last curve and the first.
  GCurve const* getNextCurve() const { return getCurve(getCurveIdx() + 1 < numCurves() ? getCurveIdx() + 1 : 0); }
  GCurve const* getPrevCurve() const { return getCurve(getCurveIdx() > 0 ? getCurveIdx() - 1 : numCurves() - 1); }

  // Goes to the place of the other iterator in the region given, or in the own one. ERR_FAILURE: its loop isn't there.
  Err setCurveLoopCIter(CurveLoopCIter const& it, LoopRegion const* region);

  // On the same curve, or both on none.
  bool operator==(LoopRegionCIter const& other) const { return getCurve() == other.getCurve(); }
};
