// Filters for point clouds; the one kind that geometry makes is bounded by planes.
#pragma once

#include "basalt/containers/Arr.h"
#include "basalt/containers/Counted.h"
#include "basalt/containers/Owner.h"
#include "basalt/geometry/SimplePlane.h"

class MultiPlaneFilter;

class PointCloudFilter : public ReferenceableClass {
 public:
  // Keeps the planes in their order. None at all is valid.
  static Owner<PointCloudFilter> createMultiPlaneFilter(Arr<SimplePlane> const& planes, int count);
  static MultiPlaneFilter const* extractMultiPlaneFilter_(PointCloudFilter const& f);  // null for another kind
};

class MultiPlaneFilter : public PointCloudFilter {
 public:
  Arr<SimplePlane> getPlanes() const { return m_planes; }
  int getCount() const { return m_count; }

 private:
  friend class PointCloudFilter;
  MultiPlaneFilter(Arr<SimplePlane> const& planes, int count) : m_planes(planes), m_count(count) {}

  Arr<SimplePlane> m_planes;
  int m_count;
};
