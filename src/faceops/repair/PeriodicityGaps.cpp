/*
 * Closes jumps of whole periods between neighbouring edges on a surface that is cyclic in u or v.
 * correctEdgesForPeriodicity walks the loops once for each cyclic coordinate, has
 * existsPeriodicityGap measure the jump from the edge before, and moves the present edge by it.
 * Because the edge before has already been moved, a correction carries on along the loop.
 */
#include "faceops/repair/PeriodicityGaps.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// Rounding can put the ratio on either side of a whole number: just above 2 the fraction is near
// 0, just below 2 it is near 1. Both count.
bool isMultiple(double length, double period) {
  double const ratio = length / period, fraction = ratio - std::floor(ratio);
  return fraction <= DOUBLE_EPS || fraction >= 1 - DOUBLE_EPS;
}

}

void shiftEdgeOnFace(Edge* edge, int side, int coordinate, double shift) {
  edge->notifyWatcherBeforeChange();
  for (int i = 0; i < edge->numPnts(); ++i) edge->getPnt(i)[side][coordinate] += shift;
}

Err existsPeriodicityGap(Edge const* first, Edge const* second, Face const* face, int coordinate, double period,
                         bool* exists, double* gap) {
  if (exists) *exists = false;
  if (gap) *gap = 0;
  // The negated comparison also refuses a period that is NaN.
  if (!first || !second || !face || !exists || (coordinate != 0 && coordinate != 1) || !(period > DOUBLE_EPS) ||
      !face->getSurface() || first->next(face) != second) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input for existsPeriodicityGap.");
  }
  int const firstSide = first->getSide(face), secondSide = second->getSide(face);
  if (firstSide < 0 || secondSide < 0) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input for existsPeriodicityGap.");
  }
  if (first->numPnts() < 2 || second->numPnts() < 2) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "An edge has fewer than two EdgePnts.");
  }

  double end[2], start[2];
  first->getEndUV(firstSide, 1, end);
  second->getEndUV(secondSide, 0, start);
  if (face->getSurface()->isSingularPoint(end)) return ERR_SUCCESS;
  double const jump = end[coordinate] - start[coordinate];
  // With a period of 1, an end at 1 and a start at 0 give a gap of 1. A jump of 0.3 is passed over
  // as no periodic one, while 0.7 is more than half a period but no multiple and fails, with
  // exists already set.
  if (std::fabs(jump) <= period / 2) return ERR_SUCCESS;
  *exists = true;
  if (!isMultiple(std::fabs(jump), period)) {
    return A_FAIL(ERR_FAILURE, 5, "Gap between consecutive edges is not a multiple of the period.");
  }
  if (gap) *gap = jump;
  return ERR_SUCCESS;
}

// Each edge follows the one before it as that stands by then; only the first edge of a loop sees the last one uncorrected.
Err correctEdgesForPeriodicity(Face* face, bool updateFaceEnvelope) {
  if (!face || !face->getSurface()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null input for correctEdgesForPeriodicity.");
  }
  bool movedAny = false;
  for (int coordinate = 0; coordinate < 2; ++coordinate) {
    double period = 0;
    if (!face->isParamCyclic(coordinate, &period)) continue;
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      Edge const* const before = edge->prev(face);
      if (!before) continue;  // an open loop starts here
      bool exists;
      double gap;
      if (existsPeriodicityGap(before, edge, face, coordinate, period, &exists, &gap)) return ERR_FAILURE;
      if (!exists) continue;
      // The gap is end minus start, so adding it to all points of the edge puts its start onto the
      // end before it.
      shiftEdgeOnFace(edge, edge->getSide(face), coordinate, gap);
      movedAny = true;
    }
  }
  if (movedAny && updateFaceEnvelope) face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}
