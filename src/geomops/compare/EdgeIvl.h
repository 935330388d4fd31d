// Stretches of an edge.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class GEdge;

// Parameters in stored order.
struct EdgeIvl {
  double m_startParam = 0, m_endParam = 1;
  EdgePnt m_startPnt, m_endPnt;

  EdgeIvl() = default;
  explicit EdgeIvl(GEdge const* edge);  // all of it

  bool operator<(EdgeIvl const& other) const { return m_startParam < other.m_startParam; }
};

// Sorts the stretches and joins those that overlap or touch.
Err consolidateEdgeIvls(Arr<EdgeIvl>* ivls, int* numIvls = nullptr);
