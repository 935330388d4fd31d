#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The usual checksum of files: reflected polynomial 0xEDB88320. It takes eight bytes a step: one by one they would take as
// long as all the rest of loading.
inline uint32_t crc32(uint8_t const* bytes, size_t count) {
  constexpr int STEP = 8;
  // Table k has the checksum of a byte with k zeros behind it.
  static constexpr auto TABLES = [] {
    std::array<std::array<uint32_t, 256>, STEP> tables{};
    for (uint32_t i = 0; i < 256; ++i) {
      uint32_t value = i;
      for (int k = 0; k < STEP; ++k) {
        for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xEDB88320u : value >> 1;
        tables[k][i] = value;
      }
    }
    return tables;
  }();
  uint32_t crc = ~0u;
  for (; count >= STEP; bytes += STEP, count -= STEP) {
    uint32_t next = 0;
    for (int i = 0; i < STEP; ++i) {
      uint8_t const old = i < 4 ? static_cast<uint8_t>(crc >> 8 * i) : 0;
      next ^= TABLES[STEP - 1 - i][bytes[i] ^ old];
    }
    crc = next;
  }
  for (; count > 0; --count) crc = crc >> 8 ^ TABLES[0][(crc ^ *bytes++) & 0xFF];
  return ~crc;
}
