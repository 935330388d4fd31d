// Curves that callers give for co-edges, in the parameters of the face's surface.
//
// They run along the loop; the edge's own curve and its points run in the edge's direction.
#include "basalt/Host.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "builders/brep/BRepBuilder.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BRepBuilder";

static Surface const* getSurfaceOnSide(Edge const* edge, int side) {
  Face const* const face = edge->getFace(side);
  return face ? face->getSurface() : nullptr;
}

static UV evaluateNormalized(SurfParamSpaceCurve const& curve, double t) {
  UV uv;
  curve.evaluate(/*normalized=*/true, t, &uv);
  return uv;
}

static XYZ evaluateNormalized(GCurve const& curve, double t) {
  XYZ pnt;
  curve.evaluate(/*normalized=*/true, t, pnt);
  return pnt;
}

static void reportDeviation(double dist, double tol) {
  if (tol < DOUBLE_EPS)
    A_WARN(8, "Invalid vertex tolerance in debugging code.");
  else
    A_WARN(5, "Inaccurate co-edge curve; distRatio = %lf.", dist / tol);
}

// Whether an isoline lies a period away from the part of the surface that is used.
static bool isIsolineOutsideEnvelope(SurfParamSpaceCurve const& curve, Surface const& surface) {
  int fixed = 0;
  double value = 0;
  Envelope envelope;
  if (!curve.isIsoparametric(&fixed, &value, DOUBLE_EPS) || surface.getEnvelope(&envelope) ||
      !surface.isParamCyclic(fixed))
    return false;
  double const low = envelope[0][fixed], high = envelope[1][fixed];
  return (value < low && !almostEqual(value, low)) || (value >= high && !almostEqual(value, high));
}

bool BRepBuilder::shouldUseCoEdgeUVCurve_(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                          bool /*firstCoEdgeForEdge*/, SurfParamSpaceCurve const* coEdgeCurve,
                                          Edge const* /*prevEdge*/) const {
  if (faceIdx < 0 || faceIdx > 1) return A_FAIL(false, 8, "Invalid input for BRepBuilder::shouldUseCoEdgeUVCurve_().");
  if (!coEdgeCurve) return false;
  Surface const* const surface = getSurfaceOnSide(edge, faceIdx);
  if (!surface) return A_FAIL(false, 8, "Invalid face surface in BRepBuilder::shouldUseCoEdgeUVCurve_().");

  // The ends decide. In between the curve is only looked at for reports.
  bool const validateAll = DebugModes::ZQPBRepBuilderValidateAll.isSet();
  double const tol = m_tessEpsCntrl.getVertexEps();
  int const numSamples = validateAll ? 20 : 2;
  double t = 0;
  for (int i = 0; i < numSamples; ++i, t += 1.0 / (numSamples - 1)) {
    bool const isEnd = i == 0 || i == numSamples - 1;
    XYZ onSurface, onCurve;
    surface->evaluate(evaluateNormalized(*coEdgeCurve, t), onSurface);
    if (isEnd) {
      onCurve = evaluateNormalized(*edgeCurve3D, toLoopParam(edge, faceIdx, t));
    } else if (edgeCurve3D->projectPoint(onSurface, onCurve, /*t=*/nullptr)) {
      A_WARN(8,
             "GCurve::projectPoint failed in BRepBuilder::shouldUseCoEdgeUVCurve's debugging code; validation of "
             "co-edge curves may be incomplete.");
      continue;
    }
    double const dist = (onSurface - onCurve).length();
    if (dist <= tol) continue;  // never true for what isn't a number
    if (validateAll) reportDeviation(dist, tol);
    if (isEnd)
      return A_FAIL(false, 5, "End points of the co-edge's uv-curve do not match the end points of the 3D edge-curve.");
    A_WARN(8, "The co-edge's uv-curve does not match the edge's 3D edge-curve.");
  }
  return !isIsolineOutsideEnvelope(*coEdgeCurve, *surface);
}

// The parameters of a point of the edge, looked for from those of the point before it, and in the same period.
static Err projectFromNeighbour(Surface const& surface, XYZ const& pnt, UV const& neighbour, double tol, UV* uv) {
  double dist = 0;
  bool const isNear =
      !surface.isSingularPoint(neighbour) && !surface.projectPntToSurfwGuess(pnt, *uv, &dist, neighbour) && dist < tol;
  if (!isNear && (surface.projectPntToSurf(pnt, *uv, &dist) || !(dist < tol))) return ERR_FAILURE;
  for (int const i : {0, 1}) {
    double period = 0;
    if (surface.isParamCyclic(i, &period)) (*uv)[i] = putInRange((*uv)[i], neighbour[i], period);
  }
  return ERR_SUCCESS;
}

Err BRepBuilder::projectBetweenEnds(Surface const& surface, GCurve const& edgeCurve, Arr<UV>* uvs) const {
  int const last = uvs->size() - 1;
  for (int i = 1; i < last; ++i) {
    XYZ const pnt = evaluateNormalized(edgeCurve, static_cast<double>(i) / last);
    if (projectFromNeighbour(surface, pnt, (*uvs)[i - 1], m_tessEpsCntrl.getVertexEps(), &(*uvs)[i]))
      return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err BRepBuilder::computeCoEdgeUVsFromUVCurve_(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                              SurfParamSpaceCurve const* coEdgeCurve, int numPnts, Arr<UV>* uvs) const {
  if (faceIdx < 0 || faceIdx > 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::computeCoEdgeUVsFromUVCurve_().");
  if (numPnts < 2 && (edgeCurve3D->getNumTessPnts(TessellationTols(m_tessEpsCntrl), &numPnts) || numPnts < 2))
    return A_FAIL(ERR_FAILURE, 8,
                  "Failed to compute valid number of tessellation points in "
                  "BRepBuilder::computeCoEdgeUVsFromUVCurve_().");
  uvs->resize(numPnts);
  Surface const* const surface = getSurfaceOnSide(edge, faceIdx);
  if (!surface)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::computeCoEdgeUVsFromUVCurve_(): null face or surface.");

  auto const evaluateCoEdgeCurve = [&](int i) {
    return evaluateNormalized(*coEdgeCurve, toLoopParam(edge, faceIdx, static_cast<double>(i) / (numPnts - 1)));
  };
  UV* const pnts = uvs->data();
  pnts[0] = evaluateCoEdgeCurve(0);
  pnts[numPnts - 1] = evaluateCoEdgeCurve(numPnts - 1);
  if (!projectBetweenEnds(*surface, *edgeCurve3D, uvs)) return ERR_SUCCESS;
  for (int i = 0; i < numPnts; ++i) pnts[i] = evaluateCoEdgeCurve(i);
  return A_FAIL(ERR_SUCCESS, 5,
                "BRepBuilder::computeCoEdgeUVsFromUVCurve_() could not compute all the edge's interior uv coordinates "
                "by projection; this merits investigation.");
}
