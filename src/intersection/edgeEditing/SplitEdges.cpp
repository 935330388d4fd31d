/*
 * Divides edges into pieces that keep the faces of their source, and follows such pieces back to
 * it. Cutting at points calls the edge's own split again and again on what remains. Cutting out
 * intervals builds new edges from the start of the source to its end, each linked in beside the
 * source, and takes the source out of its rings at the end. The history written for each of those
 * pieces names the source's tag, and the search for the original edge climbs along these records.
 */
#include "intersection/edgeEditing/SplitEdges.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "EdgeUtils";

static constexpr double MAX_PARAM = 0.999999999;  // beyond it a cut counts as the end of the edge

// Cutting at points

static Err cutAtPnts(Edge* edge, Arr<PntOnConstEdge> const& pnts, Geometry* geom, Arr<Edge*>& pieces) {
  // The points have to come in rising order along the edge. Without points the only piece is the
  // edge itself.
  Edge* rest = edge;
  double restStart = 0;  // on the uncut edge
  for (PntOnConstEdge const& pnt : pnts) {
    // Turns a parameter of the uncut edge into one of the rest. After a cut at 0.25, a cut at 0.5
    // lies at 0.25 / 0.75 = 1/3 of the rest. The divisor stays above 0 because no accepted cut
    // reaches the end. A repeated or earlier point gives t of 0 or less and is refused.
    double const t = (pnt.m_edgeParam - restStart) / (1 - restStart);
    if (pnt.m_pEdge != edge || t < DOUBLE_EPS || t > MAX_PARAM ||
        isEndpointOfEdge(t, rest, geom->getVertexTol()) != NOT_AN_ENDPOINT) {
      return ERR_BAD_ARGUMENTS;
    }
    // Names the rest as it is before this cut, so with several cuts each record leads one step
    // back. The numbers start at 1, as the first piece reuses the edge.
    EdgeHist const hist(MultiplySplitEdge, rest->getTag(), pieces.size() + 1, -1);
    Edge *first = nullptr, *second = nullptr;
    if (rest->split(t, pnt.m_edgePnt, geom, &first, &second, /*copyTag=*/false, /*reuseThisAsEdge1=*/true,
                    /*hist1=*/nullptr, &hist)) {
      return ERR_FAILURE;
    }
    pieces.append(first);
    rest = second;
    restStart = pnt.m_edgeParam;
  }
  pieces.append(rest);
  return ERR_SUCCESS;
}

Err splitEdgeManyTimes(Edge* edge, Arr<PntOnConstEdge> const& pnts, Geometry* geom, Arr<Edge*>* pieces) {
  if (!edge || !geom) return ERR_BAD_ARGUMENTS;
  Arr<Edge*> made;
  Err const err = cutAtPnts(edge, pnts, geom, made);
  // After an error the caller gets no pieces, but cuts made before it are not undone.
  if (err) made.clear();
  if (pieces) pieces->swap(made);
  return err;
}

Err splitEdgeInHalves(Edge* edge, Geometry* geom, Edge** secondHalf) {
  XYZ middle;
  double t = 0, dist = 0;
  EdgePnt pnt;
  // The evaluation gives a place in space only; projecting it back yields the UV pair and the
  // matching parameter that split needs. The edge itself is reused as the first half.
  if (edge->evalxyz(0.5, middle, nullptr, nullptr) || edge->projectPnt(middle, &t, &pnt, &dist)) return ERR_FAILURE;
  return edge->split(t, pnt, geom, /*edge1=*/nullptr, secondHalf, /*copyTag=*/false, /*reuseThisAsEdge1=*/true,
                     /*hist1=*/nullptr, /*hist2=*/nullptr);
}

// Cutting out intervals

namespace {

struct PlaceOnEdge {
  double m_param;  // in stored order
  EdgePnt m_pnt;
};

// Cuts an edge from its start to its end and links the pieces beside it.
class PieceMaker {
 public:
  // m_last is set by getPlace, which reads m_edge. Members are initialized in the order of their
  // declaration, so m_last has to stay declared behind m_edge.
  PieceMaker(Geometry* geom, Edge* edge, Face* face, bool copyTag)
      : m_geom(geom), m_edge(edge), m_face(face), m_copyTag(copyTag), m_last(getPlace(0)) {}

  PlaceOnEdge getPlace(double param) const {
    PlaceOnEdge place{param, EdgePnt()};
    (void)m_edge->evalUV(param, &place.m_pnt);
    return place;
  }
  // Measured in space on the surface of m_face, so it compares with a length tolerance whatever
  // the parametrization. The face must lie on the edge.
  double distance(PlaceOnEdge const& a, PlaceOnEdge const& b) const {
    int const side = m_edge->getSide(m_face);
    XYZ xyzA, xyzB;
    m_face->evaluate(a.m_pnt[side], xyzA);
    m_face->evaluate(b.m_pnt[side], xyzB);
    return vecDist(xyzA, xyzB);
  }
  // Where the last piece ends.
  PlaceOnEdge const& getLastPlace() const { return m_last; }

  // Each piece starts exactly where the one before ended, with the same point, which leaves no
  // holes. Gaps and intervals share one numbering, from 0 in stored order.
  Err makePieceTo(PlaceOnEdge const& end, Edge** piece) {
    Err const err = insertNewEdgeInSequence(m_geom, m_face, m_edge, m_last.m_param, m_last.m_pnt, end.m_param,
                                            end.m_pnt, piece, m_copyTag, m_numPieces++);
    m_last = end;
    return err;
  }

 private:
  Geometry* m_geom;
  Edge* m_edge;
  Face* m_face;
  bool m_copyTag;
  int m_numPieces = 0;
  PlaceOnEdge m_last;
};

}

static Arr<intervalPnts> evalIntervalPnts(Edge const* edge, int side, Arr<double[2]> const& intervals) {
  Arr<intervalPnts> pnts;
  for (double const(&interval)[2] : intervals) {
    intervalPnts& ends = pnts.extend();
    for (EdgePnt* pnt : {&ends.m_start, &ends.m_end}) {
      // Index 0 is the start of the interval and 1 its end. Intervals count along the face's loop,
      // evaluation along the stored order, so 0.2 becomes 0.8 on an edge that runs against the
      // loop.
      double const s = interval[pnt == &ends.m_end];
      (void)edge->evalUV(edge->runsWithLoop(side) ? s : 1 - s, pnt);
      // A pair of UVs can be refined only with a surface on both sides; one-sided edges keep the
      // evaluated point.
      if (!edge->getFace(0) || !edge->getFace(1)) continue;
      UV uv0 = (*pnt)[0], uv1 = (*pnt)[1];
      refineSurfIntUVPair(edge->getFace(0)->getSurface(), edge->getFace(1)->getSurface(), uv0, uv1);
      *pnt = EdgePnt(uv0, uv1);
    }
  }
  return pnts;
}

// A seam has one face on both sides, but stands in its ring once.
static Face* getFaceOfOtherRing(Edge const* edge, Face const* face) {
  Face* const other = edge->getOtherFace(face);
  return other == face ? nullptr : other;
}

// Intervals count along the loop of the face, must rise and must not overlap. A start that lies
// behind the last place by the tolerance or more makes the gap run backwards, which
// insertNewEdgeInSequence refuses.
Err splitToTopologicallyEquivalentEdges(Geometry* geom, Edge* edge, Face* face, Arr<double[2]> const* intervals,
                                        Arr<intervalPnts> const* pnts, double mergeTol, Arr<Edge*>* intervalEdges,
                                        Arr<Edge*>* gapEdges, bool copyTag) {
  if (!geom || !edge || !face || !intervals) return ERR_BAD_ARGUMENTS;
  int const side = edge->getSide(face);
  if (side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to splitToTopologicallyEquivalentEdges.");
  int const n = intervals->size();
  // Without intervals the edge stays whole and in its loops, and the output arrays keep what they
  // held.
  if (n == 0) return ERR_SUCCESS;
  if (pnts && pnts->size() != n) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistency in splitToTopologicallyEquivalentEdges.");
  }
  Arr<intervalPnts> const ownPnts = pnts ? Arr<intervalPnts>() : evalIntervalPnts(edge, side, *intervals);
  if (!pnts) pnts = &ownPnts;
  if (intervalEdges) {
    intervalEdges->clear();
    // Sized at once, because pieces are stored under the index of their interval, and a reversed
    // edge fills the array from its back.
    intervalEdges->resize(n);
  }
  if (gapEdges) gapEdges->clear();

  PieceMaker maker(geom, edge, face, copyTag);
  auto const makeGapTo = [&](PlaceOnEdge const& end) {
    Edge* gap = nullptr;
    Err const err = maker.makePieceTo(end, &gap);
    if (!err && gapEdges) gapEdges->append(gap);
    return err;
  };
  PlaceOnEdge const edgeEnd = maker.getPlace(1);
  bool const isReversed = !edge->runsWithLoop(side);
  bool reachesEnd = false;
  for (int k = 0; k < n; ++k) {
    // Pieces are made in stored order, so an edge against the loop takes its intervals from the
    // last to the first. [0.2, 0.4] and [0.6, 0.9] become 0.1 to 0.4, then 0.6 to 0.8, which with
    // three gaps makes five pieces.
    int const i = isReversed ? n - 1 - k : k;
    PlaceOnEdge start{(*intervals)[i][0], (*pnts)[i].m_start}, end{(*intervals)[i][1], (*pnts)[i].m_end};
    if (isReversed) {
      std::swap(start, end);
      start.m_param = 1 - start.m_param;
      end.m_param = 1 - end.m_param;
    }
    // A gap shorter than the tolerance gets no edge; the next piece then begins at the last place
    // and covers it. At first the last place is the start of the edge, so the same holds there.
    if (maker.distance(maker.getLastPlace(), start) >= mergeTol) {
      if (Err err = makeGapTo(start)) return err;
    }
    reachesEnd = k == n - 1 && maker.distance(end, edgeEnd) < mergeTol;
    // Snaps to the exact end, so that the last piece meets the neighbouring edge in the old
    // vertex.
    if (reachesEnd) end = edgeEnd;
    Edge* piece = nullptr;
    if (Err err = maker.makePieceTo(end, &piece)) return err;
    if (intervalEdges) (*intervalEdges)[i] = piece;
  }
  if (!reachesEnd) {
    if (Err err = makeGapTo(edgeEnd)) return err;
  }

  // Only now, because each piece finds its place in the rings by the source. The source is
  // unlinked but not deleted.
  edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  if (Face* const other = getFaceOfOtherRing(edge, face)) edge->removeFromLoop(other, /*updateFaceEnvelope=*/false);
  return ERR_SUCCESS;
}

// One piece

Err insertNewEdgeInSequence(Geometry* geom, Face* face, Edge* source, double t0, EdgePnt const& p0, double t1,
                            EdgePnt const& p1, Edge** newEdge, bool copyTag, int pieceIdx) {
  int const side = source->getSide(face);
  // Equal parameters pass, and so does a start past the end by rounding alone.
  if (t0 > t1 + DOUBLE_EPS || side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to insertNewEdgeInSequence.");

  Arr<EdgePnt> pnts;
  if (source->numPnts() == 2) {
    pnts.append(p0);
    pnts.append(p1);
  } else {
    (void)tessellateEdgeParamRange(source, t0, p0, t1, p1, &pnts);
  }
  // findOrigEdgeForSplitEdge depends on this type and on the source's tag as the second key.
  EdgeHist const hist(SplitEdge, source->getTag(), pieceIdx, -1);
  auto* const piece =
      new Edge(geom, &hist, source->getFace(0), source->getFace(1), source->isFlipped(), /*is3DArc=*/false);
  piece->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  // Arc mark, style and visibility are carried over to each piece, gaps included; callers change
  // them afterwards if needed.
  piece->set3DArc(source->is3DArc());
  piece->setGStyleId(source->getGStyleId());
  piece->setVisibleType(source->getVisibleType());
  if (copyTag) takeOverTag(*geom, piece, *source);

  // Pieces that are made from the start to the end of the source stand in order in both rings.
  Face* const other = getFaceOfOtherRing(source, face);
  Face *const faceAlong = source->runsWithLoop(side) ? face : other, *const faceAgainst =
                                                                         faceAlong == face ? other : face;
  // For pieces P0 and P1 of source S the ring along the edge becomes P0, then P0 P1 S. The ring
  // against it becomes S P0, then S P1 P0, which is the reversed order it needs. A seam has no
  // second ring and is linked once.
  if (faceAlong) piece->insertBefore(source, faceAlong, /*updateEnvelopes=*/false);
  if (faceAgainst) piece->insertAfter(source, faceAgainst, /*updateEnvelopes=*/false);
  if (newEdge) *newEdge = piece;
  return ERR_SUCCESS;
}

// The entry has to be cleared before setTag, since the node gives its old tag only until then.
// Several nodes may end up with the same tag.
void takeOverTag(Geometry const& geom, GNode* node, int tag) {
  // Nobody would clear the entry under the old tag when the node is deleted.
  if (GeomGenerator* const generator = geom.getCurGeomGenerator()) generator->clearGeomTableEntry(node->getTag());
  node->setTag(tag);
}

void takeOverTag(Geometry const& geom, Edge* edge, Edge const& source) { takeOverTag(geom, edge, source.getTag()); }

Err tessellateEdgeParamRange(Edge const* edge, double t0, EdgePnt const& p0, double t1, EdgePnt const& p1,
                             Arr<EdgePnt>* pnts) {
  pnts->clear();
  // Both ends are stored as given and not evaluated, so that neighbouring pieces share identical
  // points.
  pnts->append(p0);
  int const numPnts = edge->numPnts();
  if (numPnts != 2) {
    Owner<GCurve> const refinementCurve = getRefinementCurveForEdge(edge);
    // Keeps about the density of the source: with 11 points the range from 0.2 to 0.55 spans 0.35
    // * 10 = 3.5 steps, rounded up to 4, which gives 5 points with the ends. The minimum of 2
    // leaves at least one inner point even in a tiny range.
    int const numSegments = std::max(2, static_cast<int>(std::ceil((t1 - t0) * (numPnts - 1))));
    for (int j = 1; j < numSegments; ++j) {
      double const s = double(j) / numSegments;
      (void)evalRefinedEdgePoint(edge, (1 - s) * t0 + s * t1, &pnts->extend(), refinementCurve.get(),
                                 /*refineParam=*/true);
    }
  }
  pnts->append(p1);
  return ERR_SUCCESS;
}

// Back to the source

int findOrigEdgeForSplitEdge(GeomGenerator const* generator, int edgeTag) {
  EdgeHist hist;
  // An edge without a record was not made by a split and is its own origin.
  if (generator->getEdgeHistForId(edgeTag, &hist)) return edgeTag;
  for (int numSteps = 1;; ++numSteps) {
    // Only records of type SplitEdge are followed; pieces recorded as MultiplySplitEdge end here
    // with -1.
    if (hist.getKeys()[0] != SplitEdge) return A_FAIL(-1, 5, "not splitedge? #2");
    // Copied out first, because the lookup below overwrites hist.
    int const sourceTag = hist.getKeys()[1];
    // A path that visits no record twice cannot have more steps than the table has entries, so a
    // longer one runs in a circle.
    if (numSteps == generator->getEdgeTableSize() + 2) return A_FAIL(-1, 8, "Infinite loop ?");
    if (generator->getEdgeHistForId(sourceTag, &hist)) return sourceTag;
  }
}
