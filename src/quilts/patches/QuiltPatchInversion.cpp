#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GPoint.h"
#include "quilts/patches/QuiltPatch.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// One call of findUvForPnt.
struct QuiltPatch::Inversion {
  QuiltPatch const& patch;
  Surface const& seed;
  XYZ pnt;
  bool wantsUV;
  GuessType guessTypes[2];  // by quilt parameter
  UV guess;                 // quilt parameters, 0 where nothing is known
  double tol;
  OwnerArr<GNode>* dbg;
  UV uv;     // result: quilt parameters, if they are wanted
  XYZ foot;  // result

  QuiltPatchSingularity const* findSingularity() const;
  Err invertSingularity(QuiltPatchSingularity const& singularity);
  Err invertOnBelt();
  Err invertOnSurface(Surface const& surface);

 private:
  // False: what was found can't be right, and the guess is of no use. Else err is the answer.
  bool projectWithGuess(Surface const& surface, UV& patchUV, Err& err);
  double getErrorOfGuess(int idx, Surface const& surface, UV const& patchUV, UV const& patchGuess) const;
  bool agreesWithExactGuess(Surface const& surface, UV const& patchUV, UV const& patchGuess) const;
  void reportWorseThanGuess(Surface const& surface, UV const& patchUV, UV const& patchGuess) const;
  Err projectWithoutGuess(Surface const& surface, UV& patchUV);
  double toQuiltParam(int idx, Surface const& surface, UV const& patchUV) const;
  double bringToSeed(int idx, Surface const& surface, double patchParam) const;
};

Err QuiltPatch::findUvForPnt(Surface const* seed, double const* pnt, double* uv, double* projPnt,
                             Surface const** usedSurf, double tol, OwnerArr<GNode>* dbg) const {
  return findUvForPnt(seed, pnt, uv, projPnt, GUESS_NONE, 0, GUESS_NONE, 0, usedSurf, tol, dbg);
}

Err QuiltPatch::findUvForPnt(Surface const* seed, double const* pnt, double* uv, double* projPnt, GuessType guessTypeU,
                             double guessU, GuessType guessTypeV, double guessV, Surface const** usedSurf, double tol,
                             OwnerArr<GNode>* dbg) const {
  if (!seed || !pnt || (!uv && !projPnt))
    return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::findUvForPnt() was called with bad artguments");
  if (!hasGeometry() && m_patchType != PointSingularityWithBeltAndSurface &&
      m_patchType != PointSingularityWithBeltOnly)
    return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::findUvForPnt() should not be called for this kind of patch");
  if (usedSurf) *usedSurf = nullptr;

  UV const guess(guessTypeU == GUESS_NONE ? 0 : guessU, guessTypeV == GUESS_NONE ? 0 : guessV);
  Inversion inversion{*this, *seed, pnt, uv != nullptr, {guessTypeU, guessTypeV}, guess, tol, dbg, {}, {}};
  Err err;
  if (QuiltPatchSingularity const* const singularity = inversion.findSingularity()) {
    err = inversion.invertSingularity(*singularity);
  } else if (m_patchType == PointSingularityWithBeltOnly) {
    err = inversion.invertOnBelt();
  } else {
    Surface const* const surface = m_patchType == SeedSurface ? seed : m_oSurf.get();
    if (!surface) return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::findUvForPnt() - surface is not provided");
    if (usedSurf) *usedSurf = surface;
    err = inversion.invertOnSurface(*surface);
  }
  if (err && err != ERR_SINGULAR) return err;
  if (uv) vecScale2d(inversion.uv, 1, uv);
  if (projPnt) vecScale(inversion.foot, 1, projPnt);
  return err;
}

QuiltPatchSingularity const* QuiltPatch::Inversion::findSingularity() const {
  constexpr double SAME_POINT_TOL = 1e-8;
  for (int i = patch.m_singularities.size() - 1; i >= 0; --i)
    if (vecDist(patch.m_singularities[i].getSingulPoint(), pnt) < SAME_POINT_TOL) return &patch.m_singularities[i];
  return nullptr;
}

// The whole singular line lies in the point, so that the varying parameter can only come from the caller.
Err QuiltPatch::Inversion::invertSingularity(QuiltPatchSingularity const& singularity) {
  int const varIdx = singularity.getVaryingIdx();
  if (!singularity.isSet() || guessTypes[varIdx] != GUESS_EXACT)
    return A_FAIL(ERR_FAILURE, 8,
                  "QuiltPatch::findUvForPnt() was called for a singularity point without guess argument. Cannot "
                  "proceed");
  uv[varIdx] = guess[varIdx];
  uv[1 - varIdx] = singularity.getConstQuiltParam();
  foot = singularity.getSingulPoint();
  return ERR_SINGULAR;
}

Err QuiltPatch::Inversion::invertOnBelt() {
  if (!patch.m_oBeltCurve) return A_FAIL(ERR_FAILURE, 8, "Should not be a case");
  double t, dist;
  bool isFound = false;
  if (patch.m_oBeltCurve->projectPoint(pnt, foot, &t, /*normalized=*/true, &dist, &isFound, /*extended=*/true) ||
      !isFound)
    return A_FAIL(ERR_FAILURE, 8, "Failed to project a point on belt curve");
  if (dist > tol) return A_FAIL(ERR_FAR_POINT, 8, "A point that should lie on a belt is %g away from it", dist);

  int const varIdx = std::abs(patch.m_coefU) >= DOUBLE_EPS ? 0 : 1;
  double const coefs[2] = {patch.m_coefU, patch.m_coefV}, shifts[2] = {patch.m_shiftU, patch.m_shiftV};
  uv[varIdx] = (t - shifts[varIdx]) / coefs[varIdx];
  uv[1 - varIdx] = shifts[1 - varIdx];
  if (guessTypes[1 - varIdx] == GUESS_EXACT && std::abs(guess[1 - varIdx] - uv[1 - varIdx]) > DOUBLE_EPS)
    A_WARN(8, "Should not be a case");
  return ERR_SUCCESS;
}

Err QuiltPatch::Inversion::invertOnSurface(Surface const& surface) {
  UV patchUV;
  Err err = ERR_SUCCESS;
  bool const hasGuess = guessTypes[0] != GUESS_NONE || guessTypes[1] != GUESS_NONE;
  if (patch.m_oAdapter || !hasGuess || !projectWithGuess(surface, patchUV, err))
    err = projectWithoutGuess(surface, patchUV);
  if (err) return err;
  if (wantsUV) uv = UV(toQuiltParam(0, surface, patchUV), toQuiltParam(1, surface, patchUV));
  return ERR_SUCCESS;
}

bool QuiltPatch::Inversion::projectWithGuess(Surface const& surface, UV& patchUV, Err& err) {
  UV const patchGuess = patch.toPatchUV(guess);
  double dist;
  if (surface.projectPntToSurfwGuess(pnt, patchUV, &dist, patchGuess))
    return A_FAIL(false, 8, "The projection with a guess failed. The mesh should not suffer");
  if (dist > tol) {
    err = A_FAIL(ERR_FAR_POINT, 8, "Surprisingly the point does not lie on the surface");
    return true;
  }
  if (!agreesWithExactGuess(surface, patchUV, patchGuess))
    return A_FAIL(false, 8, "The projection with a guess does not match the exact guess");
  reportWorseThanGuess(surface, patchUV, patchGuess);
  surface.evaluate(patchUV, foot);
  err = ERR_SUCCESS;
  return true;
}

constexpr double GUESS_TOL = 1e-4;

// By the parameter of the surface that a quilt parameter drives. Whole periods are no error: a quilt goes all around, again and
// again, where a projection answers within one turn.
double QuiltPatch::Inversion::getErrorOfGuess(int idx, Surface const& surface, UV const& patchUV,
                                              UV const& patchGuess) const {
  int const patchIdx = patch.toPatchIdx(idx);
  double const expected = patchGuess[patchIdx];
  double found = patchUV[patchIdx], period;
  if (!patch.m_oAdapter && surface.isParamCyclic(patchIdx, &period)) found = putInRange(found, expected, period);
  return std::abs(found - expected);
}

bool QuiltPatch::Inversion::agreesWithExactGuess(Surface const& surface, UV const& patchUV,
                                                 UV const& patchGuess) const {
  int const exactIdx = guessTypes[1] == GUESS_EXACT ? 1 : 0;
  if (guessTypes[exactIdx] != GUESS_EXACT) return true;
  double const error = getErrorOfGuess(exactIdx, surface, patchUV, patchGuess);
  if (error <= GUESS_TOL) return true;
  double corners[2][2];
  if (surface.getWorkingCorners(corners) && surface.getEnvelopeCorners(corners))
    return A_FAIL(true, 8, "Most strange - no envelope");
  int const patchIdx = patch.toPatchIdx(exactIdx);
  return error <= GUESS_TOL * (corners[1][patchIdx] - corners[0][patchIdx]);
}

void QuiltPatch::Inversion::reportWorseThanGuess(Surface const& surface, UV const& patchUV,
                                                 UV const& patchGuess) const {
  constexpr double NOTABLE_DIFFERENCE = 0.001, MUCH_BETTER = 0.75;
  XYZ atGuess, atResult;
  surface.evaluate(patchGuess, atGuess);
  surface.evaluate(patchUV, atResult);
  double const guessDist = vecDist(pnt, atGuess), dist = vecDist(pnt, atResult);
  if (std::abs(guessDist - dist) > NOTABLE_DIFFERENCE && guessDist < MUCH_BETTER * dist)
    A_WARN(8,
           "Surface::projectPntToSurfwGuess() misbehaves - my guess was much better that its own solution. The mesh "
           "will not fail but still - interesting");
}

Err QuiltPatch::Inversion::projectWithoutGuess(Surface const& surface, UV& patchUV) {
  double dist;
  Err err;
  if (patch.m_oAdapter) {
    SurfaceAdapter::SingularityType type;
    err = patch.m_oAdapter->projectPntToSurf(&surface, pnt, patchUV, foot, &dist, &type, nullptr);
    if (err == ERR_SINGULAR) A_WARN(8, "Strange - good singularities should be handled before");
  } else {
    err = surface.projectPntToSurf(pnt, patchUV, &dist);
  }
  if (err && err != ERR_SINGULAR && err != ERR_NO_SINGLE_POINT)
    return A_FAIL(ERR_FAILURE, 8, "The projection failed. The mesh will suffer");
  if (!patch.m_oAdapter) surface.evaluate(patchUV, foot);
  if (dist > tol) {
    if (dbg) {
      dbg->append(new GPoint(pnt));
      dbg->append(new GPoint(foot));
    }
    return ERR_FAR_POINT;
  }
  UV const patchGuess = patch.toPatchUV(guess);
  for (int idx = 0; idx < 2; ++idx)
    if (guessTypes[idx] != GUESS_NONE && getErrorOfGuess(idx, surface, patchUV, patchGuess) > GUESS_TOL)
      return A_FAIL(ERR_FAILURE, 8, "The projection does not match the guess. The mesh will suffer");
  return ERR_SUCCESS;
}

double QuiltPatch::Inversion::toQuiltParam(int idx, Surface const& surface, UV const& patchUV) const {
  if (guessTypes[idx] == GUESS_EXACT) return guess[idx];
  int const patchIdx = patch.toPatchIdx(idx);
  double const coef = patchIdx == 0 ? patch.m_coefU : patch.m_coefV;
  if (std::abs(coef) >= DOUBLE_EPS)
    return (bringToSeed(idx, surface, patchUV[patchIdx]) - (patchIdx == 0 ? patch.m_shiftU : patch.m_shiftV)) / coef;
  return A_FAIL(guess[idx], 8,
                "QuiltPatch::findUvForPnt() was called with zero quilt-patch translation coefficient and with "
                "non-precise guess");
}

// A surface without bounds answers in any turn, and a quilt may hold only some of them: those around its seed.
double QuiltPatch::Inversion::bringToSeed(int idx, Surface const& surface, double patchParam) const {
  int const patchIdx = patch.toPatchIdx(idx);
  double period;
  UV seedCenter;
  if (guessTypes[idx] != GUESS_NONE || patch.m_oAdapter || surface.isEnvelopeSet() ||
      !surface.isParamCyclic(patchIdx, &period) || !seed.isParamCyclic(idx) || !seed.isEnvelopeSet() ||
      seed.getCenterOfEnvelope(seedCenter)) {
    return patchParam;
  }
  return putInRange(patchParam, patch.toPatchUV(seedCenter)[patchIdx], period);
}
