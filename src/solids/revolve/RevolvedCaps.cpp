/*
 * Makes the two caps of a revolved solid and pairs their edges curve by curve. The calls go add,
 * pairEdges, moveApart: both caps are first built from the same loops in the start plane, where
 * their edges can be matched, and only then is the end cap turned away.
 */
#include "solids/revolve/RevolvedCaps.h"

#include <algorithm>

#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "solids/revolve/CapEdges.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

Err RevolvedCaps::add(OwnerArr<CurveLoop> const& loops, int startCapKey, int endCapKey, int edgeKey) {
  Trf turn;
  // Replaces the frame by the turned one, so a second call would turn it again.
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

bool RevolvedCaps::pairEdges() {
  Arr<Arr<CapEdges>> pairs;
  if (!pairCapEdges(m_loops, m_caps[0], m_caps[1], &pairs)) return false;
  for (Arr<CapEdges> const& pairsOfLoop : pairs) {
    Arr<RevolvedSide>& sides = m_sides.extend();
    for (CapEdges const& pair : pairsOfLoop)
      sides.append({RevolvedProfile(m_frame, pair.curve), pair.startEdge, pair.endEdge});
  }
  return true;
}

Err RevolvedCaps::moveApart() {
  Trf turn;
  if (turn.setToRotationAtPoint(m_angle, m_frame.m_z, m_frame.m_origin) || m_caps[1]->transformIsolatedFace(turn))
    return ERR_TOPOLOGY;
  // The sign of the angle decides which cap looks inwards: the end cap for a positive one, the
  // start cap for a negative one. Flipping the start cap reverses its loops, so the sides are
  // reversed below to keep to its order.
  Geometry::flipFaceAndEdgeLoops(m_caps[m_angle > 0 ? 1 : 0]);
  if (m_angle < 0) {
    for (Arr<RevolvedSide>& sides : m_sides) std::reverse(sides.begin(), sides.end());
  }
  return ERR_SUCCESS;
}
