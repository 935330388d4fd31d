/*
 * Finds points that coincide, lie on one line or lie near one circle. The search for close points
 * measures each point along the fixed direction SWEEP, so that only points with neighbouring
 * places need a real distance. One-off searches sort the places and merge close pairs in Groups,
 * while PointFinder keeps its places in a map that can change between searches. The circle fit
 * rules out collinear points first, then works in a frame laid along their longest chord from the
 * first point.
 */
#include "basalt/planar/PointSets.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "basalt/geometry/UV.h"

namespace {

// No plane of a model stands across this direction, so few points share a place along it.
constexpr double SWEEP[3] = {0.5377186, 0.3188765, 0.7805219};

class Groups {
 public:
  explicit Groups(int n) : m_parent(n) { std::iota(m_parent.begin(), m_parent.end(), 0); }

  // The smallest member stands for its group.
  int find(int i) {
    while (m_parent[i] != i) i = m_parent[i] = m_parent[m_parent[i]];
    return i;
  }
  void join(int i, int j) {
    int const a = find(i), b = find(j);
    // The larger root goes under the smaller, which keeps the smallest member as root: after
    // join(5, 2) and join(5, 1) the parents lead from 5 to 2 to 1, and find(5) returns 1.
    m_parent[std::max(a, b)] = std::min(a, b);
  }

 private:
  std::vector<int> m_parent;
};

Err groupClosePoints(std::span<XYZ const> pnts, double tol, Groups* groups) {
  std::vector<std::pair<double, int>> order;
  order.reserve(pnts.size());
  for (XYZ const& p : pnts) {
    // A NaN place would break the order that the sort relies on.
    if (!p.isFinite()) return ERR_BAD_ARGUMENTS;
    order.emplace_back(vecDot(p, SWEEP), static_cast<int>(order.size()));
  }
  std::sort(order.begin(), order.end());
  for (size_t i = 0; i < order.size(); ++i) {
    XYZ const& p = pnts[order[i].second];
    // Places only grow from here, so the first one that is tol or more away ends the search for
    // this point.
    for (size_t j = i + 1; j < order.size() && order[j].first - order[i].first < tol; ++j) {
      XYZ const& q = pnts[order[j].second];
      if (!(vecDist(p, q) < tol)) continue;
      // Closeness passes along a chain: with a tol of 1, points at 0, 0.8 and 1.6 on a line can
      // share a group although its ends are 1.6 apart.
      groups->join(order[i].second, order[j].second);
      // The same point once more: it will meet all further ones itself.
      if (p == q) break;
    }
  }
  return ERR_SUCCESS;
}

void listGroups(Groups& groups, int n, Arr<Arr<int>>* lists) {
  std::vector<int> sizes(n), places(n);
  for (int i = 0; i < n; ++i) ++sizes[groups.find(i)];
  lists->clear();
  lists->reserve(static_cast<int>(std::count_if(sizes.begin(), sizes.end(), [](int size) { return size > 1; })));
  for (int i = 0; i < n; ++i) {
    int const first = groups.find(i);
    if (sizes[first] < 2) continue;
    // Indices ascend and the root is the smallest member, so a group's list exists before its
    // other members need it. With groups {0, 3} and {2, 4} among five points, sizes are 2, 1, 2,
    // 0, 0 and places[2] is 1.
    if (i == first) {
      places[first] = lists->size();
      lists->extend().reserve(sizes[first]);
    }
    (*lists)[places[first]].append(i);
  }
}

// From the point, to the point that lies farthest from it.
UV findLongestChord(Arr<double[2]> const& p, double const* from) {
  UV chord;
  for (auto const& q : p) {
    if (vecDist2dSqr(q, from) > vecLength2dSqr(chord)) chord = UV(q) - UV(from);
  }
  return chord;
}

}

Err findDuplicate2DPoints(Arr<double[2]> const& p, crs::Set<int>* duplicates, Arr<Arr<int>>* groups) {
  std::vector<XYZ> pnts;
  for (auto const& uv : p) pnts.emplace_back(uv[0], uv[1], 0);
  Groups found(p.size());
  // On an error neither output has been touched yet.
  if (Err const err = groupClosePoints(pnts, DOUBLE_EPS, &found)) return err;
  if (duplicates) {
    duplicates->clear();
    for (int i = 0; i < p.size(); ++i) {
      if (found.find(i) != i) duplicates->insert(i);
    }
  }
  if (groups) listGroups(found, p.size(), groups);
  return ERR_SUCCESS;
}

Err findDuplicate3DPoints(Arr<XYZ> const& p, Arr<Arr<int>>* groups, double tol) {
  Groups found(p.size());
  if (Err const err = groupClosePoints({p.begin(), p.end()}, tol, &found)) return err;
  if (groups) listGroups(found, p.size(), groups);
  return ERR_SUCCESS;
}

void PointFinder::add(double const* pnt, int index) {
  // A point that isn't finite is dropped without notice, since a NaN key would upset the order of
  // the map.
  if (XYZ(pnt).isFinite()) m_pnts.emplace(vecDot(pnt, SWEEP), std::pair(index, XYZ(pnt)));
}

void PointFinder::remove(double const* pnt, int index) {
  // The lookup is by exact place, so pnt must carry the coordinates that were given to add; the
  // index decides among entries of one place. Without a match nothing changes.
  auto const [first, last] = m_pnts.equal_range(vecDot(pnt, SWEEP));
  auto const found = std::find_if(first, last, [&](auto const& entry) { return entry.second.first == index; });
  if (found != last) m_pnts.erase(found);
}

int PointFinder::find(double const* pnt) const {
  double const place = vecDot(pnt, SWEEP);
  int smallest = -1;
  // The window only narrows the choice: points far apart in space may share a place, so the
  // distance still decides. A NaN in pnt ends the loop at once and gives -1.
  for (auto it = m_pnts.lower_bound(place - m_tol); it != m_pnts.end() && it->first <= place + m_tol; ++it) {
    auto const& [index, candidate] = it->second;
    if (vecDistSqr(pnt, candidate) < m_tol * m_tol && (smallest < 0 || index < smallest)) smallest = index;
  }
  return smallest;
}

bool areUVPointsCollinear(Arr<double[2]> const& p) {
  if (p.size() < 3) return true;
  UV const origin = p[0];
  UV chord = findLongestChord(p, origin);
  if (chord.makeUnit()) return true;
  // With a unit chord the cross product is the distance from the line through origin: for (0, 0),
  // (4, 0), (3, 0.5) the last point gives 0.5, so the answer is false.
  return std::all_of(p.begin(), p.end(),
                     [&](auto const& q) { return std::fabs(vecCross2d(chord, UV(q) - origin)) <= DOUBLE_EPS; });
}

Err fitCircleToPoints2d(Arr<double[2]> const& p, double centre[2], double* radius, double* maxDeviation) {
  if (areUVPointsCollinear(p)) return ERR_SINGULAR;
  // Coordinates about the mean, the first axis along the points: those of a flat arc keep their digits.
  UV mean;
  for (auto const& q : p) mean = mean + UV(q) * (1.0 / p.size());
  // The collinearity test has already normalised this same chord, so it can't be too short here.
  UV axis = findLongestChord(p, p[0]);
  (void)axis.makeUnit();
  auto const toLocal = [&](double const* q) {
    UV const offset = UV(q) - mean;
    return UV(vecDot2d(axis, offset), vecCross2d(axis, offset));
  };

  // x^2 + y^2 = 2 cx x + 2 cy y + k, by least squares; k is the mean of the squares.
  double xx = 0, xy = 0, yy = 0, xSquare = 0, ySquare = 0, k = 0;
  for (auto const& q : p) {
    UV const local = toLocal(q);
    double const square = vecLength2dSqr(local);
    xx += local.u * local.u;
    xy += local.u * local.v;
    yy += local.v * local.v;
    xSquare += local.u * square;
    ySquare += local.v * square;
    k += square / p.size();
  }
  // About the mean the sums of x and y vanish, so k separates and two equations for the centre
  // remain. For (0, 0), (2, 0), (1, 1) they have xx = 2, xy = 0, yy = 2/3 and k = 8/9; c is (0,
  // -1/3) from the mean (1, 1/3), which puts the centre at (1, 0) with r = sqrt(1/9 + 8/9) = 1.
  double const det = xx * yy - xy * xy;
  if (!(det > 0)) return ERR_SINGULAR;
  UV const c((xSquare * yy - ySquare * xy) / (2 * det), (ySquare * xx - xSquare * xy) / (2 * det));
  double const r = std::sqrt(vecLength2dSqr(c) + k);
  if (!std::isfinite(r)) return ERR_SINGULAR;

  double deviation = 0;
  for (auto const& q : p) {
    UV const local = toLocal(q);
    // |q - c| - r without the cancellation of a far centre.
    double const difference = vecLength2dSqr(local) - 2 * vecDot2d(local, c) - k;
    // The numerator equals |q - c|^2 - r^2, so dividing by |q - c| + r leaves the distance from
    // the circle: 5 from the centre with r = 4 gives 9 / 9 = 1.
    deviation = std::max(deviation, std::fabs(difference) / (vecDist2d(local, c) + r));
  }
  // Turns c back from the local axes and adds the mean, the inverse of toLocal.
  if (centre) vecAdd2d(mean, UV(axis.u * c.u - axis.v * c.v, axis.v * c.u + axis.u * c.v), centre);
  if (radius) *radius = r;
  if (maxDeviation) *maxDeviation = deviation;
  return ERR_SUCCESS;
}
