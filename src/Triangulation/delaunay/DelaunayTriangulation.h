// The constrained Delaunay triangulation of a domain, refined on demand.
#pragma once

#include "Triangulation/Triangulation.h"
#include "basalt/diagnostics/DebugMode.h"

class DelaunayEdgeIter;

namespace DebugModes {
extern DebugMode const NoPerturbationForDelaunayTriangulation;  // read by those who choose whether to perturb
}

// What became of a point of the result.
struct DelaunayVertexInfo {
  enum Kind { ORIGINAL_BOUNDARY = 0, ADDED_BOUNDARY = 1, INTERIOR = 2 };

  int pntIdx = -1;
  int pntKind = INTERIOR;
  int prevPntIdx = -1, nextPntIdx = -1;  // the ends of its boundary segment
  double segParam = 0;                   // its fraction of the way from the first to the second
};

class DelaunayTriangulation : public Triangulation {
 public:
  // The points and the iterator over the boundary segments stay with the caller. A run replaces the points: those that
  // holes swallow go, and added ones take their places or follow the others. Without `isPlanarStraightLineGraph` the convex hull of the points is
  // triangulated, whatever the segments are. All decisions are exact, with and without `useExactArithmetic`.
  DelaunayTriangulation(Arr<double[2]>& points, Owner<DelaunayEdgeIter> const& edgeIter,
                        Arr<double[2]> const& holePoints, bool isPlanarStraightLineGraph, bool useExactArithmetic,
                        Envelope const* envForPerturbation);

  void setMaximumArea(double area);
  void setMaximumDeltaU(double extent);
  void setMaximumDeltaV(double extent);
  // Of added points. With -1 there is no limit.
  void setMaximumVertexNumber(int count) { m_maxVertexNumber = count; }
  void setMinimumAngle(double degrees);
  void setMinimumTriangleSize(double size) { m_minTriangleSize = size; }  // a shorter side saves a triangle
  void setTriangulationConforming(bool isConforming) { m_isQualityMesh = isConforming; }

  // Gives ERR_TRIANGULATION and leaves the points alone when the domain can't be triangulated.
  Err makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                        DebugTriangulationDrawer const* drawer, Arr<int[3]>* pNeighbors,
                        FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) override;

  bool providesVertexInfo() const override { return true; }
  bool isAddedBoundaryPoint(int index) const override;
  bool isOriginalBoundaryPoint(int index) const override;
  bool isBoundaryPoint(int index) const override;
  // ERR_NOT_APPLICABLE for a point inside the domain.
  Err queryInterpolationData(int index, int* prev, int* next, double* param) const override;

  // Finds a point inside each hole among the loops, which are lists of point indices. Either the first loop is the
  // outer one and all others are holes, or the sense of a loop decides.
  static Err determineHolePtsForPlanarDomain(Arr<Arr<int>> const& loops, Arr<double[2]> const& points,
                                             bool outerLoopsClockwise, Arr<double[2]>& holePoints,
                                             bool firstLoopIsOuter);

  // Triangulates what lies inside the first loop and outside the others.
  static Err triangulatePlanarRegion(Arr<double[2]>& points, Arr<Arr<int>> const& loops, Arr<int[3]>& triangles,
                                     Arr<int[3]>* pNeighbors);

 private:
  struct MeshOutput;

  Arr<int[2]> collectSegments() const;
  void generateMesh(Arr<int[2]> segments, Arr<double[2]>& places, MeshOutput& output, bool* duplicatePoints,
                    DebugTriangulationDrawer const* drawer, bool wantsNeighbours,
                    FaceFacetingTriangleTester const* tester, bool* steinerExhausted);
  void takePoints(Arr<int[2]> const& segments, MeshOutput const& output);
  void findPlaceOnSegment(double const* point, int const* ends, DelaunayVertexInfo& info) const;
  void takeTriangles(MeshOutput const& output, Arr<int[3]>& triangles, Arr<int[3]>* pNeighbors);
  void restorePlaces(MeshOutput const& output, int givenCount);

  Owner<DelaunayEdgeIter> const* m_pEdgeIter;
  Arr<double[2]> m_holePoints;
  bool m_useMaxDeltaU = false, m_useMaxDeltaV = false;
  bool m_isQualityMesh = false;
  bool m_useMaxArea = false;
  double m_maxDeltaU = UNSET_DOUBLE, m_maxDeltaV = UNSET_DOUBLE;
  double m_maxArea = -1;
  double m_minAngle = 0;  // degrees
  int m_maxVertexNumber = -1;
  double m_minTriangleSize = 0;
  bool m_isPlanarStraightLineGraph;
  Arr<DelaunayVertexInfo> m_vertexInfo;
};
