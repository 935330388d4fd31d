#include "VHLR/quadtree/run/FaceCrossings.h"

#include <algorithm>
#include <cfloat>
#include <utility>

#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/shared/CurvePoints.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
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

// Silhouettes run along chords. Where one ends beside the curves, a line joins it to the nearest. False: it ends elsewhere.
static bool splitCurveAt(XYZ const& pnt, OwnerArr<GCurve>& curves) {
  double const tol = getDefaultVertexEps();
  int nearest = -1;
  double nearestParam = 0, nearestDist = getDefaultTessTol();
  for (int i = 0; i < curves.size(); ++i) {
    double t, dist;
    if (curves[i]->invertPoint(pnt, &t, &dist) || dist >= nearestDist) continue;
    nearest = i;
    nearestParam = t;
    nearestDist = dist;
  }
  if (nearest < 0) return false;
  GCurve& curve = *curves[nearest];
  XYZ ends[2], corner;
  curve.evaluate(/*normalized=*/false, nearestParam, corner);
  if (nearestDist > DOUBLE_EPS) curves.append(new GLine(pnt, corner));
  curve.getEnds(ends[0], ends[1]);
  if (vecDist(corner, ends[0]) <= tol || vecDist(corner, ends[1]) <= tol) return true;
  Owner<GCurve> rest = curve.copy();
  curve.setEndParam(1, nearestParam);
  rest->setEndParam(0, nearestParam);
  curves.append(std::move(rest));
  return true;
}

// A curve may end a trace short of the outline. What is too long is cut off there.
static void extendCurves(double length, OwnerArr<GCurve>& curves) {
  for (int i = 0, numCurves = curves.size(); i < numCurves; ++i) {
    for (int const end : {0, 1}) {
      XYZ pnt, dir;
      curves[i]->evaluate(/*normalized=*/true, end, pnt, dir);
      (void)dir.unit();
      curves.append(new GLine(pnt, pnt + dir * (end == 0 ? -length : length)));
    }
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
// touch each other so: they are told apart here, before any intersection. But where an edge runs through a face, its regions
// may close only along the curves of what touches it.
bool FaceCrossings::Place::mayMeet(Place const& other, bool isCrossed) const {
  if (m_corners.empty() || !other.m_isPlanar) return true;
  double low = DBL_MAX, high = -DBL_MAX;
  for (XYZ const& corner : m_corners) {
    double const height = vecDot(corner - other.m_corners[0], other.m_normal);
    low = std::min(low, height);
    high = std::max(high, height);
  }
  // Edges are hidden by their depth along the view. That is up to a hundred times the depth across the face, unless the face
  // is seen almost from its edge. A round face may end at a seam there, along which regions wouldn't close.
  double const eps = getDefaultVertexEps(), depth = isCrossed ? -eps : m_isPlanar ? eps / 100 : eps;
  return low < -depth && high > depth;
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
  m_silhouettes = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/64, /*eps=*/0);
  for (HolderVHLR const* holder : holders) {
    for (int i = 0; i < holder->m_lines.size(); ++i) {
      LineVHLR* const line = holder->m_lines[i];
      Outline const& lineBox = line->m_viewBox;
      if (line->getTypeCode() == LineVHLR::TYPE_POLYLINE && line->m_ownerFace && !lineBox.isEmpty())
        m_silhouettes->append(new GQuadTreeRectangle(lineBox.m_min, lineBox.m_max, line));
    }
  }
}

// On the page a crossing only touches the silhouette at which it leaves a round face. Without a corner there, its chords turn
// back short of the silhouette, and the regions on both sides stay one. Curves run on past the seams of a face: the other
// faces of its body count too.
void FaceCrossings::splitAtSilhouettes(FaceFaceVHLR const& face, FaceFaceVHLR const& other, Trf const& toCurves,
                                       OwnerArr<GCurve>& curves) const {
  Outline box;
  (void)box.setToIntersection(face.m_viewBox, other.m_viewBox, /*dims=*/3, /*tol=*/0);
  // One at a place: many silhouettes may meet there, and each would be joined to the lines of the others.
  Arr<XYZ> corners;
  GFastArray found;
  m_silhouettes->find(GQuadTreeRectangle(box.m_min, box.m_max, /*object=*/nullptr), found);
  for (int i = 0; i < found.size(); ++i) {
    auto const& line = *static_cast<LineVHLR const*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
    auto const body = getBody(static_cast<FaceFaceVHLR const&>(*line.m_ownerFace));
    if (!line.m_viewBox.intersects(box) || (body != getBody(face) && body != getBody(other))) continue;
    for (double const t : {line.m_start, line.m_end}) {
      XYZ end;
      line.evaluate(t, end);
      line.getViewTrf().transformPoint(end);
      toCurves.transformPoint(end);
      auto const isClose = [&](XYZ const& corner) { return vecDist(corner, end) <= getDefaultVertexEps(); };
      if (std::any_of(corners.begin(), corners.end(), isClose)) continue;
      if (splitCurveAt(end, curves)) corners.append(end);
    }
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
    if (place.mayMeet(*other, isCrossed) && other->mayMeet(place, isCrossed)) others.append(other);
  }
  std::sort(others.begin(), others.end());
  for (Place const* other : others) {
    OwnerArr<GCurve> found;
    findCurvesInFace(*other->m_face, face, found);
    bool const areInOther = !found.empty();
    if (!areInOther) findCurvesInFace(face, *other->m_face, found);
    // The outline of a round face runs along chords, and perspective shows wider gaps.
    extendCurves(m_perspective || !place.m_isPlanar ? getDefaultTessTol() : getDefaultVertexEps(), found);
    splitAtSilhouettes(face, *other->m_face, (areInOther ? *other->m_face : face).getInverseViewTrf(), found);
    for (int i = 0; i < found.size(); ++i) {
      GInstanceVHLR* const instance = areInOther ? other->m_face->m_instance : face.m_instance;
      lines.append(createGCurveVHLR(instance, /*ownerFace=*/nullptr, found[i], /*parent=*/nullptr));
      updateLineViewBox(*lines[lines.size() - 1], m_perspective);
    }
    curves.appendAll(std::move(found));
  }
}
