// Classes that files may know by another name than their own.
#pragma once

#include "basalt/Objects.h"

// From its construction on, `ARuntimeClass::find` answers the class by this name, too.
struct SecondClassName {
  SecondClassName(ARuntimeClass::Getter getter, char const* name);
};
