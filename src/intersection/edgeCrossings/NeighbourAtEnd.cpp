#include "intersection/edgeCrossings/NeighbourAtEnd.h"

#include "topology/Orientation.h"
#include "topology/faces/Face.h"

PntOnConstEdge getNeighbourAtEnd(Edge const* edge, WhichEnd end, Face const* face) {
  bool const loopLeaves = edgeRunsWithLoop(edge, edge->getSide(face)) == (end == START_OF_EDGE);
  Edge const* const neighbour = loopLeaves ? edge->prev(face) : edge->next(face);
  if (!neighbour) return {};
  bool const isItsStart = edgeRunsWithLoop(neighbour, neighbour->getSide(face)) != loopLeaves;
  return isItsStart ? PntOnConstEdge(neighbour, 0, neighbour->m_first)
                    : PntOnConstEdge(neighbour, 1, neighbour->m_last);
}
