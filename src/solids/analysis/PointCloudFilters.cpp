#include "solids/analysis/PointCloudFilters.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/draw/BoundedSpace.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "PointCloudFilterFactory";

Owner<PointCloudFilter> PointCloudFilterFactory::createMultiPlaneFilter_(OwnerArr<Plane> const& planes, int count) {
  Arr<SimplePlane> simplePlanes;
  simplePlanes.reserve(planes.size());
  for (int i = 0; i < planes.size(); ++i) {
    if (!planes[i]) throw ArgumentNullException(getImplementationId(A_SOURCE), "planes");
    simplePlanes.append({planes[i]->getOrigin(), planes[i]->getNorm()});
  }
  return PointCloudFilter::createMultiPlaneFilter(simplePlanes, std::clamp(count, 0, planes.size()));
}

Owner<Outline> PointCloudFilterUtils::getFilteredOutline_(PointCloudFilter const& filter, Outline const& outline) {
  MultiPlaneFilter const* const planes = PointCloudFilter::extractMultiPlaneFilter_(filter);
  return Owner<Outline>(new Outline(planes ? trimmedBoxOutline(outline, planes->getPlanes()) : outline));
}

Outline PointCloudFilterUtils::trimmedBoxOutline(Outline const& box, Arr<SimplePlane> const& planes) {
  Geometry solid{TessEpsCntrl(0)};
  if (createGeometryFromBoundedSpace(BoundedSpace(box), &solid)) return box;

  Outline trimmed;
  for (int i = planes.size() - 1; i >= 0; --i) {
    SimplePlane const& plane = planes[i];
    int const position = bboxPositionWithRespectToPlane(box.m_min, box.m_max, plane.m_origin, plane.m_normal);
    if (position == -1) return trimmed;
    if (position == 1) continue;
    solid.cutWithPlaneInPlace(Plane(plane.m_normal, plane.m_origin), CutWithPlaneOptions().setNoGeomGenerator(true));
  }
  return solid.computeBBoxes(&trimmed) ? box : trimmed;
}
