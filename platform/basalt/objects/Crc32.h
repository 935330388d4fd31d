#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The usual checksum of files: reflected polynomial 0xEDB88320.
inline uint32_t crc32(uint8_t const* bytes, size_t count) {
  static constexpr auto TABLE = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t i = 0; i < 256; ++i) {
      uint32_t value = i;
      for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xEDB88320u : value >> 1;
      table[i] = value;
    }
    return table;
  }();
  uint32_t crc = ~0u;
  for (size_t i = 0; i < count; ++i) crc = crc >> 8 ^ TABLE[(crc ^ bytes[i]) & 0xFF];
  return ~crc;
}
