#include "booleans/solid/DrawVertices.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/VertexInfo.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

void dbgDrawVertex(VertexInfo const& vertex) { (void)dbgDrawPoint(vertex.m_xyz); }

void dbgDrawVertexWithEdges(VertexInfo const& vertex) {
  dbgDrawVertex(vertex);
  for (int i = 0; i < vertex.getNumPntsOnEdge(); ++i) {
    if (Edge const* edge = vertex.getPntOnEdge(i)->m_pEdge) {
      (void)dbgDrawEdge(edge);
    } else {
      A_WARN(5, "Null edge at VertexInfo");
    }
  }
}

void dbgDrawVertices(Arr<VertexInfo> const& vertices) {
  for (VertexInfo const& vertex : vertices) dbgDrawVertex(vertex);
}

// The host gets each vertex twice.
void dbgDrawVerticesWithEdges(Arr<VertexInfo> const& vertices) {
  for (VertexInfo const& vertex : vertices) {
    for (int pass = 0; pass < 2; ++pass) dbgDrawVertexWithEdges(vertex);
  }
}

void dbgDrawEPV(EdgePntVec const& epv, Face const* face0, Face const* face1, int side) {
  if (side != 0 && side != 1) {
    A_WARN(8, "Bad call to dbgDrawEPV.");
    return;
  }
  Face const* const face = side == 0 ? face0 : face1;
  XYZ tangent, pnt;
  if (!face || !face->getSurface() || face->getSurface()->evaluateVec(epv.m_pnt[side], epv.m_dir[side], tangent, pnt))
    return;
  (void)dbgDrawPoint(pnt);
  GLine const line(pnt, pnt + tangent);
  (void)dbgDrawCurve(&line);
}
