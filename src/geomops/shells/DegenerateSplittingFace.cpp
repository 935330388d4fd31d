#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/DegenerateSplittingFaces.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/surfaceSurface/IntersectSurfacesThroughPoint.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomSplitter";

namespace {

// The split edge runs from the start vertex to the end vertex in the loop of face A, and back in that of face B. At the
// start the edges before it on A and after it on B meet a face beyond, at the end the two others.
class DegenerateFaceMaker {
 public:
  DegenerateFaceMaker(Geometry& geom, Edge& splitEdge, Surface const& surface)
      : m_geom(geom), m_splitEdge(splitEdge), m_surface(surface) {}

  Err make(int side, int designatedSide) {
    if (findSurroundings(side)) return ERR_FAILURE;
    if (!m_isSimple) {
      if (designatedSide == -1) return ERR_BAD_ARGUMENTS;
      if (adoptNeighbours(/*ofA=*/designatedSide == side)) return ERR_FAILURE;
    }
    if (m_splitEdge.getTag() == -1) A_WARN(5, "Splitting edge's tag is unset.");
    if (makeFace() || makeEdges()) return ERR_FAILURE;
    link();
    if (orient()) return ERR_FAILURE;
    return m_isSimple ? checkLoops() : ERR_SUCCESS;
  }

  Face* getFace() const { return m_face; }

 private:
  // --- Surroundings

  Err findSurroundings(int side) {
    m_a = m_splitEdge.getFace(side);
    m_b = m_splitEdge.getFace(1 - side);
    if (!m_a || !m_b) return A_FAIL(ERR_FAILURE, 5, "Splitting edge is missing a face.");
    m_prevA = m_prevInA = m_splitEdge.prev(m_a);
    m_nextA = m_splitEdge.next(m_a);
    m_prevB = m_prevInB = m_splitEdge.prev(m_b);
    m_nextB = m_splitEdge.next(m_b);
    if (checkEdges()) return ERR_FAILURE;
    m_beyondStart = m_prevA->getOtherFace(m_a);
    m_beyondEnd = m_nextA->getOtherFace(m_a);
    if (checkFacesBeyond()) return ERR_FAILURE;
    m_isSimple = m_nextB->getOtherFace(m_b) == m_beyondStart && m_prevB->getOtherFace(m_b) == m_beyondEnd;
    return ERR_SUCCESS;
  }

  Err checkEdges() const {
    if (m_prevA && m_nextA && m_prevB && m_nextB) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "Missing edge in addDegenerateSplittingFace.");
  }
  Err checkFacesBeyond() const {
    if (m_beyondStart && m_beyondEnd) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "Missing face in addDegenerateSplittingFace.");
  }

  // Where A and B have different neighbours at a vertex, only those of one of them count.
  Err adoptNeighbours(bool ofA) {
    Face *const startOfB = m_nextB->getOtherFace(m_b), *const endOfB = m_prevB->getOtherFace(m_b);
    if (m_beyondStart != startOfB) {
      if (ofA) {
        m_nextB = m_prevA->prev(m_beyondStart);
      } else {
        m_beyondStart = startOfB;
        m_prevA = m_nextB->next(startOfB);
      }
    }
    if (m_beyondEnd != endOfB) {
      if (ofA) {
        m_prevB = m_nextA->next(m_beyondEnd);
      } else {
        m_beyondEnd = endOfB;
        m_nextA = m_prevB->prev(endOfB);
      }
    }
    return checkFacesBeyond() ? ERR_FAILURE : checkEdges();
  }

  // --- The face and its four edges

  Err makeFace() {
    Owner<Surface> surface = m_surface.copy(/*copyEnvelope=*/false);
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
    FaceHist const hist(DegenSideJoinFace, m_splitEdge.getTag(), -1);
    m_face = new Face(&hist, surface.release(), &m_geom, /*normalFlipped=*/false);
    m_loop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    return ERR_SUCCESS;
  }

  Err makeEdges() {
    if (!(m_alongB = makeLongEdge(m_b))) return ERR_FAILURE;
    m_face->updateEnvelope(/*updateLoops=*/true);  // the other edges are projected into the same period
    if (!(m_atEnd = makeVertexEdge(m_beyondEnd, m_nextA, /*flip=*/false))) return ERR_FAILURE;
    if (!(m_alongA = makeLongEdge(m_a))) return ERR_FAILURE;
    return (m_atStart = makeVertexEdge(m_beyondStart, m_nextB, /*flip=*/true)) ? ERR_SUCCESS : ERR_FAILURE;
  }

  // With the new face on side 0.
  Edge* makeEdge(Face* neighbour, bool flip) {
    int const tag = neighbour->getTag();
    bool const isRepeated = m_neighbours.find(neighbour) >= 0;
    m_neighbours.append(neighbour);
    EdgeHist const hist(DegenSideJoinFaceEdge, m_face->getTag(), isRepeated ? -tag : tag, -1);
    return new Edge(&m_geom, &hist, m_face, neighbour, flip, /*is3DArc=*/false);
  }

  // Takes the place of the split edge on that side.
  Edge* makeLongEdge(Face* neighbour) {
    int const side = m_splitEdge.getSide(neighbour);
    Edge* const edge = makeEdge(neighbour, /*flip=*/m_splitEdge.runsWithLoop(side));
    for (int i = 0; i < m_splitEdge.numPnts(); ++i) {
      if (addPnt(edge, m_splitEdge.getPnt(i)[side])) return nullptr;
    }
    edge->set3DArc(m_splitEdge.is3DArc());
    m_loop->append(edge, /*updateEnvelopes=*/true);
    return edge;
  }

  // All its points lie where the edge given ends in the loop of the neighbour.
  Edge* makeVertexEdge(Face* neighbour, Edge const* endingThere, bool flip) {
    Edge* const edge = makeEdge(neighbour, flip);
    UV uv;
    XYZ vertex;
    endingThere->getEndUV(endingThere->getSide(neighbour), /*end=*/1, uv);
    Surface const* const surface = neighbour->getSurface();
    if (!surface) return A_FAIL(nullptr, 5, "Missing surface.");
    neighbour->evaluate(uv, vertex);
    Owner<GCurve> curve;
    bool const isArc = intersectSurfacesThroughPoint(m_face->getSurface(), surface, vertex, m_geom.getTessEpsCntrl(),
                                                     /*bAnalyticOnly=*/false, &curve) == ERR_SUCCESS &&
                       curve && curve->curveType() == GCT_ARC;
    if (addPnt(edge, uv)) return nullptr;
    EdgePnt const pnt = edge->getPnt(0);
    while (edge->numPnts() < (isArc ? 3 : 2)) {
      if (edge->addEdgePnt(pnt, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false)) return nullptr;
    }
    edge->set3DArc(isArc);
    m_loop->append(edge, /*updateEnvelopes=*/true);
    return edge;
  }

  static Err addPnt(Edge* edge, double const* uvOnNeighbour) {
    return edge->addEdgePnt(/*side=*/1, uvOnNeighbour, /*updateEnvelopes=*/false, /*ignored=*/false,
                            /*startFresh=*/false);
  }

  // --- Into the loops

  void link() {
    m_splitEdge.removeFromLoop(m_a, /*updateFaceEnvelope=*/false);
    m_splitEdge.removeFromLoop(m_b, /*updateFaceEnvelope=*/false);
    m_alongB->insertAfter(m_prevInB, m_b, /*updateEnvelopes=*/false);
    m_atEnd->insertAfter(m_nextA, m_beyondEnd, /*updateEnvelopes=*/false);
    m_alongA->insertAfter(m_prevInA, m_a, /*updateEnvelopes=*/false);
    m_atStart->insertAfter(m_nextB, m_beyondStart, /*updateEnvelopes=*/false);
    m_face->updateEnvelope(/*updateLoops=*/true);
  }

  // The normal points to the side of B.
  Err orient() {
    XYZ tangent, normalOfB, intoB, normal;
    EdgePnt middle;
    if (m_alongB->evalxyz(0.5, m_b, nullptr, tangent, nullptr) || tangent.unit()) return ERR_FAILURE;
    if (m_alongB->evalUV(0.5, &middle)) return ERR_FAILURE;
    m_b->evaluate(middle[1], nullptr, nullptr, nullptr, normalOfB);
    vecCross(normalOfB, tangent, intoB);
    if (intoB.unit()) return ERR_FAILURE;
    m_face->evaluate(middle[0], nullptr, nullptr, nullptr, normal);
    double const alongNormal = vecDot(normal, intoB);
    if (!(std::fabs(alongNormal) > DOUBLE_EPS)) {
      return A_FAIL(ERR_FAILURE, 5, "Unexpected: new degenerate side face is tangent to existing face.");
    }
    m_face->setNormalFlipped(alongNormal < 0);
    return ERR_SUCCESS;
  }

  Err checkLoops() const {
    auto const isBetween = [](Edge const* edge, Face const* face, Edge const* before, Edge const* after) {
      return before->next(face) == edge && edge->next(face) == after;
    };
    if (isBetween(m_alongA, m_a, m_prevA, m_nextA) && isBetween(m_alongB, m_b, m_prevB, m_nextB) &&
        isBetween(m_atStart, m_beyondStart, m_nextB, m_prevA) && isBetween(m_atEnd, m_beyondEnd, m_nextA, m_prevB)) {
      return ERR_SUCCESS;
    }
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in addDegenerateSplittingFace.");
  }

  Geometry& m_geom;
  Edge& m_splitEdge;
  Surface const& m_surface;

  Face *m_a = nullptr, *m_b = nullptr;
  Edge *m_prevInA = nullptr, *m_prevInB = nullptr;  // before the split edge
  // The edges that meet it, seen from the faces beyond: these two differ from those above where neighbours were adopted.
  Edge *m_prevA = nullptr, *m_nextA = nullptr, *m_prevB = nullptr, *m_nextB = nullptr;
  Face *m_beyondStart = nullptr, *m_beyondEnd = nullptr;
  bool m_isSimple = false;  // the split ends inside two edges, which it cut in two

  Face* m_face = nullptr;
  EdgeLoop* m_loop = nullptr;
  Edge *m_alongB = nullptr, *m_atEnd = nullptr, *m_alongA = nullptr, *m_atStart = nullptr;  // in the order of the loop
  Arr<Face*> m_neighbours;
};

}

Err addDegenerateSplittingFace(Geometry* geom, Edge* splitEdge, Surface const* surface, int side, Face** degenFace,
                               int designatedSide) {
  if (degenFace) *degenFace = nullptr;
  if (!geom || !splitEdge || !surface || (side != 0 && side != 1)) return ERR_BAD_ARGUMENTS;
  DegenerateFaceMaker maker(*geom, *splitEdge, *surface);
  if (Err const err = maker.make(side, designatedSide)) return err;
  if (degenFace) *degenFace = maker.getFace();
  return ERR_SUCCESS;
}
