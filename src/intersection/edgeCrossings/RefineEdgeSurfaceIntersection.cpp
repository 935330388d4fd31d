#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/EdgeSurfaceIntSolvers.h"
#include "intersection/edgeCrossings/IntersectEdgesOld.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/projection/UVContinuation.h"
#include "intersection/surfaceCurve/TangentContactSolvers.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

constexpr double MIN_ANGLE_OF_FACES = 0.005235987755982984;  // 0.3 degrees
constexpr double MIN_TRIPLE_PRODUCT = TENTH_DEGREE;

char const* getRefinementName(bool oldRules) {
  return oldRules ? "refineEdgeSurfaceIntersectionOld" : "refineEdgeSurfaceIntersection";
}

// One refinement. It works on the caller's point, surface parameters and edge parameter, which no step restores. The old
// rules take the faces of an edge as tangent or not all along it, and never mind the edge parameter.
class EdgeSurfaceRefiner {
 public:
  EdgeSurfaceRefiner(Edge const& edge, Surface const& surface, EdgePnt& pnt, double* surfUV, double* param,
                     bool oldRules)
      : m_edge(edge), m_surface(surface), m_pnt(pnt), m_surfUV(surfUV), m_param(param), m_oldRules(oldRules) {
    for (int side = 0; side < 2; ++side) m_faces[side] = edge.getFace(side);
  }

  Err refine(bool* tangential) {
    bool isExact = false;
    if (Err err = testExactness(&isExact)) return err;
    if (isExact) return ERR_SUCCESS;

    Crossing const crossing = isTwoSided() ? intersectThreeSurfaces() : Crossing::NOT_TRANSVERSAL;
    if (crossing == Crossing::FOUND) return followWithParam(5);
    if (tangential) *tangential = true;
    if (crossing == Crossing::FACES_ARE_TANGENT || crossing == Crossing::FAILED) {
      IsoLine isoLines[2];
      if (Err err = findIsoLines(isoLines)) return err;
      if (isoLines[0].exists || isoLines[1].exists) return refineAlongIsoLines(isoLines);
    }
    return refineAlongEdge();
  }

 private:
  enum class Crossing { FOUND, NOT_TRANSVERSAL, FACES_ARE_TANGENT, FAILED };

  // The parameter line of a face on which the edge runs.
  struct IsoLine {
    bool exists = false;
    int idx = 0;  // of the constant parameter
    double value = 0;
  };

  bool isTwoSided() const { return m_faces[0] && m_faces[1]; }
  char const* getName() const { return getRefinementName(m_oldRules); }

  XYZ getSurfPnt() const {
    XYZ pnt;
    m_surface.evaluate(m_surfUV, pnt);
    return pnt;
  }

  XYZ getFacePnt(int side) const {
    XYZ pnt;
    m_faces[side]->evaluate(m_pnt[side], pnt);
    return pnt;
  }

  Err testExactness(bool* isExact) const {
    XYZ edgePnt;
    if (m_param && m_edge.evalxyz(*m_param, edgePnt, nullptr, nullptr))
      return A_FAIL(ERR_FAILURE, 5, "Edge evaluation failed.");
    XYZ const surfPnt = getSurfPnt();
    *isExact = !m_param || vecDist(edgePnt, surfPnt) <= DOUBLE_EPS;
    for (int side = 0; side < 2; ++side)
      if (m_faces[side]) *isExact = *isExact && vecDist(getFacePnt(side), surfPnt) <= DOUBLE_EPS;
    if (isTwoSided()) *isExact = *isExact && vecDist(getFacePnt(0), getFacePnt(1)) <= DOUBLE_EPS;
    return ERR_SUCCESS;
  }

  // The common point of the two face surfaces and the surface, where all three meet at clear angles.
  Crossing intersectThreeSurfaces() {
    XYZ normals[2], surfNormal;
    for (int side = 0; side < 2; ++side) m_faces[side]->evaluate(m_pnt[side], nullptr, nullptr, nullptr, normals[side]);
    bool const areTangent = m_oldRules ? edgeFacesAreTangent(&m_edge, TENTH_DEGREE, /*ignoreOrientation=*/true)
                                       : !(vecDot(normals[0], normals[1]) < std::cos(MIN_ANGLE_OF_FACES));
    if (areTangent) return Crossing::FACES_ARE_TANGENT;
    m_surface.evaluate(m_surfUV, nullptr, nullptr, nullptr, surfNormal);
    if (!(std::abs(vecVolume(normals[1], surfNormal, normals[0])) > MIN_TRIPLE_PRODUCT))
      return Crossing::NOT_TRANSVERSAL;

    EdgePnt pnt = m_pnt;
    UV const start(m_surfUV);
    bool isSingular = false;
    if (intersectThreeSurfsLoc(m_faces[0]->getSurface(), m_faces[1]->getSurface(), &m_surface, pnt[0], pnt[1], m_surfUV,
                               &isSingular)) {
      return Crossing::FAILED;
    }
    if (isSingular) return Crossing::NOT_TRANSVERSAL;
    // Beside a pole the search may go round it many times, or end on another side of it. There the edge's own points count,
    // unless they lie apart on the two faces.
    for (int side = 0; side < 2; ++side) {
      Surface const& surface = *m_faces[side]->getSurface();
      continueUVFrom(m_pnt[side], surface, pnt[side]);
      if (!isCloseToPole(surface, pnt[side]) || vecDist(getFacePnt(0), getFacePnt(1)) > m_vertexEps) continue;
      std::copy(&start[0], &start[0] + 2, m_surfUV);
      return Crossing::NOT_TRANSVERSAL;
    }
    m_pnt = pnt;
    return Crossing::FOUND;
  }

  // An edge that ends at the pole within the tolerance runs straight to it, while the curve in which the surfaces meet turns
  // away. The next chord would follow it round the pole.
  bool isCloseToPole(Surface const& surface, double const* uv) const {
    constexpr double REACH = 20;  // in tolerances
    for (int i : {0, 1}) {
      double d1[2][3];
      if (!surface.isParamCyclic(i)) continue;
      surface.evaluate(uv, nullptr, d1);
      bool hasPole = false;  // else it is a thin wire
      if (vecLength(d1[i]) < REACH * m_vertexEps) return !surface.findSingularities(&hasPole) && hasPole;
    }
    return false;
  }

  Err findIsoLines(IsoLine* isoLines) const {
    for (int side = 0; side < 2; ++side) {
      IsoLine& line = isoLines[side];
      line.exists = edgeIsIsoparametric(&m_edge, side, &line.idx, &line.value, DOUBLE_EPS);
      if (line.exists && !std::isfinite(line.value)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in %s.", getName());
    }
    return ERR_SUCCESS;
  }

  // For faces that are tangent to each other: their surfaces don't fix the edge, its parameter lines do.
  Err refineAlongIsoLines(IsoLine const* isoLines) {
    bool hasParam = false;
    if (isoLines[0].exists && refineAlongIsoLine(isoLines[0], 0, &hasParam)) return ERR_FAILURE;
    UV const first(m_surfUV);
    if (isoLines[1].exists && refineAlongIsoLine(isoLines[1], 1, &hasParam)) return ERR_FAILURE;
    // Where the edge meets the surface twice close together, each side may lead to another place. That of the first stands.
    bool const areApart =
        isoLines[0].exists && isoLines[1].exists && vecDist(getFacePnt(0), getFacePnt(1)) > m_vertexEps;
    if (areApart) {
      std::copy(&first[0], &first[0] + 2, m_surfUV);
      hasParam = false;
    }
    if (areApart || isoLines[0].exists != isoLines[1].exists) {
      int const known = isoLines[0].exists ? 0 : 1, other = 1 - known;
      Surface const* const surface = m_faces[other]->getSurface();
      UV uv;
      double dist = 0;
      if (!surface || surface->projectPntToSurfwGuess(getFacePnt(known), uv, &dist, m_pnt[other]))
        return A_FAIL(ERR_FAILURE, 5, "Singular, non-isoparametric case in %s.", getName());
      m_pnt.set(other, uv);
    }
    return hasParam ? ERR_SUCCESS : followWithParam(8);
  }

  Err refineAlongIsoLine(IsoLine const& line, int side, bool* hasParam) {
    int const freeIdx = 1 - line.idx;
    Arr<double> x(3);
    x[0] = m_pnt[side][freeIdx];
    x[1] = m_surfUV[0];
    x[2] = m_surfUV[1];
    TangentIsoEdgeIntSurfSolver solver(&m_edge, &m_surface, side, line.idx, line.value);
    if (solver.solve(x, &x)) {
      UV sideUV;
      double param = 0;  // a failure clears it, and callers go on with the approximate one
      if (refineEdgeSurfaceIntersectionAnalytically(&m_edge, &m_surface, m_surfUV, &m_pnt, &x[1],
                                                    side == 0 ? static_cast<double*>(sideUV) : nullptr,
                                                    side == 1 ? static_cast<double*>(sideUV) : nullptr, &param)) {
        return ERR_FAILURE;
      }
      if (m_param) *m_param = param;
      *hasParam = true;
      x[0] = sideUV[freeIdx];
    }
    m_surfUV[0] = x[1];
    m_surfUV[1] = x[2];
    m_pnt[side][line.idx] = line.value;
    m_pnt[side][freeIdx] = x[0];
    return ERR_SUCCESS;
  }

  // Finds the edge parameter of a new point. Where that fails, the old one stands as long as it is accurate enough.
  Err followWithParam(int severity) {
    if (!m_param || !refineEdgeParamFromEdgePnt(&m_edge, &m_pnt, m_param) || m_oldRules) return ERR_SUCCESS;
    if (isEdgeOffSurface(*m_param)) return ERR_FAILURE;
    return A_FAIL(ERR_SUCCESS, severity,
                  "refineEdgeSurfaceIntersection failed to refine edge parameter; using the approximate input edge "
                  "parameter.");
  }

  bool isEdgeOffSurface(double param) const {
    XYZ edgePnt;
    return m_edge.evalxyz(param, edgePnt, nullptr, nullptr) || vecDist(getSurfPnt(), edgePnt) > m_vertexEps;
  }

  // The general case, on the edge's own curve.
  Err refineAlongEdge() {
    Owner<GCurve> const curve = getRefinementCurveForEdge(&m_edge);
    Arr<double> x(3);
    if (getStartParam(curve.get(), &x[0])) return ERR_FAILURE;
    x[1] = m_surfUV[0];
    x[2] = m_surfUV[1];
    double const startParam = x[0];
    OneSidedEdgeIntSurfSolver solver(&m_edge, &m_surface, curve.get());
    if (solver.solve(x, &x) && refineEdgeSurfaceIntersectionAnalytically(&m_edge, &m_surface, m_surfUV, &m_pnt, &x[1],
                                                                         nullptr, nullptr, &x[0])) {
      if (isTwoSided()) return refineTangentContactOfFaces();
      if (Err err = refineTangentContact(curve.get(), startParam, &x)) return err;
    }
    return accept(curve.get(), x);
  }

  Err getStartParam(GCurve const* curve, double* param) const {
    if (m_param) {
      *param = *m_param;
      return ERR_SUCCESS;
    }
    XYZ const pnt = getSurfPnt();
    return curve ? curve->projectPoint(pnt, nullptr, param, /*normalized=*/true)
                 : m_edge.projectPnt(pnt, param, nullptr, nullptr);
  }

  // Where the surface touches the curve in which the two face surfaces meet.
  Err refineTangentContactOfFaces() {
    Err err = ERR_SUCCESS;
    TwoSidedEdgeSurfTangentIntEdgePntSolver solver(&m_edge, &m_surface, &err);
    if (err) return ERR_FAILURE;
    Arr<double> y(6);
    std::copy(m_surfUV, m_surfUV + 2, &y[0]);
    for (int side = 0; side < 2; ++side) std::copy(m_pnt[side], m_pnt[side] + 2, &y[2 + 2 * side]);
    MatrixRankType rank = MRT_UNSET;
    if (solver.solve(y, &y, nullptr, nullptr, nullptr, &rank)) return ERR_FAILURE;
    if (rank != MRT_FULL) return refuseRank(rank);

    std::copy(&y[0], &y[0] + 2, m_surfUV);
    for (int side = 0; side < 2; ++side) m_pnt.set(side, &y[2 + 2 * side]);
    if (m_param && refineEdgeParamFromEdgePnt(&m_edge, &m_pnt, m_param) && !m_oldRules)
      A_WARN(5, "Ignoring failure of refineEdgeParamFromEdgePnt in refineEdgeSurfaceIntersection.");
    bool const isOff = vecDist(getSurfPnt(), getFacePnt(0)) > m_vertexEps || (m_param && isEdgeOffSurface(*m_param));
    if (!isOff) return ERR_SUCCESS;
    return m_oldRules ? ERR_FAILURE : ERR_OFF_CURVE;
  }

  // Where the surface touches an arc or a straight edge of one face. Other curves are not known well enough.
  Err refineTangentContact(GCurve const* curve, double startParam, Arr<double>* x) const {
    if (!curve && m_edge.numPnts() != 2) return ERR_FAILURE;
    Err err = ERR_SUCCESS;
    TangentSurfCurveOrEdgeIntSolver solver(&m_surface, &m_edge, curve, &err);
    if (err) return ERR_FAILURE;
    (*x)[0] = startParam;
    std::copy(m_surfUV, m_surfUV + 2, &(*x)[1]);
    MatrixRankType rank = MRT_UNSET;
    err = solver.solve(*x, x, nullptr, nullptr, nullptr, &rank);
    if (rank != MRT_FULL) return refuseRank(rank);
    if (err || !((*x)[0] >= -DOUBLE_EPS && (*x)[0] <= 1 + DOUBLE_EPS)) return ERR_FAILURE;
    XYZ edgePnt, surfPnt;
    if (m_edge.evalxyz((*x)[0], edgePnt, nullptr, nullptr)) return ERR_FAILURE;
    m_surface.evaluate(&(*x)[1], surfPnt);
    return vecDist(edgePnt, surfPnt) > m_vertexEps ? ERR_FAILURE : ERR_SUCCESS;
  }

  static Err refuseRank(MatrixRankType rank) {
    if (rank == MRT_SUBMAXIMAL) return ERR_SINGULAR;
    return A_FAIL(ERR_FAILURE, 5, "Unexpected output from NewtonSolver::solve.");
  }

  Err accept(GCurve const* curve, Arr<double> const& x) {
    if (m_param) *m_param = x[0];
    std::copy(&x[1], &x[1] + 2, m_surfUV);
    (void)m_edge.evalUV(x[0], &m_pnt);
    if (!curve) return ERR_SUCCESS;
    XYZ pnt;
    curve->evaluate(true, x[0], pnt);
    for (int side = 0; side < 2; ++side) {
      UV uv;
      if (m_faces[side] && !m_faces[side]->projectPntToSurf(pnt, uv)) m_pnt.set(side, uv);
    }
    return ERR_SUCCESS;
  }

  Edge const& m_edge;
  Surface const& m_surface;
  EdgePnt& m_pnt;
  double* m_surfUV;
  double* m_param;  // may be null
  bool m_oldRules;
  Face const* m_faces[2];
  double const m_vertexEps = TessEpsCntrl().getVertexEps();  // whatever the caller's tolerances
};

Err refineByRules(Edge const* edge, Surface const* surface, EdgePnt* pnt, double* surfUV, double* param,
                  bool* tangential, bool oldRules) {
  if (!edge || !surface || !pnt || !surfUV)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to %s.", getRefinementName(oldRules));
  if (!edge->getFace(0) && !edge->getFace(1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to %s: edge has no faces.", getRefinementName(oldRules));
  return EdgeSurfaceRefiner(*edge, *surface, *pnt, surfUV, param, oldRules).refine(tangential);
}

}

Err refineEdgeSurfaceIntersection(Edge const* edge, Surface const* surface, EdgePnt* pnt, double* surfUV, double* param,
                                  bool* tangential) {
  if (tangential) *tangential = false;
  return refineByRules(edge, surface, pnt, surfUV, param, tangential, /*oldRules=*/false);
}

Err refineEdgeSurfaceIntersectionOld(Edge const* edge, Surface const* surface, EdgePnt* pnt, double* surfUV,
                                     double* param) {
  return refineByRules(edge, surface, pnt, surfUV, param, /*tangential=*/nullptr, /*oldRules=*/true);
}
