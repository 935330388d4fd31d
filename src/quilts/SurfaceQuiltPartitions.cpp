// Places on iso-parametric chains of a quilt as quilt parameters.
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchIsoCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

static bool isWithin(double x, double low, double high) { return x >= low - DOUBLE_EPS && x <= high + DOUBLE_EPS; }

// Places on one curve must be at least DOUBLE_EPS apart to count as ordered; on different curves
// the curve index alone decides.
static bool isAfter(PolycurveParam const& place, PolycurveParam const& previous) {
  if (place.curve != previous.curve) return place.curve > previous.curve;
  return place.param - previous.param >= DOUBLE_EPS;
}

// Points on a cyclic surface may be found some turns away from the piece.
static Err bringIntoRange(Surface const* surface, int idx, double low, double high, double& value) {
  if (isWithin(value, low, high)) return ERR_SUCCESS;
  double period = 0;
  if (!surface || !surface->isParamCyclic(idx, &period) || period < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "QuiltPatch::findUvForPnt() returns unexpected and unacceptable data or QuiltPatchIsoCurve was not "
                  "set properly");
  bool const isAbove = value >= low;
  // Whole periods bring the value to less than one period above low. With period 4 and the range
  // 10 to 12, both 19 (two turns down) and 3 (two turns up) become 11.
  double const turns = isAbove ? -std::floor((value - low) / period) : std::ceil((low - value) / period);
  value += turns * period;
  // A value just short of low + period gets no turn from the floor, though one more period down
  // puts it just below low and within the tolerance. This last shift catches such cases.
  if (turns == 0 || !isWithin(value, low, high)) value += value >= low ? -period : period;
  if (isWithin(value, low, high)) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8,
                "QuiltPatch::findUvForPnt() returns unexpected and unacceptable data or QuiltPatchIsoCurve was not set "
                "properly. (even after periodical adjastment)");
}

// Goes through space: the piece is evaluated at t and the patch is asked for the uv of that point.
// The uv estimated from the ranges of the piece is just the guess for that search.
static Err findQuiltParam(QuiltPatch const& patch, Surface const* seed, QuiltPatchIsoCurve const& piece, double t,
                          int idx, double& value) {
  constexpr double TOL = 0.001;
  GCurve const& curve = *piece.getCurve();
  double const low = piece.getIsoQuiltRange0(), high = piece.getIsoQuiltRange1();
  XYZ pnt;
  curve.evaluate(/*normalized=*/false, t, pnt);
  UV guess;
  int const varIdx = piece.getVarIdx() == 0 ? 0 : 1;
  // The share of the curve covered at t is carried over to the quilt range: a quarter of the way
  // on a range from 2 to 6 gives 3.
  guess[varIdx] = low + (high - low) * curve.normalizeParam(t);
  guess[1 - varIdx] = piece.getIsoQuiltValue();
  QuiltPatch::GuessType guessTypes[2] = {QuiltPatch::GUESS_EXACT, QuiltPatch::GUESS_EXACT};
  guessTypes[idx] = QuiltPatch::GUESS_APPROXIMATE;

  UV uv;
  Surface const* surface = nullptr;
  Err const err = patch.findUvForPnt(seed, pnt, uv, nullptr, guessTypes[0], guess.u, guessTypes[1], guess.v, &surface,
                                     TOL, nullptr);
  value = uv[idx];
  // At a singularity the uv that was found is still used.
  if (err && err != ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::findUvForPnt() failed");
  return bringIntoRange(surface, idx, low, high, value);
}

// The places must come in ascending order, and out gets one parameter for each at the same index.
// After a failure out may be partly filled.
Err SurfaceQuilt::translatePartitionsIntoUVs(OwnerArr<QuiltPatchIsoCurve> const& pieces,
                                             Arr<PolycurveParam> const& partitions, int index, double low, double high,
                                             Arr<double>& out) const {
  int const idx = index == 0 ? 0 : 1;
  out.resize(partitions.size());
  for (int k = partitions.size() - 1; k >= 0; --k) {
    PolycurveParam const& place = partitions[k];
    if (k > 0 && !isAfter(place, partitions[k - 1]))
      return A_FAIL(ERR_FAILURE, 8,
                    "SurfaceQuilt::translatePartitionsIntoUVs() encountered partition parameters in a wrong order");
    if (place.curve < 0 || place.curve >= pieces.size())
      return A_FAIL(ERR_FAILURE, 8,
                    "SurfaceQuilt::translatePartitionsIntoUVs() encountered illegal curve idx in a partition point");
    char const* const missingCurve =
        "SurfaceQuilt::translatePartitionsIntoUVs() encountered a missing curve in a polycurve";
    QuiltPatchIsoCurve const* const piece = pieces[place.curve];
    if (!piece || !piece->getCurve()) return A_FAIL(ERR_FAILURE, 8, "%s", missingCurve);
    int const iu = piece->getPatchIdxU(), iv = piece->getPatchIdxV();
    if (iu < 0 || iu >= m_dividersU.size() || iv < 0 || iv >= m_dividersV.size())
      return A_FAIL(ERR_FAILURE, 8,
                    "SurfaceQuilt::translatePartitionsIntoUVs() encountered a curve in a polycurve referring to the "
                    "illegal patch "
                    "indices");
    QuiltPatch const* const patch = getPatchByIndices(iu, iv);
    if (!patch) return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::translatePartitionsIntoUVs() encountered an empty patch");
    if (!piece->getCurve()->isParamWithin(place.param)) return A_FAIL(ERR_FAILURE, 8, "%s", missingCurve);

    if (Err const err = findQuiltParam(*patch, getSeedSurface(), *piece, place.param, idx, out[k])) return err;
    // findQuiltParam has checked the value against the range of its piece; this is the range that
    // the caller allows.
    if (!isWithin(out[k], low, high))
      return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::findUvForPnt() returns unexpected and unacceptable data");
  }
  // The end of one piece and the start of the next pass isAfter by their curve indices, yet may
  // give the same parameter, so the results are tested as well. The negated comparison also
  // refuses NaN.
  for (int k = out.size() - 1; k > 0; --k)
    if (!(out[k - 1] < out[k]))
      return A_FAIL(ERR_FAILURE, 8,
                    "SurfaceQuilt::translatePartitionsIntoUVs() managed to produce parameters out of the order");
  return ERR_SUCCESS;
}
