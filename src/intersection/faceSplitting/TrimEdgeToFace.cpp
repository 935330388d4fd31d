// Where one edge crosses the boundary of a face, and what it does from there on.

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeEntersFace.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/faceSplitting/TrimEdgeChainToFace.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

Err getOverlapEnds(Edge* edge, int which, EdgeOverlap const& overlap, PntOnEdge ends[2]) {
  if (!edge || which < 0 || which > 1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getOverlapEnds.");
  for (int end : {0, 1}) ends[end] = PntOnEdge(edge, overlap.m_edgeParams[which][end], overlap.m_edgePnts[which][end]);
  return ERR_SUCCESS;
}

namespace {

class EdgeTrimmer {
 public:
  EdgeTrimmer(Face* face, Edge* edge, TessEpsCntrl const& tols, Arr<ChainEdgeSegment>& segments)
      : m_face(face), m_edge(edge), m_tols(tols), m_tol(tols.getVertexEps()), m_segments(segments) {}

  Err findContacts(bool intersectFlag, crs::Map<Edge const*, EdgeDataCache>* edgeCache) {
    Envelope envelope;
    if (m_edge->calculateEnvelope(m_edge->getSide(m_face), &envelope)) return ERR_FAILURE;
    for (EdgeLoop* loop = m_face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      Envelope const* const loopEnvelope = loop->GEdgeLoop::getEnvelope();
      if (loopEnvelope && !loopEnvelope->intersect(envelope, m_tol)) continue;
      for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
        EdgeDataCache* const cache = edgeCache ? &(*edgeCache)[it.data()] : nullptr;
        if (addContactsWith(it.data(), intersectFlag, cache)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err sortAndThinOut() {
    std::stable_sort(m_segments.begin(), m_segments.end(),
                     [](auto const& a, auto const& b) { return a.m_start < b.m_start; });
    for (int i = m_segments.size() - 1; i > 0; --i) {
      ChainEdgeSegment const &before = m_segments[i - 1], &segment = m_segments[i];
      XYZ pnts[2];
      if (m_edge->evalxyz(before.m_start.m_edgeParam, pnts[0], nullptr, nullptr) ||
          m_edge->evalxyz(segment.m_start.m_edgeParam, pnts[1], nullptr, nullptr)) {
        return ERR_FAILURE;
      }
      if (vecDist(pnts[0], pnts[1]) >= m_tol) continue;
      if (!segment.m_startsOverlap) {
        m_segments.remove(i);
      } else if (!before.m_startsOverlap) {
        m_segments.remove(i - 1);
      }
    }
    return ERR_SUCCESS;
  }

  bool isAt(WhichEnd end, ChainEdgeSegment const& segment) const {
    return isEndpointOfEdge(segment.m_start.m_edgeParam, m_edge, m_tol) == end;
  }

  // Nothing starts at the end of the edge, and only one piece at its start.
  void dropPiecesWithoutLength(bool* endOnBoundary, PntOnEdge* endPnt) {
    if (!m_segments.empty() && isAt(END_OF_EDGE, m_segments.back())) {
      if (endOnBoundary) *endOnBoundary = true;
      if (endPnt) *endPnt = m_segments.back().m_bndyPnt;
      m_segments.remove(m_segments.size() - 1);
    }
    if (m_segments.size() > 1 && isAt(START_OF_EDGE, m_segments[1])) m_segments.remove(1);
  }

  Err classify() {
    for (int i = 0; i < m_segments.size(); ++i)
      if (!m_segments[i].m_startsOverlap && classify(i)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  // The edge may also start away from the boundary.
  Err settleStart(bool* startOnBoundary, PntOnEdge* startPnt) {
    if (!m_segments.empty() && isAt(START_OF_EDGE, m_segments.front())) {
      if (startOnBoundary) *startOnBoundary = true;
      if (startPnt) *startPnt = m_segments.front().m_bndyPnt;
      return ERR_SUCCESS;
    }
    ChainEdgeSegment start;
    start.m_start = PntOnConstEdge(m_edge, 0, m_edge->m_first);
    if (isWithinFace(m_edge->m_first, &start.m_inside)) return ERR_FAILURE;
    m_segments.insert(0, start);
    return ERR_SUCCESS;
  }

 private:
  Err addContactsWith(Edge* boundaryEdge, bool intersectFlag, EdgeDataCache* cache) {
    Arr<ConstEdgeIntPnt> crossings;
    Arr<EdgeOverlap> overlaps;
    if (intersectEdges(boundaryEdge, m_edge, m_tols, &crossings, &overlaps, intersectFlag, cache, &m_cache)) {
      return ERR_FAILURE;
    }
    for (ConstEdgeIntPnt const& crossing : crossings) addStart(crossing.m_pnts[1], crossing.m_pnts[0], false);
    for (EdgeOverlap const& overlap : overlaps) {
      PntOnEdge onBoundary[2], onEdge[2];
      if (getOverlapEnds(boundaryEdge, 0, overlap, onBoundary) || getOverlapEnds(m_edge, 1, overlap, onEdge)) {
        return ERR_FAILURE;
      }
      int const first = onEdge[0] < onEdge[1] ? 0 : 1;
      addStart(onEdge[first], onBoundary[first], true);
    }
    return ERR_SUCCESS;
  }

  void addStart(PntOnConstEdge const& onEdge, PntOnConstEdge const& onBoundary, bool startsOverlap) {
    ChainEdgeSegment& segment = m_segments.extend();
    segment.m_start = onEdge;
    segment.m_startsAtBoundary = true;
    segment.m_bndyPnt = onBoundary;
    segment.m_startsOverlap = startsOverlap;
  }

  Err classify(int i) {
    ChainEdgeSegment& segment = m_segments[i];
    int answer = EFT_ENTERS;
    if (edgeEntersFace(m_edge, m_face, segment.m_bndyPnt.m_pEdge, segment.m_start.m_edgeParam,
                       segment.m_bndyPnt.m_edgeParam, /*useBsDirection=*/false, &m_tols, &answer)) {
      return ERR_FAILURE;
    }
    if (answer == EFT_ENTERS || answer == EFT_DOES_NOT_ENTER) {
      segment.m_inside = answer == EFT_ENTERS;
      return ERR_SUCCESS;
    }
    // It leaves along the boundary: the middle of the piece tells.
    double const end = i + 1 < m_segments.size() ? m_segments[i + 1].m_start.m_edgeParam : 1;
    EdgePnt middle;
    if (m_edge->evalUV((segment.m_start.m_edgeParam + end) / 2, &middle)) return ERR_FAILURE;
    return isWithinFace(middle, &segment.m_inside);
  }

  Err isWithinFace(EdgePnt const& pnt, bool* isWithin) const {
    PntWithinState state;
    if (m_face->isPntWithinFace(pnt[m_edge->getSide(m_face)], m_tol, &state)) return ERR_FAILURE;
    *isWithin = state != PNT_OUTSIDE;
    return ERR_SUCCESS;
  }

  Face* m_face;
  Edge* m_edge;
  TessEpsCntrl const& m_tols;
  double m_tol;
  Arr<ChainEdgeSegment>& m_segments;
  EdgeDataCache m_cache;  // of the edge: with that of a boundary edge it tells quickly that the two are apart
};

}

Err trimEdgeToFace(Face* face, Edge* edge, TessEpsCntrl const& tols, Arr<ChainEdgeSegment>* segments,
                   bool* startOnBoundary, bool* endOnBoundary, PntOnEdge* startPnt, PntOnEdge* endPnt,
                   bool intersectFlag, crs::Map<Edge const*, EdgeDataCache>* edgeCache) {
  if (segments) segments->clear();
  if (startOnBoundary) *startOnBoundary = false;
  if (endOnBoundary) *endOnBoundary = false;
  if (!face || !edge || !segments) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to trimEdgeToFace.");
  if (edge->getSide(face) < 0) return ERR_BAD_ARGUMENTS;
  EdgeTrimmer trimmer(face, edge, tols, *segments);
  if (trimmer.findContacts(intersectFlag, edgeCache) || trimmer.sortAndThinOut()) return ERR_FAILURE;
  trimmer.dropPiecesWithoutLength(endOnBoundary, endPnt);
  if (trimmer.classify()) return ERR_FAILURE;
  return trimmer.settleStart(startOnBoundary, startPnt);
}
