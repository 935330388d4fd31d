// The offset of a surface, fitted with care only where it comes near a planar face.
#pragma once

#include "basalt/Geometry.h"
#include "surfaces/offset/OffsetSurfaceApproximator.h"

class Face;

class OffsetSurfaceApproximatorNearFace : public OffsetSurfaceApproximator {
 public:
  // For a face that isn't planar, or null, the whole offset is fitted with care.
  OffsetSurfaceApproximatorNearFace(double distance, Surface const* basis, double const (*domain)[2], Face const* face);

  bool shouldPreCheckCell() const override { return m_isActive; }
  bool shouldCheckCell(SplineSrfNode const* node00, SplineSrfNode const* node10, SplineSrfNode const* node01,
                       SplineSrfNode const* node11, double extentU, double extentV) const override;

 private:
  bool m_isActive = false;
  Trf m_toPlane;  // into the frame of the face's plane, in which the box stands
  XYZ m_boxMin, m_boxMax;
};
