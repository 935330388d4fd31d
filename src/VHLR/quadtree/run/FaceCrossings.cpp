#include "VHLR/quadtree/run/FaceCrossings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/shared/CurvePoints.h"
#include "intersection/faceSurface/BoundaryContacts.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// One geometry may stand in several places.
static std::pair<GInstanceVHLR const*, Geometry const*> getBody(FaceFaceVHLR const& face) {
  return {face.m_instance, face.m_baseFace ? static_cast<FaceFaceVHLR const*>(face.m_baseFace)->m_geom : face.m_geom};
}

static Trf getTrfBetween(FaceFaceVHLR const& from, FaceFaceVHLR const& to) {
  Trf trf;
  Trf::concatTrf(to.getInverseViewTrf(), from.getViewTrf(), &trf);
  return trf;
}

// Null: it can't be moved to the other face.
static Owner<Surface> copySurfaceTo(FaceFaceVHLR const& target, FaceFaceVHLR const& face) {
  Owner<Surface> surface = face.m_face->getSurface()->copy(/*copyEnvelope=*/true);
  Trf const trf = getTrfBetween(face, target);
  if (!trf.isIdentity() && surface->transform(trf)) return {};
  return surface;
}

// Where a crossing can't be followed, the regions on its two sides stay one.
static void findCurvesInFace(FaceFaceVHLR const& face, FaceFaceVHLR const& other, OwnerArr<GCurve>& curves) {
  Owner<Surface> const surface = copySurfaceTo(face, other);
  if (surface) (void)intersectFaceWithSurfaceToCurves(*face.m_face, *surface, TessEpsCntrl(), curves);
}

// A spline is exact only at its nodes. Perspective views may show what it is off elsewhere as a gap.
static void addNode(double t, XYZ const& pnt, GHermiteSpline& spline) {
  XYZ tangent;
  spline.evaluate(/*normalized=*/false, t, nullptr, tangent);
  Arr<double>& params = spline.getParamsFW();
  int const i = static_cast<int>(std::upper_bound(params.begin(), params.end(), t) - params.begin());
  params.insert(i, t);
  spline.getPntsFW().insert(i, pnt);
  spline.getTangentsFW().insert(i, tangent);
}

// The one that passes there, if any.
static void splitCurveAt(XYZ const& pnt, OwnerArr<GCurve>& curves) {
  double const tol = getDefaultVertexEps();
  for (int i = 0; i < curves.size(); ++i) {
    XYZ ends[2];
    double t, dist;
    curves[i]->getEnds(ends[0], ends[1]);
    if (vecDist(pnt, ends[0]) <= tol || vecDist(pnt, ends[1]) <= tol) continue;
    if (curves[i]->invertPoint(pnt, &t, &dist) || dist > tol) continue;
    bool const isBesideNodes = dist > tol / 1000;
    if (curves[i]->curveType() == GCT_HERMITE && isBesideNodes)
      addNode(t, pnt, static_cast<GHermiteSpline&>(*curves[i]));
    Owner<GCurve> rest = curves[i]->copy();
    curves[i]->setEndParam(1, t);
    rest->setEndParam(0, t);
    curves.append(std::move(rest));
    return;
  }
}

// On the page a crossing only touches the silhouette at which it leaves a round face. Without a corner there, its chords turn
// back short of the silhouette, and the regions on both sides stay one. What runs along an edge of the face bounds nothing
// that the edge doesn't: with corners of its own it would only cut slivers off.
static void splitCurvesAtSilhouettes(FaceFaceVHLR const& face, FaceFaceVHLR const& other, bool perspective,
                                     OwnerArr<GCurve>& curves) {
  constexpr double MAX_TURN = 0.1;  // not quite 0, as silhouettes run along chords
  Owner<Surface> const surface = copySurfaceTo(face, other);
  Arr<BoundaryContact> contacts;
  crs::Set<Edge const*> edgesInSurface;
  if (!surface || findBoundaryContacts(*face.m_face, *surface, TessEpsCntrl(), &contacts, &edgesInSurface)) return;
  if (!edgesInSurface.empty()) return;
  Trf const toOther = getTrfBetween(face, other);
  for (BoundaryContact& contact : contacts) {
    XYZ normal;
    int const side = contact.place.m_pEdge->getSide(face.m_face);
    face.m_face->evaluate(contact.place.m_edgePnt[side], nullptr, nullptr, nullptr, normal);
    if (std::fabs(face.getTurn(contact.pnt, normal, perspective)) > MAX_TURN) continue;
    toOther.transformPoint(contact.pnt);
    splitCurveAt(contact.pnt, curves);
  }
}

FaceCrossings::Place::Place(FaceFaceVHLR const& face) : m_face(&face) {
  GNode const& node = *face.m_face;
  Envelope range;
  Outline box;
  m_isPlanar = face.isPlanar() && !face.m_face->getEnvelope(&range);
  for (int i = 0; m_isPlanar && i < 4; ++i) {
    UV corner;
    range.getCorner(i, corner);
    face.m_face->evaluate(corner, m_corners.extend());
  }
  if (!m_isPlanar && node.getBoundingBoxDirectly(&box))
    for (int i = 0; i < 8; ++i) m_corners.append(box.getCorner(i));
  Trf const toView = face.getViewTrf();
  for (XYZ& corner : m_corners) toView.transformPoint(corner);
  if (m_isPlanar) {
    vecCross(m_corners[1] - m_corners[0], m_corners[3] - m_corners[0], m_normal);
    (void)m_normal.unit();
  }
}

// A face that ends at the plane of the other one has an edge there, which is a line already. Most bodies of a building only
// touch each other so: they are told apart here, before any intersection.
bool FaceCrossings::Place::mayPassThrough(Place const& other) const {
  if (m_corners.empty() || !other.m_isPlanar) return true;
  double low = 0, high = 0;
  for (XYZ const& corner : m_corners) {
    double const height = vecDot(corner - other.m_corners[0], other.m_normal);
    low = std::min(low, height);
    high = std::max(high, height);
  }
  // Edges are hidden by their depth along the view. That is up to a hundred times the depth across the face, unless the face
  // is seen almost from its edge. A round face may end at a seam there, along which regions wouldn't close.
  double const tol = m_isPlanar ? getDefaultVertexEps() / 100 : getDefaultVertexEps();
  return low < -tol && high > tol;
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
      m_places.emplace_back(static_cast<FaceFaceVHLR const&>(face));
      box.add(face.m_viewBox);
    }
  }
  m_tree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/64, /*eps=*/0);
  for (Place& place : m_places) {
    Outline const& faceBox = place.m_face->m_viewBox;
    if (!faceBox.isEmpty()) m_tree->append(new GQuadTreeRectangle(faceBox.m_min, faceBox.m_max, &place));
  }
}

void FaceCrossings::find(FaceFaceVHLR const& face, bool isCrossed, OwnerArr<GCurve>& curves,
                         OwnerArr<LineVHLR>& lines) const {
  GFastArray found;
  m_tree->find(GQuadTreeRectangle(face.m_viewBox.m_min, face.m_viewBox.m_max, /*object=*/nullptr), found);
  Place const place(face);
  Arr<Place const*> others;
  for (int i = 0; i < found.size(); ++i) {
    auto* const other = static_cast<Place const*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
    if (!other->m_face->m_viewBox.intersects(face.m_viewBox) || getBody(*other->m_face) == getBody(face)) continue;
    // Where an edge runs through a round face, regions may close only along the curves of what touches it.
    if (isCrossed || (place.mayPassThrough(*other) && other->mayPassThrough(place))) others.append(other);
  }
  std::sort(others.begin(), others.end());
  for (Place const* other : others) {
    OwnerArr<GCurve> found;
    findCurvesInFace(*other->m_face, face, found);
    bool const areInOther = !found.empty();
    if (!areInOther)
      findCurvesInFace(face, *other->m_face, found);
    else if (!face.isPlanar())
      splitCurvesAtSilhouettes(face, *other->m_face, m_perspective, found);
    for (int i = 0; i < found.size(); ++i) {
      GInstanceVHLR* const instance = areInOther ? other->m_face->m_instance : face.m_instance;
      lines.append(createGCurveVHLR(instance, /*ownerFace=*/nullptr, found[i], /*parent=*/nullptr));
      updateLineViewBox(*lines[lines.size() - 1], m_perspective);
    }
    curves.appendAll(std::move(found));
  }
}
