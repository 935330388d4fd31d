// Bits of the node flag word that mean something to the host alone: set and copied here, never asked.
#pragma once

#include <cstdint>

inline constexpr uint32_t GF_CARRIED_9 = 0x200, GF_CARRIED_10 = 0x400, GF_CARRIED_27 = 0x8000000;
