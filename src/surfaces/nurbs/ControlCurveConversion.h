// The control curves of imported surfaces as profiles of other surfaces.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"

class GCurve;
class GNurbSpline;
class NurbsCurveDataAccessor;

namespace NurbsSurfaceSimplificationUtils {
// Leaves of each run of ascending values that lie within 1e-9 of its first only that one.
void removeDuplicates(Arr<double>& values);
}

class SplineContinuityToleranceInfoForCurveConversion : public SplineContinuityToleranceInfo {
 public:
  explicit SplineContinuityToleranceInfoForCurveConversion(TessEpsCntrl const& tols) : m_tols(tols) {}
  double getTol() const override { return m_tols.getVertexEps(); }

 private:
  TessEpsCntrl m_tols;
};

// A circle, ellipse or part of one, which runs counter-clockwise about the normal between angles from the radius vector.
struct ConicData {
  XYZ centre, normal, radiusVec;
  double ratio = 1;  // of the second radius to the first
  double ends[2] = {0, 0};
};
bool isCircularOrElliptical(NurbsCurveDataAccessor const& accessor, ConicData* conic);
Owner<GCurve> createArcOrEllipse(ConicData const& conic);  // empty after a warning: the data make no curve

// The control curve itself, bound to its whole range; empty: the data make no curve.
Owner<GNurbSpline> constructBoundCurve(NurbsCurveDataAccessor const& accessor);

// The arc or ellipse that a control curve is, or else the curve itself; empty: it is no curve.
Owner<GCurve> computeCurveForNurbsSurfaceSimplification(NurbsCurveDataAccessor const& accessor, bool* isConic);

// Replaces a cubic spline without weights or creases by a Hermite spline with the same parameter. False: it stays.
bool replaceCubicSplineByHermiteSpline(Owner<GCurve>& curve, SplineContinuityToleranceInfo const& tols);

// Whether cutting the curve to the range would take something off one of its ends.
bool trimRangeShortensCurve(GCurve const& curve, double const* range, bool normalized);
