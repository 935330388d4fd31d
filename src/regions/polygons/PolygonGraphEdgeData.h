// An edge of a polygon graph.
#pragma once

#include <cstdint>
#include <utility>

// Left and right are seen from the start, the vertex with the lower index, to the end.
struct PolygonGraphEdgeData {
  enum Flag : std::uint8_t {
    redLeft = 1,  // red area lies to the left
    redRight = 2,
    blueLeft = 4,
    blueRight = 8,
    openEdge = 16,  // part of an open line
    AREAS = redLeft | redRight | blueLeft | blueRight
  };

  int start, end;
  std::uint8_t flags;

  PolygonGraphEdgeData() = default;
  // The flags are those seen from the first vertex.
  PolygonGraphEdgeData(int from, int to, unsigned flags)
      : start(from), end(to), flags(static_cast<std::uint8_t>(from <= to ? flags : swapSides(flags))) {
    if (from > to) std::swap(start, end);
  }

  // Where the edge leads when it is followed from the start (0) or back (1).
  int getEnd(int direction) const { return direction ? start : end; }
  // What lies to the left then, as a set of redLeft and blueLeft.
  unsigned getArea(int direction) const { return (flags >> direction) & (redLeft | blueLeft); }
  // The colours of which the edge is a boundary.
  unsigned getBounded() const { return getArea(0) ^ getArea(1); }
  bool isOpen() const { return flags & openEdge; }
  bool joins(PolygonGraphEdgeData const& other) const { return start == other.start && end == other.end; }

 private:
  // The flag of each side stands beside that of the other.
  static constexpr unsigned LEFT_FLAGS = redLeft | blueLeft;
  static unsigned swapSides(unsigned flags) {
    return (flags & LEFT_FLAGS) << 1 | (flags >> 1 & LEFT_FLAGS) | (flags & openEdge);
  }
};
