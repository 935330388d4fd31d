// Scratch for splitting edges.
#pragma once

#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

struct EdgeSplitArrays {
  Arr<EdgePnt> m_pnts1, m_pnts2;  // of the two pieces
};

// The calling thread's own. Each split empties it first.
EdgeSplitArrays& getThreadLocalArraysForEdgeSplit();
