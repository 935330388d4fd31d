/*
 * Cuts the faces of a holder with the near clip plane and adds the cuts to the holder as lines.
 * For each face the facets give straight segments in the plane; these are then split and bent so
 * that they pass through the points where silhouettes and cut edges meet the plane, and only then
 * become lines. All of this happens in view coordinates before the perspective divide, while the
 * finished curves are stored in model coordinates. The remaining functions recognize such lines
 * later and measure what the crop region leaves of them.
 */
#include "VHLR/quadtree/run/NearPlaneSections.h"

#include <algorithm>
#include <optional>

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/objects/ViewOfObject.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Vectors.h"
#include "basalt/planar/Lines2d.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/SurfaceType.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

// Beside the section that coarser facets of a ring have, short pieces of lines are lost, and outlines stay open.
constexpr double MAX_FACET_ANGLE = PI / 18;

// One cutter serves all faces of the holder: m_section is emptied for each face, while m_rimEnds
// is kept from the first face that needs it.
class NearPlaneCutter {
 public:
  NearPlaneCutter(HolderVHLR& holder, XYZ const& pnt, XYZ const& normal)
      : m_holder(holder), m_pnt(pnt), m_normal(normal) {}

  void cut(FaceVHLR& face) {
    if (isClearOfPlane(face)) return;
    m_section.clear();
    if (face.getTypeCode() == FaceVHLR::TYPE_FACE)
      cutSurface(static_cast<FaceFaceVHLR&>(face));
    else if (face.getTypeCode() == FaceVHLR::TYPE_MESH)
      cutFacets(face, static_cast<FacetFaceVHLR&>(face).getTopology());
    for (Segment const& segment : m_section) addLine(face, segment.m_start, segment.m_end);
  }

 private:
  // Runs from where the outline of a facet passes behind the plane to where it comes back in
  // front.
  struct Segment {
    XYZ m_start, m_end;
  };
  struct RimEnd {
    Edge const* m_edge;
    XYZ m_place;
  };

  // By the box that the face has already. It ends at the plane if that cuts the face; a new one takes long for round faces.
  bool isClearOfPlane(FaceVHLR const& face) const {
    if (face.m_viewBox.isEmpty()) return true;
    double box[6];
    std::copy_n(face.m_viewBox.m_min, 3, box);
    std::copy_n(face.m_viewBox.m_max, 3, box + 3);
    // The box is in projected coordinates, the plane is not.
    perspectiveUndivideBox(box, box);
    // The plane is moved forward by the tolerance, so that a box that was cut off at the plane
    // still counts as touching it, whatever the rounding.
    return bboxPositionWithRespectToPlane(box, box + 3, m_pnt + getDefaultVertexEps() * m_normal, m_normal) > 0;
  }

  // Facets end on the chords of the edges, as the outline of the face is drawn.
  void cutSurface(FaceFaceVHLR const& face) {
    FacetCntrl cntrl;
    cntrl.m_noRefinement = face.isPlanar();
    cntrl.m_maxAngle = MAX_FACET_ANGLE;
    // Those that bend one way alone follow the chords of their edges at little cost.
    int const type = face.m_face->surfaceType();
    if (type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF) cntrl.m_tolerance = getDefaultTessTol();
    Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
    if (!face.m_face->facet(cntrl, facets)) return;  // its outline stays open
    cutFacets(face, *facets);
    // For regions the chords of the facets are enough.
    if (face.hasFlag(FaceVHLR::REGION)) return;
    if (!face.isPlanar()) meetSilhouettes(face);
    meetRims(face);
  }

  void cutFacets(FaceVHLR const& face, FacetedTopology const& facets) {
    Arr<double[3]> pnts = facets.getPoints();
    face.transformPointsToView(pnts);
    // A facet has either no crossing or two, one out and one in, because a corner on the plane
    // counts as behind it. With corners at the distances 1, -1, -1 the first side gives the start,
    // the second nothing and the third the end. The direction of the segment thus follows from the
    // order of the corners, and isNearPlaneSection promises its callers a side of the line on the
    // strength of it.
    for (int const(&facet)[3] : facets.getFacets()) {
      Segment segment;
      int numEnds = 0;
      for (int i = 0; i < 3; ++i) {
        bool isEntry;
        XYZ place;
        if (!cross(pnts[facet[i]], pnts[facet[(i + 1) % 3]], place, isEntry)) continue;
        (isEntry ? segment.m_end : segment.m_start) = place;
        ++numEnds;
      }
      if (numEnds == 2) m_section.append(segment);
    }
  }

  // They end on the surface itself.
  void meetSilhouettes(FaceFaceVHLR const& face) {
    OwnerArr<GPolyLine> silhouettes;
    face.m_face->computeSilhouetteEdges(
        getSilhouetteViewInfo(face, /*perspective=*/true, /*convexOnly=*/!face.hasFlag(FaceVHLR::FILLED)), &silhouettes,
        /*edges=*/nullptr, /*params=*/nullptr, /*uvLoops=*/nullptr, /*pushed=*/nullptr);
    for (int i = 0; i < silhouettes.size(); ++i) {
      Arr<double[3]> pnts = silhouettes[i]->getCoords();
      face.transformPointsToView(pnts);
      bool isEntry;
      XYZ place;
      for (int k = 1; k < pnts.size(); ++k)
        if (cross(pnts[k - 1], pnts[k], place, isEntry)) leadSectionOver(place);
    }
  }

  // Next to a silhouette a rim is drawn beside the chord on which the facets end.
  void meetRims(FaceFaceVHLR const& face) {
    if (!m_rimEnds) findRimEnds();
    for (RimEnd const& end : *m_rimEnds)
      if (face.isEdgeOfFace(end.m_edge)) leadSectionOver(end.m_place);
  }

  void findRimEnds() {
    // Set even if nothing is found, so that the lines are searched only once.
    m_rimEnds.emplace();
    Arr<double[3]> pnts;
    for (int i = 0; i < m_holder.m_lines.size(); ++i) {
      LineVHLR const& line = *m_holder.m_lines[i];
      // An edge that still has its whole range from 0 to 1 was not cut anywhere.
      if (line.getTypeCode() != LineVHLR::TYPE_EDGE || (line.m_exactStart <= 0 && line.m_exactEnd >= 1)) continue;
      line.getViewPoints(pnts, /*perspective=*/false);
      // The cut may have been made elsewhere, so an end counts only if it lies at the plane.
      for (double const* pnt : {pnts.front(), pnts.back()})
        if (std::fabs(vecDot(XYZ(pnt) - m_pnt, m_normal)) < getDefaultVertexEps())
          m_rimEnds->append({static_cast<Edge const*>(line.getGNode()), XYZ(pnt)});
    }
  }

  // Splits the nearest segment at the place: from A to B becomes from A to the place and from the
  // place to B. The section stays connected and keeps its direction. If there are no segments,
  // nothing happens.
  void leadSectionOver(XYZ const& place) {
    Segment* nearest = nullptr;
    double nearestDist = 0;
    for (Segment& segment : m_section) {
      XYZ const span = segment.m_end - segment.m_start;
      double t;
      projectPointToLine2d(place, segment.m_start, span, &t);
      // Clamped, since the distance to the segment counts, not that to the endless line through
      // it.
      double const dist = vecDist(place, segment.m_start + span * std::clamp(t, 0.0, 1.0));
      if (nearest && !(dist < nearestDist)) continue;
      nearest = &segment;
      nearestDist = dist;
    }
    // The section passes through the place already; a split would add a piece without length.
    if (!nearest || vecDist(place, nearest->m_start) < DOUBLE_EPS || vecDist(place, nearest->m_end) < DOUBLE_EPS)
      return;
    // Takes the old end before the next line overwrites it.
    Segment const rest = {place, nearest->m_end};
    nearest->m_end = place;
    m_section.append(rest);
  }

  // Where a line passes the plane.
  bool cross(XYZ const& from, XYZ const& to, XYZ& place, bool& isEntry) const {
    // Signed distances from the plane. For 3 and -1 the place lies at 3 / (3 + 1) = 0.75 of the
    // way. Past the test below exactly one of them is above zero, so the divisor can't be zero.
    double const before = vecDot(from - m_pnt, m_normal), after = vecDot(to - m_pnt, m_normal);
    isEntry = after > 0;
    if ((before > 0) == isEntry) return false;
    place = from + (to - from) * (before / (before - after));
    return true;
  }

  // The ends are taken by value, because they are transformed in place.
  void addLine(FaceVHLR& face, XYZ start, XYZ end) {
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
  XYZ const m_pnt, m_normal;
  Arr<Segment> m_section;                // of the face at hand
  std::optional<Arr<RimEnd>> m_rimEnds;  // that silhouettes have cut, at the plane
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
  // Sections have no flag of their own but are known by this combination. Setting HAS_OWNER_FACE
  // on one would make it pass for another curve.
  return line.getTypeCode() == LineVHLR::TYPE_CURVE && line.m_ownerFace && !line.hasFlag(LineVHLR::HAS_OWNER_FACE);
}

bool isNearPlaneSection(LineVHLR const& line, FaceVHLR const& face) {
  return isNearPlaneSection(line) && line.m_ownerFace == &face;
}

// Clips the section by the crop planes and adds what is left to the box; a section wholly outside
// leaves the box as it was.
void addSectionInCropRegion(LineVHLR const& section, Outline& box) {
  Arr<double[3]> pnts;
  section.getViewPoints(pnts, /*perspective=*/false);
  XYZ ends[2] = {XYZ(pnts[0]), XYZ(pnts[1])};
  Arr<double[3]> const& planes = section.getViewRecord()->getComputedCropPlanes();
  // Points and normals of the planes alternate. Of 12 entries, i takes 0 to 8, and the pair at 10
  // is left out: the section lies in that plane, and rounding would decide whether it survives.
  for (int i = 0; i + 3 < planes.size(); i += 2)  // the last is the near plane
    if (GNodeClipper::clipLine(ends[0], ends[1], planes[i], planes[i + 1]) == NodeClipOutside) return;
  // Only after the clipping, as the planes are meant for undivided coordinates.
  for (XYZ& end : ends) perspectiveDivide(end);
  Outline part(ends[0], ends[0]);
  part.addPoint(ends[1]);
  // A level or upright section would otherwise give a box without width.
  part.addMargin(getDefaultVertexEps());
  box.add(part);
}
