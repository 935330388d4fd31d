// Whether the points of an edge lie on the curve that the caller gave for it.
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "pictor/curves/GCurve.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BRepBuilder";

namespace {

// Edges as far off as this are refused. Smaller deviations may still go when the edge is refined.
constexpr double MAX_DEVIATION_PER_TOL = 200;

struct EdgeSample {
  int m_side;  // of the face on which the edge was evaluated
  XYZ m_pnt;
};

}

// How far the foot point lies from the end of the curve beyond which it is.
static Err getDistBeyondEnd(GCurve const& curve, XYZ const& foot, double param, double* dist) {
  double range[2];
  curve.getEndParams(range);
  if (param >= range[0] && param <= range[1])
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency in BRepBuilder::checkEdgeCurveAccuracy_(): GCurve::projectPoint incorrectly reports "
                  "that a point lies outside the curve's domain.");
  XYZ end;
  curve.getEnd(param < range[0] ? 0 : 1, end);
  *dist = (foot - end).length();
  return ERR_SUCCESS;
}

static Err checkSample(GCurve const& curve, EdgeSample const& sample, double tol, bool* accurate) {
  *accurate = false;
  double const maxDeviation = MAX_DEVIATION_PER_TOL * tol;
  XYZ foot;
  double param = 0, dist = 0;
  bool isInside = false;
  if (curve.projectPoint(sample.m_pnt, foot, &param, /*normalized=*/false, &dist, &isInside, /*extended=*/true))
    return ERR_FAILURE;
  if (!(dist <= maxDeviation))  // also when it isn't a number
    return A_FAIL(ERR_SUCCESS, 5,
                  "Inaccurate edge-curve; a sample point on the edge (evaluated on face[%d]) has distance %lf from the "
                  "curve.",
                  sample.m_side, dist);
  if (dist > tol)
    A_WARN(5,
           "Informational message: inaccurate edge-curve, but edge refinement may eliminate the inaccuracy later. A "
           "sample point on the edge had distance %lf feet from the curve.",
           dist);

  if (!isInside) {
    double distBeyondEnd = 0;
    if (Err const err = getDistBeyondEnd(curve, foot, param, &distBeyondEnd)) return err;
    if (distBeyondEnd > maxDeviation)
      return A_FAIL(
          ERR_SUCCESS, 5,
          "Inaccurate edge-curve; a sample point on the edge (evaluated on face[%d]) lies outside the curve's "
          "domain.",
          sample.m_side);
    if (distBeyondEnd > tol)
      A_WARN(5,
             "Informational message: inaccurate edge-curve (sample point does not lie within curve's domain), but edge "
             "refinement may eliminate the inaccuracy later.");
  }
  *accurate = true;
  return ERR_SUCCESS;
}

Err BRepBuilder::checkEdgeCurveAccuracy_(GCurve const* edgeCurve3D, Edge const* edge, int faceIdx,
                                         bool* accurate) const {
  *accurate = false;
  if (!edgeCurve3D || !edgeCurve3D->isBound() || faceIdx < -1 || faceIdx > 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid faceIdx input for BRepBuilder::checkEdgeCurveAccuracy.");
  int const side = faceIdx >= 0 ? faceIdx : edge->getFace(0) ? 0 : 1;
  Face const* const face = edge->getFace(side);
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Null face in BRepBuilder::checkEdgeCurveAccuracy.");

  for (double const t : {0.0, 0.5, 1.0}) {
    EdgeSample sample{side, XYZ()};
    if (edge->evalxyz(toLoopParam(edge, side, t), face, sample.m_pnt, /*d1=*/nullptr, /*d2=*/nullptr))
      return ERR_FAILURE;
    bool isSampleAccurate = false;
    if (Err const err = checkSample(*edgeCurve3D, sample, m_tessEpsCntrl.getVertexEps(), &isSampleAccurate)) return err;
    if (!isSampleAccurate) return ERR_SUCCESS;
  }
  *accurate = true;
  return ERR_SUCCESS;
}
