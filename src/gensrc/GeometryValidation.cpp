#include "topology/validation/GeometryValidation.h"

#include "gensrc/PublicCall.h"

bool GeometryValidation::isClosedVolume(Geometry const* geometry) {
  PublicCall const call;
  call.checkNotNull(geometry, "geometry");
  return isClosedVolume_(geometry);
}
