// Crossings of edges that only their common face defines.

#include <limits>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "intersection/edgeCrossings/RefineEdgeIntersection.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

bool normalisedParameterIsWithinCurveBounds(GCurve const* curve, double t, double tol, double* accepted) {
  if (accepted) *accepted = t;
  if (!curve) return A_FAIL(false, 5, "Bad input to normalisedParameterIsWithinCurveBounds.");
  if (t >= -DOUBLE_EPS && t <= 1.000000001) return true;
  int const end = t < 0 ? 0 : 1;
  XYZ endPnt, pnt;
  curve->getEnd(end, endPnt);
  curve->evaluate(/*normalized=*/false, curve->rawParam(t), pnt);
  if (vecDist(endPnt, pnt) > tol) return false;
  if (accepted) *accepted = end;
  return true;
}

OneSidedEdgeIntSolver::OneSidedEdgeIntSolver(Edge const* edge1, int side1, Edge const* edge2, int side2,
                                             double const* shift)
    : NewtonSolver(2, 2, 10, 2),
      m_edges{edge1, edge2},
      m_sides{side1, side2},
      m_shift{shift[0], shift[1]},
      m_isShifted{std::abs(shift[0]) > DOUBLE_EPS, std::abs(shift[1]) > DOUBLE_EPS} {
  A_REQUIRE(edge1 && edge2 && (side1 == 0 || side1 == 1) && (side2 == 0 || side2 == 1));
}

Err OneSidedEdgeIntSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) {
  m_lastParams[0] = x[0];
  m_lastParams[1] = x[1];
  if (values || scale) {
    UV uvs[2];
    for (int i = 0; i < 2; ++i) {
      EdgePnt pnt;
      if (m_edges[i]->evalUV(x[i], &pnt, &m_derivs[i])) return ERR_FAILURE;
      uvs[i] = pnt[m_sides[i]];
    }
    for (int i = 0; i < 2; ++i)
      if (m_isShifted[i]) uvs[0][i] += m_shift[i];
    if (values) vecSub2d(uvs[0], uvs[1], values->data());
    if (scale) *scale = maxScaledCoordinateOfVectors(uvs[0], uvs[1], 2);
    vecLinCom2d(0.5, uvs[0], 0.5, uvs[1], m_midpoint);
  }
  if (jacobian) {
    for (int i = 0; i < 2; ++i) {
      (*jacobian)[i][0] = m_derivs[0][m_sides[0]][i];
      (*jacobian)[i][1] = -m_derivs[1][m_sides[1]][i];
    }
  }
  return ERR_SUCCESS;
}

namespace {

// Infinite when an edge can't be evaluated.
double getGap(Edge const* const* edges, double const* params) {
  XYZ pnts[2];
  for (int i = 0; i < 2; ++i)
    if (edges[i]->evalxyz(params[i], pnts[i], nullptr, nullptr)) return std::numeric_limits<double>::infinity();
  return vecDist(pnts[0], pnts[1]);
}

}

Err OneSidedEdgeIntSolver::go(double start1, double start2, double* param1, double* param2, double* uv) {
  if (!uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to OneSidedEdgeIntSolver::go.");
  double const start[2] = {start1, start2};
  Arr<double> x(2);
  std::copy(start, start + 2, x.begin());
  if (solve(x, &x)) {
    // Not converged, but near enough and no worse than before.
    if (m_lastParams[0] == UNSET_DOUBLE) return ERR_FAILURE;
    double const gap = getGap(m_edges, m_lastParams);
    if (!(gap <= getGap(m_edges, start) && gap <= TessEpsCntrl().getVertexEps())) return ERR_FAILURE;
    std::copy(m_lastParams, m_lastParams + 2, x.begin());
  }
  if (param1) *param1 = x[0];
  if (param2) *param2 = x[1];
  std::copy(m_midpoint, m_midpoint + 2, uv);
  return ERR_SUCCESS;
}

namespace {

struct EdgeOnFace {
  Edge const* edge;
  double param;  // near the crossing
  int side;
  Face const* face;

  // The edge's exact curve, with the edge parameter as its normalised one.
  Owner<GCurve> makeCurve() const {
    Owner<GCurve> curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                             /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (curve && !edge->runsWithLoop(side)) curve->flip();
    return curve;
  }
};

struct Crossing {
  double params[2];
  UV uv;
};

// The crossing of the curves that is nearest to the edges' points at their parameters.
Err intersectExactCurves(EdgeOnFace const (&edges)[2], GCurve const& curve1, GCurve const& curve2, double vertexEps,
                         Crossing* crossing) {
  Arr<double> params1, params2;
  Arr<double[3]> pnts;
  (void)intersectCurves(&curve1, &curve2, /*withinBounds1=*/false, /*withinBounds2=*/false, /*normalized1=*/true,
                        /*normalized2=*/true, &params1, &params2, &pnts);
  if (pnts.empty() || params1.size() != pnts.size() || params2.size() != pnts.size()) return ERR_FAILURE;

  int chosen = 0;
  crossing->params[0] = params1[0];
  crossing->params[1] = params2[0];
  if (pnts.size() > 1) {
    XYZ places[2];
    for (int i = 0; i < 2; ++i)
      if (edges[i].edge->evalxyz(edges[i].param, places[i], nullptr, nullptr)) return ERR_FAILURE;
    chosen = -1;
    double smallest = std::numeric_limits<double>::max();
    for (int i = 0; i < pnts.size(); ++i) {
      double accepted[2];
      double const dist = vecDist(pnts[i], places[0]) + vecDist(pnts[i], places[1]);
      if (dist >= smallest || !normalisedParameterIsWithinCurveBounds(&curve1, params1[i], vertexEps, &accepted[0]) ||
          !normalisedParameterIsWithinCurveBounds(&curve2, params2[i], vertexEps, &accepted[1])) {
        continue;
      }
      smallest = dist;
      chosen = i;
      std::copy(accepted, accepted + 2, crossing->params);
    }
    if (chosen < 0) return ERR_FAILURE;
  }

  double dist = 0;
  return edges[0].face->getSurface()->projectPntToSurf(pnts[chosen], crossing->uv, &dist) || dist > vertexEps
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

// Follows the stored runs of the edges.
Err intersectInParameters(EdgeOnFace const (&edges)[2], Crossing* crossing) {
  UV uvs[2];
  for (int i = 0; i < 2; ++i) {
    EdgePnt pnt;
    if (edges[i].edge->evalUV(edges[i].param, &pnt)) return ERR_FAILURE;
    uvs[i] = pnt[edges[i].side];
  }
  UV shift;
  for (int i = 0; i < 2; ++i) {
    double period = 0;
    if (!edges[0].face->getSurface()->isParamCyclic(i, &period)) continue;
    if (!(period > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Invalid period for surface.");
    int periodsAdded = 0;
    (void)putInRange(uvs[0][i], uvs[1][i], period, &periodsAdded);
    shift[i] = periodsAdded * period;
  }
  OneSidedEdgeIntSolver solver(edges[0].edge, edges[0].side, edges[1].edge, edges[1].side, shift);
  return solver.go(edges[0].param, edges[1].param, &crossing->params[0], &crossing->params[1], crossing->uv)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

}

Err refineEdgeIntersectionForOneSidedEdges(Edge const* edge1, double param1, Face const* face1, Edge const* edge2,
                                           double param2, Face const* face2, double* newParam1, double* newParam2,
                                           double* uv, TessEpsCntrl const& tols) {
  if (!edge1 || !face1 || !edge2 || !face2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineEdgeIntersectionForOneSidedEdges");
  EdgeOnFace const edges[2] = {{edge1, param1, edge1->getSide(face1), face1},
                               {edge2, param2, edge2->getSide(face2), face2}};
  if (edges[0].side < 0 || edges[1].side < 0) return ERR_BAD_ARGUMENTS;
  if (!face1->getSurface() || !face2->getSurface())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineEdgeIntersectionForOneSidedEdges");

  Owner<GCurve> const curve1 = edges[0].makeCurve(), curve2 = edges[1].makeCurve();
  bool const haveCurves = curve1 && curve2;
  Crossing crossing;
  Err const err = haveCurves ? intersectExactCurves(edges, *curve1, *curve2, tols.getVertexEps(), &crossing)
                             : intersectInParameters(edges, &crossing);
  if (err) return err;
  // Where the points of an edge aren't spaced evenly along its curve, its parameter there is another one.
  Edge const* const crossed[2] = {edge1, edge2};
  Crossing stored;
  if (haveCurves && getGap(crossed, crossing.params) > tols.getVertexEps() && !intersectInParameters(edges, &stored))
    crossing = stored;
  if (newParam1) *newParam1 = crossing.params[0];
  if (newParam2) *newParam2 = crossing.params[1];
  if (uv) std::copy(&crossing.uv.u, &crossing.uv.u + 2, uv);
  return ERR_SUCCESS;
}
