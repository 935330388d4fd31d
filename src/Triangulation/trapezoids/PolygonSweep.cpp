#include "Triangulation/trapezoids/PolygonSweep.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "Triangulation/delaunay/ExactPredicates.h"

// Of two points on one level, the left one counts as lower.
static bool isLower(UV const& a, UV const& b) { return a.v != b.v ? a.v < b.v : a.u < b.u; }

PolygonSweep::PolygonSweep(std::vector<PolygonCorner> const& corners)
    : m_corners(corners), m_order(corners.size()), m_heights(corners.size()), m_wallOfSide(corners.size()) {
  std::iota(m_order.begin(), m_order.end(), 0);
  std::sort(m_order.begin(), m_order.end(), [&](int a, int b) { return isLower(corners[a].point, corners[b].point); });
  for (size_t i = 0; i < m_order.size(); ++i) m_heights[m_order[i]] = static_cast<int>(i);
  m_links.reserve(3 * corners.size());
}

bool PolygonSweep::run(Arr<int[3]>& triangles) {
  m_triangles = &triangles;
  return std::all_of(m_order.begin(), m_order.end(), [this](int corner) { return visitCorner(corner); });
}

bool PolygonSweep::visitCorner(int corner) {
  auto const& [point, number, prev, next] = m_corners[corner];
  bool const comesDown = m_heights[prev] > m_heights[corner], goesUp = m_heights[next] > m_heights[corner];
  if (comesDown && goesUp) return openWalls(corner);
  if (comesDown) return continueWall(corner, corner, prev);
  if (goesUp) return continueWall(corner, prev, corner);
  return closeWalls(corner);
}

// Both sides of the corner start here. Outside they enclose a new part of the inside, inside they part it.
bool PolygonSweep::openWalls(int corner) {
  auto const& [point, number, prev, next] = m_corners[corner];
  auto const after = m_walls.upper_bound(point);
  bool const isInside = after != m_walls.begin() && std::prev(after)->isLeft;
  double const turn = orientation(m_corners[prev].point, point, m_corners[next].point);
  if (isInside ? turn >= 0 : turn <= 0) return false;

  if (isInside) {
    extendChain(*std::prev(after), corner);
    extendChain(*after, corner);
  }
  int const leftSide = isInside ? corner : prev, rightSide = isInside ? prev : corner;
  auto const right = m_wallOfSide[rightSide] = m_walls.insert(after, {isInside, startSide(rightSide)});
  auto const left = m_wallOfSide[leftSide] = m_walls.insert(right, {!isInside, startSide(leftSide)});
  return std::next(left) == right && std::next(right) == after;
}

bool PolygonSweep::continueWall(int corner, int sideBelow, int sideAbove) {
  auto const wall = m_wallOfSide[sideBelow];
  extendChain(*(wall->isLeft ? std::next(wall) : std::prev(wall)), corner);
  if (!finishSide(*wall, corner)) return false;
  wall->side = startSide(sideAbove);
  m_wallOfSide[sideAbove] = wall;
  return true;
}

bool PolygonSweep::closeWalls(int corner) {
  auto const up = m_wallOfSide[m_corners[corner].prev], down = m_wallOfSide[corner];
  if (std::next(up) == down) {
    extendChain(*std::prev(up), corner);
    extendChain(*std::next(down), corner);
  } else if (std::next(down) != up) {
    return false;
  }
  bool const isFinished = finishSide(*up, corner) && finishSide(*down, corner);
  m_walls.erase(up);
  m_walls.erase(down);
  return isFinished;
}

PolygonSweep::Side PolygonSweep::startSide(int side) {
  int lower = side, upper = m_corners[side].next;
  if (m_heights[lower] > m_heights[upper]) std::swap(lower, upper);
  m_links.push_back({lower, NONE});
  return {m_corners[lower].point, m_corners[upper].point, static_cast<int>(m_links.size()) - 1};
}

// Cuts off the convex corners of the chain as soon as they show. The side sees all of them.
void PolygonSweep::extendChain(Wall const& wall, int corner) {
  int& last = wall.side.lastLink;
  for (; m_links[last].below != NONE; last = m_links[last].below) {
    PolygonCorner const& a = m_corners[m_links[m_links[last].below].corner];
    PolygonCorner const& b = m_corners[m_links[last].corner];
    PolygonCorner const& c = m_corners[corner];
    double const turn = orientation(a.point, b.point, c.point);
    if (wall.isLeft ? turn <= 0 : turn >= 0) break;
    int const triangle[3] = {a.number, wall.isLeft ? b.number : c.number, wall.isLeft ? c.number : b.number};
    m_triangles->append(triangle);
  }
  m_links.push_back({corner, last});
  last = static_cast<int>(m_links.size()) - 1;
}

// Corners that are left of the chain then lie on the side or beyond it.
bool PolygonSweep::finishSide(Wall const& wall, int corner) {
  extendChain(wall, corner);
  return m_links[m_links[wall.side.lastLink].below].below == NONE;
}

bool PolygonSweep::RunsLeftOf::operator()(UV const& point, Wall const& wall) const {
  return orientation(wall.side.lower, wall.side.upper, point) > 0;
}

bool PolygonSweep::RunsLeftOf::operator()(Wall const& a, Wall const& b) const {
  if (a.side.lower == b.side.lower) return orientation(a.side.lower, a.side.upper, b.side.upper) < 0;
  return isLower(a.side.lower, b.side.lower) ? !(*this)(b.side.lower, a) : (*this)(a.side.lower, b);
}
