// A surface seen as one of the kinds.
#pragma once

#include "surfaces/Surface.h"

// Null for a surface of another kind.
template <class Kind>
Kind const* surfaceCast(Surface const* surface) {
  return surface && surface->isKindOf(Kind::s_GetARunTimeClass()) ? static_cast<Kind const*>(surface) : nullptr;
}
