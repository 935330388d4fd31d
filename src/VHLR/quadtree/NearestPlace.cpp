/*
 * Asks the tree for lines around the point, projects the point onto each one in the plane and
 * keeps the closest foot.
 */
#include "VHLR/quadtree/NearestPlace.h"

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "basalt/planar/Lines2d.h"

bool findNearestPlace(GQuadTree const& lines, XYZ const& pnt, double reach, Arr<void const*> const& leftOut,
                      XYZ& place) {
  Outline around(pnt, pnt);
  around.addMargin(reach);
  GFastArray found;
  lines.find(GQuadTreeRectangle(around.m_min, around.m_max, /*object=*/nullptr), found);
  double nearest = reach;
  for (int i = 0; i < found.size(); ++i) {
    auto const& line = *static_cast<GQuadTreeLine const*>(found[i]);
    if (std::find(leftOut.begin(), leftOut.end(), line.getObject()) != leftOut.end()) continue;
    XYZ const start(line.getStart()), span = XYZ(line.getEnd()) - start;
    double t;
    projectPointToLine2d(pnt, start, span, &t);
    // Clamping keeps the foot on the line: a t of 1.4 gives its end.
    XYZ const foot = start + span * std::clamp(t, 0.0, 1.0);
    double const dist = vecDist2d(pnt, foot);
    // As nearest starts at reach, a line exactly that far away doesn't count, and without a hit
    // place stays untouched.
    if (!(dist < nearest)) continue;
    nearest = dist;
    place = foot;
  }
  return nearest < reach;
}
