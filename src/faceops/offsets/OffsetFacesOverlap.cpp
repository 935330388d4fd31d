#include "faceops/offsets/OffsetFacesOverlap.h"

#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

namespace {

struct Operand {
  Face const* m_face;
  Geometry const* m_geom;
  bool m_takesEnvelope;
  Envelope m_envelope;

  // The normal is that of the surface where its envelope counts, else that of the face.
  void evaluate(double const* uv, double* pnt, double* normal) const {
    if (m_takesEnvelope) {
      m_face->getSurface()->evaluate(uv, pnt, /*D1=*/nullptr, /*D2=*/nullptr, normal);
    } else {
      m_face->evaluate(uv, pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    }
  }
};

// 1: the normals agree, -1: they are opposite.
Err compareNormals(Operand const& first, Operand const& second, int* sense) {
  UV uv, otherUV;
  if (first.m_takesEnvelope) {
    first.m_envelope.getCorner(0, uv);
  } else {
    EdgeLoop const* const loop = first.m_face->getFirstLoop();
    if (!loop) return A_FAIL(ERR_FAILURE, 5, "Face has no EdgeLoops.");
    if (loop->getFirstPnt(uv)) return ERR_FAILURE;
  }
  XYZ pnt, normal, otherNormal;
  first.evaluate(uv, pnt, normal);
  if (second.m_face->projectPntToSurf(pnt, otherUV)) return ERR_FAILURE;
  second.evaluate(otherUV, /*pnt=*/nullptr, otherNormal);
  *sense = vecsAreParallel(normal, otherNormal);
  return *sense ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Surfaces must be offsets of each other!");
}

// Both boundaries in the parameters of the first face.
class CommonFace {
 public:
  explicit CommonFace(Operand const& first)
      : m_geom(first.m_geom->getTessEpsCntrl()), m_tols(first.m_geom->getTessEpsCntrl()) {
    Owner<Surface> surface = first.m_face->getSurface()->copy(/*copyEnvelope=*/false);
    if (first.m_envelope.isSet()) surface->setEnvelope(first.m_envelope);
    m_face = new Face(/*hist=*/nullptr, surface.release(), &m_geom, first.m_face->isNormalFlipped());
  }

  Err addFirst(Operand const& first) {
    if (first.m_takesEnvelope) return addFirstEnvelope(first.m_envelope);
    for (EdgeLoop const* source = first.m_face->getFirstLoop(); source; source = source->nextLoop()) {
      EdgeLoop* const loop = addLoop(&m_firstLoops);
      if (Envelope const* const envelope = source->getEnvelope()) loop->setEnvelope(*envelope);
      bool const knowsEnvelope = source->isEnvelopeSet() && first.m_envelope.isSet();
      for (ConstEdgeLoopIter it(source); !it.isDone(); it.increment()) {
        int const side = getSideOfFace(it.data(), first.m_face);
        Edge* const edge = addEdge();
        for (int i = 0; i < it.data()->numPnts(); ++i) {
          if (edge->addEdgePnt(0, getPntAlongLoop(it.data(), side, i), /*updateEnvelopes=*/false, /*ignored=*/false,
                               /*startFresh=*/false)) {
            return ERR_FAILURE;
          }
        }
        loop->append(edge, /*updateEnvelopes=*/!knowsEnvelope);
      }
    }
    return ERR_SUCCESS;
  }

  // Once for each turn in which it may meet the first boundary.
  Err addSecond(Operand const& second, bool isOpposite) {
    for (UV const& turn : getTurns()) {
      if (second.m_takesEnvelope ? addSecondEnvelope(second, isOpposite, turn) : addSecond(second, isOpposite, turn))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err doLoopsCross(Operand const& first, Operand const& second, bool* cross) const {
    for (EdgeLoop const* a : m_firstLoops) {
      for (EdgeLoop const* b : m_secondLoops) {
        if (areApart(a, b)) continue;
        if (!first.m_geom->useOldIntersectors() && !second.m_geom) {
          return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input pGeom2 is null.");
        }
        EdgeIntersectionCheckOptions options;
        options.checkType = ICT_ALLOW_TOUCHING;
        options.checkSelfIntersection = true;
        options.useOldModel = options.degenTestNoScale =
            first.m_geom->useOldIntersectors() || second.m_geom->useOldIntersectors();
        if (!a->intersectsLoop(b, m_tols, options, /*tag1=*/nullptr, /*tag2=*/nullptr)) continue;
        *cross = true;
        return ERR_SUCCESS;
      }
    }
    return ERR_SUCCESS;
  }

  bool doesOneLieInTheOther() const {
    return hasLoopWithin(m_firstLoops, m_secondLoops) || hasLoopWithin(m_secondLoops, m_firstLoops);
  }

 private:
  using Loops = std::vector<EdgeLoop const*>;

  EdgeLoop* addLoop(Loops* loops) {
    EdgeLoop* const loop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    loops->push_back(loop);
    return loop;
  }
  Edge* addEdge() {
    return new Edge(&m_geom, /*hist=*/nullptr, m_face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  }

  std::vector<UV> getTurns() const {
    std::vector<UV> turns = {UV()};
    for (int i : {0, 1}) {
      double period;
      if (!m_face->getSurface()->isParamCyclic(i, &period)) continue;
      for (std::size_t k = turns.size(); k-- > 0;) {
        for (double const shift : {-period, period}) {
          UV turn = turns[k];
          turn[i] = shift;
          turns.push_back(turn);
        }
      }
    }
    return turns;
  }

  Err addSecond(Operand const& second, bool isOpposite, UV const& turn) {
    for (EdgeLoop const* source = second.m_face->getFirstLoop(); source; source = source->nextLoop()) {
      EdgeLoop* const loop = addLoop(&m_secondLoops);
      Edge const* previous = nullptr;
      for (ConstEdgeLoopIter it(source); !it.isDone(); it.increment()) {
        int const side = getSideOfFace(it.data(), second.m_face);
        Edge* const edge = addEdge();
        for (int i = 0; i < it.data()->numPnts(); ++i) {
          XYZ pnt;
          second.m_face->evaluate(getPntAlongLoop(it.data(), side, i), pnt);
          if (addPnt(edge, previous, pnt, turn)) return ERR_FAILURE;
        }
        loop->append(edge, /*updateEnvelopes=*/true);
        previous = edge;
      }
      if (isOpposite) loop->flipDir(/*pairwise=*/true);
    }
    return ERR_SUCCESS;
  }

  // An edge begins where the one before it ended: else the loop would be torn at a seam. The turn is that of the first one.
  static Err addPnt(Edge* edge, Edge const* previous, XYZ const& pnt, UV const& turn) {
    if (!previous || edge->numPnts() > 0) {
      if (edge->addEdgePnt(pnt, /*updateEnvelopes=*/false, /*ignored=*/false)) return ERR_FAILURE;
      if (!previous && edge->numPnts() == 1) vecLinCom2d(1, edge->getPnt(0)[0], 1, turn, edge->getPnt(0)[0]);
      return ERR_SUCCESS;
    }
    return edge->addEdgePnt(0, previous->getPnt(previous->numPnts() - 1)[0], /*updateEnvelopes=*/false,
                            /*ignored=*/false, /*startFresh=*/false);
  }

  Err addFirstEnvelope(Envelope const& envelope) {
    EdgeLoop* const loop = addLoop(&m_firstLoops);
    loop->setEnvelope(envelope);
    for (int k = 0; k < 4; ++k) {
      UV start, end;
      envelope.getCorner(k, start);
      envelope.getCorner((k + 1) % 4, end);
      Edge* const edge = addEdge();
      if (edge->add2EdgePnts(0, start, end, /*updateEnvelopes=*/false)) {
        return A_FAIL(ERR_FAILURE, 5, "add2EdgePnts failed in offsetFacesOverlap");
      }
      loop->append(edge, /*updateEnvelopes=*/false);
    }
    return ERR_SUCCESS;
  }

  Err addSecondEnvelope(Operand const& second, bool isOpposite, UV const& turn) {
    constexpr int NUM_STEPS = 3;  // each is less than half a turn, so that the way around is clear
    EdgeLoop* const loop = addLoop(&m_secondLoops);
    Edge const* previous = nullptr;
    for (int k = 0; k < 4; ++k) {
      UV start, end;
      second.m_envelope.getCorner(k, start);
      second.m_envelope.getCorner((k + 1) % 4, end);
      Edge* const edge = addEdge();
      for (int i = 0; i <= NUM_STEPS; ++i) {
        XYZ pnt;
        second.m_face->evaluate(start + (end - start) * (double(i) / NUM_STEPS), pnt);
        if (addPnt(edge, previous, pnt, turn))
          return A_FAIL(ERR_FAILURE, 5, "add2EdgePnts failed in offsetFacesOverlap");
      }
      loop->append(edge, /*updateEnvelopes=*/true);
      previous = edge;
    }
    if (isOpposite) loop->flipDir(/*pairwise=*/true);
    return ERR_SUCCESS;
  }

  static bool areApart(EdgeLoop const* a, EdgeLoop const* b) {
    for (EdgeLoop const* loop : {a, b}) {
      if (!loop->isEnvelopeSet()) A_WARN(5, "Envelope is not set for Edgeloop\n");
    }
    return a->isEnvelopeSet() && b->isEnvelopeSet() && !a->getEnvelope()->intersect(*b->getEnvelope(), 0);
  }

  // Whether the first point of a loop that doesn't lie on the other boundary lies inside that.
  bool hasLoopWithin(Loops const& loops, Loops const& others) const {
    for (EdgeLoop const* loop : loops) {
      bool isDecided = false;
      for (ConstEdgeLoopIter it(loop); !it.isDone() && !isDecided; it.increment()) {
        for (int i = 0; i < it.data()->numPnts() && !isDecided; ++i) {
          bool isWithin = false;
          isDecided = decide(it.data()->getPnt(i)[0], others, &isWithin);
          if (isDecided && isWithin) return true;
        }
      }
    }
    return false;
  }

  // False for a point on one of the loops. A point in a hole is inside two of them.
  bool decide(double const* uv, Loops const& loops, bool* isWithin) const {
    for (EdgeLoop const* loop : loops) {
      PntWithinState const state = loop->pntWithin(uv, m_tols.getVertexEps(), /*edge=*/nullptr, /*box=*/nullptr,
                                                   /*metric=*/nullptr, /*cache=*/nullptr);
      if (state == PNT_ON_BOUNDARY) return false;
      if (state == PNT_INSIDE) *isWithin = !*isWithin;
    }
    return true;
  }

  Geometry m_geom;
  TessEpsCntrl const m_tols;
  Face* m_face = nullptr;
  Loops m_firstLoops, m_secondLoops;
};

}

Err offsetFacesOverlap(Face const* face1, Geometry const* geom1, Face const* face2, Geometry const* geom2,
                       bool envelope1, bool envelope2, bool* overlap) {
  if (overlap) *overlap = false;
  if (!face1 || !face1->getOwnSurface() || !geom1 || !face2 || !face2->getOwnSurface() || !overlap) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for offsetFacesOverlap.");
  }
  Operand operands[2] = {{face1, geom1, envelope1, {}}, {face2, geom2, envelope2, {}}};
  for (Operand& operand : operands) {
    if (operand.m_face->getOwnSurface()->getEnvelope(&operand.m_envelope) && operand.m_takesEnvelope) {
      return A_FAIL(ERR_SUCCESS, 8, "Trying to check envelope when envelope is not set.");
    }
  }
  int sense = 0;
  if (Err const err = compareNormals(operands[0], operands[1], &sense)) return err;
  CommonFace common(operands[0]);
  if (common.addFirst(operands[0]) || common.addSecond(operands[1], /*isOpposite=*/sense < 0)) return ERR_FAILURE;
  if (Err const err = common.doLoopsCross(operands[0], operands[1], overlap)) return err;
  *overlap = *overlap || common.doesOneLieInTheOther();
  return ERR_SUCCESS;
}
