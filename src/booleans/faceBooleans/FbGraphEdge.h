// An edge of an operand with all points at which it may be cut.
#pragma once

#include "booleans/faceBooleans/FbGraphPoint.h"

class Edge;

struct FbGraphEdge {
  // Takes the next number of the thread.
  FbGraphEdge(Edge* edge, int operand);
  FbGraphEdge(FbGraphEdge const&) = delete;

  // A stretch shared with an edge of the other operand.
  struct Overlap {
    FbGraphEdge* m_pOther = nullptr;
    FbGraphPoint* m_pStartPnt = nullptr;
    FbGraphPoint* m_pEndPnt = nullptr;
  };

  // The points along the edge, each once.
  Arr<FbGraphPoint*> const& sortPoints();
  // -1, 0 or 1 by the parameters on the edge for which the first point is being sorted; -99 for bad points.
  static int comparePointParams(FbGraphPoint const* a, FbGraphPoint const* b);
  // Adds the segments into which the edge was cut.
  void getGraphEdgeSegments(FbEdgeSegmentSet* segments) const;

  Edge* m_pEdge;  // null once its segments have taken it over
  int m_nGeom;    // the operand
  Arr<FbGraphPoint*> m_points;
  int m_id;  // also its place among the controller's graph edges
  Arr<Overlap> m_overlaps;
};
