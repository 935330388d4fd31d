#include "booleans/solid/ClosedIntersections.h"

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/AxialSurface.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

constexpr int NUM_CELLS = 8;            // of the grid, in either direction
constexpr int NUM_BISECTIONS = 40;      // down to rounding
constexpr int NUM_HALVINGS = 12;        // of the steps towards a deepest point: far finer than a vertex tolerance
constexpr int MAX_DESCENT_STEPS = 200;  // for valleys askew to the parameters

bool hasRulings(SurfaceType type) {
  return type == SURF_TYPE_PLANE || type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF ||
         type == SURF_TYPE_RULEDSURF;
}

// A plane meets each ruling once, so their curves run across a ruled face from edge to edge. Surfaces about one axis meet in
// circles around it, and parallel cylinders in lines.
bool mayMeetInClosedCurve(Surface const* surf0, Surface const* surf1) {
  SurfaceType const type0 = surf0->surfaceType(), type1 = surf1->surfaceType();
  if (type0 == SURF_TYPE_PLANE || type1 == SURF_TYPE_PLANE) return !hasRulings(type0) || !hasRulings(type1);
  auto const* const axial0 = dynamic_cast<AxialSurface const*>(surf0);
  auto const* const axial1 = dynamic_cast<AxialSurface const*>(surf1);
  if (!axial0 || !axial1 || !vecsAreParallelExact(axial0->getAxis(), axial1->getAxis())) return true;
  if (type0 == SURF_TYPE_CYLSURF && type1 == SURF_TYPE_CYLSURF) return false;
  XYZ across;
  vecDecompose(axial1->getCenter() - axial0->getCenter(), axial0->getAxis(), nullptr, across);
  return !across.isZero();
}

class ClosedIntersectionSearch {
 public:
  ClosedIntersectionSearch(Face const* sampled, Face const* other, Outline const& otherBox,
                           Arr<Edge const*> const& foundEdges, TessEpsCntrl const& tols)
      : m_sampled(sampled),
        m_other(other),
        m_otherBox(otherBox),
        m_foundEdges(foundEdges),
        m_tol(tols.getVertexEps()),
        m_edgeTol(2 * tols.getTessTol()) {}

  bool run() {
    if (!sample()) return false;
    for (int i = 0; i <= NUM_CELLS; ++i) {
      if (isCrossedAlong(i, /*alongU=*/true) || isCrossedAlong(i, /*alongU=*/false)) return true;
    }
    for (int i = 0; i <= NUM_CELLS; ++i) {
      for (int j = 0; j <= NUM_CELLS; ++j) {
        if (isCrossedBelow(i, j, 1) || isCrossedBelow(i, j, -1)) return true;
      }
    }
    return false;
  }

 private:
  struct Node {
    UV uv;
    XYZ xyz;
    double height = 0;  // over the other surface, on the side to which its normal points
  };

  bool sample() {
    Envelope env;
    for (ConstEdgeLoopIter it(m_sampled); !it.isDone(); it.increment()) {
      Envelope edgeEnv;
      if (!it.data()->calculateEnvelope(it.data()->getSide(m_sampled), &edgeEnv)) env.updateEnvelopeForEnv(edgeEnv);
    }
    if (!env.isSet()) return false;
    m_low = env[0];
    m_high = env[1];
    m_cell = (m_high - m_low) * (1.0 / NUM_CELLS);
    for (int i = 0; i <= NUM_CELLS; ++i) {
      for (int j = 0; j <= NUM_CELLS; ++j) m_nodes[i][j] = makeNode(m_low + UV(m_cell.u * i, m_cell.v * j));
    }
    return true;
  }

  Node makeNode(UV const& uv, UV* foot = nullptr) const {
    Node node;
    node.uv = uv;
    m_sampled->evaluate(uv, node.xyz);
    UV footUV;
    Err const err = m_other->projectPntToSurf(node.xyz, footUV);
    if (foot) *foot = footUV;
    if (err && err != ERR_SINGULAR) return node;
    XYZ footPnt, normal;
    m_other->evaluate(footUV, footPnt, nullptr, nullptr, normal);
    node.height = vecDot(node.xyz - footPnt, normal);
    return node;
  }

  // Whether a change of sides along a line of the grid happens inside both faces.
  bool isCrossedAlong(int line, bool alongU) const {
    Node const* last = nullptr;
    for (int i = 0; i <= NUM_CELLS; ++i) {
      Node const& node = alongU ? m_nodes[i][line] : m_nodes[line][i];
      if (std::fabs(node.height) <= m_tol) continue;
      if (last && (last->height > 0) != (node.height > 0) && isCrossedBetween(*last, node)) return true;
      last = &node;
    }
    return false;
  }

  // A closed curve that fits between the nodes goes round a point that lies deepest beyond the other surface. Looks for it
  // from a node that is nearest to that surface among its neighbours on one side.
  bool isCrossedBelow(int i, int j, int side) const {
    Node const& node = m_nodes[i][j];
    double const height = side * node.height;
    if (height < -m_tol) return false;
    Node const* highest = &node;
    double reach = 0;
    for (auto [di, dj] : {std::pair(-1, 0), std::pair(0, -1), std::pair(1, 0), std::pair(0, 1)}) {
      if (i + di < 0 || i + di > NUM_CELLS || j + dj < 0 || j + dj > NUM_CELLS) continue;
      Node const& neighbour = m_nodes[i + di][j + dj];
      double const neighbourHeight = side * neighbour.height;
      bool const comesFirst = di + dj < 0;  // only one node of a level place is a start
      if (comesFirst ? neighbourHeight <= height : neighbourHeight < height) return false;
      reach = std::max(reach, vecDist(node.xyz, neighbour.xyz));
      if (neighbourHeight > side * highest->height) highest = &neighbour;
    }
    // No height changes by more than the way; twice, for the way is longer than the chord.
    if (height > 2 * reach || !m_otherBox.contains(node.xyz, 2 * reach)) return false;
    if (side * highest->height <= m_tol) return false;
    Node const deepest = descend(node, side);
    return side * deepest.height < -m_tol && isCrossedBetween(*highest, deepest);
  }

  // Stops as soon as it is beyond the other surface.
  Node descend(Node node, int side) const {
    UV step = m_cell * 0.5;
    int numHalvings = 0;
    for (int i = 0; i < MAX_DESCENT_STEPS && numHalvings < NUM_HALVINGS; ++i) {
      bool hasMoved = false;
      for (UV const& dir : {UV(step.u, 0), UV(-step.u, 0), UV(0, step.v), UV(0, -step.v)}) {
        UV const uv = node.uv + dir;
        if (uv.u < m_low.u || uv.u > m_high.u || uv.v < m_low.v || uv.v > m_high.v) continue;
        Node const next = makeNode(uv);
        if (side * next.height >= side * node.height) continue;
        node = next;
        if (side * node.height < -m_tol) return node;
        hasMoved = true;
      }
      if (hasMoved) continue;
      step = step * 0.5;
      ++numHalvings;
    }
    return node;
  }

  // For points on either side of the other surface.
  bool isCrossedBetween(Node from, Node to) const {
    if (!m_otherBox.contains((from.xyz + to.xyz) * 0.5, vecDist(from.xyz, to.xyz))) return false;
    Node middle;
    UV foot;
    for (int i = 0; i < NUM_BISECTIONS; ++i) {
      middle = makeNode((from.uv + to.uv) * 0.5, &foot);
      ((middle.height > 0) == (from.height > 0) ? from : to) = middle;
    }
    // The height also jumps where the nearest point changes.
    return std::fabs(middle.height) <= m_tol && isInside(m_sampled, middle.uv) && isInside(m_other, foot) &&
           !liesOnFoundEdge(middle.xyz);
  }

  bool liesOnFoundEdge(XYZ const& pnt) const {
    for (Edge const* edge : m_foundEdges) {
      double dist;
      if (!edge->projectPnt(pnt, nullptr, nullptr, &dist) && dist <= m_edgeTol) return true;
    }
    return false;
  }

  bool isInside(Face const* face, UV const& uv) const {
    PntWithinState state;
    return !face->isPntWithinFace(uv, m_tol, &state) && state == PNT_INSIDE;
  }

  Face const* const m_sampled;
  Face const* const m_other;
  Outline const& m_otherBox;
  Arr<Edge const*> const& m_foundEdges;
  double const m_tol, m_edgeTol;
  UV m_low, m_high, m_cell;
  Node m_nodes[NUM_CELLS + 1][NUM_CELLS + 1];
};

}

bool facesMeetAwayFromEdges(Face const* face0, Outline const& box0, Face const* face1, Outline const& box1,
                            Arr<Edge const*> const& foundEdges, TessEpsCntrl const& tols) {
  if (!mayMeetInClosedCurve(face0->getSurface(), face1->getSurface())) return false;
  // The finer grid: on the smaller face, and never on a plane, whose points say nothing of where the other one bends.
  bool const sampleFirst =
      face1->isPlanar() || (!face0->isPlanar() && box0.getDiagonalLength() <= box1.getDiagonalLength());
  return sampleFirst ? ClosedIntersectionSearch(face0, face1, box1, foundEdges, tols).run()
                     : ClosedIntersectionSearch(face1, face0, box0, foundEdges, tols).run();
}
