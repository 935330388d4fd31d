// Quad-trees over a part of the view.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "basalt/Geometry.h"

// In the plane, with square cells that are split down to depth 8, or to maxAbsTreeDepth where they are crowded.
inline Owner<GQuadTree> makeViewTree(Outline const& box, int maxAbsTreeDepth, int maxCellElements, double eps) {
  double const corners[2][3] = {{box.m_min[0], box.m_min[1], box.m_min[2]}, {box.m_max[0], box.m_max[1], box.m_max[2]}};
  return Owner<GQuadTree>(new GQuadTree(corners, /*maxTreeDepth=*/8, maxAbsTreeDepth, maxCellElements, /*dim=*/2, eps,
                                        /*square=*/true, /*extensionSize=*/-1));
}

// Touching counts.
inline bool overlapInView(Outline const& a, Outline const& b) {
  return a.m_min[0] <= b.m_max[0] && b.m_min[0] <= a.m_max[0] && a.m_min[1] <= b.m_max[1] && b.m_min[1] <= a.m_max[1];
}
