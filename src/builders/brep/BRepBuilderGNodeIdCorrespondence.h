// Which face, loop or edge each id of a builder stands for.
#pragma once

#include "basalt/Containers.h"
#include "builders/brep/BRepBuilderGeometryId.h"

class ARuntimeClass;
class GNode;

// Doesn't own the nodes. Whoever deletes one or gives it away must have it forgotten: its id then stands for nothing, but
// keeps its kind.
class BRepBuilderGNodeIdCorrespondence {
 public:
  // Throws when the node or the id is already paired with another.
  void associate(BRepBuilderGeometryId id, GNode* node);
  BRepBuilderGeometryId find(GNode const* node) const;  // the invalid id: unknown
  GNode* findNode(BRepBuilderGeometryId id) const;      // null: unknown, or forgotten
  // The node's own class: of a Face, an EdgeLoop or an Edge. Null for an unknown id.
  ARuntimeClass const* findKind(BRepBuilderGeometryId id) const;

  void forgetNode(GNode const* node);  // may be unknown; isn't followed
  void forgetAllNodes();

 private:
  struct Node {
    GNode* m_pNode;
    ARuntimeClass const* m_pKind;
  };

  void associate_(BRepBuilderGeometryId id, GNode* node);
  BRepBuilderGeometryId find_(GNode const* node) const;

  crs::Map<GNode const*, BRepBuilderGeometryId> m_nodeToIdMap;
  crs::Map<BRepBuilderGeometryId, Node> m_idToNodeMap;
};
