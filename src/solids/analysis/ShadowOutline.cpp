#include "solids/analysis/ShadowOutline.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

// A direction that hardly any outline shares.
static UV const RAY_DIRECTION(0.8270805742745622, 0.5620833778521301);
static constexpr double RAY_START_PARAM = 0.41;
static constexpr int STEPS_PER_CHORD = 8;
static constexpr int NUM_HALVINGS = 40;

namespace {

struct EdgeEnd {
  int edge = -1;
  int end = 0;  // 0: the start
};

// Where between two parameters the points of an edge begin to have a property.
template <class Property>
double findChange(Edge const& edge, double without, double with, EdgePnt* pnt, Property const& hasProperty) {
  for (int i = 0; i < NUM_HALVINGS; ++i) {
    double const middle = (without + with) / 2;
    (void)edge.evalUV(middle, pnt);
    (hasProperty((*pnt)[SHADOW_SIDE]) ? with : without) = middle;
  }
  return with;
}

class OutlineSearch {
 public:
  OutlineSearch(ShadowEnvelopes const& envelopes, Face* face, TessEpsCntrl const& tols)
      : m_envelopes(envelopes), m_face(face), m_tol(tols.getVertexEps()) {}

  Err addEdges(Arr<Edge*> const& edges, crs::Map<Edge const*, Arr<Edge const*>>* coincident);
  Err findStart(EdgeEnd* start);
  Err walk(EdgeEnd start, Arr<Edge*>* outline);
  Arr<Edge const*> findOtherPieces(int edge) const;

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
  void findLastCrossing(UV const& rayStart, int* edge, double* param) const;
  Err getTangent(int edge, double param, UV* tangent) const;
  EdgeEnd orientStart(int edge, bool isCounterClockwise) const;

  UV getEnd(EdgeEnd const& end) const {
    Edge const& edge = *m_edges[end.edge].edge;
    return (end.end ? edge.m_last : edge.m_first)[SHADOW_SIDE];
  }
  double getReach(EdgeEnd const& from) const;
  UV getExit(EdgeEnd const& from, double radius) const;
  Err findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const;

  Envelope const& getEnvelope(Edge const* edge) const { return m_envelopes.find(edge)->second; }
  void setFlipped(int edge, bool isFlipped) const {
    uint8_t& flags = m_edges[edge].edge->m_edgeFlags;
    flags = isFlipped ? flags | EF_FLIPPED : flags & ~EF_FLIPPED;
  }

  ShadowEnvelopes const& m_envelopes;
  Face* const m_face;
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

// The last edge that a ray meets from some place in the shadow is on the outline too.
Err OutlineSearch::startAtRay(EdgeEnd* start) const {
  EdgePnt inShadow;
  if (m_edges[0].edge->evalUV(RAY_START_PARAM, &inShadow)) return ERR_FAILURE;
  int edge = 0;
  double param = RAY_START_PARAM;
  findLastCrossing(inShadow[SHADOW_SIDE], &edge, &param);
  UV tangent;
  if (getTangent(edge, param, &tangent)) return A_FAIL(ERR_FAILURE, 5, "Edge has a singularity.");
  double const turn = vecCross2d(RAY_DIRECTION, tangent);
  if (std::fabs(turn) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Expected shadow edge to be transverse to random ray direction.");
  *start = orientStart(edge, turn > 0);
  return ERR_SUCCESS;
}

// An edge that changes sides between two samples crosses the ray in between. One that does so twice leaves the last crossing
// to another edge, which is on the outline as well.
void OutlineSearch::findLastCrossing(UV const& rayStart, int* edge, double* param) const {
  auto const isOnLeft = [&](UV const& pnt) { return vecCross2d(RAY_DIRECTION, pnt - rayStart) > 0; };
  double farthest = DOUBLE_EPS;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    Edge const& candidate = *m_edges[i].edge;
    int const numSteps = candidate.numPnts() == 2 ? 1 : (candidate.numPnts() - 1) * STEPS_PER_CHORD;
    bool wasOnLeft = isOnLeft(candidate.m_first[SHADOW_SIDE]);
    for (int step = 1; step <= numSteps; ++step) {
      EdgePnt pnt;
      (void)candidate.evalUV(double(step) / numSteps, &pnt);
      if (isOnLeft(pnt[SHADOW_SIDE]) == wasOnLeft) continue;
      double const place = findChange(candidate, (step - 1.0) / numSteps, double(step) / numSteps, &pnt,
                                      [&](UV const& uv) { return isOnLeft(uv) != wasOnLeft; });
      wasOnLeft = !wasOnLeft;
      double const dist = vecDot2d(RAY_DIRECTION, UV(pnt[SHADOW_SIDE]) - rayStart);
      if (dist <= farthest) continue;
      farthest = dist;
      *edge = i;
      *param = place;
    }
  }
}

// Where the edge leaves the circle about its end, seen from there: the ends at a vertex differ by up to the tolerance, which
// would turn short edges about.
UV OutlineSearch::getExit(EdgeEnd const& from, double radius) const {
  Edge const& edge = *m_edges[from.edge].edge;
  UV const centre = getEnd(from);
  int const last = edge.numPnts() - 1;
  auto const isOutside = [&](UV const& pnt) { return vecDist2d(pnt, centre) > radius; };
  int i = 1;
  while (i < last && !isOutside(edge.getPnt(from.end ? last - i : i)[SHADOW_SIDE])) ++i;
  double const inside = (i - 1.0) / last, outside = double(i) / last;
  EdgePnt exit;
  findChange(edge, from.end ? 1 - inside : inside, from.end ? 1 - outside : outside, &exit, isOutside);
  return UV(exit[SHADOW_SIDE]) - centre;
}

// How far the edge gets away from its end.
double OutlineSearch::getReach(EdgeEnd const& from) const {
  Edge const& edge = *m_edges[from.edge].edge;
  UV const centre = getEnd(from);
  double reach = 0;
  for (int i = 0; i < edge.numPnts(); ++i) reach = std::max(reach, vecDist2d(edge.getPnt(i)[SHADOW_SIDE], centre));
  return reach;
}

// The neighbour on the right, where several edges meet: outside, that is. Silhouettes touch the shadows of edges, so that
// directions at the vertex tell little; but since edges don't cross, they leave any circle about it in their order there.
// Two edges are told apart best on the largest circle that both leave.
Err OutlineSearch::findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const {
  Arr<EdgeEnd> const& ends = m_vertices[m_edges[arrival.edge].vertices[arrival.end]];
  if (ends.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Expected at least two edges at each vertex.");
  double const arrivalRadius = getReach(arrival) / 2;
  auto const getTurn = [&](EdgeEnd const& end, double radius) {
    UV const back = getExit(arrival, std::min(radius, arrivalRadius));
    UV const ahead = getExit(end, radius);
    return isFaceAgainstParameters(m_face) ? vecAngle2d(ahead, back) : vecAngle2d(back, ahead);
  };
  double departureRadius = 0;
  for (EdgeEnd const& end : ends) {
    if (end.edge == arrival.edge) continue;
    double const radius = getReach(end) / 2;
    if (departureRadius > 0) {
      double const common = std::min(radius, departureRadius);
      double const difference = getTurn(end, common) - getTurn(*departure, common);
      if (std::fabs(difference) <= DOUBLE_EPS)
        return A_FAIL(ERR_FAILURE, 5, "Ambiguous cyclical edge sort in ExtrusionAnalyzer::computeShadow_().");
      if (difference > 0) continue;
    }
    *departure = end;
    departureRadius = radius;
  }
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

// One edge of each piece of the shadow that doesn't hang together with the edge given.
Arr<Edge const*> OutlineSearch::findOtherPieces(int edge) const {
  std::vector<bool> isReached(m_edges.size());
  auto const reachPiece = [&](int first) {
    std::vector<int> piece = {first};
    isReached[first] = true;
    for (size_t k = 0; k < piece.size(); ++k)
      for (int const vertex : m_edges[piece[k]].vertices)
        for (EdgeEnd const& end : m_vertices[vertex]) {
          if (isReached[end.edge]) continue;
          isReached[end.edge] = true;
          piece.push_back(end.edge);
        }
  };
  reachPiece(edge);
  Arr<Edge const*> others;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    if (isReached[i]) continue;
    others.append(m_edges[i].edge);
    reachPiece(i);
  }
  return others;
}

}

Err findShadowOutline(Arr<Edge*> const& edges, ShadowEnvelopes const& envelopes, Face* shadowFace,
                      TessEpsCntrl const& tols, crs::Map<Edge const*, Arr<Edge const*>>* coincident,
                      Arr<Edge*>* outline, Arr<Edge const*>* otherPieces) {
  OutlineSearch search(envelopes, shadowFace, tols);
  EdgeEnd start;
  if (search.addEdges(edges, coincident) || search.findStart(&start)) return ERR_FAILURE;
  *otherPieces = search.findOtherPieces(start.edge);
  return search.walk(start, outline);
}
