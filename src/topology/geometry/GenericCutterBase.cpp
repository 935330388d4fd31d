#include "topology/geometry/GenericCutterBase.h"

#include "basalt/geometry/Outline.h"
#include "pictor/nodes/GRep.h"

A_CLASS(GenericCutterBase, ADDTable{8, 0, {}})

bool GenericCutterBase::outsideCutter(GRep const* grep) const {
  Outline box;
  if (!grep || !grep->getBBox(&box)) return false;
  double const corners[2][3] = {{box.m_min[0], box.m_min[1], box.m_min[2]}, {box.m_max[0], box.m_max[1], box.m_max[2]}};
  return outsideCutter(corners);
}

bool GenericCutterBase::insideCutter(GRep const* grep) const {
  Outline box;
  if (!grep || !grep->getBBox(&box)) return false;
  double const corners[2][3] = {{box.m_min[0], box.m_min[1], box.m_min[2]}, {box.m_max[0], box.m_max[1], box.m_max[2]}};
  return insideCutter(corners);
}
