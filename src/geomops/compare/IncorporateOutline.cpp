#include "geomops/compare/IncorporateOutline.h"

#include <algorithm>
#include <iterator>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GeometryComparison";

namespace {

constexpr int MANY_BOXES = 5000;

template <class Box>
struct BoxGroup {
  Arr<int> m_members;
  Box m_box;
};

bool intersect(Outline const& a, Outline const& b, double tol) { return Outline::intersects(a, b, tol); }

bool intersect(Outline2d const& a, Outline2d const& b, double tol) {
  for (int i : {0, 1}) {
    if (!(a.m_min[i] - tol <= b.m_max[i] && b.m_min[i] - tol <= a.m_max[i])) return false;
  }
  return true;
}

void unite(Outline const& box, Outline* sum) { sum->add(box); }

void unite(Outline2d const& box, Outline2d* sum) {
  for (int i : {0, 1}) {
    sum->m_min[i] = std::min(sum->m_min[i], box.m_min[i]);
    sum->m_max[i] = std::max(sum->m_max[i], box.m_max[i]);
  }
}

template <class Box>
bool touches(BoxGroup<Box> const& group, Arr<Box> const& boxes, Box const& box, double tol) {
  return intersect(box, group.m_box, tol) &&
         std::any_of(group.m_members.begin(), group.m_members.end(),
                     [&](int member) { return intersect(box, boxes[member], tol); });
}

template <class Box>
bool isThin(Box const& box) {
  for (std::size_t i = 0; i < std::size(box.m_min); ++i) {
    if (box.m_max[i] < box.m_min[i] + DOUBLE_EPS) return true;
  }
  return false;
}

template <class Box>
Arr<BoxGroup<Box>> groupBoxes(Arr<Box> const& boxes, double tol) {
  Arr<BoxGroup<Box>> groups;
  Arr<int> touched;
  groups.reserve(boxes.size());
  for (int i = 0; i < boxes.size(); ++i) {
    touched.clear();
    for (int g = 0; g < groups.size(); ++g) {
      if (touches(groups[g], boxes, boxes[i], tol)) touched.append(g);
    }
    BoxGroup<Box>& group = touched.empty() ? groups.extend() : groups[touched[0]];
    for (int k = touched.size() - 1; k > 0; --k) {
      BoxGroup<Box> const& other = groups[touched[k]];
      group.m_members.appendAll(other.m_members);
      unite(other.m_box, &group.m_box);
      groups.remove(touched[k]);
    }
    group.m_members.append(i);
    unite(boxes[i], &group.m_box);
  }
  return groups;
}

template <class Box>
Err mergeBoxes(Arr<Box> const* boxes, Arr<Box>* merged, bool dropThin, double tol) {
  if (merged) merged->clear();
  if (!boxes || !merged || tol < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for incorporateOutline.");
  if (boxes->size() > MANY_BOXES) {
    A_WARN(8, "Large number of outlines for incorporateOutline (%ld); may be slow; please investigate.",
           static_cast<long>(boxes->size()));
  }
  for (BoxGroup<Box> const& group : groupBoxes(*boxes, tol)) {
    if (!dropThin || !isThin(group.m_box)) merged->append(group.m_box);
  }
  return ERR_SUCCESS;
}

}

Err incorporateOutline(Arr<Outline2d> const* boxes, Arr<Outline2d>* merged, bool dropThin, double tol) {
  return mergeBoxes(boxes, merged, dropThin, tol);
}

Err incorporateOutline(Arr<Outline> const* boxes, Arr<Outline>* merged, bool dropThin, double tol) {
  return mergeBoxes(boxes, merged, dropThin, tol);
}
