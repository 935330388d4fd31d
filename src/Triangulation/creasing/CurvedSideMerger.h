// Merges the small faces that the points of a curved side leave along it.
#pragma once

#include "Triangulation/creasing/ACCurvedEdgeVertex.h"
#include "Triangulation/creasing/CreasedPoints.h"
#include "Triangulation/creasing/WingedEdgeDataStructure.h"

class CurvedSideMerger {
 public:
  // The records are those of the last points, one each. All arguments stay with the caller.
  CurvedSideMerger(WingedEdgeDataStructure& faces, CreasedPoints const& points,
                   OwnerArr<ACCurvedEdgeVertex> const& curveVertices)
      : m_faces(faces),
        m_points(points),
        m_curveVertices(curveVertices),
        m_numGivenPoints(points.size() - curveVertices.size()) {}

  // Points where no crease ends aren't corners.
  void updateCurvedEdgeVertexFlags();
  // Merges what stays a simple, convex shape of at most four sides, a whole curve counting as one.
  Err mergeFacesAlongCurvedEdges(Arr<int>& marks, bool mergeFixedQuads);

 private:
  // A corner and the side from there to the next one.
  struct Corner {
    int vertex;
    int curve;  // the side runs along, -1 for a straight one
  };
  using Boundary = Arr<Corner>;

  bool shouldMergeAtCurvedVertexEdge(int e);
  bool shouldMergeAtEdge(Arr<int> const& marks, int e, bool allowSixSides);
  bool getBoundariesBeside(int e, Boundary& left, Boundary& right) const;
  bool getFaceBoundaryCurves(int face, Boundary& boundary) const;
  void creditSidesToCurves(Boundary& boundary) const;
  static bool mergeBoundaryPolygons(int a, int b, Boundary const& left, Boundary const& right, Boundary& merged);
  bool hasOnlyFixedStraightSides(Arr<int> const& marks, Boundary const& boundary) const;

  bool isMergedRegionAcceptable(Boundary boundary);
  Arr<int> removeVerticesWithin(Boundary& boundary) const;
  static bool hasGoodSides(Boundary const& boundary);
  bool turnsLeftEverywhere(Boundary const& boundary) const;
  int findNeighbourOnCurve(int vertex, int curve, bool before) const;

  bool isGiven(int vertex) const { return vertex < m_numGivenPoints; }
  ACCurvedEdgeVertex& getRecord(int vertex) const { return *m_curveVertices[vertex - m_numGivenPoints]; }

  WingedEdgeDataStructure& m_faces;
  CreasedPoints m_points;
  OwnerArr<ACCurvedEdgeVertex> const& m_curveVertices;
  int m_numGivenPoints;
};
