// Whether loops cross each other. What can't be judged counts as crossing, so that damaged loops are rejected.

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "surfaces/SurfaceType.h"
#include "topology/Orientation.h"
#include "topology/PntWithinState.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopChainIter.h"
#include "topology/loops/LoopBoundaryPoints.h"

static char const A_SOURCE[] = "Edge";

namespace {

struct CoEdge {
  Edge const* edge;
  int side;
  Envelope reach;  // on a plane, all that the edge may meet; else unset
};

// A place where the one loop meets an edge of the other, which is then walked to see whether it changes sides.
struct Meeting {
  int position;  // of the edge in its loop
  Edge const* edge;
  double param;
  Edge const* met;
};

class LoopIntersection {
 public:
  LoopIntersection(EdgeLoop const* first, EdgeLoop const* second, TessEpsCntrl const& tol,
                   EdgeIntersectionCheckOptions const& options)
      : m_loops{first, second},
        m_faces{first->getFace(), second->getFace()},
        m_tol(tol),
        m_vertexTol(tol.getVertexEps()),
        m_checkType(options.checkType),
        m_allowOpenEnds(options.allowOpenLoopEnds && (first->isOpen() || second->isOpen())),
        m_useCaches(options.useEdgeDataCache),
        m_isOnOnePlane(m_faces[0] == m_faces[1] && m_faces[0] && m_faces[0]->surfaceType() == SURF_TYPE_PLANE) {}

  bool cross();
  int getTag(int loop) const { return m_crossing[loop] ? m_crossing[loop]->getTag() : -1; }

 private:
  CoEdge makeCoEdge(Edge const* edge, int loop) const;
  bool crossesFirstLoop(CoEdge const& edge, int position);
  void dropRepeatedContacts(CoEdge const& a, CoEdge const& b);
  bool edgesRunTogether(CoEdge const& a, CoEdge const& b, ConstEdgeIntPnt const& from, ConstEdgeIntPnt const& to) const;
  bool edgesCross(CoEdge const& a, CoEdge const& b) const;
  bool runOneWay(EdgeOverlap const& overlap, CoEdge const& a, CoEdge const& b) const;
  bool isInside(Edge const* edge, double param) const;
  bool anyPntIsInside(int loop) const;
  bool probeChangesSides();

  EdgeLoop const* m_loops[2];
  Face const* m_faces[2];
  TessEpsCntrl const& m_tol;
  double m_vertexTol;
  int m_checkType;
  bool m_allowOpenEnds, m_useCaches;
  bool m_isOnOnePlane;
  std::vector<CoEdge> m_firstLoop;
  std::vector<EdgeDataCache> m_caches;  // for the edges of the first loop

  // Of the two edges under test.
  Arr<ConstEdgeIntPnt> m_pnts;
  Arr<EdgeOverlap> m_overlaps;

  int m_probe = 0;  // the loop to walk: 0 or 1
  std::vector<Meeting> m_meetings;
  Edge const* m_crossing[2] = {nullptr, nullptr};
};

bool LoopIntersection::cross() {
  if (!m_faces[0] || !m_faces[1]) return A_FAIL(true, 5, "EdgeLoop has no face.");
  if (getCheckIdx(m_loops[0], m_loops[1], &m_probe)) return true;
  for (GEdge const* edge : LoopEdges(*m_loops[0])) {
    m_firstLoop.push_back(makeCoEdge(static_cast<Edge const*>(edge), /*loop=*/0));
  }
  if (m_useCaches) m_caches.resize(m_firstLoop.size());

  Envelope const* const envelope = m_loops[0]->getEnvelope();
  int position = 0;
  ConstEdgeLoopChainIter chain;
  for (chain.init(m_loops[1], envelope); !chain.isDone(); chain.increment(envelope)) {
    for (ConstEdgeChainIter edge(chain); !edge.isDone(); edge.increment()) {
      CoEdge const coEdge = makeCoEdge(edge.data(), /*loop=*/1);
      if (coEdge.side < 0) return A_FAIL(true, 5, "Something is corrupt.");
      if (crossesFirstLoop(coEdge, position++)) return true;
    }
  }
  return probeChangesSides();
}

CoEdge LoopIntersection::makeCoEdge(Edge const* edge, int loop) const {
  CoEdge coEdge{edge, edge->getSide(m_faces[loop]), {}};
  if (m_isOnOnePlane && edge->numPnts() >= 2 && !edge->calculateEnvelope(coEdge.side, &coEdge.reach)) {
    // The edge itself is a curve through its points, and bulges.
    (void)coEdge.reach.inflate(1.5);
  }
  return coEdge;
}

bool LoopIntersection::crossesFirstLoop(CoEdge const& b, int position) {
  EdgeDataCache cache;
  double const maxGap = 4 * m_tol.getTessTol();  // more than intersectEdges ever bridges
  for (size_t i = 0; i < m_firstLoop.size(); ++i) {
    CoEdge const& a = m_firstLoop[i];
    if (a.side < 0) return A_FAIL(true, 5, "Something is corrupt.");
    if (a.reach.isSet() && b.reach.isSet() && !a.reach.intersect(b.reach, maxGap)) continue;

    m_pnts.clear();
    m_overlaps.clear();
    if (intersectEdges(a.edge, b.edge, m_tol, &m_pnts, &m_overlaps, /*oldRules=*/false,
                       m_useCaches ? &m_caches[i] : nullptr, m_useCaches ? &cache : nullptr)) {
      if (edgeIsDegenerate(a.edge, m_tol) || edgeIsDegenerate(b.edge, m_tol)) continue;
      return A_FAIL(true, 5, "intersectEdges failed in EdgeLoop::intersectsLoop.");
    }
    dropRepeatedContacts(a, b);
    if (edgesCross(a, b)) {
      m_crossing[0] = a.edge;
      m_crossing[1] = b.edge;
      return true;
    }
    Edge const* const pair[2] = {a.edge, b.edge};
    for (ConstEdgeIntPnt const& pnt : m_pnts) {
      m_meetings.push_back(
          {m_probe == 0 ? int(i) : position, pair[m_probe], pnt.m_pnts[m_probe].m_edgeParam, pair[1 - m_probe]});
    }
  }
  return false;
}

// Where edges touch at a common end, the refinement may end at several places beside it.
void LoopIntersection::dropRepeatedContacts(CoEdge const& a, CoEdge const& b) {
  auto const isAtEnds = [](ConstEdgeIntPnt const& pnt) {
    return std::all_of(std::begin(pnt.m_pnts), std::end(pnt.m_pnts), [](PntOnConstEdge const& onEdge) {
      return std::min(std::abs(onEdge.m_edgeParam), std::abs(1 - onEdge.m_edgeParam)) <= DOUBLE_EPS;
    });
  };
  for (int i = m_pnts.size() - 1; i >= 0; --i) {
    ConstEdgeIntPnt const& pnt = m_pnts[i];
    bool const isRepeated =
        !isAtEnds(pnt) && std::any_of(m_pnts.begin(), m_pnts.end(), [&](ConstEdgeIntPnt const& end) {
          return isAtEnds(end) && edgesRunTogether(a, b, end, pnt);
        });
    if (isRepeated) m_pnts.remove(i);
  }
}

// From one contact to another one close by.
bool LoopIntersection::edgesRunTogether(CoEdge const& a, CoEdge const& b, ConstEdgeIntPnt const& from,
                                        ConstEdgeIntPnt const& to) const {
  constexpr double FARTHEST = 0.01;  // in chords
  XYZ places[2];
  for (int i : {0, 1}) {
    CoEdge const& coEdge = i == 0 ? a : b;
    double const start = from.m_pnts[i].m_edgeParam, end = to.m_pnts[i].m_edgeParam;
    EdgePnt middle;
    if (std::abs(end - start) * (coEdge.edge->numPnts() - 1) > FARTHEST ||
        evalRefinedEdgePoint(coEdge.edge, (start + end) / 2, &middle, /*refinementCurve=*/nullptr,
                             /*refineParam=*/false)) {
      return false;
    }
    m_faces[i]->evaluate(middle[coEdge.side], places[i]);
  }
  return vecDist(places[0], places[1]) <= DOUBLE_EPS;
}

// Whether the contacts of two edges are a crossing already, wherever else the loops run.
bool LoopIntersection::edgesCross(CoEdge const& a, CoEdge const& b) const {
  for (EdgeOverlap const& overlap : m_overlaps) {
    if (runOneWay(overlap, a, b)) return true;
  }
  switch (m_checkType) {
    case ICT_STRICT:
      if (!m_overlaps.empty()) return true;
      if (!m_allowOpenEnds) return !m_pnts.empty();
      return (m_loops[0]->isOpen() && anyPntIsInside(0)) || (m_loops[1]->isOpen() && anyPntIsInside(1));
    case ICT_ALLOW_EDGE_TOUCHING:
      return std::any_of(m_overlaps.begin(), m_overlaps.end(),
                         [&](EdgeOverlap const& overlap) {
                           auto const& [onA, onB] = overlap.m_edgeParams;
                           return (isInside(a.edge, onA[0]) || isInside(a.edge, onA[1])) &&
                                  (isInside(b.edge, onB[0]) || isInside(b.edge, onB[1]));
                         }) ||
             std::any_of(m_pnts.begin(), m_pnts.end(), [&](ConstEdgeIntPnt const& pnt) {
               return !isInside(a.edge, pnt.m_pnts[0].m_edgeParam) && !isInside(b.edge, pnt.m_pnts[1].m_edgeParam);
             });
    case ICT_ALLOW_BORDERLINE:
      return !m_overlaps.empty() || anyPntIsInside(0) || anyPntIsInside(1);
    default:
      return false;
  }
}

// Neighbours run their common boundary in opposite ways.
bool LoopIntersection::runOneWay(EdgeOverlap const& overlap, CoEdge const& a, CoEdge const& b) const {
  auto const& [onA, onB] = overlap.m_edgeParams;
  bool const edgesRunOneWay = (onA[1] >= onA[0]) == (onB[1] >= onB[0]);
  return edgesRunOneWay == (runsAgainstSurfaceSense(a.edge, a.side) == runsAgainstSurfaceSense(b.edge, b.side));
}

bool LoopIntersection::isInside(Edge const* edge, double param) const {
  return isEndpointOfEdge(param, edge, m_vertexTol) == NOT_AN_ENDPOINT;
}

bool LoopIntersection::anyPntIsInside(int loop) const {
  return std::any_of(m_pnts.begin(), m_pnts.end(), [&](ConstEdgeIntPnt const& pnt) {
    return isInside(pnt.m_pnts[loop].m_pEdge, pnt.m_pnts[loop].m_edgeParam);
  });
}

// Sorted, with the ends of the edge. Of those within 1e-9 the last one stays.
std::vector<double> getBreaks(std::vector<Meeting>::const_iterator begin, std::vector<Meeting>::const_iterator end) {
  std::vector<double> breaks = {0, 1};
  for (auto it = begin; it != end; ++it) breaks.push_back(it->param);
  std::sort(breaks.begin(), breaks.end());
  auto kept = breaks.end() - 1;
  for (auto it = kept; it != breaks.begin();) {
    if (*kept - *--it > DOUBLE_EPS) *--kept = *it;
  }
  breaks.erase(breaks.begin(), kept);
  return breaks;
}

// Whether the edges that met the other loop have pieces inside and pieces outside of it.
bool LoopIntersection::probeChangesSides() {
  std::stable_sort(m_meetings.begin(), m_meetings.end(),
                   [](Meeting const& a, Meeting const& b) { return a.position < b.position; });
  bool isSomeInside = false, isSomeOutside = false;
  for (auto begin = m_meetings.cbegin(), end = begin; begin != m_meetings.cend(); begin = end) {
    Edge const* const edge = begin->edge;
    end =
        std::find_if(begin, m_meetings.cend(), [&](Meeting const& other) { return other.position != begin->position; });
    int const side = edge->getSide(m_faces[m_probe]);
    std::vector<double> const breaks = getBreaks(begin, end);
    for (size_t i = 1; i < breaks.size(); ++i) {
      EdgePnt middle;
      if (edge->evalUV((breaks[i - 1] + breaks[i]) / 2, &middle)) return A_FAIL(true, 5, "Edge evaluation failed.");
      PntWithinState const state = m_loops[1 - m_probe]->pntWithin(
          middle[side], m_vertexTol, /*edge=*/nullptr, /*box=*/nullptr, /*metric=*/nullptr, /*cache=*/nullptr);
      isSomeInside |= state == PNT_INSIDE;
      isSomeOutside |= state == PNT_OUTSIDE;
      if (isSomeInside && isSomeOutside) {
        m_crossing[m_probe] = edge;
        m_crossing[1 - m_probe] = std::prev(end)->met;
        return true;
      }
    }
  }
  return false;
}

}

static bool intersectsLoopByOldModel(EdgeLoop const* loop, EdgeLoop const* other, TessEpsCntrl const& tol,
                                     EdgeIntersectionCheckOptions const& options, int* tag1, int* tag2) {
  bool strict = false;
  switch (options.checkType) {
    case ICT_ALLOW_EDGE_TOUCHING:
    case ICT_ALLOW_TOUCHING:
      break;
    default:
      A_WARN(8, "Unexpected type of checkType was encountered!");
      [[fallthrough]];
    case ICT_ALLOW_BORDERLINE:
      A_WARN(8, "ICT_ALLOW_BORDERLINE option should not be used for an old model");
      [[fallthrough]];
    case ICT_STRICT:
      strict = true;
  }
  return loop->intersectsLoopOLD(other, tol, strict,
                                 /*vertexContactIsCrossing=*/options.checkType == ICT_ALLOW_EDGE_TOUCHING,
                                 options.allowOpenLoopEnds, tag1, tag2);
}

bool EdgeLoop::intersectsLoop(EdgeLoop const* other, TessEpsCntrl const& tol,
                              EdgeIntersectionCheckOptions const& options, int* tag1, int* tag2) const {
  if (options.useOldModel) return intersectsLoopByOldModel(this, other, tol, options, tag1, tag2);
  if (tag1) *tag1 = -1;
  if (tag2) *tag2 = -1;
  if (!other) return A_FAIL(true, 5, "Null pointer input to EdgeLoop::intersectsLoop.");
  LoopIntersection intersection(this, other, tol, options);
  if (!intersection.cross()) return false;
  if (tag1) *tag1 = intersection.getTag(0);
  if (tag2) *tag2 = intersection.getTag(1);
  return true;
}

bool EdgeLoop::intersectsOtherLoops(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options,
                                    Face const* face, int* tag1, int* tag2) const {
  if (tag1) *tag1 = -1;
  if (tag2) *tag2 = -1;
  if (!isEnvelopeSet()) return A_FAIL(true, 5, "Envelope is not set for Edgeloop\n");
  if (!face) face = getFace();
  if (!face) {
    return A_FAIL(true, 5,
                  "Corrupt topology or invalid input in EdgeLoop::intersectsOtherLoops; function needs error return.");
  }
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop == this) continue;
    if (!loop->isEnvelopeSet()) return A_FAIL(true, 5, "Envelope is not set for Edgeloop\n");
    if (m_envelope.intersect(loop->m_envelope, 0.0) && intersectsLoop(loop, tol, options, tag1, tag2)) return true;
  }
  return false;
}

bool EdgeLoop::isLoopOk(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options, bool checkOrientation,
                        Face const* face) const {
  if (options.checkSelfIntersection &&
      intersectsSelf(options, tol, /*tag1=*/nullptr, /*tag2=*/nullptr, /*version=*/nullptr)) {
    return false;
  }
  if (intersectsOtherLoops(tol, options, face, /*tag1=*/nullptr, /*tag2=*/nullptr)) return false;
  return !checkOrientation || isOpen() || shouldBeCCW(face) == isCCW();
}
