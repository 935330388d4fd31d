// Level of detail, packed with what else a drawing pass asks for.
#pragma once

#include <cmath>
#include <cstdint>

class GView;

struct GLod {
  enum : uint32_t {
    LOD_PUSHED_SILHOUETTES = 1,
    LOD_DRAWING = 1 << 2,
    LOD_TRIANGLES = 1 << 17,
    LOD_ALWAYS = 1 << 24 | 1 << 28,
    LOD_PAPER_SPACE = 1 << 25,
    LOD_FINER_THAN_DEFAULT = 1 << 26,
    LOD_EXPORT = 1 << 27
  };
  uint32_t word = 0;

  int getLevel() const { return word >> 20 & 0xf; }  // 2^level pixels per model unit
  bool isForPaper() const;                           // nobody will look closer than the level tells
  void adjustForForcedLodSettings() {}
};

class LODManager {
 public:
  static int getMaxLod() { return 15; }
  static int getDefaultFaceLod() { return 4; }
  // The least level that has a pixel for each dot of the view.
  static int findLod(GView const* view, double dpi);
  // Pixels per model unit at that level.
  static double findLocalToPixelScale(int level) { return std::ldexp(1.0, level); }
  // How far lines and facets may be off.
  static double findChordTol(GLod const& lod);
  static double findFacetTol(GLod const& lod);
};
