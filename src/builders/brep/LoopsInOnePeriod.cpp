// Callers may give the loops of one face in different periods of its surface: the same points, but not one region of the
// parameter plane. Here they are brought together.
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Intervals.h"
#include "builders/brep/BRepBuilder.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BRepBuilder";

static Err shiftEdgeLoop(EdgeLoop* loop, int coord, int numPeriods, double period) {
  if (!loop || (coord != 0 && coord != 1) || !(period > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for shiftEdgeLoop.");
  if (numPeriods == 0) return ERR_SUCCESS;
  Face const* const face = loop->getFace();
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for shiftEdgeLoop: EdgeLoop has no Face.");

  double const shift = numPeriods * period;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    int const side = edge->getSide(face);
    if (side < 0)
      return A_FAIL(ERR_FAILURE, 8,
                    "Corrupt geometry inshiftEdgeLoop - an edge in EdgeLoop does not lie on the EdgeLoop's face.");
    edge->notifyWatcherBeforeChange();
    for (int i = 0, n = edge->numPnts(); i < n; ++i) edge->getPnt(i)[side][coord] += shift;
  }
  return ERR_SUCCESS;
}

Err BRepBuilder::shiftEdgeLoopsForPeriodicCoordinates_(BRepBuilderGeometryId faceId, bool updateEnvelopes,
                                                       bool* changed) {
  if (changed) *changed = false;
  Face* const face = findFace(faceId);
  if (!face)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input \"faceId\" for BRepBuilder::shiftEdgeLoopsForPeriodicCoordinates_(). This should have "
                  "been validated earlier.");
  if (m_faceIdToPredefinedEnvelopeMap[faceId]) return ERR_SUCCESS;

  Arr<EdgeLoop*> loops;
  Arr<Envelope> envelopes;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Envelope envelope;
    if (loop->GEdgeLoop::getEnvelope(&envelope)) return ERR_FAILURE;
    loops.append(loop);
    envelopes.append(envelope);
  }

  bool hasShifted = false;
  for (int const coord : {0, 1}) {
    double period = 0;
    if (!face->isParamCyclic(coord, &period)) continue;
    Arr<Interval> intervals;
    for (Envelope const& envelope : envelopes) intervals.append(Interval(envelope[0][coord], envelope[1][coord]));
    Arr<int> periodsToAdd;
    if (Err const err = normalizeIntervalsForPeriodicCoord(intervals, period, &periodsToAdd))
      return err == ERR_NOT_APPLICABLE ? ERR_ON_BOUNDARY : ERR_FAILURE;
    for (int i = 0; i < loops.size(); ++i) {
      if (periodsToAdd[i] == 0) continue;
      if (shiftEdgeLoop(loops[i], coord, periodsToAdd[i], period)) return ERR_FAILURE;
      hasShifted = true;
    }
  }

  if (updateEnvelopes && hasShifted)
    for (EdgeLoop* loop : loops) loop->updateEnvelope();
  if (changed) *changed = hasShifted;
  return ERR_SUCCESS;
}
