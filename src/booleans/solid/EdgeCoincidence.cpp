// Whether two edges that leave a vertex run along one curve.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

constexpr int START_PNT = 0, MIDDLE_PNT = 1;

int chooseSideOfSimplerSurface(Edge const& edge) {
  Surface const* surfaces[2];
  for (int side : {0, 1}) surfaces[side] = edge.getFace(side) ? edge.getFace(side)->getSurface() : nullptr;
  int side;
  if (!chooseSimplerSurface(surfaces[0], surfaces[1], &side)) return side;
  return surfaces[0] ? 0 : 1;
}

Err evalMiddlePnt(Edge const& edge, XYZ& xyz) {
  int const side = chooseSideOfSimplerSurface(edge);
  Face const* const face = edge.getFace(side);
  if (!face) return A_FAIL(ERR_FAILURE, 5, "pFaceForRefinement is null.");

  EdgePnt pnt;
  if (int const numPnts = edge.numPnts(); numPnts % 2 == 1) {
    pnt = edge.getPnt(numPnts / 2);
  } else {
    Owner<GCurve> const curve = getRefinementCurveForEdge(&edge);
    if (evalRefinedEdgePoint(&edge, 0.5, &pnt, curve.get(), /*refineParam=*/true)) return ERR_FAILURE;
  }
  face->evaluate(pnt[side], xyz);
  return ERR_SUCCESS;
}

}

Err BooleanController::getSpecialEdgePnt(Edge const* edge, int selector, XYZ* pnt) {
  if (pnt) *pnt = XYZ();
  if (!edge || !pnt) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::getSpecialEdgePnt.");
  std::pair const key(edge, selector);
  if (auto const known = m_specialEdgePnts.find(key); known != m_specialEdgePnts.end()) {
    *pnt = known->second;
    return ERR_SUCCESS;
  }
  XYZ xyz;
  if (selector == MIDDLE_PNT ? evalMiddlePnt(*edge, xyz)
                             : edge->evalxyz(selector == START_PNT ? 0 : 1, xyz, nullptr, nullptr))
    return ERR_FAILURE;
  *pnt = m_specialEdgePnts[key] = xyz;
  return ERR_SUCCESS;
}

Err BooleanController::checkEdgeCoincidence(Edge const* edge0, Edge const* edge1, bool* areCoincident) {
  if (areCoincident) *areCoincident = false;
  if (!edge0 || !edge1 || !areCoincident)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::checkEdgeCoincidence.");

  double const tol = m_pTessEpsCntrl->getVertexEps();
  XYZ middle;
  double dist;
  if (getSpecialEdgePnt(edge0, MIDDLE_PNT, &middle)) {
    A_WARN(5, "BooleanController::getSpecialEdgePnt failed; resorting to findEdgeOverlaps.");
  } else if (edge1->projectPnt(middle, /*t=*/nullptr, /*edgePnt=*/nullptr, &dist)) {
    A_WARN(5, "Edge::projectPoint failed; resorting to findEdgeOverlaps.");
  } else {
    *areCoincident = dist < tol;
    return ERR_SUCCESS;
  }

  m_edgeOverlaps.clear();
  if (findEdgeOverlaps(edge0, edge1, tol, &m_edgeOverlaps)) return ERR_FAILURE;
  *areCoincident = !m_edgeOverlaps.empty();
  return ERR_SUCCESS;
}
