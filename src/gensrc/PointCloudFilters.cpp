#include "solids/analysis/PointCloudFilters.h"

#include "gensrc/PublicCall.h"

Owner<PointCloudFilter> PointCloudFilterFactory::createMultiPlaneFilter(OwnerArr<Plane> const& planes, int count) {
  return PublicCall().translate([&] { return createMultiPlaneFilter_(planes, count); });
}

Owner<PointCloudFilter> PointCloudFilterFactory::createMultiPlaneFilter(OwnerArr<Plane> const& planes) {
  return createMultiPlaneFilter(planes, planes.size());
}

Owner<Outline> PointCloudFilterUtils::getFilteredOutline(PointCloudFilter const& filter, Outline const& outline) {
  return PublicCall().translate([&] { return getFilteredOutline_(filter, outline); });
}
