#include "solids/analysis/ShadowOutline.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

// A direction that hardly any outline shares.
static UV const RAY_DIRECTION(0.8270805742745622, 0.5620833778521301);
static constexpr double RAY_OVERSHOOT = 0.1;
static constexpr double RAY_START_PARAM = 0.41;

namespace {

struct EdgeEnd {
  int edge = -1;
  int end = 0;  // 0: the start
};

class OutlineSearch {
 public:
  OutlineSearch(ShadowEnvelopes const& envelopes, Face* face, TessEpsCntrl const& tols)
      : m_envelopes(envelopes), m_face(face), m_tols(tols), m_tol(tols.getVertexEps()) {}

  Err addEdges(Arr<Edge*> const& edges, crs::Map<Edge const*, Arr<Edge const*>>* coincident);
  Err findStart(EdgeEnd* start);
  Err walk(EdgeEnd start, Arr<Edge*>* outline);

 private:
  struct OutlineEdge {
    Edge* edge;
    int vertices[2];
    EdgeProjectPntCurveCacheInfo curve;
  };

  Err findVertices(Edge const* edge, int* vertices);
  Err isCoincident(Edge const* edge, OutlineEdge* other, bool* coincides) const;

  bool findEdgeOnBox(int* edge, UV* direction) const;
  Err startAtBox(int edge, UV const& direction, EdgeEnd* start) const;
  Err startAtRay(EdgeEnd* start) const;
  Err findLastCrossing(Edge const& ray, UV const& rayStart, double rayLength, int* edge, double* param) const;
  bool mayMeetRay(Envelope const& envelope, UV const& rayStart, double rayLength) const;
  Err getTangent(int edge, double param, UV* tangent) const;
  EdgeEnd orientStart(int edge, bool isCounterClockwise) const;

  Err findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const;

  Envelope const& getEnvelope(Edge const* edge) const { return m_envelopes.find(edge)->second; }
  void setFlipped(int edge, bool isFlipped) const {
    uint8_t& flags = m_edges[edge].edge->m_edgeFlags;
    flags = isFlipped ? flags | EF_FLIPPED : flags & ~EF_FLIPPED;
  }

  ShadowEnvelopes const& m_envelopes;
  Face* const m_face;
  TessEpsCntrl const& m_tols;
  double const m_tol;

  std::vector<OutlineEdge> m_edges;  // without those that repeat another one
  PointFinder m_vertexFinder{m_tol};
  std::vector<Arr<EdgeEnd>> m_vertices;  // the ends that meet there
  Envelope m_envelope;
};

// An end within the tolerance of earlier ones belongs to the first of them.
Err OutlineSearch::findVertices(Edge const* edge, int* vertices) {
  UV const ends[2] = {edge->m_first[SHADOW_SIDE], edge->m_last[SHADOW_SIDE]};
  if (vecDist2dSqr(ends[0], ends[1]) <= m_tol * m_tol)
    return A_FAIL(ERR_FAILURE, 5, "Closed edge passed to addEdgeEnds.");
  for (int i = 0; i < 2; ++i) {
    XYZ const pnt(ends[i].u, ends[i].v, 0);
    vertices[i] = m_vertexFinder.find(pnt);
    if (vertices[i] >= 0) continue;
    vertices[i] = static_cast<int>(m_vertices.size());
    m_vertexFinder.add(pnt, vertices[i]);
    m_vertices.emplace_back();
  }
  if (vertices[0] == vertices[1])
    return A_FAIL(ERR_FAILURE, 5, "vertIndices was not set correctly, or a closed shadow edge exists.");
  return ERR_SUCCESS;
}

// For edges with the same vertices.
Err OutlineSearch::isCoincident(Edge const* edge, OutlineEdge* other, bool* coincides) const {
  *coincides = getEnvelope(edge).intersect(getEnvelope(other->edge), m_tol);
  if (!*coincides || (edge->numPnts() == 2 && other->edge->numPnts() == 2)) return ERR_SUCCESS;
  EdgePnt middle;
  double param, dist;
  if (edge->evalUV(0.5, &middle) ||
      other->edge->projectUVPnt(m_face, middle[SHADOW_SIDE], &param, &dist, &other->curve))
    return ERR_FAILURE;
  *coincides = dist < m_tol;
  return ERR_SUCCESS;
}

Err OutlineSearch::addEdges(Arr<Edge*> const& edges, crs::Map<Edge const*, Arr<Edge const*>>* coincident) {
  crs::Map<std::pair<int, int>, Arr<int>> edgesByVertices;
  for (Edge* edge : edges) {
    int vertices[2];
    if (findVertices(edge, vertices)) return ERR_FAILURE;
    Arr<int>& rivals = edgesByVertices[std::minmax(vertices[0], vertices[1])];
    bool coincides = false;
    for (int i = 0; i < rivals.size() && !coincides; ++i) {
      OutlineEdge& rival = m_edges[rivals[i]];
      if (isCoincident(edge, &rival, &coincides)) return ERR_FAILURE;
      if (coincides) (*coincident)[rival.edge].append(edge);
    }
    if (coincides) continue;

    int const index = static_cast<int>(m_edges.size());
    rivals.append(index);
    for (int end = 0; end < 2; ++end) m_vertices[vertices[end]].append({index, end});
    m_envelope.updateEnvelopeForEnv(getEnvelope(edge));
    m_edges.push_back({edge, {vertices[0], vertices[1]}, {}});
  }
  return ERR_SUCCESS;
}

// A straight edge on the box around the shadow is certainly on the outline.
Err OutlineSearch::findStart(EdgeEnd* start) {
  int edge;
  UV direction;
  return findEdgeOnBox(&edge, &direction) ? startAtBox(edge, direction, start) : startAtRay(start);
}

bool OutlineSearch::findEdgeOnBox(int* edge, UV* direction) const {
  for (int corner = 0; corner < 2; ++corner)
    for (int coord = 0; coord < 2; ++coord)
      for (*edge = 0; *edge < static_cast<int>(m_edges.size()); ++*edge) {
        Envelope const& envelope = getEnvelope(m_edges[*edge].edge);
        double const place = envelope[corner][coord];
        if (!(std::fabs(place - m_envelope[corner][coord]) < 2 * m_tol)) continue;
        if (!(std::fabs(place - envelope[1 - corner][coord]) < DOUBLE_EPS)) continue;
        // Counter-clockwise around the box.
        *direction = UV();
        (*direction)[1 - coord] = corner == coord ? -1 : 1;
        return true;
      }
  return false;
}

Err OutlineSearch::getTangent(int edge, double param, UV* tangent) const {
  EdgePnt pnt, derivative;
  if (m_edges[edge].edge->evalUV(param, &pnt, &derivative)) return ERR_FAILURE;
  *tangent = derivative[SHADOW_SIDE];
  return tangent->makeUnit();
}

// Flips the edge as the outer loop asks for, and gives the end where it leaves the edge.
EdgeEnd OutlineSearch::orientStart(int edge, bool isCounterClockwise) const {
  setFlipped(edge, isFaceAgainstParameters(m_face) == isCounterClockwise);
  return {edge, edgeRunsWithLoop(m_edges[edge].edge, SHADOW_SIDE) ? 1 : 0};
}

Err OutlineSearch::startAtBox(int edge, UV const& direction, EdgeEnd* start) const {
  UV tangent;
  if (getTangent(edge, 0.5, &tangent)) return A_FAIL(ERR_FAILURE, 8, "Edge has an interior singularity.");
  double const agreement = vecDot2d(tangent, direction);
  if (std::fabs(agreement) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in ExtrusionAnalyzer::computeShadow_().");
  *start = orientStart(edge, agreement > 0);
  return ERR_SUCCESS;
}

// The last edge that a ray from inside the shadow meets is on the outline too.
Err OutlineSearch::startAtRay(EdgeEnd* start) const {
  EdgePnt inside;
  if (m_edges[0].edge->evalUV(RAY_START_PARAM, &inside)) return ERR_FAILURE;
  UV const rayStart = inside[SHADOW_SIDE];
  double const length =
      std::min((m_envelope[1][0] - rayStart.u) / RAY_DIRECTION.u, (m_envelope[1][1] - rayStart.v) / RAY_DIRECTION.v) +
      RAY_OVERSHOOT;
  Edge ray(/*geom=*/nullptr, /*hist=*/nullptr, m_face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  if (ray.add2EdgePnts(SHADOW_SIDE, rayStart, rayStart + RAY_DIRECTION * length, /*updateEnvelopes=*/false))
    return A_FAIL(ERR_FAILURE, 5, "ExtrusionAnalyzer::computeShadow_(): cannot create a temporary edge.");

  int edge = -1;
  double param = 0;
  if (findLastCrossing(ray, rayStart, length, &edge, &param)) return ERR_FAILURE;
  if (edge < 0) return A_FAIL(ERR_FAILURE, 5, "Failed to set initial boundary edge.");
  UV tangent;
  if (getTangent(edge, param, &tangent)) return A_FAIL(ERR_FAILURE, 5, "Edge has a singularity.");
  double const turn = vecCross2d(RAY_DIRECTION, tangent);
  if (std::fabs(turn) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Expected shadow edge to be transverse to random ray direction.");
  *start = orientStart(edge, turn > 0);
  return ERR_SUCCESS;
}

Err OutlineSearch::findLastCrossing(Edge const& ray, UV const& rayStart, double rayLength, int* edge,
                                    double* param) const {
  Envelope rayEnvelope;
  if (ray.calculateEnvelope(SHADOW_SIDE, &rayEnvelope)) return ERR_FAILURE;
  double last = -DOUBLE_EPS;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    Envelope const& envelope = getEnvelope(m_edges[i].edge);
    if (!envelope.intersect(rayEnvelope, m_tol) || !mayMeetRay(envelope, rayStart, rayLength)) continue;
    Arr<ConstEdgeIntPnt> crossings;
    if (intersectEdges(&ray, m_edges[i].edge, m_tols, &crossings, /*overlaps=*/nullptr, /*oldRules=*/false))
      return ERR_FAILURE;
    for (ConstEdgeIntPnt const& crossing : crossings) {
      if (!(crossing.m_pnts[0].m_edgeParam > last)) continue;
      last = crossing.m_pnts[0].m_edgeParam;
      *edge = i;
      *param = crossing.m_pnts[1].m_edgeParam;
    }
  }
  return ERR_SUCCESS;
}

// Whether the ray comes into the circle about the box whose radius is the diagonal.
bool OutlineSearch::mayMeetRay(Envelope const& envelope, UV const& rayStart, double rayLength) const {
  UV centre, size;
  if (envelope.getCenter(centre) || envelope.getDimensions(size)) return true;
  double along, across;
  projectPointToLine2d(centre, rayStart, RAY_DIRECTION, &along, &across);
  double const radius = vecLength2d(size);
  if (across - DOUBLE_EPS > radius) return false;
  double const halfChord = std::sqrt(std::max(0.0, radius * radius - across * across));
  return along + halfChord >= -DOUBLE_EPS && along - halfChord <= rayLength + DOUBLE_EPS;
}

// The neighbour on the right, where several edges meet: outside, that is.
Err OutlineSearch::findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const {
  Arr<EdgeEnd> const& ends = m_vertices[m_edges[arrival.edge].vertices[arrival.end]];
  int const count = ends.size();
  if (count < 2) return A_FAIL(ERR_FAILURE, 5, "Expected at least two edges at each vertex.");

  Arr<int> order;
  if (count == 2) {
    order.append(0);
    order.append(1);
  } else {
    Arr<PntOnEdge> pnts;
    Arr<PntOnEdge*> pntPointers;
    pnts.reserve(count);
    for (EdgeEnd const& end : ends) {
      Edge* const edge = m_edges[end.edge].edge;
      pnts.append(PntOnEdge(edge, end.end, end.end ? edge->m_last : edge->m_first));
    }
    for (PntOnEdge& pnt : pnts) pntPointers.append(&pnt);
    bool isAmbiguous = false;
    if (sortEdgesAtVertexOnFace(pntPointers, m_face, /*mode=*/0, &order, &isAmbiguous)) return ERR_FAILURE;
    if (isAmbiguous)
      return A_FAIL(ERR_FAILURE, 5, "Ambiguous cyclical edge sort in ExtrusionAnalyzer::computeShadow_().");
  }
  int place = 0;
  while (ends[order[place]].edge != arrival.edge) ++place;
  *departure = ends[order[(place + 1) % count]];
  return ERR_SUCCESS;
}

Err OutlineSearch::walk(EdgeEnd current, Arr<Edge*>* outline) {
  int const start = current.edge;
  outline->append(m_edges[start].edge);
  for (size_t i = 0; i < m_edges.size(); ++i) {
    EdgeEnd next;
    if (findNextEdge(current, &next)) return ERR_FAILURE;
    setFlipped(next.edge, next.end == 1);
    if (next.edge == start) return ERR_SUCCESS;
    outline->append(m_edges[next.edge].edge);
    current = {next.edge, 1 - next.end};
  }
  return A_FAIL(ERR_FAILURE, 8, "Infinite loop in ExtrusionAnalyzer::computeShadow_().");
}

}

Err findShadowOutline(Arr<Edge*> const& edges, ShadowEnvelopes const& envelopes, Face* shadowFace,
                      TessEpsCntrl const& tols, crs::Map<Edge const*, Arr<Edge const*>>* coincident,
                      Arr<Edge*>* outline) {
  OutlineSearch search(envelopes, shadowFace, tols);
  EdgeEnd start;
  if (search.addEdges(edges, coincident) || search.findStart(&start)) return ERR_FAILURE;
  return search.walk(start, outline);
}
