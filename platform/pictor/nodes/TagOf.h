// The tag of a node that may be missing.
#pragma once

#include "pictor/nodes/GNode.h"

inline int tagOf(GNode const* node) { return node ? node->getTag() : -1; }
