// A point that is drawn.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/nodes/GNode.h"

// A leaf of the tree with a position, a size and a debug mark; it answers for its own box, so no
// sub-nodes are asked.
class GPoint : public GNode {
  A_RUNTIME(GPoint, GNode)

  XYZ m_pnt;
  int32_t m_size = 0;
  bool m_isDebugPoint = false;

  GPoint();
  explicit GPoint(double const p[3]);
  GPoint(double x, double y, double z);
  Owner<GPoint> copy() const;
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  void markAsDebugPoint() { m_isDebugPoint = true; }
};
