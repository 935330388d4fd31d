// The debug mode "CheckForShortEdges".
#pragma once

class Edge;
class TessEpsCntrl;

// For edges just made: with the mode, warns of one that is too short. Nothing without it.
void checkForShortEdge(Edge const* edge, TessEpsCntrl const& tols);
