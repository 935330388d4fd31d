/*
 * Keeps a division of the plane as edges that know their ends, the faces on both sides, and the
 * edges before and after them in the loops of these faces. A loop has its face on the left, so it
 * runs along the left side of an edge from start to end, and along the right side back. One edge
 * for each vertex and each loop serves as the entry for walks. Merging relinks the neighbours and
 * leaves gaps in the numbering; removeEdgesAndFaces closes them, moves the caller's marks along
 * and rebuilds both entry tables.
 */
#include "Triangulation/creasing/WingedEdgeDataStructure.h"

#include <algorithm>

#include "Triangulation/creasing/CreasingDebug.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "WingedEdgeDataStructure";

// Construction

static int findSide(int const* neighbours, int triangle) {
  // Gives 3 when the triangle isn't among the neighbours.
  return static_cast<int>(std::find(neighbours, neighbours + 3, triangle) - neighbours);
}

// Side s of a triangle runs from corner s to the next, and neighbours[t][s] is the triangle beyond
// it, negative for none. A common side gets one number, from the lower triangle: two triangles
// that share a side have the edges 0 to 4, of which the second adds two.
WingedEdgeDataStructure::WingedEdgeDataStructure(int vertexCount, Arr<int[3]> const& triangles,
                                                 Arr<int[3]> const& neighbours) {
  int const count = triangles.size();
  Arr<int[3]> sides(count);  // the edge of each
  for (int(&edges)[3] : sides) std::fill_n(edges, 3, -1);
  int edgeCount = 0;
  for (int t = 0; t < count; ++t) {
    for (int s = 0; s < 3; ++s) {
      if (sides[t][s] >= 0) continue;
      sides[t][s] = edgeCount;
      int const beyond = neighbours[t][s];
      int const otherSide = beyond < 0 ? 3 : findSide(neighbours[beyond], t);
      if (otherSide < 3) sides[beyond][otherSide] = edgeCount;
      ++edgeCount;
    }
  }

  m_edges.resize(edgeCount);
  for (int t = 0; t < count; ++t) {
    for (int s = 0; s < 3; ++s) {
      int const beyond = neighbours[t][s];
      // The lower triangle has filled in this edge already, with itself on the left. This relies
      // on neighbours that name each other.
      if (beyond >= 0 && beyond < t) continue;
      Edge& edge = m_edges[sides[t][s]];
      edge.vertexStart = triangles[t][s];
      edge.vertexEnd = triangles[t][(s + 1) % 3];
      edge.faceLeft = t;
      edge.faceRight = beyond;
      // Two sides ahead is one back: for side 0 the previous one is side 2, and the next one side
      // 1.
      edge.edgeLeftPrev = sides[t][(s + 2) % 3];
      edge.edgeLeftNext = sides[t][(s + 1) % 3];
      int const otherSide = beyond < 0 ? 3 : findSide(neighbours[beyond], t);
      if (otherSide == 3) continue;
      edge.edgeRightPrev = sides[beyond][(otherSide + 2) % 3];
      edge.edgeRightNext = sides[beyond][(otherSide + 1) % 3];
    }
  }

  m_vertexEdges.resize(vertexCount);
  std::fill(m_vertexEdges.begin(), m_vertexEdges.end(), -1);
  // Start points are enough: in the lowest triangle at a vertex, the side that leaves the vertex
  // is stored in that direction. So each corner of a triangle gets an edge, and vertices without
  // triangles keep -1.
  for (int e = 0; e < edgeCount; ++e) m_vertexEdges[m_edges[e].vertexStart] = e;
  m_faceLoops.resize(count);
  for (int t = 0; t < count; ++t) m_faceLoops[t].append(sides[t][0]);
}

// Questions

// Turns counter-clockwise from the recorded edge and, once that leads out of the region, the other way from there.
template <class Visitor>
WingedEdgeDataStructure::Visit WingedEdgeDataStructure::visitVertexEdges(int vertex, Visitor const& stopsAt) const {
  // There must be a recorded edge; callers test for it first.
  int const first = m_vertexEdges[vertex];
  for (bool const isCcw : {true, false}) {
    int e = first;
    do {
      Edge const& edge = m_edges[e];
      bool const startsHere = edge.vertexStart == vertex;
      // An edge that doesn't touch the vertex means that the links or the recorded edge are wrong.
      if (!startsHere && edge.vertexEnd != vertex) return BROKEN;
      // The second direction sets out from the same edge, which the first one has visited.
      if ((isCcw || e != first) && stopsAt(e)) return STOPPED;
      if (isCcw) {
        e = startsHere ? edge.edgeLeftPrev : edge.edgeRightPrev;
      } else {
        e = startsHere ? edge.edgeRightNext : edge.edgeLeftNext;
      }
      // The ring is closed, so the other direction has nothing to add.
      if (e == first) return VISITED_ALL;
    } while (e >= 0);
  }
  return VISITED_ALL;
}

// Finds the edge whichever way it is stored. Gives -1 without a report when no edge is recorded
// for a, and with one when a is out of range or none of the edges visited around it leads to b.
int WingedEdgeDataStructure::getEdgeId(int a, int b) const {
  if (!hasVertex(a)) return A_FAIL(-1, 5, "ERROR in WingedEdgeDataStructure::getEdgeId()");
  if (!hasEdge(m_vertexEdges[a])) return -1;
  int found = -1;
  Visit const visit = visitVertexEdges(a, [&](int e) {
    // This is the last edge looked at, and the answer only if the visit was stopped there.
    found = e;
    return (m_edges[e].vertexStart == a ? m_edges[e].vertexEnd : m_edges[e].vertexStart) == b;
  });
  if (visit == STOPPED) return found;
  if (visit == BROKEN) return A_FAIL(-1, 5, "ERROR in WingedEdgeDataStructure::getEdgeId()");
  return A_FAIL(-1, 5, "Could not find edge in WingedEdgeDataStructure::getEdgeId()");
}

// Gives 0 for a vertex without edges and on failure alike.
int WingedEdgeDataStructure::getNumEdgesConnectedToVertex(int vertex, Arr<int>* edges) const {
  static char const COMPLAINT[] = "ERROR in WingedEdgeDataStructure::getNumEdgesConnectedToVertex()";
  if (!hasVertex(vertex)) return A_FAIL(0, 5, COMPLAINT);
  if (edges) edges->clear();
  if (!hasEdge(m_vertexEdges[vertex])) return 0;
  int count = 0;
  Visit const visit = visitVertexEdges(vertex, [&](int e) {
    ++count;
    if (edges) edges->append(e);
    return false;
  });
  return visit == BROKEN ? A_FAIL(0, 5, COMPLAINT) : count;
}

// The left side leaves an edge at its end, the right side at its start. The next edge is followed
// on its left if it starts at that vertex: arriving at 7, an edge stored from 9 to 7 is followed
// on its right. The results may overwrite the variables passed as arguments, as visitLoop does,
// since edge and side are copies.
Err WingedEdgeDataStructure::getNextEdgeAndSide(int edge, int side, int& nextEdge, int& nextSide) const {
  static char const COMPLAINT[] = "Input ERROR in WingedEdgeDataStructure::getNextEdgeAndSide()";
  if (!hasEdge(edge) || (side != LEFT_SIDE && side != RIGHT_SIDE)) return A_FAIL(ERR_FAILURE, 5, COMPLAINT);
  Edge const& from = m_edges[edge];
  int const next = side == LEFT_SIDE ? from.edgeLeftNext : from.edgeRightNext;
  int const vertex = side == LEFT_SIDE ? from.vertexEnd : from.vertexStart;
  if (next < 0) return A_FAIL(ERR_FAILURE, 5, COMPLAINT);
  nextEdge = next;
  nextSide = m_edges[next].vertexStart == vertex ? LEFT_SIDE : RIGHT_SIDE;
  return ERR_SUCCESS;
}

// Its edge is -1 when the face isn't beside the edge.
WingedEdgeDataStructure::EdgeSide WingedEdgeDataStructure::getLoopStart(int face, int e) const {
  if (m_edges[e].faceLeft == face) return {e, LEFT_SIDE};
  return {m_edges[e].faceRight == face ? e : -1, RIGHT_SIDE};
}

template <class Visitor>
WingedEdgeDataStructure::Visit WingedEdgeDataStructure::visitLoop(EdgeSide start, Visitor const& stopsAt) const {
  if (start.edge < 0) return BROKEN;
  EdgeSide at = start;
  // The walk ends at the same edge on the same side, since a loop may pass an edge twice, once on
  // each side. It uses links and vertices alone, so visitors may change the faces on the way.
  do {
    if (stopsAt(at)) return STOPPED;
    if (getNextEdgeAndSide(at.edge, at.side, at.edge, at.side)) return BROKEN;
  } while (at != start);
  return VISITED_ALL;
}

Err WingedEdgeDataStructure::getFaceLoopVertices(int face, int loop, Arr<int>& vertices) const {
  if (!hasFace(face) || loop < 0 || loop >= m_faceLoops[face].size()) return ERR_FAILURE;
  EdgeSide const start = getLoopStart(face, m_faceLoops[face][loop]);
  if (start.edge < 0) return A_FAIL(ERR_FAILURE, 5, "ERROR in WingedEdgeDataStructure::getFaceLoopVertices()");
  vertices.clear();
  Visit const visit = visitLoop(start, [&](EdgeSide at) {
    Edge const& edge = m_edges[at.edge];
    // Takes the point where the side begins, so each vertex and the next, cyclically, are the ends
    // of one side.
    vertices.append(at.side == LEFT_SIDE ? edge.vertexStart : edge.vertexEnd);
    return false;
  });
  return visit == BROKEN ? ERR_FAILURE : ERR_SUCCESS;
}

Err WingedEdgeDataStructure::getFaceLoops(int face, Arr<Arr<int>>& loops) const {
  if (!hasFace(face)) return ERR_FAILURE;
  loops.resize(m_faceLoops[face].size());
  for (int i = 0; i < loops.size(); ++i) {
    if (getFaceLoopVertices(face, i, loops[i])) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// Ranges are tested first, because the walks further down use these numbers as indices. Negative
// faces and neighbours pass, as edges at the border have them.
Err WingedEdgeDataStructure::checkValidity() const {
  int const edgeCount = m_edges.size(), faceCount = m_faceLoops.size();
  for (int const e : m_vertexEdges) {
    if (e >= edgeCount) return ERR_FAILURE;
  }
  for (Edge const& edge : m_edges) {
    if (!hasVertex(edge.vertexStart) || !hasVertex(edge.vertexEnd)) return ERR_FAILURE;
    if (std::max(edge.faceLeft, edge.faceRight) >= faceCount) return ERR_FAILURE;
    if (std::max({edge.edgeLeftPrev, edge.edgeLeftNext, edge.edgeRightPrev, edge.edgeRightNext}) >= edgeCount) {
      return ERR_FAILURE;
    }
  }
  for (Arr<int> const& loops : m_faceLoops) {
    if (loops.empty()) return ERR_FAILURE;
    for (int const start : loops) {
      if (!hasEdge(start)) return ERR_FAILURE;
    }
  }
  Arr<int> vertices;
  for (int face = 0; face < faceCount; ++face) {
    for (int loop = 0; loop < m_faceLoops[face].size(); ++loop) {
      if (getFaceLoopVertices(face, loop, vertices) || vertices.size() < 2) return ERR_FAILURE;
      for (int i = 0; i < vertices.size(); ++i) {
        // Looking the side up around its vertex tests the recorded edges against the loops.
        if (getEdgeId(vertices[i], vertices[(i + 1) % vertices.size()]) < 0) return ERR_FAILURE;
      }
    }
  }
  return ERR_SUCCESS;
}

// Links

// Lets an edge follow another one, which ends at the vertex in the same loop.
void WingedEdgeDataStructure::link(int prev, int next, int vertex) {
  // An edge that ends at the vertex is followed on its left, so its left successor is set;
  // otherwise it runs backwards, and the right one is. For the next edge, starting at the vertex
  // decides in the same way.
  Edge& from = m_edges[prev];
  (from.vertexEnd == vertex ? from.edgeLeftNext : from.edgeRightNext) = next;
  Edge& to = m_edges[next];
  (to.vertexStart == vertex ? to.edgeLeftPrev : to.edgeRightPrev) = prev;
}

// The loops pass the edge by.
void WingedEdgeDataStructure::linkAround(Edge const& edge) {
  // At each end, what came before the edge in one loop is now followed by what came after it in
  // the other. The edge has to be a copy, as link may write to the stored one where it is its own
  // neighbour.
  link(edge.edgeLeftPrev, edge.edgeRightNext, edge.vertexStart);
  link(edge.edgeRightPrev, edge.edgeLeftNext, edge.vertexEnd);
}

void WingedEdgeDataStructure::replaceVertexEdge(int vertex, int e, int by) {
  if (m_vertexEdges[vertex] == e) m_vertexEdges[vertex] = by;
}

bool WingedEdgeDataStructure::isOwnNeighbour(int e) const {
  // At a loose end the loop turns round, so the edge follows itself there.
  Edge const& edge = m_edges[e];
  return edge.edgeLeftPrev == e || edge.edgeLeftNext == e || edge.edgeRightPrev == e || edge.edgeRightNext == e;
}

// Replaces the diagonal from a to b of two triangles by one from c to d under the same number, so
// marks by edge keep their places. The left face becomes the triangle at a, the right one the
// triangle at b. Both faces must be triangles with a single loop.
void WingedEdgeDataStructure::swapEdge(int e) {
  Edge const old = m_edges[e];
  int const a = old.vertexStart, b = old.vertexEnd;
  int const fromA = old.edgeRightNext, toB = old.edgeRightPrev;  // by way of c, on the right
  int const fromB = old.edgeLeftNext, toA = old.edgeLeftPrev;    // by way of d, on the left
  int const c = m_edges[fromA].vertexStart == a ? m_edges[fromA].vertexEnd : m_edges[fromA].vertexStart;
  int const d = m_edges[toA].vertexStart == a ? m_edges[toA].vertexEnd : m_edges[toA].vertexStart;

  // The new ends must be set before linking, since link picks the side of the edge by them.
  m_edges[e].vertexStart = c;
  m_edges[e].vertexEnd = d;
  // Closes the left loop e, toA, fromA first, then the right loop e, toB, fromB.
  link(e, toA, d);
  link(toA, fromA, a);
  link(fromA, e, c);
  link(e, toB, c);
  link(toB, fromB, b);
  link(fromB, e, d);
  (m_edges[fromA].vertexStart == a ? m_edges[fromA].faceLeft : m_edges[fromA].faceRight) = old.faceLeft;
  (m_edges[fromB].vertexStart == b ? m_edges[fromB].faceLeft : m_edges[fromB].faceRight) = old.faceRight;
  // The edge has left a and b, whose entries may have named it. Those of c and d still hold.
  m_vertexEdges[a] = toA;
  m_vertexEdges[b] = fromB;
  // fromA and fromB have changed faces, so a loop may have begun at an edge that is no longer its
  // own.
  m_faceLoops[old.faceLeft][0] = e;
  m_faceLoops[old.faceRight][0] = e;
}

// Merging of faces

Err WingedEdgeDataStructure::deLinkEdge(int e, int* removedFace) {
  // Joins the right face to the left one and unlinks the edge, along with any others that then
  // have the joined face on both sides. removedFace receives the face that was emptied, or -1.
  // Edges and faces keep their numbers until compaction.
  if (removedFace) *removedFace = -1;
  Edge const edge = m_edges[e];
  int const kept = edge.faceLeft, removed = edge.faceRight;
  if (kept == removed) {
    // Happens when an earlier merge has unlinked this edge as another common one of its two faces.
    if (kept < 0) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 8,
                  "Unexpected and unhandled case of faceLeft == faceRight in WingedEdgeDataStructure::deLinkEdge");
  }
  if (isOwnNeighbour(e)) {
    return A_FAIL(ERR_FAILURE, 8, "Unexpected/unhandled case in WingedEdgeDataStructure::mergeTwoFaces");
  }
  bool leavesInternalEdges = false;
  // The loops of the removed face must be walked before linkAround changes them.
  if (Err const err = giveLoopsAway(removed, kept, e, leavesInternalEdges)) return err;
  if (removedFace) *removedFace = removed;

  linkAround(edge);
  // A loop that began at this edge now begins at the one before it.
  std::replace(m_faceLoops[kept].begin(), m_faceLoops[kept].end(), e, edge.edgeLeftPrev);
  m_edges[e].faceLeft = m_edges[e].faceRight = -1;
  replaceVertexEdge(edge.vertexStart, e, edge.edgeLeftPrev);
  replaceVertexEdge(edge.vertexEnd, e, edge.edgeLeftNext);
  return leavesInternalEdges && deLinkInternalEdgesAndSplitFaceLoop(kept) ? ERR_FAILURE : ERR_SUCCESS;
}

// The loop through the edge joins one of the other face, the others become its holes.
Err WingedEdgeDataStructure::giveLoopsAway(int from, int to, int throughEdge, bool& leavesInternalEdges) {
  for (int const start : m_faceLoops[from]) {
    bool isJoined = false;
    Visit const visit = visitLoop(getLoopStart(from, start), [&](EdgeSide at) {
      // A side that belongs to another face means that the loop is broken.
      if (faceAt(at) != from) return true;
      faceAt(at) = to;
      if (at.edge == throughEdge) {
        isJoined = true;
      } else if (m_edges[at.edge].faceLeft == m_edges[at.edge].faceRight) {
        // With the same face now on both sides, this is a further common edge of the two.
        leavesInternalEdges = true;
      }
      return false;
    });
    if (visit != VISITED_ALL) {
      return A_FAIL(ERR_FAILURE, 8, "Unexpected error in WingedEdgeDataStructure::deLinkEdge");
    }
    // The loop through the edge gets no entry of its own, as it becomes part of a loop the other
    // face has already.
    if (!isJoined) m_faceLoops[to].append(start);
  }
  m_faceLoops[from].clear();
  return ERR_SUCCESS;
}

Err WingedEdgeDataStructure::deLinkInternalEdgesAndSplitFaceLoop(int face) {
  if (!hasFace(face)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input in WingedEdgeDataStructure::deLinkInternalEdgesAndSplitFaceLoop");
  }
  Arr<int>& loops = m_faceLoops[face];
  // The index stays after an edge has been taken out of a loop, so the rest of it is searched
  // again from its new start until no such edge is left.
  for (int i = 0; i < loops.size();) {
    if (!hasEdge(loops[i])) {
      return A_FAIL(ERR_FAILURE, 5, "Invalid edgeId in WingedEdgeDataStructure::deLinkInternalEdgesAndSplitFaceLoop");
    }
    int e;
    if (Err const err = findInternalEdge(face, loops[i], e)) return err;
    if (e < 0) {
      ++i;
      continue;
    }
    Edge const edge = m_edges[e];
    // An edge is loose where no other one meets it: once the first edge of a common path p, q, r
    // is gone, the second is loose at q. Loose at both ends, it was the whole loop. Loose at one,
    // the loop goes on from the other. Loose at neither, it was a bridge, and the loop falls into
    // two, the second of which is appended and gets its turn later.
    bool const isLooseAtStart = edge.edgeLeftPrev == e && edge.edgeRightNext == e;
    bool const isLooseAtEnd = edge.edgeLeftNext == e && edge.edgeRightPrev == e;
    m_edges[e].faceLeft = m_edges[e].faceRight = -1;
    if (isLooseAtStart && isLooseAtEnd) {
      m_vertexEdges[edge.vertexStart] = m_vertexEdges[edge.vertexEnd] = -1;
      // The entry is only blanked, so that the others keep their places until the walk is over.
      loops[i++] = -1;
      continue;
    }
    linkAround(edge);
    loops[i] = isLooseAtStart ? edge.edgeLeftNext : edge.edgeLeftPrev;
    if (!isLooseAtStart && !isLooseAtEnd) loops.append(edge.edgeLeftNext);
    replaceVertexEdge(edge.vertexStart, e, isLooseAtStart ? -1 : edge.edgeLeftPrev);
    replaceVertexEdge(edge.vertexEnd, e, isLooseAtEnd ? -1 : edge.edgeLeftNext);
  }
  loops.resize(static_cast<int>(std::remove(loops.begin(), loops.end(), -1) - loops.begin()));
  if (!loops.empty()) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8,
                "Unexpected face to be removed in WingedEdgeDataStructure::deLinkInternalEdgesAndSplitFaceLoop");
}

// The first edge of a loop that has the face on both sides, or -1.
Err WingedEdgeDataStructure::findInternalEdge(int face, int start, int& found) const {
  // Finding none is no failure, but a start that isn't beside the face is, and so is a loop that
  // strays to edges of other faces.
  found = -1;
  bool isOfFace = true;
  Visit const visit = visitLoop(getLoopStart(face, start), [&](EdgeSide at) {
    Edge const& edge = m_edges[at.edge];
    isOfFace = edge.faceLeft == face || edge.faceRight == face;
    if (isOfFace && edge.faceLeft == edge.faceRight) found = at.edge;
    return !isOfFace || found >= 0;
  });
  if (visit != BROKEN && isOfFace) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8, "Unexpected error in WingedEdgeDataStructure::deLinkInternalEdgesAndSplitFaceLoop");
}

// Unlike deLinkEdge, this takes out one edge only and collects the numbers for a later
// removeEdgesAndFaces. Other common edges stay, with the kept face on both sides. For such an edge
// the faces are already one, and its loop is split in two.
Err WingedEdgeDataStructure::mergeTwoFaces(int e, Arr<int>& marks, Arr<int>& removedFaces, Arr<int>& removedEdges) {
  int const kept = m_edges[e].faceLeft, removed = m_edges[e].faceRight;
  int splitLoop = -1;
  if (kept == removed) {
    // The loop must be found while it still runs through the edge.
    splitLoop = findLoopWith(kept, e);
  } else {
    for (int const start : m_faceLoops[removed]) {
      visitLoop(getLoopStart(removed, start), [&](EdgeSide at) {
        faceAt(at) = kept;
        return false;
      });
    }
  }
  if (isOwnNeighbour(e)) {
    return A_FAIL(ERR_FAILURE, 8, "Unexpected/unhandled case in WingedEdgeDataStructure::mergeTwoFaces");
  }
  Edge const edge = m_edges[e];
  linkAround(edge);
  Arr<int>& loops = m_faceLoops[kept];
  if (kept == removed) {
    loops[splitLoop] = edge.edgeLeftPrev;
    loops.append(edge.edgeLeftNext);
  } else {
    std::replace(loops.begin(), loops.end(), e, edge.edgeLeftPrev);
    removedFaces.append(removed);
  }
  replaceVertexEdge(edge.vertexStart, e, edge.edgeLeftPrev);
  replaceVertexEdge(edge.vertexEnd, e, edge.edgeLeftNext);
  // Callers that look for other marks pass the edge by until it is compacted away.
  marks[e] = -1;
  removedEdges.append(e);
  return dbgCheckCreasedFaces && checkValidity() ? ERR_FAILURE : ERR_SUCCESS;
}

int WingedEdgeDataStructure::findLoopWith(int face, int e) const {
  Arr<int> const& loops = m_faceLoops[face];
  for (int i = 0; i < loops.size(); ++i) {
    if (visitLoop(getLoopStart(face, loops[i]), [&](EdgeSide at) { return at.edge == e; }) == STOPPED) return i;
  }
  return -1;
}

// Compaction

Err WingedEdgeDataStructure::removeMarkedEdges(Arr<int>& marks, int mark) {
  if (marks.size() != m_edges.size()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input in WingedEdgeDataStructure::removeMarkedEdges");
  }
  Arr<int> faces, edges;
  for (int e = 0; e < m_edges.size(); ++e) {
    if (marks[e] != mark) continue;
    edges.append(e);
    int removedFace;
    // This may also unlink common edges with other marks. They stay in the list without faces, and
    // keep their marks for the caller.
    if (deLinkEdge(e, &removedFace)) return ERR_FAILURE;
    if (hasFace(removedFace)) faces.append(removedFace);
  }
  return removeEdgesAndFaces(marks, faces, edges);
}

Err WingedEdgeDataStructure::removeDiscardedFaces(Arr<int>& marks, Arr<bool> const& discard) {
  if (discard.size() != m_faceLoops.size()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input in WingedEdgeDataStructure::removeDiscardedFaces");
  }
  Arr<int> faces, edges;
  for (int face = 0; face < discard.size(); ++face) {
    if (discard[face]) faces.append(face);
  }
  if (faces.empty()) return ERR_SUCCESS;
  auto const isGone = [&](int face) { return !hasFace(face) || discard[face]; };
  for (int e = 0; e < m_edges.size(); ++e) {
    // An edge with a kept face on one side stays as its border, and gets -1 for the other face in
    // the renumbering.
    if (isGone(m_edges[e].faceLeft) && isGone(m_edges[e].faceRight)) edges.append(e);
  }
  return removeEdgesAndFaces(marks, faces, edges);
}

// The new number of each item, -1 for the removed ones.
static Arr<int> renumber(int count, Arr<int> const& removed, int& keptCount) {
  // New entries must be 0, so that all but the removed ones are counted. With 5 items, of which 1
  // and 3 are removed, the map is 0, -1, 1, -1, 2 and the count 3. An item may be listed twice.
  Arr<int> map(count);
  for (int const i : removed) map[i] = -1;
  keptCount = 0;
  for (int& i : map) {
    if (i >= 0) i = keptCount++;
  }
  return map;
}

// Edge and face numbers held elsewhere are void afterwards. The check comes at the end, so on
// failure the arrays have been changed already.
Err WingedEdgeDataStructure::removeEdgesAndFaces(Arr<int>& marks, Arr<int> const& facesToRemove,
                                                 Arr<int> const& edgesToRemove) {
  int edgeCount, faceCount;
  Arr<int> const edgeMap = renumber(m_edges.size(), edgesToRemove, edgeCount);
  Arr<int> const faceMap = renumber(m_faceLoops.size(), facesToRemove, faceCount);
  for (int e = 0; e < edgeMap.size(); ++e) {
    if (edgeMap[e] < 0) continue;
    Edge edge = m_edges[e];
    for (int* const face : {&edge.faceLeft, &edge.faceRight}) *face = *face < 0 ? -1 : faceMap[*face];
    for (int* const wing : {&edge.edgeLeftPrev, &edge.edgeLeftNext, &edge.edgeRightPrev, &edge.edgeRightNext}) {
      *wing = *wing < 0 ? -1 : edgeMap[*wing];
    }
    // A new number is never above the old one, so no edge is overwritten before it has been
    // copied.
    m_edges[edgeMap[e]] = edge;
    marks[edgeMap[e]] = marks[e];
  }
  m_edges.resize(edgeCount);
  marks.resize(edgeCount);
  updateFaceTable(faceCount);
  updateVertexEdges();
  return checkValidity();
}

// Unlinked edges that still stand lead nowhere.
void WingedEdgeDataStructure::updateVertexEdges() {
  std::fill(m_vertexEdges.begin(), m_vertexEdges.end(), -1);
  // A later edge replaces an earlier one, since any linked edge at a vertex will do as its entry.
  for (int e = 0; e < m_edges.size(); ++e) {
    Edge const& edge = m_edges[e];
    if (edge.faceLeft >= 0 || edge.faceRight >= 0) m_vertexEdges[edge.vertexStart] = m_vertexEdges[edge.vertexEnd] = e;
  }
}

void WingedEdgeDataStructure::updateFaceTable(int faceCount) {
  m_faceLoops.clear();
  m_faceLoops.resize(faceCount);
  // Each edge has two flags, the left side's first: for edge 3 they are 6 and 7.
  Arr<bool> isVisited(2 * m_edges.size());
  auto const getVisited = [&](EdgeSide at) -> bool& { return isVisited[2 * at.edge + (at.side == RIGHT_SIDE)]; };
  for (int e = 0; e < m_edges.size(); ++e) {
    for (EdgeSide const start : {EdgeSide{e, LEFT_SIDE}, EdgeSide{e, RIGHT_SIDE}}) {
      int const face = faceAt(start);
      // An unvisited side with a face starts a loop that isn't listed yet. Loops are listed in the
      // order of their lowest edge, so the outer one needn't be the first.
      if (getVisited(start) || face < 0) continue;
      // The table stays incomplete, but checkValidity, which ends removeEdgesAndFaces, fails on
      // the same face number.
      if (face >= faceCount) return A_WARN(8, "ERROR in WingedEdgeDataStructure::updateFaceTable()");
      m_faceLoops[face].append(e);
      visitLoop(start, [&](EdgeSide at) {
        getVisited(at) = true;
        return false;
      });
    }
  }
}
