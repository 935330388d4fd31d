#include "intersection/edgeCrossings/RefinedEdgePoints.h"

#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

Owner<GCurve> getRefinementCurveForEdge(Edge const* edge) {
  Face* face = nullptr;
  if (!edge || !edge->is3DArc() || !edge->isSingleSided(&face) || face->surfaceType() != SURF_TYPE_PLANE) return {};
  Owner<GCurve> curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                           /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (!curve || curve->curveType() != GCT_ARC) return {};
  if (!edge->runsWithLoop(edge->getSide(face))) curve->flip();
  return curve;
}

namespace {

// Finds where the squared distance between the stored run of an edge and a point is smallest, each side measured on its
// face.
class EdgeParamFromEdgePntSolver : public NewtonSolver {
 public:
  EdgeParamFromEdgePntSolver() : NewtonSolver(1, 1, 10, 2) {}

  void setTarget(Edge const& edge, EdgePnt const& target) {
    m_edge = &edge;
    m_target = EdgePnt();
    for (int side = 0; side < 2; ++side) {
      double(&metric)[2][2] = m_metric[side];
      metric[0][0] = metric[0][1] = metric[1][0] = metric[1][1] = 0;  // a side without a face doesn't count
      Face const* const face = edge.getFace(side);
      if (!face) continue;
      m_target.set(side, target[side]);
      A_REQUIRE(face->getSurface());
      if (computeFundamentalForms(face->getSurface(), target[side], metric, nullptr))
        A_WARN(5, "computeFundamentalForms failed in EdgeParamFromEdgePntSolver constructor.");
    }
  }

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    if ((values || scale) && evaluateAt(x[0])) return ERR_FAILURE;
    if (values) (*values)[0] = dotOnFace(m_gap[0], m_d1, 0) + dotOnFace(m_gap[1], m_d1, 1);
    if (scale) {
      double sizes[2][2];
      for (int side = 0; side < 2; ++side) {
        sizes[side][0] = dotOnFace(m_current[side], m_d1, side);
        sizes[side][1] = dotOnFace(m_target[side], m_d1, side);
      }
      *scale = maxScaledCoordinateOfVectors(sizes[0], sizes[1], 2);
    }
    if (jacobian) {
      double& derivative = (*jacobian)[0][0] = 0;
      for (int side = 0; side < 2; ++side)
        derivative += dotOnFace(m_gap[side], m_d2, side) + dotOnFace(m_d1[side], m_d1, side);
    }
    return ERR_SUCCESS;
  }

 private:
  Err evaluateAt(double t) {
    if (m_edge->evalUV(t, &m_current, &m_d1, &m_d2)) return ERR_FAILURE;
    for (int side = 0; side < 2; ++side) m_gap[side] = UV(m_current[side]) - UV(m_target[side]);
    return ERR_SUCCESS;
  }
  double dotOnFace(double const* uv, EdgePnt const& deriv, int side) const {
    return vecDotInMetric(uv, deriv[side], m_metric[side]);
  }

  Edge const* m_edge = nullptr;
  EdgePnt m_target, m_current, m_d1, m_d2;
  UV m_gap[2];
  double m_metric[2][2][2];
};

}

Err refineEdgeParamFromEdgePnt(Edge const* edge, EdgePnt const* pnt, double* param) {
  // Kept by each thread: this runs for every refined point and must not allocate.
  thread_local EdgeParamFromEdgePntSolver solver;
  thread_local Arr<double> x(1);
  A_REQUIRE(edge && pnt && param, ERR_FAILURE);
  solver.setTarget(*edge, *pnt);
  x[0] = *param;
  if (solver.solve(x, &x)) return ERR_FAILURE;
  *param = x[0];
  return ERR_SUCCESS;
}

namespace {

Err projectCurvePoint(Edge const& edge, GCurve const& curve, double param, EdgePnt* pnt) {
  XYZ xyz;
  curve.evaluate(true, param, xyz);
  Err result = ERR_SUCCESS;
  for (int side = 0; side < 2; ++side) {
    Face const* const face = edge.getFace(side);
    if (face && face->projectPntToSurf(xyz, (*pnt)[side])) result = ERR_FAILURE;
  }
  return result;
}

// The plane across the edge, half way between its points on the two faces.
Err getCrossSection(Edge const& edge, double param, XYZ* middle, XYZ* normal) {
  EdgePnt pnt, d1;
  if (edge.evalUV(param, &pnt, &d1)) return ERR_FAILURE;
  Surface const *const surf0 = edge.getFace(0)->getSurface(), *const surf1 = edge.getFace(1)->getSurface();
  if (!surf0 || !surf1) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  XYZ pnt0, pnt1;
  if (surf0->evaluateVec(pnt[0], d1[0], *normal, pnt0) || normal->unit()) return ERR_FAILURE;
  surf1->evaluate(pnt[1], pnt1);
  *middle = 0.5 * pnt0 + 0.5 * pnt1;
  return ERR_SUCCESS;
}

Err findRefinedPoint(Edge const& edge, double param, GCurve const* refinementCurve, bool refineParam, EdgePnt* pnt) {
  if (refinementCurve && !projectCurvePoint(edge, *refinementCurve, param, pnt)) return ERR_SUCCESS;
  (void)edge.evalUV(param, pnt);
  Face* face = nullptr;
  if (edge.isSingleSided(&face)) return ERR_SUCCESS;
  if (!edge.getFace(0) || !edge.getFace(1)) return A_FAIL(ERR_FAILURE, 5, "Edge::isSingleSided must be mistaken!");

  XYZ middle, normal;
  if (getCrossSection(edge, param, &middle, &normal)) return ERR_FAILURE;
  Plane const across(normal, middle);
  UV planeUV;
  return refineEdgeSurfaceIntersection(&edge, &across, pnt, planeUV, refineParam ? &param : nullptr) ? ERR_FAILURE
                                                                                                     : ERR_SUCCESS;
}

}

Err evalRefinedEdgePoint(Edge const* edge, double param, EdgePnt* pnt, GCurve const* refinementCurve,
                         bool refineParam) {
  if (!edge || !pnt) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for evalRefinedEdgePoint.");
  if (Err err = findRefinedPoint(*edge, param, refinementCurve, refineParam, pnt)) return err;
  if (dbgAssent()) dbgValidateEvalRefinedEdgePoint(edge, pnt);
  return ERR_SUCCESS;
}

void dbgValidateEvalRefinedEdgePoint(Edge const* edge, EdgePnt const* pnt) {
  if (!edge || !pnt) {
    A_WARN(5, "Invalid input for dbgValidateEvalRefinedEdgePoint.");
    return;
  }
  Face* face = nullptr;
  if (edge->isSingleSided(&face)) return;
  XYZ xyz[2];
  for (int side = 0; side < 2; ++side) {
    face = edge->getFace(side);
    if (!face || !face->getSurface()) {
      A_WARN(5, face ? "Missing surface." : "Missing face.");
      return;
    }
    face->getSurface()->evaluate((*pnt)[side], xyz[side]);
  }
  if (vecDist(xyz[0], xyz[1]) > TessEpsCntrl().getVertexEps()) A_WARN(5, "Inaccurate EdgePnt.");
}

namespace {

class EdgeTanDirPointSolver : public BracketedRoot {
 public:
  EdgeTanDirPointSolver(Edge const& edge, XYZ const& dir) : m_edge(edge), m_dir(dir) {}

  Err f(double t, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    *value = 0;
    XYZ tangent;
    if (m_edge.evalxyz(t, nullptr, tangent, nullptr)) return ERR_FAILURE;
    *value = vecDot(tangent, m_dir);
    return ERR_SUCCESS;
  }

 private:
  Edge const& m_edge;
  XYZ m_dir;
};

}

Err refineEdgeTanDirPoint(Edge const* edge, double t0, double t1, double const* dir, double* param) {
  return EdgeTanDirPointSolver(*edge, dir).solve(t0, t1, param);
}

Err setEdgePntFromOtherFace(Edge const* edge, int side, double param, EdgePnt* pnt) {
  if (!edge || (side != 0 && side != 1) || !pnt)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for setEdgePntFromOtherFace.");
  int const other = 1 - side;
  Face const *const face = edge->getFace(side), *const otherFace = edge->getFace(other);
  pnt->set(side, UV());
  if (!face) return ERR_SUCCESS;
  if (face == otherFace) {
    pnt->set(side, (*pnt)[other]);
    return ERR_SUCCESS;
  }
  if (!otherFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No face from which to set EdgePnt.");
  Surface const *const surface = face->getSurface(), *const otherSurface = otherFace->getSurface();
  if (!surface || !otherSurface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");

  EdgePnt stored;
  (void)edge->evalUV(param, &stored);
  XYZ xyz;
  otherSurface->evaluate((*pnt)[other], xyz);
  UV uv;
  double dist = 0;
  if (surface->projectPntToSurfwGuess(xyz, uv, &dist, stored[side])) {
    uv = stored[side];
    A_WARN(5, "Refinement failed; using unrefined EdgePnt.");
  }
  pnt->set(side, uv);
  return ERR_SUCCESS;
}

Err setTwoEdgePntsFromNeighborsOnFace(Edge* edge, Face* face, bool swap, bool add) {
  if (!edge || edge->getSide(face) < 0) return ERR_BAD_ARGUMENTS;
  Edge const *const before = edge->prev(face), *const after = edge->next(face);
  if (!before || !after) return A_FAIL(ERR_FAILURE, 5, "Missing neighbor.");
  int const sideBefore = before->getSide(face), sideAfter = after->getSide(face);
  if (sideBefore < 0 || sideAfter < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology.");
  UV from, to;
  before->getEndUV(sideBefore, 1, from);
  after->getEndUV(sideAfter, 0, to);
  if (swap) std::swap(from, to);
  return edge->add2EdgePnts(edge->getSide(face), from, to, add) ? ERR_FAILURE : ERR_SUCCESS;
}
