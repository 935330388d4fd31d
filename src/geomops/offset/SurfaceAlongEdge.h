// Surfaces that stand on an edge of a face, between two offset copies of that edge.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

class Edge;
class Face;
class Surface;

// Where the edge is offset to.
enum SurfaceMakerType : int {
  SM_ProjNormal = 0,  // along the face's normal, projected into the plane across a given one
  SM_Normal = 1,      // along the face's normal
};

// Makes the surface for one edge on one face. The curves are the caller's, null after a failure; ends receives their start
// and end. They run along the loop of the face, as edgeCurve does.
class SMAlongEdge {
 public:
  SMAlongEdge(Edge const& edge, int faceIdx) : m_pEdge(&edge), m_faceIdx(faceIdx) {}
  virtual ~SMAlongEdge() = default;
  virtual Owner<GCurve> makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) = 0;
  virtual Owner<GCurve> makeTopCurve(GCurve const* edgeCurve, XYZ* ends) = 0;

  // See makeSurfaceAlongEdge.
  Owner<Surface> makeSurface(UV (*corners)[2]);

 protected:
  Edge const* m_pEdge;
  int m_faceIdx;  // the side of the edge on which the face lies
};

// Fits splines to what its approximator evaluates.
class SMAlongEdgeAndSpline : public SMAlongEdge {
 public:
  using SMAlongEdge::SMAlongEdge;
  Owner<GCurve> makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) override;
  Owner<GCurve> makeTopCurve(GCurve const* edgeCurve, XYZ* ends) override;

 protected:
  // The approximator's points at the ends of the edge, as the loop runs.
  Err evaluateEnds(XYZ* ends) const;

  Owner<SplineApproximatorHelper> m_pApproximator;  // of the last offset curve
};

class SMAlongEdgeNormal : public SMAlongEdgeAndSpline {
 public:
  SMAlongEdgeNormal(Edge const& edge, int faceIdx, double bottomOffset, double topOffset);
  Owner<GCurve> makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) override;
  Owner<GCurve> makeTopCurve(GCurve const* edgeCurve, XYZ* ends) override;
  Owner<GCurve> makeOffsetCurve(double offset, GCurve const* edgeCurve, XYZ* ends);

 private:
  double m_bottomOffset, m_topOffset;
};

// The offsets are those of the face: where its normal is at a slant to the plane, the curve goes farther, by up to ten times.
class SMAlongEdgeProjNormal : public SMAlongEdgeAndSpline {
 public:
  SMAlongEdgeProjNormal(Edge const& edge, int faceIdx, XYZ const& planeNormal, double bottomOffset, double topOffset,
                        double projNormalTolerance);
  Owner<GCurve> makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) override;
  Owner<GCurve> makeTopCurve(GCurve const* edgeCurve, XYZ* ends) override;
  Owner<GCurve> makeOffsetCurve(double offset, GCurve const* edgeCurve, XYZ* ends);

 private:
  struct ProjectedOffset;
  bool isHorizontal(GCurve const& edgeCurve) const;  // in a plane across the plane normal
  Err findProjectedOffset(double offset, int numSamples, ProjectedOffset* found) const;

  XYZ m_planeNormal;
  double m_bottomOffset, m_topOffset;
  double m_projNormalTolerance;
};

class SurfaceMakerAlongEdgeOptions {
 public:
  SurfaceMakerAlongEdgeOptions(SurfaceMakerType type, double bottomOffset, double topOffset);

  SurfaceMakerAlongEdgeOptions& setPlaneNormal(XYZ const& normal);  // SM_ProjNormal needs one
  // The smallest sine of the angle between the normals of face and plane; it must be above 0.
  SurfaceMakerAlongEdgeOptions& setProjNormalTolerance(double tol);

  // Null: the options don't fit together, or the face isn't one of the edge's.
  Owner<SMAlongEdge> getSurfaceMakerForEdge(Edge const& edge, Face const& face) const;

  SurfaceMakerType m_type;
  double m_bottomOffset, m_topOffset;
  double m_projNormalTolerance = TENTH_DEGREE;
  XYZ m_planeNormal;  // zero: not given
};

// The surface from the bottom curve to the top curve; null after a failure. The corners, if asked for, are its parameters at
// the start and the end of the bottom curve, then of the top curve, as the loop of the face runs.
Owner<Surface> makeSurfaceAlongEdge(Edge const& edge, Face const& face, SurfaceMakerAlongEdgeOptions const& options,
                                    UV (*corners)[2]);
