/*
 * Moves an iterator through the sorted history entries of a generator and stops only at those that
 * are wanted. The constructor jumps to the first key that could fit the pattern, and from there
 * skipUnwanted checks each entry with match and, if nodes are asked for, with findNode. The order
 * of the keys lets a walk end early. The templates are instantiated at the end for faces, edges
 * and curves; another kind needs its line there.
 */
#include "history/HistTableIters.h"

#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

constexpr int ANY = INT_MIN;  // comes before every number that it stands for

template <class Hist>
static Hist makePattern(Hist pattern, bool exact) {
  for (int i = 0; i < Hist::SIZE && !exact; ++i)
    if (pattern.getKeys()[i] == -1) pattern.getKeys()[i] = ANY;
  return pattern;
}

template <class Entry, class Node>
HistTableIterBase<Entry, Node>::HistTableIterBase(GeomGenerator const& generator, Wanted wanted, Hist const* pattern,
                                                  bool exact)
    : m_pGenerator(&generator), m_wanted(wanted), m_exact(exact), m_at(generator.getTable<Entry>().begin()) {
  if (pattern) {
    m_pattern = makePattern(*pattern, exact);
    m_at = generator.getTable<Entry>().lowerBound(Entry(-1, *m_pattern));
  }
  skipUnwanted();
}

template <class Entry, class Node>
HistTableIterBase<Entry, Node>& HistTableIterBase<Entry, Node>::operator++() {
  ++m_at;
  skipUnwanted();
  return *this;
}

template <class Entry, class Node>
void HistTableIterBase<Entry, Node>::skipUnwanted() {
  for (; !m_at.isDone(); ++m_at) {
    Match const result = match();
    if (result == IS_BEYOND) {
      m_at = m_pGenerator->getTable<Entry>().end();
      return;
    }
    // The `continue` runs the ++m_at of the loop, here and below.
    if (result == DIFFERS) continue;
    if (m_wanted == ENTRIES) return;
    m_pNode = findNode();
    if (!m_pNode) continue;
    if constexpr (requires { m_pNode->isActive(); }) {
      if (m_wanted == ACTIVE_NODES && !m_pNode->isActive()) continue;
    }
    return;
  }
}

// The walk began at the first key that doesn't come before the pattern. Up to the first wildcard the keys only grow.
template <class Entry, class Node>
auto HistTableIterBase<Entry, Node>::match() const -> Match {
  if (!m_pattern) return FITS;
  int const* const wanted = m_pattern->getKeys();
  int const* const keys = getHist().getKeys();
  // With the pattern 2, -1, 5, -1, the keys 2, 3, 4, 0 only differ, as 2, 4, 5, 0 may follow, but
  // a first key of 3 ends the walk. A wildcard in front means that the whole table is walked.
  Match onDifference = IS_BEYOND;
  for (int i = 0; i < Hist::SIZE; ++i) {
    if (wanted[i] == ANY && !m_exact)
      onDifference = DIFFERS;
    else if (wanted[i] != keys[i])
      return onDifference;
  }
  return FITS;
}

template <class Entry, class Node>
Node const* HistTableIterBase<Entry, Node>::findNode() const {
  // Null if the tag has no node or one of another kind.
  return dynamic_cast<Node const*>(m_pGenerator->getGeomFromId(getId()));
}

template class HistTableIterBase<FaceHistEntry, Face>;
template class HistTableIterBase<EdgeHistEntry, Edge>;
template class HistTableIterBase<CurveHistEntry, GNode>;
