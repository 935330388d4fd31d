// The history types in words.
#pragma once

#include <array>

#include "history/HistTypes.h"

// Each table is indexed by the type and has null behind its last name.
struct HistTypeNames {
  static std::array<char const*, BrepBuilderFace + 2> const FaceNames;
  static std::array<char const*, BrepBuilderEdge + 2> const EdgeNames;
  static std::array<char const*, LevelLandingTreadContourForCutter + 2> const CurveNames;
};
