// The boundary segments of a domain, as pairs of point indices.
#pragma once

#include <utility>

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

class DelaunayEdgeIter {
 public:
  virtual ~DelaunayEdgeIter() = default;
  virtual void init() = 0;
  virtual bool isDone() const = 0;
  virtual void increment() = 0;
  virtual void getEdge(int* const edge) const = 0;
  virtual int numEdges() const = 0;
};

// Yields a list of edges that its subclasses fill when they are made.
class EdgeListIter : public DelaunayEdgeIter {
 public:
  void init() override { m_index = 0; }
  bool isDone() const override { return m_index >= m_edges.size(); }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_edges.size(); }

 protected:
  // Closed loops whose points stand one after another from the first point on.
  void addContours(Arr<int> const& loopSizes);
  // Appends the points of open polylines, each of at least two, to the points.
  void addPolylines(Arr<Arr<UV>> const* polylines, Arr<double[2]>* points);
  void addLoop(Arr<int> const& loop);
  void addPairs(Arr<std::pair<int, int>> const& pairs) { m_edges.appendAll(pairs); }

 private:
  Arr<std::pair<int, int>> m_edges;
  int m_index = 0;
};

class ContourEdgeIter : public EdgeListIter {
 public:
  explicit ContourEdgeIter(Arr<int> const& loopSizes) { addContours(loopSizes); }
};

class SilhouetteSegmentIter : public EdgeListIter {
 public:
  SilhouetteSegmentIter(Arr<Arr<UV>> const* polylines, Arr<double[2]>* points) { addPolylines(polylines, points); }
};

class SimpleConstEdgeIter : public EdgeListIter {
 public:
  explicit SimpleConstEdgeIter(Arr<std::pair<int, int>> const& pairs) { addPairs(pairs); }
};

// Loops of point indices, then single segments.
class ContourAndSegmentEdgeIter : public EdgeListIter {
 public:
  ContourAndSegmentEdgeIter(Arr<Arr<int>> const& loops, Arr<std::pair<int, int>> const& pairs) {
    for (Arr<int> const& loop : loops) addLoop(loop);
    addPairs(pairs);
  }
};

class ContourAndSilhouetteEdgeIter : public EdgeListIter {
 public:
  ContourAndSilhouetteEdgeIter(Arr<int> const& loopSizes, Arr<Arr<UV>> const* polylines, Arr<double[2]>* points) {
    addContours(loopSizes);
    addPolylines(polylines, points);
  }
};
