// The decomposition of the plane into trapezoids, and the structure that finds the trapezoid of a point.
#include <cmath>
#include <tuple>
#include <utility>

#include "Triangulation/trapezoids/LevelOrder.h"
#include "Triangulation/trapezoids/SeidelTriangulation.h"
#include "Triangulation/trapezoids/TriangulationFailed.h"
#include "basalt/diagnostics/Reports.h"

// Inserts the segments one by one into a set of trapezoids and a search graph whose leaves name
// them. initNodeTable must run first: it lays down one segment and the root, and
// constructTrapezoids then adds the rest in the order chooseSegment gives. For each, addSegment
// locates both ends, splits the plane at their levels, threads the segment downwards and merges
// pieces that need no parting any more. A trapezoid and its leaf refer to each other, so a split
// turns the old leaf into an inner node in place. Index 0 and NONE both stand for no trapezoid.
static char const A_SOURCE[] = "Triangulation\\SeidelTriangulation";

// Closes the plane above and below, so corners have to stay within this height.
static constexpr double INFINITE_HEIGHT = 1 << 30;
static constexpr int NONE = -1;
static constexpr int TOO_FAR = -2;
static constexpr int MAX_LOCATION_STEPS = 100;

// How a segment runs through the trapezoids, from its higher end down.
struct SeidelTriangulation::SegmentPath {
  int segment;
  UV high, low;
  int segmentAtLow;                   // the one that meets it at its lower end
  int first = 0, last = 0;            // the trapezoids where it starts and ends, cut at its ends
  int firstRight = 0, lastRight = 0;  // what it cut off of them
  bool bottomIsClosed = false;        // another segment already ends at the lower end
};

// How many segments to insert before the roots are renewed for the h-th time: n over the h-fold logarithm of n.
static int getPhaseEnd(int n, int h) {
  double value = n;
  for (int i = 0; i < h; ++i) value = std::log2(value);
  return h > 0 ? static_cast<int>(std::ceil(n / value)) : 1;
}

static int getNumPhases(int n) {
  int count = 0;
  for (double value = n; value >= 1; value = std::log2(value)) ++count;
  return count - 1;
}

void SeidelTriangulation::constructTrapezoids() {
  int const numPhases = getNumPhases(m_numSegments);
  // initNodeTable has already used up the first segment of the order.
  int position = 2;
  for (int h = 1; h <= numPhases; ++h) {
    // With 16 segments the phases end after 4, 8 and 16 insertions.
    for (int const end = getPhaseEnd(m_numSegments, h); position <= end; ++position) addSegment(chooseSegment());
    for (int s = 1; s <= m_numSegments; ++s) findNewRoots(s);
  }
  // With 100 segments the last phase ends at 69, which leaves 70 to 100 for this loop.
  for (; position <= m_numSegments; ++position) addSegment(chooseSegment());
}

void SeidelTriangulation::initNodeTable(int s) {
  m_numNodes = m_numTraps = 1;
  m_nodes.clear();
  // splitAt and splitAlong hold a reference to a node while newLeaf extends the table, so it must
  // not outgrow this reserve; newNode throws first.
  m_nodes.reserve(m_nodeCapacity);
  m_nodes.extend();
  m_traps.resize(m_trapCapacity);

  SeidelSegment& segment = m_segments[s];
  UV const high = getHigher(segment.start, segment.end), low = getLower(segment.start, segment.end);
  int const above = newTrap(), below = newTrap(), left = newTrap(), right = newTrap();
  m_traps[above].top = {INFINITE_HEIGHT, INFINITE_HEIGHT};
  m_traps[above].bottom = high;
  m_traps[above].below1 = left;
  m_traps[above].below2 = right;
  m_traps[below].top = low;
  m_traps[below].bottom = {-INFINITE_HEIGHT, -INFINITE_HEIGHT};
  m_traps[below].above1 = left;
  m_traps[below].above2 = right;
  for (int const side : {left, right}) {
    m_traps[side].top = high;
    m_traps[side].bottom = low;
    m_traps[side].above1 = above;
    m_traps[side].below1 = below;
  }
  m_traps[left].rightSeg = m_traps[right].leftSeg = s;

  // The root has to be the first node made: segments start with root 1, and so does
  // isPointInsidePolygon.
  int const root = newNode(), lowNode = newNode(), segmentNode = newNode();
  m_nodes[root] = {QueryNode::POINT, s, high, 0, 0, lowNode, newLeaf(above, root)};
  m_nodes[lowNode] = {QueryNode::POINT, s, low, 0, root, newLeaf(below, lowNode), segmentNode};
  m_nodes[segmentNode] = {QueryNode::SEGMENT,         s, {}, 0, lowNode, newLeaf(left, segmentNode),
                          newLeaf(right, segmentNode)};
  segment.isInserted = true;
}

int SeidelTriangulation::newNode() {
  if (m_numNodes >= m_nodeCapacity) throw TriangulationFailed();
  m_nodes.extend();
  return m_numNodes++;
}

int SeidelTriangulation::newTrap() {
  if (m_numTraps >= m_trapCapacity) throw TriangulationFailed();
  m_traps.extend();
  return m_numTraps++;
}

int SeidelTriangulation::newLeaf(int trap, int parentNode) {
  int const leaf = newNode();
  m_nodes[leaf] = {QueryNode::LEAF, 0, {}, trap, parentNode, 0, 0};
  m_traps[trap].sinkNode = leaf;
  return leaf;
}

// Moves the start of later searches down to the leaves reached now. These indices stay good, since
// a split reuses the leaf as an inner node and a merge drops only leaves made by the same
// insertion.
void SeidelTriangulation::findNewRoots(int s) {
  SeidelSegment& segment = m_segments[s];
  if (segment.isInserted) return;
  segment.startRoot = m_traps[locateEndpoint(segment.start, segment.end, segment.startRoot)].sinkNode;
  segment.endRoot = m_traps[locateEndpoint(segment.end, segment.start, segment.endRoot)].sinkNode;
}

int SeidelTriangulation::locateEndpoint(UV const& point, UV const& otherEnd, int root) const {
  // The graph has no cycles, so a path can't take more steps than there are nodes. In the
  // unshuffled order a much shorter limit gives up early on a graph that has grown too deep.
  int const trap = findTrapezoid(point, otherEnd, root, m_isShuffled ? m_numNodes : MAX_LOCATION_STEPS);
  if (trap != TOO_FAR) return trap;
  A_WARN(5, "SeidelTriangulation::locateEndpoint called itself recursively too many times.");
  throw TriangulationFailed();
}

// Where the point coincides with one that is known, the direction to the other end of its segment decides.
int SeidelTriangulation::findTrapezoid(UV const& point, UV const& otherEnd, int root, int maxSteps) const {
  int i = root;
  for (int numSteps = 1; numSteps <= maxSteps; ++numSteps) {
    if (i < 0 || i >= m_nodes.size()) return A_FAIL(NONE, 5, "incorrect root node");
    QueryNode const& node = m_nodes[i];
    if (node.kind == QueryNode::LEAF) return node.trapIndex;
    bool goesRight;
    if (node.kind == QueryNode::POINT) {
      // Right means above here. A segment that starts at the node's point and goes down is thus
      // sent below it, where its first trapezoid lies.
      goesRight = isAbove(point, node.point) || (vecAlmostEqual2d(point, node.point) && isAbove(otherEnd, node.point));
    } else {
      A_REQUIRE(node.kind == QueryNode::SEGMENT, NONE);
      SeidelSegment const& segment = m_segments[node.segIndex];
      // At a shared end the point itself is on neither side, so the other end has to tell where
      // the segment runs.
      if (!vecAlmostEqual2d(point, segment.start) && !vecAlmostEqual2d(point, segment.end)) {
        goesRight = !isLeftOf(node.segIndex, point);
      } else if (almostEqual(point.v, otherEnd.v)) {
        goesRight = otherEnd.u >= point.u;
      } else {
        goesRight = !isLeftOf(node.segIndex, otherEnd);
      }
    }
    i = goesRight ? node.rightChild : node.leftChild;
  }
  return TOO_FAR;
}

// On the level of an end, comparing u with that end avoids a cross product near zero. Elsewhere
// the sign decides: for (0,0) to (2,4) and the point (0,2) it is 2*2 - 4*0 = 4, so left.
bool SeidelTriangulation::isLeftOf(int s, UV const& point) const {
  auto const& [start, end] = std::tie(m_segments[s].start, m_segments[s].end);
  if (almostEqual(point.v, end.v)) return point.u < end.u;
  if (almostEqual(point.v, start.v)) return point.u < start.u;
  bool const isRising = isAbove(end, start);
  UV const &upper = isRising ? end : start, &lower = isRising ? start : end;
  return vecCross2d(upper - lower, point - lower) > 0;
}

// Whether the segment that meets this one at the given end is there already.
bool SeidelTriangulation::inserted(int s, PointType end) const {
  return m_segments[end == FIRST_POINT ? m_segments[s].prevSeg : m_segments[s].nextSeg].isInserted;
}

void SeidelTriangulation::addSegment(int s) {
  SeidelSegment& segment = m_segments[s];
  SegmentPath path{s, segment.start, segment.end, segment.nextSeg};
  int highRoot = segment.startRoot, lowRoot = segment.endRoot;
  PointType highType = FIRST_POINT, lowType = LAST_POINT;
  // Roots, end types and the neighbour at the lower end have to change places along with the
  // points.
  if (isAbove(path.low, path.high)) {
    std::swap(path.high, path.low);
    std::swap(highRoot, lowRoot);
    std::swap(highType, lowType);
    path.segmentAtLow = segment.prevSeg;
  }

  path.first = locateEndpoint(path.high, path.low, highRoot);
  // If the neighbour is in already, its end has cut the plane at this level, and a second cut
  // would leave a trapezoid of no height.
  if (!inserted(s, highType)) path.first = splitAt(path.high, s, path.first);
  // Only now, as the split at the higher end may have changed the trapezoid that holds the lower
  // one. Looking towards the higher end finds the one that lies above the point.
  path.last = locateEndpoint(path.low, path.high, lowRoot);
  if (path.last < 0) throw TriangulationFailed();
  path.bottomIsClosed = inserted(s, lowType);
  // The result isn't needed: path.last keeps its index as the upper part, where the segment ends.
  if (!path.bottomIsClosed) splitAt(path.low, s, path.last);

  thread(path);
  mergeTrapezoids(s, path.first, path.last, LEFT);
  mergeTrapezoids(s, path.firstRight, path.lastRight, RIGHT);
  segment.isInserted = true;
}

// Gives the new trapezoid below the point. The one above keeps its index.
int SeidelTriangulation::splitAt(UV const& point, int segment, int upper) {
  int const lower = newTrap();
  m_traps[lower] = m_traps[upper];
  m_traps[lower].top = m_traps[upper].bottom = point;
  m_traps[upper].below1 = lower;
  m_traps[upper].below2 = 0;
  m_traps[lower].above1 = upper;
  m_traps[lower].above2 = 0;
  // The copy took over the links downwards, but the neighbours below still name the upper part.
  for (int const below : {m_traps[lower].below1, m_traps[lower].below2}) {
    if (below < 1) continue;
    if (m_traps[below].above1 == upper) m_traps[below].above1 = lower;
    if (m_traps[below].above2 == upper) m_traps[below].above2 = lower;
  }

  // Has to be read before newLeaf gives the upper part another leaf.
  int const sink = m_traps[upper].sinkNode;
  QueryNode& node = m_nodes[sink];
  node.kind = QueryNode::POINT;
  node.point = point;
  node.segIndex = segment;
  node.rightChild = newLeaf(upper, sink);
  node.leftChild = newLeaf(lower, sink);
  return lower;
}

// Cuts each trapezoid on the way in two.
void SeidelTriangulation::thread(SegmentPath& path) {
  // Tells the walk where to stop; linking may also end it earlier by giving NONE.
  UV const end = m_traps[path.last].bottom;
  for (int t = path.first; t >= 1 && isAboveOrEqual(m_traps[t].bottom, end);) {
    int const right = splitAlong(path.segment, t);
    if (t == path.first) path.firstRight = right;
    if (vecAlmostEqual2d(m_traps[t].bottom, end)) path.lastRight = right;

    bool const hasFirstBelow = m_traps[t].below1 >= 1, hasSecondBelow = m_traps[t].below2 >= 1;
    if (!hasFirstBelow && !hasSecondBelow) throw TriangulationFailed();
    linkUpwards(t, right, path.low);
    int const next = hasFirstBelow && hasSecondBelow ? linkToTwoBelow(path, t, right) : linkToOneBelow(path, t, right);
    // Comes after linkUpwards, which may still need the old right side of this trapezoid to tell
    // which side of a corner the segment takes.
    m_traps[t].rightSeg = m_traps[right].leftSeg = path.segment;
    t = next;
  }
}

// Gives the new trapezoid on the right. The one on the left keeps its index.
int SeidelTriangulation::splitAlong(int segment, int left) {
  int const right = newTrap();
  // Both halves start with the same links and outer sides; the linking then takes away what each
  // no longer touches.
  m_traps[right] = m_traps[left];
  int const sink = m_traps[left].sinkNode;
  QueryNode& node = m_nodes[sink];
  node.kind = QueryNode::SEGMENT;
  node.segIndex = segment;
  node.leftChild = newLeaf(left, sink);
  node.rightChild = newLeaf(right, sink);
  return right;
}

// Shares out the neighbours above between the halves t and tn. What it finds there was partly left
// by the linking downwards of the step before.
void SeidelTriangulation::linkUpwards(int t, int tn, UV const& low) {
  Trapezoid &left = m_traps[t], &right = m_traps[tn];
  if (left.above1 >= 1 && left.above2 >= 1) {
    int const above1 = left.above1, above2 = left.above2, pending = left.pendingAbove;
    right.above1 = above2;
    // Two above and none waiting: each half gets one.
    if (pending < 1) {
      left.above2 = right.above2 = NONE;
    } else if (left.pendingSide == 1) {
      // Say A and B lay above and the segment came through A, cutting it into A and A'. B waits on
      // the right, so the left half lies below A and the right one below A' and B.
      left.above2 = NONE;
      right.above2 = pending;
      m_traps[pending].below1 = tn;
      m_traps[above1].below1 = t;
    } else {
      // The mirror case: the one waiting lies on the left, and the left half gets it along with
      // the left piece.
      left.above1 = pending;
      left.above2 = above1;
      right.above2 = NONE;
      m_traps[pending].below1 = m_traps[above1].below1 = t;
    }
    m_traps[above2].below1 = tn;
    left.pendingAbove = right.pendingAbove = 0;
    return;
  }

  Trapezoid& above = m_traps[left.above1];
  if (above.below1 < 1 || above.below2 < 1) {  // the segment starts here
    above.below1 = t;
    above.below2 = tn;
    return;
  }
  // A corner points up at the two.
  int const segmentBelow = m_traps[above.below1].rightSeg;
  // The new segment leaves the same corner as segmentBelow. The half between the two narrows to a
  // point there and has nothing above it; the outer half keeps the link.
  if (segmentBelow >= 1 && !isLeftOf(segmentBelow, low)) {
    left.above1 = left.above2 = right.above2 = NONE;
    above.below2 = tn;
  } else {
    left.above2 = right.above1 = right.above2 = NONE;
    above.below1 = t;
  }
}

// Gives the trapezoid into which the segment goes on.
int SeidelTriangulation::linkToOneBelow(SegmentPath const& path, int t, int tn) {
  Trapezoid &left = m_traps[t], &right = m_traps[tn];
  // Just one of the two links is set, and it may be either.
  int Trapezoid::*const link = left.below1 >= 1 ? &Trapezoid::below1 : &Trapezoid::below2;
  Trapezoid& below = m_traps[left.*link];
  if (endsAtBottomOf(path, t)) {
    // Two segments meet in a corner that points down. The half between them ends there with
    // nothing below, and the outer half keeps its place above the trapezoid below.
    if (path.segmentAtLow >= 1 && isLeftOf(path.segmentAtLow, path.high)) {
      below.above1 = t;
      right.below1 = right.below2 = NONE;
    } else {
      below.above2 = tn;
      left.below1 = left.below2 = NONE;
    }
    return left.*link;
  }
  // With both halves there would be three above but only two links, so the uncut one waits in
  // pendingAbove until linkUpwards handles this trapezoid in the next step.
  if (below.above1 >= 1 && below.above2 >= 1) {
    bool const isFirst = below.above1 == t;
    below.pendingAbove = isFirst ? below.above2 : below.above1;
    below.pendingSide = isFirst ? 1 : 2;
  }
  below.above1 = t;
  below.above2 = tn;
  return left.*link;
}

int SeidelTriangulation::linkToTwoBelow(SegmentPath const& path, int t, int tn) {
  Trapezoid &left = m_traps[t], &right = m_traps[tn];
  int const below1 = left.below1, below2 = left.below2;
  bool const passesIntoFirst = passesLeftOf(path, left.bottom);
  // The segment ends at the point that parts the two below, so each half gets one of them and the
  // walk is over.
  if (endsAtBottomOf(path, t)) {
    m_traps[below1].above1 = t;
    m_traps[below1].above2 = NONE;
    m_traps[below2].above1 = tn;
    m_traps[below2].above2 = NONE;
    right.below1 = below2;
    left.below2 = right.below2 = NONE;
    return NONE;
  }
  // The right half spans the point and keeps both links below; the left half touches only the
  // first.
  if (passesIntoFirst) {
    m_traps[below1].above1 = t;
    m_traps[below1].above2 = tn;
    m_traps[below2].above1 = tn;
    m_traps[below2].above2 = NONE;
    left.below2 = NONE;
    return below1;
  }
  // Here the left half spans the point and keeps both.
  m_traps[below1].above1 = t;
  m_traps[below1].above2 = NONE;
  m_traps[below2].above1 = t;
  m_traps[below2].above2 = tn;
  right.below1 = below2;
  right.below2 = NONE;
  return below2;
}

// Compares u where the segment crosses the point's level: from (0,4) to (4,0) it is at 0 +
// (-2)/(-4)*4 = 2 on level 2, so it passes left of (3,2).
bool SeidelTriangulation::passesLeftOf(SegmentPath const& path, UV const& point) const {
  auto const& [high, low] = std::tie(path.high, path.low);
  if (almostEqual(point.v, high.v)) return point.u > high.u;
  if (low.v == high.v) {
    A_WARN(5, "Zero divide in triangulation.");
    throw TriangulationFailed();
  }
  return high.u + (point.v - high.v) / (low.v - high.v) * (low.u - high.u) < point.u;
}

bool SeidelTriangulation::endsAtBottomOf(SegmentPath const& path, int trap) const {
  UV const &bottom = m_traps[trap].bottom, &end = m_traps[path.last].bottom;
  return path.bottomIsClosed && almostEqual(bottom.u, end.u) && almostEqual(bottom.v, end.v);
}

// Joins what the segment cut apart where no other segment keeps it apart any more.
void SeidelTriangulation::mergeTrapezoids(int segment, int first, int last, Side side) {
  constexpr int MAX_STEPS_AT_LAST = 50000, MAX_STEPS = 5000000;
  // The left pieces have the new segment on their right, the right pieces on their left.
  int Trapezoid::*const bound = side == LEFT ? &Trapezoid::rightSeg : &Trapezoid::leftSeg;
  int numSteps = 0, numStepsAtLast = 0;
  for (int t = first; t >= 1 && isAboveOrEqual(m_traps[t].bottom, m_traps[last].bottom);) {
    // Links that run in a circle would otherwise keep the walk going forever.
    if (++numSteps > MAX_STEPS || (t == last && ++numStepsAtLast > MAX_STEPS_AT_LAST)) throw TriangulationFailed();
    Trapezoid& trap = m_traps[t];
    int const next = trap.below1 >= 1 && m_traps[trap.below1].*bound == segment ? trap.below1 : trap.below2;
    if (next < 1) return;
    Trapezoid& lower = m_traps[next];
    // Different sides mean that the level between the two is still needed. With equal sides the
    // upper one takes in the lower and t stays, as the next may join too.
    if (lower.leftSeg != trap.leftSeg || lower.rightSeg != trap.rightSeg) {
      t = next;
      continue;
    }
    // The lower leaf was made by this insertion and has a single parent, which now leads to the
    // upper leaf. That leaf may then hang below several nodes.
    QueryNode& parent = m_nodes[m_nodes[lower.sinkNode].parentNode];
    (parent.leftChild == lower.sinkNode ? parent.leftChild : parent.rightChild) = trap.sinkNode;
    trap.below1 = lower.below1;
    trap.below2 = lower.below2;
    for (int const below : {lower.below1, lower.below2}) {
      if (below < 1) continue;
      if (m_traps[below].above1 == next) {
        m_traps[below].above1 = t;
      } else if (m_traps[below].above2 == next) {
        m_traps[below].above2 = t;
      }
    }
    trap.bottom = lower.bottom;
    lower.state = Trapezoid::MERGED;
  }
}

bool SeidelTriangulation::isPointInsidePolygon(UV const& point) const {
  // The same quarter turn that the points got for the run.
  UV const turned = m_rotateAndPad ? UV(point.v, -point.u) : point;
  int const index = m_nodes.empty() ? NONE : findTrapezoid(turned, turned, 1, m_nodes.size());
  if (index < 1) return false;
  Trapezoid const& trap = m_traps[index];
  if (trap.state != Trapezoid::VALID || trap.leftSeg < 1 || trap.rightSeg < 1) return false;
  SeidelSegment const& right = m_segments[trap.rightSeg];
  // The inside lies to the left of each side, so the one bounding it on the right runs upwards.
  return isAboveOrEqual(right.end, right.start);
}
