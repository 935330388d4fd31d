// Groups of nodes; with this header come the other small nodes of the tree.
#pragma once

#include "pictor/nodes/GNode.h"

// Owns its sub-nodes.
class GGroup : public GNode {
  A_RUNTIME(GGroup, GNode)

  GGroup();
  ~GGroup() override;
  GNodeType getGNodeType() const override;
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;

  void attachSubNode(GNode* node, int index = -1);  // before the entry of that index; -1: at the end
  void attachSubNodes(Arr<GNode*> const& nodes);
  void attachSubNodes(OwnerArr<GNode>& nodes);  // empties the argument
  GNode* detachSubNode(GNode* node);            // now the caller's; null: not a direct sub-node
  // Puts the node in the place of the old one, which is now the caller's. False: old not found, node not taken.
  bool replaceSubNode(GNode* old, GNode* node);
  void deleteSubNodes();

 protected:
  GGroup(GGroup const& o);  // no sub-nodes

 private:
  int findSubNode(GNode const* node) const;

 protected:
  OwnerArr<GNode> m_nodes;
};

#include "pictor/nodes/GCurveDisplayOffset.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GRep.h"
