// The offset of a bicubic spline surface: another one, fitted to it.
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetSurfaceApproximatorNearFace.h"

static char const A_SOURCE[] = "HermiteSurf";

namespace {

// The surface keeps its parameters, so that its envelope holds for the offset too. Empty: it can't be fitted.
Owner<HermiteSurf> offsetHermiteSurfInternal(HermiteSurf const& surface, HermiteSrfApproximatorHelper& approximator,
                                             double distance, SurfaceOffsetOptions const* options) {
  bool const setsEnvelope = options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope();
  if (std::abs(distance) <= DOUBLE_EPS) return surface.copy(setsEnvelope);

  Owner<HermiteSurf> result(new HermiteSurf);
  result->setOrientFlag(surface.getOrientFlag());
  if (result->approximateFcn(approximator))
    return A_FAIL(nullptr, 5, "Cannot approximate the offset of a Hermite surface.");
  Envelope envelope;
  if (setsEnvelope) (void)surface.getEnvelope(&envelope);
  result->setEnvelope(envelope);
  return result;
}

}

Owner<Surface> HermiteSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* flag,
                                   TrfUV* trf) const {
  if (err) *err = ERR_SUCCESS;
  if (flag) *flag = false;
  if (trf) trf->identity();
  if ((flag != nullptr) != (trf != nullptr)) {
    if (err) *err = ERR_BAD_ARGUMENTS;
    return A_FAIL(nullptr, 8, "Invalid input for HermiteSurf::offset.");
  }
  OffsetSurfaceApproximator approximator(distance, this, /*domain=*/nullptr);
  Owner<Surface> result = offsetHermiteSurfInternal(*this, approximator, distance, options);
  if (err && !result) *err = ERR_FAILURE;
  if (flag) *flag = bool(result);
  return result;
}

Owner<Surface> HermiteSurf::offsetAccurateNearFace(double distance, Face const* face,
                                                   SurfaceOffsetOptions const* options, bool* flag, TrfUV* trf) const {
  if (flag) *flag = false;
  if (trf) trf->identity();
  if ((flag != nullptr) != (trf != nullptr))
    return A_FAIL(nullptr, 8, "Invalid input for HermiteSurf::offsetAccurateNearFace.");
  OffsetSurfaceApproximatorNearFace approximator(distance, this, /*domain=*/nullptr, face);
  Owner<Surface> result = offsetHermiteSurfInternal(*this, approximator, distance, options);
  if (flag) *flag = bool(result);
  return result;
}
