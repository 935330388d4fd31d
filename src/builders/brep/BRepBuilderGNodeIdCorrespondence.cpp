#include "builders/brep/BRepBuilderGNodeIdCorrespondence.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "pictor/nodes/GNode.h"

static char const A_SOURCE[] = "BRepBuilderGNodeIdCorrespondence";

void BRepBuilderGNodeIdCorrespondence::associate_(BRepBuilderGeometryId id, GNode* node) {
  auto const ofNode = m_nodeToIdMap.find(node);
  auto const ofId = m_idToNodeMap.find(id);
  bool const isNodeFree = ofNode == m_nodeToIdMap.end();
  bool const isIdFree = ofId == m_idToNodeMap.end();
  if (isNodeFree && isIdFree) {
    m_nodeToIdMap.emplace(node, id);
    m_idToNodeMap.emplace(id, Node{node, node->getRuntimeClass()});
  } else if (isNodeFree || isIdFree || ofNode->second != id || ofId->second.m_pNode != node) {
    throw ArgumentException(getImplementationId(A_SOURCE), "node", "The given node is already in the map.");
  }
}

BRepBuilderGeometryId BRepBuilderGNodeIdCorrespondence::find_(GNode const* node) const {
  auto const entry = m_nodeToIdMap.find(node);
  return entry == m_nodeToIdMap.end() ? BRepBuilderGeometryId() : entry->second;
}

GNode* BRepBuilderGNodeIdCorrespondence::findNode(BRepBuilderGeometryId id) const {
  auto const entry = m_idToNodeMap.find(id);
  return entry == m_idToNodeMap.end() ? nullptr : entry->second.m_pNode;
}

ARuntimeClass const* BRepBuilderGNodeIdCorrespondence::findKind(BRepBuilderGeometryId id) const {
  auto const entry = m_idToNodeMap.find(id);
  return entry == m_idToNodeMap.end() ? nullptr : entry->second.m_pKind;
}

void BRepBuilderGNodeIdCorrespondence::forgetNode(GNode const* node) {
  auto const entry = m_nodeToIdMap.find(node);
  if (entry == m_nodeToIdMap.end()) return;
  m_idToNodeMap.at(entry->second).m_pNode = nullptr;
  m_nodeToIdMap.erase(entry);
}

void BRepBuilderGNodeIdCorrespondence::forgetAllNodes() {
  m_nodeToIdMap.clear();
  for (auto& [id, node] : m_idToNodeMap) node.m_pNode = nullptr;
}
