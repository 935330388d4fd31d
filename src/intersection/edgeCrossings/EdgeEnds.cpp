#include "intersection/edgeCrossings/EdgeEnds.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

WhichEnd isEndpointOfEdge(double const* pnt, Edge const* edge, double tol, double* endDist) {
  if (endDist) *endDist = UNSET_DOUBLE;
  if (!edge || !(tol >= 0)) return A_FAIL(NOT_AN_ENDPOINT, 5, "Invalid input for isEndpointOfEdge.");
  WhichEnd which = NOT_AN_ENDPOINT;
  for (WhichEnd const end : {START_OF_EDGE, END_OF_EDGE}) {
    XYZ endPnt;
    if (edge->evalxyz(end, endPnt, nullptr, nullptr)) continue;
    double const dist = vecDist(pnt, endPnt);
    if (endDist) *endDist = std::min(*endDist, dist);
    if (dist <= tol && which == NOT_AN_ENDPOINT) which = end;
    if (!endDist && which != NOT_AN_ENDPOINT) break;
  }
  return which;
}

WhichEnd isEndpointOfEdge(double param, Edge const* edge, double tol, double* endDist) {
  if (endDist) *endDist = UNSET_DOUBLE;
  if (!edge || !(tol >= 0)) return A_FAIL(NOT_AN_ENDPOINT, 5, "Invalid input for isEndpointOfEdge.");
  XYZ pnt;
  if (edge->evalxyz(param, pnt, nullptr, nullptr)) return NOT_AN_ENDPOINT;
  return isEndpointOfEdge(pnt, edge, tol, endDist);
}

WhichEnd isEndpointOfEdge(EdgePnt const& pnt, Edge const* edge, double tol, int side, double* endDist) {
  if (endDist) *endDist = UNSET_DOUBLE;
  if (!edge || side < -1 || side > 1) return A_FAIL(NOT_AN_ENDPOINT, 5, "Invalid input for isEndpointOfEdge.");
  if (side == -1) side = edge->getFace(0) ? 0 : 1;
  Face const* const face = edge->getFace(side);
  if (!face) return A_FAIL(NOT_AN_ENDPOINT, 5, "Invalid input for isEndpointOfEdge.");
  XYZ xyz;
  face->evaluate(pnt[side], xyz);
  return isEndpointOfEdge(xyz, edge, tol, endDist);
}

namespace {

enum class ChordAnswer { LONG_ENOUGH, TOO_SHORT, UNDECIDED };

// Spares most edges the conversion to a curve. *length is set for short straight edges only.
ChordAnswer testChord(Edge const* edge, double shortCurveTol, double* length) {
  static char const A_SOURCE[] = "EdgeUtilsInternal";
  XYZ ends[2];
  if (edge->evalxyz(0, ends[0], nullptr, nullptr) || edge->evalxyz(1, ends[1], nullptr, nullptr)) {
    return A_FAIL(ChordAnswer::UNDECIDED, 8,
                  "Cannot evaluate 3D end points of the edge - performance enhancement in isEdgeTooShort will be "
                  "skipped.");
  }
  double const enoughSqr = shortCurveTol * shortCurveTol - DOUBLE_EPS;
  if (enoughSqr < 0) return ChordAnswer::UNDECIDED;  // the slack says nothing about such lengths
  double const chordSqr = vecDistSqr(ends[0], ends[1]);
  if (chordSqr > enoughSqr) return ChordAnswer::LONG_ENOUGH;
  if (edge->numPnts() != 2) return ChordAnswer::UNDECIDED;
  *length = std::sqrt(chordSqr);
  return ChordAnswer::TOO_SHORT;
}

double measureLength(Edge const* edge) {
  static char const A_SOURCE[] = "EdgeUtilsInternal";
  Owner<GCurve> const curve = edge->convertToCrv(nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (curve) return curve->lengthSlowlyComputed(nullptr, 1e-6);
  return A_FAIL(edge->approxLength(), 5,
                "Edge::convertToCrv failed in isEdgeTooShort; resorting to an approximate backup computation.");
}

}

Err isEdgeTooShort(Edge const* edge, TessEpsCntrl const* tols, bool warn, bool* tooShort, double* length,
                   double* shortCurveTol) {
  static char const A_SOURCE[] = "EdgeUtilsInternal";
  if (tooShort) *tooShort = false;
  if (length) *length = 0;
  if (shortCurveTol) *shortCurveTol = 0;
  if (!edge || (!tooShort && !warn)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for isEdgeTooShort.");

  TessEpsCntrl const defaultTols;
  if (!tols) tols = &defaultTols;
  double const tol = tols->getShortCurveTol();
  if (shortCurveTol) *shortCurveTol = tol;

  double edgeLength = 0;
  ChordAnswer const answer = testChord(edge, tol, &edgeLength);
  if (answer == ChordAnswer::LONG_ENOUGH) return ERR_SUCCESS;
  if (answer == ChordAnswer::UNDECIDED) edgeLength = measureLength(edge);
  if (length) *length = edgeLength;
  if (answer == ChordAnswer::UNDECIDED && !(edgeLength < tol - DOUBLE_EPS)) return ERR_SUCCESS;

  if (tooShort) *tooShort = true;
  if (warn) {
    A_WARN(8, edgeLength < tols->getVertexEps()
                  ? "Edge is degenerate (its length is less than the vertex tolerance)."
                  : "Edge is too short (its length is less than the short curve tolerance).");
  }
  return ERR_SUCCESS;
}
