#include "gnodeutil/BoundEmbeddedCurve.h"

#include <algorithm>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/distance/ClosestPoints.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "MockUtils";

// Where the curve meets a side, or else passes within the tolerance.
static Err findSplitsAtSide(GCurve const& curve, GCurve const& side, double tol, Arr<double>& splits) {
  Arr<double> params;
  CompareSetResult const result =
      intersectCurves(&curve, &side, /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/false,
                      /*normalized2=*/false, &params, nullptr, nullptr);
  if (result == CSR_FAILURE) return A_FAIL(ERR_FAILURE, 8, "intersectCurves() failed. Too bad.");
  if (result != CSR_DISJOINT && !params.empty()) {
    splits.appendAll(params);
    return ERR_SUCCESS;
  }

  params.clear();
  Arr<double> distances;
  Err const err = closestPointsOnCurves(&curve, &side, /*withinBounds1=*/curve.isBound(), /*withinBounds2=*/true,
                                        /*normalized1=*/false, /*normalized2=*/false, &params, nullptr, nullptr,
                                        nullptr, &distances);
  if (err == ERR_PARALLEL) return ERR_SUCCESS;  // equally far all along
  if (err || distances.size() != params.size())
    return A_FAIL(ERR_FAILURE, 8, "closestPointsOnCurves() failed. Too bad.");
  for (int i = 0; i < params.size(); ++i)
    if (distances[i] <= tol) splits.append(params[i]);
  return ERR_SUCCESS;
}

static Err findSplitsAtSides(Surface const& surface, GCurve const& curve, double const lo[2], double const hi[2],
                             double tol, Arr<double>& splits, OwnerArr<GNode>* sides) {
  for (int fixed = 0; fixed < 2; ++fixed) {
    int const varying = 1 - fixed;
    for (double const value : {hi[fixed], lo[fixed]}) {
      Owner<GCurve> side;
      Err const err = surface.createIsoparametricCurve(varying, lo[varying], hi[varying], value, &side);
      if (err == ERR_SINGULAR) continue;  // the side is a point
      if (err || !side) return A_FAIL(ERR_FAILURE, 8, "Surface's createIsoparametricCurve() failed. Too bad.");
      if (sides) sides->append(side->copy());
      if (Err const failed = findSplitsAtSide(curve, *side, tol, splits)) return failed;
    }
  }
  return ERR_SUCCESS;
}

// A run of values, each within the tolerance of the one before, becomes its first.
static void sortAndThin(Arr<double>& splits, double tol) {
  std::sort(splits.begin(), splits.end());
  Arr<double> kept;
  for (int i = 0; i < splits.size(); ++i)
    if (i == 0 || splits[i] > splits[i - 1] + tol) kept.append(splits[i]);
  splits.swap(kept);
}

// A closed curve without bounds goes on from its last split to the first, a turn later. Without any it is cut at its start.
static void addTurn(double period, double tol, Arr<double>& splits) {
  if (splits.empty()) splits.append(0);
  double const end = splits[0] + period;
  if (splits.size() > 1 && end <= splits.back() + tol) splits.remove(splits.size() - 1);
  splits.append(end);
}

static bool isOverRectangle(Surface const& surface, double const* pnt, double const lo[2], double const hi[2],
                            double tol) {
  double uv[2], dist;
  if (surface.projectPntToSurf(pnt, uv, &dist) || dist > tol)
    return A_FAIL(false, 8, "Surface's project pnt to surf misbehaves");
  moveUVBeside(surface, (UV(lo) + UV(hi)) * 0.5, uv);
  for (int i = 0; i < 2; ++i)
    if (!(lo[i] - DOUBLE_EPS < uv[i] && uv[i] < hi[i] + DOUBLE_EPS)) return false;
  return true;
}

Err boundEmbeddedCurveByEnvelope(Surface const* surface, Envelope const* rectangle, Owner<GCurve>& curve,
                                 double proximity, OwnerArr<GCurve>& pieces, OwnerArr<GNode>* sides) {
  pieces.clear();
  if (!surface || !curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Being abused by bad arguments");
  double const tol = std::max(proximity, DOUBLE_EPS);
  bool const isBound = curve->isBound();
  double ends[2];
  if (isBound) {
    curve->getEndParams(ends);
    if (ends[0] + tol > ends[1])
      return A_FAIL(ERR_SUCCESS, 8,
                    "Either an input curve is degenerate or it's time to start to use proximity parameter in a more "
                    "sophisticated way. Ina  amean time - claiming no intersection");
  }
  Envelope ofSurface;
  if (!rectangle) {
    if (surface->getEnvelope(&ofSurface)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Being abused by bad arguments");
    rectangle = &ofSurface;
  }
  double lo[2], hi[2];
  if (rectangle->getCorners(lo, hi)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Being abused by bad arguments");

  Arr<double> splits;
  if (Err const err = findSplitsAtSides(*surface, *curve, lo, hi, tol, splits, sides)) return err;
  if (isBound)
    for (double const end : ends) splits.append(end);
  sortAndThin(splits, tol);
  double period;
  if (!isBound && curve->isParamCyclic(&period)) addTurn(period, tol, splits);
  if (splits.size() < 2) return isBound ? A_FAIL(ERR_FAILURE, 8, "Something is wrong. Failing") : ERR_SUCCESS;

  Arr<double[2]> inside;
  for (int i = 0; i + 1 < splits.size(); ++i) {
    double const range[2] = {splits[i], splits[i + 1]};
    XYZ middle;
    curve->evaluate(/*normalized=*/false, (range[0] + range[1]) / 2, middle);
    if (isOverRectangle(*surface, middle, lo, hi, tol)) inside.append(range);
  }
  for (int i = 0; i < inside.size(); ++i) {
    bool const isLast = i + 1 == inside.size();
    pieces.append(isLast ? std::move(curve) : curve->copy());
    pieces[i]->boundCurve(inside[i]);
  }
  return ERR_SUCCESS;
}
