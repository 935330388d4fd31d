/*
 * Lets a polyline take part in the hiding like other lines: it gives points, tests them against
 * faces, and cuts or copies the node. Points come from the node in model coordinates and are moved
 * to the view only for the visibility tests. Chords don't follow a curved face exactly, so a test
 * point may be put back on the surface, and a silhouette's point is moved off its own face before
 * that face is asked. After release() the pointers are null, and methods that read the polyline
 * must not be called.
 */
#include "VHLR/quadtree/lines/GPolyLineVHLR.h"

#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/quadtree/lines/ReleaseNode.h"
#include "VHLR/shared/SplitAtRelativeParam.h"
#include "VHLR/shared/StepOutOfSilhouette.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

GPolyLineVHLR::GPolyLineVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, FaceVHLR* ownerFace,
                             GPolyLine* polyline, GGroup* parent)
    : LineVHLR(instance, index, ownerFace), m_polyline(polyline), m_parent(parent) {
  A_REQUIRE(polyline);
  // Only an owner of this type has a Face whose fillings can be looked up.
  if (!ownerFace || ownerFace->getTypeCode() != FaceVHLR::TYPE_FACE) return;
  AuxDataVHLR const* const view = getViewRecord();
  Face const* const face = static_cast<FaceFaceVHLR*>(ownerFace)->m_face;
  setFlag(BOUNDS_FILLING, view && hasVisibleFilling(face, *view, context, /*excluded=*/nullptr, /*solid=*/nullptr));
}

// Takes over the range and the parent of the other line but not its node. clone() passes the same
// polyline, so that both objects then point to one node.
GPolyLineVHLR::GPolyLineVHLR(GPolyLineVHLR const& o, GPolyLine* polyline)
    : LineVHLR(o), m_polyline(polyline), m_parent(o.m_parent) {
  A_REQUIRE(polyline);
}

GPolyLineVHLR::~GPolyLineVHLR() = default;

GRep* GPolyLineVHLR::getParentGRep() const { return asRepresentation(m_parent); }

void GPolyLineVHLR::setNodes(GNode* node, GNode* parent) {
  A_REQUIRE(node && node->isKindOf(GPolyLine::s_GetARunTimeClass()));
  A_REQUIRE(parent && parent->isKindOf(GGroup::s_GetARunTimeClass()));
  m_polyline = static_cast<GPolyLine*>(node);
  m_parent = static_cast<GGroup*>(parent);
}

void GPolyLineVHLR::release() {
  // A node that the engine didn't make stays in its group; only the pointers to it are dropped.
  if (hasFlag(ENGINE_MADE)) deleteFromGroup(m_polyline, m_parent);
  m_polyline = nullptr;
  m_parent = nullptr;
}

// Silhouettes always take part.
bool GPolyLineVHLR::isAcceptedByFilter() const { return hasFlag(OUTLINE) || LineVHLR::isAcceptedByFilter(); }

static bool stepOutOfSilhouette(FaceFaceVHLR const& face, bool perspective, XYZ& pnt) {
  Trf const toModel = face.getInverseViewTrf();
  // In perspective the eye is the origin of the view: a point at (0, 0, -5) looks along (0, 0, 5).
  // This must be read before pnt goes to model coordinates. On failure pnt stays in the model, so
  // the caller must not use it any more.
  XYZ toViewer = perspective ? -pnt : XYZ(0, 0, 1);
  toModel.transformPoint(pnt);
  toModel.transformVector(toViewer);
  if (!stepOutOfSilhouette(*face.m_face, toViewer, pnt)) return false;
  face.getViewTrf().transformPoint(pnt);
  return true;
}

bool GPolyLineVHLR::isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow) {
  XYZ pnt(viewPnt);
  if (liesOnFace(face)) {
    // A face doesn't hide the lines that lie on it, except that a curved face can hide its own
    // silhouette. Such a point is tested only after it has been moved off the surface.
    // liesOnFace() has made sure here that m_ownerFace is set.
    bool const isSilhouette = hasFlag(OUTLINE) && m_ownerFace->getTypeCode() == FaceVHLR::TYPE_FACE && !face.isPlanar();
    if (!isSilhouette || !stepOutOfSilhouette(static_cast<FaceFaceVHLR const&>(*m_ownerFace), perspective, pnt))
      return true;
  }
  return LineVHLR::isVisibleAgainstFace(face, pnt, perspective, askedToShow);
}

void GPolyLineVHLR::evaluate(double t, double pnt[3]) const { m_polyline->evaluate(t, pnt); }

void GPolyLineVHLR::getTestPoint(double pnt[3], double t0, double t1) const {
  int const numSegments = getPointCount() - 1;
  A_REQUIRE(numSegments >= 1);
  int const i0 = int(numSegments * t0), i1 = int(numSegments * t1);
  // At least one vertex then lies strictly inside the range, and it is exact where a chord is not.
  // With 10 segments, 0.12 to 0.57 gives i0 = 1 and i1 = 5, so vertex 3 is taken.
  if (i1 - i0 >= 2) {
    std::copy_n(m_polyline->getCoord((i0 + i1) / 2), 3, pnt);
  } else {
    evaluate(getTestParam(t0, t1), pnt);
    // The chords of a silhouette leave its curved face.
    if (m_ownerFace && m_ownerFace->getTypeCode() == FaceVHLR::TYPE_FACE) {
      Face const* const face = static_cast<FaceFaceVHLR const*>(m_ownerFace)->m_face;
      double uv[2];
      // If the projection fails, the point on the chord is kept.
      if (!face->projectPntToSurf(pnt, uv)) face->evaluate(uv, pnt);
    }
  }
  getViewTrf().transformPoint(pnt);
}

void GPolyLineVHLR::getPoint(int i, double pnt[3], Arr<double> const&) const {
  std::copy_n(m_polyline->getCoord(i), 3, pnt);
}

void GPolyLineVHLR::getOwnPoints(Arr<double[3]>& pnts) const { pnts = m_polyline->getCoords(); }

Owner<LineVHLR> GPolyLineVHLR::clone() const { return Owner<LineVHLR>(new GPolyLineVHLR(*this, m_polyline)); }

Err GPolyLineVHLR::splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) {
  reversed = false;
  GPolyLine* parts[2];
  // On an error both owners stay as they were.
  if (Err const err = splitGPolyLineAtRelativeParam(m_polyline, t, m_parent, &parts[0], &parts[1])) return err;
  first = Owner<LineVHLR>(new GPolyLineVHLR(*this, parts[0]));
  second = Owner<LineVHLR>(new GPolyLineVHLR(*this, parts[1]));
  return ERR_SUCCESS;
}

Owner<GNode> GPolyLineVHLR::makePieceNode(double t0, double t1) const {
  Arr<double[3]> pnts;
  (void)getPointsInRange(*this, pnts, t0, t1);
  Owner<GPolyLine> piece = m_polyline->copy();
  // The copy must not pass for the original node, so it gets the tag that stands for none.
  piece->setTag(-1);
  piece->setCoord(pnts);
  return piece;
}
