#include "builders/brep/BRepBuilderGNodeIdCorrespondence.h"
#include "gensrc/PublicCall.h"

BRepBuilderGeometryId BRepBuilderGeometryId::invalidGeometryId() {
  return PublicCall().translate([] { return invalidGeometryId_(); });
}

void BRepBuilderGNodeIdCorrespondence::associate(BRepBuilderGeometryId id, GNode* node) {
  PublicCall().checkNotNull(node, "node");
  associate_(id, node);
}

BRepBuilderGeometryId BRepBuilderGNodeIdCorrespondence::find(GNode const* node) const {
  PublicCall().checkNotNull(node, "node");
  return find_(node);
}
