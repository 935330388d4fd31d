/*
 * Judges the joint of two path curves by the angle between the end tangent of the first and the
 * start tangent of the second. The tangency tests compare that angle with a limit;
 * canMergeMiterFaces goes on to the curve types when the path really turns.
 */
#include "solids/sweeps/PathSegsAreTangent.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "pictor/curves/analytic/GArc.h"
#include "solids/sweeps/PathTangent.h"

static char const A_SOURCE[] = "CreateSweptSolid";

constexpr double ONE_DEGREE = PI / 180;

static double getTurnAtJoint(GCurve const* seg1, GCurve const* seg2) {
  return vecAngle(getPathTangent(*seg1, 1), getPathTangent(*seg2, 0));
}

bool pathSegsAreTangent(GCurve const* seg1, GCurve const* seg2, double radius, TessEpsCntrl const* tol) {
  if (!seg1 || !seg2 || !tol || !(radius >= 0)) return A_FAIL(false, 5, "Invalid input for pathSegsAreTangent.");
  // Angle times radius is the arc along which the outermost point moves. With a tolerance of 0.001
  // and a radius of 10, the turn must stay below 0.0001 radians.
  return tol->getVertexEps() > getTurnAtJoint(seg1, seg2) * radius;
}

bool pathSegsAreNearlyTangent(GCurve const* seg1, GCurve const* seg2) {
  return seg1 && seg2 && getTurnAtJoint(seg1, seg2) <= ONE_DEGREE;
}

bool canMergeMiterFaces(GCurve const* seg1, GCurve const* seg2, double radius, TessEpsCntrl const* tol,
                        bool allowCurvedMiterSurfs) {
  if (!(radius > DOUBLE_EPS)) return A_FAIL(false, 5, "Invalid input for canMergeMiterFaces.");
  // A tangent joint is accepted whatever the curve types, before the limits to lines and arcs
  // below apply.
  if (pathSegsAreTangent(seg1, seg2, radius, tol)) return true;
  bool areCoplanar = false;
  if (curvesAreCoplanar(seg1, seg2, &areCoplanar)) return A_FAIL(false, 5, "curvesAreCoplanar failed.");
  if (!areCoplanar) return false;

  int numArcs = 0;
  for (GCurve const* seg : {seg1, seg2}) {
    int const type = seg->curveType();
    if (type != GCT_LINE && type != GCT_ARC) return A_FAIL(false, 5, "Unexpected curve type for canMergeMiterFaces.");
    if (type == GCT_ARC) ++numArcs;
  }
  // Two lines meet in a plane mitre. A line and an arc generally give a curved one, hence the
  // refusal that follows.
  if (numArcs == 0 || allowCurvedMiterSurfs) return true;
  if (numArcs == 1) return false;

  // The mitre of equal arcs is a plane.
  auto const *const arc1 = dynamic_cast<GArc const*>(seg1), *const arc2 = dynamic_cast<GArc const*>(seg2);
  if (!arc1 || !arc2) return A_FAIL(false, 5, "curveType returns arc but downcast fails.");
  return almostEqual(arc1->getRadius(), arc2->getRadius());
}
