#include "pictor/nodes/GInstance.h"

#include "pictor/nodes/GVisitor.h"

A_VALUE_CLASS(InstInfoBase, ADDTable{8, 0, {}})
A_CLASS(GInstance, ADDTable{8, 0, {A_FIELD(GInstance, m_instInfo)}})

DBView const* InstInfoBase::getDBView(int) const { return nullptr; }

GInstance::GInstance(RefPtr<InstInfoBase> info) : m_instInfo(std::move(info)) {}
GInstance::~GInstance() = default;
GNodeType GInstance::getGNodeType() const { return GNT_INSTANCE; }

void GInstance::traverseSubnodes(GVisitor const& visitor) const {
  if (GNode const* symbol = getSymbolGRep(nullptr)) visitor.traverse(*symbol);
}
