// Extreme points inside faces on surfaces of any kind.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceContainmentAnalyzer.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceSwitches.h"
#include "topology/faces/InteriorExtrema.h"

static char const A_SOURCE[] = "Face";

namespace {

// Finds where the normal of a surface is parallel to a direction.
class SurfExtremumInDirectionSolver : public NewtonSolver {
 public:
  SurfExtremumInDirectionSolver(Surface const& surface, Envelope const& box, double const* dir)
      : NewtonSolver(/*numVars=*/2, /*numEqns=*/2, /*maxNumIts=*/10, /*maxHalvings=*/2), m_surface(surface) {
    XYZ unitDir;
    if (vecUnit(dir, unitDir)) {
      A_WARN(8, "Invalid direction vector for SurfExtremumInDirectionSolver constructor.");
      return;
    }
    m_across[0] = getOrientedOrthoVecFrom(unitDir);
    vecCross(unitDir, m_across[0], m_across[1]);
    m_domain.addPoint(box[0]);
    m_domain.addPoint(box[1]);
    m_domain.inflate(2.0);
    m_isValid = true;
  }

  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override {
    if (!m_isValid) return A_FAIL(ERR_FAILURE, 5, "Invalid SurfExtremumInDirectionSolver object.");
    UV const uv(vars[0], vars[1]);
    for (int i = 0; i < 2; ++i)
      if (uv[i] < m_domain.m_min[i] || uv[i] > m_domain.m_max[i]) return ERR_FAILURE;

    XYZ pnt, normal;
    double d1[2][3], d2[2][2][3];
    m_surface.evaluate(uv, pnt, d1, d2, normal);
    if (values)
      for (int i = 0; i < 2; ++i) (*values)[i] = vecDot(normal, m_across[i]);
    if (scale) *scale = maxScaledCoordinateOfVectors(m_across[0], m_across[1], 3, normal);
    if (!jacobian) return ERR_SUCCESS;

    double normalDerivs[2][3];
    bool isDegenerate = false;
    if (computeSurfaceNormalDerivatives(d1, d2, normal, normalDerivs, &isDegenerate))
      return A_FAIL(ERR_FAILURE, 5, "computeSurfaceNormalDerivatives failed in SurfExtremumInDirectionSolver::eval.");
    if (isDegenerate) return ERR_SUCCESS;
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j) (*jacobian)[i][j] = vecDot(normalDerivs[j], m_across[i]);
    return ERR_SUCCESS;
  }

 private:
  Surface const& m_surface;
  Outline2d m_domain;
  XYZ m_across[2];
  bool m_isValid = false;
};

struct HeightRange {
  double m_min = UNSET_DOUBLE, m_max = -UNSET_DOUBLE;

  void add(double height) {
    if (height < m_min) m_min = height;
    if (height > m_max) m_max = height;
  }
  bool isUnset() const { return m_min == UNSET_DOUBLE || m_max == -UNSET_DOUBLE; }
};

// A grid over the envelope of a face, with the points that lie inside the face.
class InteriorGrid {
 public:
  InteriorGrid(Face const* face, Envelope const& env, double const* steps)
      : m_face(face), m_env(env), m_analyzer(face, m_tols) {
    for (int i = 0; i < 2; ++i) {
      double const extent = env[1][i] - env[0][i];
      m_numCells[i] = std::max(2, static_cast<int>(std::ceil(extent / steps[i])));
      m_cellSize[i] = extent / m_numCells[i];
    }
    UV middle;
    (void)env.getCenter(middle);
    face->evaluate(middle, m_origin);
  }

  Err sample() {
    m_nodes.resize((m_numCells[0] + 1) * (m_numCells[1] + 1));
    bool isAnyInside = false;
    // The rim runs along the boundary or outside, and to tell which beside edges of many points takes long.
    for (int i = 1; i < m_numCells[0]; ++i)
      for (int j = 1; j < m_numCells[1]; ++j) {
        PntWithinState state = PNT_OUTSIDE;
        Node& node = m_nodes[getNodeIdx(i, j)];
        if (m_analyzer.containsPoint(getUV(i, j), &state, node.m_pnt)) return ERR_FAILURE;
        node.m_isInside = state == PNT_INSIDE;
        isAnyInside |= node.m_isInside;
      }
    return isAnyInside ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "No grid points lie within the face.");
  }

  // Appends the (u, v) of the interior extrema along one direction, in the order of the cells: rows of increasing v, then
  // increasing u. Either list may be null.
  Err findExtrema(double const* dir, Arr<UV>* minPnts, Arr<UV>* maxPnts, bool* found) {
    m_candidates.clear();
    m_nodeExtrema.clear();
    HeightRange const gridRange = getGridRange(dir);
    if (gridRange.isUnset()) return A_FAIL(ERR_FAILURE, 5, "minFaceGridVal or maxFaceGridVal is unset.");

    HeightRange range = gridRange;
    SurfExtremumInDirectionSolver solver(*m_face->getSurface(), m_env, dir);
    for (int j = 0; j < m_numCells[1]; ++j)
      for (int i = 0; i < m_numCells[0]; ++i) {
        HeightRange cellRange;
        if (!getCellRange(i, j, dir, &cellRange)) continue;
        if (cellRange.isUnset()) return A_FAIL(ERR_FAILURE, 5, "minCellCornerVal and/or maxCellCornerVal was not set.");
        // Only cells that come near an extreme can hold a better one.
        constexpr double NEAR = 1.0 / 12;
        if (cellRange.m_min - NEAR <= gridRange.m_min + DOUBLE_EPS ||
            gridRange.m_max - DOUBLE_EPS <= cellRange.m_max + NEAR)
          refine(getUV(i + 0.5, j + 0.5), dir, cellRange, solver, &range);
      }
    addNodeExtrema();
    *found = !m_candidates.empty();
    report(range, minPnts, maxPnts);
    return ERR_SUCCESS;
  }

 private:
  struct Node {
    XYZ m_pnt;
    bool m_isInside = false;
  };
  // The normal of the surface at the point is parallel to the direction.
  struct Candidate {
    UV m_uv;
    XYZ m_pnt;
    double m_height;
    bool m_isMin;  // lower than the corners of its cell; else higher
  };

  int getNodeIdx(int i, int j) const { return i + j * (m_numCells[0] + 1); }
  UV getUV(double i, double j) const { return {m_env[0][0] + i * m_cellSize[0], m_env[0][1] + j * m_cellSize[1]}; }
  double getHeight(XYZ const& pnt, double const* dir) const { return vecDot(pnt - m_origin, dir); }

  HeightRange getGridRange(double const* dir) const {
    HeightRange range;
    for (Node const& node : m_nodes)
      if (node.m_isInside) range.add(getHeight(node.m_pnt, dir));
    return range;
  }

  // Of the corners inside the face; false when there is none.
  bool getCellRange(int i, int j, double const* dir, HeightRange* range) const {
    bool isAnyInside = false;
    for (int const idx : {getNodeIdx(i, j), getNodeIdx(i + 1, j), getNodeIdx(i, j + 1), getNodeIdx(i + 1, j + 1)}) {
      if (!m_nodes[idx].m_isInside) continue;
      range->add(getHeight(m_nodes[idx].m_pnt, dir));
      isAnyInside = true;
    }
    return isAnyInside;
  }

  void refine(UV const& start, double const* dir, HeightRange const& cellRange, SurfExtremumInDirectionSolver& solver,
              HeightRange* range) {
    m_vars.resize(2);
    m_vars[0] = start.u;
    m_vars[1] = start.v;
    if (solver.solve(m_vars, &m_vars)) return;
    UV const uv(m_vars[0], m_vars[1]);
    if (!m_env.pntInside(uv, /*tol=*/0)) return;
    PntWithinState state = PNT_OUTSIDE;
    XYZ pnt;
    if (m_analyzer.containsPoint(uv, &state, pnt)) {
      A_WARN(5,
             "FaceContainmentAnalyzer::containsPoint failed in Face::findInteriorExtremaInDirections; result may be "
             "incorrect.");
      return;
    }
    if (state != PNT_INSIDE) return;
    double const height = getHeight(pnt, dir);
    range->add(height);
    if (height < cellRange.m_min || height > cellRange.m_max)
      m_candidates.append({uv, pnt, height, height < cellRange.m_min});
    else if (height <= cellRange.m_min + DOUBLE_EPS || height >= cellRange.m_max - DOUBLE_EPS)
      addNodeExtremum(uv, pnt, height, dir);
  }

  // A node of the grid may be the extreme point itself, as in the middle of a symmetric dome.
  void addNodeExtremum(UV const& uv, XYZ const& pnt, double height, double const* dir) {
    double d2[2][2][3];
    m_face->evaluate(uv, nullptr, nullptr, d2);
    double const uu = vecDot(d2[0][0], dir), uv2 = vecDot(d2[0][1], dir), vv = vecDot(d2[1][1], dir);
    if (uu * vv > uv2 * uv2) m_nodeExtrema.append({uv, pnt, height, /*isMin=*/uu > 0});
  }

  // They count where no cell has a better point to offer.
  void addNodeExtrema() {
    for (bool const isMin : {true, false}) {
      auto const isOfKind = [=](Candidate const& c) { return c.m_isMin == isMin; };
      if (std::any_of(m_candidates.begin(), m_candidates.end(), isOfKind)) continue;
      for (Candidate const& c : m_nodeExtrema)
        if (isOfKind(c)) m_candidates.append(c);
    }
  }

  // Several cells may have led to one point.
  void report(HeightRange const& range, Arr<UV>* minPnts, Arr<UV>* maxPnts) {
    double const tol = m_tols.getVertexEps();
    m_accepted.clear();
    for (Candidate const& c : m_candidates) {
      Arr<UV>* const pnts = c.m_isMin ? minPnts : maxPnts;
      if (!pnts || (c.m_isMin ? c.m_height > range.m_min + tol : c.m_height < range.m_max - tol)) continue;
      if (std::any_of(m_accepted.begin(), m_accepted.end(), [&](XYZ const& p) { return vecDist(p, c.m_pnt) < tol; }))
        continue;
      pnts->append(c.m_uv);
      m_accepted.append(c.m_pnt);
    }
  }

  Face const* const m_face;
  Envelope const m_env;
  TessEpsCntrl const m_tols;
  FaceContainmentAnalyzer m_analyzer;
  int m_numCells[2];
  double m_cellSize[2];
  XYZ m_origin;  // heights are measured from here
  Arr<Node> m_nodes;
  Arr<Candidate> m_candidates, m_nodeExtrema;
  Arr<XYZ> m_accepted;
  Arr<double> m_vars;
};

}

Err Face::findInteriorExtremaInDirections(Arr<double[3]> const& dirs, Arr<Arr<UV>>* minPnts,
                                          Arr<Arr<UV>>* maxPnts) const {
  for (Arr<Arr<UV>>* pnts : {minPnts, maxPnts})
    if (pnts) pnts->clear();
  if (!minPnts && !maxPnts)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::findInteriorExtremaInDirections.");
  if (dirs.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No input directions!");
  Surface const* const surface = getSurface();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  for (Arr<Arr<UV>>* pnts : {minPnts, maxPnts})
    if (pnts) pnts->resize(dirs.size());

  bool mayBulge = false;
  if (surface->mayHaveConvexities(&mayBulge)) return ERR_FAILURE;
  if (!mayBulge) return ERR_SUCCESS;
  if (surface->surfaceType() == SURF_TYPE_SURFREV)
    return findInteriorExtremaInDirectionForSurfRev(this, &dirs, minPnts, maxPnts) ? ERR_FAILURE : ERR_SUCCESS;

  Envelope env;
  if (m_pSurf->getEnvelope(&env)) return A_FAIL(ERR_FAILURE, 5, "Face's envelope must be set.");
  if (env[1][0] - env[0][0] <= DOUBLE_EPS || env[1][1] - env[0][1] <= DOUBLE_EPS) {
    A_WARN(5, "Degenerate domain.");
    return ERR_SUCCESS;
  }
  double steps[2];
  bool isStraight[2] = {false, false};
  if (surface->getMeshStep(/*tolerance=*/1.0 / 12, /*maxAngle=*/PI, /*useTessGrid=*/true, /*flag=*/false, steps,
                           isStraight))
    return ERR_FAILURE;
  if (isStraight[0] || isStraight[1]) return ERR_SUCCESS;

  InteriorGrid grid(this, env, steps);
  if (grid.sample()) return ERR_FAILURE;
  for (int k = 0; k < dirs.size(); ++k) {
    bool found = false;
    if (grid.findExtrema(dirs[k], minPnts ? &(*minPnts)[k] : nullptr, maxPnts ? &(*maxPnts)[k] : nullptr, &found))
      return ERR_FAILURE;
    if (!found && DebugModes::UseEarlyReturnInFindInteriorExtremaInDirections.isSet()) return ERR_SUCCESS;
  }
  return ERR_SUCCESS;
}
