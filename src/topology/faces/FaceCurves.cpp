// Curves carried over to a face, and its loops as curves.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/FaceProjections.h"
#include "history/FaceHist.h"
#include "history/GeomHistComputer.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

namespace {

// The edges that a geometry gets within a scope. Those that aren't handed to the caller go again at its end.
class NewEdges {
 public:
  NewEdges(Geometry* geom, Arr<Edge*> const* handedOver)
      : m_geom(geom), m_handedOver(handedOver), m_numBefore(geom->getEdgeList().size()) {}
  NewEdges(NewEdges const&) = delete;
  ~NewEdges() {
    for (int i = m_geom->getEdgeList().size() - 1; i >= m_numBefore; --i) {
      Edge* const edge = m_geom->getEdgeList()[i];
      if (edge && m_handedOver->find(edge) < 0) m_geom->removeEdge(edge);
    }
  }

 private:
  Geometry* const m_geom;
  Arr<Edge*> const* const m_handedOver;
  int const m_numBefore;
};

Err findHistory(GCurve const* curve, GeomHistComputer const& computer, EdgeHist* hist, bool* hasHistory) {
  Arr<int> keys;
  Err const err = computer.computeKeys(GHT_EDGE, curve->getTag(), &keys);
  if (err && err != ERR_NOT_APPLICABLE)
    return A_FAIL(ERR_FAILURE, 5, "GeomHistComputer::computeKeys returns an unexpected value.");
  *hasHistory = !err;
  if (!err) hist->assign(keys);
  return ERR_SUCCESS;
}

// Cuts an edge on a face where it crosses the boundary, and keeps the pieces inside.
class EdgeTrimmer {
 public:
  EdgeTrimmer(Face const* face, Geometry* geom, Edge* edge) : m_face(face), m_geom(geom), m_edge(edge) {}

  Err trim(Arr<Edge*>* kept) {
    bool isOnBoundary = false;
    for (ConstEdgeLoopIter it(m_face); !it.isDone() && !isOnBoundary; it.increment())
      if (findCuts(it.data(), &isOnBoundary)) return ERR_FAILURE;
    if (isOnBoundary) return ERR_SUCCESS;
    if (m_cuts.empty()) return keepIfInside(m_edge, kept);

    Arr<Edge*> pieces;
    if (dropNearCuts() || splitEdgeManyTimes(m_edge, m_cuts, m_geom, &pieces)) return ERR_FAILURE;
    for (Edge* piece : pieces) {
      if (!piece) return A_FAIL(ERR_FAILURE, 5, "Null projection edge pointer!");
      if (keepIfInside(piece, kept)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  Err findCuts(Edge const* bndEdge, bool* coversEdge) {
    m_crossings.clear();
    m_overlaps.clear();
    if (intersectEdges(m_edge, bndEdge, m_geom->getTessEpsCntrl(), &m_crossings, &m_overlaps, /*oldRules=*/false))
      return ERR_FAILURE;
    for (ConstEdgeIntPnt const& crossing : m_crossings) {
      PntOnConstEdge const& pnt = crossing.m_pnts[0];
      if (pnt.m_pEdge != m_edge) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Face::projectCurveOnto.");
      addCut(pnt);
    }
    for (EdgeOverlap const& overlap : m_overlaps) {
      bool const startsInside = addCut({m_edge, overlap.m_edgeParams[0][0], overlap.m_edgePnts[0][0]});
      bool const endsInside = addCut({m_edge, overlap.m_edgeParams[0][1], overlap.m_edgePnts[0][1]});
      if (startsInside || endsInside) continue;
      *coversEdge = true;
      break;
    }
    return ERR_SUCCESS;
  }

  // False at the ends of the edge, where there is nothing to cut.
  bool addCut(PntOnConstEdge const& pnt) {
    if (isEndpointOfEdge(pnt.m_edgeParam, m_edge, m_geom->getVertexTol()) != NOT_AN_ENDPOINT) return false;
    m_cuts.append(pnt);
    return true;
  }

  // Puts the cuts in order. Of several at one place the first stays.
  Err dropNearCuts() {
    std::stable_sort(m_cuts.begin(), m_cuts.end());
    if (m_cuts.size() < 2) return ERR_SUCCESS;
    Arr<PntOnConstEdge> cuts;
    XYZ last;
    for (PntOnConstEdge const& cut : m_cuts) {
      XYZ xyz;
      if (m_edge->evalxyz(cut.m_edgeParam, xyz, nullptr, nullptr)) return ERR_FAILURE;
      if (!cuts.empty() && vecDist(xyz, last) <= m_geom->getVertexTol()) continue;
      cuts.append(cut);
      last = xyz;
    }
    m_cuts.swap(cuts);
    return ERR_SUCCESS;
  }

  Err keepIfInside(Edge* piece, Arr<Edge*>* kept) const {
    XYZ middle;
    PntWithinState state = PNT_OUTSIDE;
    if (piece->evalxyz(0.5, m_face, middle, nullptr, nullptr) ||
        m_face->pntxyzWithinFace(middle, m_geom->getTessEpsCntrl(), &state) ||
        (state == PNT_ON_BOUNDARY && findPlaceBetweenCorners(piece, &state)))
      return ERR_FAILURE;
    if (state == PNT_INSIDE) kept->append(piece);
    return ERR_SUCCESS;
  }

  // A piece may run along a side and go on inside, without a cut at the corner if that is a little off.
  Err findPlaceBetweenCorners(Edge const* piece, PntWithinState* state) const {
    double const tol = m_geom->getTessEpsCntrl().getShortCurveTol();
    Arr<double> corners;
    corners.append(0);
    corners.append(1);
    for (ConstEdgeLoopIter it(m_face); !it.isDone(); it.increment()) {
      XYZ corner;
      double param, dist;
      if (it.data()->evalxyz(0, m_face, corner, nullptr, nullptr) ||
          piece->projectPnt(corner, &param, /*edgePnt=*/nullptr, &dist))
        return ERR_FAILURE;
      if (dist <= tol) corners.append(param);
    }
    std::sort(corners.begin(), corners.end());
    for (int i = 1; i < corners.size() && *state != PNT_INSIDE; ++i) {
      EdgePnt pnt;
      if (piece->evalUV((corners[i - 1] + corners[i]) / 2, &pnt) || m_face->isPntWithinFace(pnt[0], tol, state))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Face const* const m_face;
  Geometry* const m_geom;
  Edge* const m_edge;
  Arr<PntOnConstEdge> m_cuts;
  Arr<ConstEdgeIntPnt> m_crossings;
  Arr<EdgeOverlap> m_overlaps;
};

}

Err Face::projectCurveOnto(GCurve const* curve, double const* dir, Geometry* geom, Arr<Edge*>* edges, bool trimToFace,
                           bool reversed, GeomHistComputer const* histComputer) {
  if (edges) edges->clear();
  if (!curve || !geom || !edges) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null input for Face::projectCurveOnto.");
  Arr<double[2]> uvs;
  bool isArc = false;
  if (projectCrvToUvsOnFace(this, curve, dir, geom->getTessEpsCntrl(), &uvs, /*curveParams=*/nullptr, &isArc))
    return ERR_FAILURE;

  bool const copiesTag = histComputer && histComputer->getDuplicateTags();
  EdgeHist hist;
  bool hasHistory = false;
  if (histComputer && !copiesTag && findHistory(curve, *histComputer, &hist, &hasHistory)) return ERR_FAILURE;

  NewEdges const newEdges(geom, edges);
  auto* const edge = new Edge(geom, hasHistory ? &hist : nullptr, this, /*face1=*/nullptr, /*flip=*/false, isArc);
  if (copiesTag) edge->setTag(curve->getTag());
  if (reversed) std::reverse(uvs.begin(), uvs.end());
  for (auto const& uv : uvs)
    if (edge->addEdgePnt(/*side=*/0, uv, /*updateEnvelopes=*/false, /*ignored=*/false, /*startFresh=*/false))
      return ERR_FAILURE;
  edge->set3DArc(isArc);

  if (trimToFace) return EdgeTrimmer(this, geom, edge).trim(edges);
  edges->append(edge);
  return ERR_SUCCESS;
}

Err Face::projectCurveLoopOnto(CurveLoop const* loop, double const* dir, Geometry* geom, EdgeLoop** newLoop,
                               bool copyTags, bool reversed) {
  EdgeLoop* const edgeLoop = addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  if (newLoop) *newLoop = edgeLoop;
  GeomHistComputerCopyTags const tagCopier;
  Arr<Edge*> edges;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (projectCurveOnto(curve.get(), dir, geom, &edges, /*trimToFace=*/false, reversed,
                         copyTags ? &tagCopier : nullptr))
      return ERR_FAILURE;
    if (reversed && edgeLoop->first())
      edges[0]->insertBefore(edgeLoop->first(), this, /*updateEnvelopes=*/true);
    else
      edgeLoop->append(edges[0], /*updateEnvelopes=*/true);
  }
  edgeLoop->updateOpenStatus(TessEpsCntrl());
  return ERR_SUCCESS;
}

OwnerArr<CurveLoop> Face::getEdgeLoopsAsCurveLoops() const {
  OwnerArr<CurveLoop> loops;
  for (EdgeLoop const* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    Owner<CurveLoop> curves(new CurveLoop);
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Owner<GCurve> curve = it.data()->convertToCrv(this, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                                    /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
      if (!curve) return {};
      curves->appendOwned(std::move(curve));
    }
    curves->updateOpenStatus(TessEpsCntrl());
    if (curves->isOpen()) A_WARN(8, "CurveLoop created from Face Edges is not closed");
    loops.append(curves.release());
  }
  return loops;
}
