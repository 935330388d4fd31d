// The plane of a loop, and its sense in it.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "curves/CurveSpans.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveLoop";

// The loop as a polygon, seen against the normal.
static Err curveLoopToUVs(CurveLoop const& loop, double const* normal, TessEpsCntrl const& tols, Arr<double[2]>* uvs) {
  Plane const plane(normal, vecGetZero());
  Arr<double[2]> uvsOfCurve;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (plane.projectCurve(curve.get(), nullptr, normal, tols, &uvsOfCurve)) return ERR_FAILURE;
    uvs->appendAll(uvsOfCurve);
  }
  return ERR_SUCCESS;
}

bool CurveLoop::isCCW(double const* normal, TessEpsCntrl const& tols, bool* degenerate) const {
  if (degenerate) *degenerate = false;
  if (isOpen()) return A_FAIL(false, 8, "isCCW called on an open CurveLoop");
  Arr<double[2]> uvs;
  if (curveLoopToUVs(*this, normal, tols, &uvs)) return A_FAIL(false, 8, "curveLoopToUVs failed in CurveLoop::isCCW");
  return !isPolygonClockwise(uvs, degenerate);
}

bool CurveLoop::isCounterclockwise_(XYZ const& normal) const { return isCCW(normal, TessEpsCntrl()); }

bool CurveLoop::areCurvesAppropriateForCounterclockwiseDetermination_() const {
  bool open;
  if (computeContinuityAndClosure(nullptr, &open))
    return A_FAIL(
        false, 8,
        "computeContinuityAndClosure failed in CurveLoop::areCurvesAppropriateForCounterclockwiseDetermination_().");
  return !open && (numCurves() > 1 || first()->isBound());
}

bool isCurveLoopDegenerate(CurveLoop const& loop, double const* normal, TessEpsCntrl const& tols) {
  Arr<double[2]> uvs;
  if (curveLoopToUVs(loop, normal, tols, &uvs))
    return A_FAIL(false, 5, "curveLoopToUVs failed in isCurveLoopDegenerate");
  return isPolygonDegenerate(uvs, tols.getShortCurveTol() * tols.getShortCurveTol());
}

namespace {

struct CurveWithSpan {
  GCurve const* curve;
  AffineSpan span;
};

// Raises the dimension where some curve strays from the span by the tolerance, though no single step showed it.
Err refineDimension(std::vector<CurveWithSpan> const& curves, double eps, AffineSpan* span) {
  std::vector<double> greatest(4 - span->dimension(), 0.0);
  for (CurveWithSpan const& curve : curves) {
    Arr<double> dists;
    if (estimateDistOfCrvWithSpanToOtherSpanStrata(curve.curve, curve.span, *span, &dists)) return ERR_FAILURE;
    if (dists.size() != static_cast<int>(greatest.size()))
      return A_FAIL(ERR_FAILURE, 5, "estimateDistOfCrvWithSpanToOtherSpanStrata returned invalid output.");
    for (int i = 0; i < dists.size(); ++i) greatest[i] = std::max(greatest[i], dists[i]);
  }
  auto const firstBelow = std::find_if(greatest.begin(), greatest.end(), [eps](double dist) { return dist < eps; });
  if (firstBelow == greatest.end()) return A_FAIL(ERR_FAILURE, 5, "CurveLoop::findAffineSpan set clSpan incorrectly.");
  span->m_dimension += static_cast<int>(firstBelow - greatest.begin());
  return ERR_SUCCESS;
}

}

Err CurveLoop::findAffineSpan(AffineSpan& span, TessEpsCntrl const* tols, bool useStrata) const {
  span.clear();
  double const eps = tols ? tols->getVertexEps() : getGapTol();
  std::vector<CurveWithSpan> curves;
  for (Owner<GCurve> const& curve : m_curves) {
    if (!curve) {
      A_WARN(5, "Null curve in CurveLoop.");
      continue;
    }
    AffineSpan ofCurve;
    if (curve->findAffineSpan(&ofCurve) || combineAffineSpans(eps, &span, ofCurve)) return ERR_FAILURE;
    if (span.dimension() == 3) return ERR_SUCCESS;
    curves.push_back({curve.get(), ofCurve});
  }
  return useStrata && !curves.empty() ? refineDimension(curves, eps, &span) : ERR_SUCCESS;
}

Err CurveLoop::getPlane(Plane* plane, TessEpsCntrl const* tols, bool* isDegenerate, bool useStrata) const {
  if (isDegenerate) *isDegenerate = false;
  if (!plane) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveLoop::getPlane.");
  AffineSpan span;
  if (findAffineSpan(span, tols, useStrata)) return ERR_FAILURE;
  if (span.dimension() == 3)
    return A_FAIL(ERR_NOT_APPLICABLE, 5,
                  "CurveLoop::getPlane called for a non-planar loop, or the computed plane is inaccurate.");
  if (isDegenerate) *isDegenerate = span.dimension() < 2;
  XYZ centroid;
  if (getCentroid(centroid)) return ERR_FAILURE;
  plane->setVecs(span[0], span[1], nullptr, centroid);

  double uv[2], dist;
  if (plane->projectPntToSurf(span.origin(), uv, &dist)) return ERR_FAILURE;
  if (dist <= (tols ? tols->getVertexEps() : getGapTol())) return ERR_SUCCESS;
  return A_FAIL(ERR_NOT_APPLICABLE, 5, "Inaccurate plane for CurveLoop.");
}

bool CurveLoop::hasPlane_() const {
  Plane plane;
  bool degenerate;
  return !getPlane(&plane, nullptr, &degenerate, false) && !degenerate;
}

Owner<Plane> CurveLoop::getCurveLoopPlane_() const {
  Owner<Plane> plane(new Plane);
  bool degenerate;
  if (getPlane(plane.get(), nullptr, &degenerate, false) || degenerate)
    throw InvalidOperationException(getImplementationId(A_SOURCE), "This method only works on 2D planar loops.");
  return plane;
}

Err CurveLoop::getCentroid(double* centroid) const {
  if (!centroid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveLoop::getCentroid.");
  XYZ sum;
  int count = 0;
  auto const addPoint = [&](GCurve const& curve, bool normalized, double t) {
    XYZ pnt;
    curve.evaluate(normalized, t, pnt);
    sum = sum + pnt;
    ++count;
  };
  for (Owner<GCurve> const& curve : m_curves) {
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Corrupt CurveLoop iterator.");
    bool const bound = curve->isBound();
    addPoint(*curve, bound, 0);
    double period;
    if (bound && m_open && curve.get() == last()) addPoint(*curve, true, 1);
    if (!bound && curve->isParamCyclic(&period)) addPoint(*curve, false, period / 2);
  }
  if (count == 0) return A_FAIL(ERR_FAILURE, 5, "Empty CurveLoop");
  vecScale(sum, 1.0 / count, centroid);
  return ERR_SUCCESS;
}
