#include "VHLR/quadtree/run/RegionPoints.h"

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/planar/Lines2d.h"

static XYZ getSeenMiddle(LineVHLR const& line, int segment, int numSegments, bool perspective) {
  Arr<double> params;
  params.append((segment + 0.5) / numSegments);
  mapPieceParamsToLine(line, params, params);
  XYZ pnt;
  line.evaluate(params[0], pnt);
  line.getViewTrf().transformPoint(pnt);
  if (perspective) perspectiveDivide(pnt);
  return pnt;
}

// As near to a chord as the line itself.
static bool isBesideChord(LineVHLR const& line, XYZ const& seen, bool perspective) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, perspective);
  int const numSegments = pnts.size() - 1;
  for (int i = 0; i < numSegments; ++i) {
    XYZ const start(pnts[i]), chord = XYZ(pnts[i + 1]) - start;
    double t, dist, rise;
    projectPointToLine2d(seen, start, chord, &t, &dist);
    if (!(t >= 0 && t <= 1 && dist * 2 <= vecLength2d(chord))) continue;
    projectPointToLine2d(getSeenMiddle(line, i, numSegments, perspective), start, chord, &t, &rise);
    if (dist <= rise) return true;
  }
  return false;
}

Arr<double> findOutlineCrossings(GQuadTree const& outline, Outline const& box, double y) {
  XYZ const left(box.m_min[0], y, 0), right(box.m_max[0], y, 0);
  GFastArray found;
  outline.find(GQuadTreeLine(nullptr, left, right, /*object=*/nullptr, /*pos=*/1, /*posMax=*/2), found);
  Arr<double> crossings;
  for (int i = 0; i < found.size(); ++i) {
    auto const& segment = *static_cast<GQuadTreeLine const*>(found[i]);
    XYZ const start(segment.getStart()), end(segment.getEnd());
    if ((start.y > y) != (end.y > y)) crossings.append(start.x + (end.x - start.x) * (y - start.y) / (end.y - start.y));
  }
  std::sort(crossings.begin(), crossings.end());
  return crossings;
}

// In the middle of the longest stretch of the region at that height.
static bool findPointAtHeight(FaceVHLR const& region, GQuadTree const& outline, Outline const& box, double y,
                              bool perspective, XYZ& pnt) {
  Arr<double> const crossings = findOutlineCrossings(outline, box, y);
  if (crossings.empty() || crossings.size() % 2 != 0) return false;
  int longest = 0;
  for (int i = 2; i < crossings.size(); i += 2)
    if (crossings[i + 1] - crossings[i] > crossings[longest + 1] - crossings[longest]) longest = i;
  XYZ seen((crossings[longest] + crossings[longest + 1]) / 2, y, box.m_max[2]);
  if (perspective) perspectiveUndivide(seen);
  double dist;
  return region.intersectViewRay(seen, perspective, pnt, &dist);
}

RegionPointFinder::RegionPointFinder(OwnerArr<LineVHLR> const& cuts, bool perspective) : m_perspective(perspective) {
  Arr<LineVHLR*> lines;
  Arr<Outline> boxes;
  Outline all;
  for (int i = 0; i < cuts.size(); ++i) {
    if (cuts[i]->getPointCount() <= 2) continue;
    Outline box = cuts[i]->m_viewBox;
    box.addMargin(std::max(box.m_max[0] - box.m_min[0], box.m_max[1] - box.m_min[1]) / 2);
    all.add(box);
    boxes.append(box);
    lines.append(cuts[i]);
  }
  if (lines.empty()) return;
  m_curvedCuts = makeViewTree(all, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
  for (int i = 0; i < lines.size(); ++i)
    m_curvedCuts->append(new GQuadTreeRectangle(boxes[i].m_min, boxes[i].m_max, lines[i]));
}

RegionPointFinder::~RegionPointFinder() = default;

bool RegionPointFinder::isBesideCut(XYZ seen) const {
  if (!m_curvedCuts) return false;
  if (m_perspective) perspectiveDivide(seen);
  GFastArray found;
  m_curvedCuts->find(GQuadTreeRectangle(seen, seen, /*object=*/nullptr), found);
  for (int i = 0; i < found.size(); ++i) {
    auto const* const line = static_cast<LineVHLR const*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
    if (isBesideChord(*line, seen, m_perspective)) return true;
  }
  return false;
}

bool RegionPointFinder::find(FaceVHLR const& region, XYZ& pnt) const {
  if (!region.getInteriorPoint(pnt)) return false;
  Outline box;
  if (!isBesideCut(pnt) || !getGrownProjectedBox(region, box)) return true;

  Owner<GQuadTree> const outline =
      makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, getDefaultVertexEps());
  region.appendToTree(*outline, m_perspective);
  for (double const share : {0.5, 0.25, 0.75, 0.125, 0.375, 0.625, 0.875}) {
    double const y = box.m_min[1] + (box.m_max[1] - box.m_min[1]) * share;
    XYZ other;
    if (!findPointAtHeight(region, *outline, box, y, m_perspective, other) || isBesideCut(other)) continue;
    pnt = other;
    break;
  }
  return true;
}
