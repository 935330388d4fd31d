// The boxes that a Boolean keeps of its faces and edges.
#pragma once

#include <type_traits>

#include "basalt/Containers.h"
#include "basalt/geometry/Outline.h"

// Null when there is none or it is empty. Good as long as the map has it.
template <class Node>
Outline const* findOutline(crs::Map<Node const*, Outline> const& outlines, std::type_identity_t<Node> const* node) {
  auto const found = outlines.find(node);
  return found == outlines.end() || found->second.isEmpty() ? nullptr : &found->second;
}
