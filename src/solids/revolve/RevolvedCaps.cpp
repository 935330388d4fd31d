#include "solids/revolve/RevolvedCaps.h"

#include <algorithm>

#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

Err RevolvedCaps::add(OwnerArr<CurveLoop> const& loops, int startCapKey, int endCapKey, int edgeKey) {
  Trf turn;
  if (turnFrame(m_frame, m_startAngle, &m_frame, &turn)) return ERR_FAILURE;
  for (int i = 0; i < loops.size(); ++i) {
    m_loops.append(loops[i]->transformLoop(turn));
    if (!m_loops[i]) return ERR_FAILURE;
  }
  Plane const plane(m_frame.m_x, m_frame.m_z, m_frame.m_origin);
  FaceHist const hists[2] = {{ExtrusionEnd0, startCapKey, -1}, {ExtrusionEnd1, endCapKey, -1}};
  for (int end : {0, 1}) {
    m_caps[end] = m_geom->addFace(m_loops, plane, &hists[end], /*edgeKey2=*/end, edgeKey);
    if (!m_caps[end]) return end == 0 ? ERR_FAILURE : ERR_TOPOLOGY;
  }
  return ERR_SUCCESS;
}

// By place: curves without tags of their own would share one entry in a map.
bool RevolvedCaps::pairEdges() {
  EdgeLoop* startLoop = m_caps[0]->getFirstLoop();
  EdgeLoop* endLoop = m_caps[1]->getFirstLoop();
  for (int i = 0; i < m_loops.size(); ++i) {
    if (!startLoop || !endLoop) return false;
    Arr<RevolvedSide>& sides = m_sides.extend();
    EdgeLoopIter start(startLoop), end(endLoop);
    for (Owner<GCurve> const& curve : m_loops[i]->getCurves()) {
      if (start.isDone() || end.isDone()) return false;
      sides.append({RevolvedProfile(m_frame, curve.get()), start.data(), end.data()});
      start.increment();
      end.increment();
    }
    startLoop = startLoop->nextLoop();
    endLoop = endLoop->nextLoop();
  }
  return true;
}

Err RevolvedCaps::moveApart() {
  Trf turn;
  if (turn.setToRotationAtPoint(m_angle, m_frame.m_z, m_frame.m_origin) || m_caps[1]->transformIsolatedFace(turn))
    return ERR_TOPOLOGY;
  Geometry::flipFaceAndEdgeLoops(m_caps[m_angle > 0 ? 1 : 0]);
  if (m_angle < 0) {
    for (Arr<RevolvedSide>& sides : m_sides) std::reverse(sides.begin(), sides.end());
  }
  return ERR_SUCCESS;
}
