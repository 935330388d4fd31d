// Stored objects after damage that their checksum doesn't show.
#pragma once

#include <gtest/gtest.h>

#include "DamagedInput.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/objects/Crc32.h"

inline void correctSum(std::vector<uint8_t>& bytes) {
  uint32_t const sum = crc32(bytes.data(), bytes.size() - sizeof(sum));
  std::memcpy(&bytes[bytes.size() - sizeof(sum)], &sum, sizeof(sum));
}

inline std::vector<uint8_t> damageStored(std::vector<uint8_t> const& stored, InputDamager& damage) {
  std::string const damaged = damage(std::string(stored.begin(), stored.end() - sizeof(uint32_t)));
  std::vector<uint8_t> bytes(damaged.begin(), damaged.end());
  bytes.resize(bytes.size() + sizeof(uint32_t));
  correctSum(bytes);
  return bytes;
}

// Damages the stored object again and again, and hands over each that is still read.
template <class T, class Judge>
void judgeDamaged(T const& object, Judge judge) {
  std::vector<uint8_t> stored;
  ASSERT_EQ(storeObject(&object, T::s_GetARunTimeClass(), &stored), ERR_SUCCESS);
  InputDamager damage;
  int const numDamaged = getNumDamagedInputs();
  int numRead = 0;
  for (int i = 0; i < numDamaged; ++i) {
    DbgReportCapture const reports;
    void* loaded = nullptr;
    if (loadObject(damageStored(stored, damage), T::s_GetARunTimeClass(), &loaded)) continue;
    ++numRead;
    judge(*Owner<T>(static_cast<T*>(loaded)));
  }
  EXPECT_GT(numRead, numDamaged / 100);  // the archive's own checks were not all that stopped them
}
