/*
 * Holds one piece of a polycurve on a quilt together with the indices of the patch it belongs to,
 * and works on chains of such pieces. A chain can be searched for the point nearest to a target,
 * or checked for gaps and turned round.
 */
#include "quilts/curves/QuiltPatchCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/PolycurveFunctions.h"

static char const A_SOURCE[] = "SurfaceQuilt";

A_CLASS(QuiltPatchCurve, ADDTable{8,
                                  1,
                                  {A_FIELD(QuiltPatchCurve, m_oCurve), A_FIELD(QuiltPatchCurve, m_patchIdxU),
                                   A_FIELD(QuiltPatchCurve, m_patchIdxV)}})

QuiltPatchCurve::~QuiltPatchCurve() = default;

// The curve is moved out of the caller's owner.
void QuiltPatchCurve::set(int patchIdxU, int patchIdxV, Owner<GCurve>& curve) {
  m_patchIdxU = patchIdxU;
  m_patchIdxV = patchIdxV;
  m_oCurve = std::move(curve);
}

void QuiltPatchCurve::setAs(QuiltPatchCurve const& other) {
  m_patchIdxU = other.m_patchIdxU;
  m_patchIdxV = other.m_patchIdxV;
  m_oCurve = other.m_oCurve ? other.m_oCurve->copy() : nullptr;
}

// Takes the curve away from other, whereas setAs copies it.
void QuiltPatchCurve::ingest(QuiltPatchCurve& other, bool flip) {
  set(other.m_patchIdxU, other.m_patchIdxV, other.m_oCurve);
  if (m_oCurve && flip) m_oCurve->flip();
}

// The patch indices restrict the search and must be given both or not at all. If no piece
// qualifies, the call still succeeds, with param.curve = -1 and dist = UNSET_DOUBLE, and projPnt
// is left alone.
Err QuiltPatchCurve::findProjectionOn(OwnerArr<QuiltPatchCurve> const& curves, double const* pnt, double* projPnt,
                                      PolycurveParam& param, double* dist, int patchIdxU, int patchIdxV) {
  if (curves.empty() || !pnt || !projPnt || (patchIdxU == ANY_PATCH) != (patchIdxV == ANY_PATCH))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  XYZ const target = pnt;  // the outputs may overwrite it
  param = {-1, 0};
  double best = UNSET_DOUBLE;
  for (int i = curves.size() - 1; i >= 0; --i) {  // of equally near pieces the last one wins
    QuiltPatchCurve const* const piece = curves[i];
    if (!piece || !piece->m_oCurve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad, bad curve");
    if (patchIdxU != ANY_PATCH && (piece->m_patchIdxU != patchIdxU || piece->m_patchIdxV != patchIdxV)) continue;
    XYZ foot;
    double t, footDist;
    bool found = false;
    if (piece->m_oCurve->projectPoint(target, foot, &t, /*normalized=*/false, &footDist, &found, /*extended=*/true))
      return A_FAIL(ERR_FAILURE, 8, "Utility misbehaves");
    if (!found || !(footDist < best)) continue;
    best = footDist;
    param = {i, t};
    vecScale(foot, 1, projPnt);
  }
  if (dist) *dist = best;
  return ERR_SUCCESS;
}

// The pieces must come in order and point forwards, each starting within LARGEST_GAP of the end of
// the one before. An empty chain passes. The tests finish before the reversal begins, so a failure
// leaves the chain as it was.
Err validateQuiltPolyCurve(OwnerArr<QuiltPatchCurve>& curves, bool reverse) {
  constexpr double LARGEST_GAP = 1e-4;
  for (int i = curves.size() - 1; i >= 0; --i)
    if (!curves[i] || !curves[i]->getCurve()) return A_FAIL(ERR_FAILURE, 8, "Curve is missing");
  for (int i = curves.size() - 1; i > 0; --i) {
    XYZ start, endBefore;
    curves[i]->getCurve()->getEnd(0, start);
    curves[i - 1]->getCurve()->getEnd(1, endBefore);
    if (vecDist(start, endBefore) > LARGEST_GAP)
      return A_FAIL(ERR_FAILURE, 8, "Too big gap in a quilt liner parametric curve");
  }
  if (!reverse) return ERR_SUCCESS;
  // Reversal takes both steps: after the swap alone the pieces would still run the old way and
  // their ends would no longer meet.
  for (int i = 0, j = curves.size() - 1; i < j; ++i, --j) curves.slot(i).swap(curves.slot(j));
  for (int i = 0; i < curves.size(); ++i) curves[i]->getCurveFW()->flip();
  return ERR_SUCCESS;
}
