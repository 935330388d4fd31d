// The directions in which edges leave their points, in the parameters of both faces.
//
// The stored run follows the intersection of the two surfaces only as well as its points do, and so its derivative is a
// coarse direction. The surfaces know the accurate one.

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

namespace {

constexpr double MIN_ALIGNMENT = 0.9659258262890683;  // the cosine of 15 degrees
constexpr int NOT_FIXED = -1;

// An edge at one of its points, where its direction is a coarse one at first.
class DirectionRefiner {
 public:
  DirectionRefiner(Edge const& edge, Surface const* surface0, Surface const* surface1, EdgePntVec* pntVec)
      : m_edge(edge), m_surfaces{surface0, surface1}, m_pnt(pntVec->m_pnt), m_dir(pntVec->m_dir) {
    for (int side : {0, 1}) {
      bool const isIsoline = edgeIsIsoparametric(&edge, side, &m_fixed[side], /*isoValue=*/nullptr, DOUBLE_EPS);
      if (!isIsoline) m_fixed[side] = NOT_FIXED;
    }
  }

  // A failure leaves the coarse direction in place.
  Err refine(bool requireAlignment) {
    if (m_fixed[0] != NOT_FIXED || m_fixed[1] != NOT_FIXED) {
      Err const err = followIsoline();
      if (err != ERR_NONE_FOUND) return err;
    }
    return followCrossing(requireAlignment);
  }

 private:
  // ERR_NONE_FOUND: the isoline doesn't tell the direction here.
  Err followIsoline() {
    int const side = m_fixed[0] == NOT_FIXED || (m_fixed[1] != NOT_FIXED && isChordOfArc()) ? 1 : 0, other = 1 - side;
    EdgePnt dir;
    XYZ tangent;
    if (evalIsoline(side, dir[side], tangent)) return ERR_FAILURE;
    double const length = tangent.length();
    if (length < DOUBLE_EPS) return ERR_NONE_FOUND;
    if (m_surfaces[other]->projectVec(m_pnt[other], tangent, dir[other])) {
      if (m_fixed[other] == NOT_FIXED) return ERR_NONE_FOUND;
      if (evalIsoline(other, dir[other], tangent)) return ERR_FAILURE;
      double const otherLength = tangent.length();
      if (otherLength < DOUBLE_EPS) return ERR_NONE_FOUND;
      vecScale2d(dir[other], length / otherLength, dir[other]);
    }
    for (int i : {0, 1}) vecScale2d(dir[i], 1 / length, m_dir[i]);
    return ERR_SUCCESS;
  }

  // Between two points a plane has only the chord of an arc, and a round surface the way along it.
  bool isChordOfArc() const {
    return m_edge.numPnts() == 2 && m_surfaces[0]->surfaceType() == SURF_TYPE_PLANE &&
           m_surfaces[1]->surfaceType() != SURF_TYPE_PLANE;
  }

  // Along the isoline as the edge travels it from its first to its last point.
  Err evalIsoline(int side, double* uvDir, double* tangent) const {
    int const fixed = m_fixed[side], free = 1 - fixed;
    double const travel = m_edge.m_last[side][free] - m_edge.m_first[side][free];
    uvDir[fixed] = 0;
    uvDir[free] = std::abs(travel) < DOUBLE_EPS ? 0 : travel;
    return m_surfaces[side]->evaluateVec(m_pnt[side], uvDir, tangent);
  }

  // Takes the direction of the surfaces' intersection that comes nearest to the coarse one.
  Err followCrossing(bool requireAlignment) {
    Arr<EdgePntVec> candidates;
    if (findSurfIntDirs(m_surfaces[0], m_pnt[0], m_surfaces[1], m_pnt[1], &candidates)) return ERR_FAILURE;
    EdgePntVec* choice = nullptr;
    int const reference = chooseReferenceSide();
    for (int side : {reference, 1 - reference}) {
      double metric[2][2];
      if (vecLength2d(m_dir[side]) <= DOUBLE_EPS) continue;
      if (computeFundamentalForms(m_surfaces[side], m_pnt[side], metric, /*second=*/nullptr)) continue;
      if (choice) {
        matchLength(side, metric, choice->m_dir[side]);
        break;
      }
      choice = findBestAligned(candidates, side, metric, requireAlignment);
    }
    if (!choice) return ERR_FAILURE;
    m_dir = choice->m_dir;
    return ERR_SUCCESS;
  }

  // On a singular surface directions can't be compared, and on an isoline they are accurate.
  int chooseReferenceSide() const {
    bool const isSingular[2] = {m_surfaces[0]->isSingularPoint(m_pnt[0]), m_surfaces[1]->isSingularPoint(m_pnt[1])};
    if (isSingular[0] && isSingular[1]) {
      A_WARN(5, "Edge point is singular for both faces: result may be incorrect.");
    }
    if (isSingular[0] || isSingular[1]) return isSingular[1] ? 0 : 1;
    return m_fixed[1] != NOT_FIXED && m_fixed[0] == NOT_FIXED ? 1 : 0;
  }

  EdgePntVec* findBestAligned(Arr<EdgePntVec>& candidates, int side, double const (*metric)[2],
                              bool requireAlignment) const {
    double const* const coarse = m_dir[side];
    double const coarseSquare = vecDotInMetric(coarse, coarse, metric);
    double best = requireAlignment ? MIN_ALIGNMENT - DOUBLE_EPS : -UNSET_DOUBLE;
    EdgePntVec* choice = nullptr;
    for (EdgePntVec& candidate : candidates) {
      matchLength(side, metric, candidate.m_dir[side]);
      double const product = vecDotInMetric(candidate.m_dir[side], coarse, metric);
      double const alignment = std::abs(product) / (coarseSquare + DOUBLE_EPS);
      if (!(alignment > best)) continue;
      best = alignment;
      choice = &candidate;
      if (product < 0) candidate.reverseDir();
    }
    return choice;
  }

  // Gives a direction the length in space that the coarse one has on that side.
  void matchLength(int side, double const (*metric)[2], double* uvDir) const {
    double const square = vecDotInMetric(uvDir, uvDir, metric);
    double const wanted = vecDotInMetric(m_dir[side], m_dir[side], metric);
    vecScale2d(uvDir, guardedSqrt(std::abs(wanted / (square + DOUBLE_EPS))), uvDir);
  }

  Edge const& m_edge;
  Surface const* m_surfaces[2];
  EdgePnt const& m_pnt;
  EdgePnt& m_dir;
  int m_fixed[2];  // the coordinate that stays the same along the edge
};

}

Err Edge::evalRefinedUVDirs(double t, EdgePnt const& pnt, EdgePntVec* out, bool keepChordDir) const {
  return computeRefinedUVDirs(t, pnt, out, keepChordDir, /*requireAlignment=*/true);
}

Err Edge::computeRefinedUVDirs(double t, EdgePnt const& pnt, EdgePntVec* out, bool keepChordDir,
                               bool requireAlignment) const {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::evalRefinedUVDirs.");
  out->m_pnt = pnt;
  out->m_dir = {};
  if (evalUV(t, /*pnt=*/nullptr, &out->m_dir)) return ERR_FAILURE;
  if (keepChordDir && numPnts() == 2) return ERR_SUCCESS;
  Surface const* const surface0 = m_face[0] ? getFace(0)->getSurface() : nullptr;
  Surface const* const surface1 = m_face[1] ? getFace(1)->getSurface() : nullptr;
  if (!surface0 || !surface1) return ERR_FAILURE;
  return DirectionRefiner(*this, surface0, surface1, out).refine(requireAlignment);
}
