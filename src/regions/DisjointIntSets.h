// Integers of a range, united into sets.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"

// Each set has a king that stands for it. Bad input is reported and changes nothing.
class DisjointIntSets {
 public:
  explicit DisjointIntSets(int numValues);  // from 0
  DisjointIntSets(int minVal, int maxVal);

  // Takes and gives an index: the value less the lowest one. -1 for none of them.
  int findKing(int index);
  // Of two sets of one rank, the second one's king reigns on. A value united with itself counts as a set that was made.
  void makeUnion(int x, int y);

  enum SetsToGet {
    AllSets = 0,
    UnionSetsOnly = 1,  // without values that nothing was done with
    ByKing = 2          // one entry for each index, null unless it is a king's
  };
  // By ascending kings. Before the first union there are none, not even sets of one value.
  void getAllSets(OwnerArr<crs::Set<int>>& out, int mode);

 private:
  void init(std::int64_t count, char const* complaint);
  int toIndex(int value) const;  // -1: outside

  bool m_madeUnion = false;
  int m_num = 0, m_minVal = 0;
  Arr<bool> m_nonEmpty;  // kings of sets that were made
  Arr<int> m_parent;     // a king's is itself
  Arr<int> m_ranks;
};
