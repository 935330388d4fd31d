/*
 * Builds a tree of slanted boxes over a list of segments, halving the list until a node has at
 * most 8. The nodes lie in one array, each in front of its subtree, so a search can pass over a
 * subtree by jumping to next. Leaves widen their boxes by the tolerance and inner boxes enclose
 * those of their children, so a box that isn't met rules out all below it.
 */
#include "regions/polygons/SegmentTree.h"

#include <algorithm>

namespace {

// Divides by the greater of cosine and sine, which is never near 0. (-3, 0) has cosine -1, which
// makes greater 1 and lesser 0, and gives (0, 1). Without a length the answer is (1, 0).
UV halveAngle(UV const& doubled) {
  double const length = vecLength2d(doubled);
  if (!(length > 0)) return {1, 0};
  double const cosine = doubled.u / length, greater = std::sqrt((1 + std::fabs(cosine)) / 2);
  double const lesser = doubled.v / length / (2 * greater);
  return cosine >= 0 ? UV(greater, lesser) : UV(lesser, greater);
}

}

SegmentTree::Box::Box(Segment2d const& segment)
    : m_centre((segment.start + segment.end) * 0.5), m_dir(segment.end - segment.start), m_across(0) {
  m_along = vecLength2d(m_dir) / 2;
  if (m_dir.makeUnit()) m_dir = {1, 0};
}

SegmentTree::Box::Box(UV const* pnts, int count, UV const& doubled, double margin) : m_dir(halveAngle(doubled)) {
  UV const across(-m_dir.v, m_dir.u);
  UV low(UNSET_DOUBLE, UNSET_DOUBLE), high(-UNSET_DOUBLE, -UNSET_DOUBLE);
  for (int i = 0; i < count; ++i) {
    UV const place(vecDot2d(pnts[i], m_dir), vecDot2d(pnts[i], across));
    for (int k = 0; k < 2; ++k) {
      low[k] = std::min(low[k], place[k]);
      high[k] = std::max(high[k], place[k]);
    }
  }
  UV const middle = (low + high) * 0.5;
  m_centre = m_dir * middle.u + across * middle.v;
  constexpr double ROUNDING = 1e-14;  // of all that happens to a coordinate here and in meets()
  margin += ROUNDING * (vecLength2d(low) + vecLength2d(high));
  m_along = (high.u - low.u) / 2 + margin;
  m_across = (high.v - low.v) / 2 + margin;
}

void SegmentTree::Box::getCorners(UV corners[4]) const {
  UV const along = m_dir * m_along, across = UV(-m_dir.v, m_dir.u) * m_across;
  corners[0] = m_centre - along - across;
  corners[1] = m_centre + along - across;
  corners[2] = m_centre + along + across;
  corners[3] = m_centre - along + across;
}

SegmentTree::SegmentTree(std::vector<Segment2d> const& segments, double tol) {
  m_nodes.reserve(segments.size());
  if (!segments.empty()) build(segments, tol, 0, static_cast<int>(segments.size()));
}

// Returns the sum of the directions, with doubled angles.
UV SegmentTree::build(std::vector<Segment2d> const& segments, double tol, int first, int last) {
  constexpr int SEGMENTS_PER_NODE = 8;
  int const place = static_cast<int>(m_nodes.size());
  m_nodes.push_back({{}, first, last, 0, 0});
  UV doubled, pnts[2 * SEGMENTS_PER_NODE];
  int count = 0;
  double margin = 0;
  if (last - first > SEGMENTS_PER_NODE) {
    int const middle = first + (last - first) / 2;
    doubled = build(segments, tol, first, middle);
    // The left half stands at place + 1, the right one where the array ends now. With 20 segments
    // the root gets right = 4 and next = 7.
    m_nodes[place].right = static_cast<int>(m_nodes.size());
    doubled = doubled + build(segments, tol, middle, last);
    m_nodes[place + 1].box.getCorners(pnts);
    m_nodes[m_nodes[place].right].box.getCorners(pnts + 4);
    count = 8;
  } else {
    for (int i = first; i < last; ++i) {
      Segment2d const& segment = segments[i];
      UV const dir = segment.end - segment.start;
      // The direction squared as a complex number: (3, 4) and (-3, -4) both give (-7, 24), so
      // opposite sides don't cancel out, and long segments weigh more.
      doubled = doubled + UV(dir.u * dir.u - dir.v * dir.v, 2 * dir.u * dir.v);
      pnts[count++] = segment.start;
      pnts[count++] = segment.end;
    }
    margin = tol;
  }
  m_nodes[place].box = Box(pnts, count, doubled, margin);
  m_nodes[place].next = static_cast<int>(m_nodes.size());
  return doubled;
}
