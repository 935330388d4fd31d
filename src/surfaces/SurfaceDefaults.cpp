// What a surface answers where its kind has nothing of its own to say.
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceOffsetOptions.h"

static char const A_SOURCE[] = "Surface";

SurfaceType Surface::surfaceType() const { return SURF_TYPE_BASE; }
bool Surface::isParallelToVec(double const*) const { return false; }
Err Surface::getPointPositionWithRespectToSurface(double const*, PntWithinState*) const { return ERR_NOT_APPLICABLE; }
Err Surface::evaluateThirdOrderPartialDerivatives(double const*, double (*)[2][2][3]) const {
  return ERR_NOT_APPLICABLE;
}
Err Surface::getUVGridDimsFor3DSizeBound(double const*, double*, Envelope const*) const { return ERR_UNSUPPORTED; }
bool Surface::addInnerVerticesForCutting(Plane const*, Arr<double[2]>&, Arr<double[2]>&) const { return false; }

Err Surface::getWorkingCorners(double (*corners)[2]) const {
  if (corners) Envelope::unsetCorners(corners);
  return ERR_NOT_APPLICABLE;
}

Owner<Surface> Surface::offset(double, SurfaceOffsetOptions const*, Err* err, bool* hasMap, TrfUV* trf) const {
  if (err) *err = ERR_UNSUPPORTED;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  return A_FAIL(nullptr, 8, "Surface::offset called in an unimplemented case.");
}

Owner<Surface> Surface::offsetAccurateNearFace(double distance, Face const*, SurfaceOffsetOptions const* options,
                                               bool* hasMap, TrfUV* trf) const {
  Err err = ERR_FAILURE;
  Owner<Surface> result = offset(distance, options, &err, hasMap, trf);
  if (err) return nullptr;
  return result;
}

Err Surface::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::mayHaveConvexities.");
  *may = true;
  return ERR_SUCCESS;
}

Err Surface::mayHaveConcavities(bool, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::mayHaveConcavities.");
  *may = true;
  return ERR_SUCCESS;
}

Err Surface::isConcavePoint(bool flip, double const* uv, bool* concave) const {
  double k[2];
  if (Err const err = computePrincipalCurvatures(this, UV(uv), k)) return err;
  double const sign = flip ? -1 : 1;
  if (concave) *concave = !(sign * k[0] < DOUBLE_EPS && sign * k[1] < DOUBLE_EPS);
  return ERR_SUCCESS;
}

Err Surface::getVolume1Form(double const*, Owner<ParamOneForm>* form) const {
  if (form) form->reset();
  return ERR_FAILURE;
}

Err Surface::getArea1Form(Owner<ParamOneForm>* form) const {
  if (form) form->reset();
  return ERR_FAILURE;
}
