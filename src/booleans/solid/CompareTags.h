// The order of nodes by tag, for sorts.
#pragma once

class GNode;

// -1, 0 or 1. Nodes with one tag are equal.
int compareTags(GNode const* a, GNode const* b);
