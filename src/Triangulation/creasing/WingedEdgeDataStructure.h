// A plane region divided into faces, which may have holes. Each edge knows its neighbours in the loops of both faces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

// Vertices are indices of the caller's points; -1 stands for no vertex, edge or face. Compaction renumbers edges and
// faces. The marks that some operations take are the caller's, one an edge, and stay with their edges. A failure leaves
// the structure half changed.
class WingedEdgeDataStructure {
 public:
  // The left face runs the edge from start to end, the right one from end to start.
  struct Edge {
    int vertexStart = -1, vertexEnd = -1;
    int faceLeft = -1, faceRight = -1;
    int edgeLeftPrev = -1, edgeLeftNext = -1;    // in the loop of the left face
    int edgeRightPrev = -1, edgeRightNext = -1;  // in the loop of the right face
  };
  enum { LEFT_SIDE = 2, RIGHT_SIDE = 3 };

  // From counter-clockwise triangles. Neighbour k lies across the side from corner k to the next one.
  WingedEdgeDataStructure(int vertexCount, Arr<int[3]> const& triangles, Arr<int[3]> const& neighbours);

  Arr<Edge> const& getEdges() const { return m_edges; }
  int getNumFaces() const { return m_faceLoops.size(); }
  int getNumLoops(int face) const { return hasFace(face) ? m_faceLoops[face].size() : 0; }
  // -1 when the vertices aren't joined, whatever the direction.
  int getEdgeId(int a, int b) const;
  int getNumEdgesConnectedToVertex(int vertex, Arr<int>* edges = nullptr) const;
  // What follows in the loop of the face on a side of an edge.
  Err getNextEdgeAndSide(int edge, int side, int& nextEdge, int& nextSide) const;
  Err getFaceLoopVertices(int face, int loop, Arr<int>& vertices) const;
  Err getFaceLoops(int face, Arr<Arr<int>>& loops) const;
  // ERR_FAILURE when something is wrong with it.
  Err checkValidity() const;

  // Turns the diagonal of two triangles into the other one.
  void swapEdge(int e);

  // Removes an edge between two faces. The left one takes over the right one, which is reported as removed.
  Err deLinkEdge(int e, int* removedFace = nullptr);
  // Removes the edges that have the face on both sides. Its loops may fall apart.
  Err deLinkInternalEdgesAndSplitFaceLoop(int face);
  // Merges the faces beside an edge, which all stay in the arrays until the lists go to removeEdgesAndFaces.
  Err mergeTwoFaces(int e, Arr<int>& marks, Arr<int>& removedFaces, Arr<int>& removedEdges);

  // Removes the edges with this mark.
  Err removeMarkedEdges(Arr<int>& marks, int mark);
  // Removes faces with all that is inside them, a flag for each face.
  Err removeDiscardedFaces(Arr<int>& marks, Arr<bool> const& discard);
  Err removeEdgesAndFaces(Arr<int>& marks, Arr<int> const& facesToRemove, Arr<int> const& edgesToRemove);
  // Finds the loops of all faces again.
  void updateFaceTable(int faceCount);

 private:
  struct EdgeSide {
    int edge, side;
    bool operator==(EdgeSide const&) const = default;
  };
  enum Visit { VISITED_ALL, STOPPED, BROKEN };

  bool hasEdge(int e) const { return e >= 0 && e < m_edges.size(); }
  bool hasFace(int face) const { return face >= 0 && face < m_faceLoops.size(); }
  bool hasVertex(int vertex) const { return vertex >= 0 && vertex < m_vertexEdges.size(); }
  int& faceAt(EdgeSide at) { return at.side == LEFT_SIDE ? m_edges[at.edge].faceLeft : m_edges[at.edge].faceRight; }
  EdgeSide getLoopStart(int face, int e) const;
  bool isOwnNeighbour(int e) const;

  template <class Visitor>
  Visit visitVertexEdges(int vertex, Visitor const& stopsAt) const;
  template <class Visitor>
  Visit visitLoop(EdgeSide start, Visitor const& stopsAt) const;

  void link(int prev, int next, int vertex);
  void linkAround(Edge const& edge);
  void replaceVertexEdge(int vertex, int e, int by);
  Err giveLoopsAway(int from, int to, int throughEdge, bool& leavesInternalEdges);
  Err findInternalEdge(int face, int start, int& found) const;
  int findLoopWith(int face, int e) const;
  void updateVertexEdges();

  Arr<Edge> m_edges;
  Arr<int> m_vertexEdges;     // one of the edges at each vertex
  Arr<Arr<int>> m_faceLoops;  // for each face an edge of each loop
};
