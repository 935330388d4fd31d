#include "surfaces/SurfaceTypeName.h"

char const* getSurfTypeStr(SurfaceType type) {
  static constexpr char const* names[] = {"Unknown",     "Plane",         "CylSurf",
                                          "ConeSurf",    "SurfRev",       "RuledSurf",
                                          "HermiteSurf", "SharedSurface", "TempImportNurbsSurf",
                                          "OffsetSurf"};
  return names[type >= SURF_TYPE_PLANE && type <= SURF_TYPE_OFFSETSURF ? type : SURF_TYPE_BASE];
}
