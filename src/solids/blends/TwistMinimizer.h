// The vertices of two profiles that a blend joins unless its caller says otherwise.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "solids/blends/VertexPair.h"

class CurveLoop;
class Trf;

// Reduces both loops to the chords of their curves and joins each vertex of the larger one to a vertex of the other, going
// around both together, so that the squared angles between the chords that leave them add up to the least.
class TwistMinimizer {
 public:
  // Does all the work. The transforms, which may be null, bring the loops into one frame. Both loops must be open, or both
  // closed. The pairs are those of the first loop's vertices with the second's; they stay as they are after a failure.
  TwistMinimizer(CurveLoop const* loop1, Trf const* trf1, CurveLoop const* loop2, Trf const* trf2,
                 crs::Set<VertexPair>* vertexPairs);

  bool constructedOk() const { return m_constructedOk; }
  double getPrice() const { return m_price; }  // in radians squared; 1e30 after a failure

 private:
  // Whether an entry of the larger list is passed over or joined to the current one of the smaller.
  enum Choice : char { MATCH, SKIP };

  static int computeRunningTime(bool loopsOpen, int numDirsMax, int numDirsMin);
  static int computeMemoryUsage(int numDirsMax, int numDirsMin);

  void minimize();
  Err go();
  double computePrice(int larger, int smaller) const;
  // The least price when the larger loop begins at this vertex, and how it comes about: a row of choices for each vertex of
  // the smaller loop but the last.
  double chooseMatches(int offset, Arr<double>& costs, Arr<Choice>& choices) const;
  // For each vertex of the larger loop that of the smaller one.
  void readPartners(Arr<Choice> const& choices, Arr<int>& partners) const;

  int m_numDirsMax = 0;
  int m_numDirsMin = 0;
  double m_price = 1e30;
  Arr<XYZ> m_dirs1, m_dirs2;
  bool m_secondHasMore = false;
  crs::Set<VertexPair>* m_pVertexPairs;
  bool m_constructedOk = false;
  bool m_loopsOpen = false;
};

// For each vertex the chord that leaves it, turned by the transform unless that is null. From the end of an open loop it
// leads back to the start.
Err curveLoopToDirs(CurveLoop const* loop, Trf const* trf, Arr<XYZ>* dirs);
