// Sorting with comparisons that are no strict order.
#pragma once

#include <iterator>
#include <utility>
#include <vector>

// A comparison with a tolerance can find a before b, b before c and c before a; std::sort then leaves the range.
// This sort never does, keeps what compares equal in its order, and gives one input always the same result.
template <class Iterator, class Less>
void stableInsertionSort(Iterator first, Iterator last, Less less) {
  using Value = typename std::iterator_traits<Iterator>::value_type;
  if (last - first > 64) {
    Iterator const middle = first + (last - first) / 2;
    stableInsertionSort(first, middle, less);
    stableInsertionSort(middle, last, less);

    std::vector<Value> lower(std::make_move_iterator(first), std::make_move_iterator(middle));
    auto fromLower = lower.begin();
    for (Iterator fromUpper = middle; fromLower != lower.end() && fromUpper != last; ++first)
      *first = std::move(less(*fromUpper, *fromLower) ? *fromUpper++ : *fromLower++);
    std::move(fromLower, lower.end(), first);
    return;
  }
  for (Iterator next = first; next != last; ++next) {
    Value value = std::move(*next);
    Iterator hole = next;
    for (; hole != first && less(value, *(hole - 1)); --hole) *hole = std::move(*(hole - 1));
    *hole = std::move(value);
  }
}
