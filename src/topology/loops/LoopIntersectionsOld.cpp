// Whether two loops cross, as it was judged for older documents: by their chords in the parameter plane, and by the order
// of the edges where the loops only touch.

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/Tolerances.h"
#include "topology/edges/EdgesAreDegen.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Edge";

namespace {

struct CoEdge {
  Edge const* edge;
  Face const* face;  // whose loop it runs in
  int side;
  int numPnts;
  bool runsWithLoop;
  bool isAtOpenEnd;  // the first or last edge of an open loop
};

// Those with two points or more.
std::vector<CoEdge> getCoEdges(EdgeLoop const* loop) {
  std::vector<CoEdge> coEdges;
  Face const* const face = loop->getFace();
  if (!face) return coEdges;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face), numPnts = edge->numPnts();
    bool const isAtOpenEnd = loop->isOpen() && (edge == loop->first() || edge == loop->last());
    if (numPnts >= 2) coEdges.push_back({edge, face, side, numPnts, edge->runsWithLoop(side), isAtOpenEnd});
  }
  return coEdges;
}

// The place where a chord of one loop meets one of the other, seen from one of them.
struct Contact {
  CoEdge const& on;
  int chord;     // from stored point `chord` to the next
  double param;  // along the chord
  bool isInside;

  Contact(CoEdge const& on, int chord, double param, double tol)
      : on(on), chord(chord), param(param), isInside(liesInside(tol)) {}

  double getLoopParam() const {
    return convertSegParamToEdgeParam(param, chord, on.numPnts, /*reverse=*/!on.runsWithLoop, /*exact=*/true);
  }
  bool isAtLoopStart() const { return on.runsWithLoop ? param < 0.5 : param > 0.5; }

 private:
  // The last chord but one doesn't count as an inner one, so that its end is taken for a vertex. Stored verdicts rest on it.
  bool liesInside(double tol) const {
    if (param > tol && param < 1 - tol) return true;
    if (chord >= 1 && chord < on.numPnts - 3) return true;
    return on.numPnts > 2 && ((chord == 0 && param > tol) || (chord == on.numPnts - 2 && param < 1 - tol));
  }
};

// In a window about PI.
double getAngle(UV const& dir) { return putInRange(std::atan2(dir.v, dir.u), PI, TWO_PI); }

// The two ways out of a vertex: back along the edge by which the loop comes, and on along the next.
struct VertexAngles {
  double in = 0, out = 0;

  // Fails at the free end of an open loop, where one edge is missing.
  Err init(Edge const* incoming, Edge const* outgoing, Face const* face) {
    if (!incoming || !outgoing) return ERR_FAILURE;
    UV uv, arriving, leaving;
    if (Err const err = incoming->evalUVAlongFaceLoop(1, incoming->getSide(face), uv, arriving)) return err;
    if (Err const err = outgoing->evalUVAlongFaceLoop(0, outgoing->getSide(face), uv, leaving)) return err;
    in = getAngle(arriving * -1);
    out = getAngle(leaving);
    return ERR_SUCCESS;
  }
};

bool crossAtVertex(Contact const& a, Contact const& b) {
  VertexAngles angles[2];
  for (int i : {0, 1}) {
    Contact const& contact = i == 0 ? a : b;
    Edge const* const edge = contact.on.edge;
    Face const* const face = contact.on.face;
    Err const err = contact.isAtLoopStart() ? angles[i].init(edge->prev(face), edge, face)
                                            : angles[i].init(edge, edge->next(face), face);
    if (err) return true;
  }
  auto const [in0, out0] = angles[0];
  auto const [in1, out1] = angles[1];
  bool const touch = (angleBetween(in0, in1, out1, DOUBLE_EPS) && angleBetween(out1, out0, in1, DOUBLE_EPS)) ||
                     (angleBetween(out0, out1, in1, DOUBLE_EPS) && angleBetween(in1, in0, out1, DOUBLE_EPS));
  return !touch;
}

// Whether a loop that has a vertex inside an edge of the other one changes sides there.
bool passesThrough(Contact const& through, VertexAngles const& angles, Face const* face) {
  double const sweep = putInRange(angles.out - angles.in, 0, TWO_PI);
  double const middle = putInRange(angles.in + sweep * 0.5, PI, TWO_PI);
  UV uv, dir;
  Edge const* const edge = through.on.edge;
  if (edge->evalUVAlongFaceLoop(through.getLoopParam(), edge->getSide(face), uv, dir) || dir.makeUnit()) return true;
  double const angle = getAngle(dir);
  bool const isOnRight = vecCross2d(dir, UV(std::cos(middle), std::sin(middle))) < 0;
  return !(isOnRight ? angleBetween(angles.out, angle, angles.in, DOUBLE_EPS)
                     : angleBetween(angle, angles.out, angles.in, DOUBLE_EPS));
}

class OldLoopIntersection {
 public:
  OldLoopIntersection(Face const* face, TessEpsCntrl const& tol, bool strict, bool vertexContactIsCrossing,
                      bool allowOpenLoopEnds)
      : m_face(face),
        m_tol(tol),
        m_tessTol(tol.getTessTol()),
        m_strict(strict),
        m_vertexContactIsCrossing(vertexContactIsCrossing),
        m_allowOpenLoopEnds(allowOpenLoopEnds) {}

  // The first edge of the other loop that crosses this one, chord by chord; null: none does.
  Edge const* findCrossing(CoEdge const& a, std::vector<CoEdge> const& others) const {
    for (int i = 0; i < a.numPnts - 1; ++i) {
      for (CoEdge const& b : others) {
        for (int j = 0; j < b.numPnts - 1; ++j) {
          if (chordsCross(a, i, b, j)) return b.edge;
        }
      }
    }
    return nullptr;
  }

 private:
  bool chordsCross(CoEdge const& a, int i, CoEdge const& b, int j) const {
    double const *const a0 = a.edge->getPnt(i)[a.side], *const a1 = a.edge->getPnt(i + 1)[a.side];
    double const *const b0 = b.edge->getPnt(j)[b.side], *const b1 = b.edge->getPnt(j + 1)[b.side];
    double const length = std::max(vecDist2d(a0, a1), vecDist2d(b0, b1));
    if (length <= DOUBLE_EPS) return A_FAIL(false, 5, "Edge segment is degenerate");
    double const relTol = std::max(DOUBLE_EPS, (m_tessTol - DOUBLE_EPS) / length);
    double paramA = 0, paramB = 0;
    if (!boundLinesIntersect2dOLD(a0, a1, b0, b1, relTol, &paramA, &paramB)) return false;
    return isCrossing({a, i, paramA, relTol}, {b, j, paramB, relTol});
  }

  bool isCrossing(Contact const& a, Contact const& b) const {
    if (m_allowOpenLoopEnds && ((a.on.isAtOpenEnd && !a.isInside) || (b.on.isAtOpenEnd && !b.isInside))) return false;
    if (m_strict || (a.isInside && b.isInside)) return true;
    if (a.isInside) return crossInsideEdge(a, b);
    if (b.isInside) return crossInsideEdge(b, a);
    return m_vertexContactIsCrossing || crossAtVertex(a, b);
  }

  // One loop has a vertex inside an edge of the other.
  bool crossInsideEdge(Contact const& through, Contact const& vertex) const {
    Edge const* const edge = vertex.on.edge;
    Face const* const face = vertex.on.face;
    bool const isAtLoopEnd = vertex.getLoopParam() >= 0.5;
    Edge const* const neighbour = isAtLoopEnd ? edge->next(face) : edge->prev(face);
    if (!neighbour) return true;
    if (m_vertexContactIsCrossing) {
      return !edgesAreDegen(through.on.edge, neighbour, m_face, m_tol, /*signTest=*/true, /*oppositeOnly=*/true,
                            /*noScale=*/true);
    }
    VertexAngles angles;
    if (angles.init(isAtLoopEnd ? edge : neighbour, isAtLoopEnd ? neighbour : edge, face)) return true;
    return passesThrough(through, angles, face);
  }

  Face const* m_face;  // of the first loop
  TessEpsCntrl const& m_tol;
  double m_tessTol;
  bool m_strict, m_vertexContactIsCrossing, m_allowOpenLoopEnds;
};

}

bool EdgeLoop::intersectsLoopOLD(EdgeLoop const* other, TessEpsCntrl const& tol, bool strict,
                                 bool vertexContactIsCrossing, bool allowOpenLoopEnds, int* tag1, int* tag2) const {
  if (tag1) *tag1 = -1;
  if (tag2) *tag2 = -1;
  if (!other) return A_FAIL(false, 5, "Null pointer input to EdgeLoop::intersectsLoopOld.");
  OldLoopIntersection const test(getFace(), tol, strict, vertexContactIsCrossing, allowOpenLoopEnds);
  std::vector<CoEdge> const others = getCoEdges(other);
  for (CoEdge const& coEdge : getCoEdges(this)) {
    Edge const* const crossed = test.findCrossing(coEdge, others);
    if (!crossed) continue;
    if (tag1 && tag2) {
      *tag1 = coEdge.edge->getTag();
      *tag2 = crossed->getTag();
    }
    return true;
  }
  return false;
}
