// The offset of a bicubic spline surface: another one, fitted to it.
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/offset/OffsetSurfaceApproximatorNearFace.h"

static char const A_SOURCE[] = "HermiteSurf";

// Empty: it can't be fitted.
static Owner<HermiteSurf> offsetHermiteSurfInternal(HermiteSurf const& surface, OffsetSurfaceApproximator& approximator,
                                                    double distance, SurfaceOffsetOptions const* options) {
  bool const setsEnvelope = options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope();
  if (std::abs(distance) <= DOUBLE_EPS) return surface.copy(setsEnvelope);
  Owner<HermiteSurf> result = approximator.fitSurface(setsEnvelope);
  if (!result) A_WARN(5, "Cannot approximate the offset of a Hermite surface.");
  return result;
}

Owner<Surface> HermiteSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                                   TrfUV* trf) const {
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if ((hasMap != nullptr) != (trf != nullptr)) {
    if (err) *err = ERR_BAD_ARGUMENTS;
    return A_FAIL(nullptr, 8, "Invalid input for HermiteSurf::offset.");
  }
  if (std::abs(distance) > DOUBLE_EPS && offsetFolds(*this, distance)) {
    if (err) *err = ERR_FAILURE;
    return A_FAIL(nullptr, 5, "offset distance is more than radius of curvature at some point");
  }
  OffsetSurfaceApproximator approximator(distance, this, /*domain=*/nullptr);
  Owner<Surface> result = offsetHermiteSurfInternal(*this, approximator, distance, options);
  if (err && !result) *err = ERR_FAILURE;
  if (hasMap) *hasMap = bool(result);
  return result;
}

Owner<Surface> HermiteSurf::offsetAccurateNearFace(double distance, Face const* face,
                                                   SurfaceOffsetOptions const* options, bool* hasMap,
                                                   TrfUV* trf) const {
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if ((hasMap != nullptr) != (trf != nullptr))
    return A_FAIL(nullptr, 8, "Invalid input for HermiteSurf::offsetAccurateNearFace.");
  OffsetSurfaceApproximatorNearFace approximator(distance, this, /*domain=*/nullptr, face);
  Owner<Surface> result = offsetHermiteSurfInternal(*this, approximator, distance, options);
  if (hasMap) *hasMap = bool(result);
  return result;
}
