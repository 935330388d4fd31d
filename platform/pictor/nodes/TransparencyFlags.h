// Two more bits of the node flag word, beside those of GInfo.h. Faces carry them for drawing.
#pragma once

#include <cstdint>

enum : uint32_t { GF_TRANSPARENT_SURFACE = 0x20000000, GF_TRANSPARENT = 0x40000000 };
