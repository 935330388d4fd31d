#include "booleans/solid/MoveFace.h"

#include "basalt/Vectors.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/snapshots/NodeGeometry.h"

void moveFace(Face* face, Owner<Surface> surface) {
  face->notifyWatcherBeforeChange();
  (void)FaceGeometry(std::move(surface), face->isNormalFlipped()).restoreNode(face, /*geom=*/nullptr);
  face->updateEnvelope(/*updateLoops=*/true);
}

void moveIntoPlane(Face* face, Plane const& target) {
  Plane const& own = *surfaceCast<Plane>(face->getSurface());
  XYZ const normal = target.getNorm() * (vecDot(target.getNorm(), own.getNorm()) < 0 ? -1 : 1);
  XYZ x, y;
  vecDecompose(own.getXDir(), normal, /*along=*/nullptr, x);
  vecCross(normal, x, y);
  if (vecDot(y, own.getYDir()) < 0) y = -y;
  moveFace(face, Owner<Surface>(new Plane(x, y, normal, target.projectPntToPlane(own.getOrigin()))));
}
