/*
 * Builds one revolved face step by step. addFace must come first, since it makes the face and
 * settles the kind of surface by which later parameters are computed. addProfileEdges then makes
 * the loop and its two profile edges, and the first of these supplies the points from which the
 * arcs start. Arcs are only created here; putting them into the loop is left to the caller.
 */
#include "solids/revolve/RevolvedFaceBuilder.h"

#include "basalt/Vectors.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

Err RevolvedFaceBuilder::addFace(FaceHist const* hist, CreateRevolvedSolidOptions const* options) {
  Owner<Surface> surface = m_profile.createSurface(m_geom->getTessEpsCntrl(), options);
  if (!surface) return ERR_SINGULAR;
  // flipsNormal depends on the kind that createSurface has just stored, so the surface must be
  // made before this.
  m_face = new Face(hist, surface.release(), m_geom, m_profile.flipsNormal());
  applyStyle(*m_face);
  return ERR_SUCCESS;
}

Err RevolvedFaceBuilder::addProfileEdges(EdgeHist const& startHist, EdgeHist const& endHist, bool swapEnds) {
  Arr<double> params;
  if (Err const err = m_profile.findParams(m_geom->getTessEpsCntrl(), &params)) return err;
  m_loop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  applyStyle(*m_loop);

  Arr<EdgePnt> pnts(params.size());
  for (int k = 0; k < params.size(); ++k) pnts[k].set(0, m_profile.getUV(0, params[k]));
  for (int end : {0, 1}) {
    if (end == 1) {
      // The second edge reuses the points of the first, turned in place, so point k of both edges
      // comes from the same profile parameter.
      for (EdgePnt& pnt : pnts) rotateRevolvedUV(m_profile.getKind(), m_angle, pnt[0], pnt[0]);
    }
    auto* const edge = new Edge(m_geom, end == 0 ? &startHist : &endHist, m_face, /*face1=*/nullptr,
                                /*flip=*/(end == 1) != swapEnds, /*is3DArc=*/m_profile.isArc());
    applyStyle(*edge);
    replaceEdgePnts(*edge, pnts);
    m_loop->append(edge, /*updateEnvelopes=*/true);
    m_profileEdges[end] = edge;
  }
  return ERR_SUCCESS;
}

// Edges along the profile store their points in its direction.
UV RevolvedFaceBuilder::getStoredEnd(int end) const {
  Edge const& edge = *m_profileEdges[0];
  return UV(edge.getPnt(end == 0 ? 0 : edge.numPnts() - 1)[0]);
}

double RevolvedFaceBuilder::getArcRadius(int end) const {
  XYZ pnt;
  m_face->evaluate(getStoredEnd(end), pnt);
  double const radius = linePntDist(pnt, m_origin, m_axis);
  // Ends within the vertex tolerance give exactly 0, which callers can test for.
  return radius < m_geom->getVertexTol() ? 0 : radius;
}

void RevolvedFaceBuilder::placeArc(int end, int side, Arr<EdgePnt>& pnts) const {
  turnAlongArc(m_profile.getKind(), getStoredEnd(end), m_angle, side, pnts);
}

Edge* RevolvedFaceBuilder::addArc(EdgeHist const& hist, bool isFlipped, Arr<EdgePnt> const& pnts) const {
  auto* const edge = new Edge(m_geom, &hist, m_face, /*face1=*/nullptr, isFlipped, /*is3DArc=*/true);
  applyStyle(*edge);
  replaceEdgePnts(*edge, pnts);
  return edge;
}
