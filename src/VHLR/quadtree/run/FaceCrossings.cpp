#include "VHLR/quadtree/run/FaceCrossings.h"

#include <algorithm>
#include <utility>

#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

// One geometry may stand in several places.
static std::pair<GInstanceVHLR const*, Geometry const*> getBody(FaceFaceVHLR const& face) {
  return {face.m_instance, face.m_baseFace ? static_cast<FaceFaceVHLR const*>(face.m_baseFace)->m_geom : face.m_geom};
}

// Where a crossing can't be followed, the regions on its two sides stay one.
static void cutFace(FaceFaceVHLR const& face, FaceFaceVHLR const& other, bool perspective, OwnerArr<GCurve>& curves,
                    OwnerArr<LineVHLR>& lines) {
  Trf toFace;
  Trf::concatTrf(face.getInverseViewTrf(), other.getViewTrf(), &toFace);
  Owner<Surface> const surface = other.m_face->getSurface()->copy(/*copyEnvelope=*/true);
  if (!toFace.isIdentity() && surface->transform(toFace)) return;
  int const numBefore = curves.size();
  (void)intersectFaceWithSurfaceToCurves(*face.m_face, *surface, TessEpsCntrl(), curves);
  for (int i = numBefore; i < curves.size(); ++i) {
    Owner<LineVHLR> line = createGCurveVHLR(face.m_instance, /*ownerFace=*/nullptr, curves[i], /*parent=*/nullptr);
    updateLineViewBox(*line, perspective);
    lines.append(std::move(line));
  }
}

// Faces as silhouettes divide them: there the outline of the body begins. What fillings were cut into doesn't count.
FaceCrossings::FaceCrossings(Arr<HolderVHLR*> const& holders, bool perspective) : m_perspective(perspective) {
  Outline box;
  for (HolderVHLR const* holder : holders) {
    crs::Set<FaceVHLR const*> divided;
    for (int i = 0; i < holder->m_faces.size(); ++i) divided.insert(holder->m_faces[i]->getBaseFace());
    for (int i = 0; i < holder->m_faces.size(); ++i) {
      FaceVHLR const& face = *holder->m_faces[i];
      bool const isPartOfFilling = face.hasFlag(FaceVHLR::REGION) && !face.getBaseFace();
      if (face.getTypeCode() != FaceVHLR::TYPE_FACE || isPartOfFilling || divided.count(&face)) continue;
      m_faces.append(static_cast<FaceFaceVHLR const*>(&face));
      box.add(face.m_viewBox);
    }
  }
  m_tree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
  for (FaceFaceVHLR const*& face : m_faces)
    if (!face->m_viewBox.isEmpty())
      m_tree->append(new GQuadTreeRectangle(face->m_viewBox.m_min, face->m_viewBox.m_max, &face));
}

void FaceCrossings::find(FaceFaceVHLR const& face, OwnerArr<GCurve>& curves, OwnerArr<LineVHLR>& lines) const {
  GFastArray found;
  m_tree->find(GQuadTreeRectangle(face.m_viewBox.m_min, face.m_viewBox.m_max, /*object=*/nullptr), found);
  Arr<FaceFaceVHLR const* const*> others;
  for (int i = 0; i < found.size(); ++i) {
    auto* const other =
        static_cast<FaceFaceVHLR const* const*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
    if ((*other)->m_viewBox.intersects(face.m_viewBox) && getBody(**other) != getBody(face)) others.append(other);
  }
  std::sort(others.begin(), others.end());
  for (FaceFaceVHLR const* const* other : others) {
    int const numBefore = lines.size();
    cutFace(**other, face, m_perspective, curves, lines);
    // A curve that runs within the other face alone is found only from here.
    if (lines.size() == numBefore) cutFace(face, **other, m_perspective, curves, lines);
  }
}
