// A polyline node.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/nodes/GNode.h"

// A node, not a curve: callers test for both separately.
class GPolyLine : public GNode {
  A_RUNTIME(GPolyLine, GNode)

 public:
  explicit GPolyLine(int tag = -1);  // may stay empty

  void dump(ADumpContext& context) const override;
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  void setCoord(Arr<double[3]> const& pnts);
  void setCoord(Arr<XYZ> const& pnts);
  void setCoord(int i, double const* p);
  int getNumCoords() const { return m_coords.size(); }
  double const* getCoord(int i) const { return m_coords[i]; }
  Arr<double[3]> const& getCoords() const { return m_coords; }

  // t runs from 0 to 1, with the same share for every side, and is clamped. An empty polyline gives 0.
  void evaluate(double t, double* p, double* unitDir = 0) const;
  Owner<GPolyLine> copy() const;

  bool m_filled = false;
  uint8_t m_flags = 0;
  int m_extra = 0;

 private:
  Arr<double[3]> m_coords;
};
