#include "intersection/edgeCrossings/EdgePredicates.h"

#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

UVPointAccessorFromEdge::UVPointAccessorFromEdge(GEdge const* edge, int side)
    : m_side(side), m_edge(edge), m_valid(edge && (side == 0 || side == 1)) {
  if (!m_valid) A_WARN(8, "Bad input to UVPointAccessorFromEdge constructor.");
}

int UVPointAccessorFromEdge::size() const { return m_valid ? m_edge->numPnts() : 0; }

UV UVPointAccessorFromEdge::operator[](int i) const {
  if (i < 0 || i >= size()) return A_FAIL(UV(), 8, "Bad input to UVPointAccessorFromEdge operator.");
  return m_edge->getPnt(i)[m_side];
}

bool edgeFacesAreTangent(GEdge const* edge, double angleTol, bool ignoreOrientation) {
  if (!edge || !(angleTol >= 0 && angleTol < HALF_PI)) return A_FAIL(false, 5, "Bad input to edgeFacesAreTangent.");
  GFace const* const faces[2] = {edge->getFace(0), edge->getFace(1)};
  if (!faces[0] || !faces[1]) return false;
  if (edge->numPnts() < 2) return A_FAIL(false, 5, "Corrupt topology.");

  double const minCosine = std::cos(angleTol);
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ normals[2];
    for (int side = 0; side < 2; ++side)
      faces[side]->evaluate(edge->getPnt(i)[side], nullptr, nullptr, nullptr, normals[side]);
    double const cosine = vecDot(normals[0], normals[1]);
    if (!((ignoreOrientation ? std::abs(cosine) : cosine) >= minCosine)) return false;
  }
  return true;
}

bool edgeIsClosed(Edge const* edge, TessEpsCntrl const* tols) {
  if (!edge || !tols) return A_FAIL(false, 5, "Invalid input for edgeIsClosed.");
  Surface const* surfaces[2];
  for (int side = 0; side < 2; ++side)
    surfaces[side] = edge->getFace(side) ? edge->getFace(side)->getSurface() : nullptr;
  if (!surfaces[0] && !surfaces[1]) return A_FAIL(false, 5, "Invalid input for edgeIsClosed: null surfaces.");
  int side = 0;
  if (chooseSimplerSurface(surfaces[0], surfaces[1], &side)) side = surfaces[0] ? 0 : 1;
  Face const* const face = edge->getFace(side);
  if (!face) return A_FAIL(false, 5, "Inconsistency in edgeIsClosed.");
  if (edge->numPnts() < 2) return A_FAIL(false, 5, "Too few EdgePnts.");

  XYZ start, end;
  face->evaluate(edge->getPnt(0)[side], start);
  face->evaluate(edge->getPnt(edge->numPnts() - 1)[side], end);
  return vecDist(start, end) < tols->getVertexEps();
}

bool edgeIsIsoparametric(Edge const* edge, int side, int* isoIdx, double* isoValue, double tol) {
  if (isoIdx) *isoIdx = 0;
  if (isoValue) *isoValue = 0;
  if (!edge || (side != 0 && side != 1) || !(tol >= 0)) return A_FAIL(false, 5, "Bad input to edgeIsIsoparametric.");
  return uvPntSequenceIsIsoparametric(UVPointAccessorFromEdge(edge, side), isoIdx, isoValue, nullptr, tol);
}

VisibleType guessEdgeVisibleTypeFromFaces(GFace const* face0, GFace const* face1) {
  if (!face0 && !face1) return VT_HIDDEN;
  if (!face0 || !face1) return (face0 ? face0 : face1)->m_edgesVisibleType;
  for (VisibleType const type : {VT_1, VT_VISIBLE})
    if (face0->m_edgesVisibleType == type || face1->m_edgesVisibleType == type) return type;
  return VT_HIDDEN;
}

double getGEdgeAproxLengthByMidPoint(GEdge const* edge) {
  int const n = edge ? edge->numPnts() : 0;
  XYZ start, middle, end;
  if (n < 2 || edge->getEndsXyz(start, end)) return 0;
  if (n == 2) return vecDist(start, end);
  if (edge->getEdgePntXyz(n / 2, middle)) return 0;
  return vecDist(start, middle) + vecDist(middle, end);
}

bool coEdgeStartsAtEdgeEnd(Edge const* edge, double param, Face const* face) {
  A_REQUIRE(edge && edge->getSide(face) >= 0, false);
  return edge->runsWithLoop(edge->getSide(face)) == (param < 0.5);
}

bool coEdgeStartsAtPntOnEdge(PntOnEdge const& pnt, Face const* face) {
  return coEdgeStartsAtEdgeEnd(pnt.m_pEdge, pnt.m_edgeParam, face);
}

double convertSegParamToEdgeParam(double segParam, int segment, int numPnts, bool reverse, bool exact) {
  bool const isAtStart = segment == 0 && segParam < DOUBLE_EPS;
  bool const isAtEnd = segment == numPnts - 2 && segParam + DOUBLE_EPS > 1;
  double const step = 1.0 / (numPnts - 1);
  double const param = exact || isAtStart || isAtEnd ? step * (segment + segParam) : step * segment;
  return reverse ? 1 - param : param;
}
