// A polyline node.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/nodes/GNode.h"

class GPolyLine : public GNode {  // getGNodeType 31
 public:
  explicit GPolyLine(int tag = -1);  // may stay empty
  void setCoord(Arr<double[3]> const&);
  void setCoord(int i, double const* p);
  int getNumCoords() const;
  double const* getCoord(int i) const;
  Arr<double[3]> const& getCoords() const;
  void evaluate(double t, double* p,
                double* unitDir = 0) const;  // t 0..1, every side the same share of t; clamped; empty: 0
  Owner<GPolyLine> copy() const;             // with the three members below
  bool m_filled = false;
  uint8_t m_flags = 0;
  int m_extra = 0;
};
