// How the section of a face runs at a vertex that lies on the plane.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

struct EdgePntVec;

// The corner of a face at a vertex of its loop. The edges that meet there must have been cut.
//
// Cut points lie on edges. They don't tell whether the section goes into the face at all, or only touches its corner. At an
// apex or a pole they don't even tell in which direction: the loop arrives there at one place of the parameter plane and goes
// on from another.
class FaceCorner {
 public:
  // At the start of the edge in the face's loop.
  FaceCorner(Face const* face, Edge const* edgeOut, PlaneCutContext const& ctx);

  bool isSingular() const;
  bool isOnPlane() const;
  bool isBetweenEdgesInPlane() const;
  // At an apex or a pole: one for each line of the section that runs in the face from there.
  void appendCutPoints(Arr<UVCutPoint>* points) const;
  // Elsewhere: takes out the two cut points of a corner that is kept to its tip, on a face that isn't planar. From such a
  // start the section would be followed round the outside of the face.
  void removeCutPointsIfTouched(Arr<CutPoint>* cutPoints) const;

 private:
  struct CornerEdge {
    Edge const* edge;
    double nearVertex;  // a parameter along the loop
  };

  EdgeRec const& getRec(CornerEdge const& edge) const;
  // Whether the edges are kept up to the vertex, which lies on the plane.
  bool isInKept() const;
  bool isOutKept() const;
  // Whether a line that leaves the vertex runs in the face. All three are directions, or places on the collapsed side, seen
  // from the middle of the face.
  bool isInFace(UV const& line, UV const& in, UV const& out) const;
  bool liesInsideOf(CornerEdge const& bound) const;
  int findSegEnd(EdgePntVec const& line) const;
  void appendTouchedRuling(XYZ const& apex, UV const& apexOnPlane, Arr<EdgePntVec>* lines) const;

  Face const* m_face;
  PlaneCutContext const* m_ctx;
  CornerEdge m_in, m_out;  // the loop's edges before and after the vertex
  UV m_uvIn, m_uvOut;      // the vertex as their end and their start
};
