#include "VHLR/quadtree/run/NearPlaneSections.h"

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

namespace {

class NearPlaneCutter {
 public:
  NearPlaneCutter(HolderVHLR& holder, XYZ const& pnt, XYZ const& normal)
      : m_holder(holder), m_cropPlanes(holder.m_view->getComputedCropPlanes()), m_pnt(pnt), m_normal(normal) {}

  void cut(FaceVHLR& face) {
    Outline box;
    face.addViewPointsToOutline(box);
    if (box.isEmpty() || bboxPositionWithRespectToPlane(box.m_min, box.m_max, m_pnt, m_normal) != 0) return;
    if (face.getTypeCode() == FaceVHLR::TYPE_FACE)
      cutSurface(static_cast<FaceFaceVHLR&>(face));
    else if (face.getTypeCode() == FaceVHLR::TYPE_MESH)
      cutFacets(static_cast<FacetFaceVHLR&>(face));
  }

 private:
  void cutSurface(FaceFaceVHLR& face) {
    Plane plane(m_normal, m_pnt);
    OwnerArr<GCurve> sections;
    if (plane.transform(face.getInverseViewTrf())) return;
    (void)intersectFaceWithSurfaceToCurves(*face.m_face, plane, TessEpsCntrl(), sections);  // what fails stays open
    Arr<double[3]> pnts;
    for (int i = 0; i < sections.size(); ++i) {
      tessellateCurveToPoints(*sections[i], pnts);
      face.transformPointsToView(pnts);
      for (int k = 1; k < pnts.size(); ++k) addLine(face, pnts[k], pnts[k - 1]);
    }
  }

  void cutFacets(FacetFaceVHLR& face) {
    Arr<double[3]> pnts = face.getTopology().getPoints();
    face.transformPointsToView(pnts);
    for (int const(&facet)[3] : face.getTopology().getFacets()) {
      Arr<XYZ> ends;
      for (int i = 0; i < 3; ++i) {
        XYZ const start(pnts[facet[i]]), end(pnts[facet[(i + 1) % 3]]);
        double const before = vecDot(start - m_pnt, m_normal), after = vecDot(end - m_pnt, m_normal);
        if ((before > 0) != (after > 0)) ends.append(start + (end - start) * (before / (before - after)));
      }
      if (ends.size() == 2) addLine(face, ends[0], ends[1]);
    }
  }

  // As far as it lies in the crop region. The near plane is the last of those that bound it.
  void addLine(FaceVHLR& face, XYZ start, XYZ end) {
    for (int i = 0; i + 3 < m_cropPlanes.size(); i += 2)
      if (GNodeClipper::clipLine(start, end, m_cropPlanes[i], m_cropPlanes[i + 1]) == NodeClipOutside) return;
    Trf const toModel = face.getInverseViewTrf();
    toModel.transformPoint(start);
    toModel.transformPoint(end);
    auto* const curve = new GLine(start, end);
    m_holder.m_sections.append(curve);
    Owner<LineVHLR> line = createGCurveVHLR(face.m_instance, &face, curve, /*parent=*/nullptr);
    line->m_sequence = face.m_sequence;
    line->setFlag(LineVHLR::DONE);
    line->setFlag(LineVHLR::OUTLINE, !face.hasFlag(FaceVHLR::REGION));  // regions hide nothing
    updateLineViewBox(*line, /*perspective=*/true);
    m_holder.m_lines.append(std::move(line));
  }

  HolderVHLR& m_holder;
  Arr<double[3]> const& m_cropPlanes;
  XYZ const m_pnt, m_normal;
};

}

void addNearPlaneSections(HolderVHLR& holder) {
  XYZ pnt, normal;
  if (!holder.m_view->getNearClipPlane(pnt, normal)) return;
  NearPlaneCutter cutter(holder, pnt, normal);
  for (int i = 0; i < holder.m_faces.size(); ++i)
    if (!holder.m_faces[i]->hasFlag(FaceVHLR::NOT_HIDING)) cutter.cut(*holder.m_faces[i]);
}

bool isNearPlaneSection(LineVHLR const& line) {
  return line.getTypeCode() == LineVHLR::TYPE_CURVE && line.m_ownerFace && !line.hasFlag(LineVHLR::HAS_OWNER_FACE);
}

bool isNearPlaneSection(LineVHLR const& line, FaceVHLR const& face) {
  return isNearPlaneSection(line) && line.m_ownerFace == &face;
}

double getSectionGap(OwnerArr<LineVHLR> const& lines) {
  double highest = 0;
  for (int i = 0; i < lines.size(); ++i) {
    LineVHLR const& line = *lines[i];
    if (!isNearPlaneSection(line)) continue;
    XYZ rise(getDefaultTessTol(), 0, line.m_viewBox.m_min[2]);
    perspectiveDivide(rise);
    highest = std::max(highest, rise.x);
  }
  // A piece of an outline whose test point lies that near to a chord is hidden as a whole, up to its farther end.
  return highest / (1 - getTestParam(0, 1));
}
