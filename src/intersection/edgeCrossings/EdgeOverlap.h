// A stretch where two edges coincide.
#pragma once

#include "pictor/nodes/brep/EdgePnt.h"

struct EdgeOverlap {
  // [edge][end]: on the first edge in ascending order, on the second at the same two places, so that they descend when the
  // edges run against each other.
  double m_edgeParams[2][2];
  EdgePnt m_edgePnts[2][2];
};
