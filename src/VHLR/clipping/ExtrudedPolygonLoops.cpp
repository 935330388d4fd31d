/*
 * Clips sequences of nodes at the walls, open ones node by node and closed ones as areas. A closed
 * loop is first split into copies at the wall planes, then divided by one wall after another into
 * cells, with hidden lines closing the gaps along the cuts. A cell then crosses no wall, so one
 * point just inside it tells whether to keep it. Dividing relies on nodes being split beforehand,
 * and the orientation of the original loop, found once, serves all its cells.
 */
#include "VHLR/clipping/ExtrudedPolygonClipper.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "ExtrudedPolygonClipper";

static void deleteNodes(Arr<GNode*>& nodes) {
  for (GNode* node : nodes) delete node;
  // The array doesn't own its nodes, so it is emptied to leave no pointers to deleted ones.
  nodes.clear();
}

// The point and the unit direction in the middle.
static bool getGNodeSamplePoint(GNode const& node, XYZ& pnt, XYZ& dir) {
  if (auto const* const curve = dynamic_cast<GCurve const*>(&node)) {
    // With a normalized parameter 0.5 is the middle, whatever the curve's own range.
    curve->evaluate(/*normalized=*/true, 0.5, pnt, nullptr, nullptr, dir);
    return true;
  }
  auto const* const polyLine = dynamic_cast<GPolyLine const*>(&node);
  if (!polyLine) return A_FAIL(false, 8, "getGNodeSamplePoint not implemented for GNode type");
  polyLine->evaluate(0.5, pnt, dir);
  return true;
}

// Open loops

NodeClipStatus ExtrudedPolygonClipper::clipOpenGNodeLoop(Arr<GNode*>& loop) {
  NodeClipStatus result = m_planeClipper.clipGNodeLoop(loop, /*open=*/true);
  if (result == NodeClipOutside) return result;
  Arr<GNode*> kept;
  // Nodes that are inside move over as they are. Any other is deleted and replaced by its pieces,
  // in the same order, or by nothing if it is outside.
  for (GNode* node : loop) {
    Arr<GNode*> pieces;
    if (clipGNode(node, &pieces) == NodeClipInside) {
      kept.append(node);
      continue;
    }
    delete node;
    kept.appendAll(pieces);
    result = NodeClipClipped;
  }
  loop.swap(kept);
  // A loop that has lost all its nodes is outside, though the steps above made the result Clipped.
  return loop.empty() ? NodeClipOutside : result;
}

NodeClipStatus ExtrudedPolygonClipper::clipGNodeLoop(Arr<GNode*>& loop, bool open) {
  if (open) return clipOpenGNodeLoop(loop);
  return A_FAIL(NodeClipInside, 8, "Method %s not yet implemented for ExtrudedPolygonClipper", "clipClosedGNodeLoop");
}

NodeClipStatus ExtrudedPolygonClipper::clipGNodeLoop(Arr<GNode*>& loop, bool open, Arr<Arr<GNode*>>* loops) {
  if (!open) return clipClosedGNodeLoop(loop, *loops);
  NodeClipStatus const result = clipOpenGNodeLoop(loop);
  // An open loop always ends up in `loops`, whatever the result, and `loop` is left empty. A
  // closed one moves there only when it is clipped, and otherwise keeps its nodes.
  loops->extend().swap(loop);
  return result;
}

// Closed loops

NodeClipStatus ExtrudedPolygonClipper::clipClosedGNodeLoop(Arr<GNode*>& loop, Loops& loops) const {
  Arr<GNode*> pieces;
  // Works on copies, so the original can be handed back unchanged if no wall divides it.
  for (GNode const* node : loop) splitGNode(*node, pieces);
  bool const isCCW = isGNodeLoopCCW(loop);
  Loops cells = createDisjointClosedLoops(pieces, isCCW);
  // At most one cell means that no wall divided the loop. The copies have served their purpose,
  // and the caller keeps its own nodes.
  if (cells.size() <= 1) {
    bool const isInside = !cells.empty() && isLoopWithinPolygon(cells[0], isCCW);
    for (auto& cell : cells) deleteNodes(cell);
    return isInside ? NodeClipInside : NodeClipOutside;
  }

  // From here the cells replace the loop: those inside pass to the caller.
  deleteNodes(loop);
  for (auto& cell : cells) {
    if (isLoopWithinPolygon(cell, isCCW))
      loops.append(std::move(cell));
    else
      deleteNodes(cell);
  }
  return NodeClipClipped;  // even when nothing is left
}

NodeClipStatus ExtrudedPolygonClipper::clipGPolyCurve(GPolyCurve const& polyCurve, Arr<GNode*>& out) const {
  Arr<GNode*> loop;
  for (int i = 0; i < polyCurve.getNumCurves(); ++i) loop.append(polyCurve.getCurve(i)->copy().release());
  Loops cells;
  NodeClipStatus const result = clipClosedGNodeLoop(loop, cells);
  // Frees the copies when the result is Inside or Outside. After Clipped the loop is already
  // empty, and this does nothing.
  deleteNodes(loop);
  for (auto const& cell : cells) {
    OwnerArr<GCurve> curves;
    for (GNode* node : cell) curves.append(static_cast<GCurve*>(node));  // pieces of curves, and lines in the gaps
    out.append(new GPolyCurve(curves));
  }
  return result;
}

void ExtrudedPolygonClipper::splitGNode(GNode const& node, Arr<GNode*>& out) const {
  if (auto const* const curve = dynamic_cast<GCurve const*>(&node)) {
    // Pieces outside are kept too, since the cells need the whole outline.
    out.appendAll(findClippedSegments(*curve, findAllClipParams(*curve), /*insideOnly=*/false));
  } else if (auto const* const polyLine = dynamic_cast<GPolyLine const*>(&node)) {
    splitGPolyLine(*polyLine, out);
  } else {
    A_WARN(8, "ExtrudedPolygonClipper::splitGNode not implemented for GNode of this type");
  }
}

void ExtrudedPolygonClipper::splitGPolyLine(GPolyLine const& polyLine, Arr<GNode*>& out) const {
  Arr<int> ends;
  Arr<double[3]> const pnts = addPlaneIntersectionPoints(polyLine.getCoords(), &ends);
  // The last point closes the last piece. With five points and a crossing at index 2 the ends are
  // 2 and 4, which gives the pieces 0 to 2 and 2 to 4.
  ends.append(pnts.size() - 1);
  int start = 0;
  for (int const end : ends) {
    // A corner on a wall is a crossing of both its sides.
    Arr<double[3]> piece;
    for (int i = start; i <= end; ++i)
      if (piece.empty() || vecDist(piece.back(), pnts[i]) > DOUBLE_EPS) piece.append(pnts[i]);
    start = end;
    // Two crossings at the same place leave a single point between them, which makes no piece.
    if (piece.size() < 2) continue;
    Owner<GPolyLine> copy = polyLine.copy();
    copy->setCoord(piece);
    out.append(copy.release());
  }
}

ExtrudedPolygonClipper::Loops ExtrudedPolygonClipper::createDisjointClosedLoops(Arr<GNode*>& pieces, bool isCCW) const {
  Loops cells;
  // Takes the nodes over and leaves `pieces` empty.
  if (!pieces.empty()) cells.extend().swap(pieces);
  for (int i = 0; i < m_frame.sidePlanes.size(); i += 2) {
    Loops divided;
    for (auto const& cell : cells) {
      Arr<GNode*> sides[2];
      divideSplitClosedLoopByPlane(cell, isCCW, m_frame.sidePlanes[i], m_frame.sidePlanes[i + 1], sides[0], sides[1]);
      for (auto& side : sides)
        if (!side.empty()) divided.append(std::move(side));
    }
    // The next wall divides what this one left. A square that surrounds a square polygon with
    // parallel sides goes from 1 cell to 2, 4, 6 and 9, and only the middle one is within.
    cells.swap(divided);
  }
  return cells;
}

// Of a node that doesn't cross the plane: -1 behind, 1 in front, 0 on it. Its ends may lie on the plane, and a crossing only
// to rounding, so the point farthest from it tells.
static int getSideOfPlane(GNode const& node, double const* planePnt, double const* planeNormal) {
  XYZ pnts[3], dir;
  // A node that yields no points is treated like one on the plane.
  if (!GNodeClipper::getGNodeEndPoints(&node, pnts[0], pnts[1]) || !getGNodeSamplePoint(node, pnts[2], dir)) return 0;
  double farthest = 0;
  for (XYZ const& pnt : pnts) {
    double distance;
    (void)GNodeClipper::findDeviation(planePnt, planeNormal, pnt, &distance);
    // Compares sizes but keeps the sign: distances of 0, 0 and -3 give -3, so the node is behind.
    if (std::abs(distance) > std::abs(farthest)) farthest = distance;
  }
  return GNodeClipper::sign(farthest);
}

void ExtrudedPolygonClipper::divideSplitClosedLoopByPlane(Arr<GNode*> const& loop, bool isCCW, double const* planePnt,
                                                          double const* planeNormal, Arr<GNode*>& front,
                                                          Arr<GNode*>& back) const {
  bool reachesFront = false, reachesBack = false;
  for (GNode* node : loop) {
    int side = getSideOfPlane(*node, planePnt, planeNormal);
    // Noted before `side` can change below, so a node on the plane doesn't count as reaching
    // either part.
    reachesFront |= side > 0;
    reachesBack |= side < 0;
    // What lies on the plane bounds the part beside it.
    XYZ pnt, dir;
    // With a counterclockwise loop about (0,0,1), a node along (1,0,0) has its inside towards
    // (0,1,0). For a plane normal of (0,-1,0) the product is -1, so the node goes to the back.
    if (side == 0 && getGNodeSamplePoint(*node, pnt, dir) && vecDot(getInwards(dir, isCCW), planeNormal) < 0) side = -1;
    (side < 0 ? back : front).append(node);
  }
  // A loop that only touches the plane isn't divided.
  if (!reachesFront || !reachesBack) {
    // Nodes on the plane may have gone to the other part, so both start again and one gets the
    // whole loop. No node is lost, since `loop` still holds them all.
    front.clear();
    back.clear();
    (reachesBack ? back : front) = loop;
  }
  fillGaps(front);
  fillGaps(back);
}

void ExtrudedPolygonClipper::fillGaps(Arr<GNode*>& loop) const {
  if (loop.empty()) return;
  Arr<GNode*> closed;
  XYZ start, end, previousEnd;
  (void)GNodeClipper::getGNodeEndPoints(loop.back(), start, previousEnd);
  // Starting from the end of the last node also closes the gap between the last node and the
  // first.
  for (GNode* node : loop) {
    (void)GNodeClipper::getGNodeEndPoints(node, start, end);
    if (!almostEqual(previousEnd, start)) {
      GLine line(previousEnd, start);
      // Set before splitting, because the pieces are copies of this line.
      line.setVisibleType(VT_HIDDEN);
      // The line may run across other walls, and dividing by those needs nodes that don't cross
      // them.
      splitGNode(line, closed);
    }
    closed.append(node);
    previousEnd = end;
  }
  loop.swap(closed);
}

bool ExtrudedPolygonClipper::isGNodeLoopCCW(Arr<GNode*> const& loop) const {
  CurveLoop curves(/*open=*/false);
  for (GNode const* node : loop) {
    if (auto const* const curve = dynamic_cast<GCurve const*>(node)) curves.appendCopy(curve);
    // A polyline enters as one line for each of its segments.
    if (auto const* const polyLine = dynamic_cast<GPolyLine const*>(node))
      for (int i = 1; i < polyLine->getNumCoords(); ++i)
        curves.append(new GLine(polyLine->getCoord(i - 1), polyLine->getCoord(i)));
  }
  // The direction moves with the frame, so the loop is judged in the coordinates in force.
  return curves.isCCW(m_frame.direction, TessEpsCntrl());
}

// From a node of that direction to the inside of its loop.
XYZ ExtrudedPolygonClipper::getInwards(XYZ const& dir, bool isCCW) const {
  XYZ inwards;
  // Seen against the direction, a counterclockwise loop has its inside on the left, which is
  // direction x dir. For a clockwise one the sign turns.
  vecCross(isCCW ? m_frame.direction : -m_frame.direction, dir, inwards);
  (void)inwards.unit();
  return inwards;
}

// By a point beside the first node that lies on no wall. Along the walls a loop may run to and fro between two parts, where
// neither side is its own.
bool ExtrudedPolygonClipper::isLoopWithinPolygon(Arr<GNode*> const& loop, bool isCCW) const {
  bool isWithin = true, hasSample = false;
  for (GNode const* node : loop) {
    XYZ pnt, dir;
    if (!getGNodeSamplePoint(*node, pnt, dir)) continue;
    bool const isOnWall = isPointOnWall(pnt);
    // One sample on a wall is enough as a provisional answer. The search goes on only for a node
    // off the walls.
    if (isOnWall && hasSample) continue;
    // The small step leads off the node into the cell, as a point on a wall could lie on the
    // polygon's very edge.
    isWithin = isPointWithinPolygon(pnt + getInwards(dir, isCCW) * 1e-7);
    if (!isOnWall) return isWithin;
    hasSample = true;
  }
  // Reached when no node lies off the walls, as with a cell bounded by gap lines alone. The first
  // sample on a wall then decides.
  return isWithin;
}

bool ExtrudedPolygonClipper::isPointOnWall(XYZ const& pnt) const {
  // Tests the whole planes, so a point beyond the polygon's edge but in line with it counts too.
  for (int i = 0; i < m_frame.sidePlanes.size(); i += 2)
    if (GNodeClipper::findDeviation(m_frame.sidePlanes[i], m_frame.sidePlanes[i + 1], pnt) == 0) return true;
  return false;
}
