// The second operand moves by a trace, so that what all but meets does.
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/MoveFace.h"
#include "topology/faces/Face.h"

Err BooleanController::moveGeom1() {
  XYZ way;
  if (!findGapOfPipes(&way) && !findNearMiss(&way)) return ERR_NOT_APPLICABLE;
  Trf shift;
  shift.setToTranslation(way);
  for (Face* face : m_geom1Faces) {
    Owner<Surface> surface = face->getSurface()->copy(/*copyEnvelope=*/false);
    if (surface->transform(shift)) return ERR_FAILURE;
    moveFace(face, std::move(surface));
  }
  return ERR_SUCCESS;
}
