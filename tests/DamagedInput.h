// Stored bytes as a bad disk, a broken transfer or another program may leave them.
#pragma once

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <random>
#include <string>

// DAMAGED_INPUTS=100000 in the environment makes a long run of the short one.
inline int getNumDamagedInputs(int usual = 1000) {
  char const* const wanted = std::getenv("DAMAGED_INPUTS");
  return wanted ? std::atoi(wanted) : usual;
}

// Every call cuts and changes the bytes in other places. The same seed gives the same series.
class InputDamager {
 public:
  explicit InputDamager(unsigned seed = 1) : m_random(seed) {}

  std::string operator()(std::string bytes) {
    for (int changes = 1 + pick(3); changes > 0 && !bytes.empty(); --changes) damage(bytes);
    return bytes;
  }

 private:
  // From 0 to n - 1.
  size_t pick(size_t n) { return m_random() % n; }

  void damage(std::string& bytes) {
    size_t const at = pick(bytes.size());
    size_t const length = 1 + pick(std::min<size_t>(bytes.size() - at, 64));
    switch (pick(8)) {
      case 0:
        return bytes.resize(at);
      case 1:
        bytes.erase(at, length);
        return;
      case 2:
        bytes.insert(pick(bytes.size()), bytes.substr(at, length));
        return;
      case 3:
        bytes[at] ^= char(1 << pick(8));
        return;
      case 4:
        bytes[at] = char(m_random());
        return;
      case 5:
        return overwrite(bytes, at, readWord(bytes, at) + (pick(2) ? 1 : -1));
      case 6: {
        uint32_t const words[] = {0, 1, UINT_MAX, INT_MAX, 1u << 31, INT_MAX / 8, uint32_t(bytes.size())};
        return overwrite(bytes, at, words[pick(std::size(words))]);
      }
      default: {
        using Limits = std::numeric_limits<double>;
        double const numbers[] = {0, -1, 1e300, -1e300, Limits::denorm_min(), Limits::infinity(), Limits::quiet_NaN()};
        return overwrite(bytes, at, numbers[pick(std::size(numbers))]);
      }
    }
  }

  // Stored numbers mostly begin at a multiple of four bytes.
  static size_t getWordStart(size_t at) { return at & ~size_t(3); }
  static uint32_t readWord(std::string const& bytes, size_t at) {
    uint32_t word = 0;
    size_t const start = getWordStart(at);
    std::memcpy(&word, &bytes[start], std::min(sizeof(word), bytes.size() - start));
    return word;
  }
  template <class T>
  static void overwrite(std::string& bytes, size_t at, T value) {
    size_t const start = getWordStart(at);
    std::memcpy(&bytes[start], &value, std::min(sizeof(value), bytes.size() - start));
  }

  std::mt19937 m_random;
};
