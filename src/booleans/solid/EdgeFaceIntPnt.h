// Points where an edge meets a face.
#pragma once

#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"
#include "intersection/PntOnEdge.h"

class Face;

struct ConstEdgeFaceIntPnt {
  Face const* m_pFace = nullptr;
  PntOnConstEdge m_pntOnEdge;
  XYZ m_xyz;  // on the face
  UV m_uv;
  PntOnConstEdge m_pntOnBndEdge;  // the place on the face's boundary; its edge is null for a point inside the face

  ConstEdgeFaceIntPnt() : ConstEdgeFaceIntPnt(nullptr, nullptr) {}
  ConstEdgeFaceIntPnt(Edge const* edge, Face const* face)
      : m_pFace(face), m_pntOnEdge(edge, 0, EdgePnt()), m_pntOnBndEdge(nullptr, 0, EdgePnt()) {}
};

// For callers that may change the edges.
struct EdgeFaceIntPnt {
  Face const* m_pFace = nullptr;
  PntOnEdge m_pntOnEdge;
  XYZ m_xyz;
  UV m_uv;
  PntOnEdge m_pntOnBndEdge;

  EdgeFaceIntPnt() : EdgeFaceIntPnt(nullptr, nullptr) {}
  EdgeFaceIntPnt(Edge* edge, Face const* face) : EdgeFaceIntPnt(ConstEdgeFaceIntPnt(edge, face)) {}
  EdgeFaceIntPnt(ConstEdgeFaceIntPnt const& o)
      : m_pFace(o.m_pFace),
        m_pntOnEdge(o.m_pntOnEdge),
        m_xyz(o.m_xyz),
        m_uv(o.m_uv),
        m_pntOnBndEdge(o.m_pntOnBndEdge) {}
};
