// A face boundary that moves with the faces beside it.
#pragma once

#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "topology/geometry/Geometry.h"

// Offsets each edge to where the face beyond it, moved inwards by a distance of its own, cuts the surface of this face.
//
// Call init once, set the distances and ask for loops, as often as the distances grow. The side faces must outlive the
// object.
class OffsetBoundaryBySideFaceHelper : public OffsetBoundaryHelper {
 public:
  // geom is the geometry of the face. With the flag, new offset curves get the tag of their side face.
  OffsetBoundaryBySideFaceHelper(Face const* face, Geometry* geom, bool tagCurvesWithSideFace)
      : OffsetBoundaryHelper(face, geom, tagCurvesWithSideFace) {}
  ~OffsetBoundaryBySideFaceHelper() override;

  // The map, if any, names side faces that count in place of those beyond their edges. computeNow: the present offset is
  // where later recomputations start from; one without loops is a failure. A second call fails, whatever the first did.
  Err init(crs::Map<Edge const*, Face*> const* sideFaces, bool computeNow);
  bool initialized() const { return m_initialized; }  // init has run, successfully or not

  // ERR_BAD_ARGUMENTS: the distance is less than before.
  Err setFaceOffset(Face const* sideFace, double distance);
  // For an edge of `getFace`. The distance of a side face that never got one is 0. ERR_NONE_FOUND: there is no side face.
  Err getFaceOffset(Edge const& edge, double* distance, Face const** sideFace) const;
  crs::Map<Face const*, double> const& getFaceOffsetMap() const { return m_faceOffsets; }
  bool hasMoved() const { return m_hasMoved; }  // a distance has grown since the last recomputation

  // Initialises the object and offsets the boundary once, with lines over the gaps between neighbours that don't meet.
  Err createOffsetCurveLoops(OwnerArr<CurveLoop>& loops);
  // Offsets the boundary anew. newCuts receives, chained, what doesn't lie on the curves of the last time.
  Err recomputeOffsetLoops(OwnerArr<CurveLoop>& newCuts);
  // Of the last time, one for each closed loop of `getFace`, without curves where nothing was left.
  OwnerArr<CurveLoop> const& getLastLoops() const { return m_lastResult.first; }

  Geometry* getGeometry() const { return m_pGeom; }

  Face const* getFace() const override { return m_pWorkFace; }
  // Distances of one edge must not shrink from call to call.
  Err getOffsetCurve(Edge const& edge, GCurve** curve, double* distance) override;

 private:
  Err makeWorkFace(crs::Map<Edge const*, Face*> const* sideFaces);
  Edge const* addWorkEdge(Edge const* edge, Face* sideFace, EdgeLoop* loop);
  Err computeOffsetCurve(Edge const& edge, Face const& sideFace, double distance, Owner<GCurve>* curve) const;
  Err removeCoincidentCurves(OffsetBoundaryResult const& result, OwnerArr<CurveLoop>* newCuts) const;

  Owner<Geometry> m_workGeom;
  Face* m_pWorkFace = nullptr;  // a copy of the face with edges that have their side face on side 1
  // Their side face isn't the one beyond them in the body, so that their points have no place on it.
  crs::Set<Edge const*> m_edgesWithOtherSideFace;
  crs::Map<Face const*, double> m_faceOffsets;
  OffsetCurvesOfEdges m_offsetCurveCache;  // by growing distance; m_offsetCurves owns the curves
  OffsetBoundaryResult m_lastResult;
  bool m_initialized = false, m_hasMoved = false;
};
