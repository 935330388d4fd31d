// Where two states of a model differ.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/Outline.h"

// A set of boxes, or all of space.
class RegionOfChange {
 public:
  void makeInfinite();
  void clear();
  // An empty box: ERR_BAD_ARGUMENTS.
  Err addOutline(Outline const& box);

  bool isInfinite() const { return m_isInfinite; }
  Arr<Outline> const& getOutlines() const { return m_outlines; }

 private:
  bool m_isInfinite = false;
  Arr<Outline> m_outlines;
};
