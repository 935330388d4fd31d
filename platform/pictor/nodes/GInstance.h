// A symbol shown at a place of its own.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/containers/Counted.h"
#include "pictor/nodes/GNode.h"

// What the host knows of an instance. Copies of the instance share it.
class InstInfoBase : public Counted {
 public:
  int m_repIndex = -1;  // of a symbol made by a hidden-line run
  Trf m_trf;
  bool m_hasOverrides = false;

  virtual RefPtr<InstInfoBase> makeNew() const = 0;       // another one like this
  virtual GNode* getSymbolGRep(DBView const*) const = 0;  // null: none
  virtual ElementId getSymbolId() const = 0;
  virtual DBView const* getDBView(int) const;
  static ARuntimeClass const* s_GetARunTimeClass();
};

class GInstance : public GNode {
  A_RUNTIME(GInstance, GNode)

  explicit GInstance(RefPtr<InstInfoBase> info = {});
  ~GInstance() override;
  GNodeType getGNodeType() const override;
  void traverseSubnodes(GVisitor const& visitor) const override;  // the symbol

  GNode* getSymbolGRep(DBView const* view) const { return m_instInfo ? m_instInfo->getSymbolGRep(view) : nullptr; }
  ElementId getSymbolId() const { return m_instInfo ? m_instInfo->getSymbolId() : ElementId(); }
  Trf getTrf() const { return m_instInfo ? m_instInfo->m_trf : Trf(); }
  void concatTrf(Trf const& trf);  // after the own one; copies of the instance stay where they are
  bool hasOverrides() const { return m_instInfo && m_instInfo->m_hasOverrides; }
  RefPtr<InstInfoBase> const& getInstanceInfo() const { return m_instInfo; }

 private:
  RefPtr<InstInfoBase> m_instInfo;
};
