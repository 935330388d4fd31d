#include "VHLR/quadtree/faces/LoopNesting.h"

#include <algorithm>

#include "VHLR/quadtree/faces/PointClassification.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// The sides of a loop that come near a box, by their ends.
static Arr<double[2]> getSidesNear(EdgeLoop const& loop, Envelope const& box) {
  Arr<double[2]> sides;
  for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
    Edge const& edge = *it.data();
    int const side = edge.getSide(loop.getFace());
    for (int i = 1; i < edge.numPnts(); ++i) {
      double const *start = edge.getPnt(i - 1)[side], *end = edge.getPnt(i)[side];
      bool isNear = true;
      for (int c : {0, 1})
        isNear = isNear && std::min(start[c], end[c]) <= box[1][c] && std::max(start[c], end[c]) >= box[0][c];
      if (!isNear) continue;
      sides.append(start);
      sides.append(end);
    }
  }
  return sides;
}

static bool isOnSide(double const uv[2], Arr<double[2]> const& sides) {
  for (int i = 0; i < sides.size(); i += 2)
    if (pntOnPolygon(uv, Poly2d(2, &sides[i]), DOUBLE_EPS)) return true;
  return false;
}

// Where the first of the loop's points lies that isn't on the boundary of the other.
static PntWithinState classifyPointsInLoop(EdgeLoop const* loop, EdgeLoop const* other) {
  Face const* const face = loop->getFace();
  Arr<double[2]> sides;  // of neighbours, which share most of their points
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face);
    for (int i = 0; i < edge->numPnts(); ++i) {
      EdgePnt const pnt = edge->getEdgePntAlongFaceLoop(face, i);
      if (isOnSide(pnt[side], sides)) continue;
      PntWithinState const state = classifyPointInLoop(other, pnt[side], DOUBLE_EPS);
      if (state != PNT_ON_BOUNDARY) return state;
      if (sides.empty() && loop->getEnvelope()) sides = getSidesNear(*other, *loop->getEnvelope());
    }
  }
  return PNT_ON_BOUNDARY;
}

static bool isInnerPointInsideLoop(EdgeLoop const* loop, EdgeLoop const* other) {
  double uv[2];
  if (findAPointInsideLoopVHLR(loop, uv, DOUBLE_EPS))
    return A_FAIL(false, 8, "A error has happend in the function findAPointInsideLoop.");
  PntWithinState const state = classifyPointInLoop(other, uv, DOUBLE_EPS);
  if (state == PNT_ON_BOUNDARY) A_WARN(8, "Invalid point was genereted.");
  return state == PNT_INSIDE;
}

bool isLoopInsideLoop(EdgeLoop const* loop, EdgeLoop const* other) {
  PntWithinState const state = classifyPointsInLoop(loop, other);
  if (state != PNT_ON_BOUNDARY) return state == PNT_INSIDE;
  switch (classifyPointsInLoop(other, loop)) {
    case PNT_OUTSIDE:
      return isInnerPointInsideLoop(loop, other);
    case PNT_INSIDE:
      return false;
    default:  // the loops coincide: of the two, the hole is the outer one
      return !other->isCCW();
  }
}

void insertLoopIntoNestingTree(Arr<EdgeLoop*> const& loops, LoopTreeNode& root, bool wholeLoops) {
  auto const contains = [=](EdgeLoop const* outer, EdgeLoop const* inner) {
    if (wholeLoops) return isLoopInsideLoop(inner, outer);
    double uv[2];
    return !inner->getFirstPnt(uv) &&
           outer->pntWithin(uv, DOUBLE_EPS, nullptr, nullptr, nullptr, nullptr) != PNT_OUTSIDE;
  };
  for (int i = 0; i < loops.size(); ++i) insertIntoLoopTree(loops[i], i, contains, &root);
}

int findContainingLoopIndex(LoopTreeNode const& root, EdgeLoop const* loop, bool wholeLoops) {
  double uv[2];
  if (!wholeLoops && loop->getFirstPnt(uv)) return root.m_idx;
  auto const containsLoop = [&](EdgeLoop const* other) {
    if (wholeLoops) return isLoopInsideLoop(loop, other);
    return other->pntWithin(uv, DOUBLE_EPS, nullptr, nullptr, nullptr, nullptr) != PNT_OUTSIDE;
  };
  LoopTreeNode const* node = &root;
  for (int i = 0; i < node->m_children.size();) {
    LoopTreeNode const* const child = node->m_children[i];
    bool const isInside = containsLoop(child->m_pLoop);
    node = isInside ? child : node;
    i = isInside ? 0 : i + 1;
  }
  return node->m_idx;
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
    if (std::fabs(place - a[axis]) <= DOUBLE_EPS || std::fabs(b[axis] - place) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 8, "The error is in the function findAPointInsideLoopVHLR.");
    double const run = b[axis] - a[axis];
    if (std::fabs(run) < DOUBLE_EPS) continue;
    double const s = (place - a[axis]) / run;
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
  int const axis = du > dv + DOUBLE_EPS ? 0 : 1;
  double const place = (1 - SHARE) * min[axis] + SHARE * max[axis];
  Arr<double> crossings;
  if (Err const err = findCrossingsWithScanLine(*loop, axis, place, crossings)) return err;
  if (crossings.empty() || crossings.size() % 2 != 0) return ERR_FAILURE;
  std::sort(crossings.begin(), crossings.end());
  if (!(crossings[1] - crossings[0] > minWidth)) return ERR_FAILURE;
  uv[axis] = place;
  uv[1 - axis] = (crossings[0] + crossings[1]) / 2;
  return ERR_SUCCESS;
}
