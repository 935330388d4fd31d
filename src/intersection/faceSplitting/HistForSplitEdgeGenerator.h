// The history of the pieces of an edge that is divided where a face is split.
#pragma once

class EdgeHist;

class HistForSplitEdgeGenerator {
 public:
  virtual ~HistForSplitEdgeGenerator() = default;
  // Called for each edge before it is divided. With firstKeepsEdge, false at first, the first piece stays the old edge and
  // needs no key. Numbers of the keys that nobody sets are -1.
  virtual void getHists(int edgeTag, bool* firstKeepsEdge, EdgeHist* first, EdgeHist* second) = 0;
};
