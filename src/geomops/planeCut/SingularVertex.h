// Where the section of a face starts or ends at an apex or a pole.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

struct EdgePntVec;

// A vertex of a face at which its surface is singular. The loop arrives there at one place of the parameter plane and goes on
// from another, so that cut points, which lie on edges, can't tell where the section goes. The vertex asks the surface for the
// lines of the section that leave it.
class SingularVertex {
 public:
  // At the start of the edge in the face's loop. The edges of the loop must have been cut.
  SingularVertex(Face const* face, Edge const* edgeOut, PlaneCutContext const& ctx);

  bool isSingular() const;
  Err isOnPlane(bool* onPlane) const;  // ERR_FAILURE: that can't be told
  bool isBetweenEdgesInPlane() const;
  // One for each line that runs in the face.
  void appendCutPoints(Arr<UVCutPoint>* points) const;
  // Takes out those that an edge in the plane has here.
  void removeCutPointsOfEdges(Arr<CutPoint>* cutPoints) const;

 private:
  struct CornerEdge {
    Edge const* edge;
    double nearVertex;  // a parameter along the loop
  };

  bool isInFace(EdgePntVec const& line) const;
  bool liesInsideOf(CornerEdge const& bound) const;
  bool runsAlong(Edge const* edge) const;
  int findSegEnd(EdgePntVec const& line) const;

  Face const* m_face;
  PlaneCutContext const* m_ctx;
  CornerEdge m_in, m_out;  // the loop's edges before and after the vertex
  UV m_uvIn, m_uvOut;      // the vertex as their end and their start
};
