// What counts as a crossing of loops.
#pragma once

enum IntersectionCheckType : int {
  ICT_STRICT = 0,               // any contact
  ICT_ALLOW_EDGE_TOUCHING = 1,  // contacts at a vertex of both edges, and overlaps
  ICT_ALLOW_BORDERLINE = 2,     // overlaps and contacts inside an edge
  ICT_ALLOW_TOUCHING = 3        // overlaps that both loops run in the same direction
};

class EdgeIntersectionCheckOptions {
 public:
  int checkType = ICT_STRICT;
  bool checkSelfIntersection = false;
  bool ignoreDegenerateEdges = false;
  bool allowOpenLoopEnds = false;  // contacts at vertices of an open loop are no crossings by themselves
  bool useOldModel = false;
  bool degenTestNoScale = false;
  bool useEdgeDataCache = false;
};
