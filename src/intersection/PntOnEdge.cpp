/*
 * Prints a point on an edge for debugging, showing the edge only as set or unset.
 */
#include "intersection/PntOnEdge.h"

#include "basalt/Debug.h"

void PntOnEdge::dump(ADumpContext& context) const {
  context.printf("PntOnEdge: edgeIsSet=%d, edgeParam=%f, edgePoint=[[%f %f][%f %f]]\n", m_pEdge ? 1 : 0, m_edgeParam,
                 m_edgePnt[0][0], m_edgePnt[0][1], m_edgePnt[1][0], m_edgePnt[1][1]);
}
