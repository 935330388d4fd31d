// Unites regions of one plane that overlap: rooms between walls, outlines, cross-sections.
#pragma once

#include <cstdint>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/diagnostics/DebugMode.h"
#include "regions/maker/LoopCurveXSec.h"
#include "regions/maker/LoopRegionRec.h"
#include "regions/maker/LoopSegment.h"
#include "regions/maker/RegionGGen.h"

class DisjointIntSets;
class EnvelopeMgr;
class FreeStarts;
class GGroup;

// Add regions and bubbles, resolve, read the regions. Afterwards more may be added and resolved; only they are then compared
// with the others. Rooms are the holes in the regions that walls make together: the loops after the first, which run
// counter-clockwise.
//
// A step that fails leaves everything as it was then; the elements to blame are among the failed ones. One maker is not for
// several threads at a time.
class RegionMaker {
 public:
  explicit RegionMaker(Plane const& plane);
  RegionMaker(double elevation, bool validateRegions);  // level, at that height
  RegionMaker(RegionMaker&& other);
  ~RegionMaker();

  // --- Input. The counter numbers the curves that a caller adds.

  // An outline, which must run CLOCKWISE about the plane's normal, and its holes, which run counter-clockwise. With
  // keepCurveTypes the tags of the curves are their types, else all are boundaries.
  Err addRegion(OwnerArr<CurveLoop> const& loops, HostOrLinkElementId elemId, bool keepCurveTypes, int& curveCounter);
  // A region around each curve of the chain, as wide as the offset to both sides.
  Err addBubble(CurveLoop const& seedLoop, double offset, HostOrLinkElementId elemId, int& curveCounter);
  // Takes the region over. Null when it isn't valid: then it is deleted.
  LoopRegionRec* acquireLoopRegion(LoopRegion* region, Arr<GCurve const*>* seedCurves);
  // Null for a curve on a tilted plane.
  GCurve* shiftCurveToPlane(GCurve const* curve) const;

  Err resolveRegions();

  // --- Output

  int numRegions() const { return m_regions.size(); }
  LoopRegion const* getLoopRegion(int i) const;  // null: none there
  LoopRegion* getLoopRegionFW(int i);
  OwnerArr<LoopRegionRec> const& getRegions() const { return m_regions; }
  Plane const& getPlane() const { return m_plane; }
  XYZ const& getPlaneNorm() const { return m_planeNorm; }
  double getTolerance() const { return m_tolerance; }

  // What a region's curve was made from, by its tag. ERR_NONE_FOUND: nothing known. Each output may be null.
  Err getRegionCurveData(int tag, int* seedIndex, RegionCurveType* type, GCurve const** seedCurve,
                         HostOrLinkElementId* elemId, int* majorIndex, Envelope const** envelope) const;
  Err getSeedCurveData(int seedIndex, GCurve const** curve, double* offset, HostOrLinkElementId* elemId,
                       int* majorIndex, Envelope const** envelope) const {
    return m_ggen.getSeedCurveData(seedIndex, curve, offset, elemId, majorIndex, envelope);
  }
  SeedCurveRec const* findSeedOfTag(int tag, RegionCurveType* type) const { return m_ggen.findSeedOfTag(tag, type); }
  double getShortCurveParEps(GCurve const& curve) const { return getCurveParEps(curve, m_tolerance); }

  // --- Elements whose curves made a step fail

  void addFailedBoundaryElem(HostOrLinkElementId elemId) const { m_failedBoundaryElems.insert(elemId); }
  void addFailedBoundaryElemFromCurve(GCurve const* curve, AString const& reason) const;  // with journal comments
  void setFailedBoundaryElems(crs::Set<HostOrLinkElementId> const& elems) { m_failedBoundaryElems = elems; }
  void clearFailedBoundaryElems() { m_failedBoundaryElems.clear(); }
  crs::Set<HostOrLinkElementId> const& getFailedBoundaryElems() const { return m_failedBoundaryElems; }
  bool isFailedBoundaryElem(HostOrLinkElementId elemId) const { return m_failedBoundaryElems.count(elemId) > 0; }

  // --- Which of two curves that run along each other stays: that of the element with the smaller second offset

  void setElemOffset(HostOrLinkElementId elemId, double first, double second);
  Err getElemOffset(HostOrLinkElementId elemId, double* first, double* second) const;
  // The other one wins.
  bool preferOtherCurve(GCurve const* a, GCurve const* b) const;
  bool preferOtherLoopSegment(LoopSegment const& a, LoopSegment const& b) const;

  // The segment that goes on from this one's end, null for none.
  Err findNextSegment(LoopSegment const& seg, int end, LoopSegment** next) const;

  // Forgets regions, seeds and offsets.
  void resetInternals();
  void dump(ADumpContext& context) const;
  void dbgDrawRegions(GGroup* group, ElementId id) const;

 private:
  // --- Input

  Err registerBoundaryCurve(GCurve& curve, HostOrLinkElementId elemId, bool keepCurveType, int& curveCounter);
  Err addBubbleAround(GCurve const& curve, double offset, HostOrLinkElementId elemId, int& curveCounter);
  void setSeedEnvelope(int seedIndex, GCurve const& curve);
  Err inflateSeedCurves(Arr<GCurve const*> const& seeds, double offset, LoopRegion& region);

  // --- The steps of resolving, in their order

  Err runResolveSteps();
  void setupInterferingRegions();

  Err intersectAllCurves();
  Err intersectTwoRegions(LoopRegionRec& a, LoopRegionRec& b, EnvelopeMgr& envelopesA, EnvelopeMgr& envelopesB);
  Err intersectTwoLoops(LoopRegionRecIter a, LoopRegionRecIter const& startB, EnvelopeMgr& envelopesA,
                        EnvelopeMgr& envelopesB);
  Err intersectTwoCurves(LoopRegionRecIter const& a, LoopRegionRecIter const& b);
  Err addOverlapXSecs(LoopRegionRecIter const& a, LoopRegionRecIter const& b, Interval const& rangeA,
                      Interval const& rangeB, bool opposite, bool* isRecorded);
  Err addNewXSec(LoopRegionRecIter const& a, LoopRegionRecIter const& b, double paramA, double paramB,
                 LoopCurveXSecType const* typesA, LoopCurveXSecType const* typesB);

  Err makeLoopSegments(OwnerArr<LoopSegment>& segs);
  Err makeLoopSegments(LoopRegionRec& rec, int loopIdx, OwnerArr<LoopSegment>& segs);
  Err closeSegment(LoopSegment& seg, LoopSegment const& next);
  void updateShortestSegmentLength(double length);
  double getShortestSegmentLength() const { return m_shortestSegmentLength; }

  Err deleteCoveredLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets);
  // Also finds the regions on whose boundary the segment lies, and one to unite its own with, -1 for none.
  Err findWhetherCovered(LoopSegment& seg, std::vector<int>& bounded, int& other, bool& isCovered) const;
  bool findFreePoint(LoopSegment const& seg, XYZ* pnt) const;
  bool isOutside(int region, XYZ const& pnt) const;
  void resolveBoundaryPairs(OwnerArr<LoopSegment>& segs, std::vector<std::vector<int>> const& bounded,
                            DisjointIntSets& sets) const;
  bool overlappingLoopSegments(LoopSegment const& a, LoopSegment const& b, bool& reversed, bool& inside) const;

  Err connectLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets);
  Err linkSegments(OwnerArr<LoopSegment>& segs, std::vector<LoopSegmentStatus> const& unlinkedStatus, bool isOneAtATime,
                   DisjointIntSets& sets, std::vector<LoopSegment*>* loose);
  Err linkAtCrossings(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets);
  Err connectFrom(LoopSegment& seg, int end, DisjointIntSets& sets);
  bool isOutline(LoopSegment const& seg, bool ifShort) const;
  bool isOnlyBoundary(LoopSegment const& seg) const;
  Err leadOverGaps(OwnerArr<LoopSegment>& segs) const;
  Err leadOn(LoopSegment& open, FreeStarts const& starts) const;

  Err mergeLoopRegionsForConnectedLoopSegments(OwnerArr<LoopSegment>& segs, DisjointIntSets& sets);
  Err makeLoopFromSegments(LoopSegment& first, DisjointIntSets& sets, Owner<CurveLoop>* out) const;
  Err closeGap(LoopSegment const& seg, XYZ const& from, XYZ const& to, CurveLoop& loop) const;
  bool hasOutline(OwnerArr<CurveLoop> const& loops, std::vector<int> const& chosen) const;
  bool reportLostRegions(crs::Set<int> const& regions) const;
  void absorbRegion(LoopRegionRec& survivor, int idx);
  void dropInvalidRegions();
  bool separateOutlines(int idx);
  void resetCrossings();

  void reportSegment(LoopSegment const& seg, char const* reason) const;
  bool isRegionIdx(int i) const { return i >= 0 && i < m_regions.size(); }

  OwnerArr<LoopRegionRec>& getRegionsFW() { return m_regions; }

  bool m_validateRegions = true;  // regions that come out invalid are dropped
  Plane m_plane;
  XYZ m_planeNorm;
  OwnerArr<LoopRegionRec> m_regions;
  RegionGGen m_ggen;
  Arr<Arr<int>> m_interferingRegions;  // for each region those with boxes that meet its own, unless both are old
  TessEpsCntrl m_tessEpsCntrl;
  double m_tolerance;
  double m_shortestSegmentLength = 1e30;
  bool m_isUnfinished =
      false;  // the last resolve failed: its crossings are of no use, and no pair of regions is done with
  OwnerArr<LoopCurveXSec> m_xsecs;
  crs::Map<HostOrLinkElementId, std::pair<double, double>> m_elemOffsets;
  mutable crs::Set<HostOrLinkElementId> m_failedBoundaryElems;
};

void dbgDrawLoopSegment(LoopSegment const* segment, ElementId id);
void dbgDrawLS(LoopSegment const* segment);

namespace DebugModes {
extern DebugMode const RoomAlgorithmTimer;
}

// Calls and their time, under that mode.
extern int64_t s_addRegion, s_addRegion__Count;
