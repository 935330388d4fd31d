#include "quilts/intersectors/SurfaceQuiltIntersector.h"

#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"

static char const A_SOURCE[] = "SurfaceQuilt";

SurfaceQuiltIntersector::~SurfaceQuiltIntersector() = default;

bool SurfaceQuiltIntersector::isSet() const { return m_quilt != nullptr; }

void SurfaceQuiltIntersector::clear() {
  m_quilt = nullptr;
  for (double* corner : m_corners) corner[0] = corner[1] = 0;
  for (int* range : m_patchRanges) {
    range[0] = 1;
    range[1] = 0;
  }
}

void SurfaceQuiltIntersector::getCorners(double (*corners)[2]) const {
  if (!corners) return A_WARN(8, "Abused by bad arguments");
  for (int i = 0; i < 2; ++i)
    for (int axis = 0; axis < 2; ++axis) corners[i][axis] = m_corners[i][axis];
}

Err SurfaceQuiltIntersector::setQuilt(SurfaceQuilt const* quilt, Envelope const* env) {
  clear();
  if (!quilt || !quilt->isSet()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!setAxis(1, *quilt, env) || !setAxis(0, *quilt, env)) {
    A_WARN(8, "Abused by bad arguments or troubled in other mysterious ways");
    clear();
    return ERR_FAILURE;
  }
  m_quilt = quilt;
  return ERR_SUCCESS;
}

bool SurfaceQuiltIntersector::setAxis(int axis, SurfaceQuilt const& quilt, Envelope const* env) {
  Arr<double> const& dividers = quilt.getDividers(axis);
  int& first = m_patchRanges[axis][0];
  int& last = m_patchRanges[axis][1];
  double& low = m_corners[0][axis];
  double& high = m_corners[1][axis];
  if (quilt.getPatchIdxsWithGeomRange(axis, first, last)) return false;
  low = dividers[first];
  high = dividers[last + 1];
  if (!env) return true;

  double const envLow = (*env)[0][axis], envHigh = (*env)[1][axis];
  int a, b;
  if (quilt.getPatchIdxsForUvRange(axis, envLow, envHigh, a, b)) return false;
  if (a >= first) {
    first = a;
    low = std::max(dividers[a], envLow);
  }
  if (b <= last) {
    last = b;
    high = std::min(dividers[b + 1], envHigh);
  }
  return first <= last && high > low + DOUBLE_EPS;
}
