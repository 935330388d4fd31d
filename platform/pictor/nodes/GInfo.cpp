/*
 * Copies tag, flags and style between nodes but leaves the cached box behind, since that box
 * belongs to the geometry of one node.
 */
#include "pictor/nodes/GInfo.h"

#include "pictor/nodes/GNode.h"

A_VALUE_CLASS(GInfo, ADDTable{8, 0, {A_FIELD(GInfo, m_tag), A_FIELD(GInfo, m_flags), A_FIELD(GInfo, m_gStyleId)}})

GInfo::GInfo() = default;

GInfo::GInfo(GInfo const& o) : m_tag(o.m_tag), m_flags(o.m_flags), m_gStyleId(o.m_gStyleId) {}

GInfo& GInfo::operator=(GInfo const& o) {
  assign(o);
  return *this;
}

void GInfo::assign(GInfo const& o) {
  m_tag = o.m_tag;
  m_flags = o.m_flags;
  m_gStyleId = o.m_gStyleId;
  clearBBoxInControlId();
}

void GInfo::clearBBoxInControlId() { m_box.reset(); }

bool GInfo::getBoundingBox(GNode const& node, Outline* out) {
  Outline const* box = node.m_info.m_box.get();
  // Without a cached box the output stays untouched.
  if (box && out) *out = *box;
  return box != nullptr;
}
