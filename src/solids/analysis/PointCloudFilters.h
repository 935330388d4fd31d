// Planes that bound a point cloud.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/system/PointCloudFilter.h"

class Plane;

class PointCloudFilterFactory : public ReferenceableClass {
 public:
  // A count below 0 means none, one above the number of planes all of them.
  static Owner<PointCloudFilter> createMultiPlaneFilter(OwnerArr<Plane> const& planes, int count);
  static Owner<PointCloudFilter> createMultiPlaneFilter(OwnerArr<Plane> const& planes);

 private:
  static Owner<PointCloudFilter> createMultiPlaneFilter_(OwnerArr<Plane> const& planes, int count);
};

class PointCloudFilterUtils : public ReferenceableClass {
 public:
  // The box around what the planes of the filter leave of a box. Other filters leave it as it is.
  static Owner<Outline> getFilteredOutline(PointCloudFilter const& filter, Outline const& outline);
  // Planes keep the side to which their normals point.
  static Outline trimmedBoxOutline(Outline const& box, Arr<SimplePlane> const& planes);

 private:
  static Owner<Outline> getFilteredOutline_(PointCloudFilter const& filter, Outline const& outline);
};
