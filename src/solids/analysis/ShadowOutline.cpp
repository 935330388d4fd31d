#include "solids/analysis/ShadowOutline.h"

#include <array>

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
static constexpr double MOST_HAIR_ANGLE = 0.003;  // silhouettes part at larger ones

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
  void removeDeadEnds();
  Err findStart(EdgeEnd* start);
  Err walk(EdgeEnd start, Arr<Edge*>* outline, Arr<Edge const*>* otherPieces);
  Arr<Edge const*> findOtherPieces(int edge) const;

 private:
  struct OutlineEdge {
    Edge* edge;
    int vertices[2];
    EdgeProjectPntCurveCacheInfo curve;
  };

  Err findVertices(Edge const* edge, int* vertices);
  Err isCoincident(Edge const* edge, OutlineEdge* other, bool* coincides) const;

  bool findEdgeOnBox(int* edge, UV* outwards) const;
  void findLastCrossing(UV const& rayStart, UV const& ray, int* edge, double* param) const;
  Err getTangent(int edge, double param, UV* tangent) const;

  UV getEnd(EdgeEnd const& end) const {
    Edge const& edge = *m_edges[end.edge].edge;
    return (end.end ? edge.m_last : edge.m_first)[SHADOW_SIDE];
  }
  double getReach(EdgeEnd const& from) const;
  UV getExit(EdgeEnd const& from, double radius) const;
  Err findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const;

  Envelope const& getEnvelope(Edge const* edge) const { return m_envelopes.find(edge)->second; }

  ShadowEnvelopes const& m_envelopes;
  Face* const m_face;
  double const m_tol;

  std::vector<OutlineEdge> m_edges;  // without those that repeat another one
  PointFinder m_vertexFinder{m_tol};
  std::vector<Arr<EdgeEnd>> m_vertices;  // the ends that meet there
  Envelope m_envelope;
};

// An end within the tolerance of earlier ones belongs to the first of them. Sides almost parallel to the direction cast mere
// dots: these may have one vertex.
Err OutlineSearch::findVertices(Edge const* edge, int* vertices) {
  UV const ends[2] = {edge->m_first[SHADOW_SIDE], edge->m_last[SHADOW_SIDE]};
  Envelope const& envelope = getEnvelope(edge);
  bool const isDot = vecDist2d(envelope[0], envelope[1]) <= 2 * m_tol;
  if (!isDot && vecDist2dSqr(ends[0], ends[1]) <= m_tol * m_tol)
    return A_FAIL(ERR_FAILURE, 5, "Closed edge passed to addEdgeEnds.");
  for (int i = 0; i < 2; ++i) {
    XYZ const pnt(ends[i].u, ends[i].v, 0);
    vertices[i] = m_vertexFinder.find(pnt);
    if (vertices[i] >= 0) continue;
    vertices[i] = static_cast<int>(m_vertices.size());
    m_vertexFinder.add(pnt, vertices[i]);
    m_vertices.emplace_back();
  }
  if (!isDot && vertices[0] == vertices[1])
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
    if (vertices[0] == vertices[1]) continue;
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

// Where edges run a hair apart, some end beside another one. The way around the shadow passes such dead ends by.
void OutlineSearch::removeDeadEnds() {
  for (int vertex = 0; vertex < static_cast<int>(m_vertices.size()); ++vertex)
    for (int at = vertex; m_vertices[at].size() == 1;) {
      EdgeEnd const end = m_vertices[at][0];
      m_vertices[at].clear();
      at = m_edges[end.edge].vertices[1 - end.end];
      Arr<EdgeEnd>& ends = m_vertices[at];
      for (int i = 0; i < ends.size(); ++i)
        if (ends[i].edge == end.edge) ends.remove(i);
    }
}

// The last edge that a ray meets from some place in the shadow is on the outline. From a straight edge on the box around the
// shadow that is the edge itself, unless another one runs a hair farther out.
Err OutlineSearch::findStart(EdgeEnd* start) {
  if (m_edges.empty()) return A_FAIL(ERR_FAILURE, 5, "Failed to set initial boundary edge.");
  int edge = 0;
  double param = RAY_START_PARAM;
  UV direction = RAY_DIRECTION;
  if (findEdgeOnBox(&edge, &direction)) param = 0.5;
  EdgePnt inShadow;
  if (m_edges[edge].edge->evalUV(param, &inShadow)) return ERR_FAILURE;
  findLastCrossing(inShadow[SHADOW_SIDE], direction, &edge, &param);
  UV tangent;
  if (getTangent(edge, param, &tangent)) return A_FAIL(ERR_FAILURE, 5, "Edge has a singularity.");
  double const turn = vecCross2d(direction, tangent);
  if (std::fabs(turn) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Expected shadow edge to be transverse to random ray direction.");
  *start = {edge, isFaceAgainstParameters(m_face) == (turn > 0) ? 0 : 1};
  return ERR_SUCCESS;
}

bool OutlineSearch::findEdgeOnBox(int* edge, UV* outwards) const {
  for (int corner = 0; corner < 2; ++corner)
    for (int coord = 0; coord < 2; ++coord)
      for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
        Envelope const& envelope = getEnvelope(m_edges[i].edge);
        double const place = envelope[corner][coord];
        if (!(std::fabs(place - m_envelope[corner][coord]) < 2 * m_tol)) continue;
        if (!(std::fabs(place - envelope[1 - corner][coord]) < DOUBLE_EPS)) continue;
        *edge = i;
        *outwards = UV();
        (*outwards)[coord] = corner ? 1 : -1;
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

// An edge that changes sides between two samples crosses the ray in between. One that does so twice leaves the last crossing
// to another edge, which is on the outline as well.
void OutlineSearch::findLastCrossing(UV const& rayStart, UV const& ray, int* edge, double* param) const {
  auto const isOnLeft = [&](UV const& pnt) { return vecCross2d(ray, pnt - rayStart) > 0; };
  double farthest = DOUBLE_EPS;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    Edge const& candidate = *m_edges[i].edge;
    // Curved edges bulge out of their envelopes, but by less than half of their size.
    Envelope const& envelope = getEnvelope(&candidate);
    UV const low = envelope[0], high = envelope[1];
    if (vecDot2d(ray, (low + high) * 0.5 - rayStart) + vecDist2d(low, high) <= farthest) continue;
    int const numSteps = candidate.numPnts() == 2 ? 1 : (candidate.numPnts() - 1) * STEPS_PER_CHORD;
    bool wasOnLeft = isOnLeft(candidate.m_first[SHADOW_SIDE]);
    for (int step = 1; step <= numSteps; ++step) {
      EdgePnt pnt;
      (void)candidate.evalUV(double(step) / numSteps, &pnt);
      if (isOnLeft(pnt[SHADOW_SIDE]) == wasOnLeft) continue;
      double const place = findChange(candidate, (step - 1.0) / numSteps, double(step) / numSteps, &pnt,
                                      [&](UV const& uv) { return isOnLeft(uv) != wasOnLeft; });
      wasOnLeft = !wasOnLeft;
      double const dist = vecDot2d(ray, UV(pnt[SHADOW_SIDE]) - rayStart);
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
//
// Sides almost parallel to the direction cast edges a hair apart. One that runs back beside the arrival lies inside, and of two
// that leave side by side the one on the right is outside.
Err OutlineSearch::findNextEdge(EdgeEnd const& arrival, EdgeEnd* departure) const {
  Arr<EdgeEnd> const& ends = m_vertices[m_edges[arrival.edge].vertices[arrival.end]];
  if (ends.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Expected at least two edges at each vertex.");
  bool const isFlipped = isFaceAgainstParameters(m_face);
  double const arrivalRadius = getReach(arrival) / 2;
  auto const getTurn = [&](EdgeEnd const& end, double radius) {
    double const backRadius = std::min(radius, arrivalRadius);
    UV const back = getExit(arrival, backRadius);
    UV const ahead = getExit(end, radius);
    double const turn = isFlipped ? vecAngle2d(ahead, back) : vecAngle2d(back, ahead);
    return turn < std::min(MOST_HAIR_ANGLE, m_tol / backRadius) ? turn + TWO_PI : turn;
  };
  double departureRadius = 0;
  for (EdgeEnd const& end : ends) {
    if (end.edge == arrival.edge) continue;
    double const radius = getReach(end) / 2;
    if (departureRadius > 0) {
      double const common = std::min(radius, departureRadius);
      double difference = getTurn(end, common) - getTurn(*departure, common);
      if (std::fabs(difference) <= DOUBLE_EPS)
        difference = vecCross2d(getExit(end, common), getEnd(end) - getEnd(*departure)) * (isFlipped ? -1 : 1) / common;
      if (std::fabs(difference) <= DOUBLE_EPS)
        return A_FAIL(ERR_FAILURE, 5, "Ambiguous cyclical edge sort in ExtrusionAnalyzer::computeShadow_().");
      if (difference > 0) continue;
    }
    *departure = end;
    departureRadius = radius;
  }
  return ERR_SUCCESS;
}

// The outline is what the walk goes round again: it may have begun on an edge a hair beside it. An edge walked both ways leads to
// edges a hair inside, and back: all these are left out.
Err OutlineSearch::walk(EdgeEnd current, Arr<Edge*>* outline, Arr<Edge const*>* otherPieces) {
  std::vector<EdgeEnd> way;
  std::vector<std::array<int, 2>> places(m_edges.size(), {-1, -1});  // on the way, by the end where it leaves the edge
  while (places[current.edge][current.end] < 0) {
    places[current.edge][current.end] = static_cast<int>(way.size());
    way.push_back(current);
    EdgeEnd next;
    if (findNextEdge(current, &next)) return ERR_FAILURE;
    current = {next.edge, 1 - next.end};
  }

  int const first = places[current.edge][current.end];
  for (int i = first; i < static_cast<int>(way.size()); ++i) {
    Edge* const edge = m_edges[way[i].edge].edge;
    int const wayBack = places[way[i].edge][1 - way[i].end];
    if (wayBack < first) {
      edge->m_edgeFlags = way[i].end ? edge->m_edgeFlags & ~EF_FLIPPED : edge->m_edgeFlags | EF_FLIPPED;
      outline->append(edge);
    } else if (wayBack > i && !outline->empty()) {
      for (; i < wayBack; ++i) otherPieces->append(m_edges[way[i].edge].edge);
    } else {
      return A_FAIL(ERR_FAILURE, 8, "Infinite loop in ExtrusionAnalyzer::computeShadow_().");
    }
  }
  return ERR_SUCCESS;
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
  if (search.addEdges(edges, coincident)) return ERR_FAILURE;
  search.removeDeadEnds();
  if (search.findStart(&start)) return ERR_FAILURE;
  *otherPieces = search.findOtherPieces(start.edge);
  return search.walk(start, outline, otherPieces);
}
