#include "solids/blends/ValidateVertexPairSet.h"

#include <algorithm>

namespace {

// The vertices of the right profile that one vertex of the left is joined to. They must follow each other around it.
struct VertexRun {
  bool isFull() const { return start < 0; }  // until its ends are fixed from outside
  bool holdsInside(int vertex) const {
    return vertex != start && vertex != end && std::binary_search(vertices.begin(), vertices.end(), vertex);
  }
  bool findEnds(int numRight);
  void setEnds(int first, int last) {
    start = first;
    end = last;
  }

  Arr<int> vertices;  // ascending
  int start = -1, end = -1;
};

// False when there is more than one stretch.
bool VertexRun::findEnds(int numRight) {
  int const n = vertices.size();
  if (n == numRight) return true;
  for (int i = 0; i < n; ++i) {
    int const vertex = vertices[i], before = vertices[(i + n - 1) % n], after = vertices[(i + 1) % n];
    if (before != (vertex + numRight - 1) % numRight) {
      if (start >= 0) return false;
      start = vertex;
    }
    if (after != (vertex + 1) % numRight) end = vertex;
  }
  return true;
}

// Each vertex of either side takes part.
bool coversBothSides(crs::Set<VertexPair> const& pairs, int numLeft, int numRight) {
  crs::Set<int> left, right;
  for (VertexPair const& pair : pairs) {
    if (pair.first() < 0 || pair.first() >= numLeft || pair.second() < 0 || pair.second() >= numRight) return false;
    left.insert(pair.first());
    right.insert(pair.second());
  }
  return int(left.size()) == numLeft && int(right.size()) == numRight;
}

// A vertex that is joined to the whole right profile starts and ends where the others leave off.
bool fixEndsOfFullRun(Arr<VertexRun>& runs, int numRight) {
  VertexRun* full = nullptr;
  crs::Set<int> others;
  for (VertexRun& run : runs) {
    if (!run.isFull()) {
      others.insert(run.vertices.begin(), run.vertices.end());
    } else if (full) {
      return false;
    } else {
      full = &run;
    }
  }
  if (!full) return true;
  if (others.empty() || others.size() > 2) return false;

  auto const next = [&](int vertex) { return (vertex + 1) % numRight; };
  int const low = *others.begin(), high = *others.rbegin();
  if (low == high) {
    full->setEnds(next(low), low);
  } else if (next(low) == high) {
    full->setEnds(high, low);
  } else if (next(high) == low) {
    full->setEnds(low, high);
  } else {
    return false;
  }
  return true;
}

bool takesOverFrom(VertexRun const& run, VertexRun const& before, int numRight) {
  return std::none_of(run.vertices.begin(), run.vertices.end(), [&](int v) { return before.holdsInside(v); }) &&
         (run.start == before.end || run.start == (before.end + 1) % numRight);
}

bool isMapping(crs::Set<VertexPair> const& pairs, int numLeft, int numRight) {
  if (!coversBothSides(pairs, numLeft, numRight)) return false;
  if (numLeft == 1 || numRight == 1 || (numLeft == 2 && numRight == 2)) return true;

  Arr<VertexRun> runs(numLeft);
  for (VertexPair const& pair : pairs) runs[pair.first()].vertices.append(pair.second());
  for (VertexRun& run : runs)
    if (!run.findEnds(numRight)) return false;
  if (!fixEndsOfFullRun(runs, numRight)) return false;
  for (int i = 0; i < numLeft; ++i)
    if (!takesOverFrom(runs[i], runs[(numLeft - 1 + i) % numLeft], numRight)) return false;
  return true;
}

}

Err validateVertexPairSet(crs::Set<VertexPair> const& pairs, int const vertexCounts[2]) {
  int const numFirst = vertexCounts[0], numSecond = vertexCounts[1];
  if (numSecond != 2 || numFirst <= 2) return isMapping(pairs, numFirst, numSecond) ? ERR_SUCCESS : ERR_FAILURE;
  crs::Set<VertexPair> exchanged;
  for (VertexPair const& pair : pairs) exchanged.insert({pair.second(), pair.first()});
  return isMapping(exchanged, numSecond, numFirst) ? ERR_SUCCESS : ERR_FAILURE;
}
