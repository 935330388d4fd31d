#include "topology/edges/EdgeSplitArrays.h"

EdgeSplitArrays& getThreadLocalArraysForEdgeSplit() {
  static thread_local EdgeSplitArrays arrays;
  return arrays;
}
