#include "intersection/surfaceSurface/IntersectionSpacing.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSampling.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The points of a trace with the length of the polyline up to each.
struct TracePolyline {
  Arr<double[3]> pnts;
  Arr<double> lengthsUpTo;

  TracePolyline(Surface const& surface, Arr<EdgePnt> const& trace) : pnts(trace.size()), lengthsUpTo(trace.size()) {
    for (int i = 0; i < trace.size(); ++i) {
      surface.evaluate(trace[i][0], pnts[i]);
      if (i > 0) lengthsUpTo[i] = lengthsUpTo[i - 1] + vecDist(pnts[i - 1], pnts[i]);
    }
  }
};

// The sharpest bend: the greatest curvature of the circles through three points each.
double findLargestCurvature(Arr<double[3]> const& pnts, double vertexTol) {
  double largest = 0;
  for (int i = 2; i < pnts.size(); ++i) {
    XYZ const before = XYZ(pnts[i - 1]) - XYZ(pnts[i - 2]), after = XYZ(pnts[i]) - XYZ(pnts[i - 1]);
    double const span = vecDist(pnts[i], pnts[i - 2]), product = before.length() * after.length() * span;
    if (span <= vertexTol || !(product > 0)) continue;
    XYZ cross;
    vecCross(before, after, cross);
    largest = std::max(largest, 2 * cross.length() / product);
  }
  return largest;
}

// Thins out points that are closer than the shape needs. Where bends had the closest points, even spacing needs more of
// them to stay as near to the curve. No number of them follows a bend that is next to a corner: it only slows down whoever
// walks along them, and the trace's own number has to do.
Err chooseNumIntervals(TracePolyline const& polyline, int* numIntervals) {
  constexpr int FEWEST = 8, MOST_FOR_BENDS = 500;
  constexpr double MARGIN = 1.25;
  TessEpsCntrl const tols;
  double const length = polyline.lengthsUpTo.back(), tol = tols.getTessTol();
  if (length <= tol) return ERR_SUCCESS;
  if (*numIntervals >= FEWEST) {
    double step = UNSET_DOUBLE;
    if (determineSamplingStepForPolyline(polyline.pnts, tol, &step)) return ERR_FAILURE;
    if (*numIntervals > MARGIN * length / step + DOUBLE_EPS)
      *numIntervals = std::max(FEWEST, static_cast<int>(length / step + 1));
  }
  // Chords of this length are off the bend by half the tolerance; the trace may use up the rest.
  double const curvature = findLargestCurvature(polyline.pnts, tols.getVertexEps());
  double const needed = std::ceil(length * std::sqrt(curvature / (4 * tol)));
  if (needed > *numIntervals && needed <= std::max(MOST_FOR_BENDS, 2 * *numIntervals))
    *numIntervals = static_cast<int>(needed);
  return ERR_SUCCESS;
}

Err refine(Surface const& s1, Surface const& s2, EdgePnt* pnt) {
  if (!refineSurfIntPoint(&s1, &s2, (*pnt)[0], (*pnt)[1], (*pnt)[0], (*pnt)[1])) return ERR_SUCCESS;
  double P1[3], P2[3];
  s1.evaluate((*pnt)[0], P1);
  s2.evaluate((*pnt)[1], P2);
  if (!(vecDist(P1, P2) <= TessEpsCntrl().getVertexEps()))
    return A_FAIL(ERR_FAILURE, 5, "Cannot refine surface intersection point; cannot proceed with uniformization.");
  return A_FAIL(ERR_SUCCESS, 5,
                "Cannot refine surface intersection point, but the unrefined points are close enough to proceed with "
                "uniformization.");
}

}

Err uniformizeSurfPnts(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& in, Arr<EdgePnt>* out,
                       bool adjustCount, bool noRefine) {
  if (out) out->clear();
  if (!s1 || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for uniformizeSurfPnts.");
  if (in.size() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Too few input EdgePnts.");
  if (in.size() == 2) {
    *out = in;
    return ERR_SUCCESS;
  }

  TracePolyline const polyline(*s1, in);
  Arr<double> const& lengthsUpTo = polyline.lengthsUpTo;
  int numIntervals = in.size() - 1;
  if (adjustCount && chooseNumIntervals(polyline, &numIntervals)) return ERR_FAILURE;

  out->reserve(numIntervals + 1);
  out->append(in.front());
  for (int k = 1, end = 1; k < numIntervals; ++k) {
    double const target = lengthsUpTo.back() * k / numIntervals;
    while (end + 1 < in.size() && target > lengthsUpTo[end]) ++end;
    double const before = lengthsUpTo[end - 1], segment = lengthsUpTo[end] - before;
    double const r = segment > 0 ? (target - before) / segment : 0;
    EdgePnt pnt = EdgePnt::linCom(in[end - 1], 1 - r, in[end], r);
    if (s2 && !noRefine && refine(*s1, *s2, &pnt)) {
      out->clear();
      return ERR_FAILURE;
    }
    out->append(pnt);
  }
  out->append(in.back());
  return ERR_SUCCESS;
}

Err uniformizeSurfIntPnts(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& in, Arr<EdgePnt>* out,
                          bool adjustCount, bool noRefine) {
  return uniformizeSurfPnts(s1, s2, in, out, adjustCount, noRefine) ? ERR_FAILURE : ERR_SUCCESS;
}

bool uniformizeIsolinePnts(Surface const* s, Arr<EdgePnt> const& in, Arr<EdgePnt>* out, bool adjustCount,
                           bool noRefine) {
  return uniformizeSurfPnts(s, nullptr, in, out, adjustCount, noRefine) != ERR_SUCCESS;
}
