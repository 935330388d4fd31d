// Planar faces of the two operands that are nearly flush go into one plane.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "booleans/solid/MoveFace.h"
#include "booleans/solid/SlidingCorners.h"
#include "geomops/offset/RefineGeometry.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

namespace {

struct PlanarFace {
  Face* face;
  XYZ normal;  // of its plane
  Outline const* box;
  int operand;
  double area = 0;
  bool isSettled = false;  // in the plane of a larger one
};

void addPlanarFaces(Arr<Face*> const& faces, crs::Map<Face const*, Outline> const& boxes, int operand,
                    std::vector<PlanarFace>* result) {
  for (Face* face : faces) {
    Plane const* const plane = surfaceCast<Plane>(face->getSurface());
    Outline const* const box = plane ? findOutline(boxes, face) : nullptr;
    if (box) result->push_back({face, plane->getNorm(), box, operand});
  }
}

bool mayBeFlush(PlanarFace const& a, PlanarFace const& b, double maxGap) {
  return a.box->intersects(*b.box, maxGap) && vecsAreParallelApprox(a.normal, b.normal);
}

}

// The smaller face goes into the plane of the larger one: so its corners move least.
Err BooleanController::moveFlushFaces() {
  std::vector<PlanarFace> faces;
  addPlanarFaces(m_geom0Faces, m_faceOutlines, 0, &faces);
  addPlanarFaces(m_geom1Faces, m_faceOutlines, 1, &faces);
  for (PlanarFace& face : faces) face.area = face.face->computeArea(/*allowNegative=*/true);
  std::stable_sort(faces.begin(), faces.end(),
                   [](PlanarFace const& a, PlanarFace const& b) { return a.area > b.area; });

  double const maxGap = getMaxTrace();
  Arr<Face*> moved;
  SlidingCorners corners;
  for (size_t i = 0; i < faces.size(); ++i)
    for (size_t j = i + 1; j < faces.size(); ++j) {
      Face *const large = faces[i].face, *const small = faces[j].face;
      if (faces[i].operand == faces[j].operand || faces[j].isSettled) continue;
      if (!mayBeFlush(faces[i], faces[j], maxGap) || !fitsIntoPlaneOf(small, large, maxGap)) continue;
      faces[j].isSettled = true;
      if (fitsIntoPlaneOf(small, large, DOUBLE_EPS)) continue;
      corners.add(small, large);
      moveIntoPlane(small, *surfaceCast<Plane>(large->getSurface()));
      moved.append(small);
      if (faces[j].operand == 0) m_geom0Changed = true;
    }
  if (moved.empty()) return ERR_NOT_APPLICABLE;
  if (refineGeometry(m_pGeom0, /*facesToRefine=*/nullptr, &moved, /*validate=*/false)) return ERR_FAILURE;
  return corners.haveSlidAway(*this, maxGap) ? ERR_FAILURE : ERR_SUCCESS;
}
