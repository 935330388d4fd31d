// The x-y extents of faces in a quad-tree.
#pragma once

#include "VHLR/quadtree/GQuadTreeObjBase.h"

class GQuadTreeRectangle : public GQuadTreeObjBase {
 public:
  GQuadTreeRectangle(double const min[2], double const max[2], void* object)
      : m_min{min[0], min[1]}, m_max{max[0], max[1]}, m_object(object) {}
  void* getObject() const { return m_object; }  // the caller's, not owned
  bool intersect(int dim, double const (*box)[3], bool* covers) const override;

 private:
  double m_min[2], m_max[2];
  void* m_object;
};
