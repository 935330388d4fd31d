#include "intersection/surfaceSurface/DisallowedIntersections.h"

#include <optional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/Fitting.h"
#include "faceops/queries/FaceContainmentAnalyzer.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/SurfaceRefinement.h"
#include "surfaces/SharedSurface.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

static DebugModes::DebugMode const s_allowSelfIntersectingGeometry(
    "AllowSelfIntersectingGeometry", 5,
    "Allow self-intersecting geometry to be created. This debug mode should only be used to keep old regression tests "
    "running.");

namespace {

constexpr int CELLS_PER_ROW = 6;
constexpr int POINTS_PER_ROW = CELLS_PER_ROW + 1;
constexpr int NUM_CELLS = CELLS_PER_ROW * CELLS_PER_ROW;

void findCorners(int numPointsPerRow, int cellIdx, int (&corners)[4]) {
  int const row = cellIdx / (numPointsPerRow - 1), col = cellIdx % (numPointsPerRow - 1);
  int const first = row * numPointsPerRow + col;
  corners[0] = first;
  corners[1] = first + 1;
  corners[2] = first + numPointsPerRow;
  corners[3] = first + numPointsPerRow + 1;
}

bool isAnalytic(Surface const& surface) {
  SurfaceType const type = surface.surfaceType();
  return type >= SURF_TYPE_PLANE && type <= SURF_TYPE_SURFREV;
}

bool arePlanesApart(Surface const& surface1, Surface const& surface2, double tol) {
  if (surface1.surfaceType() != SURF_TYPE_PLANE || surface2.surfaceType() != SURF_TYPE_PLANE) return false;
  Plane const &plane1 = *surfaceCast<Plane>(&surface1), &plane2 = *surfaceCast<Plane>(&surface2);
  return planePlaneDist(plane1.getOrigin(), plane1.getNorm(), plane2.getOrigin(), plane2.getNorm()) > tol;
}

// What needs no search.
bool areKnownToBeApart(Surface const& surface1, Surface const& surface2, double tol, bool skipAnalyticPair) {
  bool const skipsAnalytic = skipAnalyticPair || &surface1 == &surface2;
  return (skipsAnalytic && isAnalytic(surface1) && isAnalytic(surface2)) || arePlanesApart(surface1, surface2, tol);
}

bool areNeighbours(int cell1, int cell2) {
  return std::abs(cell1 / CELLS_PER_ROW - cell2 / CELLS_PER_ROW) <= 1 &&
         std::abs(cell1 % CELLS_PER_ROW - cell2 % CELLS_PER_ROW) <= 1;
}

bool isBoundaryCell(int cell) {
  int const row = cell / CELLS_PER_ROW, col = cell % CELLS_PER_ROW;
  return row == 0 || row == CELLS_PER_ROW - 1 || col == 0 || col == CELLS_PER_ROW - 1;
}

// A surface under its grid of cells.
class GriddedSurface {
 public:
  explicit GriddedSurface(Surface const& surface) : m_surface(surface) {}

  Err init(double vertexEps) {
    if (m_surface.getEnvelope(&m_envelope)) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input face must have its envelope set.");
    }
    m_tolUV = std::max(DOUBLE_EPS, vertexEps / getSmallestScale());
    return makeCells();
  }

  Surface const* getSurface() const { return &m_surface; }
  FOSISGridCell const& getCell(int i) const { return m_cells[i]; }
  bool isInEnvelope(double const* uv) const { return m_envelope.pntInside(uv, DOUBLE_EPS); }

  bool isInCell(int i, double const* uv) const {
    return Envelope(m_cells[i].m_cornerUVs[0], m_cells[i].m_cornerUVs[3]).pntInside(uv, DOUBLE_EPS);
  }

  bool isNearBorder(double const* uv) const {
    for (int i : {0, 1}) {
      if (uv[i] - m_envelope[0][i] <= m_tolUV || m_envelope[1][i] - uv[i] <= m_tolUV) return true;
    }
    return false;
  }

 private:
  double getSmallestScale() const {
    UV center;
    (void)m_envelope.getCenter(center);  // it is set
    double form[2][2], scale = 1;
    if (computeFundamentalForms(&m_surface, center, form, /*second=*/nullptr)) {
      A_WARN(5, "computeFundamentalForms failed; proceeding using Euclidean metric.");
      form[0][0] = form[1][1] = 1;
      form[0][1] = form[1][0] = 0;
    }
    if (!getMinMaxSurfScaleAtPoint(form, &scale, /*largest=*/nullptr) && scale >= DOUBLE_EPS) return scale;
    return A_FAIL(1.0, 5, "Cannot obtain minimum scale factor; using a unit scale factor.");
  }

  Err makeCells() {
    double const *const low = m_envelope[0], *const high = m_envelope[1];
    double const steps[2] = {(high[0] - low[0]) / CELLS_PER_ROW, (high[1] - low[1]) / CELLS_PER_ROW};
    double uvs[POINTS_PER_ROW * POINTS_PER_ROW][2], xyzs[POINTS_PER_ROW * POINTS_PER_ROW][3];
    for (int i = 0; i < POINTS_PER_ROW * POINTS_PER_ROW; ++i) {
      uvs[i][0] = low[0] + i % POINTS_PER_ROW * steps[0];
      uvs[i][1] = low[1] + i / POINTS_PER_ROW * steps[1];
      m_surface.evaluate(uvs[i], xyzs[i]);
    }
    for (int i = 0; i < NUM_CELLS; ++i) {
      if (m_cells[i].set(POINTS_PER_ROW, uvs, xyzs, i)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Surface const& m_surface;
  Envelope m_envelope;
  double m_tolUV = 0;
  FOSISGridCell m_cells[NUM_CELLS];
};

// One of the two: a face, or a surface within its envelope.
struct Operand {
  Face const* face;  // null: the whole surface
  GriddedSurface* grid;
  FaceContainmentAnalyzer* analyzer;  // of the face
};

void warnOfContainment() {
  A_WARN(5, "Face containment check failed; a surface self-intersection may remain undetected.");
}

class IntersectionSearch {
 public:
  IntersectionSearch(Operand const& first, Operand const& second, double vertexEps)
      : m_operands{first, second}, m_vertexEps(vertexEps), m_isSelf(first.grid == second.grid) {}

  bool findsDisallowed() const {
    for (int i = 0; i < NUM_CELLS; ++i) {
      for (int j = m_isSelf ? i + 1 : 0; j < NUM_CELLS; ++j) {
        if (!(m_isSelf && areNeighbours(i, j)) && cellsMeet(i, j)) return true;
      }
    }
    return false;
  }

 private:
  bool cellsMeet(int i, int j) const {
    constexpr double MARGIN = 1.05;  // between a patch and the sphere through its corners
    GriddedSurface const &grid1 = *m_operands[0].grid, &grid2 = *m_operands[1].grid;
    FOSISGridCell const &cell1 = grid1.getCell(i), &cell2 = grid2.getCell(j);
    double const reach = MARGIN * cell1.m_radius + MARGIN * cell2.m_radius;
    if (vecDistSqr(cell1.m_center, cell2.m_center) > reach * reach) return false;

    UV uvs[2];
    if (refineSurfIntPoint(grid1.getSurface(), grid2.getSurface(), cell1.m_centerUV, cell2.m_centerUV, uvs[0], uvs[1]))
      return false;
    if (m_isSelf && vecDist2d(uvs[0], uvs[1]) < DOUBLE_EPS) return false;
    if (!grid1.isInCell(i, uvs[0]) || !grid2.isInCell(j, uvs[1])) return false;
    bool const mayTouch = isBoundaryCell(i) && isBoundaryCell(j);
    if (mayTouch && grid1.isNearBorder(uvs[0]) && grid2.isNearBorder(uvs[1])) return false;
    return isDisallowed(uvs);
  }

  bool isDisallowed(UV const (&uvs)[2]) const {
    PntWithinState states[2];
    for (int side : {0, 1}) states[side] = locate(m_operands[side], uvs[side]);
    if (!areDisallowed(states)) return false;
    double const tol = getToleranceAt(uvs);
    for (int side : {0, 1}) {
      Face const* const face = m_operands[side].face;
      if (!face || !face->isPntWithinFace(uvs[side], tol, &states[side])) continue;
      warnOfContainment();
      break;
    }
    return areDisallowed(states);
  }

  // Where one surface runs smoothly into the other, the search stops a hair beside the contact. From there the surfaces have
  // drifted apart by half the distance times the angle between them.
  double getToleranceAt(UV const (&uvs)[2]) const {
    XYZ pnts[2], normals[2], cross;
    for (int side : {0, 1})
      m_operands[side].grid->getSurface()->evaluate(uvs[side], pnts[side], nullptr, nullptr, normals[side]);
    vecCross(normals[0], normals[1], cross);
    return std::min(10 * m_vertexEps, m_vertexEps + 2 * vecDist(pnts[0], pnts[1]) / cross.length());
  }

  static PntWithinState locate(Operand const& operand, UV const& uv) {
    if (!operand.face) return operand.grid->isInEnvelope(uv) ? PNT_INSIDE : PNT_OUTSIDE;
    PntWithinState state = PNT_OUTSIDE;
    if (!operand.analyzer->containsPoint(uv, &state)) return state;
    warnOfContainment();
    return PNT_OUTSIDE;
  }

  // The point lies inside one and not outside the other.
  static bool areDisallowed(PntWithinState const (&states)[2]) {
    return (states[0] == PNT_INSIDE && states[1] != PNT_OUTSIDE) ||
           (states[1] == PNT_INSIDE && states[0] != PNT_OUTSIDE);
  }

  Operand const m_operands[2];
  double const m_vertexEps;
  bool const m_isSelf;
};

}

Err FOSISGridCell::set(int numPointsPerRow, double const (*uvs)[2], double const (*xyzs)[3], int cellIdx) {
  if (!xyzs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FOSISGridCell::set.");
  int corners[4];
  findCorners(numPointsPerRow, cellIdx, corners);
  UV centerUV;
  XYZ center;
  for (int i = 0; i < 4; ++i) {
    std::copy_n(uvs[corners[i]], 2, m_cornerUVs[i]);
    centerUV = centerUV + UV(uvs[corners[i]]);
    center = center + XYZ(xyzs[corners[i]]);
  }
  for (int i : {0, 1}) m_centerUV[i] = centerUV[i] * 0.25;
  vecScale(center, 0.25, m_center);
  double greatest = 0;
  for (int corner : corners) greatest = std::max(greatest, vecDistSqr(m_center, xyzs[corner]));
  if (greatest <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Degenerate grid cell.");
  m_radius = std::sqrt(greatest);
  return ERR_SUCCESS;
}

void dbgDrawGridCellCorners(int numPointsPerRow, double const (*xyzs)[3], int cellIdx) {
  int corners[4];
  findCorners(numPointsPerRow, cellIdx, corners);
  for (int corner : corners) dbgDrawPoint(xyzs[corner]);
}

Err facesOrSurfsHaveDisallowedIntersection(Face const* face1, Surface const* surface1, Face const* face2,
                                           Surface const* surface2, TessEpsCntrl const* tol, bool* hasDisallowedInt,
                                           bool const* skipAnalyticPair) {
  if (hasDisallowedInt) *hasDisallowedInt = false;
  if (s_allowSelfIntersectingGeometry.isSet()) return ERR_SUCCESS;
  char const* const invalidInput = "Invalid input for facesOrSurfsHaveDisallowedIntersection.";
  if (!face1 == !surface1 || !face2 == !surface2 || !tol || !hasDisallowedInt) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "%s", invalidInput);
  }
  Surface const* const surfaces[2] = {face1 ? face1->getSurface() : surface1, face2 ? face2->getSurface() : surface2};
  if (!surfaces[0] || !surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  bool const isSelf = surfaces[0] == surfaces[1];
  if (isSelf && face1 && face2 && face1 != face2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "%s", invalidInput);
  if (areKnownToBeApart(*surfaces[0], *surfaces[1], tol->getVertexEps(), skipAnalyticPair && *skipAnalyticPair)) {
    return ERR_SUCCESS;
  }
  for (Surface const* surface : surfaces) {
    if (surface->surfaceType() != SURF_TYPE_SHAREDSURFACE) continue;
    return A_FAIL(
        ERR_BAD_ARGUMENTS, 8,
        "facesOrSurfsHaveDisallowedIntersection should not be called in this way for a SharedSurf; call it once "
        "on the master surface instead.");
  }

  std::optional<FaceContainmentAnalyzer> analyzers[2];
  std::optional<GriddedSurface> grids[2];
  Operand operands[2];
  Face const* const faces[2] = {face1, face2};
  for (int side : {0, 1}) {
    int const analyzerIdx = face1 == face2 ? 0 : side, gridIdx = isSelf ? 0 : side;
    if (faces[side] && !analyzers[analyzerIdx]) analyzers[analyzerIdx].emplace(faces[side], *tol);
    if (!grids[gridIdx]) {
      grids[gridIdx].emplace(*surfaces[side]);
      if (Err const err = grids[gridIdx]->init(tol->getVertexEps())) return err;
    }
    operands[side] = {faces[side], &*grids[gridIdx], faces[side] ? &*analyzers[analyzerIdx] : nullptr};
  }
  *hasDisallowedInt = IntersectionSearch(operands[0], operands[1], tol->getVertexEps()).findsDisallowed();
  return ERR_SUCCESS;
}
