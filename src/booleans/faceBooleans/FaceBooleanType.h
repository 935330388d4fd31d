// What a Boolean of faces computes.
#pragma once

#include "basalt/Text.h"

enum FaceBooleanType : int {
  FbtUnion = 0,
  FbtDifference = 1,  // the first face without the second
  FbtIntersect = 2,
  FbtSplit = 3,  // the first geometry, split where the second overlaps it
};

// Empty for any other value.
AString getFaceBooleanTypeName(FaceBooleanType type);

namespace Enum {

template <>
char const* getNameAsConstChar(FaceBooleanType value);

}
