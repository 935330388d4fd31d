// A rectangular grid as faces on a plane.
#include "basalt/Vectors.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "regions/grid/RectangularGrid.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

// Regions that share a segment share its edge.
class GridFaceBuilder {
 public:
  GridFaceBuilder(RectangularGrid const& grid, Plane const& plane, Geometry& geom)
      : m_grid(grid), m_plane(plane), m_geom(geom) {
    // The boundaries run counter-clockwise in (x, y), and so must a face's about its normal.
    XYZ turn;
    vecCross(plane.getXDir(), plane.getYDir(), turn);
    m_isNormalFlipped = vecDot(turn, plane.getNorm()) < 0;
  }

  Err addFace(RectGridRegion const& region, ElementId const* styleId) {
    FaceHist const hist(RectangularGridFace, region.getId(), -1);
    Face* const face = new Face(&hist, m_plane.copy(/*copyEnvelope=*/false).release(), &m_geom, m_isNormalFlipped);
    if (styleId) face->setRenderStyleId(*styleId);
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    if (!loop) return ERR_FAILURE;
    for (int const segmentId : region.getSegmentIds()) {
      GridSegment const* const segment = m_grid.findSegment(segmentId);
      if (!segment) return ERR_FAILURE;
      if (!segment->boundsRegion(region.getId())) continue;  // a line that only ends here
      Edge*& edge = m_edges[segmentId];
      // An edge stands once in a loop and between two faces at most.
      if (edge && (edge->getFace(0) == face || edge->getFace(1))) return ERR_FAILURE;
      if (edge)
        addSecondFace(*edge, *face);
      else if (Err const err = addEdge(segmentId, region.getId(), *face, &edge))
        return err;
      loop->append(edge, /*updateEnvelopes=*/false);
    }
    face->updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }

 private:
  Err addEdge(int segmentId, int regionId, Face& face, Edge** edge) {
    UV start, end;
    if (m_grid.getEndPoints(segmentId, regionId, start, end)) return ERR_FAILURE;
    EdgeHist const hist(RectangularGridEdge, segmentId, -1, -1);
    *edge = new Edge(&m_geom, &hist, &face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    (*edge)->setFlag(GF_CARRIED_9 | GF_CARRIED_10, true);
    return (*edge)->add2EdgePnts(0, start, end, /*updateEnvelopes=*/false);
  }

  // Both planes are copies of one: their parameters agree.
  static void addSecondFace(Edge& edge, Face& face) {
    edge.setFace(1, &face);
    edge.notifyWatcherBeforeChange();
    for (int i = 0; i < edge.numPnts(); ++i) edge.getPnt(i).set(1, edge.getPnt(i)[0]);
  }

  RectangularGrid const& m_grid;
  Plane const& m_plane;
  Geometry& m_geom;
  bool m_isNormalFlipped;
  crs::Map<int, Edge*> m_edges;  // by segment
};

}

Err RectangularGrid::getGeometry(Plane const& plane, crs::Map<int, ElementId> const& regionIdToStyle,
                                 Geometry* pGeometry) const {
  if (!pGeometry) return ERR_FAILURE;
  pGeometry->removeAll();
  GridFaceBuilder builder(*this, plane, *pGeometry);
  for (RectGridRegion const& region : m_regions) {
    auto const style = regionIdToStyle.find(region.getId());
    if (builder.addFace(region, style == regionIdToStyle.end() ? nullptr : &style->second)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
