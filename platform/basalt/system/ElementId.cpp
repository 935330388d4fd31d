#include "basalt/system/ElementId.h"

#include <tuple>

#include "basalt/Objects.h"

A_VALUE_CLASS(ElementId, ADDTable{4, 0, {A_FIELD(ElementId, m_id)}})

bool ElementIdIntPair::operator<(ElementIdIntPair const& o) const {
  return std::tie(m_id.m_id, m_int) < std::tie(o.m_id.m_id, o.m_int);
}

HostOrLinkElementId::HostOrLinkElementId() = default;

HostOrLinkElementId::HostOrLinkElementId(ElementId link, ElementId element)
    : m_elementId(link == -1 ? element : link), m_foreignRef{link == -1 ? -1 : element.m_id} {}

bool HostOrLinkElementId::operator<(HostOrLinkElementId const& o) const {
  return std::tie(m_elementId.m_id, m_foreignRef.m_id) < std::tie(o.m_elementId.m_id, o.m_foreignRef.m_id);
}

bool HostOrLinkElementId::operator==(HostOrLinkElementId const& o) const {
  return m_elementId == o.m_elementId && m_foreignRef.m_id == o.m_foreignRef.m_id;
}
