// Which triangles of a mesh meet at which edge.
#pragma once

#include <memory>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

// The faces at an edge, at most two, each with the vertex that it has beside the edge's own. -1: an empty slot.
struct MeshEdge {
  int m_face[2] = {-1, -1};
  int m_thirdVertex[2] = {-1, -1};
};

// From a vertex to its neighbours, and to the edge between; both directions of an edge share one record.
class MeshGraph : public crs::Map<int, crs::Map<int, std::shared_ptr<MeshEdge>>> {};

struct MeshGraphUtil {
  // ERR_FAILURE: an edge has two faces already, the new one is known only at the others. ERR_BAD_ARGUMENTS: a negative
  // id or a vertex named twice; nothing is added.
  static Err addFace(MeshGraph& g, int a, int b, int c, int faceId);
  // Takes the triangle off its edges; these stay, even without a face.
  static void removeEdgeFace(MeshGraph& g, int a, int b, int c);
  // In either direction; null: there is none.
  static MeshEdge* findEdge(MeshGraph const& g, int a, int b);
};

struct MeshGraphFaceAccessor {
  // Fewer than two faces.
  static bool isBoundary(MeshEdge const& e) { return isFaceIdOnEdge(e, -1); }
  // -1 finds an empty slot.
  static bool isFaceIdOnEdge(MeshEdge const& e, int faceId, int* slot = nullptr);
  static int getFaceId(MeshEdge const& e, int slot) { return e.m_face[slot == 1]; }
  static int getThirdVertex(MeshEdge const& e, int slot) { return e.m_thirdVertex[slot == 1]; }
};
