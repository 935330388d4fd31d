/*
 * Walks a node tree with a visitor that acts on instances alone. The visitors made for nested
 * nodes share one counter through a pointer.
 */
#include "VHLR/quadtree/objects/GInstanceCounter.h"

static GVisitorActionMap const& getActions() {
  static GVisitorActionMap const actions(
      [](GVisitorActionMap& map) { map.set<&GInstanceCounter::visitGInstance>(GNT_INSTANCE); });
  return actions;
}

void GInstanceCounter::traverse(GNode const& node) const {
  // An excluded node is skipped with everything below it.
  if (!isExcluded(node)) getActions().run(GInstanceCounter(*this, node), node);
}

void GInstanceCounter::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) getActions().run(*this, node);
}

void GInstanceCounter::visitGInstance(GInstance const& instance) {
  // Counted before descending, so nested instances add to the same number.
  ++*m_count;
  instance.traverseSubnodes(*this);
}

int countInstanceNodes(GNode const& node) {
  int count = 0;
  GInstanceCounter(&count).traverse(node);
  return count;
}
