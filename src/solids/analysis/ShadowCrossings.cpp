#include "solids/analysis/ShadowCrossings.h"

#include <vector>

#include "basalt/Planar.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

namespace {

double getBulge(Edge const& edge) {
  int const numChords = edge.numPnts() - 1;
  double bulge = 0;
  for (int i = 0; numChords > 1 && i < numChords; ++i) {
    EdgePnt middle;
    (void)edge.evalUV((i + 0.5) / numChords, &middle);
    UV const chordMiddle = (UV(edge.getPnt(i)[SHADOW_SIDE]) + UV(edge.getPnt(i + 1)[SHADOW_SIDE])) * 0.5;
    bulge = std::max(bulge, vecDist2d(middle[SHADOW_SIDE], chordMiddle));
  }
  return bulge;
}

}

Envelope getPaddedEnvelope(Edge const& edge, Envelope const& envelope) {
  double const margin = 2 * getBulge(edge);
  UV const low(envelope[0][0] - margin, envelope[0][1] - margin),
      high(envelope[1][0] + margin, envelope[1][1] + margin);
  return Envelope(low, high);
}

namespace {

// Where a silhouette or a curved edge meets another edge.
class TouchingEdges {
 public:
  TouchingEdges(Edge const* edge1, Edge const* edge2, Face const* face, TessEpsCntrl const& tols)
      : m_edges{edge1, edge2}, m_face(face), m_tols(tols), m_tol(tols.getVertexEps()) {}

  Err appendTo(PntsOnConstEdges* pnts) {
    for (int edge : {0, 1})
      for (double end : {0, 1})
        if (addTouch(edge, end)) return ERR_FAILURE;

    Arr<ConstEdgeIntPnt> crossings, others;
    Arr<EdgeOverlap> overlaps;
    if (intersectEdges(m_edges[0], m_edges[1], m_tols, &crossings, &overlaps, /*oldRules=*/false)) return ERR_FAILURE;
    for (ConstEdgeIntPnt const& crossing : crossings) {
      bool isTouch = false;
      for (Touch const& touch : m_touches)
        if (!isTouch && isOnePlace(touch, crossing, &isTouch)) return ERR_FAILURE;
      if (!isTouch) others.append(crossing);
    }
    if (appendEdgeIntPoints(m_edges[0], m_edges[1], &others, &overlaps, &m_tols, pnts)) return ERR_FAILURE;
    for (Touch const& touch : m_touches)
      if (isEndpointOfEdge(touch.place.m_edgeParam, touch.place.m_pEdge, m_tol) == NOT_AN_ENDPOINT)
        (*pnts)[touch.place.m_pEdge].append(touch.place);
    return ERR_SUCCESS;
  }

 private:
  // An end of one edge on the other one.
  struct Touch {
    int edge;
    double end;
    PntOnConstEdge place;
  };

  Err project(int edge, double param, double* paramOnOther, double* dist) const {
    EdgePnt pnt;
    if (m_edges[edge]->evalUV(param, &pnt)) return ERR_FAILURE;
    return m_edges[1 - edge]->projectUVPnt(m_face, pnt[SHADOW_SIDE], paramOnOther, dist, /*cache=*/nullptr);
  }

  Err addTouch(int edge, double end) {
    Touch touch{edge, end, PntOnConstEdge()};
    double param, dist;
    if (project(edge, end, &param, &dist)) return ERR_FAILURE;
    if (dist >= m_tol) return ERR_SUCCESS;
    touch.place.m_pEdge = m_edges[1 - edge];
    touch.place.m_edgeParam = param;
    if (touch.place.m_pEdge->evalUV(param, &touch.place.m_edgePnt)) return ERR_FAILURE;
    m_touches.append(touch);
    return ERR_SUCCESS;
  }

  // Whether the edges don't part between the touch and the crossing.
  Err isOnePlace(Touch const& touch, ConstEdgeIntPnt const& crossing, bool* isOne) const {
    double param, dist;
    if (project(touch.edge, (touch.end + crossing.m_pnts[touch.edge].m_edgeParam) / 2, &param, &dist))
      return ERR_FAILURE;
    *isOne = dist < m_tol;
    return ERR_SUCCESS;
  }

  Edge const* const m_edges[2];
  Face const* const m_face;
  TessEpsCntrl const& m_tols;
  double const m_tol;
  Arr<Touch> m_touches;
};

}

Err findShadowCrossings(Arr<Edge const*> const& edges, crs::Set<Edge const*> const& silhouettes,
                        ShadowEnvelopes const& envelopes, Face const* shadowFace, TessEpsCntrl const& tols,
                        PntsOnConstEdges* pnts) {
  ShadowEnvelopes padded;
  std::vector<Envelope> boxes;
  std::vector<bool> mayTouch;
  Arr<Edge const*> others;
  for (Edge const* edge : edges) {
    boxes.push_back(padded[edge] = getPaddedEnvelope(*edge, envelopes.find(edge)->second));
    mayTouch.push_back(edge->numPnts() > 2 || silhouettes.count(edge));
    if (!mayTouch.back()) others.append(edge);
  }
  if (findInteriorEdgeIntersections(&others, tols, pnts, &padded, /*oldRules=*/false)) return ERR_FAILURE;

  for (int i = 0; i < edges.size(); ++i)
    for (int j = 0; j < i; ++j) {
      if (!(mayTouch[i] || mayTouch[j]) || !boxes[i].intersect(boxes[j], tols.getVertexEps())) continue;
      if (TouchingEdges(edges[i], edges[j], shadowFace, tols).appendTo(pnts)) return ERR_FAILURE;
    }
  return cleanEdgeIntPntList(&tols, pnts);
}
