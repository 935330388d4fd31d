// Where points of a surface lie on its face.
#pragma once

#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "topology/PntWithinState.h"

class GEdgeLoop;

PntWithinState classifyPointInLoop(GEdgeLoop const* loop, double const uv[2], double tol);
PntWithinState classifyPointInFace(FaceFaceVHLR const& face, double const uv[2], double tol);
// True: on the polyline of the edge, with the parameter there.
bool locatePointOnEdge(Edge const* edge, Face const* face, double const uv[2], double* t, double tol);

// A plane ends at the chords of its edges, a curved neighbour at the edges themselves. Null: the point doesn't lie in
// between. t: the nearest place on the edge.
Edge const* findGapAtEdge(Face const* face, double const uv[2], double* t);

// For a point on the boundary of the face, and a segment through it: whether that leaves or enters the body there. Others
// only touch the edge, or run along one of its faces: they rise above it by no more than tol from end to end. But what runs
// along a planar face leaves it at the next planar one. runsAlongNext is only ever set: the face is that one.
bool passesThroughEdge(Face const* face, double const uv[2], double const segment[3], double tol, bool* runsAlongNext);

// Whether a point at which a line of sight meets the surface hides what lies behind.
class MyPntWithinTest {
 public:
  virtual ~MyPntWithinTest() = default;
  // touchesOutline is written; it has a meaning only with wantOutlineFlag.
  virtual bool contains(double const uv[2], double tol, bool wantOutlineFlag, bool* touchesOutline) const = 0;
};

// The boundary counts as inside.
class PntWithinFaceTest : public MyPntWithinTest {
 public:
  explicit PntWithinFaceTest(FaceFaceVHLR const& face) : m_face(face) {}
  bool contains(double const uv[2], double tol, bool wantOutlineFlag, bool* touchesOutline) const override;

 private:
  FaceFaceVHLR const& m_face;
};

// So it does, unless it is an outline that is drawn.
class PntWithinFaceTest2 : public MyPntWithinTest {
 public:
  PntWithinFaceTest2(FaceFaceVHLR const& face, bool perspective) : m_face(face), m_isPerspective(perspective) {}
  bool contains(double const uv[2], double tol, bool wantOutlineFlag, bool* touchesOutline) const override;

 private:
  FaceFaceVHLR const& m_face;
  bool m_isPerspective;
};
