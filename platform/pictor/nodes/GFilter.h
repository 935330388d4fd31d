// Nodes that are shown only in some views.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/nodes/GGroup.h"

// A rule about the view direction and a stored one. Comparison 0: at right angles; 6: against each other; 8: parallel.
struct GFilterCondition {
  int32_t m_type = 0, m_comparison = 0;
  XYZ m_dir;
  static ARuntimeClass const* s_GetARunTimeClass();
};

class GFilter : public GGroup {
  A_RUNTIME(GFilter, GGroup)
  using Condition = GFilterCondition;

  GFilter();
  GNodeType getGNodeType() const override;
  void addDirectionCondition(int type, int comparison, double const dir[3]);
  void assignGConditions(GFilter const& from);
  void transformConditions(Trf const& trf);
  // Whether all conditions hold. One that can't be judged, for want of a direction or of its rule, does.
  bool isGoodView(GFilterTestData const& view) const;

 private:
  Arr<Condition> m_conditions;
};
