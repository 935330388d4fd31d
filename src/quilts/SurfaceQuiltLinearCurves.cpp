/*
 * Cuts a straight line in the parameter plane of a quilt at the dividers and turns the parts into
 * a chain of space curves. A caller gives a range of one parameter or lets the line span the
 * quilt, where the part over the seed surface can become a single piece. Patch pieces are found
 * strip by strip along the walked parameter, then patch by patch across it, and are added by
 * appendLinearPiece. The chain is built in ascending order; validateQuiltPolyCurve then checks its
 * gaps and reverses it if asked.
 */
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/LinesAndPlanes.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// The line a·u + b·v + c = 0 as seen by somebody who walks along one of the two parameters.
struct SurfaceQuilt::ParamLine {
  double a, b, c;
  int idx;  // the parameter walked along

  bool isNone() const { return std::abs(a) < DOUBLE_EPS && std::abs(b) < DOUBLE_EPS; }
  // With a near zero the line is v = -c / b, with b near zero it is u = -c / a. One of getOther
  // and getAlong would then divide by almost nothing, so they serve oblique lines.
  bool isIso() const { return std::abs(a) < DOUBLE_EPS || std::abs(b) < DOUBLE_EPS; }
  double getIsoValue() const { return std::abs(a) < DOUBLE_EPS ? -c / b : -c / a; }
  double getOther(double t) const { return idx == 0 ? -(a * t + c) / b : -(b * t + c) / a; }
  // Inverse of getOther. On u + 2v - 4 = 0 walked along u, getOther(2) gives v = 1 and getAlong(1)
  // gives u = 2 again.
  double getAlong(double other) const { return idx == 0 ? -(b * other + c) / a : -(a * other + c) / b; }
};

// What becomes of patches that are no surface, and whether there was one.
struct SurfaceQuilt::SingularPatches {
  bool areIncluded;
  bool* found;  // may be null

  void report() const {
    if (found) *found = true;
  }
};

// With t0 > t1 the chain is still built from the lower to the higher value and reversed at the
// end. A range of no length, or one that yields no piece, gives ERR_SINGULAR.
Err SurfaceQuilt::createLinearParametricPolyCurve(OwnerArr<QuiltPatchCurve>& chain, int idx, double t0, double t1,
                                                  double a, double b, double c, bool includeSingular,
                                                  bool* singular) const {
  constexpr double POINT_TOL = 1e-4;
  chain.clear();
  if (singular) *singular = false;
  ParamLine const line{a, b, c, idx};
  if (line.isNone()) return A_FAIL(ERR_FAILURE, 8, "Invalid line equation");
  auto const evaluateOnLine = [&](double t, XYZ& pnt) {
    UV uv;
    int singulId;
    (void)getUvForPntOnALine(idx, t, a, b, c, uv);
    return evaluateUVq(uv, pnt, singulId, /*normal=*/nullptr, /*approximateNormal=*/false);
  };
  if (std::abs(t0 - t1) < DOUBLE_EPS) {
    // A range of no length has no curve, but the caller can still learn whether the line meets a
    // singularity there, so its middle is evaluated.
    if (singular) {
      XYZ pnt;
      Err const err = evaluateOnLine((t0 + t1) / 2, pnt);
      *singular = err == ERR_SINGULAR || err == ERR_NO_SINGLE_POINT;
    }
    return ERR_SINGULAR;
  }

  double const low = std::min(t0, t1), high = std::max(t0, t1);
  if (createLinearParametricPolyCurveInRange(chain, a, b, c, idx, low, high, includeSingular, singular)) {
    chain.clear();
    return A_FAIL(ERR_FAILURE, 8, "Failed. Alas");
  }
  if (chain.empty()) return ERR_SINGULAR;

  // The chain still runs upwards here, so its first piece must start at low and its last must end
  // at high. This has to precede validateQuiltPolyCurve, which may reverse the order. An end that
  // evaluates to ERR_OUTSIDE is not compared.
  for (int end = 0; end < 2; ++end) {
    XYZ expected, pnt;
    Err const err = evaluateOnLine(end == 0 ? low : high, expected);
    GCurve const* const curve = chain[end == 0 ? 0 : chain.size() - 1]->getCurve();
    if (!curve || (err && err != ERR_SINGULAR && err != ERR_OUTSIDE))
      return A_FAIL(ERR_FAILURE, 8, "End curve is missing or something generally wrong");
    curve->getEnd(end, pnt);
    if (err != ERR_OUTSIDE && !(vecDist(pnt, expected) <= POINT_TOL))
      return A_FAIL(ERR_FAILURE, 8, "Either problems with precision or with a flip");
  }
  if (!validateQuiltPolyCurve(chain, /*reverse=*/t0 > t1)) return ERR_SUCCESS;
  chain.clear();
  return ERR_FAILURE;
}

Err SurfaceQuilt::createLinearParametricPolyCurveInRange(OwnerArr<QuiltPatchCurve>& chain, double a, double b, double c,
                                                         int idx, double low, double high, bool includeSingular,
                                                         bool* singular) const {
  ParamLine const line{a, b, c, idx};
  SingularPatches const singularPatches{includeSingular, singular};
  int const first = getRowColumnIdxForParam(idx, low), last = getRowColumnIdxForParam(idx, high);
  // An iso line stays in one row or column of patches, so the index across is found once. The
  // constant parameter is taken to be the one other than idx.
  int const isoLine = line.isIso() ? getRowColumnIdxForParam(1 - idx, line.getIsoValue()) : 0;
  if (first < 0 || last < 0 || isoLine < 0) return A_FAIL(ERR_FAILURE, 8, "Should not be the case. Failing");
  Arr<double> const& dividers = getDividers(idx);
  for (int i = first; i <= last; ++i) {
    // The outer strips are cut at low and high, the inner ones at the dividers. With dividers 0,
    // 1, 2, 3 and the range 0.5 to 2.5 the strips are 0.5 to 1, 1 to 2 and 2 to 2.5.
    double const t0 = i == first ? low : dividers[i], t1 = i == last ? high : dividers[i + 1];
    if (t1 - t0 < DOUBLE_EPS) continue;
    Err const err = line.isIso() ? appendLinearPiece(line, i, isoLine, t0, t1, singularPatches, chain)
                                 : appendObliquePieces(line, i, t0, t1, singularPatches, chain);
    if (err) return err;
  }
  return ERR_SUCCESS;
}

// The line may pass through several patches between two dividers of the parameter that it runs along.
Err SurfaceQuilt::appendObliquePieces(ParamLine const& line, int i, double t0, double t1,
                                      SingularPatches const& singularPatches, OwnerArr<QuiltPatchCurve>& chain) const {
  Arr<double> const& dividers = getDividers(1 - line.idx);
  double const bottom = dividers.front(), top = dividers.back();
  double w0 = line.getOther(t0), w1 = line.getOther(t1);
  if (std::max(w0, w1) < bottom + DOUBLE_EPS || std::min(w0, w1) > top - DOUBLE_EPS) return ERR_SUCCESS;
  // Where the line leaves the quilt inside the strip, the end moves back to the border and t
  // follows along the line. For u - v = 0 walked along u, with V from 0 to 1, the end t = 1.5, w =
  // 1.5 becomes t = 1, w = 1.
  auto const clampToQuilt = [&](double& w, double& t) {
    if (w >= bottom - DOUBLE_EPS && w <= top + DOUBLE_EPS) return;
    w = std::clamp(w, bottom, top);
    t = line.getAlong(w);
  };
  clampToQuilt(w0, t0);
  clampToQuilt(w1, t1);

  int lowest, highest;
  if (getPatchIdxsForUvRange(1 - line.idx, std::min(w0, w1), std::max(w0, w1), lowest, highest)) return ERR_SUCCESS;
  int const step = w1 <= w0 ? -1 : 1;
  int const first = step > 0 ? lowest : highest, last = step > 0 ? highest : lowest;
  double start = t0;
  for (int k = first; k != last + step; k += step) {
    // Going up, the line leaves patch k at divider k + 1, going down at divider k. With dividers
    // 0, 1, 2 and w falling from 1.5 to 0.5, patch 1 ends where w = 1 and patch 0 takes the rest.
    double const end = k == last ? t1 : line.getAlong(dividers[step > 0 ? k + 1 : k]);
    if (start < t0 - DOUBLE_EPS || start > end) return A_FAIL(ERR_FAILURE, 8, "Error in logic. Failing");
    if (Err const err = appendLinearPiece(line, i, k, start, end, singularPatches, chain)) return err;
    start = end;
  }
  return ERR_SUCCESS;
}

Err SurfaceQuilt::appendLinearPiece(ParamLine const& line, int i, int k, double t0, double t1,
                                    SingularPatches const& singularPatches, OwnerArr<QuiltPatchCurve>& chain) const {
  // i counts along the walked parameter and k across it, so they swap places when the line is
  // walked along v.
  int const iu = line.idx == 0 ? i : k, iv = line.idx == 0 ? k : i;
  QuiltPatch const* const patch = getPatchByIndices(iu, iv);
  if (!patch) return A_FAIL(ERR_FAILURE, 8, "Error in logic. Failing");
  if (!singularPatches.areIncluded && !patch->hasGeometry()) {
    singularPatches.report();
    return ERR_SUCCESS;
  }
  if (std::abs(t0 - t1) < DOUBLE_EPS) return ERR_SUCCESS;
  Owner<GCurve> curve;
  Err const err = line.isIso() ? patch->createIsoParametricCurve(curve, getSeedSurface(), line.idx, t0, t1,
                                                                 line.getIsoValue(), /*flipped=*/nullptr)
                               : patch->createLinearParametricCurve(curve, getSeedSurface(), line.idx, t0, t1, line.a,
                                                                    line.b, line.c);
  // A singular piece is reported and skipped even when singular patches are included, as there is
  // no curve to append.
  if (err == ERR_SINGULAR) {
    singularPatches.report();
    return ERR_SUCCESS;
  }
  if (err) return A_FAIL(ERR_FAILURE, 8, "Did not manage to construct a curve - strange. Failing");
  if (!curve) return ERR_SUCCESS;
  chain.append(new QuiltPatchCurve);
  chain[chain.size() - 1]->set(iu, iv, curve);
  return ERR_SUCCESS;
}

// What lineOverlapsBoxIn2D answers.
enum LineInBox { MISSES = 0, TOUCHES = 1, CROSSES = 2, NO_LINE = 3 };

Err SurfaceQuilt::createSpanningLinearParametricPolyCurve(OwnerArr<QuiltPatchCurve>& chain, double a, double b,
                                                          double c, int* seedPieceIdx, double directionAngle) const {
  chain.clear();
  if (seedPieceIdx) *seedPieceIdx = -1;
  if (m_dividersU.size() < 2 || m_dividersV.size() < 2 || !m_isSet)
    return A_FAIL(ERR_FAILURE, 8, "Should not be called on a quilt which was not set properly");
  double const box[2][2] = {{m_dividersU.front(), m_dividersV.front()}, {m_dividersU.back(), m_dividersV.back()}};
  int idx;
  double low, high;
  switch (lineOverlapsBoxIn2D(a, b, c, box, idx, low, high)) {
    case NO_LINE:
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
    case MISSES:
      return ERR_SUCCESS;
    case TOUCHES:
      return ERR_SINGULAR;
    default:
      break;
  }

  ParamLine const line{a, b, c, idx};
  if (Err const err = fillSpanningChain(line, low, high, chain, seedPieceIdx)) {
    chain.clear();
    return err;
  }
  // The cosine or sine is the component of the wanted direction along the walked parameter. On a
  // line walked along u an angle of pi gives -1 and asks for a reversal; an unset angle asks for
  // none.
  bool isReversed = std::abs(directionAngle) < UNSET_DOUBLE / 2 &&
                    (idx == 0 ? std::cos(directionAngle) : std::sin(directionAngle)) < 0;
  if (high < low) {
    A_WARN(8, "Unexpected");
    isReversed = !isReversed;
  }
  if (validateQuiltPolyCurve(chain, isReversed)) {
    chain.clear();
    return ERR_FAILURE;
  }
  // The reversal has mirrored the positions: in a chain of 5, piece 1 is now piece 3.
  if (isReversed && seedPieceIdx && *seedPieceIdx != -1) *seedPieceIdx = chain.size() - 1 - *seedPieceIdx;
  return ERR_SUCCESS;
}

Err SurfaceQuilt::fillSpanningChain(ParamLine const& line, double low, double high, OwnerArr<QuiltPatchCurve>& chain,
                                    int* seedPieceIdx) const {
  auto const appendPatchByPatch = [&](double t0, double t1) {
    return createLinearParametricPolyCurveInRange(chain, line.a, line.b, line.c, line.idx, t0, t1,
                                                  /*includeSingular=*/false, /*singular=*/nullptr)
               ? A_FAIL(ERR_FAILURE, 8, "Failed. Alas")
               : ERR_SUCCESS;
  };
  if (!seedPieceIdx) return appendPatchByPatch(low, high);

  Envelope base;
  double baseBox[2][2];
  int baseIdx = line.idx;
  double seedLow = 0, seedHigh = 0;
  int const overlap = setAsBaseEnvelope(base) || base.getCorners(baseBox)
                          ? NO_LINE
                          : lineOverlapsBoxIn2D(line.a, line.b, line.c, baseBox, baseIdx, seedLow, seedHigh);
  if (overlap == NO_LINE) return A_FAIL(ERR_FAILURE, 8, "Very strange. Quilt was not set properly?");
  // seedLow and seedHigh are set against low and high below, which makes sense only along the same
  // parameter.
  if (overlap != MISSES && baseIdx != line.idx)
    return A_FAIL(ERR_FAILURE, 8, "Not necessarily illegal but unexpected. Failing");
  if (overlap != CROSSES) return appendPatchByPatch(low, high);

  if (seedLow > low + DOUBLE_EPS)
    if (Err const err = appendPatchByPatch(low, seedLow)) return err;
  Owner<GCurve> curve;
  Err const err =
      getSeedSurface()->createLinearParametricCurve(line.idx, seedLow, seedHigh, line.a, line.b, line.c, &curve);
  // A singular seed curve adds no piece and leaves the seed index at -1. Whether the chain holds
  // without it is decided by the gap test in validateQuiltPolyCurve.
  if (err && err != ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 8, "Failed. Alas");
  if (!err && !curve) A_WARN(8, "Very, very strange");
  if (!err && curve) {
    *seedPieceIdx = chain.size();
    chain.append(new QuiltPatchCurve);
    chain[*seedPieceIdx]->set(QuiltPatchCurve::ON_SEED, QuiltPatchCurve::ON_SEED, curve);
  }
  return seedHigh + DOUBLE_EPS < high ? appendPatchByPatch(seedHigh, high) : ERR_SUCCESS;
}
