/*
 * Finds out which edge loops lie inside which in the parameter plane of a face, and gives each
 * hole the innermost loop around it. findLoopsAroundHoles narrows the candidates by their boxes,
 * nests those that contain the hole in a tree and walks down it to the innermost. Containment is
 * decided by whole loops or, with wholeLoops off, by the first point of the inner one. A scan line
 * supplies a point inside a loop where the points on the loops themselves can't decide.
 */
#include "VHLR/quadtree/faces/LoopNesting.h"

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/LoopPolygons.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// Where the first of the loop's points lies that isn't on the boundary of the other.
static PntWithinState classifyPointsInLoop(EdgeLoop const* loop, EdgeLoop const* other, LoopPolygons& polygons) {
  Face const* const face = loop->getFace();
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face);
    for (int i = 0; i < edge->numPnts(); ++i) {
      PntWithinState const state = polygons.classifyPoint(other, edge->getEdgePntAlongFaceLoop(face, i)[side]);
      // Loops may touch, so a point on the boundary tells nothing and the next is tried. One point
      // off it settles the matter, provided that the loops don't cross.
      if (state != PNT_ON_BOUNDARY) return state;
    }
  }
  return PNT_ON_BOUNDARY;
}

static bool isInnerPointInsideLoop(EdgeLoop const* loop, EdgeLoop const* other, LoopPolygons& polygons) {
  double uv[2];
  if (findAPointInsideLoopVHLR(loop, uv, DOUBLE_EPS))
    return A_FAIL(false, 8, "A error has happend in the function findAPointInsideLoop.");
  PntWithinState const state = polygons.classifyPoint(other, uv);
  if (state == PNT_ON_BOUNDARY) A_WARN(8, "Invalid point was genereted.");
  return state == PNT_INSIDE;
}

bool isLoopInsideLoop(EdgeLoop const* loop, EdgeLoop const* other, LoopPolygons& polygons) {
  PntWithinState const state = classifyPointsInLoop(loop, other, polygons);
  if (state != PNT_ON_BOUNDARY) return state == PNT_INSIDE;
  // All points of the loop lie on the other one. If the other then reaches outside the loop, two
  // cases remain: a diamond with its corners on the sides of a square is inside, while a rectangle
  // that fills the notch of a U is not. Only a point from the loop's interior tells them apart. If
  // the other reaches into the loop, it can't be around it.
  switch (classifyPointsInLoop(other, loop, polygons)) {
    case PNT_OUTSIDE:
      return isInnerPointInsideLoop(loop, other, polygons);
    case PNT_INSIDE:
      return false;
    default:  // the loops coincide: of the two, the hole is the outer one
      return !other->isCCW();
  }
}

static bool isAround(EdgeLoop const* outer, EdgeLoop const* inner, bool wholeLoops, LoopPolygons& polygons) {
  if (wholeLoops) return isLoopInsideLoop(inner, outer, polygons);
  double uv[2];
  // A loop without a first point is inside nothing; a point on the boundary counts as inside.
  return !inner->getFirstPnt(uv) && outer->pntWithin(uv, DOUBLE_EPS, nullptr, nullptr, nullptr, nullptr) != PNT_OUTSIDE;
}

// Each node keeps the position of its loop in the given array, which findContainingLoopIndex
// returns.
void insertLoopIntoNestingTree(Arr<EdgeLoop*> const& loops, LoopTreeNode& root, bool wholeLoops,
                               LoopPolygons& polygons) {
  auto const contains = [&](EdgeLoop const* outer, EdgeLoop const* inner) {
    return isAround(outer, inner, wholeLoops, polygons);
  };
  for (int i = 0; i < loops.size(); ++i) insertIntoLoopTree(loops[i], i, contains, &root);
}

int findContainingLoopIndex(LoopTreeNode const& root, EdgeLoop const* loop, bool wholeLoops, LoopPolygons& polygons) {
  LoopTreeNode const* node = &root;
  // On a hit the walk goes down to that child and starts over with its children; otherwise it
  // tries the next sibling. When no child contains the loop, the node reached is the innermost, or
  // the root if there was no hit at all.
  for (int i = 0; i < node->m_children.size();) {
    LoopTreeNode const* const child = node->m_children[i];
    bool const isInside = isAround(child->m_pLoop, loop, wholeLoops, polygons);
    node = isInside ? child : node;
    i = isInside ? 0 : i + 1;
  }
  return node->m_idx;
}

static Outline getBox(EdgeLoop const& loop) {
  Outline box;
  for (GEdgeLoopPntIter it(loop); !it.isDone(); it.increment()) box.addPoint(XYZ(it.getUV()[0], it.getUV()[1], 0));
  box.addMargin(DOUBLE_EPS);
  return box;
}

Arr<int> findLoopsAroundHoles(Arr<EdgeLoop*> const& loops, Arr<EdgeLoop*> const& holes, bool wholeLoops) {
  Arr<int> found(holes.size());
  if (holes.empty()) return found;
  Arr<Outline> boxes;
  Outline all;
  for (EdgeLoop const* loop : loops) {
    boxes.append(getBox(*loop));
    all.add(boxes.back());
  }
  Owner<GQuadTree> const tree = makeViewTree(all, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
  // The tree keeps pointers into the array of boxes, so it is filled only after the last append,
  // which could have moved them.
  for (int i = 0; i < loops.size(); ++i)
    if (!boxes[i].isEmpty()) tree->append(new GQuadTreeRectangle(boxes[i].m_min, boxes[i].m_max, &boxes[i]));

  LoopPolygons polygons;
  GFastArray nearby;
  for (int k = 0; k < holes.size(); ++k) {
    Outline const box = getBox(*holes[k]);
    tree->find(GQuadTreeRectangle(box.m_min, box.m_max, /*object=*/nullptr), nearby);
    Arr<int> places;
    for (int i = 0; i < nearby.size(); ++i) {
      auto const* const other = static_cast<Outline*>(static_cast<GQuadTreeRectangle*>(nearby[i])->getObject());
      // The distance from the first box is the index of the loop: the third box gives 2.
      int const place = int(other - boxes.begin());
      if (overlapInView(*other, box) && isAround(loops[place], holes[k], wholeLoops, polygons)) places.append(place);
    }
    // The search returns its finds in the order of the tree; sorting restores that of the loops,
    // so the nesting doesn't depend on how the tree was divided.
    std::sort(places.begin(), places.end());
    Arr<EdgeLoop*> around;
    for (int place : places) around.append(loops[place]);
    LoopTreeNode root;
    insertLoopIntoNestingTree(around, root, wholeLoops, polygons);
    int const innermost = findContainingLoopIndex(root, holes[k], wholeLoops, polygons);
    // The index counts within the candidates and is mapped back: with places 2, 5, 7, an innermost
    // of 1 gives loop 5. -1 means that no loop is around the hole.
    found[k] = innermost < 0 ? -1 : places[innermost];
  }
  return found;
}

void splitLoopsByOrientation(Face const* face, Arr<EdgeLoop*>* ccw, Arr<EdgeLoop*>* cw) {
  if (ccw) ccw->clear();
  if (cw) cw->clear();
  if (!face->isEnvelopeCurrent()) A_WARN(8, "Envelope should be up to date.");
  for (EdgeLoop* loop = const_cast<Face*>(face)->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first()) {
      A_WARN(8, "Empty edge loop for active face in draw.");
      continue;
    }
    // Open loops enclose nothing and go into neither list.
    if (loop->isOpen()) continue;
    if (Arr<EdgeLoop*>* const out = loop->isCCW() ? ccw : cw) out->append(loop);
  }
}

// Where the polygon crosses the line on which coordinate `axis` is `place`, in the other coordinate. Fails where a corner
// lies on the line.
static Err findCrossingsWithScanLine(GEdgeLoop const& loop, int axis, double place, Arr<double>& crossings) {
  Arr<double[2]> corners;
  for (GEdgeLoopPntIter it(loop); !it.isDone(); it.increment()) corners.append(it.getUV());
  for (int i = 0; i < corners.size(); ++i) {
    double const *a = corners[i], *b = corners[(i + 1) % corners.size()];
    // A corner on the line could be counted for both of its edges or for neither, which would
    // spoil the even number of crossings that the caller relies on.
    if (std::fabs(place - a[axis]) <= DOUBLE_EPS || std::fabs(b[axis] - place) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 8, "The error is in the function findAPointInsideLoopVHLR.");
    double const run = b[axis] - a[axis];
    if (std::fabs(run) < DOUBLE_EPS) continue;
    double const s = (place - a[axis]) / run;
    // With ends at 0 and 4 along the axis and the line at 1, s is 0.25; other coordinates of 10
    // and 20 then give 12.5.
    if (s > 0 && s < 1) crossings.append((1 - s) * a[1 - axis] + s * b[1 - axis]);
  }
  return ERR_SUCCESS;
}

Err findAPointInsideLoopVHLR(GEdgeLoop const* loop, double uv[2], double minWidth) {
  A_REQUIRE(loop && uv, ERR_BAD_ARGUMENTS);
  Envelope const* const envelope = loop->getEnvelope();
  if (!envelope) return ERR_FAILURE;
  double const *min = (*envelope)[0], *max = (*envelope)[1];
  double const du = max[0] - min[0], dv = max[1] - min[1];
  if (du <= DOUBLE_EPS || dv <= DOUBLE_EPS) return ERR_SINGULAR;

  // An odd share, so that the line rarely meets a corner.
  constexpr double SHARE = 0.314159;
  // The line is placed along the longer side of the envelope and runs across the shorter. With du
  // = 10 and dv = 2 it stands at u = min + 3.14159 and runs along v.
  int const axis = du > dv + DOUBLE_EPS ? 0 : 1;
  double const place = (1 - SHARE) * min[axis] + SHARE * max[axis];
  Arr<double> crossings;
  if (Err const err = findCrossingsWithScanLine(*loop, axis, place, crossings)) return err;
  // A closed polygon is crossed an even number of times, so an odd count can't be trusted.
  if (crossings.empty() || crossings.size() % 2 != 0) return ERR_FAILURE;
  std::sort(crossings.begin(), crossings.end());
  if (!(crossings[1] - crossings[0] > minWidth)) return ERR_FAILURE;
  uv[axis] = place;
  // Coming from outside, the stretch between the first two crossings is inside: 1, 4, 6, 9 give
  // 2.5. uv is written only on success.
  uv[1 - axis] = (crossings[0] + crossings[1]) / 2;
  return ERR_SUCCESS;
}
