// A closed shell from faces that were meant to form one: seams are joined, then stray faces are switched off.
#include <limits>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

static DebugModes::DebugMode const s_relaxTolerance("RelaxToleranceForSolidShells", 5,
                                                    "make solids with relaxed tolerance");

namespace {

bool isOpenSide(Edge const& edge, int side) {
  Face const* const face = edge.getFace(side);
  return !face || !face->isActive();
}
int countOpenSides(Edge const& edge) { return int{isOpenSide(edge, 0)} + int{isOpenSide(edge, 1)}; }
int getClosedSide(Edge const& edge) { return isOpenSide(edge, 0) ? 1 : 0; }

void leaveFace(Edge& edge, int side) {
  Face* const face = edge.getFace(side);
  if (!face) return;
  if (edge.m_next[side]) edge.removeFromLoop(face, /*updateFaceEnvelope=*/false);
  edge.setFace(side, nullptr);
}

// Joins open edges that lie on each other.
class SeamJoiner {
 public:
  SeamJoiner(Arr<Edge*> const& openEdges, double vertexEps) : m_edges(openEdges), m_vertexEps(vertexEps) {}

  Err join() {
    findPartners();
    for (int i = 0; i < m_edges.size(); ++i) {
      int const j = m_partners[i];
      if (j <= i || m_partners[j] != i || !match(m_edges[j], m_edges[i])) continue;
      if (Err const err = joinPair(*m_edges[j], *m_edges[i])) return err;
    }
    report(m_num10Times, "tolerance increased 10 times for edge matching in geometry explode");
    report(m_num20Times, "tolerance increased 20 times for edge matching in geometry explode");
    return ERR_SUCCESS;
  }

 private:
  // The edge with the nearest midpoint, for each edge.
  void findPartners() {
    int const count = m_edges.size();
    Arr<XYZ> midpoints(count);
    for (int i = 0; i < count; ++i) (void)m_edges[i]->evalxyz(0.5, midpoints[i], nullptr, nullptr);
    m_partners.resize(count);
    for (int i = 0; i < count; ++i) {
      double nearest = std::numeric_limits<double>::max();
      for (int j = 0; j < count; ++j) {
        double const distSqr = j == i ? nearest : vecDistSqr(midpoints[i], midpoints[j]);
        if (distSqr >= nearest - 1e-18) continue;
        nearest = distSqr;
        m_partners[i] = j;
      }
    }
  }

  bool match(Edge const* a, Edge const* b) {
    if (areEdgesCoincident(a, b, m_vertexEps)) return true;
    if (!s_relaxTolerance.isSet()) return false;
    if (areEdgesCoincident(a, b, 10 * m_vertexEps)) {
      ++m_num10Times;
      return true;
    }
    if (!areEdgesCoincident(a, b, 20 * m_vertexEps)) return false;
    ++m_num20Times;
    return true;
  }

  // The kept edge takes the other's place in the loop of its face. The other stays in the geometry, on no face: a side that
  // still named one would look open.
  static Err joinPair(Edge& joined, Edge& kept) {
    int const side = 1 - getClosedSide(kept);
    Face* const face = joined.getFace(getClosedSide(joined));
    if (face == kept.getFace(1 - side)) return ERR_SUCCESS;  // a loop holds an edge only once
    leaveFace(kept, side);
    kept.setFace(side, face);
    kept.insertAfter(&joined, face, /*updateEnvelopes=*/false);
    leaveFace(joined, 0);
    leaveFace(joined, 1);
    return kept.recomputePntsForFace(side, /*reverseParam=*/false, /*curve=*/nullptr);
  }

  void report(int count, char const* text) const {
    if (count == 0) return;
    A_WARN(5, "%s", text);
    dbgPrintf("number of edges: %d out of %d \n", count, m_edges.size());
  }

  Arr<Edge*> const& m_edges;
  double const m_vertexEps;
  Arr<int> m_partners;
  int m_num10Times = 0, m_num20Times = 0;
};

// Switches off one face after another, until no edge is open.
bool dropOpenFaces(Geometry& geom, crs::Set<Face*>& faces) {
  Arr<Edge*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);  // what joining and other operations left behind doesn't count
  bool isFirstPass = true;
  for (int i = 0; i < edges.size(); ++i) {
    int const numOpen = countOpenSides(*edges[i]);
    if (numOpen == 2 && isFirstPass) return false;
    if (numOpen != 1) continue;
    Face* const face = edges[i]->getFace(getClosedSide(*edges[i]));
    if (faces.erase(face) == 0) return false;
    face->setInactive(true);
    if (faces.size() < 2 || edges.size() < 2) return false;
    isFirstPass = false;
    i = -1;  // an earlier edge may be open now
  }
  return true;
}

}

bool Geometry::keepSolidShell() {
  crs::Set<Face*> faces;
  for (ActiveFaceIter it(this); !it.isDone(); it.increment()) faces.insert(it.data());
  if (faces.size() < 2) return false;

  Arr<Edge*> edges, openEdges;
  getEdges(edges, /*activeOnly=*/true);
  for (Edge* edge : edges) {
    int const numOpen = countOpenSides(*edge);
    if (numOpen == 2) return false;
    if (numOpen == 1) openEdges.append(edge);
  }
  if (openEdges.empty()) return true;
  if (openEdges.size() >= 2 && SeamJoiner(openEdges, m_tessEpsCntrl.getVertexEps()).join()) return false;
  return dropOpenFaces(*this, faces);
}
