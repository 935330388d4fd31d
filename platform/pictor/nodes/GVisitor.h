// Visitors over node trees.
#pragma once

#include "pictor/nodes/GNode.h"

class GVisitor {
 public:
  GVisitor();
  GVisitor(GVisitor const& parent,
           GNode const& node);  // root: no node, depth 0xFFFFFFFF; nested: parent's depth + 1 (so 0 first)
  virtual void traverse(
      GNode const& node) const = 0;  // slot 0: enter a node; called by traverseSubnodes for each child
  virtual void directTraverse(GNode const& node) const = 0;  // slot 1: the node's action on this visitor itself
  virtual ~GVisitor();                                       // slot 2
  virtual DBView const* getDBView() const;                   // slot 3; null
  virtual bool isExcluded(
      GNode const& node) const;  // slot 4; ALWAYS false here: the re-tagging visitor must reach hidden edges
  GNode const* m_pNode;
  uint32_t m_depth;
};
class GVisitorActionMap {
 public:
  using Action = void (*)(GVisitor& visitor, GNode& node, GNodeType type);
  explicit GVisitorActionMap(
      void (*fill)(GVisitorActionMap& map));  // all entries: walk on into the children; then fill runs once
  void set(GNodeType type, Action a);
  template <auto Visit>
  void set(GNodeType type);  // map.set<&GTagomizer::visitGFace>(GNT_FACE): a member of one argument, N& or N const&
  void run(GVisitor const& visitor, GNode const& node) const;  // the entry of node.getGNodeType()
 private:
  Action m_actions[GNT_COUNT];
};
class ModelGNodeSetter : public GVisitor {  // writes m_pModelNode into every node it reaches
 public:
  explicit ModelGNodeSetter(GNode const* model);  // null: the node on which traverse is first called is the model
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
};
