// Writes objects through their field tables.
#pragma once

class ADumpContext;
class ARuntimeClass;
class GNode;

// One line: the node's class and tag, then all fields that its classes add to those of `above`.
void dumpFields(GNode const& node, ARuntimeClass const* above, ADumpContext& context);
