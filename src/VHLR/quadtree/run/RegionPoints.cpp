/*
 * Chooses the point at which a region is tested. findRegionPoint starts from the inner point that
 * the face offers and keeps it if the outline is farther away than the gap. Otherwise it looks
 * along several heights, takes the middle of the longest stretch inside at each, and brings it
 * back onto the face by a view ray. Distances are measured in projected coordinates, the point
 * itself is in view coordinates.
 */
#include "VHLR/quadtree/run/RegionPoints.h"

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/NearestPlace.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"

Arr<double> findOutlineCrossings(GQuadTree const& outline, Outline const& box, double y) {
  XYZ const left(box.m_min[0], y, 0), right(box.m_max[0], y, 0);
  GFastArray found;
  outline.find(GQuadTreeLine(nullptr, left, right, /*object=*/nullptr, /*pos=*/1, /*posMax=*/2), found);
  Arr<double> crossings;
  for (int i = 0; i < found.size(); ++i) {
    auto const& segment = *static_cast<GQuadTreeLine const*>(found[i]);
    XYZ const start(segment.getStart()), end(segment.getEnd());
    // An end exactly at y counts as below, so a corner where the outline passes through counts
    // once. Level segments drop out, which also keeps the divisor from zero. From (0, 0) to (4,
    // 2), y = 1 gives x = 2.
    if ((start.y > y) != (end.y > y)) crossings.append(start.x + (end.x - start.x) * (y - start.y) / (end.y - start.y));
  }
  std::sort(crossings.begin(), crossings.end());
  return crossings;
}

// In the middle of the longest stretch of the region at that height.
static bool findPointAtHeight(FaceVHLR const& region, GQuadTree const& outline, Outline const& box, double y,
                              bool perspective, XYZ& pnt) {
  Arr<double> const crossings = findOutlineCrossings(outline, box, y);
  // Crossings pair up as ways in and out; an odd number can't be paired.
  if (crossings.empty() || crossings.size() % 2 != 0) return false;
  int longest = 0;
  // Of the crossings 1, 2, 5, 9 the stretch from 5 to 9 wins, and x becomes 7.
  for (int i = 2; i < crossings.size(); i += 2)
    if (crossings[i + 1] - crossings[i] > crossings[longest + 1] - crossings[longest]) longest = i;
  XYZ seen((crossings[longest] + crossings[longest + 1]) / 2, y, box.m_max[2]);
  if (perspective) perspectiveUndivide(seen);
  double dist;
  return region.intersectViewRay(seen, perspective, pnt, &dist);
}

bool findRegionPoint(FaceVHLR const& region, double gap, bool perspective, XYZ& pnt) {
  if (!region.getInteriorPoint(pnt)) return false;
  Outline box;
  if (gap < getDefaultVertexEps() || !getGrownProjectedBox(region, box)) return true;
  Owner<GQuadTree> const outline =
      makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, getDefaultVertexEps());
  region.appendToTree(*outline, perspective);
  auto const isBesideOutline = [&](XYZ seen) {
    if (perspective) perspectiveDivide(seen);
    XYZ place;
    return findNearestPlace(*outline, seen, gap, /*leftOut=*/{}, place);
  };
  if (!isBesideOutline(pnt)) return true;
  for (double const share : {0.5, 0.25, 0.75, 0.125, 0.375, 0.625, 0.875}) {
    double const y = box.m_min[1] + (box.m_max[1] - box.m_min[1]) * share;
    XYZ other;
    if (!findPointAtHeight(region, *outline, box, y, perspective, other) || isBesideOutline(other)) continue;
    // If no height offers a better one, the first point stands.
    pnt = other;
    break;
  }
  return true;
}
