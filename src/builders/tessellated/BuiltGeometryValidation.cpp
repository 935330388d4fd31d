#include "builders/tessellated/BuiltGeometryValidation.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanSolids.h"
#include "builders/tessellated/TessDebugModes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "TessShapeFactory";

static Outline getOutline(Arr<Arr<TessFaceDesc>> const& faceSets) {
  Outline outline;
  for (Arr<TessFaceDesc> const& faceSet : faceSets)
    for (TessFaceDesc const& face : faceSet)
      for (Arr<XYZ> const& loop : face.getBoundary())
        for (XYZ const& pnt : loop) outline.addPoint(pnt);
  return outline;
}

static void checkByIntersection(Geometry const* geometry, Outline const& outline, ShapeBuildLog* log) {
  bool failed;
  int code;
  bool const hasRun = !validateByIntersectionShift(geometry, outline, failed, code);
  if (!hasRun) A_WARN(8, "Strange - should not be the case. Validation by intersection shift fails");
  if (!log) return;
  Arr<int> codes;
  if (hasRun) codes.append(code);
  setChopValidity(*log, /*status=*/0, hasRun ? failed : -1, codes);
}

bool validateBuiltGeometry(Geometry const* geometry, Arr<Arr<TessFaceDesc>> const& faceSets, bool areSolidsExpected,
                           ShapeBuildLog* log) {
  if (!geometry) return A_FAIL(true, 8, "Abused by bad arguments");
  GeomValidationType const type = areSolidsExpected ? GVT_SOLID : GVT_OPEN_SHELL;
  bool const isWithChopping = TessDebugModes::withDebugValidationAndChopping.isSet();
  bool const isDebugValidation = isWithChopping || TessDebugModes::withDebugValidation.isSet();
  GeomValidationInfo info;
  bool const isValid = isDebugValidation ? geometry->debugValidate(type, &info) : geometry->validate(type, &info);
  if (log)
    (isDebugValidation ? log->m_debugValidity : log->m_simpleValidity) =
        isValid ? GVI_VALID : info.getGeomValidationInfoType();
  if (!isValid || !isWithChopping) return isValid;

  if (areSolidsExpected)
    checkByIntersection(geometry, getOutline(faceSets), log);
  else if (log)
    setChopValidity(*log, /*status=*/-1, /*result=*/-1, Arr<int>());
  return true;
}

// Not along an axis, and never so short that the two bodies coincide within tolerances.
static XYZ getShift(XYZ const& diagonal) {
  double const length = diagonal.length(), leastShift = 6.28318530717958 * TessEpsCntrl().getVertexEps();
  XYZ shift = diagonal * (length <= 1 ? 0.1 : 1 / (24 * length));
  for (int i = 0; i < 3; ++i)
    if (shift[i] < leastShift) shift[i] += leastShift;
  return shift;
}

Err validateByIntersectionShift(Geometry const* geometry, Outline const& outline, bool& failed, int& validationCode) {
  failed = false;
  validationCode = GVI_VALID;
  if (!geometry || outline.isEmpty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  auto const fail = [&failed] {
    failed = true;
    return ERR_SUCCESS;
  };

  LocalGeomGenerator generator;
  GeometryOwner const copied(geometry->copy(&generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/-1),
                             &generator);
  if (!copied.ptr()) return A_FAIL(fail(), 8, "Unexpectedly did not manage to copy a geometry");
  XYZ const diagonal = outline.getMaximumPoint() - outline.getMinimumPoint();
  if (diagonal.length() < DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Practically empty outline?");

  Trf shift;
  shift.setToTranslation(getShift(diagonal));
  if (copied->transform(shift)) return A_FAIL(fail(), 8, "Unexpectedly did not manage to move a geometry");
  BooleanOptionsCopy options;
  options.m_copyHistoryIndex = 2;
  if (booleanSolidsCopySecondOperand(copied, geometry, BtIntersect, options, /*bGeom0Inverted=*/false,
                                     /*bGeom1Inverted=*/false))
    return A_FAIL(fail(), 8, "Unexpectedly did not manage to intersect geometries");
  GeomValidationInfo info;
  if (!copied->debugValidate(GVT_SOLID, &info)) validationCode = info.getGeomValidationInfoType();
  return ERR_SUCCESS;
}
