// The isolines around a box in the parameters of a surface.
#pragma once

#include <array>

struct SideOfBox {
  int varyingIdx;
  double start, end;  // of the varying parameter
  double value;       // of the other
};

// Counter-clockwise from the low corner.
inline std::array<SideOfBox, 4> getSidesOfBox(double const* low, double const* high) {
  return {{{0, low[0], high[0], low[1]},
           {1, low[1], high[1], high[0]},
           {0, high[0], low[0], high[1]},
           {1, high[1], low[1], low[0]}}};
}
