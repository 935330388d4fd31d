// Whether a node can be found again by its tag.
#pragma once

class GNode;
class GeomTable;

enum class TagState { Sound, OutsideTable, NoNode, OtherNode };

// Only a sound tag leads back to the node.
TagState checkTag(GeomTable const& table, GNode const& node);
