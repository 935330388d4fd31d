// Loops are made continuous in the parameter plane.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/PeriodicityGaps.h"
#include "geomops/shells/GapEdgeChooser.h"
#include "geomops/shells/SplitPeriodicFace.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

// The rest may be up to that share of a period.
Err countPeriods(double shift, double period, double largestRest, int* count) {
  double const ratio = shift / period;
  *count = static_cast<int>(std::round(ratio));
  if (!(std::fabs(ratio - *count) <= largestRest)) return A_FAIL(ERR_FAILURE, 5, "Non-periodic gap between edges.");
  return ERR_SUCCESS;
}

// Two consecutive edges of a loop.
struct Junction {
  Edge const* first;
  Edge* second;
  int firstSide, secondSide;
  UV end, start;  // of the first and of the second
};

class GapFixer {
 public:
  GapFixer(Geometry* geom, Face* face, bool allowSplitting, GapEdgeChooser const* chooser)
      : m_geom(geom),
        m_face(face),
        m_surface(face->getSurface()),
        m_tolerances(geom->getTessEpsCntrl()),
        m_allowSplitting(allowSplitting),
        m_chooser(chooser),
        m_hasManyLoops(face->getFirstLoop()->nextLoop() != nullptr) {
    for (int k : {0, 1}) m_isCyclic[k] = m_surface->isParamCyclic(k, &m_periods[k]);
  }

  bool isNeeded() const { return m_isCyclic[0] || m_isCyclic[1]; }

  Err fixLoop(EdgeLoop* loop) {
    for (int k : {0, 1}) {
      if (m_isCyclic[k] && !(m_periods[k] > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Invalid period.");
    }
    Edge* const gapEdge = chooseGapEdge(loop);
    if (!gapEdge) return A_FAIL(ERR_FAILURE, 5, "Empty EdgeLoop.");
    if (gapEdge->next(m_face) == gapEdge) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Closed edge in input to fixSingleSimpleFacePeriodicityGaps.");
    }
    bool isHandled = true;
    if (Err const err = closeJunctions(gapEdge, &isHandled)) return err;
    return isHandled ? closeGapEdge(gapEdge) : ERR_SUCCESS;
  }

 private:
  Edge* chooseGapEdge(EdgeLoop* loop) const {
    Edge* chosen = nullptr;
    if (m_chooser && m_chooser->chooseGapEdgeForEdgeLoop(loop, &chosen)) {
      A_WARN(8, "Caller's chooseGapEdgeForEdgeLoop function failed; using default gap edge.");
      chosen = nullptr;
    }
    return chosen ? chosen : loop->first();
  }

  // From the edge behind the gap edge around to the gap edge, each edge follows the one before it.
  Err closeJunctions(Edge* gapEdge, bool* isHandled) {
    int const maxJunctions = m_geom->allEdgeCount();
    int numHandled = 0;
    for (Edge* edge = gapEdge->next(m_face); edge != gapEdge; ++numHandled) {
      if (numHandled >= maxJunctions)
        return A_FAIL(ERR_FAILURE, 5, "Probable infinite program loop in fixSingleSimpleFacePeriodicityGaps.");
      Edge* const next = edge ? edge->next(m_face) : nullptr;
      if (!next) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      if (Err const err = closeJunction(edge, next, isHandled)) return err;
      if (!*isHandled) return ERR_SUCCESS;
      edge = next;
    }
    return ERR_SUCCESS;
  }

  Err closeJunction(Edge* first, Edge* second, bool* isHandled) {
    bool isSingular = false;
    bool const meet = twoEdgesMeetOnFace(first, second, m_face, m_tolerances, GVW_SILENT, &isSingular);
    if (meet && !isSingular) return ERR_SUCCESS;

    Junction junction = {first, second, first->getSide(m_face), second->getSide(m_face), UV(), UV()};
    if (junction.firstSide < 0 || junction.secondSide < 0) return A_FAIL(ERR_FAILURE, 5, "Topological inconsistency.");
    first->getEndUV(junction.firstSide, 1, junction.end);
    second->getEndUV(junction.secondSide, 0, junction.start);

    int numPeriods[2] = {0, 0};
    if (isSingular) {
      if (Err const err = getNumPeriodsInGapAtSingularPoint(junction, numPeriods)) return err;
    } else {
      // Edges that meet in space may have been rounded.
      XYZ end, start;
      m_surface->evaluate(junction.end, end);
      m_surface->evaluate(junction.start, start);
      double const largestRest = vecDist(end, start) <= m_tolerances.getVertexEps() ? 0.5 : DOUBLE_EPS;
      for (int k : {0, 1}) {
        if (!m_isCyclic[k]) continue;
        if (m_surface->surfaceType() != SURF_TYPE_CONESURF) {
          A_WARN(5, "fixSingleSimpleFacePeriodicityGaps currently handles only planes and cones.");
          *isHandled = false;
          return ERR_SUCCESS;
        }
        if (countPeriods(junction.end[k] - junction.start[k], m_periods[k], largestRest, &numPeriods[k]))
          return ERR_FAILURE;
      }
    }
    for (int k : {0, 1}) {
      if (numPeriods[k] == 0) continue;
      if (m_hasManyLoops) return ERR_FAILURE;
      shiftEdgeOnFace(second, junction.secondSide, k, numPeriods[k] * m_periods[k]);
    }
    return ERR_SUCCESS;
  }

  // At an apex the free coordinate jumps where the loop turns. The face lies to the left of the loop, which tells into which
  // of the two neighbouring periods the second edge belongs.
  Err getNumPeriodsInGapAtSingularPoint(Junction const& junction, int* numPeriods) const {
    double atEnd[2][3], atStart[2][3];
    XYZ pnt;
    m_surface->evaluate(junction.end, pnt, atEnd);
    m_surface->evaluate(junction.start, pnt, atStart);
    int const free = vecIsNull(atEnd[0]) ? 0 : 1, fixed = 1 - free;
    if (!vecIsNull(atEnd[free]) || !vecIsNull(atStart[free]) || vecIsNull(atEnd[fixed]) || vecIsNull(atStart[fixed])) {
      return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
    }
    if (!m_isCyclic[free]) return ERR_SUCCESS;

    double const speed = std::fmax(vecLength(atEnd[fixed]), vecLength(atStart[fixed]));
    if (std::fabs(junction.start[fixed] - junction.end[fixed]) > m_tolerances.getVertexEps() / speed) {
      return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
    }

    double leaveFirst, leaveSecond;
    if (Err const err = findLeavingSense(*junction.first, 1, atEnd[fixed], &leaveFirst)) return err;
    if (Err const err = findLeavingSense(*junction.second, 0, atStart[fixed], &leaveSecond)) return err;
    if ((leaveFirst > 0) != (leaveSecond > 0)) return A_FAIL(ERR_FAILURE, 5, "Singularity is too complex.");

    double const turn = isFaceAgainstParameters(m_face) == (leaveFirst > 0) ? -1 : 1;
    double const period = m_periods[free], start = junction.start[free];
    double const shifted = putInRange(start, junction.end[free] + turn * period / 2, period);
    return countPeriods(shifted - start, period, DOUBLE_EPS, &numPeriods[free]);
  }

  // Positive when the edge leaves its end in the loop (0 or 1) along the surface's derivative there.
  Err findLeavingSense(Edge const& edge, int end, double const* surfaceDeriv, double* sense) const {
    XYZ d1, d2;
    if (edge.evalxyz(end, m_face, nullptr, d1, d2)) return ERR_FAILURE;
    *sense = vecDot(end == 0 ? d1 : -d1, surfaceDeriv);
    if (std::fabs(*sense) >= DOUBLE_EPS) return ERR_SUCCESS;
    *sense = vecDot(d2, surfaceDeriv);
    if (std::fabs(*sense) > DOUBLE_EPS) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "Edge is too singular for analysis.");
  }

  Err closeGapEdge(Edge* gapEdge) {
    Edge const* const next = gapEdge->next(m_face);
    if (!gapEdge->prev(m_face) || !next) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (twoEdgesMeetOnFace(gapEdge, next, m_face, m_tolerances, GVW_SILENT)) return ERR_SUCCESS;
    if (m_hasManyLoops || !m_allowSplitting) return ERR_FAILURE;
    return splitPeriodicFace(m_geom, m_face, gapEdge);
  }

  Geometry* m_geom;
  Face* m_face;
  Surface const* m_surface;
  TessEpsCntrl const& m_tolerances;
  bool m_allowSplitting;
  GapEdgeChooser const* m_chooser;
  bool m_hasManyLoops;
  bool m_isCyclic[2];
  double m_periods[2] = {0, 0};
};

}

Err fixAllPeriodicityGaps(Geometry* geom, bool allowSplitting, GapEdgeChooser const* chooser) {
  if (!geom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for fixAllPeriodicityGaps.");
  Arr<Face*> faces;  // without those that splitting adds
  for (ActiveFaceIter it(geom); !it.isDone(); it.increment()) faces.append(it.data());
  for (Face* face : faces) {
    if (Err const err = fixSingleFacePeriodicityGaps(geom, face, allowSplitting, chooser)) return err;
  }
  return ERR_SUCCESS;
}

Err fixSingleFacePeriodicityGaps(Geometry* geom, Face* face, bool allowSplitting, GapEdgeChooser const* chooser) {
  if (!geom || !face || !face->getFirstLoop()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for fixSingleFacePeriodicityGaps.");
  }
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "Null surface.");
  if (surface->surfaceType() == SURF_TYPE_PLANE) return ERR_SUCCESS;
  GapFixer fixer(geom, face, allowSplitting, chooser);
  if (!fixer.isNeeded()) return ERR_SUCCESS;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (Err const err = fixer.fixLoop(loop)) return err;
  }
  return ERR_SUCCESS;
}
