// The edges made for stretches of the target faces' edges, so that the top faces on both sides share them.
#pragma once

#include "basalt/Containers.h"

class Edge;

struct EdgeSeg {
  Edge* m_pEdge = nullptr;
  double m_startParam = 0, m_endParam = 0;  // ascending
};

class EdgeSegEdgeMap {
 public:
  // Stretches of an edge that start at one place are the same: at one parameter if exact, else within the tolerance.
  explicit EdgeSegEdgeMap(bool isExact = false) : m_isExact(isExact) {}

  // The edge for the stretch, null at first.
  Edge*& operator[](EdgeSeg const& key);
  bool contains(Edge* edge) const { return m_entries.contains(edge); }  // some stretch of it

 private:
  struct Entry {
    EdgeSeg m_key;
    Edge* m_pEdge = nullptr;
  };
  bool m_isExact;
  crs::Map<Edge*, Arr<Entry>> m_entries;
};
