// The order of faces or edges by their tags.
#pragma once

#include <algorithm>

// Pointers to nodes. Those with one tag, or without any, keep their order.
template <class Iterator>
void sortByTag(Iterator begin, Iterator end) {
  std::stable_sort(begin, end, [](auto const* a, auto const* b) { return a->getTag() < b->getTag(); });
}
