// Strings, host identifiers and enumeration names.
#pragma once

#include "basalt/system/AString.h"
#include "basalt/system/ElementId.h"

namespace Enum {

// The name of a public enumeration's value; null: no such value. Specialised where the enumeration is declared.
template <class E>
char const* getNameAsConstChar(E value);

}
