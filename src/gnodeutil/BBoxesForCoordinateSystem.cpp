#include "gnodeutil/BBoxesForCoordinateSystem.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "MockUtils";

Err computeBBoxesForCoordinateSystem(Geometry const* geom, double const* xAxis, double const* yAxis, double (*box)[3],
                                     bool inModel) {
  if (!geom || !xAxis || !yAxis || !box || !vecsAreOrthogonal(xAxis, yAxis))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  if (vecsAreParallel(xAxis, XYZ(1, 0, 0)) == 1 && vecsAreParallel(yAxis, XYZ(0, 1, 0)) == 1) {
    Outline outline;
    if (geom->computeBBoxes(&outline)) return A_FAIL(ERR_FAILURE, 8, "Failed. Unexpected");
    std::copy_n(outline.m_min, 3, box[0]);
    std::copy_n(outline.m_max, 3, box[1]);
    return ERR_SUCCESS;
  }

  XYZ axes[3];
  if (vecUnit(xAxis, axes[0]) || vecUnit(yAxis, axes[1]) || vecCrossUnit(xAxis, yAxis, axes[2]))
    return A_FAIL(ERR_FAILURE, 8, "Failed. Unexpected");
  double extents[3][2];
  for (int i = 0; i < 3; ++i)
    if (geom->findExtremaInDirection(axes[i], extents[i])) return A_FAIL(ERR_FAILURE, 8, "Failed. Unexpected");
  for (int end = 0; end < 2; ++end) {
    XYZ const inFrame(extents[0][end], extents[1][end], extents[2][end]);
    XYZ const corner = inModel ? axes[0] * inFrame.x + axes[1] * inFrame.y + axes[2] * inFrame.z : inFrame;
    std::copy_n(static_cast<double const*>(corner), 3, box[end]);
  }
  return ERR_SUCCESS;
}
