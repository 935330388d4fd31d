// Triangles in a quad-tree.
#pragma once

#include "VHLR/quadtree/GQuadTreeObjBase.h"
#include "basalt/geometry/XYZ.h"

class Face;

// For trees in the plane only.
class GQuadTreeTriangle : public GQuadTreeObjBase {
 public:
  GQuadTreeTriangle(double const p0[3], double const p1[3], double const p2[3]) : m_verts{p0, p1, p2} {}
  double const* getVert(int i) const { return m_verts[i]; }
  // A unit normal and the offset, so that normal . p + offset is 0. False for a triangle without area: then it is some
  // plane through its longest edge.
  bool calcPlaneEquation(double plane[4]) const;
  static void getMaxCoo(double const normal[3], int* i, int* j);  // the axes on which the triangle looks largest
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;
  // Seen along the axis that is neither i nor j. The boundary counts as inside; a triangle without area holds nothing.
  bool isPointInTriangle(double const* p, int i, int j, bool exact) const;
  bool isPointInTriangle(double const* p, bool exact) const { return isPointInTriangle(p, 0, 1, exact); }

 private:
  XYZ m_verts[3];
};

class GQuadTreeFaceTriangle : public GQuadTreeTriangle {
 public:
  GQuadTreeFaceTriangle(double const p0[3], double const p1[3], double const p2[3], Face const* face, int facet)
      : GQuadTreeTriangle(p0, p1, p2), m_face(face), m_facet(facet) {}
  Face const* getFace() const { return m_face; }
  int getFacet() const { return m_facet; }  // in the tessellation of the face

 private:
  Face const* m_face;
  int32_t m_facet;
};
