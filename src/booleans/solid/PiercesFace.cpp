#include "booleans/solid/PiercesFace.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

bool piercesFace(ConstEdgeFaceIntPnt const& pnt, XYZ const& tangent, XYZ const& normal, double tol) {
  if (vecsAreOrthogonal(tangent, normal)) return false;
  Edge const& edge = *pnt.m_pntOnEdge.m_pEdge;
  XYZ dir = tangent, across = normal;
  if (!pnt.m_pFace->isPlanar() || edge.numPnts() > 2 || dir.unit() || across.unit()) return true;
  double const slope = std::abs(vecDot(dir, across));
  if (slope > TENTH_DEGREE) return true;

  for (ConstEdgeLoopIter it(pnt.m_pFace); !it.isDone(); it.increment()) {
    Edge const& bound = *it.data();
    for (int i = 0; i < bound.numPnts(); ++i) {
      XYZ xyz;
      if (!bound.getEdgePntXyz(i, bound.getFace(0) ? 0 : 1, xyz) &&
          std::abs(vecDot(xyz - pnt.m_xyz, dir)) * slope > tol)
        return true;
    }
  }
  return false;
}
