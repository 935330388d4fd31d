#include "topology/edges/ProjectPntToLinearEdge.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "Edge";

Err projectPntToLinearEdge(Edge const* edge, double const* p0, double const* p1, double const* pnt, double* t,
                           EdgePnt* edgePnt, double* dist) {
  if (t) *t = 0;
  if (dist) *dist = 0;
  if (edgePnt) *edgePnt = EdgePnt();
  if (!edge || !p0 || !p1 || !pnt) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectPntToLinearEdge.");
  }
  XYZ const chord = XYZ(p1) - XYZ(p0), toPnt = XYZ(pnt) - XYZ(p0);
  double param = vecDot(chord, toPnt) / std::max(vecDot(chord, chord), DOUBLE_EPS * DOUBLE_EPS);
  if (param <= DOUBLE_EPS) param = 0;
  if (param >= 0.999999999) param = 1;
  if (edgePnt && edge->evalUV(param, edgePnt)) return ERR_FAILURE;
  if (t) *t = param;
  if (dist) *dist = (toPnt - chord * param).length();
  return ERR_SUCCESS;
}
