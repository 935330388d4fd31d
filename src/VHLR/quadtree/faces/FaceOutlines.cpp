// The points that span the boxes of faces: as they lie in front of the view, and as the view shows them.
#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/quadtree/faces/AnnotationFacesVHLR.h"
#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/faces/FacetFaceVHLR.h"
#include "VHLR/quadtree/faces/PointClassification.h"
#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A sphere or torus can reach beyond the points of its edges, so a box spanned by the edges alone
// would be too small. The runtime class is tested first because the cast below is valid only for a
// SurfRev.
bool bulgesOverItsEdges(Face const& face) {
  Surface const* const surface = face.getSurface();
  if (!surface->isKindOf(SurfRev::s_GetARunTimeClass())) return false;
  SurfRev::SurfRevGeomType const type = static_cast<SurfRev const*>(surface)->getGeomType();
  return type == SurfRev::SurfRevTorus || type == SurfRev::SurfRevSphere;
}

// The polylines of the edges, then those of the outlines that are seen along the x and the y axis of the view: where a
// surface bulges farthest along any of its three axes, one of the two passes. All in view coordinates.
template <class Use>
void forEachPolyline(FaceFaceVHLR const& object, Use const& use) {
  Face const* const face = object.m_face;
  // One buffer serves all edges and outlines, so the callback must take what it needs before it
  // returns.
  Arr<double[3]> pnts;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face);
    pnts.resize(edge->numPnts());
    for (int i = 0; i < pnts.size(); ++i) (void)edge->getEdgePntXyz(i, side, pnts[i]);  // the edge has a face
    object.transformPointsToView(pnts);
    use(pnts);
  }
  if (!bulgesOverItsEdges(*face)) return;
  Trf const toModel = object.getInverseViewTrf();
  // Seen along x, the outline holds the places where the surface is farthest in y and z; seen
  // along y, those in x and z. The silhouettes are computed in model space, so each axis is
  // carried there first and the points are carried back.
  for (int axis : {0, 1}) {
    XYZ dir(vecGetBasis(axis));
    toModel.transformVector(dir);
    SilhouetteViewInfo const view(dir, ProjectionParallel, /*convexOnly=*/false,
                                  /*viewDependentDetail=*/false, /*cachePushedSilhouettes=*/false,
                                  /*minDisplayDistance=*/2.0);
    OwnerArr<GPolyLine> silhouettes;
    face->computeSilhouetteEdges(view, &silhouettes, nullptr, nullptr, nullptr, nullptr);
    for (int i = 0; i < silhouettes.size(); ++i) {
      pnts = silhouettes[i]->getCoords();
      object.transformPointsToView(pnts);
      use(pnts);
    }
  }
}

// The points keep their order, so the corner indices of the facets remain valid for the result.
Arr<double[3]> getMeshPoints(FacetFaceVHLR const& object) {
  Arr<double[3]> pnts = object.getTopology().getPoints();
  object.transformPointsToView(pnts);
  return pnts;
}

// Adds to the outline what the crop planes leave. Clipping has to come before the perspective
// division, since the planes are given in undivided view coordinates. Without a view record
// nothing is added.
class ProjectedOutline {
 public:
  ProjectedOutline(ObjectBaseVHLR const& object, Outline& out) : m_view(object.getViewRecord()), m_out(out) {}

  void addSegment(XYZ p0, XYZ p1) {
    if (!m_view) return;
    Arr<double[3]> const& planes = m_view->getComputedCropPlanes();
    // The planes come as pairs of entries: a point of the plane, then its normal. Being outside a
    // single plane is enough to drop the whole segment.
    for (int i = 0; i + 1 < planes.size(); i += 2)
      if (GNodeClipper::clipLine(p0, p1, planes[i], planes[i + 1]) == NodeClipOutside) return;
    addDivided(p0);
    addDivided(p1);
  }

  void addPoint(XYZ const& pnt) {
    if (!m_view) return;
    Arr<double[3]> const& planes = m_view->getComputedCropPlanes();
    for (int i = 0; i + 1 < planes.size(); i += 2)
      if (GNodeClipper::clipPoint(pnt, planes[i], planes[i + 1]) == NodeClipOutside) return;
    addDivided(pnt);
  }

 private:
  void addDivided(XYZ pnt) {
    if (m_view->isPerspective()) perspectiveDivide(pnt);
    m_out.addPoint(pnt);
  }

  AuxDataVHLR const* m_view;  // null after a broken invariant
  Outline& m_out;
};

void addAnnotationPoint(FaceVHLR const& object, Outline& out) {
  XYZ pnt;
  if (object.getInteriorPoint(pnt)) out.addPoint(pnt);
}

void addProjectedAnnotationPoint(FaceVHLR const& object, Outline& out) {
  XYZ pnt;
  if (object.getInteriorPoint(pnt)) ProjectedOutline(object, out).addPoint(pnt);
}

}

void FaceFaceVHLR::addViewPointsToOutline(Outline& out) const {
  forEachPolyline(*this, [&](Arr<double[3]> const& pnts) {
    for (double const(&pnt)[3] : pnts) out.addPoint(pnt);
  });
}

// False: the planes leave the face whole, or nothing of it.
static bool mayBeCut(FaceFaceVHLR const& face, Arr<double[3]> const& planes) {
  // The eight corners of the view box stand for the face, so true may also be given where the box
  // is cut but the face isn't; that costs only the search for corners.
  Outline box;
  face.addViewPointsToOutline(box);
  bool isCut = false;
  for (int i = 0; i + 1 < planes.size(); i += 2) {
    int numInside = 0;
    for (int k = 0; k < 8; ++k)
      numInside += GNodeClipper::clipPoint(box.getCorner(k), planes[i], planes[i + 1]) != NodeClipOutside;
    // With all corners beyond one plane the whole box lies beyond it, whatever the earlier planes
    // gave. If 3 of 8 are inside, the plane cuts the box, but a later plane can still drop it.
    if (numInside == 0) return false;
    isCut = isCut || numInside < 8;
  }
  return isCut;
}

// A filling may cover the view and show none of its edges there: the corners of the crop region on the face span it.
static void addCropCorners(FaceFaceVHLR const& face, Arr<double[3]> const& planes, ProjectedOutline& projected) {
  Trf const toModel = face.getInverseViewTrf(), toView = face.getViewTrf();
  SurfaceHits hits;
  for (int i = 0; i + 1 < planes.size(); i += 2) {
    // Starting k after i takes each pair of planes once: four planes give six pairs, of which the
    // parallel ones are skipped.
    for (int k = i + 2; k + 1 < planes.size(); k += 2) {
      XYZ dir, across;
      vecCross(planes[i + 1], planes[k + 1], dir);
      if (dir.unit()) continue;  // parallel planes
      vecCross(planes[i + 1], dir, across);
      // From the point of plane i the way goes along a direction that lies in this plane and is
      // square to the common line, until plane k is met. For x = 2 and y = 3, with points (2,0,0)
      // and (0,3,0), across is (0,-1,0), the factor is 3 / -1 = -3, and the result is (2,3,0).
      XYZ pnt = XYZ(planes[i]) +
                across * (vecDot(XYZ(planes[k]) - XYZ(planes[i]), planes[k + 1]) / vecDot(across, planes[k + 1]));
      toModel.transformPoint(pnt);
      toModel.transformVector(dir);
      if (!hits.find(face.m_face->getSurface(), GLine(/*bounded=*/false, pnt, dir), /*bounded=*/false,
                     /*normalized=*/false))
        continue;
      // The hits are with the unbounded surface, so each must still be tested against the face.
      // Its parameters are shifted into the face's period first, or a point one turn away would
      // count as outside. Points on the boundary are kept.
      for (int h = 0; h < hits.size(); ++h) {
        UV uv(hits.m_uvs[h]);
        putUvIntoSurfacePeriod(face.m_face, uv);
        if (classifyPointInFace(face, uv, DOUBLE_EPS) == PNT_OUTSIDE) continue;
        toView.transformPoint(hits.m_pnts[h]);
        // Clips against all planes again, which drops a corner that lies beyond a third plane.
        projected.addPoint(hits.m_pnts[h]);
      }
    }
  }
}

void FaceFaceVHLR::addProjectedPointsToOutline(Outline& out) const {
  ProjectedOutline projected(*this, out);
  forEachPolyline(*this, [&](Arr<double[3]> const& pnts) {
    // Segments are needed here rather than points: both ends may lie outside the crop region while
    // the middle passes through it.
    for (int i = 1; i < pnts.size(); ++i) projected.addSegment(pnts[i - 1], pnts[i]);
  });
  AuxDataVHLR const* const view = getViewRecord();
  if (!view || !hasFlag(FILLED)) return;
  Arr<double[3]> const& planes = view->getComputedCropPlanes();
  if (!planes.empty() && mayBeCut(*this, planes)) addCropCorners(*this, planes, projected);
}

void FacetFaceVHLR::addViewPointsToOutline(Outline& out) const {
  for (double const(&pnt)[3] : getMeshPoints(*this)) out.addPoint(pnt);
}

void FacetFaceVHLR::addProjectedPointsToOutline(Outline& out) const {
  ProjectedOutline projected(*this, out);
  Arr<double[3]> const pnts = getMeshPoints(*this);
  // Edges shared by two facets are added twice, which doesn't change the box.
  for (int const(&facet)[3] : getTopology().getFacets())
    for (int i = 0; i < 3; ++i) projected.addSegment(pnts[facet[i]], pnts[facet[(i + 1) % 3]]);
}

void TextFaceVHLR::addViewPointsToOutline(Outline& out) const { addAnnotationPoint(*this, out); }
void TextFaceVHLR::addProjectedPointsToOutline(Outline& out) const { addProjectedAnnotationPoint(*this, out); }
void GTagFaceVHLR::addViewPointsToOutline(Outline& out) const { addAnnotationPoint(*this, out); }
void GTagFaceVHLR::addProjectedPointsToOutline(Outline& out) const { addProjectedAnnotationPoint(*this, out); }
