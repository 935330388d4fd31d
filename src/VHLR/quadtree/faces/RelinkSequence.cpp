#include "VHLR/quadtree/faces/RelinkSequence.h"

#include "VHLR/quadtree/faces/RelinkWire.h"
#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

bool RelinkEdgeSequence::hasSameSource(RelinkSequence const& other) const {
  return other.getKind() == KIND_EDGE && static_cast<RelinkEdgeSequence const&>(other).m_edge == m_edge;
}

bool RelinkLineSequence::hasSameSource(RelinkSequence const& other) const {
  if (other.getKind() != KIND_LINE) return false;
  LineVHLR const* const line = static_cast<RelinkLineSequence const&>(other).m_line;
  return line == m_line || (line->getTypeCode() == LineVHLR::TYPE_EDGE &&
                            m_line->getTypeCode() == LineVHLR::TYPE_EDGE && line->getGNode() == m_line->getGNode());
}

namespace {

// Lifts points of the view onto a face.
class FaceLifter {
 public:
  FaceLifter(ObjectBaseVHLR const& object, Face const* face, bool backFacing, bool perspective)
      : m_toModel(object.getInverseViewTrf()), m_face(face), m_backFacing(backFacing), m_perspective(perspective) {
    m_toModel.transformPoint(XYZ(), m_eye);
  }

  bool lift(XYZ pnt, EdgePnt& out) const {
    if (m_perspective) perspectiveUndivide(pnt);
    XYZ toViewer = m_perspective ? -pnt : XYZ(0, 0, 1);
    m_toModel.transformPoint(pnt);
    m_toModel.transformVector(toViewer);
    (void)toViewer.unit();
    double hit[3];
    if (findNearestSurfaceHit(pnt, -toViewer, hit, out[0], m_face, toViewer, m_backFacing)) return false;
    putUvIntoSurfacePeriod(m_face, out[0]);
    return true;
  }

  // The points between two others at which the plane through them and the viewer cuts the surface.
  void appendCut(EdgePnt const& from, EdgePnt const& to, Arr<EdgePnt>& pnts) const {
    // Always traced the same way, so that the regions on both sides get the same points.
    bool const isReversed = !(from[0][0] < to[0][0] || (from[0][0] == to[0][0] && from[0][1] < to[0][1]));
    EdgePnt ends[2] = {isReversed ? to : from, isReversed ? from : to};
    XYZ places[2];
    for (int i : {0, 1}) m_face->evaluate(ends[i][0], places[i]);

    XYZ chord = places[1] - places[0], normal;
    (void)chord.unit();
    vecCross(getDirToViewer(places[0]), chord, normal);
    if (normal.unit()) return;  // seen end-on
    Plane const plane(normal, places[0]);
    double steps[2][2];
    for (int i : {0, 1}) (void)plane.projectPntToSurf(places[i], ends[i][1]);
    for (int side : {0, 1}) vecSub2d(ends[1][side], ends[0][side], steps[side]);

    Arr<EdgePnt> cut;
    if (intersectSurfacesBetweenPoints(m_face->getSurface(), &plane, ends[0], steps, ends[1], TessEpsCntrl(), &cut))
      return A_WARN(8, "The function intersectSurfacesBetweenPoints returned error.");
    if (isReversed) std::reverse(cut.begin(), cut.end());
    for (int i = 1; i < cut.size() - 1; ++i) pnts.append(EdgePnt(cut[i][0], nullptr));
  }

 private:
  XYZ getDirToViewer(XYZ const& place) const {
    XYZ dir(0, 0, 1);
    if (m_perspective)
      dir = m_eye - place;
    else
      m_toModel.transformVector(dir);
    (void)dir.unit();
    return dir;
  }

  Trf const m_toModel;
  Face const* const m_face;
  bool const m_backFacing, m_perspective;
  XYZ m_eye;
};

}

Edge* RelinkSequence::createEdgeFromPoints(ObjectBaseVHLR const& object, Geometry* geom, Face* face, bool backFacing,
                                           Arr<RelinkVertex*> const& viewPnts, bool perspective) {
  FaceLifter const lifter(object, face, backFacing, perspective);
  Arr<EdgePnt> corners;
  for (RelinkVertex const* vertex : viewPnts)
    if (EdgePnt pnt; lifter.lift(vertex->m_pnt, pnt)) corners.append(pnt);
  if (corners.size() < 2) return nullptr;

  Arr<EdgePnt> pnts;
  if (face->isPlanar()) {
    pnts.swap(corners);
  } else {
    pnts.append(corners[0]);
    for (int i = 1; i < corners.size(); ++i) {
      lifter.appendCut(corners[i - 1], corners[i], pnts);
      pnts.append(corners[i]);
    }
  }
  Edge* const edge = new Edge(geom, /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  edge->setVisibleType(VT_HIDDEN);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  return edge;
}
