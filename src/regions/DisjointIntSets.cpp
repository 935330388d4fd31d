/*
 * Keeps sets as trees of indexes, where each index points towards its king and a king to itself.
 * makeUnion takes values and turns them into indexes, joins two trees by rank and notes that a set
 * was made; getAllSets then gathers the values under their kings.
 */
#include "regions/DisjointIntSets.h"

#include <limits>
#include <numeric>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "DisjointSets";

DisjointIntSets::DisjointIntSets(int numValues) {
  init(numValues, "Invalid input for DisjointIntSets constructor: numValues == 0.");
}

DisjointIntSets::DisjointIntSets(int minVal, int maxVal) : m_minVal(minVal) {
  // Counted in 64 bits, since a range over all of int has 4294967296 values. Such a count is
  // reported and leaves no values at all.
  init(std::int64_t(maxVal) - minVal + 1, "Invalid input for DisjointIntSets constructor: maxVal <= minVal.");
}

void DisjointIntSets::init(std::int64_t count, char const* complaint) {
  if (count < 0 || count > std::numeric_limits<int>::max()) {
    A_WARN(8, "%s", complaint);
    count = 0;
  }
  m_num = static_cast<int>(count);
  m_nonEmpty.resize(m_num);
  m_ranks.resize(m_num);
  m_parent.resize(m_num);
  std::iota(m_parent.begin(), m_parent.end(), 0);
}

int DisjointIntSets::toIndex(int value) const {
  std::int64_t const index = std::int64_t(value) - m_minVal;
  return index >= 0 && index < m_num ? static_cast<int>(index) : -1;
}

// On its way up it points each index it visits at its grandparent, which shortens later walks
// without changing the king. In the chain 0, 1, 2, 3 a search from 0 makes 0 point to 2 and ends
// at 3.
int DisjointIntSets::findKing(int index) {
  if (index < 0 || index >= m_num) {
    A_WARN(8, "Invalid input for DisjointIntSets::findKing().");
    return -1;
  }
  while (m_parent[index] != index) index = m_parent[index] = m_parent[m_parent[index]];
  return index;
}

void DisjointIntSets::makeUnion(int x, int y) {
  int const indexX = toIndex(x), indexY = toIndex(y);
  if (indexX < 0 || indexY < 0) {
    A_WARN(8, "Invalid input for DisjointIntSets::makeUnion().");
    return;
  }
  m_madeUnion = true;
  int loser = findKing(indexX), king = findKing(indexY);
  if (x == y) m_nonEmpty[king] = true;
  if (loser == king) return;
  // The tree of lower rank goes under the other, which keeps the walks short. Rank grows on a tie
  // alone.
  if (m_ranks[loser] > m_ranks[king]) std::swap(loser, king);
  if (m_ranks[loser] == m_ranks[king]) ++m_ranks[king];
  m_parent[loser] = king;
  m_nonEmpty[king] = true;
}

void DisjointIntSets::getAllSets(OwnerArr<crs::Set<int>>& out, int mode) {
  out.clear();
  OwnerArr<crs::Set<int>> byKing;
  byKing.resize(m_num);
  for (int i = 0; m_madeUnion && i < m_num; ++i) {
    int const king = findKing(i);
    if (mode == UnionSetsOnly && !m_nonEmpty[king]) continue;
    if (!byKing[king]) byKing.set(king, new crs::Set<int>);
    // Values come in ascending order, so the end is the right place for each.
    byKing[king]->insert(byKing[king]->end(), m_minVal + i);
  }
  if (mode == ByKing) return out.swap(byKing);
  for (int i = 0; i < m_num; ++i)
    if (byKing[i]) out.append(byKing.release(i));
}
