// Whether a polygon meets itself, by a sweep from left to right: only edges that are neighbours above each other at
// some moment can be the first to meet.
#include <algorithm>
#include <set>
#include <tuple>
#include <vector>

#include "basalt/planar/Polygons.h"

namespace {

// Positive when p lies on the left of the line from a to b.
double sideOf(UV const& a, UV const& b, UV const& p) { return vecCross2d(b - a, p - a); }

struct Edge {
  UV left, right;
  int index;
};

// Order from below at the moment when the later of the two begins.
struct IsBelow {
  bool operator()(Edge const* a, Edge const* b) const {
    if (b->left < a->left) {
      double const side = positionAgainst(*b, *a);
      return side < 0 || (side == 0 && a->index < b->index);
    }
    double const side = positionAgainst(*a, *b);
    return side > 0 || (side == 0 && a->index < b->index);
  }

 private:
  static double positionAgainst(Edge const& earlier, Edge const& later) {
    double const side = sideOf(earlier.left, earlier.right, later.left);
    return side != 0 ? side : sideOf(earlier.left, earlier.right, later.right);
  }
};

struct Event {
  UV at;
  bool ends;  // edges that begin in a point come before those that end there, so that all of them meet
  Edge const* edge;

  bool operator<(Event const& o) const {
    if (!(at == o.at)) return at < o.at;
    return ends != o.ends ? o.ends : edge->index < o.edge->index;
  }
};

bool segmentsMeet(Edge const& a, Edge const& b) {
  double const bLeft = sideOf(a.left, a.right, b.left), bRight = sideOf(a.left, a.right, b.right);
  double const aLeft = sideOf(b.left, b.right, a.left), aRight = sideOf(b.left, b.right, a.right);
  if (bLeft == 0 && bRight == 0) return !(a.right < b.left) && !(b.right < a.left);
  bool const bIsCut = (bLeft >= 0 && bRight <= 0) || (bLeft <= 0 && bRight >= 0);
  bool const aIsCut = (aLeft >= 0 && aRight <= 0) || (aLeft <= 0 && aRight >= 0);
  return aIsCut && bIsCut;
}

class Sweep {
 public:
  explicit Sweep(std::vector<UV> const& corners) : m_corners(corners) {
    int const n = static_cast<int>(corners.size());
    for (int i = 0; i < n; ++i) {
      auto const [left, right] = std::minmax(corners[i], corners[(i + 1) % n]);
      m_edges.push_back({left, right, i});
    }
  }

  bool findsMeeting() const {
    std::vector<Event> events;
    for (Edge const& edge : m_edges) {
      events.push_back({edge.left, false, &edge});
      events.push_back({edge.right, true, &edge});
    }
    std::sort(events.begin(), events.end());

    std::set<Edge const*, IsBelow> current;
    std::vector<std::set<Edge const*, IsBelow>::iterator> places(m_edges.size());
    for (Event const& event : events) {
      auto& place = places[event.edge->index];
      if (event.ends) {
        place = current.erase(place);
        if (place != current.begin() && place != current.end() && meet(**std::prev(place), **place)) return true;
        continue;
      }
      bool isNew;
      std::tie(place, isNew) = current.insert(event.edge);
      if (!isNew) return true;
      if (place != current.begin() && meet(**std::prev(place), *event.edge)) return true;
      if (std::next(place) != current.end() && meet(*event.edge, **std::next(place))) return true;
    }
    return false;
  }

 private:
  // Edges in a row share a corner; they meet only when the second runs back along the first.
  bool meet(Edge const& a, Edge const& b) const {
    int const n = static_cast<int>(m_corners.size());
    bool const bFollows = b.index == (a.index + 1) % n;
    if (!bFollows && a.index != (b.index + 1) % n) return segmentsMeet(a, b);
    int const shared = bFollows ? b.index : a.index;
    UV const back = m_corners[(shared + n - 1) % n] - m_corners[shared],
             ahead = m_corners[(shared + 1) % n] - m_corners[shared];
    return vecCross2d(back, ahead) == 0 && vecDot2d(back, ahead) > 0;
  }

  std::vector<UV> const& m_corners;
  std::vector<Edge> m_edges;
};

}

bool polygonSelfIntersects(Poly2d const& poly) {
  std::vector<UV> corners;
  for (int i = 0; i < poly.m_count; ++i) {
    if (!std::isfinite(poly.m_pnts[i][0]) || !std::isfinite(poly.m_pnts[i][1])) return true;
    if (corners.empty() || !vecAlmostEqual2d(corners.back(), poly.m_pnts[i])) corners.push_back(poly.m_pnts[i]);
  }
  return corners.size() > 2 && Sweep(corners).findsMeeting();
}
