// Points and boxes in a quad-tree.
#pragma once

#include "VHLR/quadtree/GQuadTreeObjBase.h"
#include "basalt/geometry/XYZ.h"

class GQuadTreePoint3D : public GQuadTreeObjBase {
 public:
  explicit GQuadTreePoint3D(double const p[3]) : m_pnt(p) {}
  double const* getXYZ() const { return m_pnt; }
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;

 private:
  XYZ m_pnt;
};

// Mostly a query: a point of the plane.
class GQuadTreePoint : public GQuadTreeObjBase {
 public:
  explicit GQuadTreePoint(double const* p) : m_x(p ? p[0] : 0), m_y(p ? p[1] : 0) {}  // null: the origin
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;

 protected:
  double m_x, m_y;
};

class GQuadTreeBox3D : public GQuadTreeObjBase {
 public:
  GQuadTreeBox3D(double const lo[3], double const hi[3], void* object) : m_min(lo), m_max(hi), m_object(object) {}
  void setBox(double const lo[3], double const hi[3]) { m_min = lo, m_max = hi; }
  void* getObject() const { return m_object; }  // the caller's, not owned
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;

 private:
  XYZ m_min, m_max;
  void* m_object;
};
