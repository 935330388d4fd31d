/*
 * Cuts a face along a line on which one surface parameter is constant. The line is first laid as a
 * temporary edge across the envelope of the face and intersected with each boundary edge. The
 * crossings, sorted along the line, are then paired into the pieces that run inside the face, and
 * splitFaceWithXSegs divides the face along these. The steps of the tracer feed each other through
 * its members, so they must run in the order in which getXSegsFromIsoline calls them. The
 * direction of the pieces and the answers of the callback must agree on which side of the line
 * comes first.
 */
#include "intersection/faceSplitting/SplitFaceWithIsoline.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeCrossings/IsoparametricEdges.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/faceSplitting/SplitFaceCallback.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/surfaceSurface/IntersectionSpacing.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// Tells the splitter on which side of the line a point of the boundary lies, for edges that the
// cuts themselves don't settle.
class SplitAlongIsoLineCallBack : public SplitFaceCallback {
 public:
  // The two conditions cancel each other: a face against its parameters with flipped sides is
  // answered like one with neither.
  SplitAlongIsoLineCallBack(Face const* face, bool flipSides, int dir, double value)
      : SplitFaceCallback(flipSides),
        m_dir(dir),
        m_value(value),
        m_firstPieceIsAbove(isFaceAgainstParameters(face) != flipSides) {}

  Err getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const override {
    PntWithinState const position = getPointPositionWithRespectToIsoline(uv, m_dir, m_value);
    if (state) *state = m_firstPieceIsAbove ? getOtherSide(position) : position;
    return ERR_SUCCESS;
  }

 private:
  int m_dir;
  double m_value;
  bool m_firstPieceIsAbove;  // so the order of edges around the ends of the line has it
};

}

Err splitFaceWithIsoline(Geometry* geom, Face* face, int direction, double value, Face** newFaces, bool keepInputFace,
                         bool /*ignored*/, FaceHist const* const* faceHists,
                         HistForSplittingEdgeGenerator* splittingEdgeHistGen,
                         HistForSplitEdgeGenerator* splitEdgeHistGen, int edgeHistId, bool flipSides) {
  if (!geom || !face || (direction != 0 && direction != 1)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to splitFaceWithIsoline.");
  }
  // Owned here so that the temporary edge outlives the split below.
  Owner<Edge> isoline;
  Arr<FaceSurfXSeg> segments;
  // Each failure of the trace becomes ERR_ISOLINE, before the geometry is touched. A line that
  // misses the face is no failure: it gives no segments, and the split then returns the face in
  // newFaces[0] and null in newFaces[1].
  if (getXSegsFromIsoline(face, direction, value, geom->getTessEpsCntrl(), isoline, &segments)) return ERR_ISOLINE;
  return splitFaceWithXSegs(geom, face, SplitAlongIsoLineCallBack(face, flipSides, direction, value), segments,
                            keepInputFace, newFaces, faceHists, edgeHistId, splittingEdgeHistGen, splitEdgeHistGen,
                            /*copyTagOnEdgeSplit=*/false, /*addToGeometry=*/true, /*splitDisjointComponents=*/false);
}

// The pieces of the line

namespace {

class IsolineTracer {
 public:
  // The tolerances are kept by reference and must outlive the tracer.
  IsolineTracer(Face const* face, int direction, double value, double const (&range)[2], TessEpsCntrl const& tols)
      : m_face(face), m_direction(direction), m_value(value), m_range{range[0], range[1]}, m_tols(tols) {}

  // The whole line across the envelope of the face.
  Err makeIsoline(Owner<Edge>& isoline) {
    Surface const* const surface = m_face->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    if (surface->getNumTessPntsForIsoline(m_tols, m_direction, m_value, m_range, &m_numPnts)) return ERR_FAILURE;
    if (m_numPnts < 2) return A_FAIL(ERR_FAILURE, 5, "Invalid tessellation count.");
    // The edge belongs to no geometry and has the face on its first side only, so the face's own
    // loops know nothing of it.
    isoline.reset(new Edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(m_face), /*face1=*/nullptr,
                           /*flip=*/false, /*is3DArc=*/false));
    m_isoline = isoline.get();
    Arr<EdgePnt> pnts, evenPnts;
    if (fillIsolineEdgePnts(m_direction, m_value, m_range[0], m_range[1], m_numPnts, &pnts)) return ERR_FAILURE;
    // The even spacing can change the number of points. The new count is kept because makeSegments
    // takes the density of the pieces from it.
    if (uniformizeIsolinePnts(surface, pnts, &evenPnts, /*adjustCount=*/true, /*noRefine=*/false)) return ERR_FAILURE;
    if (evenPnts.size() > m_numPnts) {
      A_WARN(5, "uniformizeIsolinePnts increased the number of tessellation points! Proceeding anyway.");
    }
    m_numPnts = evenPnts.size();
    m_isoline->setEdgePnts(lengthen(evenPnts), /*updateEnvelopes=*/false);
    return ERR_SUCCESS;
  }

  // Where the line crosses the boundary, in the order of the pieces: upwards along a u-line, downwards along a v-line.
  Err findCrossings() {
    for (ConstEdgeLoopIter it(m_face); !it.isDone(); it.increment()) {
      if (addCrossings(it.data())) return ERR_FAILURE;
    }
    // Both orders leave the lower values of the constant parameter on the left, seen in the
    // parameter plane: going up in v along u = c the left is u < c, and going down in u along v =
    // c it is v < c. Sorting both upwards would exchange the pieces for one direction only.
    std::stable_sort(m_crossings.begin(), m_crossings.end(), [this](Crossing const& a, Crossing const& b) {
      return m_direction == 0 ? a.place < b.place : a.place > b.place;
    });
    return ERR_SUCCESS;
  }

  // Each piece runs from one crossing to the next one.
  Err findPieces() {
    // With two plain crossings the stretch between them must be inside, so the costlier point test
    // is left out. A single crossing can't be paired and is an error.
    if (!m_meetsCorner && m_crossings.size() <= 2) {
      if (m_crossings.size() % 2 != 0) return A_FAIL(ERR_FAILURE, 5, "Found odd number of intersections");
      if (!m_crossings.empty()) m_starts.append(0);
      return ERR_SUCCESS;
    }
    // Otherwise the middle of each stretch decides. Crossings at 1, 2, 5 and 6 with a hole from 2
    // to 5 are tested at 1.5, 3.5 and 5.5, which gives the starts 0 and 2. A stretch along the
    // boundary isn't PNT_INSIDE and is dropped.
    for (int i = 0; i + 1 < m_crossings.size(); ++i) {
      UV middle;
      middle[m_direction] = m_value;
      middle[1 - m_direction] = (m_crossings[i].place + m_crossings[i + 1].place) / 2;
      PntWithinState state;
      if (m_face->isPntWithinFace(middle, m_tols.getVertexEps(), &state)) return ERR_FAILURE;
      if (state == PNT_INSIDE) m_starts.append(i);
    }
    return ERR_SUCCESS;
  }

  // The crossing after each start exists, since findPieces doesn't record the last one as a start.
  Err makeSegments(Arr<FaceSurfXSeg>* segments) const {
    segments->resize(m_starts.size());
    if (m_range[1] - m_range[0] <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate parameter range.");
    for (int i = 0; i < segments->size(); ++i) {
      Crossing const &start = m_crossings[m_starts[i]], &end = m_crossings[m_starts[i] + 1];
      // Points are shared out by length. With 20 points over a range of 10, a piece from 2 to 4.5
      // gets 5.
      int numPnts =
          static_cast<int>(std::ceil(std::abs(end.place - start.place) / (m_range[1] - m_range[0]) * m_numPnts));
      // A very short piece would get a single point, too few for an edge. It gets 3, or 2 if the
      // whole line has no more than its ends.
      if (numPnts < 2) numPnts = m_numPnts > 2 ? 3 : 2;
      FaceSurfXSeg& segment = (*segments)[i];
      segment.m_pntsOnEdge[0] = start.pnt;
      segment.m_pntsOnEdge[1] = end.pnt;
      if (fillIsolineEdgePnts(m_direction, m_value, start.place, end.place, numPnts, &segment.m_edgePnts))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  struct Crossing {
    PntOnEdge pnt;  // on the boundary
    double place;   // along the line
  };

  // The envelope holds the stored points of a round side, which reaches beyond them. Beyond a pole there is nothing.
  Arr<EdgePnt> lengthen(Arr<EdgePnt> pnts) const {
    int const running = 1 - m_direction;
    double const length = m_range[1] - m_range[0];
    double margin = 0.01 * length, period;
    // On a closed parameter the two ends may not overtake each other. With a period of 6.28 and a
    // length of 6.2 the margin is 0.04 rather than 0.062, and for a full turn it is 0.
    if (m_face->isParamCyclic(running, &period)) margin = std::clamp((period - length) / 2, 0.0, margin);
    for (int end : {0, 1}) {
      EdgePnt& pnt = end == 0 ? pnts.front() : pnts.back();
      if (margin < DOUBLE_EPS || m_face->getSurface()->isSingularPoint(pnt[0])) continue;
      // Both sides of a point hold the same parameters, so they are moved together.
      for (int side : {0, 1}) pnt[side][running] += end == 0 ? -margin : margin;
    }
    return pnts;
  }

  // A crossing at a corner counts on the edge that arrives there along the loop, which may lie on the line and not know.
  Err addCrossings(Edge const* edge) {
    int const side = edge->getSide(m_face);
    // The end at which the loop enters the edge, which is the edge's last point if it runs against
    // the loop.
    WhichEnd const startOfLoopEdge = edgeRunsWithLoop(edge, side) ? START_OF_EDGE : END_OF_EDGE;
    Arr<EdgeIntPnt> crossings;
    if (intersect(edge, side, &crossings)) return ERR_FAILURE;
    for (EdgeIntPnt const& crossing : crossings) {
      PntOnConstEdge pnt = crossing.m_pnts[0];
      WhichEnd const end = isEndpointOfEdge(pnt.m_edgeParam, edge, m_tols.getVertexEps());
      m_meetsCorner |= end != NOT_AN_ENDPOINT;
      // The neighbour's end replaces this one, so a corner is put on the same edge whichever of
      // its two edges reported it. If both did, two crossings share one place, and the corner flag
      // makes findPieces test the stretch between them.
      if (end == startOfLoopEdge) pnt = getNeighbourAtEnd(edge, end, m_face);
      if (!pnt.m_pEdge) continue;  // the start of an open loop
      // The place is read from the edge that the crossing counts on now, which may be the
      // neighbour.
      m_crossings.append({PntOnEdge(pnt), pnt.m_edgePnt[pnt.m_pEdge->getSide(m_face)][1 - m_direction]});
    }
    return ERR_SUCCESS;
  }

  // The boundary edge is passed first in both branches, because addCrossings takes the point on it
  // from m_pnts[0].
  Err intersect(Edge const* edge, int side, Arr<EdgeIntPnt>* crossings) const {
    int constIdx;
    double constValue;
    // An edge with a constant parameter of its own is described by that value and its range, from
    // its first to its last point, instead of by its tessellation.
    if (edgeIsIsoparametric(edge, side, &constIdx, &constValue, DOUBLE_EPS)) {
      if (edge->numPnts() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
      double const range[2] = {edge->m_first[side][1 - constIdx], edge->m_last[side][1 - constIdx]};
      return intersectIsoparametricEdges(edge, constIdx, constValue, range, /*linearParam1=*/false, m_isoline,
                                         m_direction, m_value, m_range, /*linearParam2=*/true, m_face, m_tols,
                                         crossings, /*overlaps=*/nullptr);
    }
    Arr<ConstEdgeIntPnt> found;
    if (Err const err = intersectEdges(edge, m_isoline, m_tols, &found, /*overlaps=*/nullptr, /*oldRules=*/false)) {
      return err;
    }
    for (ConstEdgeIntPnt const& crossing : found) crossings->append(EdgeIntPnt(crossing));
    return ERR_SUCCESS;
  }

  Face const* m_face;
  int m_direction;
  double m_value;
  double m_range[2];  // of the other parameter
  TessEpsCntrl const& m_tols;
  int m_numPnts = 0;  // of the whole line
  Edge* m_isoline = nullptr;
  Arr<Crossing> m_crossings;
  // The line may only touch the boundary at a corner, or run along it from there.
  bool m_meetsCorner = false;
  Arr<int> m_starts;  // of the pieces, among the crossings
};

}

Err getXSegsFromIsoline(Face const* face, int direction, double value, TessEpsCntrl const& tols, Owner<Edge>& isoline,
                        Arr<FaceSurfXSeg>* segments) {
  // The results are emptied before the arguments are checked, so a refused call leaves no pieces
  // of an earlier one.
  if (segments) segments->clear();
  isoline.reset();
  if (!face || !segments || (direction != 0 && direction != 1)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getXSegsFromIsoline.");
  }
  double corners[2][2];
  if (face->getEnvelopeCorners(corners)) return ERR_FAILURE;
  // A line on the border of the envelope or beyond it can't divide the face. For u from 0 to 1,
  // the value 1 gives success with no segments and a null isoline.
  if (value <= corners[0][direction] + DOUBLE_EPS || value >= corners[1][direction] - DOUBLE_EPS) return ERR_SUCCESS;
  double const range[2] = {corners[0][1 - direction], corners[1][1 - direction]};
  IsolineTracer tracer(face, direction, value, range, tols);
  if (tracer.makeIsoline(isoline) || tracer.findCrossings() || tracer.findPieces() || tracer.makeSegments(segments))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}

// t1 may be less than t0, which the pieces of v-lines need. The negated comparison also refuses
// NaN.
Err fillIsolineEdgePnts(int direction, double value, double t0, double t1, int n, Arr<EdgePnt>* pnts) {
  if (pnts) pnts->clear();
  if ((direction != 0 && direction != 1) || !(std::abs(t1 - t0) > DOUBLE_EPS) || n < 2 || !pnts) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to fillIsolineEdgePnts.");
  }
  pnts->resize(n);
  double const step = (t1 - t0) / (n - 1);
  double t = t0;
  for (int i = 0; i < n; ++i, t += step) {
    double uv[2];
    uv[direction] = value;
    // The sum of the steps drifts by rounding, so the last point takes t1 itself and ends where
    // the crossing is.
    uv[1 - direction] = i == n - 1 ? t1 : t;
    (*pnts)[i] = EdgePnt(uv, uv);
  }
  return ERR_SUCCESS;
}
