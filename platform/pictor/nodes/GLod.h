// Level of detail, packed with what else a drawing pass asks for.
#pragma once

#include <cmath>
#include <cstdint>

struct GLod {
  uint32_t word = 0;

  int getLevel() const { return word >> 20 & 0xf; }  // 2^level pixels per model unit
  void adjustForForcedLodSettings() {}
};

class LODManager {
 public:
  // Pixels per model unit at that level.
  static double findLocalToPixelScale(int level) { return std::ldexp(1.0, level); }
};
