/*
 * Finds where edges of two faces on one surface lie upon each other with the faces side by side.
 * The face with fewer edges is prepared first: its edges are listed with shapes and boxes in the
 * parameters of the larger face. The search then walks the loops and chains of the larger face,
 * drops what misses the boxes, and hands the remaining edge pairs to findEdgeOverlaps. Overlaps
 * that pass the tests on direction and neighbours are merged into ascending intervals for each
 * edge in the caller's result.
 */
#include "intersection/edgeEditing/TopologicalEdgeSegments.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopChainIter.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "EdgeUtils";

// Boxes in the parameters of the larger face

static Envelope transformBox(TrfUV const& trf, Envelope const& box) {
  // All four corners are mapped because the transform can turn the box. The unit square turned by
  // 45 degrees about its corner at 0 gets u from -0.707 to 0.707 and v from 0 to 1.414, while two
  // opposite corners alone could give a box without width.
  Envelope image;
  for (int k = 0; k < 4; ++k) {
    UV corner;
    box.getCorner(k, corner);
    if (!trf.transformPoint(corner)) image.updateEnvelopeForPnt(corner);
  }
  return image;
}

// Moves the box by whole periods of the face next to the other one.
static void shiftEnvelopeIntoPeriod(Face const& face, Envelope* box, Envelope const& reference) {
  UV centre, referenceCentre, corners[2];
  if (box->getCenter(centre) || reference.getCenter(referenceCentre) || box->getCorners(corners[0], corners[1])) return;
  UV shift;
  for (int i : {0, 1}) {
    double period;
    // Only the centres are compared, and the size stays. With a period of 10, a box from 11 to 13
    // and a reference from 0 to 4 have centres 12 and 2, so the shift is -10 and the box becomes 1
    // to 3.
    if (face.isParamCyclic(i, &period)) shift[i] = putInRange(centre[i], referenceCentre[i], period) - centre[i];
  }
  if (shift == UV()) return;
  box->set(corners[0] + shift, corners[1] + shift);
}

static Envelope growBox(Envelope const& box, double margin) {
  UV corners[2];
  if (box.getCorners(corners[0], corners[1])) return box;
  UV const growth(margin, margin);
  return Envelope(corners[0] - growth, corners[1] + growth);
}

namespace {

// A vertex tolerance as distances in the parameters at the centre of a face.
struct ParamTols {
  // The defaults stay wherever the speed is too small to divide by. Otherwise a length becomes a
  // parameter distance: a tolerance of 0.01 at speed 5 gives 0.002. The speed is taken at one
  // point, so elsewhere on the face the result is an estimate.
  double m_uv[2] = {DOUBLE_EPS, DOUBLE_EPS};
  double m_box = DOUBLE_EPS;

  ParamTols(Face const& face, double vertexEps) {
    XYZ pnt;
    double d1[2][3], metric[2][2];
    if (face.evaluateAtCenterOfEnvelope(pnt, d1, nullptr, nullptr, metric)) {
      A_WARN(5, "Cannot determine a reasonable parameter space tolerance; using DOUBLE_EPS.");
      return;
    }
    double const speeds[2] = {vecLength(d1[0]), vecLength(d1[1])};
    if (std::min(speeds[0], speeds[1]) <= DOUBLE_EPS) {
      A_WARN(5, "Singular point at center of face's envelope; using DOUBLE_EPS as a parameter space tolerance.");
    }
    for (int i : {0, 1})
      if (speeds[i] > DOUBLE_EPS) m_uv[i] = vertexEps / speeds[i];
    double scale;
    if (getMinMaxSurfScaleAtPoint(metric, &scale, nullptr) || scale < DOUBLE_EPS) {
      A_WARN(5,
             "Singular or nearly singular point at center of face's envelope; using DOUBLE_EPS as a parameter space "
             "tolerance.");
    } else {
      m_box = vertexEps / scale;
    }
  }
};

enum EdgeShape { ALONG_U, ALONG_V, OTHER };  // only edges of one shape are compared

struct EdgeOnFace {
  Edge const* m_edge;
  int m_side;
  Edge const* operator->() const { return m_edge; }
};

}

// The search

namespace {

class SegmentFinder {
 public:
  SegmentFinder(Face const& larger, Face const& smaller, bool isFirstLarger, double eps, TrfUV const& toLarger,
                bool testNeighbours, FacePairs const* excludedPairs, bool oppositeNormals, TopologicalEdgeSegments* out)
      : m_larger(larger),
        m_isCyclic(larger.isParamCyclic(0) || larger.isParamCyclic(1)),
        m_smaller(smaller),
        m_isFirstLarger(isFirstLarger),
        m_eps(eps),
        m_tols(larger, eps),
        m_toLarger(toLarger),
        m_testNeighbours(testNeighbours),
        m_excludedPairs(excludedPairs),
        m_oppositeNormals(oppositeNormals),
        m_out(out) {}

  Err prepareSmallerFace(int edgeCount) {
    m_smallerEdges.reserve(edgeCount);
    for (ConstEdgeLoopIter it(&m_smaller); !it.isDone(); it.increment()) {
      // The count can be one that the caller held. Too many edges stop the work, while too few go
      // unnoticed.
      if (static_cast<int>(m_smallerEdges.size()) >= edgeCount) {
        return A_FAIL(ERR_FAILURE, 8, " wrong number of edges in input to computeTopologicalEdgeSegments.");
      }
      EdgeOnFace const edge{it.data(), it.data()->getSide(&m_smaller)};
      Envelope box;
      (void)edge->calculateEnvelope(edge.m_side, &box);
      m_smallerEdges.push_back({edge, getShape(edge, m_toLarger), transformBox(m_toLarger, box)});
    }

    Envelope envelope, largerEnvelope;
    if (m_smaller.getEnvelope(&envelope)) {
      return A_FAIL(ERR_FAILURE, 5, "A face has an unset envelope in computeTopologicalEdgeSegments.");
    }
    m_box = transformBox(m_toLarger, envelope);
    if (m_isCyclic && !m_larger.getEnvelope(&largerEnvelope)) shiftEnvelopeIntoPeriod(m_larger, &m_box, largerEnvelope);
    // The box grows by the tolerance so that edges that only touch the smaller face still meet it.
    m_box = growBox(m_box, m_tols.m_box);
    return ERR_SUCCESS;
  }

  Err search() {
    // Chains may lie on another sheet than the box. Their edges are moved to it one by one.
    Envelope const* const query = m_isCyclic ? nullptr : &m_box;
    for (EdgeLoop const* loop = m_larger.getFirstLoop(); loop; loop = loop->nextLoop()) {
      Envelope box;
      if (!loop->first() || loop->getEnvelope(&box) || !meetsBox(&box)) continue;
      ConstEdgeLoopChainIter chains;
      // m_numVisited goes up for each edge walked, matched or not, and gives the edge its place in
      // the result. Edges of loops and chains that were passed over don't count, so places ascend
      // but aren't indices into the whole face.
      for (chains.init(loop, query); !chains.isDone(); chains.increment(query))
        for (ConstEdgeChainIter it(chains); !it.isDone(); it.increment(), ++m_numVisited)
          if (compareWithSmallerFace(it.data())) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  struct SmallerEdge {
    EdgeOnFace m_edge;
    EdgeShape m_shape;
    Envelope m_box;
  };

  EdgeShape getShape(EdgeOnFace const& edge, TrfUV const& trf) const {
    // An edge with inner points is OTHER even if it is straight, and then it isn't compared with a
    // two-point edge along u or v. An edge shorter than both tolerances counts as ALONG_U, since v
    // is tested first.
    if (edge->numPnts() != 2) return OTHER;
    UV ends[2] = {edge->getPnt(0)[edge.m_side], edge->getPnt(1)[edge.m_side]};
    if (trf.transformPoint(ends[0]) || trf.transformPoint(ends[1])) return OTHER;
    if (std::abs(ends[0].v - ends[1].v) <= m_tols.m_uv[1]) return ALONG_U;
    return std::abs(ends[0].u - ends[1].u) <= m_tols.m_uv[0] ? ALONG_V : OTHER;
  }

  // Also moves the caller's box to the sheet of m_box, and compareWithSmallerFace goes on with the
  // moved one.
  bool meetsBox(Envelope* box) const {
    if (m_isCyclic) shiftEnvelopeIntoPeriod(m_larger, box, m_box);
    return box->intersect(m_box, 0);
  }

  // neighboursFit evaluates the face beyond without asking whether there is one, so edges have to
  // pass here first.
  bool hasNeededNeighbour(EdgeOnFace const& edge) const { return !m_testNeighbours || edge->getFace(1 - edge.m_side); }

  Err compareWithSmallerFace(Edge const* largerEdge) {
    EdgeOnFace const edge{largerEdge, largerEdge->getSide(&m_larger)};
    if (edge.m_side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in computeTopologicalEdgeSegments.");
    Envelope box;
    if (edge->calculateEnvelope(edge.m_side, &box) || !meetsBox(&box) || !hasNeededNeighbour(edge)) return ERR_SUCCESS;
    EdgeShape const shape = getShape(edge, TrfUV());
    for (size_t k = 0; k < m_smallerEdges.size(); ++k) {
      SmallerEdge const& other = m_smallerEdges[k];
      if (other.m_shape != shape || !hasNeededNeighbour(other.m_edge)) continue;
      if (edge->getVisibleType() == VT_HIDDEN && other.m_edge->getVisibleType() == VT_HIDDEN) continue;
      Envelope otherBox = other.m_box;
      // Moved afresh for each pair, on a copy, since the nearest sheet depends on the edge at
      // hand.
      if (m_isCyclic) shiftEnvelopeIntoPeriod(m_larger, &otherBox, box);
      if (!otherBox.intersect(box, m_tols.m_box)) continue;
      if (findSegments(edge, other.m_edge, static_cast<int>(k))) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  bool edgePairIsExcluded(Edge const* largerEdge, Edge const* smallerEdge) const {
    if (!m_excludedPairs) return false;
    return std::any_of(m_excludedPairs->begin(), m_excludedPairs->end(), [&](auto const& pair) {
      return largerEdge->getSide(pair.first) >= 0 && smallerEdge->getSide(pair.second) >= 0;
    });
  }

  Err findSegments(EdgeOnFace const& largerEdge, EdgeOnFace const& smallerEdge, int smallerIdx) {
    Arr<EdgeOverlap> overlaps;
    if (findEdgeOverlaps(largerEdge.m_edge, smallerEdge.m_edge, m_eps, &overlaps)) return ERR_FAILURE;
    if (edgePairIsExcluded(largerEdge.m_edge, smallerEdge.m_edge)) return ERR_SUCCESS;
    for (EdgeOverlap const& overlap : overlaps) {
      if (!runsOppositeWays(overlap, largerEdge, smallerEdge)) continue;
      if (m_testNeighbours && !neighboursFit(overlap, largerEdge, smallerEdge)) continue;
      // The edge has to be noted before its first segment is added, because noteEdge takes an
      // entry in m_segments as the sign that it was noted already. Only the edge of the first face
      // is listed, while both edges get segments.
      if (m_isFirstLarger) {
        noteEdge(largerEdge.m_edge, m_larger, m_numVisited);
      } else {
        noteEdge(smallerEdge.m_edge, m_smaller, smallerIdx);
      }
      addOverlapSegment(largerEdge.m_edge, overlap, 0);
      addOverlapSegment(smallerEdge.m_edge, overlap, 1);
    }
    return ERR_SUCCESS;
  }

  // Along the loops of the two faces, which thus lie side by side and not upon each other.
  static bool runsOppositeWays(EdgeOverlap const& overlap, EdgeOnFace const& edge1, EdgeOnFace const& edge2) {
    auto const isAscending = [&](int i) { return overlap.m_edgeParams[i][1] > overlap.m_edgeParams[i][0]; };
    // If the overlap ascends on both edges, and one edge runs with its loop and the other against
    // it, the loops run opposite ways and the overlap counts. If both run with their loops, the
    // loops run the same way there and it is dropped.
    bool const isSameAlongEdges = isAscending(0) == isAscending(1);
    return isSameAlongEdges == (edge1->runsWithLoop(edge1.m_side) != edge2->runsWithLoop(edge2.m_side));
  }

  bool neighboursFit(EdgeOverlap const& overlap, EdgeOnFace const& edge1, EdgeOnFace const& edge2) const {
    // Only the two ends of the overlap are tested, not the stretch between. Without
    // m_oppositeNormals, normals that are parallel in either sense will do.
    for (int end : {0, 1}) {
      XYZ normals[2];
      for (int i : {0, 1}) {
        EdgeOnFace const& edge = i ? edge2 : edge1;
        EdgePnt pnt;
        (void)edge->evalUV(overlap.m_edgeParams[i][end], &pnt);
        XYZ xyz;
        edge->getFace(1 - edge.m_side)->evaluate(pnt[1 - edge.m_side], xyz, nullptr, nullptr, normals[i]);
      }
      int const sense = vecsAreParallel(normals[0], normals[1]);
      if (m_oppositeNormals ? sense != -1 : sense == 0) return false;
    }
    return true;
  }

  // Before the first segment of the edge.
  void noteEdge(Edge const* edge, Face const& face, int place) {
    if (m_out->m_segments.contains(edge)) return;
    m_out->m_edges.append({place, edge});
    if (auto const* const loop = getEdgeLoopWithChainEnvelopes(edge->getLoop(&face))) {
      m_out->m_loopsWithChains.insert(loop);
    }
  }

  // Joins it with those that it touches.
  void addOverlapSegment(Edge const* edge, EdgeOverlap const& overlap, int edgeIdx) {
    double const* const params = overlap.m_edgeParams[edgeIdx];
    EdgePnt const* const pnts = overlap.m_edgePnts[edgeIdx];
    // The overlap can descend on one of the edges. Parameters and points are swapped together, so
    // that each parameter keeps its own point.
    int const first = params[0] <= params[1] ? 0 : 1;
    OverlapSegment added{params[first], params[1 - first], pnts[first], pnts[1 - first]};
    Arr<OverlapSegment>& segments = m_out->m_segments[edge];
    int i = 0;
    while (i < segments.size() && segments[i].m_end < added.m_start - DOUBLE_EPS) ++i;
    // Each segment that touches the new one is absorbed and removed, and i stays because the next
    // one moves up. With 0 to 1, 2 to 3 and 5 to 6 held, adding 1 to 2.5 makes 0 to 3 and leaves 5
    // to 6. Inserting at i then keeps the order.
    while (i < segments.size() && segments[i].m_start < added.m_end + DOUBLE_EPS) {
      OverlapSegment const& old = segments[i];
      if (old.m_start < added.m_start) {
        added.m_start = old.m_start;
        added.m_startPnt = old.m_startPnt;
      }
      if (old.m_end > added.m_end) {
        added.m_end = old.m_end;
        added.m_endPnt = old.m_endPnt;
      }
      segments.remove(i);
    }
    segments.insert(i, added);
  }

  Face const& m_larger;
  bool m_isCyclic;
  Face const& m_smaller;
  bool m_isFirstLarger;
  double m_eps;
  ParamTols m_tols;
  TrfUV m_toLarger;  // from the smaller face's parameters
  bool m_testNeighbours;
  FacePairs const* m_excludedPairs;
  bool m_oppositeNormals;
  TopologicalEdgeSegments* m_out;

  std::vector<SmallerEdge> m_smallerEdges;
  Envelope m_box;        // of the smaller face
  int m_numVisited = 0;  // edges of the larger face
};

}

static int countEdgesOfFace(Face const* face) {
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) ++count;
  return count;
}

// Takes or fills in the count that the caller holds.
static int getEdgeCount(Face const* face, int* held) {
  if (held && *held >= 0) return *held;
  int const count = countEdgesOfFace(face);
  if (held) *held = count;
  return count;
}

Err computeTopologicalEdgeSegments(Geometry const* geom, Face const* face, Geometry const* otherGeom,
                                   Face const* otherFace, bool testNeighbours, FacePairs const* excludedPairs,
                                   bool oppositeNormals, int* edgeCount, int* otherEdgeCount,
                                   TopologicalEdgeSegments* out) {
  if (!geom || !face || !otherGeom || !otherFace) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to computeTopologicalEdgeSegments.");
  }
  bool hasMap = false;
  TrfUV toFirst;
  if (!surfacesAreCoincident(face->getSurface(), otherFace->getSurface(), /*pTrf=*/nullptr, &hasMap, &toFirst) ||
      !hasMap) {
    return ERR_BAD_ARGUMENTS;
  }
  // Counted only after the surfaces have proved coincident, so ERR_BAD_ARGUMENTS leaves the held
  // counts as they were.
  int const count = getEdgeCount(face, edgeCount), otherCount = getEdgeCount(otherFace, otherEdgeCount);
  bool const isFirstLarger = count >= otherCount;
  if (std::min(count, otherCount) == 0) return ERR_SUCCESS;
  // The transform leads from the second face to the first. The finder needs it from the smaller to
  // the larger, so it is turned round when the first is the smaller.
  if (!isFirstLarger && toFirst.invert()) return ERR_FAILURE;
  SegmentFinder finder(isFirstLarger ? *face : *otherFace, isFirstLarger ? *otherFace : *face, isFirstLarger,
                       (isFirstLarger ? geom : otherGeom)->getVertexTol(), toFirst, testNeighbours, excludedPairs,
                       oppositeNormals, out);
  // prepareSmallerFace has to come first, for search reads the edge list and the box that it
  // makes. After a failure, out can hold the segments found so far.
  return finder.prepareSmallerFace(std::min(count, otherCount)) || finder.search() ? ERR_FAILURE : ERR_SUCCESS;
}
