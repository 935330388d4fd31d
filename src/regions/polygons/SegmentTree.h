// Segments in the plane, arranged for searches.
#pragma once

#include <utility>
#include <vector>

#include "basalt/geometry/UV.h"

struct Segment2d {
  UV start, end;
};

// A tree of boxes over a list of segments. It is fast when segments that follow each other in the list lie close
// together, as the sides of a polygon do.
class SegmentTree {
 public:
  SegmentTree(std::vector<Segment2d> const& segments, double tol);

  // Calls visit(i, first, last) for pairs of i with each j from first to before last; i < j. They hold all pairs that may
  // come within the tolerance of each other, and some others. Pairs below firstNew are left out.
  template <class Visit>
  void findPairs(int firstNew, Visit visit) const {
    if (!m_nodes.empty()) findPairsWithin(0, firstNew, visit);
  }

  // Calls visit(i) for all that may come within the tolerance of the segment, and for some others. Visit may shorten the
  // segment on the way.
  template <class Visit>
  void search(Segment2d const& searched, Visit visit) const {
    Box box(searched);
    for (int i = 0; i < static_cast<int>(m_nodes.size());) {
      Node const& node = m_nodes[i];
      if (!node.box.meets(box)) {
        i = node.next;
        continue;
      }
      ++i;
      if (node.right) continue;
      for (int k = node.first; k < node.last; ++k) visit(k);
      box = Box(searched);
    }
  }

 private:
  // Lies along most of what it holds: a box along the axes can't tell long segments apart that run slanting side by
  // side.
  class Box {
   public:
    Box() = default;
    explicit Box(Segment2d const& segment);
    // The direction is given by its doubled angle, so that opposite senses are one; its length does not matter.
    Box(UV const* pnts, int count, UV const& doubled, double margin);

    bool meets(Box const& o) const;
    void getCorners(UV corners[4]) const;

   private:
    UV m_centre, m_dir;
    double m_along, m_across;  // half the sizes
  };

  // Stands in front of those below it.
  struct Node {
    Box box;
    int first, last;
    int right, next;  // the second one right below, 0 when there is none; the first one that isn't below
  };

  template <class Visit>
  void findPairsWithin(int i, int firstNew, Visit& visit) const {
    Node const& node = m_nodes[i];
    if (node.last <= firstNew) return;
    if (node.right) {
      findPairsWithin(i + 1, firstNew, visit);
      findPairsWithin(node.right, firstNew, visit);
      findPairsBetween(i + 1, node.right, firstNew, visit);
      return;
    }
    for (int k = node.first; k < node.last; ++k) visit(k, std::max(k + 1, firstNew), node.last);
  }

  // The first node's segments come before the second one's.
  template <class Visit>
  void findPairsBetween(int i, int j, int firstNew, Visit& visit) const {
    Node const &a = m_nodes[i], &b = m_nodes[j];
    if (b.last <= firstNew || !a.box.meets(b.box)) return;
    if (a.right && (!b.right || a.last - a.first >= b.last - b.first)) {
      findPairsBetween(i + 1, j, firstNew, visit);
      findPairsBetween(a.right, j, firstNew, visit);
    } else if (b.right) {
      findPairsBetween(i, j + 1, firstNew, visit);
      findPairsBetween(i, b.right, firstNew, visit);
    } else {
      for (int k = a.first; k < a.last; ++k) visit(k, std::max(b.first, firstNew), b.last);
    }
  }

  UV build(std::vector<Segment2d> const& segments, double tol, int first, int last);

  std::vector<Node> m_nodes;
};

inline bool SegmentTree::Box::meets(Box const& o) const {
  // Two boxes are apart when they are apart along an axis of one of them.
  double const cosine = std::fabs(vecDot2d(m_dir, o.m_dir)), sine = std::fabs(vecCross2d(m_dir, o.m_dir));
  UV const between = o.m_centre - m_centre;
  return std::fabs(vecDot2d(between, m_dir)) <= m_along + o.m_along * cosine + o.m_across * sine &&
         std::fabs(vecCross2d(between, m_dir)) <= m_across + o.m_along * sine + o.m_across * cosine &&
         std::fabs(vecDot2d(between, o.m_dir)) <= o.m_along + m_along * cosine + m_across * sine &&
         std::fabs(vecCross2d(between, o.m_dir)) <= o.m_across + m_along * sine + m_across * cosine;
}
