#include "topology/validation/IsSound.h"

#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

bool isSoundFace(Face const& face, TessEpsCntrl const& tols) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT).setAllowBorderlineIntersections(true);
  return face.validate(tols, options, /*info=*/nullptr);
}

bool isSoundSolid(Geometry const& geom) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT).setAllowBorderlineIntersections(true).setGeomValidationType(GVT_SOLID);
  return geom.validate(options);
}
