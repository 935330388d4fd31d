// The history of the edges that projected curves make on a face.
#pragma once

#include "basalt/Codes.h"

class EdgeHist;

class SplitFaceWithCurvesEdgeHistGenerator {
 public:
  // Of an edge of a curve, both counted from 0: the curves as they were handed in, the edges along their curve. After a
  // failure the edge gets its default key.
  virtual Err generateEdgeHist(int curveIdx, int edgeIdx, EdgeHist* hist) const = 0;

 protected:
  SplitFaceWithCurvesEdgeHistGenerator() = default;
  SplitFaceWithCurvesEdgeHistGenerator(SplitFaceWithCurvesEdgeHistGenerator const&) = default;
  SplitFaceWithCurvesEdgeHistGenerator& operator=(SplitFaceWithCurvesEdgeHistGenerator const&) = default;
  ~SplitFaceWithCurvesEdgeHistGenerator() = default;  // never deleted through this class
};
