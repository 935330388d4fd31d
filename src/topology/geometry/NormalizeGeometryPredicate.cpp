#include "topology/geometry/NormalizeGeometryPredicate.h"

#include <functional>

#include "pictor/nodes/TagOf.h"
#include "pictor/nodes/brep/GEdgeLoop.h"

int NormalizeGeometryPredicate::getKey(GNode const* node) const {
  if (m_sortsEdgeLoops && node) {
    GEdgeBase const* const first = static_cast<GEdgeLoop const*>(node)->m_pNext;
    node = first && !first->isLoop() ? first : nullptr;
  }
  return tagOf(node);
}

bool NormalizeGeometryPredicate::operator()(GNode const* a, GNode const* b) const {
  int const keyA = getKey(a), keyB = getKey(b);
  if (keyA == keyB) return std::less<GNode const*>()(a, b);
  // Untagged nodes come last: as unsigned numbers their keys are the greatest.
  return unsigned(keyA) < unsigned(keyB);
}
