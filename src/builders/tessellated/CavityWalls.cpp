#include "builders/tessellated/CavityWalls.h"

#include <vector>

#include "basalt/geometry/Outline.h"
#include "faceops/queries/PointInsideFace.h"
#include "geomops/shells/GeomComponents.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/RayCrossings.h"

namespace {

using FaceSet = crs::Set<Face const*, CompareGNodesByTags>;

struct Shell {
  BoxedFaces m_faces;
  Outline m_box;

  // Only a turned face has its normal against its plane.
  bool wasTurned() const { return m_faces.front().first->isNormalFlipped(); }
};

}

// Shells may touch, but don't cross: any face of the inner one tells that keeps clear of the outer one.
static bool isInside(Shell const& inner, Shell const& outer, TessEpsCntrl const& tols) {
  double const tol = tols.getVertexEps();
  if (!outer.m_box.containsOtherOutline(inner.m_box, tol)) return false;
  for (auto const& [face, box] : inner.m_faces) {
    UV uv;
    XYZ pnt;
    if (findAPointInsideFace(face, uv, tols)) continue;
    face->evaluate(uv, pnt);
    int sum;
    if (!sumRayCrossings(outer.m_faces, pnt, tol, &sum)) return sum != 0;
  }
  return false;
}

static bool hasTurnedFace(Geometry const* body) {
  for (ConstActiveFaceIter it(body); !it.isDone(); it.increment())
    if (it.data()->isNormalFlipped()) return true;
  return false;
}

Err turnCavityWallsBack(Geometry* body) {
  if (!hasTurnedFace(body)) return ERR_SUCCESS;
  Arr<FaceSet> components;
  Outline total;
  crs::Map<Face const*, Outline> boxes;
  if (findGeomComponents(body, components) || body->computeBBoxes(&total, &boxes)) return ERR_FAILURE;
  std::vector<Shell> shells;
  for (FaceSet const& faces : components) {
    bool const isOpen = (*faces.begin())->isFlagSet(GF_TWO_SIDED);
    if (isOpen) continue;
    Shell& shell = shells.emplace_back();
    for (Face const* face : faces) {
      shell.m_faces.emplace_back(face, boxes[face]);
      shell.m_box.add(boxes[face]);
    }
  }

  TessEpsCntrl const& tols = body->getTessEpsCntrl();
  std::vector<Shell const*> cavities;
  for (Shell const& shell : shells) {
    bool isCavity = false;  // a shell in a cavity bounds a body again
    Shell const* outermost = &shell;
    for (Shell const& other : shells) {
      if (&other == &shell || !isInside(shell, other, tols)) continue;
      isCavity = !isCavity;
      if (outermost == &shell || isInside(*outermost, other, tols)) outermost = &other;
    }
    if (isCavity && shell.wasTurned() != outermost->wasTurned()) cavities.push_back(&shell);
  }
  for (Shell const* cavity : cavities)
    for (auto const& [face, box] : cavity->m_faces) Geometry::flipFaceAndEdgeLoops(const_cast<Face*>(face));
  return ERR_SUCCESS;
}
