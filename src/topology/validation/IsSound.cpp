/*
 * Answers with a plain yes or no whether a face, a solid or a shell passes its own validation.
 * Warnings are silenced and borderline intersections allowed each time; solid and shell share one
 * helper and differ only in the type asked for.
 */
#include "topology/validation/IsSound.h"

#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

bool isSoundFace(Face const& face, TessEpsCntrl const& tols) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT).setAllowBorderlineIntersections(true);
  return face.validate(tols, options, /*info=*/nullptr);
}

static bool isSound(Geometry const& geom, GeomValidationType type) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT).setAllowBorderlineIntersections(true).setGeomValidationType(type);
  return geom.validate(options);
}

bool isSoundSolid(Geometry const& geom) { return isSound(geom, GVT_SOLID); }
bool isSoundShell(Geometry const& geom) { return isSound(geom, GVT_OPEN_SHELL); }
