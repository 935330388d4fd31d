// The representation of one element of the host.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/nodes/GGroup.h"

class GRep : public GGroup {
  A_RUNTIME(GRep, GGroup)

  enum : uint32_t { RF_EXTENSIBLE = 0x2 };  // the host may add curves, the symbol may be cached
  uint32_t m_repFlags = 0;

  GRep();
  GNodeType getGNodeType() const override;
  // Of the same class and with the same fields, but without sub-nodes; copyObject takes them along.
  virtual Owner<GRep> copy() const;
  GBRep* getGeometry() const;        // the first direct sub-node that is a body
  bool getBBox(Outline* out) const;  // the stored box; false when there is none

  ElementId getElementId() const { return m_elementId; }
  void setElementId(ElementId id) { m_elementId = id; }
  int getObjectType() const { return m_objectType; }
  void setObjectType(int type) { m_objectType = type; }

 protected:
  GRep(GRep const& o);

  ElementId m_elementId;
  int32_t m_objectType = 0;  // 2: rays pass through
};

class GElement : public GRep {
  A_RUNTIME(GElement, GRep)

  GElement();
  GNodeType getGNodeType() const override;
};
