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

// Closed loops whose points stand one after another from the first point on.
class ContourEdgeIter : public DelaunayEdgeIter {
 public:
  explicit ContourEdgeIter(Arr<int> const& loopSizes);
  void init() override;
  bool isDone() const override { return m_loop >= m_loopSizes.size(); }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_numEdges; }

 private:
  void skipEmptyLoops();

  Arr<int> m_loopSizes;
  int m_numEdges = 0;
  int m_loop = 0, m_position = 0;
  int m_firstPoint = 0;  // of the loop
};

// Open polylines, each of at least two points, which are appended to the points when the iterator is made.
class SilhouetteSegmentIter : public DelaunayEdgeIter {
 public:
  SilhouetteSegmentIter(Arr<Arr<UV>> const* polylines, Arr<double[2]>* points);
  void init() override;
  bool isDone() const override { return m_polyline >= m_numSegments.size(); }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_numEdges; }

 private:
  int m_firstAppended = 0;
  Arr<int> m_numSegments;  // of each polyline
  int m_numEdges = 0;
  int m_polyline = 0, m_position = 0;
  int m_firstPoint = 0;  // of the polyline
};

// The pairs stay with the caller.
class SimpleConstEdgeIter : public DelaunayEdgeIter {
 public:
  explicit SimpleConstEdgeIter(Arr<std::pair<int, int>> const& pairs) : m_pairs(pairs) { SimpleConstEdgeIter::init(); }
  void init() override;
  bool isDone() const override { return m_index >= m_numEdges; }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_numEdges; }

 private:
  Arr<std::pair<int, int>> const& m_pairs;
  int m_index = 0;
  int m_numEdges = 0;
};

// Closed loops of point indices, then single segments. Both stay with the caller.
class ContourAndSegmentEdgeIter : public DelaunayEdgeIter {
 public:
  ContourAndSegmentEdgeIter(Arr<Arr<int>> const& loops, Arr<std::pair<int, int>> const& pairs);
  void init() override;
  bool isDone() const override { return m_loop >= m_numLoops && m_pair >= m_numPairs; }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_numLoopEdges + m_numPairs; }

 private:
  void skipEmptyLoops();

  Arr<Arr<int>> const& m_loops;
  Arr<std::pair<int, int>> const& m_pairs;
  int m_numLoops, m_numLoopEdges = 0, m_numPairs;
  int m_loop = 0, m_position = 0, m_pair = 0;
};

class ContourAndSilhouetteEdgeIter : public DelaunayEdgeIter {
 public:
  ContourAndSilhouetteEdgeIter(Arr<int> const& loopSizes, Arr<Arr<UV>> const* polylines, Arr<double[2]>* points)
      : m_contours(loopSizes), m_silhouettes(polylines, points) {}
  void init() override;
  bool isDone() const override { return m_contours.isDone() && m_silhouettes.isDone(); }
  void increment() override;
  void getEdge(int* const edge) const override;
  int numEdges() const override { return m_contours.numEdges() + m_silhouettes.numEdges(); }

 private:
  ContourEdgeIter m_contours;
  SilhouetteSegmentIter m_silhouettes;
};
