/*
 * Places a symbol through a counted info that copies of an instance share. Moving an instance
 * first gives it an info of its own, and a walk goes on into the symbol, which is not among the
 * sub-nodes.
 */
#include "pictor/nodes/GInstance.h"

#include "pictor/nodes/GVisitor.h"

A_VALUE_CLASS(InstInfoBase, ADDTable{8, 0, {}})
A_CLASS(GInstance, ADDTable{8, 0, {A_FIELD(GInstance, m_instInfo)}})

DBView const* InstInfoBase::getDBView(int) const { return nullptr; }

GInstance::GInstance(RefPtr<InstInfoBase> info) : m_instInfo(std::move(info)) {}
GInstance::~GInstance() = default;
GNodeType GInstance::getGNodeType() const { return GNT_INSTANCE; }

void GInstance::concatTrf(Trf const& trf) {
  if (!m_instInfo) return;
  // Copies share the info but stand where they are.
  if (m_instInfo->getRefCount() > 1) {
    if (RefPtr<InstInfoBase> own = m_instInfo->makeNew()) {
      // The base fields are carried over one by one, so a field added to InstInfoBase needs a line
      // here too.
      own->m_repIndex = m_instInfo->m_repIndex;
      own->m_trf = m_instInfo->m_trf;
      own->m_hasOverrides = m_instInfo->m_hasOverrides;
      m_instInfo = std::move(own);
    }
  }
  Trf::concatTrf(trf, m_instInfo->m_trf, &m_instInfo->m_trf);
}

void GInstance::traverseSubnodes(GVisitor const& visitor) const {
  if (GNode const* symbol = getSymbolGRep(nullptr)) visitor.traverse(*symbol);
}
