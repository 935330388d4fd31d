/*
 * Divides a planar face by curves that are first projected onto its plane. The images and the
 * corners of the boundary lead to a shared table of vertices, which findIntersections extends with
 * the crossings. The boundary edges are then divided at those vertices, new faces are built among
 * the edges, and the input face is taken out last. The corners must be in the table before the
 * crossings are sought, and the table must live until the new faces are made, since the later
 * steps work on its entries.
 */
#include "intersection/faceSplitting/SplitFaceWithProjectedCurves.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "intersection/faceSplitting/FacesAmongEdges.h"
#include "intersection/faceSplitting/ProjectedCurveEdges.h"
#include "intersection/faceSplitting/ProjectedCurveIntersectionRefiner.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SplitFaceWithCurves";

static constexpr int MAX_VERTICES = 49999;

// The middle of the face's envelope, and how far lines reach from there to cross all of it.
struct ExtentOfFace {
  XYZ m_centre;
  double m_reach = 0;
};

// Fails for a face without an envelope or with one that has shrunk to a point, as no useful length
// for lines could come from it.
static Err findExtent(Face const* face, ExtentOfFace* extent) {
  Envelope envelope;
  if (face->getEnvelope(&envelope)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face's envelope is not set.");
  if (face->evaluateAtCenterOfEnvelope(extent->m_centre))
    return A_FAIL(ERR_FAILURE, 5, "Cannot evaluate face at center of its envelope.");
  UV size;
  if (envelope.getDimensions(size)) return A_FAIL(ERR_FAILURE, 5, "Cannot determine Envelope dimensions.");
  double const diagonalSqr = size.u * size.u + size.v * size.v;
  if (!std::isfinite(diagonalSqr)) reportMathProblem();
  if (!std::isfinite(diagonalSqr) || diagonalSqr < DOUBLE_EPS)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has a degenerate envelope.");
  // A box of 3 by 4 has a diagonal of 5 and gives a reach of 5.5. Its corners are only 2.5 from
  // the middle, so a line that passes through the box is covered on both sides.
  extent->m_reach = 1.1 * std::sqrt(diagonalSqr);
  return ERR_SUCCESS;
}

// The image has the place of its curve as tag.
static Err projectCurves(Face const* face, Arr<GCurve const*> const& curves, crs::Set<GCurve const*> const* linesToKeep,
                         ProjectedCurveIntersectionRefiner const* refiner, OwnerArr<GCurve>* projectedCurves) {
  auto const* const plane = dynamic_cast<Plane const*>(face->getSurface());
  if (!plane) return A_FAIL(ERR_FAILURE, 5, "Null or non-planar face in input pGeom.");
  ExtentOfFace extent;
  if (Err const err = findExtent(face, &extent)) return err;

  for (int i = 0; i < curves.size(); ++i) {
    GCurve const* const curve = curves[i];
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Null splitting curve.");
    // Only a line can be given without bounds, because only lines are cut to the extent of the
    // face below.
    if (curve->curveType() != GCT_LINE && !curve->isBound())
      return A_FAIL(ERR_FAILURE, 5, "Non-linear splitting curves should have been bounded by the caller.");
    Owner<GCurve> image = projectCurveOnToPlane(curve, *plane, /*arcsOnly=*/false);
    if (!image) return A_FAIL(ERR_FAILURE, 5, "Cannot project splitting curve to plane.");
    image->setTag(i);
    // The refiner is told of the image before a line is stretched, and gets the original curve
    // along with it.
    if (refiner && refiner->registerProjectedCurve(curve, image.get())) return ERR_FAILURE;
    // The set holds the caller's curves, so the original is looked up and not its image.
    if (image->curveType() == GCT_LINE && !(linesToKeep && linesToKeep->count(curve))) {
      double t;
      if (image->projectPoint(extent.m_centre, /*foot=*/nullptr, &t))
        return A_FAIL(ERR_FAILURE, 5, "Cannot project center of envelope to projected splitting curve.");
      // The bounds lie around the foot of the face's middle on the line. With the foot at 2 and a
      // reach of 5.5 the line runs from -3.5 to 7.5, whatever bounds it had.
      image->boundCurve(t - extent.m_reach, t + extent.m_reach);
    }
    projectedCurves->append(std::move(image));
  }
  return ERR_SUCCESS;
}

// The end of the edge at which the loop of the face comes to it or leaves it.
static PntOnEdge getEndInLoop(Edge* edge, Face const* face, bool atLoopStart) {
  // The start of the edge is meant in two cases: it runs with the loop and the loop's start is
  // asked for, or it runs against the loop and the loop's end is asked for.
  bool const isStart = edgeRunsWithLoop(edge, edge->getSide(face)) == atLoopStart;
  return PntOnEdge(edge, isStart ? 0 : 1, isStart ? edge->m_first : edge->m_last);
}

// Each corner gets two entries, the start of one edge and the end of the one before it, so that
// both are known to meet there.
static Err collectBoundaryVertices(VerticesOnFace& vertices) {
  Face* const face = vertices.getFace();
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    XYZ pnt;
    if (edge->evalxyz(0, face, pnt, nullptr, nullptr))
      return A_FAIL(ERR_FAILURE, 5, "Edge::evalxyz failed in splitFaceWithProjectedCurves.");
    int vertexIdx;
    // Corners that fall on an existing vertex add their edges to it instead of making a second
    // one.
    if (vertices.findOrAdd(pnt, &vertexIdx))
      return A_FAIL(ERR_FAILURE, 5, "Cannot retrieve or create an intersection vertex.");
    PntOnEdge const start = getEndInLoop(edge, face, /*atLoopStart=*/true);
    if (vertices.addPntOnEdge(vertexIdx, start))
      return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in findIntersectionsForCurve.");
    vertices.setUV(vertexIdx, start.m_edgePnt[edge->getSide(face)]);
    // In a loop of one edge this is the edge itself, and the vertex gets both of its ends.
    Edge* const prev = edge->prev(face);
    if (!prev) return A_FAIL(ERR_FAILURE, 5, "Input face has an open EdgeLoop.");
    if (vertices.addPntOnEdge(vertexIdx, getEndInLoop(prev, face, /*atLoopStart=*/false)))
      return A_FAIL(ERR_FAILURE, 5, "addPntOnEdge failed in findIntersectionsForCurve.");
  }
  return ERR_SUCCESS;
}

Err splitFaceWithProjectedCurves(Geometry* geom, Face* face, Arr<GCurve const*> const& splittingCurves,
                                 CurvesOfEdges const& curvesOfEdges,
                                 SplitFaceWithCurvesEdgeHistGenerator const* histGenerator,
                                 crs::Set<GCurve const*> const* linesToKeep,
                                 ProjectedCurveIntersectionRefiner const* refiner, AProgressCtrl* progress) {
  if (!geom || !face || curvesOfEdges.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for splitFaceWithProjectedCurves.");
  // Checked before the empty list of curves, so a face that isn't planar is refused even when
  // there is nothing to split.
  if (face->surfaceType() != SURF_TYPE_PLANE) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input face must be planar.");
  if (splittingCurves.empty()) return ERR_SUCCESS;

  OwnerArr<GCurve> projectedCurves;
  if (Err const err = projectCurves(face, splittingCurves, linesToKeep, refiner, &projectedCurves)) return err;
  VerticesOnFace vertices(face, geom->getTessEpsCntrl());
  // A curve through a corner can then find the vertex that is already there.
  if (collectBoundaryVertices(vertices)) return ERR_FAILURE;
  if (Err const err =
          findIntersections(projectedCurves, curvesOfEdges, geom, vertices, histGenerator, refiner, progress))
    return err;

  Arr<VertexInfo2d>& vertexInfos = vertices.getVertexInfos();
  if (vertexInfos.empty()) return ERR_SUCCESS;
  if (vertexInfos.size() > MAX_VERTICES)
    return A_FAIL(ERR_FAILURE, 5, "Too many intersection vertices: maximum array size will likely be exceeded.");
  if (Err const err = splitEdgesAtVertices(vertexInfos, geom->getTessEpsCntrl(), geom, /*histGen=*/nullptr,
                                           /*copyTag=*/false, /*newEdges=*/nullptr, progress)) {
    // A stop asked for by the user must reach the caller as such; other errors become ERR_FAILURE.
    if (err == ERR_STOPPED) return err;
    return A_FAIL(ERR_FAILURE, 5, "splitEdgesAtVertices failed in splitFaceWithProjectedCurves.");
  }
  if (makeFacesAmongEdges(geom, face, vertexInfos)) return ERR_FAILURE;
  // Only now, since the new faces are made from this one.
  geom->removeFace(face, /*makeInactive=*/true);
  return ERR_SUCCESS;
}
