/*
 * Answers where a point lies relative to a closed polygon, which way the polygon runs, and finds
 * points in its interior. Edges are implied between consecutive corners and from the last back to
 * the first, so the loops close the outline themselves. The search for an inner point builds on
 * the rest: the signed area tells which side of an edge is inward, a ray measures the free depth
 * there, and the distance to the outline together with the inside test picks among the candidates.
 */
#include "basalt/planar/Polygons.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "basalt/planar/Lines2d.h"

namespace {

// The sign is that of the side, seen from the lower end: both polygons on an edge compute the same.
template <int DIM>
bool isInside(double const* pnt, double const (*pnts)[DIM], int count) {
  // Counts the edges to the right of the point at its height; an odd count means inside. In the
  // square from (0, 0) to (2, 2), the point (1, 1) has side = 2 for the right edge and -2 for the
  // left one, so inside flips once.
  bool inside = false;
  for (int i = 0, j = count - 1; i < count; j = i++) {
    // A corner at exactly the point's height counts as below. An edge pair rising from such a
    // corner then flips twice and a pair falling from it not at all, and level edges drop out.
    bool const startsAbove = pnts[j][1] > pnt[1], endsAbove = pnts[i][1] > pnt[1];
    if (startsAbove == endsAbove) continue;
    double const *low = startsAbove ? pnts[i] : pnts[j], *high = startsAbove ? pnts[j] : pnts[i];
    double const side = (high[0] - low[0]) * (pnt[1] - low[1]) - (high[1] - low[1]) * (pnt[0] - low[0]);
    inside ^= side > 0;
  }
  return inside;
}

double distToSegment(double const* pnt, double const* start, double const* end) {
  UV const dir = UV(end) - UV(start);
  double t;
  projectPointToLine2d(pnt, start, dir, &t);
  // Beyond an end the nearest place is that end: for (0, 0) to (4, 0) and the point (7, 4), t is
  // 1.75, clamped to 1, and the distance is 5.
  return vecDist2d(pnt, UV(start) + dir * std::clamp(t, 0.0, 1.0));
}

double distToPolygon(double const* pnt, Poly2d const& poly) {
  double closest = std::numeric_limits<double>::infinity();
  for (int i = 0, j = poly.m_count - 1; i < poly.m_count; j = i++) {
    closest = std::min(closest, distToSegment(pnt, poly.m_pnts[j], poly.m_pnts[i]));
  }
  return closest;
}

// Positive when counter-clockwise.
double signedArea(Poly2d const& poly) {
  // A fan of triangles from the first corner; those outside a concave polygon carry the opposite
  // sign and cancel. The square (0, 0), (2, 0), (2, 2), (0, 2) sums 4 + 4 and has area 4. Fewer
  // than three corners give 0.
  double twice = 0;
  for (int i = 2; i < poly.m_count; ++i) {
    twice += vecCross2d(UV(poly.m_pnts[i - 1]) - UV(poly.m_pnts[0]), UV(poly.m_pnts[i]) - UV(poly.m_pnts[0]));
  }
  return twice / 2;
}

double perimeter(Poly2d const& poly) {
  double sum = 0;
  for (int i = 0, j = poly.m_count - 1; i < poly.m_count; j = i++) sum += vecDist2d(poly.m_pnts[j], poly.m_pnts[i]);
  return sum;
}

struct Ray {
  UV start, dir;  // unit direction
};

// How far the ray runs before it meets an edge other than the one it starts from.
double findFreeLength(Ray const& ray, Poly2d const& poly, int startEdge) {
  double free = std::numeric_limits<double>::infinity();
  for (int i = 0; i < poly.m_count; ++i) {
    if (i == startEdge) continue;
    UV const a = UV(poly.m_pnts[i]) - ray.start, b = UV(poly.m_pnts[(i + 1) % poly.m_count]) - ray.start;
    double const sideA = vecCross2d(ray.dir, a), sideB = vecCross2d(ray.dir, b);
    // A corner right on the ray's line still counts as a crossing. Equal sides mean an edge
    // parallel to the ray, which would divide by zero below.
    if ((sideA > 0 && sideB > 0) || (sideA < 0 && sideB < 0) || sideA == sideB) continue;
    // The side changes linearly along the edge, so sides 3 and -1 put the crossing at t = 3/4.
    double const t = sideA / (sideA - sideB);
    double const ahead = vecDot2d(ray.dir, a * (1 - t) + b * t);
    if (ahead > 0) free = std::min(free, ahead);
  }
  return free;
}

std::vector<int> findLongestEdges(Poly2d const& poly, int most) {
  std::vector<std::pair<double, int>> edges;
  for (int i = 0; i < poly.m_count; ++i) {
    // Negated, so that the ascending sort brings the longest first; among equal lengths the lower
    // index wins.
    edges.emplace_back(-vecDist2dSqr(poly.m_pnts[i], poly.m_pnts[(i + 1) % poly.m_count]), i);
  }
  most = std::min(most, poly.m_count);
  std::partial_sort(edges.begin(), edges.begin() + most, edges.end());
  std::vector<int> longest;
  for (int i = 0; i < most; ++i) longest.push_back(edges[i].second);
  return longest;
}

// Goes inward from the middle of the longest edges, halfway to the opposite side but at most maxDepth, and takes the
// point with the most room around it.
Err findInnerPoint(Poly2d const& poly, double maxDepth, double* out) {
  constexpr int EDGES_TRIED = 8;
  bool degenerate;
  bool const clockwise = isPolygonClockwise(poly, &degenerate);
  if (degenerate) return ERR_SINGULAR;
  double mostRoom = 0;
  UV best;
  for (int const i : findLongestEdges(poly, EDGES_TRIED)) {
    UV const start = poly.m_pnts[i], end = poly.m_pnts[(i + 1) % poly.m_count];
    UV along = end - start;
    if (along.makeUnit()) continue;
    // The interior lies to the left of each edge when the polygon runs counter-clockwise, to the
    // right otherwise.
    Ray const inward = {(start + end) * 0.5, clockwise ? UV(along.v, -along.u) : UV(-along.v, along.u)};
    // In a rectangle 4 wide and 2 high the ray from the bottom edge runs 2, so the candidate lies
    // 1 deep; a maxDepth of 0.1 stops it at 0.1.
    double const depth = std::min(findFreeLength(inward, poly, i) / 2, maxDepth);
    if (!std::isfinite(depth)) continue;
    UV const pnt = inward.start + inward.dir * depth;
    double const room = distToPolygon(pnt, poly);
    // Distance alone doesn't tell the side, so a candidate must also be inside. Of equally roomy
    // ones the first stays.
    if (!(room > mostRoom) || !pntInsidePolygon(pnt, poly)) continue;
    mostRoom = room;
    best = pnt;
  }
  // No candidate was accepted; out keeps its value.
  if (mostRoom == 0) return ERR_FAILURE;
  if (out) vecScale2d(best, 1, out);
  return ERR_SUCCESS;
}

}

Poly2d::Poly2d(int n, double const (*p)[2]) : m_pnts(p), m_count(n) {
  // The corners aren't copied and must outlive the Poly2d. Dropping the repeated point avoids a
  // closing edge without length.
  if (n > 1 && vecAlmostEqual2d(p[0], p[n - 1])) --m_count;
}

Poly2d::Poly2d(Arr<double[2]> const& p) : Poly2d(p.size(), p.data()) {}

// Reads the array as pairs of doubles, so a UV must consist of exactly its two coordinates.
Poly2d::Poly2d(Arr<UV> const& p) : Poly2d(p.size(), reinterpret_cast<double const (*)[2]>(p.data())) {}

bool pntInsidePolygon(double const* pnt, Poly2d const& poly) { return isInside(pnt, poly.m_pnts, poly.m_count); }

bool pntInsidePolygon3d(int n, double const (*pnts)[3], double const* pnt) { return isInside(pnt, pnts, n); }

bool pntOnPolygon(double const* pnt, Poly2d const& poly, double tol) {
  for (int i = 0, j = poly.m_count - 1; i < poly.m_count; j = i++)
    if (pntOnSegment2d(pnt, poly.m_pnts[j], poly.m_pnts[i], tol)) return true;
  return false;
}

// Most sides of a polygon are far away.
bool pntOnSegment2d(double const* pnt, double const* start, double const* end, double tol) {
  // A point more than tol outside the segment's box on one axis is at least that far from the
  // segment, so the costlier distance can be skipped.
  for (int c = 0; c < 2; ++c)
    if (std::min(start[c], end[c]) - pnt[c] > tol || std::max(start[c], end[c]) - pnt[c] < -tol) return false;
  return distToSegment(pnt, start, end) <= tol;
}

bool isPolygonClockwise(Poly2d const& poly, bool* degenerate) {
  // For a thin strip, area over half the perimeter is about its width: 10 by w gives 10w / (10 +
  // w). The negated comparison below also makes a NaN area degenerate.
  double const area = signedArea(poly);
  // Thinner than the zero length.
  if (degenerate) *degenerate = !(std::fabs(area) > DOUBLE_EPS * perimeter(poly) / 2);
  return area < 0;
}

bool isPolygonDegenerate(Poly2d const& poly, double areaTol) { return !(std::fabs(signedArea(poly)) > areaTol); }

Err findPointInPoly(Poly2d const& poly, double* out) {
  return findInnerPoint(poly, std::numeric_limits<double>::infinity(), out);
}

Err findPointInAndNearPoly(Poly2d const& poly, double tol, double* out) { return findInnerPoint(poly, tol, out); }
