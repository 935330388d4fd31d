#include "booleans/solid/PiercesFace.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/geometry/Interval.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

// Along the direction, from the point.
static void addReach(Edge const& edge, XYZ const& pnt, XYZ const& dir, Interval* reach) {
  for (int i = 0; i < edge.numPnts(); ++i) {
    XYZ xyz;
    if (!edge.getEdgePntXyz(i, edge.getFace(0) ? 0 : 1, xyz)) reach->add(vecDot(xyz - pnt, dir));
  }
}

bool piercesFace(ConstEdgeFaceIntPnt const& pnt, XYZ const& tangent, XYZ const& normal, double tol) {
  if (vecsAreOrthogonal(tangent, normal)) return false;
  Edge const& edge = *pnt.m_pntOnEdge.m_pEdge;
  XYZ dir = tangent, across = normal;
  if (!pnt.m_pFace->isPlanar() || edge.numPnts() > 2 || dir.unit() || across.unit()) return true;
  double const slope = std::abs(vecDot(dir, across));
  if (slope > TENTH_DEGREE) return true;

  Interval edgeReach, faceReach;
  addReach(edge, pnt.m_xyz, dir, &edgeReach);
  for (ConstEdgeLoopIter it(pnt.m_pFace); !it.isDone(); it.increment())
    addReach(*it.data(), pnt.m_xyz, dir, &faceReach);
  double const back = std::min(-edgeReach.m_lo, -faceReach.m_lo), ahead = std::min(edgeReach.m_hi, faceReach.m_hi);
  return std::max(back, ahead) * slope > tol;
}
