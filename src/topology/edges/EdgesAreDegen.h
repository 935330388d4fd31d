// Edges that turn back on themselves.
#pragma once

class Edge;
class Face;
class TessEpsCntrl;

// Whether e2, which follows e1 in the face's loop, lies back along e1 there. Both must be straight in (u, v).
bool edgesAreDegen(Edge const* e1, Edge const* e2, Face const* face, TessEpsCntrl const& tol, bool signTest,
                   bool oppositeOnly, bool noScale);
