// Four numbers as a key.
#pragma once

#include <compare>

// Ordered by the first number that differs.
struct IntQuadro {
  int m_values[4] = {};

  auto operator<=>(IntQuadro const& o) const = default;
};
