/*
 * Turns an isoline into numbers that don't depend on its size, and compares two such sets. The
 * sampled points give chord lengths and turning angles, over one segment and over two; the lengths
 * are then divided by the mean segment. A skeleton has to be computed with success before it is
 * compared, as its mean is negative until then.
 */
#include "gnodeutil/CrossSectionSkeleton.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "MockUtils";

static Arr<XYZ> sampleIsoline(Surface const& surface, int numPnts, int varyingIndex, double start, double end,
                              double value) {
  Arr<XYZ> pnts(numPnts);
  double const step = (end - start) / (numPnts - 1);
  double uv[2];
  uv[1 - varyingIndex] = value;
  for (int i = numPnts - 1; i >= 0; --i) {
    // Counted back from end, with start set outright, so that rounding moves neither end.
    uv[varyingIndex] = i == 0 ? start : end - (numPnts - 1 - i) * step;
    surface.evaluate(uv, pnts[i]);
  }
  return pnts;
}

// The lengths of the chords over `span` segments.
static void measureChords(Arr<XYZ> const& pnts, int span, Arr<double>& lengths) {
  lengths.clear();
  for (int i = 0; i + span < pnts.size(); ++i) lengths.append(vecDist(pnts[i], pnts[i + span]));
}

// Not by the arc cosine alone: its noise near 0 would make straight lines differ.
static void measureTurns(Arr<XYZ> const& pnts, int span, Arr<double>& angles) {
  angles.clear();
  // 5 points give 3 turns for a span of 1 and a single one for a span of 2.
  for (int i = 0; i + 2 * span < pnts.size(); ++i)
    angles.append(vecAngle(pnts[i + span] - pnts[i], pnts[i + 2 * span] - pnts[i + span]));
}

Err computeCrossSectionSkeleton(CrossSectionSkeleton& skeleton, Surface const* surface, int numPnts, int varyingIndex,
                                double start, double end, double value) {
  bool const isUsable = surface && numPnts >= 3 && (varyingIndex == 0 || varyingIndex == 1);
  if (!isUsable || start + DOUBLE_EPS > end) A_WARN(8, "Abused by bad arguments");
  if (!isUsable) return ERR_BAD_ARGUMENTS;

  Arr<XYZ> const pnts = sampleIsoline(*surface, numPnts, varyingIndex, start, end, value);
  measureChords(pnts, 1, skeleton.m_distances[0]);
  double sum = 0;
  for (double const length : skeleton.m_distances[0]) sum += length;
  skeleton.m_avgSegLength = sum / (numPnts - 1);
  // Leaves before the divisions below, and the -1 makes the comparison refuse this skeleton.
  if (skeleton.m_avgSegLength < DOUBLE_EPS) {
    skeleton.m_avgSegLength = -1;
    return ERR_SINGULAR;
  }
  measureChords(pnts, 2, skeleton.m_distances[1]);
  for (int i = 0; i < 2; ++i) {
    measureTurns(pnts, i + 1, skeleton.m_angles[i]);
    for (double& distance : skeleton.m_distances[i]) distance /= skeleton.m_avgSegLength;
  }
  return ERR_SUCCESS;
}

// Takes half the tolerance because the sum is twice the mean: 1.0 and 1.1 give 0.1 / 2.1 = 0.048,
// alike for a tolerance of 0.1. Pairs whose sum is near 0 are skipped, to avoid dividing by it.
// Both arrays must have the same length.
static bool areAlike(Arr<double> const& a, Arr<double> const& b, double halfTol) {
  for (int i = a.size() - 1; i >= 0; --i) {
    double const sum = a[i] + b[i];
    if (sum >= DOUBLE_EPS && std::abs(a[i] - b[i]) / sum > halfTol) return false;
  }
  return true;
}

Err compareCrossSectionSkeletons(CrossSectionSkeleton const& a, CrossSectionSkeleton const& b, int* result,
                                 double lengthTol, double angleTol) {
  *result = 0;
  if (a.m_avgSegLength < 0 || b.m_avgSegLength < 0)
    return A_FAIL(ERR_FAILURE, 8, "One of the skeletons is not set. Should not be the case");
  // Lengths of 2 and 3 give 1 / 5 = 0.2, which is the same size for a lengthTol above 0.4.
  double const sum = a.m_avgSegLength + b.m_avgSegLength;
  if (sum < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Skeletons decribe singularities? Should not be the case");

  for (int i = 1; i >= 0; --i) {
    // The sizes are compared first, since areAlike takes its indices from a alone. A difference
    // leaves *result at 0 and isn't an error.
    if (a.m_distances[i].size() != b.m_distances[i].size() || a.m_angles[i].size() != b.m_angles[i].size() ||
        !areAlike(a.m_distances[i], b.m_distances[i], lengthTol / 2) ||
        !areAlike(a.m_angles[i], b.m_angles[i], angleTol / 2))
      return ERR_SUCCESS;
  }
  *result = lengthTol / 2 > std::abs(a.m_avgSegLength - b.m_avgSegLength) / sum ? 1 : 2;
  return ERR_SUCCESS;
}
