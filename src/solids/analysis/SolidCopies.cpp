/*
 * Makes copies of a solid, moved or not, measures its bounding box and breaks it up into separate
 * volumes. Both transforming and splitting start from copySolid and work on the copy, so the
 * caller's solid stays as it is. Failures to copy, transform or split become exceptions, while a
 * failed box computation gives a null result.
 */
#include "basalt/diagnostics/ImplementationId.h"
#include "geomops/shells/GeomComponents.h"
#include "pictor/draw/BoundedSpace.h"
#include "solids/SolidUtils.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SolidUtils";

static Owner<Geometry> copySolid(Geometry const& solid) {
  return Owner<Geometry>(solid.copy(GeomCopyData(/*generator=*/nullptr)));
}

Owner<Geometry> SolidUtils::clone_(Geometry const* solid) {
  return createTransformedInternal(getImplementationId(A_SOURCE), solid, Trf());
}

Owner<Geometry> SolidUtils::createTransformed_(Geometry const* solid, Trf const& transform) {
  return createTransformedInternal(getImplementationId(A_SOURCE), solid, transform);
}

Owner<Geometry> SolidUtils::createTransformedInternal(FunctionId const& callerId, Geometry const* solid,
                                                      Trf const& transform) {
  Owner<Geometry> copy = copySolid(*solid);
  // An identity transform skips transform() altogether, and the plain copy goes out.
  if (!copy || (!transform.isIdentity() && copy->transform(transform)))
    throw InvalidOperationException(callerId, "Cannot transform the input geometry.");
  return copy;
}

Owner<BoundedSpace> SolidUtils::getBoundingBox_(Geometry const& solid) {
  Outline box;
  if (solid.computeBBoxes(&box)) return nullptr;
  return Owner<BoundedSpace>(new BoundedSpace(box));
}

OwnerArr<Geometry> SolidUtils::splitVolumes_(Geometry const& solid) {
  FunctionId const id = getImplementationId(A_SOURCE);
  Owner<Geometry> const copy = copySolid(solid);
  if (!copy) throw ArgumentException(id, "solid", "No valid input geometry.");
  OwnerArr<Geometry> volumes;
  // Order matters: the faces are divided first, on the copy, and the components are taken from the
  // result. An error in the first step keeps the second from running.
  if (splitFacesWithMultipleOuterLoops(copy.get()) ||
      splitGeometryComponents(copy.get(), volumes, GeomCopyData(/*generator=*/nullptr)))
    throw InvalidOperationException(id, "Failed to split volumes.");
  return volumes;
}
