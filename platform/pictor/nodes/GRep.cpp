/*
 * Ties a group of nodes to an element of the host, copies its header without the children, and
 * finds its body among the direct ones.
 */
#include "pictor/nodes/GRep.h"

#include "pictor/nodes/brep/GFace.h"

A_CLASS(GRep, ADDTable{8, 0, {A_FIELD(GRep, m_elementId), A_FIELD(GRep, m_objectType), A_FIELD(GRep, m_repFlags)}})
A_CLASS(GElement, ADDTable{8, 0, {}})

GRep::GRep() = default;
GRep::GRep(GRep const& o)
    : GGroup(o), m_repFlags(o.m_repFlags), m_elementId(o.m_elementId), m_objectType(o.m_objectType) {}
GNodeType GRep::getGNodeType() const { return GNT_REP; }

Owner<GRep> GRep::copy() const {
  // Created through the runtime class, so a GElement yields a GElement. Fields that a derived
  // class adds are not copied here; it has to override this.
  Owner<GRep> out(static_cast<GRep*>(getRuntimeClass()->createObject()));
  if (!out) return out;
  out->assignGInfo(*this);
  out->m_repFlags = m_repFlags;
  out->m_elementId = m_elementId;
  out->m_objectType = m_objectType;
  return out;
}

GBRep* GRep::getGeometry() const {
  // Bodies inside nested groups are not found.
  for (int i = 0; i < m_nodes.size(); ++i)
    if (GNode* node = m_nodes[i]; node && node->isKindOf(GBRep::s_GetARunTimeClass())) return static_cast<GBRep*>(node);
  return nullptr;
}

bool GRep::getBBox(Outline* out) const { return GInfo::getBoundingBox(*this, out); }

GElement::GElement() = default;
GNodeType GElement::getGNodeType() const { return GNT_ELEMENT; }
