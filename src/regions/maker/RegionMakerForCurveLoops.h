// A region maker for callers that have curve loops and no elements. Rooms are the holes in the resolved regions.
//
// Let walls run into each other: a gap of more than 0.00005 feet joins the rooms beside it. A column that stands free in a
// room is a region of its own, whose area has to be taken off. The pieces of one side of a wall share a tag: who extrudes a
// room gives each curve its own, and leaves out the end of each that isTooShort.
#pragma once

#include "regions/maker/RegionMaker.h"

class RegionMakerForCurveLoops {
 public:
  explicit RegionMakerForCurveLoops(Plane const& plane);

  // An outline, clockwise, and its holes, counter-clockwise. Each region counts as an element of its own. *lastCounter: the
  // number of its curves less one.
  Err addRegion(OwnerArr<CurveLoop> const& loops, int* lastCounter);
  Err resolveRegions();
  int numRegions() const;
  LoopRegion const* getLoopRegion(int i) const;
  LoopRegion* getLoopRegionFW(int i);

  bool isConstructed() const { return bool(m_maker); }  // not after a move
  void dump(ADumpContext& context) const;

 private:
  static constexpr int RoomId = 11100000;

  Owner<RegionMaker> m_maker;
  HostOrLinkElementId m_roomBoundingItem{ElementId(-1), ElementId(RoomId)};
};
