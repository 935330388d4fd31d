// Boxes of node trees, copying and finding nodes.
#pragma once

#include "basalt/objects/Archive.h"
#include "pictor/nodes/GNodeAttributeCopier.h"
#include "pictor/nodes/GOutliner.h"
#include "pictor/nodes/parseForGNodes.h"

struct CopyObjectOptions {};

// A deep copy, of the type of its original.
template <class T>
T* copyObject(T const* node, CopyObjectOptions const&) {
  return static_cast<T*>(copyObject(static_cast<AObject const*>(node)));
}
