// An order of nodes for dumps that depends on where they lie, not on their tags and addresses.
//
// Comparisons answer -1 when the first argument comes before the second, 1 when behind it, and 0 when all numbers agree
// within the tolerance. They are no strict order: sort with stableInsertionSort.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Envelope;
class Face;
class Outline;

int DBG_Vec3dCompare(double const a[3], double const b[3], double tolerance);

// By the low corner, then by the size. As a predicate it puts the greater one first.
class DBG_CompareEnvelopesByLocationAndSize {
 public:
  explicit DBG_CompareEnvelopesByLocationAndSize(double tolerance) : m_tolerance(tolerance) {}
  static int compare(Envelope const& a, Envelope const& b, double tolerance);
  bool operator()(Envelope const& a, Envelope const& b) const { return compare(a, b, m_tolerance) == 1; }

 private:
  double m_tolerance;
};

class DBG_CompareOutlinesByLocationAndSize {
 public:
  explicit DBG_CompareOutlinesByLocationAndSize(double tolerance) : m_tolerance(tolerance) {}
  static int compare(Outline const& a, Outline const& b, double tolerance);
  bool operator()(Outline const& a, Outline const& b) const { return compare(a, b, m_tolerance) == 1; }

 private:
  double m_tolerance;
};

// Walks once over all edges of a face, from the one with the greatest envelope on.
class DBG_ConstEdgeLoopIterShiftedByEnvelope {
 public:
  DBG_ConstEdgeLoopIterShiftedByEnvelope(Face const* face, double tolerance);
  Edge const* data() const { return isDone() ? nullptr : m_edges[m_current]; }
  void increment();
  bool isDone() const { return m_current == -1; }

 private:
  Arr<Edge const*> m_edges;
  int m_current = -1, m_start = -1;
};
