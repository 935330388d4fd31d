/*
 * Looks for one crossing of two edges in the parameter plane of a face, chord against chord, and
 * on request checks it and says where on each edge it lies. edgesIntersect checks its input, tries
 * to rule out edges with many points by their surfaces and then runs a CrossingSearch. There find
 * picks pairs of chords by their boxes, and chordsCross puts them through the filters for
 * overlaps, ends, near tangency and shared vertices. The first pair to pass ends the search;
 * params and places count only if find returns true.
 */
#include "intersection/edgeCrossings/EdgesIntersect.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/EdgesIntersectVersion.h"
#include "intersection/WhichEnd.h"
#include "intersection/edgeCrossings/RefineEdgeIntersection.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

constexpr int MANY_PNTS = 100;  // above it, a proof that two edges are apart pays
constexpr double NEARLY_ONE = 0.999999999;
// 20 degrees are 0.34907 radians, and this is the square of that. It is compared with a squared
// sine, so the limit lies at about 20.4 degrees.
constexpr double NEARLY_TANGENT_SQR = 0.12184696791468319;  // 20 degrees
constexpr double CHORD_TOL = DOUBLE_EPS;

// One of the two edges as its run of points in the parameter plane. Chord i leads from point i - 1 to point i.
struct EdgeRun {
  Edge const* edge;
  int side;
  int numPnts;

  EdgeRun(Edge const* edge, Face const* face) : edge(edge), side(edge->getSide(face)), numPnts(edge->numPnts()) {}
  UV getPnt(int i) const { return edge->getPnt(i)[side]; }
  int numChords() const { return numPnts - 1; }
  bool isEndChord(int i) const { return i == 1 || i == numChords(); }
  // Between parameters in stored order and along the loop, either way.
  double turnParam(double t) const { return edge->runsWithLoop(side) ? t : 1 - t; }
};

// A place on a run.
struct Spot {
  int chord = 0;
  double fraction = 0;  // of the chord
};

// On an edge shorter than the tolerance a crossing may be neither inside nor at an end.
struct Place {
  bool isInside = false, isAtStart = false, isAtEnd = false;

  bool isAtAnyEnd() const { return isAtStart || isAtEnd; }
  int getWhich() const { return isAtStart ? START_OF_EDGE : isAtEnd ? END_OF_EDGE : NOT_AN_ENDPOINT; }
};

class CrossingSearch {
 public:
  struct Rules {
    bool ignoreEnds, simpleTest, ignoreSharedVertices;
    bool wantsPlace;  // else the chords alone decide
    bool isOld;
  };

  CrossingSearch(Edge const* edgeA, Edge const* edgeB, Face const* face, Rules const& rules)
      : m_face(face), m_a(edgeA, face), m_b(edgeB, face), m_rules(rules) {}

  // Parameters, starts and ends are those along the loop.
  double params[2] = {0, 0};
  Place places[2];

  bool find() {
    Envelope boxB;
    (void)m_b.edge->calculateEnvelope(m_b.side, &boxB);
    for (int i = 1; i <= m_a.numChords(); ++i) {
      Envelope const boxA(m_a.getPnt(i - 1), m_a.getPnt(i));
      double const reach = getReach(boxA, boxB);
      if (!boxA.intersect(boxB, reach)) continue;
      // The box is widened by the reach on each side, or contacts that the chord tests accept just
      // beyond a chord's ends would be dropped here.
      UV const low = UV(boxA[0]) - UV(reach, reach), high = UV(boxA[1]) + UV(reach, reach);
      for (int j = 1; j <= m_b.numChords(); ++j)
        if (!isOutside(j, low, high) && chordsCross(i, j)) return true;
    }
    return false;
  }

 private:
  // The chord tests reach a billionth of a chord's length beyond its ends.
  static double getReach(Envelope const& boxA, Envelope const& boxB) {
    double sizeA[2] = {0, 0}, sizeB[2] = {0, 0};
    (void)boxA.getDimensions(sizeA);
    (void)boxB.getDimensions(sizeB);
    // The sides of a box add up to at least the length of a chord inside it, and the 1 keeps the
    // reach above zero when both boxes are points. Boxes of 3 by 1 and 2 by 4 give 2 * 11 *
    // CHORD_TOL.
    return 2 * CHORD_TOL * (1 + sizeA[0] + sizeA[1] + sizeB[0] + sizeB[1]);
  }

  // Whether the chord of B lies beyond one side of the box.
  bool isOutside(int j, UV const& low, UV const& high) const {
    UV const start = m_b.getPnt(j - 1), end = m_b.getPnt(j);
    // Drops only sure misses: a chord that cuts past a corner of the box gets through and is left
    // to the exact test.
    return std::max(start.u, end.u) < low.u || std::min(start.u, end.u) > high.u || std::max(start.v, end.v) < low.v ||
           std::min(start.v, end.v) > high.v;
  }

  // A pair that is turned down doesn't end the search; find goes on to the next chords. params are
  // set before confirmPlace because it reads them, so after a false result they may hold the
  // values of a rejected pair.
  bool chordsCross(int i, int j) {
    Spot a{i}, b{j};
    if (!intersectChords(&a, &b)) return false;
    // Asked both ways, since either run may be the one that joins or leaves the other.
    if (isContinuedOverlap(m_a, a, m_b, b) || isContinuedOverlap(m_b, b, m_a, a)) return false;
    if (m_rules.ignoreEnds && (isAtEndOfRun(m_a, a) || isAtEndOfRun(m_b, b))) return false;
    params[0] = getParam(m_a, a);
    params[1] = getParam(m_b, b);
    return !m_rules.wantsPlace || confirmPlace(a, b);
  }

  bool intersectChords(Spot* a, Spot* b) const {
    UV const a0 = m_a.getPnt(a->chord - 1), a1 = m_a.getPnt(a->chord);
    UV const b0 = m_b.getPnt(b->chord - 1), b1 = m_b.getPnt(b->chord);
    if (m_rules.simpleTest) return boundLinesIntersect2dOLD(a0, a1, b0, b1, CHORD_TOL, &a->fraction, &b->fraction);
    // Only a single common point counts. Chords that overlap along a stretch give another code and
    // are no crossing.
    return boundLinesIntersect2d(a0, a1, b0, b1, CHORD_TOL, /*metric=*/nullptr, &a->fraction, &b->fraction) ==
           CIT_POINT;
  }

  // Whether a run comes from, or goes on into, an end chord that lies on the other run: an overlap, no crossing.
  bool isContinuedOverlap(EdgeRun const& run, Spot const& spot, EdgeRun const& other, Spot const& onOther) const {
    // Chord 2 at fraction 0 is stored point 1, where the first chord ends. In the same way chord
    // numPnts - 2 at fraction 1 is the start of the last chord: with 6 points, chord 4 ends at
    // point 4, where chord 5 begins.
    bool const isAfterFirstChord = !m_rules.simpleTest && run.numPnts > 2 && other.isEndChord(onOther.chord) &&
                                   spot.chord == 2 && std::abs(spot.fraction) < DOUBLE_EPS;
    bool const isBeforeLastChord = spot.chord == run.numPnts - 2 && std::abs(1 - spot.fraction) < DOUBLE_EPS &&
                                   onOther.fraction > DOUBLE_EPS && onOther.fraction < NEARLY_ONE;
    if (!isAfterFirstChord && !isBeforeLastChord) return false;
    int const endChord = spot.chord == 2 ? 1 : run.numChords();
    return boundLinesIntersect2d(run.getPnt(endChord - 1), run.getPnt(endChord), other.getPnt(onOther.chord - 1),
                                 other.getPnt(onOther.chord), CHORD_TOL) == CIT_OVERLAP;
  }

  static bool isAtEndOfRun(EdgeRun const& run, Spot const& spot) {
    return (spot.chord == 1 && spot.fraction < DOUBLE_EPS) ||
           (spot.chord == run.numChords() && spot.fraction > NEARLY_ONE);
  }

  static double getParam(EdgeRun const& run, Spot const& spot) {
    // Chord 3 of 4 at fraction 0.5 is 2.5 / 4 = 0.625 in stored order, and 0.375 along the loop if
    // the edge runs against it.
    return run.turnParam((spot.chord - 1 + spot.fraction) / run.numChords());
  }

  bool confirmPlace(Spot const& a, Spot const& b) {
    XYZ tangents[2];
    (void)m_a.edge->evalxyz(params[0], m_face, nullptr, tangents[0], nullptr);
    (void)m_b.edge->evalxyz(params[1], m_face, nullptr, tangents[1], nullptr);
    auto const isBetweenEnds = [](double t) { return t > DOUBLE_EPS && t < NEARLY_ONE; };
    // Where edges meet at a small angle, a slight difference between chord and true edge can make
    // a crossing, so only there are refined points worth their cost. Hits at the end of either
    // edge skip this check.
    if (!m_rules.simpleTest && isBetweenEnds(params[0]) && isBetweenEnds(params[1]) &&
        areNearlyParallel(tangents[0], tangents[1]) && !isTrueCrossing(a, b)) {
      return false;
    }
    for (int i : {0, 1}) places[i] = findPlace(params[i], tangents[i].length());
    return !m_rules.ignoreSharedVertices || !isSharedVertex();
  }

  static bool areNearlyParallel(XYZ const& a, XYZ const& b) {
    XYZ cross;
    vecCross(a, b, cross);
    // The squared cross product is the squared sine times both squared lengths, so no division by
    // a length is needed. The last term makes a zero tangent count as parallel.
    return vecDot(cross, cross) < NEARLY_TANGENT_SQR * vecDot(a, a) * vecDot(b, b) + DOUBLE_EPS * DOUBLE_EPS;
  }

  // Runs that nearly touch may cross where the true edges don't.
  bool isTrueCrossing(Spot const& a, Spot const& b) const {
    // turnParam is its own inverse: applied once more, it takes the loop parameters back to stored
    // order.
    double const start[2] = {m_a.turnParam(params[0]), m_b.turnParam(params[1])};
    EdgePnt onEdges[2];
    if (evalRefinedEdgePoint(m_a.edge, start[0], &onEdges[0], /*refinementCurve=*/nullptr, /*refineParam=*/true) ||
        evalRefinedEdgePoint(m_b.edge, start[1], &onEdges[1], /*refinementCurve=*/nullptr, /*refineParam=*/true)) {
      // If an edge can't be evaluated there is nothing to refute the chords with, so their
      // crossing stands.
      return true;
    }
    double refined[2] = {start[0], start[1]};
    EdgePnt crossing[2] = {onEdges[0], onEdges[1]};
    auto const isOnEdge = [](double t) { return t >= -DOUBLE_EPS && t <= 1 + DOUBLE_EPS; };
    // The refinement works on copies, because bentChordsMeet needs the points at the parameters it
    // started from. If it fails or leaves either edge, the distance too is measured between those
    // starting points.
    bool const isRefined = !refinedEdgeIntersection(m_a.edge, m_b.edge, m_a.side, m_b.side, &refined[0], &refined[1],
                                                    &crossing[0], &crossing[1], m_tols) &&
                           isOnEdge(refined[0]) && isOnEdge(refined[1]);
    EdgePnt const* const pnts = isRefined ? crossing : onEdges;
    XYZ xyz[2];
    m_face->evaluate(pnts[0][m_a.side], xyz[0]);
    m_face->evaluate(pnts[1][m_b.side], xyz[1]);
    // Both must hold: the points are within the vertex tolerance in space, and the chords led over
    // the true points still meet.
    return vecDist(xyz[0], xyz[1]) <= m_tols.getVertexEps() &&
           bentChordsMeet(a, onEdges[0][m_a.side], b, onEdges[1][m_b.side]);
  }

  // Whether the chords still meet when each is led over the true point of its edge.
  bool bentChordsMeet(Spot const& a, UV const& onA, Spot const& b, UV const& onB) const {
    // The old rules go back to the start of A's chord.
    UV const endsOfA[2] = {m_a.getPnt(a.chord - 1), m_a.getPnt(m_rules.isOld ? a.chord - 1 : a.chord)};
    UV const endsOfB[2] = {m_b.getPnt(b.chord - 1), m_b.getPnt(b.chord)};
    // Pairs each piece of A's chord with each piece of B's. Unlike in intersectChords, an overlap
    // counts as meeting here.
    for (UV const& endOfB : endsOfB)
      for (UV const& endOfA : endsOfA)
        if (boundLinesIntersect2d(endOfA, onA, endOfB, onB, CHORD_TOL) != CIT_NONE) return true;
    return false;
  }

  Place findPlace(double param, double speed) const {
    // The length of the tangent stands for the length of the edge. It is capped at 1, so on longer
    // edges the tolerance is compared with the parameter itself. With speed 0.5 and tolerance
    // 0.01, parameter 0.01 is 0.005 from the start and counts as there.
    double const length = std::min(speed, 1.0), tol = m_tols.getVertexEps();
    double const toStart = param * length, toEnd = (1 - param) * length;
    Place place{toStart > tol && toEnd > tol, std::abs(toStart) <= tol, std::abs(toEnd) <= tol};
    // With both ends within the tolerance, distance can't tell them apart, so only a parameter
    // practically equal to 0 or 1 counts as an end; 0.5 is then at neither.
    if (place.isAtStart && place.isAtEnd) {
      place.isAtStart = std::abs(param) <= DOUBLE_EPS;
      place.isAtEnd = std::abs(1 - param) <= DOUBLE_EPS;
    }
    return place;
  }

  // Where one edge follows the other around the face.
  bool isSharedVertex() const {
    if (!places[0].isAtAnyEnd() || !places[1].isAtAnyEnd()) return false;
    // One edge follows the other only where one starts and the other ends. If A starts there, B
    // has to come before it in the loop, otherwise after it.
    bool startsA = places[0].isAtStart, startsB = places[1].isAtStart;
    if (m_rules.isOld) {
      // The old rules take the ends in stored order, so start and end change places on an edge
      // that runs against the loop.
      startsA = startsA != !m_a.edge->runsWithLoop(m_a.side);
      startsB = startsB != !m_b.edge->runsWithLoop(m_b.side);
    }
    return startsA != startsB &&
           edgesAreAdjacent(m_a.edge, m_b.edge, /*before=*/startsA, m_face, /*skipDegenerate=*/false);
  }

  Face const* m_face;
  EdgeRun m_a, m_b;
  Rules m_rules;
  TessEpsCntrl m_tols;  // whatever the caller's
};

}

bool edgesIntersect(Edge const* edgeA, Edge const* edgeB, Face const* face, double* paramA, double* paramB,
                    bool ignoreEnds, bool simpleTest, bool ignoreSharedVertices, bool* crossesInsideA,
                    bool* crossesInsideB, int* whereOnA, int* whereOnB, EdgesIntersectVersion const* version) {
  // The outputs for places are reset before any check, so they are defined on each return. paramA
  // and paramB are written only when a crossing is found.
  for (bool* output : {crossesInsideA, crossesInsideB})
    if (output) *output = false;
  for (int* output : {whereOnA, whereOnB})
    if (output) *output = 0;
  if (!edgeA || !edgeB || !face) return A_FAIL(false, 5, "Invalid input for edgesIntersect.");
  int const sideA = edgeA->getSide(face), sideB = edgeB->getSide(face);
  if (sideA < 0 || sideB < 0)
    return A_FAIL(false, 5, "Invalid input for Edge::intersectsEdge; function needs error return.");

  // The search may have to compare each chord with each other one, up to 100 * 49 = 4900 pairs for
  // 101 and 50 points. An error in the attempted proof is passed over, and the search decides.
  if (std::max(edgeA->numPnts(), edgeB->numPnts()) > MANY_PNTS) {
    TessEpsCntrl const tols;
    bool mayIntersect = true;
    if (!edgesMayIntersect(edgeA, sideA, edgeB, sideB, &tols, &mayIntersect) && !mayIntersect) return false;
  }

  bool const wantsPlace = crossesInsideA || crossesInsideB || whereOnA || whereOnB;
  bool const isOld = version && version->getVersion() < 1;
  CrossingSearch search(edgeA, edgeB, face, {ignoreEnds, simpleTest, ignoreSharedVertices, wantsPlace, isOld});
  if (!search.find()) return false;
  if (paramA) *paramA = search.params[0];
  if (paramB) *paramB = search.params[1];
  if (crossesInsideA) *crossesInsideA = search.places[0].isInside;
  if (crossesInsideB) *crossesInsideB = search.places[1].isInside;
  if (whereOnA) *whereOnA = search.places[0].getWhich();
  if (whereOnB) *whereOnB = search.places[1].getWhich();
  return true;
}

bool edgesAreAdjacent(Edge const* edgeA, Edge const* edgeB, bool before, Face const* face, bool skipDegenerate) {
  if (!edgeA || !edgeB || edgeA->getSide(face) < 0 || edgeB->getSide(face) < 0)
    return A_FAIL(false, 5, "Bad input to edgesAreAdjacent.");
  if (edgeA == edgeB) return A_FAIL(false, 5, "Identical edges passed to edgesAreAdjacent.");
  auto const step = [=](Edge const* edge) { return before ? edge->prev(face) : edge->next(face); };
  Edge const* neighbor = step(edgeA);
  // Without skipping, only the direct neighbour counts, even if it is a point on the face.
  if (!skipDegenerate) return neighbor == edgeB;
  while (neighbor && neighbor != edgeA && edgeIsDegenInFace(neighbor, face)) neighbor = step(neighbor);
  // The walk has come round to A without finding a neighbour that isn't degenerate. Stopping at A
  // also keeps it from circling forever.
  if (neighbor == edgeA) return A_FAIL(false, 5, "Inconsistency in edgesAreAdjacent.");
  return neighbor == edgeB;
}
