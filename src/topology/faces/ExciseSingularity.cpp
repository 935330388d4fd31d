// Cuts the corner at a pole off a face.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/faceSplitting/SplitFaceWithIsoline.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Face";

namespace {

// The corner lies between two edges of the loop: the incoming one ends there, the outgoing one starts there.
class CornerAtPole {
 public:
  CornerAtPole(Face& face, Geometry& geom) : m_face(face), m_geom(geom) {}

  Err findEdges(UV const& pole) {
    double const eps = m_geom.getVertexTol();
    PntWithinState state = PNT_OUTSIDE;
    Edge const* found = nullptr;
    double param = 0;
    if (m_face.isPntWithinFace(pole, eps, &state, &found, &param)) return ERR_FAILURE;
    if (state != PNT_ON_BOUNDARY) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Singular point must lie on face's boundary.");
    }
    if (!found) {
      return A_FAIL(ERR_FAILURE, 5, "isPntWithinFace returned PNT_ON_BOUNDARY but pBndEdge is null.");
    }
    WhichEnd const end = isEndpointOfEdge(param, found, eps);
    if (end == NOT_AN_ENDPOINT) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Singular point must lie at a vertex of the face's boundary.");
    }
    auto* const edge = const_cast<Edge*>(found);
    int const side = edge->getSide(&m_face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology.");
    bool const startsAtPole = edgeRunsWithLoop(edge, side) == (end == START_OF_EDGE);
    m_edges[0] = startsAtPole ? edge->prev(&m_face) : edge;
    m_edges[1] = startsAtPole ? edge : edge->next(&m_face);
    if (!m_edges[0] || !m_edges[1]) return A_FAIL(ERR_FAILURE, 5, "Input face has an open EdgeLoop.");
    for (Edge const* bndEdge : m_edges) {
      if (bndEdge->getSide(&m_face) < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology.");
    }
    return ERR_SUCCESS;
  }

  // Where the cut goes: the parameter that leads away from the pole gets a fixed value.
  Err findIsoline(UV const& pole, double neighborhood) {
    double step;
    if (Err const err = findStep(neighborhood, step)) return err;
    Envelope envelope;
    if (m_face.getOwnSurface()->getEnvelope(&envelope)) {
      return A_FAIL(ERR_FAILURE, 5, "Face envelope must be set for Face::exciseSingularity.");
    }
    UV center, size;
    (void)envelope.getCenter(center);  // it is set
    (void)envelope.getDimensions(size);
    if (size[m_fixedIndex] - DOUBLE_EPS <= step) {
      return A_FAIL(ERR_FAILURE, 5, "Excision neighborhood is too large.");
    }
    m_fixedValue = pole[m_fixedIndex] + (pole[m_fixedIndex] < center[m_fixedIndex] ? step : -step);
    UV cutPnt = pole;
    cutPnt[m_fixedIndex] = m_fixedValue;
    if (envelope.pntInside(cutPnt, DOUBLE_EPS)) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "Computed coordinate lies outside the face's envelope.");
  }

  Err findCut() {
    Arr<FaceSurfXSeg> segments;
    if (getXSegsFromIsoline(&m_face, m_fixedIndex, m_fixedValue, m_geom.getTessEpsCntrl(), m_isoline, &segments)) {
      return ERR_FAILURE;
    }
    if (segments.size() != 1) {
      return A_FAIL(ERR_FAILURE, 5, "Excision neighborhood is too large, or internal error.");
    }
    m_cut = segments[0];
    m_isCutReversed = m_cut.m_pntsOnEdge[0].m_pEdge == m_edges[1];
    for (int i : {0, 1}) {
      if (getCutEnd(i).m_pEdge != m_edges[i]) {
        return A_FAIL(ERR_FAILURE, 5, "Excision neighborhood is too large.");
      }
    }
    return m_cut.m_edgePnts.size() < 2 ? A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.") : ERR_SUCCESS;
  }

  // From here on a failure leaves the geometry partly changed.
  Err excise() {
    EdgeHist const hist(SingularityExcisionEdge, m_face.getTag(), m_edges[0]->getTag(), -1);
    auto* const newEdge = new Edge(&m_geom, &hist, &m_face, /*face1=*/nullptr, m_isCutReversed, m_cut.is3DArc());
    newEdge->setEdgePnts(m_cut.m_edgePnts, /*updateEnvelopes=*/false);
    newEdge->set3DArc(m_cut.is3DArc());
    Edge* trimmed[2];
    for (int i : {0, 1}) {
      if (Err const err = trim(i, trimmed[i])) return err;
    }
    newEdge->insertAfter(trimmed[0], &m_face, /*updateEnvelopes=*/false);
    m_face.updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }

 private:
  // The change of the parameter that brings the cut to the distance wanted.
  Err findStep(double neighborhood, double& step) {
    XYZ awayFromPole[2];
    for (int i : {0, 1}) {
      UV uv;
      if (m_edges[i]->evalUVAlongFaceLoop(i == 0 ? 1 : 0, m_edges[i]->getSide(&m_face), uv)) return ERR_FAILURE;
      XYZ pnt;
      double D1[2][3];
      m_face.getSurface()->evaluate(uv, pnt, D1);
      bool const isNull[2] = {vecIsNull(D1[0]), vecIsNull(D1[1])};
      int const index = isNull[0] ? 1 : 0;
      if (isNull[0] == isNull[1] || (i == 1 && index != m_fixedIndex)) {
        return A_FAIL(ERR_FAILURE, 5, "Singularity is too complex to excise.");
      }
      m_fixedIndex = index;
      awayFromPole[i] = D1[index];
    }
    step = neighborhood / std::max(awayFromPole[0].length(), awayFromPole[1].length());
    return step > DOUBLE_EPS ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Excision neighborhood is too small.");
  }

  // The end of the cut on the incoming edge (0) or on the outgoing one (1).
  PntOnEdge const& getCutEnd(int i) const { return m_cut.m_pntsOnEdge[(i == 1) != m_isCutReversed ? 1 : 0]; }

  // Splits the edge at the cut and takes the piece at the pole out of the face. Another face keeps both pieces.
  Err trim(int i, Edge*& trimmed) {
    Edge& edge = *m_edges[i];
    PntOnEdge const& end = getCutEnd(i);
    bool const poleIsAtEnd = (i == 0) == edgeRunsWithLoop(&edge, edge.getSide(&m_face));
    double const keptLength = poleIsAtEnd ? end.m_edgeParam : 1 - end.m_edgeParam;
    if (keptLength <= DOUBLE_EPS) return A_FAIL(ERR_TOPOLOGY, 5, "Invalid edge trimming.");
    Edge* pieces[2];
    if (edge.split(end.m_edgeParam, end.m_edgePnt, &m_geom, &pieces[0], &pieces[1], /*copyTag=*/false,
                   /*reuseThisAsEdge1=*/false, /*hist1=*/nullptr, /*hist2=*/nullptr)) {
      return ERR_FAILURE;
    }
    Edge& atPole = *pieces[poleIsAtEnd ? 1 : 0];
    trimmed = pieces[poleIsAtEnd ? 0 : 1];
    int const side = atPole.getSide(&m_face);
    atPole.removeFromLoop(&m_face, /*updateFaceEnvelope=*/false);
    atPole.setFace(side, nullptr);
    return ERR_SUCCESS;
  }

  Face& m_face;
  Geometry& m_geom;
  Edge* m_edges[2] = {nullptr, nullptr};  // incoming, outgoing
  int m_fixedIndex = -1;
  double m_fixedValue = 0;
  Owner<Edge> m_isoline;
  FaceSurfXSeg m_cut;
  bool m_isCutReversed = false;  // it runs from the outgoing edge to the incoming one
};

}

Err Face::exciseSingularity(Geometry* geometry, UV const& point, double neighborhood) {
  if (!geometry || neighborhood <= DOUBLE_EPS) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::exciseSingularity.");
  }
  if (!getSurface()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no surface.");
  if (!getSurface()->isSingularPoint(point)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input point is not singular!");
  if (neighborhood <= geometry->getVertexTol()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input neighborhood is too small.");
  }
  CornerAtPole corner(*this, *geometry);
  if (Err const err = corner.findEdges(point)) return err;
  if (Err const err = corner.findIsoline(point, neighborhood)) return err;
  if (Err const err = corner.findCut()) return err;
  return corner.excise();
}
