// Faces of a body pushed out or in, each by its own distance.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/RefineGeometry.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

Err Geometry::extrudeFacesByVariousDistances(Arr<Face*>& faces, Arr<double> const& distances, XYZ const& direction) {
  if (faces.size() != distances.size()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input.");
  if (faces.empty()) return ERR_SUCCESS;
  // Distances count as true lengths whatever the length of the given direction: (0, 0, 2) with a
  // distance of 3 moves a face by 3, not 6. A negative distance goes the other way.
  XYZ dir = direction;
  if (dir.unit()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid extrusion direction.");

  for (int i = 0; i < faces.size(); ++i) {
    Face* const face = faces[i];
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Null face pointer.");
    // Such a face keeps its surface but stays in the list handed to refineGeometry.
    if (std::fabs(distances[i]) <= DOUBLE_EPS) continue;
    Surface const* const surface = face->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface pointer.");
    Owner<Surface> moved = surface->copy(/*copyEnvelope=*/true);
    Trf translation;
    translation.setToTranslation(dir * distances[i]);
    if (moved->transform(translation)) return ERR_FAILURE;
    // Reached only after the transform succeeded, so a failure there leaves this face as it was.
    face->notifyWatcherBeforeChange();
    face->m_pSurf = std::move(moved);
  }
  // Only surfaces were replaced above; the edges have yet to follow them.
  if (refineGeometry(this, /*facesToRefine=*/nullptr, &faces, /*validate=*/false)) {
    return A_FAIL(ERR_TOPOLOGY, 5, "refineGeometry failed, need to investigate.");
  }
  return ERR_SUCCESS;
}
