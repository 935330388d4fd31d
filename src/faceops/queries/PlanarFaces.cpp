/*
 * Tests faces for flatness and edges for collapse to a pole, going by the surface type, one
 * evaluated normal and the stored ends of an edge. The test for horizontal faces builds on the one
 * for planar faces; that for edges stands alone. On bad arguments isFacePlanar answers true, the
 * other two false.
 */
#include "faceops/queries/PlanarFaces.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceUtil";

bool isFacePlanar(Face const* face, bool planeOnly) {
  Surface const* const surface = face ? face->getSurface() : nullptr;
  if (!surface) return A_FAIL(true, 8, "Abused by bad arguments");
  SurfaceType const type = surface->surfaceType();
  if (planeOnly || type != SURF_TYPE_RULEDSURF) return type == SURF_TYPE_PLANE;
  return static_cast<RuledSurf const*>(surface)->getGeomType() == RuledSurf::RuledSurfPlane;
}

bool isHorizontalPlanarFace(Face const* face, double* height) {
  // The null check has to come first, as isFacePlanar takes null for planar.
  if (!face || !isFacePlanar(face, /*planeOnly=*/true)) return false;
  XYZ pnt, normal;
  // On a plane one normal stands for the whole face, and if that is vertical, any point gives the
  // height.
  if (face->evaluateAtCenterOfEnvelope(pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal)) return false;
  if (!vecsAreParallelApprox(normal, XYZ(0, 0, 1))) return false;
  if (height) *height = pnt.z;
  return true;
}

bool isOldStyleSingularEdge(Edge const* edge, int side) {
  if (!edge || (side != 0 && side != 1)) return A_FAIL(false, 5, "Bad input to isOldStyleSingularEdge.");
  if (edge->numPnts() != 2) return false;
  Face const* const face = edge->getFace(side);
  if (!face) return A_FAIL(false, 5, "Bad input to isOldStyleSingularEdge.");
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(false, 5, "Missing surface.");
  return sameSingularPoint(surface, edge->m_first[side], edge->m_last[side], DOUBLE_EPS);
}
