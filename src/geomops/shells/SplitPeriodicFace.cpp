#include "geomops/shells/SplitPeriodicFace.h"

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

// An edge beside the gap edge. One that runs to the apex already serves as the ruling there.
struct Neighbour {
  Edge* edge;
  int side;      // of the face; it stays when the edge changes to the new face
  int endAtGap;  // along the loop: 1 for the edge before the gap edge, 0 for that after it
  bool reachesApex = false;

  Edge* edgeBeyond(Face const* face) const { return endAtGap == 1 ? edge->prev(face) : edge->next(face); }
};

bool isRuling(Edge const* edge, int side) {
  int fixedParam = -1;
  double value = 0;
  return edgeIsIsoparametric(edge, side, &fixedParam, &value, DOUBLE_EPS) && fixedParam == 0;
}

class SectorCut {
 public:
  SectorCut(Geometry* geom, Face* face, Edge* gapEdge)
      : m_geom(geom), m_face(face), m_gapEdge(gapEdge), m_gapEdgeLeaves(!gapEdge->isSingleSided(nullptr)) {}

  Err run() {
    if (Err const err = findNeighbours()) return err;
    if (isRuling(m_gapEdge, m_gapSide)) {
      return A_FAIL(ERR_FAILURE, 5,
                    "fixSingleSimpleFacePeriodicityGaps cannot handle a linear isoparametric gap edge on a cone.");
    }
    if (m_before.reachesApex && m_after.reachesApex) {
      return A_FAIL(ERR_FAILURE, 5, "Unhandled case in fixSingleSimpleFacePeriodicityGaps.");
    }
    FaceHist const hist(SplitPeriodicFace, m_face->getTag(), -1);
    m_newFace =
        new Face(&hist, m_face->getSurface()->copy(/*copyEnvelope=*/true).release(), m_geom, m_face->isNormalFlipped());
    if (Err const err = moveChain()) return err;
    closeLoops(m_before, m_before.edge->getTag(), /*isFlipped=*/m_gapEdgeLeaves);
    closeLoops(m_after, m_gapEdge->getTag(), /*isFlipped=*/!m_gapEdgeLeaves);
    return checkFaces();
  }

 private:
  Err findNeighbours() {
    m_before = {m_gapEdge->prev(m_face), -1, 1};
    m_after = {m_gapEdge->next(m_face), -1, 0};
    m_gapSide = m_gapEdge->getSide(m_face);
    for (Neighbour* neighbour : {&m_before, &m_after}) {
      Edge const* const edge = neighbour->edge;
      neighbour->side = edge->getSide(m_face);
      if (m_gapSide < 0 || neighbour->side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid face index.");
      UV farEnd;
      edge->getEndUV(neighbour->side, 1 - neighbour->endAtGap, farEnd);
      neighbour->reachesApex = isRuling(edge, neighbour->side) && m_face->getSurface()->isSingularPoint(farEnd);
    }
    return ERR_SUCCESS;
  }

  // The edges of the new face, but for new rulings, leave the old one. Rulings that are there go with the gap edge.
  Err moveChain() {
    Edge *edge, *last;
    if (m_gapEdgeLeaves) {
      edge = m_before.reachesApex ? m_before.edge : m_gapEdge;
      last = m_after.reachesApex ? m_after.edge : m_gapEdge;
    } else {
      edge = m_after.reachesApex ? m_after.edgeBeyond(m_face) : m_after.edge;
      last = m_before.reachesApex ? m_before.edgeBeyond(m_face) : m_before.edge;
    }
    if (!edge || !last) return A_FAIL(ERR_FAILURE, 5, "pStartEdge and/or pEndEdge is unset.");

    EdgeLoop* const newLoop = m_newFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    int const maxMoved = m_geom->allEdgeCount();
    for (int numMoved = 0; numMoved < maxMoved; ++numMoved) {
      Edge* const next = edge->next(m_face);
      if (!next) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      int const side = edge->getSide(m_face);
      if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid movedEdgeFaceIdx.");
      edge->removeFromLoop(m_face, /*updateFaceEnvelope=*/false);
      edge->setFace(side, m_newFace);
      newLoop->append(edge, /*updateEnvelopes=*/false);
      if (edge == last) return ERR_SUCCESS;
      edge = next;
    }
    return A_FAIL(ERR_FAILURE, 5, "Probable infinite loop in fixSingleSimpleFacePeriodicityGaps.");
  }

  void closeLoops(Neighbour const& neighbour, int tagOfOrigin, bool isFlipped) {
    UV base;
    m_gapEdge->getEndUV(m_gapSide, 1 - neighbour.endAtGap, base);
    if (neighbour.reachesApex) {
      straighten(neighbour, base);
    } else {
      addRuling(neighbour, base, tagOfOrigin, isFlipped);
    }
  }

  // The ruling runs from the apex to the base, where it has the parameters of both edges that meet there.
  void addRuling(Neighbour const& neighbour, UV const& base, int tagOfOrigin, bool isFlipped) {
    EdgeHist const hist(SplitingEdgeForPeriodicFace, tagOfOrigin, -1, -1);
    auto* const ruling = new Edge(m_geom, &hist, m_face, m_newFace, isFlipped, /*is3DArc=*/false);
    UV neighbourBase;
    neighbour.edge->getEndUV(neighbour.side, neighbour.endAtGap, neighbourBase);
    int const sideOfGapEdge = m_gapEdgeLeaves ? 1 : 0;
    Arr<EdgePnt> pnts(2);
    pnts[1].set(sideOfGapEdge, base);
    pnts[1].set(1 - sideOfGapEdge, neighbourBase);
    for (int side : {0, 1}) pnts[0].set(side, UV(pnts[1][side][0], 0));
    ruling->setEdgePnts(pnts, /*updateEnvelopes=*/false);

    Face* const faceOfGapEdge = ruling->getFace(sideOfGapEdge);
    Face* const otherFace = ruling->getFace(1 - sideOfGapEdge);
    if (neighbour.endAtGap == 1) {
      ruling->insertBefore(m_gapEdge, faceOfGapEdge, /*updateEnvelopes=*/false);
      ruling->insertAfter(neighbour.edge, otherFace, /*updateEnvelopes=*/false);
    } else {
      ruling->insertAfter(m_gapEdge, faceOfGapEdge, /*updateEnvelopes=*/false);
      ruling->insertBefore(neighbour.edge, otherFace, /*updateEnvelopes=*/false);
    }
  }

  // At the apex the ruling may have had any angle: now it has that of the gap edge's end.
  static void straighten(Neighbour const& neighbour, UV const& base) {
    Edge* const edge = neighbour.edge;
    Arr<EdgePnt> pnts(2);
    pnts[0] = edge->getPnt(0);
    pnts[1] = edge->getPnt(edge->numPnts() - 1);
    int const baseIdx = edge->runsWithLoop(neighbour.side) ? neighbour.endAtGap : 1 - neighbour.endAtGap;
    pnts[baseIdx].set(neighbour.side, base);
    pnts[1 - baseIdx].set(neighbour.side, UV(base.u, 0));
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }

  Err checkFaces() {
    for (Face* face : {m_face, m_newFace}) face->updateEnvelope(/*updateLoops=*/true);
    bool isValid = true;
    for (Face const* face : {m_face, m_newFace}) {
      GeomValidationInfo info;
      isValid = face->validate(m_geom->getTessEpsCntrl(), &info) && isValid;
    }
    if (isValid) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "fixSingleSimpleFacePeriodicityGaps produced an invalid face.");
  }

  Geometry* m_geom;
  Face* m_face;
  Edge* m_gapEdge;
  bool m_gapEdgeLeaves;  // for the new face
  int m_gapSide = -1;
  Neighbour m_before = {}, m_after = {};
  Face* m_newFace = nullptr;
};

}

Err splitPeriodicFace(Geometry* geom, Face* face, Edge* gapEdge) { return SectorCut(geom, face, gapEdge).run(); }
