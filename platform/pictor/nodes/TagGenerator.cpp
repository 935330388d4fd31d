/*
 * Counts up in one atomic counter that callers share, starting from 1.
 */
#include "pictor/nodes/TagGenerator.h"

#include <atomic>

int TagGenerator::genNextTagId() {
  static std::atomic<int> last{0};
  return ++last;
}
