// A point that stands for a piece of a curved side while a region is creased.
#pragma once

#include "basalt/Geometry.h"

struct ACCurvedEdgeVertex {
  int m_curveIndex;        // the point where its curve starts
  double m_param;          // on the curve
  XYZ m_point;             // u, v and height
  bool m_isCorner = true;  // of some sub-region; otherwise it only shows which curve a side runs along
  int m_tag = -1;          // for the caller
  int m_ordinal = -1;      // for the caller
  int m_prevVertex = -1;   // neighbours along the curve
  int m_nextVertex = -1;
};
