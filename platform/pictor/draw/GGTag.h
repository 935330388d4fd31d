// Annotations that stand in front of the model.
#pragma once

#include "pictor/nodes/GGroup.h"

class GGTag : public GGroup {
  A_RUNTIME(GGTag, GGroup)

  GGTag();
  explicit GGTag(double const anchor[3], bool checkVisibility = true);
  GNodeType getGNodeType() const override;
  void getAnchor(double p[3]) const { std::copy_n(&m_anchor.x, 3, p); }
  bool shouldCheckVisibility() const { return m_checkVisibility; }  // hidden together with its anchor

 private:
  XYZ m_anchor;
  bool m_checkVisibility = true;
};
using GTag = GGTag;
