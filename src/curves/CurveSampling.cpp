#include "curves/CurveSampling.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double MIN_TOTAL_STEPS = 1.25;
constexpr int MOST_SEGMENTS_PER_STEP = 1250;  // each of them is looked at from each point within a step

// Tries ever shorter chords between the points of a polyline until the points between stay near enough to each chord.
class SamplingStepSearch {
 public:
  SamplingStepSearch(Arr<double[3]> const& points, double tol) : m_points(points), m_tol(tol) {
    double length = 0;
    for (int i = 0; i + 1 < points.size(); ++i) {
      m_lengths.append(vecDist(points[i], points[i + 1]));
      m_lengthsUpTo.append(length += m_lengths.back());
    }
    m_step = length / m_lengths.size();
  }

  double run() {
    int const last = m_lengths.size();
    double const length = m_lengthsUpTo.back();
    if (last < 4 || !(length > m_tol)) return m_step;
    m_step = length / std::max(8, last / MOST_SEGMENTS_PER_STEP);
    for (int start = 0, end = last; end > start && last * m_step > MIN_TOTAL_STEPS;) {
      shorten(start, &end);
      if (end == start || checkChord(start, end)) {
        ++start;
        end = last;
      } else {
        --end;
      }
    }
    return m_step;
  }

 private:
  double getLength(int start, int end) const {
    return m_lengthsUpTo[end - 1] - (start > 0 ? m_lengthsUpTo[start - 1] : 0);
  }

  // Moves the end back until the polyline reaches it within a step, then one on.
  void shorten(int start, int* end) const {
    double const lengthBefore = start > 0 ? m_lengthsUpTo[start - 1] : 0;
    auto const isWithinStep = [&](double lengthUpTo) { return lengthUpTo - lengthBefore <= m_step; };
    double const* const lengths = m_lengthsUpTo.data();
    int const reached =
        static_cast<int>(std::partition_point(lengths + std::max(start, 1), lengths + *end, isWithinStep) - lengths);
    if (reached < *end) *end = reached > start ? reached + 1 : reached;
  }

  // Shortens the step when a point between lies too far off the chord.
  bool checkChord(int start, int end) {
    double dir[3];
    vecSub(m_points[end], m_points[start], dir);
    if (vecUnit(dir)) return false;
    double distBefore = 0, dist = linePntDist(m_points[start + 1], m_points[start], dir);
    for (int k = start + 1; k < end; ++k) {
      double const distAfter = linePntDist(m_points[k + 1], m_points[start], dir);
      double const before = m_lengths[k - 1], after = m_lengths[k];
      double const slope = std::min(std::abs(dist - distBefore) / (before + DOUBLE_EPS),
                                    std::abs(distAfter - dist) / (after + DOUBLE_EPS));
      if (dist + 0.5 * std::max(before, after) * slope > 0.9 * m_tol) {
        double const lengthBefore = start > 0 ? m_lengthsUpTo[start - 1] : 0;
        m_step = std::min(getLength(start, end) - std::min(lengthBefore, m_lengths[end - 1]), m_step);
        return false;
      }
      distBefore = dist;
      dist = distAfter;
    }
    return true;
  }

  Arr<double[3]> const& m_points;
  double m_tol;
  Arr<double> m_lengths, m_lengthsUpTo;  // of each segment; from the first point to the segment's end
  double m_step;
};

Err countSamples(GCurve const& curve, int* count) {
  switch (curve.curveType()) {
    case GCT_LINE:
      *count = 2;
      return ERR_SUCCESS;
    case GCT_ARC:
    case GCT_ELLIPSE:
      *count = 3;
      return ERR_SUCCESS;
    case GCT_HERMITE:
      if (!curve.isKindOf(GHermiteSpline::s_GetARunTimeClass())) return A_FAIL(ERR_FAILURE, 5, "Invalid spline curve");
      *count = 3 * static_cast<GHermiteSpline const&>(curve).getNumParams() - 2;
      return ERR_SUCCESS;
    case GCT_NURBS:
      if (!curve.isKindOf(GNurbSpline::s_GetARunTimeClass()))
        return A_FAIL(ERR_FAILURE, 5, "Invalid NURBS spline curve");
      *count = static_cast<GNurbSpline const&>(curve).getCtrlPnts().size();
      return ERR_SUCCESS;
    case GCT_HELIX:
      *count = std::max(3, 1 + int(3 * (curve.getEndParam(1) - curve.getEndParam(0)) / TWO_PI));
      return ERR_SUCCESS;
    default:
      A_WARN(8, "Unhandled curve type that should be added here");
      *count = 100;
      return ERR_SUCCESS;
  }
}

}

Err determineSamplingStepForPolyline(Arr<double[3]> const& points, double tol, double* step) {
  static char const A_SOURCE[] = "CurveUtilInternal";
  if (step) *step = UNSET_DOUBLE;
  if (points.size() < 2 || !step) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid inputs.");
  *step = SamplingStepSearch(points, tol).run();
  return ERR_SUCCESS;
}

Err approximateAverageDistanceBetweenCurves(GCurve const* c1, GCurve const* c2, double const* p1, double const* p2,
                                            double& average) {
  average = p1 && p2 ? vecDist(p1, p2) : 0;
  GCurve const* const curves[2] = {c1, c2};
  double const* const points[2] = {p1, p2};
  for (int i = 0; i < 2; ++i)
    if (curves[i] ? !curves[i]->isBound() : !points[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (!c1 && !c2) return ERR_SUCCESS;

  int numSamples = 0;
  for (GCurve const* curve : curves) {
    int count = 0;
    if (curve && countSamples(*curve, &count)) return ERR_FAILURE;
    numSamples = std::max(numSamples, count);
  }
  if (numSamples < 2) return A_FAIL(ERR_FAILURE, 5, "Unexpected error");
  double sum = 0;
  for (int k = 0; k < numSamples; ++k) {
    XYZ samples[2];
    for (int i = 0; i < 2; ++i) {
      if (curves[i]) {
        curves[i]->evaluate(true, double(k) / (numSamples - 1), samples[i]);
      } else {
        samples[i] = XYZ(points[i]);
      }
    }
    sum += vecDist(samples[0], samples[1]);
  }
  average = sum / numSamples;
  return ERR_SUCCESS;
}
