// The constrained Delaunay triangulation of a domain, refined on demand.
#pragma once

#include "Triangulation/Triangulation.h"
#include "Triangulation/delaunay/VoraltTriangle.h"

class DelaunayEdgeIter;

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
  // The points and the iterator over the boundary segments stay with the caller. A run replaces the points: the given
  // ones keep their indices, added ones follow. Without `isPlanarStraightLineGraph` the convex hull of the points is
  // triangulated, whatever the segments are. All decisions are exact, with and without `useExactArithmetic`.
  DelaunayTriangulation(Arr<double[2]>& points, Owner<DelaunayEdgeIter> const& edgeIter,
                        Arr<double[2]> const& holePoints, bool isPlanarStraightLineGraph, bool useExactArithmetic,
                        Envelope const* envForPerturbation);

  void setMaximumArea(double area);
  void setMaximumDeltaU(double extent);
  void setMaximumDeltaV(double extent);
  // Of added points. With -1 there is no limit, but a refinement that needs half a million of them fails.
  void setMaximumVertexNumber(int count) { m_switches.maxSteinerPoints = count; }
  void setMinimumAngle(double degrees);
  void setMinimumTriangleSize(double size) { m_switches.minTriangleSize = size; }  // a shorter side saves a triangle
  void setTriangulationConforming(bool isConforming) { m_switches.conforming = isConforming; }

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
  Err collectSegments(Arr<int[2]>& segments) const;
  void recordVertices(Arr<int[2]> const& segments, MeshGenOutput& output, bool returnsToSegments);

  Owner<DelaunayEdgeIter> const* m_pEdgeIter;
  Arr<double[2]> m_holePoints;
  MeshGenSwitches m_switches;
  Arr<DelaunayVertexInfo> m_vertexInfo;
};
