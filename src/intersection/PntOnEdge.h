// Points on edges, and the places where two edges meet. Plain values that own nothing.
#pragma once

#include "basalt/Codes.h"
#include "pictor/nodes/brep/EdgePnt.h"

class ADumpContext;
class Edge;
struct PntOnEdge;

struct PntOnConstEdge {
  Edge const* m_pEdge = nullptr;  // null: unset
  double m_edgeParam = UNSET_DOUBLE;
  EdgePnt m_edgePnt;  // on the edge's own faces

  PntOnConstEdge() = default;
  PntOnConstEdge(Edge const* edge, double param, EdgePnt const& pnt)
      : m_pEdge(edge), m_edgeParam(param), m_edgePnt(pnt) {}
  PntOnConstEdge(PntOnEdge const& o);
  // By parameter alone, whatever the edges.
  bool operator<(PntOnConstEdge const& o) const { return m_edgeParam < o.m_edgeParam; }
};

struct PntOnEdge {
  Edge* m_pEdge = nullptr;
  double m_edgeParam = UNSET_DOUBLE;
  EdgePnt m_edgePnt;

  PntOnEdge() = default;
  PntOnEdge(Edge* edge, double param, EdgePnt const& pnt) : m_pEdge(edge), m_edgeParam(param), m_edgePnt(pnt) {}
  // For callers that own the edge and may change it.
  PntOnEdge(PntOnConstEdge const& o)
      : m_pEdge(const_cast<Edge*>(o.m_pEdge)), m_edgeParam(o.m_edgeParam), m_edgePnt(o.m_edgePnt) {}
  bool operator<(PntOnEdge const& o) const { return m_edgeParam < o.m_edgeParam; }
  void dump(ADumpContext& context) const;
};

inline PntOnConstEdge::PntOnConstEdge(PntOnEdge const& o)
    : m_pEdge(o.m_pEdge), m_edgeParam(o.m_edgeParam), m_edgePnt(o.m_edgePnt) {}

// One place as a point on the first edge and as a point on the second.
struct ConstEdgeIntPnt {
  PntOnConstEdge m_pnts[2];
};

struct EdgeIntPnt {
  PntOnEdge m_pnts[2];

  EdgeIntPnt() = default;
  EdgeIntPnt(ConstEdgeIntPnt const& o) : m_pnts{o.m_pnts[0], o.m_pnts[1]} {}
};
