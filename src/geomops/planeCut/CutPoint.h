// Where the edges of a face meet the cut plane.
#pragma once

#include <optional>

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;

// An end on the cut plane: of a kept piece of an edge, or of an edge that lies in the plane itself, where the section may go
// on.
class CutPoint {
 public:
  CutPoint() = default;
  // The start (0) or the end (1), in stored order, of a piece.
  CutPoint(Edge* piece, int end) : m_pEdge(piece), m_end(end) {}
  // An end of an edge in the plane, 0 where the loop of the old face runs onto the edge and 1 where it leaves it. The section
  // of that face starts (segEnd 0) or ends (1) there.
  CutPoint(Edge* edgeInCutPlane, int end, Face const* oldFace, int segEnd)
      : m_end(end), m_pEdgeInCutPlane(edgeInCutPlane), m_pOldFace(oldFace), m_segEnd(segEnd) {}

  bool isOfEdgeInCutPlane() const { return m_pEdgeInCutPlane != nullptr; }
  int getEnd() const { return m_end; }

  Edge* getEdge() const;  // the piece; null, with a warning, at an edge in the plane
  EdgePnt getEdgePnt() const;
  // Whether the section of the face starts (0) or ends (1) here; -1: the piece isn't on the face.
  int getSegEnd(Face const* face) const;
  // Of a piece's end, which is projected onto a face that isn't the piece's. (0, 0) when that can't be told.
  void getUVOnFace(Face const* face, double* uv) const;
  // At an edge in the plane: parameters, and the direction in which the old face's loop runs, on that face or on the cut
  // face. Either output may be null.
  Err getUVForEdgeInCutPlane(bool onCutFace, Face const* cutFace, double* uv, double* uvVec) const;

  bool operator==(CutPoint const& other) const = default;

 private:
  Edge* m_pEdge = nullptr;
  int m_end = 0;
  Edge* m_pEdgeInCutPlane = nullptr;
  Face const* m_pOldFace = nullptr;
  int m_segEnd = -1;
};

// The same in the parameters in which the section of one face is built: those of the cut face when the face is planar, else
// those of the face.
struct UVCutPoint {
  UV m_uv;
  UV m_uvDir;         // in which the section line runs
  int m_segEnd = 0;   // 0: the section starts here, 1: it ends
  double m_key = 0;   // where the point lies along the line
  double m_key2 = 0;  // and across it
  // On a planar face: the vertex itself, which may lie beside the plane within the tolerance.
  std::optional<UV> m_vertexOnFace = std::nullopt;
};
