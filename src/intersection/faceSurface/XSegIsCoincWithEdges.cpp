#include "intersection/faceSurface/XSegIsCoincWithEdges.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// The edge of the face's loop that meets the boundary point's edge at a vertex; *atVertex is false for a point inside its
// edge.
Edge const* findNeighbourAtVertex(PntOnEdge const& pnt, Face const* face, double tol, bool* atVertex) {
  *atVertex = false;
  if (!pnt.m_pEdge) return nullptr;
  WhichEnd const end = isEndpointOfEdge(pnt.m_edgeParam, pnt.m_pEdge, tol);
  if (end == NOT_AN_ENDPOINT) return nullptr;
  *atVertex = true;
  return getNeighbourAtEnd(pnt.m_pEdge, end, face).m_pEdge;
}

// Compares a piece with edges of the face.
class PieceAlongEdges {
 public:
  PieceAlongEdges(FaceSurfXSeg const& xSeg, Face const* face, double tol)
      : m_xSeg(xSeg),
        m_face(face),
        m_edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(face), /*face1=*/nullptr, /*flip=*/false,
               xSeg.is3DArc()),
        m_tol(tol) {
    m_edge.setEdgePnts(xSeg.m_edgePnts, /*updateEnvelopes=*/false);
    m_edge.set3DArc(xSeg.is3DArc());
  }

  bool followsEdgeOfAnEnd() const {
    for (PntOnEdge const& pnt : m_xSeg.m_pntsOnEdge) {
      if (!pnt.m_pEdge) {
        A_WARN(5, "Null edge for xSeg.");
        continue;
      }
      int const count = countOverlaps(pnt.m_pEdge);
      if (count < 0) return false;
      if (count == 1) return true;
    }
    return false;
  }

  bool followsEdgesBetweenVertices(Edge const* const (&neighbours)[2]) const {
    if (neighbours[0] == neighbours[1]) return areEdgesCoincident(&m_edge, neighbours[0], m_tol);
    if (neighbours[0]->next(m_face) == neighbours[1] || neighbours[1]->next(m_face) == neighbours[0])
      return countOverlaps(neighbours[0]) == 1 && countOverlaps(neighbours[1]) == 1;
    int const count = countOverlaps(m_xSeg.m_pntsOnEdge[0].m_pEdge);
    return count > 0 || (count == 0 && countOverlaps(neighbours[0]) > 0);
  }

 private:
  // How many stretches of the edge the piece shares; -1 after a failure. A single one doesn't count if the piece also crosses
  // the face: where the two meet at a small angle, they keep within the tolerance of each other for a while.
  int countOverlaps(Edge const* edge) const {
    Arr<EdgeOverlap> overlaps;
    if (findEdgeOverlaps(&m_edge, edge, m_tol, &overlaps))
      return A_FAIL(-1, 5, "findEdgeOverlaps failed in xSegIsCoincWithEdges.");
    return overlaps.size() == 1 && crossesFace() ? 0 : overlaps.size();
  }

  // Between the corners beside it the piece either runs along an edge or through the face. An edge that ends farther away than
  // these has left it before the middle.
  bool crossesFace() const {
    Arr<double> places;
    places.append(0);
    places.append(1);
    for (ConstEdgeLoopIter it(m_face); !it.isDone(); it.increment()) {
      XYZ corner;
      double place = 0, dist = 0;
      m_face->evaluate(getPntAlongLoop(it.data(), it.data()->getSide(m_face), 0), corner);
      if (!m_edge.projectPnt(corner, &place, /*edgePnt=*/nullptr, &dist) && dist <= 2 * m_tol) places.append(place);
    }
    std::sort(places.begin(), places.end());
    for (int i = 1; i < places.size(); ++i)
      if (isInsideFace((places[i - 1] + places[i]) / 2)) return true;
    return false;
  }

  bool isInsideFace(double param) const {
    int const last = m_edge.numPnts() - 1;
    if (last > 1) param = std::floor(param * last) / last;  // a stored point, which is exact
    EdgePnt pnt;
    PntWithinState state = PNT_OUTSIDE;
    return !m_edge.evalUV(param, &pnt) && !m_face->isPntWithinFace(pnt[0], m_tol, &state) && state == PNT_INSIDE;
  }

  FaceSurfXSeg const& m_xSeg;
  Face const* m_face;
  Edge m_edge;
  double m_tol;
};

}

bool xSegIsCoincWithEdges(FaceSurfXSeg const& xSeg, Face const* face, double tol) {
  Edge const* neighbours[2];
  bool atVertex[2];
  for (int i = 0; i < 2; ++i) neighbours[i] = findNeighbourAtVertex(xSeg.m_pntsOnEdge[i], face, tol, &atVertex[i]);
  bool const joinsVertices = atVertex[0] && atVertex[1];
  if (joinsVertices) {
    if (!neighbours[0] || !neighbours[1]) return false;
    if (neighbours[0] == neighbours[1] && neighbours[0]->numPnts() == 2 && xSeg.m_edgePnts.size() == 2) return true;
  }

  if (xSeg.m_edgePnts.size() < 2) return A_FAIL(false, 5, "xSegIsCoincWithEdges cannot create a temporary edge.");
  PieceAlongEdges const piece(xSeg, face, tol);
  return joinsVertices ? piece.followsEdgesBetweenVertices(neighbours) : piece.followsEdgeOfAnEnd();
}

void findXSegsNotCoincWithEdges(Arr<FaceSurfXSeg> const& xSegs, Face const* face, double tol,
                                Arr<FaceSurfXSeg>* others) {
  if (others) others->clear();
  if (!face || !others) return A_WARN(8, "Bad input to findXSegsNotCoincWithEdges.");
  for (FaceSurfXSeg const& xSeg : xSegs)
    if (!xSegIsCoincWithEdges(xSeg, face, tol)) others->append(xSeg);
}
