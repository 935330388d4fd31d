#include "booleans/faceBooleans/FaceBooleanType.h"

namespace Enum {

template <>
char const* getNameAsConstChar(FaceBooleanType value) {
  switch (value) {
    case FbtUnion:
      return "FbtUnion";
    case FbtDifference:
      return "FbtDifference";
    case FbtIntersect:
      return "FbtIntersect";
    case FbtSplit:
      return "FbtSplit";
  }
  return nullptr;
}

}

AString getFaceBooleanTypeName(FaceBooleanType type) { return Enum::getNameAsConstChar(type); }
