// The chains of edges that are one edge but for their division.

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// Whether two neighbours in a face's ring meet at a singular point of one of their faces. The answer is also true when
// there is no telling.
bool meetAtSingularPnt(Edge const& edge, Edge const& neighbor) {
  if (edge.numPnts() < 2) return A_FAIL(true, 8, "Edge has too few EdgePnts.");
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    Surface const* const surface = face->getSurface();
    if (!surface) return A_FAIL(true, 8, "Face has no surface.");
    bool const isAtLastPnt = (edge.next(face) == &neighbor) == edge.runsWithLoop(side);
    if (surface->isSingularPoint(edge.getPnt(isAtLastPnt ? edge.numPnts() - 1 : 0)[side])) return true;
  }
  return false;
}

bool consecutiveEdgesAreEquivalent(Edge const& edge, Edge const& neighbor, bool surfacesCoincide) {
  if (surfacesCoincide) return false;
  Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
  if (!face0 || !face1) return false;
  bool const hasSameFaces = (neighbor.getFace(0) == face0 && neighbor.getFace(1) == face1) ||
                            (neighbor.getFace(0) == face1 && neighbor.getFace(1) == face0);
  if (!hasSameFaces) return false;
  for (Face const* face : {face0, face1})
    if (edge.next(face) != &neighbor && edge.prev(face) != &neighbor) return false;
  if (face0->surfaceType() == SURF_TYPE_PLANE && face1->surfaceType() == SURF_TYPE_PLANE) return true;
  return !meetAtSingularPnt(edge, neighbor);
}

// Cuts the ring of one loop into chains.
class ChainFinder {
 public:
  ChainFinder(Face const& face, TessEpsCntrl const& tols, CEdgesAreEquivalent const* test,
              Arr<std::pair<Edge const*, Edge const*>>* chains)
      : m_face(face), m_tols(tols), m_test(test), m_chains(chains) {}

  Err find(EdgeLoop const& loop) {
    Edge const* start = nullptr;
    if (findStartOfChain(loop, &start)) return ERR_FAILURE;
    Edge const *first = start, *last = start;
    while (true) {
      Edge const* const next = last->next(&m_face);
      bool const isRingDone = !next || next == start;
      if (!isRingDone && areEquivalent(*last, *next)) {
        last = next;
        continue;
      }
      if (first != last) m_chains->append({first, last});
      if (isRingDone) return checkOpenness(loop, /*isRingOpen=*/!next);
      first = last = next;
      noteSurfaces(*first);
    }
  }

 private:
  // Goes back from the first edge of the loop, which may stand inside a chain.
  Err findStartOfChain(EdgeLoop const& loop, Edge const** start) {
    Edge const* const firstOfLoop = loop.first();
    noteSurfaces(*firstOfLoop);
    *start = firstOfLoop;
    while (Edge const* const previous = (*start)->prev(&m_face)) {
      if (!areEquivalent(**start, *previous)) return ERR_SUCCESS;
      *start = previous;
      if (previous != firstOfLoop) continue;
      // The whole ring is one chain. It ends with the first edge.
      if (Edge const* const next = firstOfLoop->next(&m_face)) *start = next;
      return checkOpenness(loop, /*isRingOpen=*/false);
    }
    return checkOpenness(loop, /*isRingOpen=*/true);
  }

  static Err checkOpenness(EdgeLoop const& loop, bool isRingOpen) {
    if (loop.isOpen() == isRingOpen) return ERR_SUCCESS;
    return A_FAIL(
        ERR_FAILURE, 5,
        isRingOpen ? "Null edge found in a closed EdgeLoop." : "EdgeLoop is marked as open but is in fact closed.");
  }

  void noteSurfaces(Edge const& edge) {
    Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
    m_surfacesCoincide =
        face0 && face1 &&
        surfacesAreCoincident(face0->getSurface(), face1->getSurface(), /*pTrf=*/nullptr, /*pFoundTransform=*/nullptr,
                              /*pTrfUV2ToUV1=*/nullptr, /*pOrientationsAgree=*/nullptr, &m_tols);
  }

  bool areEquivalent(Edge const& edge, Edge const& neighbor) const {
    return m_test ? m_test->areEdgesEquivalent(&edge, &neighbor, m_surfacesCoincide)
                  : consecutiveEdgesAreEquivalent(edge, neighbor, m_surfacesCoincide);
  }

  Face const& m_face;
  TessEpsCntrl const& m_tols;
  CEdgesAreEquivalent const* m_test;
  Arr<std::pair<Edge const*, Edge const*>>* m_chains;
  bool m_surfacesCoincide = false;  // those of the faces between which the present chain runs
};

}

Err findCoincidentEdgeChains(Face const* face, TessEpsCntrl const& tols, CEdgesAreEquivalent const* test,
                             Arr<std::pair<Edge const*, Edge const*>>* chains) {
  if (chains) chains->clear();
  if (!face || !chains) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findCoincidentEdgeChains.");
  ChainFinder finder(*face, tols, test, chains);
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first())
      A_WARN(5, "Empty EdgeLoop.");
    else if (finder.find(*loop))
      return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
