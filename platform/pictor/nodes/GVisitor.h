// Visitors over node trees.
#pragma once

#include "pictor/nodes/GNode.h"

// Walks a tree: the nodes call traverse for each of their sub-nodes. Each level has a visitor of its own on the stack,
// made from that of the level above.
class GVisitor {
 public:
  GNode const* m_pNode = nullptr;
  uint32_t m_depth = 0xFFFFFFFF;  // the first nested visitor has depth 0

  GVisitor();
  GVisitor(GVisitor const& parent, GNode const& node);
  virtual void traverse(GNode const& node) const = 0;        // enters a node
  virtual void directTraverse(GNode const& node) const = 0;  // lets a node act on this very visitor
  virtual ~GVisitor();
  virtual DBView const* getDBView() const;
  virtual bool isExcluded(GNode const& node) const;  // here never, not even hidden nodes
};

// What a kind of visitor does with each kind of node: by default, walk on into the sub-nodes.
class GVisitorActionMap {
 public:
  using Action = void (*)(GVisitor& visitor, GNode& node, GNodeType type);

  explicit GVisitorActionMap(void (*fill)(GVisitorActionMap& map));
  void set(GNodeType type, Action action) { m_actions[type] = action; }
  // set<&Painter::visitGFace>(GNT_FACE): a member that takes the node as its own class, constant or not.
  template <auto Visit>
  void set(GNodeType type) {
    set(type, [](GVisitor& visitor, GNode& node, GNodeType) { call(Visit, visitor, node); });
  }
  // Actions change their visitor, and some the nodes: neither may be a constant object.
  void run(GVisitor const& visitor, GNode const& node) const;

 private:
  template <class Result, class Visitor, class Node>
  static void call(Result (Visitor::*visit)(Node&), GVisitor& visitor, GNode& node) {
    (static_cast<Visitor&>(visitor).*visit)(static_cast<Node&>(node));
  }
  template <class Result, class Visitor, class Node>
  static void call(Result (Visitor::*visit)(Node&) const, GVisitor& visitor, GNode& node) {
    (static_cast<Visitor&>(visitor).*visit)(static_cast<Node&>(node));
  }

  Action m_actions[GNT_COUNT];
};

// Tells every node it reaches which model it belongs to.
class ModelGNodeSetter : public GVisitor {
 public:
  explicit ModelGNodeSetter(GNode const* model);  // null: the node at which the walk starts
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;

 private:
  mutable GNode const* m_pModel;
};
