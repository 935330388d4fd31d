/*
 * A group that carries rules on the view direction. Rules are added one at a time or taken over
 * from another filter, turned along with the geometry, and tested together by isGoodView.
 */
#include "pictor/nodes/GFilter.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/nodes/GFilterTestData.h"

A_VALUE_CLASS(GFilterCondition, ADDTable{8,
                                         0,
                                         {A_FIELD(GFilterCondition, m_type), A_FIELD(GFilterCondition, m_comparison),
                                          A_FIELD(GFilterCondition, m_dir)}})
A_CLASS(GFilter, ADDTable{8, 0, {A_FIELD(GFilter, m_conditions)}})

GFilter::GFilter() = default;
GNodeType GFilter::getGNodeType() const { return GNT_FILTER; }

void GFilter::addDirectionCondition(int type, int comparison, double const dir[3]) {
  m_conditions.append(Condition{type, comparison, XYZ(dir)});
}

// Replaces the present conditions rather than adding to them.
void GFilter::assignGConditions(GFilter const& from) { m_conditions = from.m_conditions; }

void GFilter::transformConditions(Trf const& trf) {
  for (Condition& condition : m_conditions) {
    // A transform that scales changes the length, so the direction is made unit again.
    trf.transformVector(condition.m_dir);
    (void)condition.m_dir.unit();
  }
}

bool GFilter::isGoodView(GFilterTestData const& view) const {
  double const* dir = view.getViewDir();
  // An empty list passes too.
  return !dir || std::all_of(m_conditions.begin(), m_conditions.end(), [&](Condition const& condition) {
    switch (condition.m_comparison) {
      case 0:
        return vecsAreOrthogonal(dir, condition.m_dir);
      case 6:
        // Strictly negative: (0, 0, -1) against (0, 0, 1) gives -1 and passes, while a right angle
        // gives 0 and fails.
        return vecDot(dir, condition.m_dir) < 0;
      case 8:
        return vecsAreParallel(dir, condition.m_dir) != 0;
      default:
        return true;
    }
  });
}
