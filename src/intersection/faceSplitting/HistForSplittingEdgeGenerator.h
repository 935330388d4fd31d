// The history of the edges along which a face is split.
#pragma once

class EdgeHist;

class HistForSplittingEdgeGenerator {
 public:
  // Called for each new edge, in the order of the pieces of the split that don't run along the boundary of the face.
  virtual void getHist(int xSegIdx, EdgeHist* hist) = 0;
  virtual ~HistForSplittingEdgeGenerator() = default;  // last, so that getHist keeps its place in the table
};
