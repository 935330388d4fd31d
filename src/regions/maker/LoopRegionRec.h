// A region while it is being resolved against others.
#pragma once

#include "regions/loops/LoopRegionIter.h"

class RegionMaker;
struct LoopCurveXSec;

class LoopRegionRec {
 public:
  // With seed curves the region is a bubble around them; the array is taken over and comes back empty.
  LoopRegionRec(LoopRegion* region, int idx, Arr<GCurve const*>* seedCurves);
  ~LoopRegionRec();

  // An empty list of crossings for each curve.
  void resetCurveXSecs();
  Arr<LoopCurveXSec*>& curveXSecs(int loopIdx, int curveIdx);
  Arr<LoopCurveXSec*>& curveXSecs(LoopRegionCIter const& pos) {
    return curveXSecs(pos.getLoopIdx(), pos.getCurveIdx());
  }
  void sortCurveXSecs();  // along their curves

  // Notes that another region's curve runs along this one over the range, less the tolerance at both ends. False when
  // nothing of it is left.
  bool addCoveredInterval(RegionMaker const& maker, GCurve const* curve, Interval const& range, bool opposite);
  // Whether that was noted, for curves in opposite senses or in the same sense.
  bool intervalIsCovered(GCurve const* curve, Interval const& range, bool checkOpposite, bool checkSame) const;
  bool paramIsCovered(GCurve const* curve, double t, bool checkOpposite, bool checkSame) const;
  bool pointIsOnOppositeOverlap(XYZ const& pnt, double maxDist) const;

  // A box inside a bubble around one straight seed along an axis of the plane.
  void computeInnerEnvelope(double offset, double tol);
  Err classifyPoint(RegionMaker const& maker, XYZ const& pnt, PntWithinState* state) const;

  void dump(ADumpContext& context) const;

  using CoveredIntervals = crs::Map<GCurve const*, Arr<Interval>>;

  bool m_isNew = true;  // its pairs with other regions are still to be found
  int m_idx;            // its place in the maker, and its number in the sets of one resolve
  Owner<LoopRegion> m_loopRegion;
  bool m_allCurvesWereMadeOfSeeds = false;
  Arr<GCurve const*> m_seedCurves;
  Owner<Envelope> m_innerEnvelope;             // null: not known
  Arr<Arr<Arr<LoopCurveXSec*>>> m_curveXSecs;  // for each loop and curve; the maker owns them
  CoveredIntervals m_sameDirOverlaps;          // where the other curve is the one that stays
  CoveredIntervals m_oppositeDirOverlaps;

 private:
  Err classifyAgainstSeed(RegionMaker const& maker, XYZ const& pnt, GCurve const& seed, PntWithinState* state) const;
};

// A position on a region's curves, with the record.
struct LoopRegionRecIter : LoopRegionCIter {
  LoopRegionRecIter(LoopRegionCIter const& pos, LoopRegionRec* rec) : LoopRegionCIter(pos), m_rec(rec) {}

  LoopRegionRec* m_rec;
};

// The parameter tolerance of a curve: tol as a share of its length, 1e-9 for a curve that is no longer than twice tol.
double getCurveParEps(GCurve const& curve, double tol);
