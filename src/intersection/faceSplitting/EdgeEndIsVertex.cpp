#include "intersection/faceSplitting/EdgeEndIsVertex.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/VertexInfo2d.h"

static char const A_SOURCE[] = "FaceInt";

bool edgeEndIsVertex(Edge const* edge, double param, Arr<VertexInfo2d> const& vertices, double /*tol*/, int* index) {
  if (index) *index = -1;
  if (!edge) return A_FAIL(false, 5, "Bad input to edgeEndIsVertex.");
  for (int i = 0; i < vertices.size(); ++i) {
    if (!vertices[i].hasEdgeEnd(edge, param)) continue;
    if (index) *index = i;
    return true;
  }
  return false;
}
