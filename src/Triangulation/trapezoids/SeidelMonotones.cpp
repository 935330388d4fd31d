// Diagonals cut the inside of the polygon into monotone pieces, and these are triangulated one by one.
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "Triangulation/trapezoids/LevelOrder.h"
#include "Triangulation/trapezoids/SeidelTriangulation.h"
#include "Triangulation/trapezoids/TriangulationFailed.h"

namespace {

enum Way { NOWHERE, UP1, UP2, DOWN1, DOWN2 };

}

// A trapezoid to enter, and the monotone polygon that the way there belongs to.
struct SeidelTriangulation::TrapezoidVisit {
  int polygon, trap, from;
  Direction direction;
};

// A diagonal between two corners on the boundary of a trapezoid. Without one, all ways stay in the polygon.
struct SeidelTriangulation::TrapezoidCut {
  int a, b;
  Way inPolygon[4];
  Way inNewPolygon[4];
};

int SeidelTriangulation::monotonateTrapezoids() {
  m_chain.clear();
  m_chain.reserve(m_segCapacity + 1);
  m_chain.resize(m_numSegments + 1);
  m_vertexChains.resize(m_numSegments + 1);
  m_monotoneStarts.clear();
  m_monotoneStarts.append(1);
  m_visited.clear();
  m_visited.resize(m_numTraps);

  int const start = findStartTrapezoid();
  for (int i = 1; i <= m_numSegments; ++i) {
    SeidelSegment const& segment = m_segments[i];
    m_chain[i] = {i, segment.nextSeg, segment.prevSeg, false, 0};
    m_vertexChains[i] = {segment.start, i, i};
  }
  m_numChainElements = m_numSegments;
  m_numMonotonePolygons = 0;
  if (int const above = m_traps[start].above1; above >= 1) {
    traversePolygon(0, start, above, FROM_ABOVE);
  } else if (int const below = m_traps[start].below1; below >= 1) {
    traversePolygon(0, start, below, FROM_BELOW);
  }
  if (m_numMonotonePolygons >= m_segCapacity) throw TriangulationFailed();
  return m_numMonotonePolygons + 1;
}

// A triangle at a peak or a valley, on the inside.
int SeidelTriangulation::findStartTrapezoid() const {
  for (int i = 1; i < m_numTraps; ++i) {
    Trapezoid const& trap = m_traps[i];
    if (trap.state != Trapezoid::VALID || trap.leftSeg < 1 || trap.rightSeg < 1) continue;
    bool const isPeak = trap.above1 < 1 && trap.above2 < 1, isValley = trap.below1 < 1 && trap.below2 < 1;
    SeidelSegment const& right = m_segments[trap.rightSeg];
    if ((isPeak || isValley) && isAbove(right.end, right.start)) return i;
  }
  throw TriangulationFailed();
}

// Visits every trapezoid that can be reached. The ways from one are followed to their ends in the order of its cut.
void SeidelTriangulation::traversePolygon(int current, int trap, int from, Direction direction) {
  std::vector<TrapezoidVisit> visits{{current, trap, from, direction}};
  while (!visits.empty()) {
    TrapezoidVisit const visit = visits.back();
    visits.pop_back();
    if (visit.polygon < 0 || visit.trap < 1) continue;
    if (visit.trap >= m_numTraps) throw TriangulationFailed();
    if (std::exchange(m_visited[visit.trap], 1)) continue;

    Trapezoid const& here = m_traps[visit.trap];
    int const neighbours[] = {0, here.above1, here.above2, here.below1, here.below2};
    auto const enterAll = [&](int polygon, Way const(&ways)[4]) {
      for (int i = 4; i-- > 0;) {
        if (ways[i])
          visits.push_back({polygon, neighbours[ways[i]], visit.trap, ways[i] <= UP2 ? FROM_BELOW : FROM_ABOVE});
      }
    };
    TrapezoidCut const cut = chooseCut(visit);
    if (cut.inNewPolygon[0]) enterAll(makeNewMonotonePoly(visit.polygon, cut.a, cut.b), cut.inNewPolygon);
    enterAll(visit.polygon, cut.inPolygon);
  }
}

SeidelTriangulation::TrapezoidCut SeidelTriangulation::chooseCut(TrapezoidVisit const& visit) const {
  Trapezoid const& trap = m_traps[visit.trap];
  bool const isFromAbove = visit.direction == FROM_ABOVE, isFromBelow = !isFromAbove;
  int const numAbove = (trap.above1 >= 1) + (trap.above2 >= 1), numBelow = (trap.below1 >= 1) + (trap.below2 >= 1);
  int const left = trap.leftSeg, right = trap.rightSeg;
  // The corner between two neighbours on the same level.
  int const cornerAbove = numAbove == 2 ? m_traps[trap.above1].rightSeg : 0;
  int const cornerBelow = numBelow == 2 ? m_traps[trap.below2].leftSeg : 0;

  if (numAbove == 0) {
    if (numBelow < 2) return {0, 0, {UP1, UP2, DOWN1, DOWN2}, {}};
    if (visit.from == trap.below2) return {left, cornerBelow, {DOWN2}, {DOWN1}};
    return {cornerBelow, left, {DOWN1}, {DOWN2}};
  }
  if (numBelow == 0) {
    if (numAbove < 2) return {0, 0, {UP1, UP2, DOWN1, DOWN2}, {}};
    if (visit.from == trap.above2) return {cornerAbove, right, {UP2}, {UP1}};
    return {right, cornerAbove, {UP1}, {UP2}};
  }
  if (numAbove == 2 && numBelow == 2) {
    if (visit.from == (isFromBelow ? trap.below2 : trap.above2)) {
      return {cornerAbove, cornerBelow, {UP2, DOWN2}, {UP1, DOWN1}};
    }
    return {cornerBelow, cornerAbove, {UP1, DOWN1}, {UP2, DOWN2}};
  }
  if (left < 1 || right < 1) throw TriangulationFailed();
  SeidelSegment const &leftSeg = m_segments[left], &rightSeg = m_segments[right];
  if (numAbove == 2) {
    if (vecAlmostEqual2d(trap.bottom, leftSeg.end)) {
      if (isFromAbove && visit.from == trap.above1) {
        return {leftSeg.nextSeg, cornerAbove, {UP1}, {DOWN1, UP2, DOWN2}};
      }
      return {cornerAbove, leftSeg.nextSeg, {UP2, DOWN1, DOWN2}, {UP1}};
    }
    if (isFromAbove && visit.from == trap.above2) return {cornerAbove, right, {UP2}, {DOWN2, DOWN1, UP1}};
    return {right, cornerAbove, {UP1, DOWN1, DOWN2}, {UP2}};
  }
  if (numBelow == 2) {
    if (vecAlmostEqual2d(trap.top, leftSeg.start)) {
      if (isFromBelow && visit.from == trap.below1) return {cornerBelow, left, {DOWN1}, {UP1, UP2, DOWN2}};
      return {left, cornerBelow, {UP2, DOWN2, UP1}, {DOWN1}};
    }
    if (isFromBelow && visit.from == trap.below2) {
      return {rightSeg.nextSeg, cornerBelow, {DOWN2}, {UP2, UP1, DOWN1}};
    }
    return {cornerBelow, rightSeg.nextSeg, {UP1, DOWN1, UP2}, {DOWN2}};
  }

  int a = 0, b = 0;
  if (vecAlmostEqual2d(trap.top, leftSeg.start) && vecAlmostEqual2d(trap.bottom, rightSeg.start)) {
    a = right;
    b = left;
  } else if (vecAlmostEqual2d(trap.top, rightSeg.end) && vecAlmostEqual2d(trap.bottom, leftSeg.end)) {
    a = rightSeg.nextSeg;
    b = leftSeg.nextSeg;
  } else {
    return {0, 0, {UP1, DOWN1, UP2, DOWN2}, {}};
  }
  if (isFromBelow) return {a, b, {DOWN2, DOWN1}, {UP1, UP2}};
  return {b, a, {UP1, UP2}, {DOWN2, DOWN1}};
}

// Parts the ring of a polygon, or joins two, by a diagonal that then has an element of each ring at both ends.
int SeidelTriangulation::makeNewMonotonePoly(int current, int a, int b) {
  int p, q;
  if (getVertexPositions(a, b, &p, &q)) throw TriangulationFailed();
  int const polygon = newMon(), i = newChainElement(), j = newChainElement();
  auto const link = [this](int from, int to) {
    m_chain[from].next = to;
    m_chain[to].prev = from;
  };
  m_chain[i].vertex = a;
  m_chain[j].vertex = b;
  link(i, m_chain[p].next);
  link(m_chain[q].prev, j);
  link(j, i);
  link(p, q);
  addToVertex(a, i);
  addToVertex(b, j);
  m_monotoneStarts[current] = p;
  m_monotoneStarts[polygon] = i;
  return polygon;
}

void SeidelTriangulation::addToVertex(int vertex, int element) {
  VertexChain& chain = m_vertexChains[vertex];
  m_chain[chain.lastElement].nextOfVertex = element;
  chain.lastElement = element;
}

int SeidelTriangulation::newChainElement() {
  if (m_numChainElements >= m_segCapacity) throw TriangulationFailed();
  m_chain.extend();
  return ++m_numChainElements;
}

int SeidelTriangulation::newMon() {
  if (m_numMonotonePolygons >= m_segCapacity) throw TriangulationFailed();
  m_monotoneStarts.extend();
  return ++m_numMonotonePolygons;
}

// Counter-clockwise, from 0 to a full turn. The cosine alone would take directions within 1e-8 for the same.
static double getAngle(UV const& from, UV const& to) {
  double const angle = std::atan2(vecCross2d(from, to), vecDot2d(from, to));
  return angle < 0 ? angle + TWO_PI : angle;
}

// In which of the rings around each vertex the other one lies.
Err SeidelTriangulation::getVertexPositions(int a, int b, int* elementA, int* elementB) const {
  if (std::min(a, b) < 1 || std::max(a, b) >= m_vertexChains.size()) return ERR_FAILURE;
  auto const find = [this](VertexChain const& vertex, UV const& other) {
    if (vertex.firstElement == vertex.lastElement) return vertex.firstElement;
    int best = 0;
    double smallest = 2 * TWO_PI;
    for (int i = vertex.firstElement; i >= 1; i = m_chain[i].nextOfVertex) {
      UV const& next = m_vertexChains[m_chain[m_chain[i].next].vertex].point;
      double const angle = getAngle(next - vertex.point, other - vertex.point);
      if (angle >= smallest) continue;
      smallest = angle;
      best = i;
    }
    return best;
  };
  VertexChain const &chainA = m_vertexChains[a], &chainB = m_vertexChains[b];
  *elementA = find(chainA, chainB.point);
  *elementB = find(chainB, chainA.point);
  return *elementA && *elementB ? ERR_SUCCESS : ERR_FAILURE;
}

int SeidelTriangulation::triangulateMonotonePolygons(int numPolygons, Arr<int[3]>& triangles) {
  m_numTrianglesWritten = 0;
  int numMarked = 0;
  for (int i = 0; i < numPolygons; ++i) {
    int const first = m_monotoneStarts[i];
    if (m_chain[first].marked) continue;
    int highest = first, lowest = first, count = 0, element = first;
    do {
      m_chain[element].marked = true;
      if (isAbove(getPoint(element), getPoint(highest))) highest = element;
      if (isAbove(getPoint(lowest), getPoint(element))) lowest = element;
      ++count;
      element = m_chain[element].next;
    } while (element != first);
    numMarked += count;

    if (count < 3) continue;
    if (count == 3) {
      MonotoneChainElement const& start = m_chain[first];
      setTriangle(triangles, start.vertex, m_chain[start.next].vertex, m_chain[start.prev].vertex);
    } else {
      bool const isLeftSingle = vecAlmostEqual2d(getPoint(m_chain[highest].next), getPoint(lowest));
      triangulateSinglePolygon(highest, isLeftSingle ? LEFT : RIGHT, triangles);
    }
  }
  if (numMarked != m_numChainElements) throw TriangulationFailed();  // a loop that no diagonal reached
  return m_numTrianglesWritten;
}

static constexpr double ROUNDING = 1e-12;  // of the sine between two sides in line

// Cuts off the convex corners of the chain across from the single side as soon as they show.
void SeidelTriangulation::triangulateSinglePolygon(int top, Side side, Arr<int[3]>& triangles) {
  int const first = side == RIGHT ? top : m_chain[top].next;
  int const end = m_chain[first].prev;
  Arr<int> reflex;
  reflex.append(m_chain[first].vertex);
  reflex.append(m_chain[m_chain[first].next].vertex);
  int element = m_chain[m_chain[first].next].next;
  while (element != end || reflex.size() > 2) {
    int const v = m_chain[element].vertex;
    if (reflex.size() >= 2) {
      int const b = reflex.back(), a = reflex[reflex.size() - 2];
      UV const toA = m_vertexChains[a].point - m_vertexChains[v].point;
      UV const toB = m_vertexChains[b].point - m_vertexChains[v].point;
      double const noise = ROUNDING * vecLength2d(toA) * vecLength2d(toB);
      // Points in line wait for one that stands off them, which the last one must be.
      if (vecCross2d(toA, toB) > (element == end ? -noise : noise)) {
        setTriangle(triangles, a, b, v);
        reflex.resize(reflex.size() - 1);
        continue;
      }
    }
    if (element == end) throw TriangulationFailed();
    reflex.append(v);
    element = m_chain[element].next;
  }
  if (reflex.size() < 2) throw TriangulationFailed();
  setTriangle(triangles, reflex[reflex.size() - 2], reflex.back(), m_chain[end].vertex);
}

void SeidelTriangulation::setTriangle(Arr<int[3]>& triangles, int a, int b, int c) {
  if (m_numTrianglesWritten >= triangles.size()) throw TriangulationFailed();
  int(&row)[3] = triangles[m_numTrianglesWritten++];
  row[0] = a;
  row[1] = b;
  row[2] = c;
}
