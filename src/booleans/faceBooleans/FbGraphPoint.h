// Where edges of the two operands end or meet.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"

struct FbEdgeSegment;
struct FbGraphEdge;

// By number.
struct CompareFbGraphEdgesById {
  bool operator()(FbGraphEdge const* a, FbGraphEdge const* b) const;
};
struct CompareFbEdgeSegmentsById {
  bool operator()(FbEdgeSegment const* a, FbEdgeSegment const* b) const;
};
using FbEdgeSegmentSet = crs::Set<FbEdgeSegment*, CompareFbEdgeSegmentsById>;

// Where a point comes from.
enum FbGraphPointFlags : unsigned { FbgpEndInGeom1 = 1, FbgpEndInGeom0 = 2, FbgpIntersection = 4 };

struct FbGraphPoint {
  // Takes the next number of the thread.
  explicit FbGraphPoint(XYZ const& pnt);
  FbGraphPoint(FbGraphPoint const&) = delete;

  bool isPointFrom(unsigned flags) const;  // any of them

  unsigned m_flags = 0;
  XYZ m_pnt;
  FbGraphEdge* m_pSortEdge = nullptr;  // while the points of that edge are being sorted
  crs::Map<FbGraphEdge*, double, CompareFbGraphEdgesById> m_edgeParams;  // on each edge through the point, 0 to 1
  FbEdgeSegmentSet m_segments;                                           // that start or end here
  int m_id;
};
