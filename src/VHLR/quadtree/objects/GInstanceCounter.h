// Counts the instances under a node, also those inside of others.
#pragma once

#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GVisitor.h"

class GInstanceCounter : public GVisitor {
 public:
  explicit GInstanceCounter(int* count) : m_count(count) {}
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  void visitGInstance(GInstance const& instance);

 private:
  GInstanceCounter(GInstanceCounter const& parent, GNode const& node)
      : GVisitor(parent, node), m_count(parent.m_count) {}

  int* m_count;
};

int countInstanceNodes(GNode const& node);  // the node itself counts too
