// What a quad-tree holds, with the predicates of the plane that such objects share.
#pragma once

#include "VHLR/quadtree/GFastArray.h"

// The objects lie in the x-y plane of a view. Their depth counts only in a three-dimensional tree.
//
// Pieces of a larger object point to it. Whether they are deleted is the largest one's affair; marks are their own.
class GQuadTreeObjBase : public GCollectable {
 public:
  explicit GQuadTreeObjBase(GQuadTreeObjBase* owner = nullptr) : m_owner(owner) {}  // not owned
  // Whether the object meets the closed box. covers is set when it holds all of it.
  virtual bool intersect(int dim, double const (*box)[3], bool* covers) const = 0;
  virtual void draw();
  virtual void cellCounter(int change);  // told for each node that takes the object in

  bool isMarked() const { return (m_flags & MARKED) != 0; }
  void setMarked(bool marked) { setFlag(MARKED, marked); }
  bool isDeleted() const { return (getTopOwner()->m_flags & DELETED) != 0; }
  void setDeleted(bool deleted) { const_cast<GQuadTreeObjBase*>(getTopOwner())->setFlag(DELETED, deleted); }

  // Of the x-y plane, or of that of coordinates i and j. The sign of (b - a) x (c - a); the tolerance grows with the
  // distance from the origin.
  static int areaSign(double const* a, double const* b, double const* c, int i = 0, int j = 1);
  static int areaSignExact(double const* a, double const* b, double const* c, int i = 0, int j = 1);
  static bool collinear(double const* a, double const* b, double const* c) { return areaSign(a, b, c) == 0; }
  // Whether c lies strictly inside the segment, along its longer coordinate.
  static bool between(double const* a, double const* b, double const* c);
  // On which sides of the rectangle the point lies: 1 left, 2 right, 4 below, 8 above.
  static int code(double const (*box)[3], double x, double y);
  // The eighth of the turn in which the point lies, anticlockwise from the right; a point inside counts as 0.
  static int angle(double const (*box)[3], double x, double y);
  // Whether the segment meets the closed rectangle. If not, winding says by how many eighths it turns around it.
  static bool clip(double const (*box)[3], double x0, double y0, double x1, double y1);
  static bool clip(double const (*box)[3], double x0, double y0, double x1, double y1, int* winding);

 private:
  enum : uint32_t { MARKED = 1, DELETED = 2 };
  void setFlag(uint32_t flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
  GQuadTreeObjBase const* getTopOwner() const {
    GQuadTreeObjBase const* top = this;
    while (top->m_owner) top = top->m_owner;
    return top;
  }

  uint32_t m_flags = 0;
  GQuadTreeObjBase* m_owner;
};
