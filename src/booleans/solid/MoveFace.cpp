#include "booleans/solid/MoveFace.h"

#include "topology/faces/Face.h"
#include "topology/snapshots/NodeGeometry.h"

void moveFace(Face* face, Owner<Surface> surface) {
  face->notifyWatcherBeforeChange();
  (void)FaceGeometry(std::move(surface), face->isNormalFlipped()).restoreNode(face, /*geom=*/nullptr);
  face->updateEnvelope(/*updateLoops=*/true);
}
