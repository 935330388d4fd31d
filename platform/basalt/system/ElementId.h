// Identifiers of the host's elements, passed through unchanged.
#pragma once

#include <cstdint>

class ARuntimeClass;

// -1 is none. Compares, orders and prints ("%d") as its integer.
class ElementId {
 public:
  constexpr explicit ElementId(int32_t id = -1) : m_id(id) {}
  constexpr operator int32_t() const { return m_id; }
  static ARuntimeClass const* s_GetARunTimeClass();

  int32_t m_id;
};

// Ordered by the element first.
struct ElementIdIntPair {
  ElementId m_id;
  int m_int = -1;

  bool operator<(ElementIdIntPair const& o) const;
};

// An element of a linked model, as the link numbers it.
struct ForeignElemRef {
  int m_id = -1;
};

// An element of the host's model (the reference is -1), or one of a linked model (the element is the link).
struct HostOrLinkElementId {
  ElementId m_elementId;
  ForeignElemRef m_foreignRef;

  HostOrLinkElementId();
  // Without a link, element is one of the host's model.
  HostOrLinkElementId(ElementId link, ElementId element);
  bool operator<(HostOrLinkElementId const& o) const;
  bool operator==(HostOrLinkElementId const& o) const;
};
