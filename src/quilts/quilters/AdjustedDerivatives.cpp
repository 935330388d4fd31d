/*
 * Evaluates a point of a surface with both first derivatives and, on a side of a given box,
 * corrects the lengths of the derivatives. Eight samples are taken along a way into the box, and
 * their derivative lengths are extrapolated back to the start. A vanishing derivative can be
 * replaced on request: an isoline gives it a provisional length and the first sample its
 * direction. Directions that exist are left as they are.
 */
#include "quilts/quilters/AdjustedDerivatives.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceQuilt";

namespace {

// Lengths of derivatives along a way into the box, and the mean of what they let expect at its start. Places close to the start
// weigh more.
class LengthExtrapolation {
 public:
  // Takes the length as a constant plus a multiple of the squared way, and finds the constant from
  // this sample and the one before: 5 at way 1 and 8 at way 2 give the slope 3 / 3 = 1 and the
  // constant 8 - 1 * 4 = 4. The first sample has no predecessor and contributes the length at the
  // start. step must be positive, or the slope divides by zero.
  void addSample(double step, double const (&lengths)[2], double const (&lengthsAtStart)[2]) {
    double const way = m_way + step;
    double const weight = 1 / guardedSqrt(way);
    for (int k = 0; k < 2; ++k) {
      double const slope = (lengths[k] - m_lengths[k]) / (way * way - m_way * m_way);
      m_sums[k] += weight * (m_way == 0 ? lengthsAtStart[k] : lengths[k] - slope * way * way);
      m_lengths[k] = lengths[k];
    }
    m_weights += weight;
    m_way = way;
  }
  double getMean(int k) const { return m_sums[k] / m_weights; }

 private:
  double m_way = 0, m_weights = 0;
  double m_lengths[2] = {0, 0}, m_sums[2] = {0, 0};
};

}

// 0 or 1 for the low or the high side on which a parameter lies, else -1.
static int findSide(double const (*env)[2], double const* uv, int k) {
  if (std::abs(env[0][k] - uv[k]) < DOUBLE_EPS) return 0;
  return std::abs(env[1][k] - uv[k]) < DOUBLE_EPS ? 1 : -1;
}

// The average over the box of the derivative by parameter j; 0 without an isoline.
static Err findFakeLength(Surface const& surf, double const* uv, double const (*env)[2], int j, double& length) {
  length = 0;
  Owner<GCurve> curve;
  // Without an isoline the length stays 0 and the caller leaves the derivative alone; only a curve
  // without length is an error.
  if (surf.createIsoparametricCurve(j, env[0][j], env[1][j], uv[1 - j], &curve) || !curve) return ERR_SUCCESS;
  length = curve->approxLength() / (env[1][j] - env[0][j]);
  if (length > DOUBLE_EPS) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8, "Did not manage to fake a derivative (magnitude was not found). Interesting. Failing");
}

Err evaluateUvOnSurfAdjsutingDerivScale(Surface const* surf, double const* uv, double* pnt, double (*derivs)[3],
                                        double const (*env)[2], int fakeIdx) {
  if (!surf || !uv || !pnt || !derivs ||
      (env && (env[1][0] - env[0][0] < DOUBLE_EPS || env[1][1] - env[0][1] < DOUBLE_EPS)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!env && fakeIdx != -1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Contradictory arguments");
  surf->evaluate(uv, pnt, derivs);
  double lengths[2];
  bool isLive[2];
  for (int k = 0; k < 2; ++k) {
    lengths[k] = vecLength(derivs[k]);
    isLive[k] = lengths[k] > DOUBLE_EPS;
  }
  if (!env || (!isLive[0] && !isLive[1] && fakeIdx == -1)) return ERR_SUCCESS;
  int const sides[2] = {findSide(env, uv, 0), findSide(env, uv, 1)};
  if (sides[0] < 0 && sides[1] < 0) return ERR_SUCCESS;

  double fakeLength = 0;
  int const fake = fakeIdx == 0 ? 0 : 1;
  if (fakeIdx != -1 && !isLive[fake]) {
    if (Err const err = findFakeLength(*surf, uv, env, fake, fakeLength)) return err;
    if (fakeLength > 0) {
      isLive[fake] = true;
      lengths[fake] = fakeLength;
    }
  }

  constexpr int SAMPLES = 8;
  constexpr double FIRST_SAMPLE = 0.04, SAMPLE_STEP = 0.015;  // of the box
  UV sample = uv, step;
  for (int k = 0; k < 2; ++k) {
    if (sides[k] < 0) continue;
    // On the high side of a range from 0 to 10 this is -10, so the samples run from 9.6 in steps
    // of 0.15 down to 8.55. At a corner both parameters move.
    double const inwards = sides[k] == 0 ? env[1][k] - env[0][k] : env[0][k] - env[1][k];
    sample[k] += FIRST_SAMPLE * inwards;
    step[k] = SAMPLE_STEP * inwards;
  }
  LengthExtrapolation extrapolation;
  XYZ previous = pnt;
  for (int i = 0; i < SAMPLES; ++i) {
    XYZ samplePnt;
    double sampleDerivs[2][3];
    surf->evaluate(sample, samplePnt, sampleDerivs);
    if (i == 0 && fakeLength > 0) {
      vecScale(sampleDerivs[fake], 1, derivs[fake]);
      double length;
      if (vecUnit(derivs[fake], nullptr, &length))
        return A_FAIL(ERR_FAILURE, 8,
                      "Did not manage to fake a derivative (direction was not found). Interesting. Failing");
      vecScale(derivs[fake], fakeLength / length, derivs[fake]);
    }
    double const dist = vecDist(previous, samplePnt);
    // Coinciding samples would make the slope in addSample() divide by zero.
    if (dist < DOUBLE_EPS)
      return A_FAIL(ERR_SUCCESS, 8, "Unexpected. Self-intersecting surface?. Derivatives will not be adjusted.");
    extrapolation.addSample(dist, {vecLength(sampleDerivs[0]), vecLength(sampleDerivs[1])}, lengths);
    sample = sample + step;
    previous = samplePnt;
  }
  // A derivative that is still zero has no length to divide by and stays zero.
  for (int k = 0; k < 2; ++k)
    if (isLive[k]) vecScale(derivs[k], extrapolation.getMean(k) / lengths[k], derivs[k]);
  return ERR_SUCCESS;
}
