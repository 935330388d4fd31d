// The trapezoids into which level lines through the corners of a polygon cut the plane.
#pragma once

#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

// Of the neighbours above and below, the first is the left one. Neighbours and segments below 1 are none.
struct Trapezoid {
  enum State { VALID = 1, MERGED = 2 };

  int leftSeg = -1, rightSeg = -1;
  UV top, bottom;  // their heights bound it
  int above1 = 0, above2 = 0;
  int below1 = 0, below2 = 0;
  int sinkNode = 0;      // its leaf in the query structure
  int pendingAbove = 0;  // a third neighbour above while a segment is threaded, and where it lies: 1 right, 2 left
  int pendingSide = 0;
  int state = VALID;
};

// Trapezoid 0 is never used. Any index outside the table ends the attempt.
class TrapTable {
 public:
  // Starts again with trapezoid 0 alone and room for as many as told.
  void resize(int capacity);
  void extend() { m_traps.extend(); }

  Trapezoid& operator[](int i) { return const_cast<Trapezoid&>(std::as_const(*this)[i]); }
  Trapezoid const& operator[](int i) const {
    if (i < 0 || i >= m_traps.size()) [[unlikely]]
      stopForIndex();
    return m_traps.data()[i];
  }

 private:
  [[noreturn]] static void stopForIndex();

  Arr<Trapezoid> m_traps;
};
