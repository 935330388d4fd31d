// Where a line meets a surface. Free-form surfaces are searched from their grid: seen along the line, each cell of the
// grid is two triangles, and those that the line passes near start a Newton iteration.
#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "surfaces/TessGrid.h"

static char const A_SOURCE[] = "Surface";

namespace {

// Journals may switch off the usual refinement, so that the backup is exercised.
class SkipRefineSurfCrvIntInIntWithLineDirective : public JournalDataBool {
 public:
  static JournalData* create() {
    getCurrent().reset(new SkipRefineSurfCrvIntInIntWithLineDirective);
    return getCurrent().get();
  }
  static bool isSet() { return getCurrent() && getCurrent()->m_value; }

 private:
  static Owner<SkipRefineSurfCrvIntInIntWithLineDirective>& getCurrent() {
    static Owner<SkipRefineSurfCrvIntInIntWithLineDirective> current;
    return current;
  }
};
JournalDataClass const s_skipRefineDirective("SkipRefineSurfCrvIntInIntWithLine", "0.0u", true, true, true,
                                             SkipRefineSurfCrvIntInIntWithLineDirective::create);

class IntersectSurfWithLineByNewtonSolver : public NewtonSolver {
 public:
  IntersectSurfWithLineByNewtonSolver(Surface const* surface, GLine const* line)
      : NewtonSolver(3, 3, 10, 2), m_surface(surface), m_line(line), m_dir(line->getVec()) {}

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    double const uv[2] = {x[0], x[1]};
    double P[3], L[3];
    if (values || scale) {
      m_surface->evaluate(uv, P, m_D1);
      m_line->evaluate(false, x[2], L);
    }
    if (values) vecSub(P, L, values->data());
    if (jacobian)
      for (int i = 0; i < 3; ++i) {
        (*jacobian)[i][0] = m_D1[0][i];
        (*jacobian)[i][1] = m_D1[1][i];
        (*jacobian)[i][2] = -m_dir[i];
      }
    if (scale) *scale = maxScaledCoordinateOfVectors(P, L, 3);
    return ERR_SUCCESS;
  }

 private:
  Surface const* m_surface;
  GLine const* m_line;
  XYZ m_dir;
  double m_D1[2][3] = {};
};

Err refineByNewton(Surface const& surface, GLine const& line, double const* startUV, double startParam, double* uv,
                   double* param, double* pnt) {
  IntersectSurfWithLineByNewtonSolver solver(&surface, &line);
  Arr<double> x(3);
  x[0] = startUV[0];
  x[1] = startUV[1];
  x[2] = startParam;
  if (Err const err = solver.solve(x, &x)) return err;
  uv[0] = x[0];
  uv[1] = x[1];
  *param = x[2];
  surface.evaluate(uv, pnt);
  return ERR_SUCCESS;
}

// A grid point as the line sees it: coordinates across it, with the line at (0, 0), and the parameter along it.
struct ProjectedPnt {
  double across[2];
  double along;
};

struct ProjectedTriangle {
  ProjectedPnt pnts[3];

  double getMeanParam() const { return (pnts[0].along + pnts[1].along + pnts[2].along) / 3; }
};

// Whether all points lie to one side of the line, farther off than the margin.
template <int N>
bool missesLine(ProjectedPnt const (&pnts)[N], double margin) {
  for (int i = 0; i < 2; ++i) {
    double lo = pnts[0].across[i], hi = lo;
    for (ProjectedPnt const& pnt : pnts) {
      lo = std::min(lo, pnt.across[i]);
      hi = std::max(hi, pnt.across[i]);
    }
    if (hi < -margin || lo > margin) return true;
  }
  return false;
}

// How far the trace at the origin lies to the left of an edge, in five classes: clearly right (-2), right, on, left,
// clearly left (2).
int classifyEdge(double cross, double length, double margin) {
  if (cross < -length * margin) return -2;
  if (cross < -length * DOUBLE_EPS) return -1;
  if (cross < length * DOUBLE_EPS) return 0;
  return cross < length * margin ? 1 : 2;
}

bool lineIsNearTriangle(ProjectedTriangle const& triangle, double const* range, double margin) {
  ProjectedPnt const(&V)[3] = triangle.pnts;
  if (missesLine(V, margin)) return false;
  if (range && (std::max({V[0].along, V[1].along, V[2].along}) < range[0] - margin ||
                std::min({V[0].along, V[1].along, V[2].along}) > range[1] + margin))
    return false;

  bool clearlyLeft = false, clearlyRight = false, passesCandidate = false;
  for (int i = 0; i < 3; ++i) {
    double edge[2], toTrace[2];
    vecSub2d(V[(i + 1) % 3].across, V[i].across, edge);
    vecScale2d(V[i].across, -1, toTrace);
    double const length = vecLength2d(edge);
    int const side = classifyEdge(vecCross2d(toTrace, edge), length, margin);
    clearlyLeft |= side == 2;
    clearlyRight |= side == -2;
    double const foot = vecDot2d(toTrace, edge);
    passesCandidate |= std::abs(side) < 2 && foot > -length * margin && foot < (1 + margin) * length;
  }
  return !clearlyLeft || !clearlyRight || passesCandidate;
}

// The point of a segment nearest to the origin: its squared distance, and its place as a fraction.
double findNearestOnSegment(double const* a, double const* b, double* fraction) {
  double edge[2];
  vecSub2d(b, a, edge);
  double const lengthSqr = vecLength2dSqr(edge);
  *fraction = lengthSqr > 0 ? std::clamp(-vecDot2d(a, edge) / lengthSqr, 0.0, 1.0) : 0;
  double nearest[2];
  vecLinCom2d(1, a, *fraction, edge, nearest);
  return vecLength2dSqr(nearest);
}

class GridLineSearch {
 public:
  GridLineSearch(Surface const& surface, Owner<TessGrid> const& grid, GLine const& line, bool withinLine,
                 bool normalize, Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts)
      : m_surface(surface),
        m_grid(grid),
        m_line(line),
        m_withinLine(withinLine),
        m_hits(surface, line, withinLine, normalize, uvs, params, pnts) {}

  Err run(bool* found) {
    if (Err const err = prepare()) return err;
    if (mayMeetWithin()) search();
    *found = m_hits.getResult() == CSR_POINTS;
    return ERR_SUCCESS;
  }

 private:
  struct Candidate {
    double distSqr = UNSET_DOUBLE;
    double uv[2] = {0, 0};
    double param = 0;
  };
  struct Corner {
    int i, j;
  };

  Err prepare() {
    TessEpsCntrl const tols;
    m_vertexEps = tols.getVertexEps();
    m_margin = 2 * tols.getTessTol() + 2 * m_vertexEps;
    if (!m_surface.initTessGrid(tols.getTessTol(), false, &m_numU, &m_numV))
      return A_FAIL(ERR_FAILURE, 5, "initTessGrid failed in Surface::intersectWithLine.");
    if (m_numU < 2 || m_numV < 2) return A_FAIL(ERR_FAILURE, 5, "Invalid number of tessellation points.");
    (void)m_surface.getWorkingCorners(m_corners);
    widenBox();
    m_origin = XYZ(m_line.getOrigin());
    m_dir = XYZ(m_line.getVec());
    m_across[0] = getOrientedOrthoVecFrom(m_dir);
    vecCross(m_dir, m_across[0], m_across[1]);
    if (m_withinLine && m_line.isBound()) m_line.getEndParams(m_lineRange);
    return ERR_SUCCESS;
  }

  // Crossings up to the vertex tolerance outside the surface count.
  void widenBox() {
    double const centre[2] = {(m_corners[0][0] + m_corners[1][0]) / 2, (m_corners[0][1] + m_corners[1][1]) / 2};
    double D1[2][3];
    m_surface.evaluate(centre, nullptr, D1);
    double const lengths[2] = {vecLength(D1[0]), vecLength(D1[1])};
    m_box.set(m_corners);
    if (lengths[0] < DOUBLE_EPS || lengths[1] < DOUBLE_EPS) {
      m_overhang = INFINITY;
      A_WARN(5, "Singularity at interior of Hermite surface (this is not a failure).");
      (void)m_box.inflate(1.05);
      return;
    }
    double box[2][2];
    for (int i = 0; i < 2; ++i) {
      box[0][i] = m_corners[0][i] - m_vertexEps / lengths[i];
      box[1][i] = m_corners[1][i] + m_vertexEps / lengths[i];
    }
    m_box.set(box);
    m_overhang = m_vertexEps;
  }

  // Most chords of a long edge pass far off.
  bool mayMeetWithin() const {
    if (!m_withinLine || !m_line.isBound()) return true;
    XYZ ends[2];
    m_line.getEnds(ends[0], ends[1]);
    Outline box;
    for (XYZ const& end : ends) box.addPoint(end);
    box.addMargin(m_overhang);
    return m_grid->mayReach(box);
  }

  void search() {
    projectColumn(0, &m_column);
    for (int i = 0; i + 1 < m_numU; ++i) {
      projectColumn(i + 1, &m_nextColumn);
      for (int j = 0; j + 1 < m_numV; ++j) examineCell(i, j);
      m_column.swap(m_nextColumn);
    }
    if (m_foundParams.empty() && m_nearMiss.distSqr < UNSET_DOUBLE) refineNearMiss();
  }

  void projectColumn(int i, Arr<ProjectedPnt>* column) const {
    column->resize(m_numV);
    for (int j = 0; j < m_numV; ++j) {
      double pnt[3];
      (void)m_surface.getTessGridPnt(i, j, pnt);
      vecSub(pnt, m_origin, pnt);
      (*column)[j] = {{vecDot(m_across[0], pnt), vecDot(m_across[1], pnt)}, vecDot(m_dir, pnt)};
    }
  }

  void examineCell(int i, int j) {
    // Two triangles share the diagonal between the first two corners. Their other sides may be the grid's border.
    Corner const corners[4] = {{i + 1, j}, {i, j + 1}, {i, j}, {i + 1, j + 1}};
    ProjectedPnt const pnts[4] = {m_nextColumn[j], m_column[j + 1], m_column[j], m_nextColumn[j + 1]};
    bool const lowerBorder[2] = {j == 0, i == 0};
    bool const upperBorder[2] = {i == m_numU - 2, j == m_numV - 2};
    bool const isInner = !lowerBorder[0] && !lowerBorder[1] && !upperBorder[0] && !upperBorder[1];
    if (isInner && missesLine(pnts, m_margin)) return;
    examineTriangle({{pnts[0], pnts[1], pnts[2]}}, {corners[0], corners[1], corners[2]}, lowerBorder, i, j);
    examineTriangle({{pnts[0], pnts[1], pnts[3]}}, {corners[0], corners[1], corners[3]}, upperBorder, i, j);
  }

  void examineTriangle(ProjectedTriangle const& triangle, Corner const (&corners)[3], bool const (&isBorder)[2], int i,
                       int j) {
    bool passed = lineIsNearTriangle(triangle, m_withinLine && m_line.isBound() ? m_lineRange : nullptr, m_margin);
    if (!passed && (isBorder[0] || isBorder[1])) {
      passed = isTraceOnEdge(triangle);
      if (!passed && m_foundParams.empty()) measureBorder(triangle, corners, isBorder);
    }
    if (!passed) return;
    double uv[2];
    getGridUV(i + 0.5, j + 0.5, uv);
    refine(uv, triangle.getMeanParam(), false);
  }

  // The grid may have been made for a larger envelope.
  void getGridUV(double i, double j, double* uv) const {
    double const fractions[2] = {i / (m_numU - 1), j / (m_numV - 1)};
    double const(*const box)[2] = m_grid->m_box;
    for (int k = 0; k < 2; ++k) uv[k] = box[0][k] + fractions[k] * (box[1][k] - box[0][k]);
  }

  bool isTraceOnEdge(ProjectedTriangle const& triangle) const {
    for (int k = 0; k < 3; ++k) {
      double fraction;
      if (findNearestOnSegment(triangle.pnts[k].across, triangle.pnts[(k + 1) % 3].across, &fraction) <=
          m_vertexEps * m_vertexEps)
        return true;
    }
    return false;
  }

  void measureBorder(ProjectedTriangle const& triangle, Corner const (&corners)[3], bool const (&isBorder)[2]) {
    for (int k = 0; k < 2; ++k) {
      if (!isBorder[k]) continue;
      double f;
      double const distSqr = findNearestOnSegment(triangle.pnts[2].across, triangle.pnts[k].across, &f);
      if (distSqr >= m_nearMiss.distSqr - DOUBLE_EPS) continue;
      m_nearMiss.distSqr = distSqr;
      m_nearMiss.param = triangle.getMeanParam();
      getGridUV(corners[2].i + f * (corners[k].i - corners[2].i), corners[2].j + f * (corners[k].j - corners[2].j),
                m_nearMiss.uv);
    }
  }

  void refineNearMiss() { refine(m_nearMiss.uv, m_nearMiss.param, true); }

  void refine(double const* startUV, double startParam, bool isNearMiss) {
    double uv[2] = {startUV[0], startUV[1]};
    double param = startParam;
    XYZ pnt;
    bool const skip = SkipRefineSurfCrvIntInIntWithLineDirective::isSet();
    if (skip || refineSurfCurveIntersection(&m_surface, &m_line, uv, &param, &pnt)) {
      warnOfBackup(isNearMiss);
      if (refineByNewton(m_surface, m_line, startUV, startParam, uv, &param, pnt)) {
        A_WARN(5,
               "intersectSurfWithLineByNewton failed as a backup for refineSurfCurveIntersection in "
               "Surface::intersectWithLine. This may be due to numerical instabilities stemming from a very "
               "non-uniform surface parameterization.");
        return;
      }
    }
    accept(uv, param, pnt);
  }

  static void warnOfBackup(bool isNearMiss) {
    if (isNearMiss)
      A_WARN(5,
             "refineSurfCurveIntersection failed in Surface::intersectWithLine; trying the less robust "
             "intersectSurfWithLineByNewton as a backup.");
    else
      A_WARN(5,
             "refineSurfCurveIntersection failed or was skipped in Surface::intersectWithLine; trying the less robust "
             "intersectSurfWithLineByNewton as a backup.");
  }

  void accept(double const* uv, double param, XYZ const& pnt) {
    if (!m_box.pntInside(uv, DOUBLE_EPS)) return;
    for (double const other : m_foundParams)
      if (std::abs(other - param) <= DOUBLE_EPS) return;
    m_foundParams.append(param);
    if (m_withinLine && !m_line.isParamWithin(param)) return;
    double adjusted[2];
    m_surface.adjustUVForPeriodicities(uv, adjusted);
    m_hits.add(param, pnt, adjusted);
  }

  Surface const& m_surface;
  Owner<TessGrid> const& m_grid;  // made by the search, unless it is there
  GLine const& m_line;
  bool m_withinLine;
  SurfaceCurveHits m_hits;

  int m_numU = 0, m_numV = 0;
  double m_vertexEps = 0, m_margin = 0;
  double m_corners[2][2] = {};
  Envelope m_box;
  double m_overhang = 0;  // how far outside the surface crossings count
  XYZ m_origin, m_dir, m_across[2];
  double m_lineRange[2] = {0, 0};

  Arr<ProjectedPnt> m_column, m_nextColumn;  // of the grid, on both sides of the cells that are examined
  Arr<double> m_foundParams;                 // raw, also of crossings outside the line
  Candidate m_nearMiss;
};

}

Err Surface::intersectWithLine(GLine const* line, bool withinLine, bool normalize, bool* found, Arr<double[2]>* uvs,
                               Arr<double>* params, Arr<double[3]>* pnts) const {
  if (found) *found = false;
  if (uvs) uvs->clear();
  if (params) params->clear();
  if (pnts) pnts->clear();
  if (!line || !found) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::intersectWithLine.");
  if (surfaceType() != SURF_TYPE_HERMITESURF && surfaceType() != SURF_TYPE_OFFSETSURF) {
    Arr<double> ownParams;
    Arr<double>* const given = params ? params : &ownParams;
    Err err = ERR_SUCCESS;
    intersectSurfWithCurve(this, line, withinLine, normalize, uvs, given, pnts, &err, nullptr);
    if (!err) *found = !given->empty();
    return err;
  }
  GridLineSearch search(*this, m_tessGrid, *line, withinLine, normalize, uvs, params, pnts);
  Err const err = search.run(found);
  if (!shouldKeepTessGrid()) releaseTessGrid();
  return err;
}

Err Surface::intersectSurfWithLineByNewton(GLine const* line, double const* startUV, double startParam, double* uv,
                                           double* param, double* pnt) const {
  return refineByNewton(*this, *line, startUV, startParam, uv, param, pnt);
}
