// Pictures and point clouds in the node tree. What they show stays with the host.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/GNode.h"

// A rectangle in space, centred on the origin of its transform.
class GImage : public GNode {
  A_RUNTIME(GImage, GNode)

  Trf m_trf;
  XYZ m_u = {1, 0, 0}, m_v = {0, 1, 0};
  double m_width = 0, m_height = 0;
  bool m_hasData = false;

  GImage();
  GImage(Trf const& trf, double const u[3], double const v[3], double width, double height, bool hasData);
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
};

// A picture of fixed size on the screen.
class GBitmap : public GNode {
  A_RUNTIME(GBitmap, GNode)

  GBitmap();
  explicit GBitmap(double const anchor[3]);
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  void getCoord(double p[3]) const { std::copy_n(&m_coord.x, 3, p); }

 private:
  XYZ m_coord;
};

class GPointCloud : public GNode {
  A_RUNTIME(GPointCloud, GNode)

  Arr<double[3]> m_pnts;

  GPointCloud();
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  bool getOutline(Outline* out) const;  // false: no points
};
