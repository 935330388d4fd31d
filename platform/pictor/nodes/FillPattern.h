// Hatching patterns, which the host keeps in a table.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Text.h"

// One family of parallel lines in the plane of a filling, in model units.
struct FillGrid {
  double angle = 0;
  double origin[2] = {0, 0};
  double spacing = 0, shift = 0;  // from line to line: across, and along for the dashes
  Arr<double> dashes;             // lengths drawn and left out, in turn; empty: solid lines
  static ARuntimeClass const* s_GetARunTimeClass();
};

class FillPattern {
 public:
  Arr<FillGrid> m_grids;
};

class FillPatternTableInterface {
 public:
  virtual ~FillPatternTableInterface() = default;
  virtual FillPattern const* getFillPattern(ElementId id) const = 0;  // null when unknown
};
