#include "quilts/loops/SurfaceQuiltLoop.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/BruteForceClosestPoint.h"
#include "gnodeutil/EquipartitionPolycurve.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

SurfaceQuiltLoop::SurfaceQuiltLoop(SurfaceQuiltLoop&& other) noexcept : m_open(other.m_open) {
  m_curves.swap(other.m_curves);
  m_loopPatchIdxs.swap(other.m_loopPatchIdxs);
}

SurfaceQuiltLoop& SurfaceQuiltLoop::operator=(SurfaceQuiltLoop&& other) noexcept {
  m_open = other.m_open;
  m_curves.swap(other.m_curves);
  m_loopPatchIdxs.swap(other.m_loopPatchIdxs);
  return *this;
}

SurfaceQuiltLoop::~SurfaceQuiltLoop() = default;

void SurfaceQuiltLoop::clear() {
  m_open = true;
  m_curves.clear();
  m_loopPatchIdxs.clear();
}

void SurfaceQuiltLoop::append(Owner<GCurve> curve, std::pair<int, int> patchIdxs) {
  m_curves.append(std::move(curve));
  m_loopPatchIdxs.append(patchIdxs);
}

void SurfaceQuiltLoop::set(Owner<GCurve>& curve, bool open) {
  Owner<GCurve> taken = std::move(curve);  // may lie in this loop
  clear();
  m_open = open;
  append(std::move(taken), NO_PATCH);
}

void SurfaceQuiltLoop::set(OwnerArr<QuiltPatchCurve>& curves, bool open) {
  clear();
  m_open = open;
  for (int i = 0; i < curves.size(); ++i)
    append(std::move(curves[i]->getCurveFW()), {curves[i]->getPatchIdxU(), curves[i]->getPatchIdxV()});
}

static bool hasAllCurves(OwnerArr<GCurve> const& curves) {
  for (int i = 0; i < curves.size(); ++i)
    if (!curves[i]) return false;
  return true;
}

double getGapBetween(GCurve const& before, GCurve const& after) {
  XYZ end, start;
  before.getEnd(1, end);
  after.getEnd(0, start);
  return vecDist(end, start);
}

Err SurfaceQuiltLoop::set(SurfaceQuiltLoop* before, OwnerArr<GCurve>& middle, SurfaceQuiltLoop* after, bool open,
                          Arr<std::pair<int, int>>* middleIdxs) {
  if (middleIdxs && middleIdxs->empty()) middleIdxs = nullptr;
  int const numMiddle = middle.size();
  if (numMiddle == 0 || !middle[0] || !middle[numMiddle - 1] || (middleIdxs && middleIdxs->size() != numMiddle))
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  if (before && before->m_curves.empty()) before = nullptr;
  if (after && after->m_curves.empty()) after = nullptr;

  // All is checked before anything moves, so that a failure leaves the parts whole.
  if (!hasAllCurves(middle) || (before && !hasAllCurves(before->m_curves)) || (after && !hasAllCurves(after->m_curves)))
    return A_FAIL(ERR_FAILURE, 8, "Missing curve - strange");
  double const tol = TessEpsCntrl().getVertexEps();
  if ((after && getGapBetween(*middle[numMiddle - 1], *after->m_curves[0]) > tol) ||
      (before && getGapBetween(*before->m_curves[before->m_curves.size() - 1], *middle[0]) > tol))
    return A_FAIL(ERR_FAILURE, 8, "Cannot assemble a quilt loop out of disconnected parts");

  SurfaceQuiltLoop joined;
  joined.m_open = open;
  if (before) joined.takeCurves(*before);
  for (int i = 0; i < numMiddle; ++i)
    joined.append(std::move(middle.slot(i)), middleIdxs ? (*middleIdxs)[i] : NO_PATCH);
  if (after) joined.takeCurves(*after);
  *this = std::move(joined);
  return ERR_SUCCESS;
}

void SurfaceQuiltLoop::takeCurves(SurfaceQuiltLoop& other) {
  for (int i = 0; i < other.m_curves.size(); ++i) append(std::move(other.m_curves.slot(i)), other.getPatchIdxs(i));
  other.clear();
}

void SurfaceQuiltLoop::flip() {
  if (m_curves.size() != m_loopPatchIdxs.size()) return A_WARN(8, "Cannot flip an inconsistent quilt loop");
  for (int i = 0, j = m_curves.size() - 1; i < j; ++i, --j) {
    m_curves.slot(i).swap(m_curves.slot(j));
    std::swap(m_loopPatchIdxs[i], m_loopPatchIdxs[j]);
  }
  for (int i = 0; i < m_curves.size(); ++i)
    if (m_curves[i]) m_curves[i]->flip();
}

Err SurfaceQuiltLoop::copyInterval(bool normalized, PolycurveParam start, PolycurveParam end, OwnerArr<GNode>* nodes,
                                   OwnerArr<GCurve>* curves) const {
  bool isCollapsed = false;
  if (!nodes == !curves || !validateAndTightenInterval(normalized, start, end, &isCollapsed, nullptr))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (isCollapsed) return ERR_SUCCESS;
  GCurve const &first = *m_curves[start.curve], &last = *m_curves[end.curve];
  if (normalized) {
    start.param = first.rawParam(start.param);
    end.param = last.rawParam(end.param);
  }
  auto const append = [&](Owner<GCurve> piece) {
    if (nodes)
      nodes->append(std::move(piece));
    else
      curves->append(std::move(piece));
  };
  Owner<GCurve> piece = first.copy();
  if (start.curve == end.curve && end.param > start.param) {
    piece->boundCurve(start.param, end.param);
    append(std::move(piece));
    return ERR_SUCCESS;
  }
  piece->setEndParam(0, start.param);
  append(std::move(piece));
  for (int i = (start.curve + 1) % m_curves.size(); i != end.curve; i = (i + 1) % m_curves.size())
    append(m_curves[i]->copy());
  piece = last.copy();
  piece->setEndParam(1, end.param);
  append(std::move(piece));
  return ERR_SUCCESS;
}

Err SurfaceQuiltLoop::copyWhole(OwnerArr<GNode>* nodes) const {
  if (!nodes) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  for (int i = m_curves.size() - 1; i >= 0; --i) {
    if (m_curves[i])
      nodes->append(m_curves[i]->copy());
    else
      A_WARN(8, "Missing curve - strange");
  }
  return ERR_SUCCESS;
}

Err SurfaceQuiltLoop::makePolycurve(Arr<GCurve const*>& out) const {
  if (!m_open) return A_FAIL(ERR_FAILURE, 8, "I do not see why this function is used for an closed loop. Suspiciuos");
  return ::makePolycurve(m_curves, out) ? A_FAIL(ERR_FAILURE, 8, "Corrupted loop?") : ERR_SUCCESS;
}

bool SurfaceQuiltLoop::validateAndTightenInterval(bool normalized, PolycurveParam& start, PolycurveParam& end,
                                                  bool* collapsed, bool* moved) const {
  return !tightenPolycurveInterval(m_curves, m_open, normalized, start, end, collapsed, moved);
}

Err SurfaceQuiltLoop::equipartitionInParametricSpace(PolycurveParam start, PolycurveParam end, int n,
                                                     Arr<PolycurveParam>& out) const {
  Arr<GCurve const*> curves;
  if (::makePolycurve(m_curves, curves))
    return A_FAIL(ERR_FAILURE, 8, "Contains NULL curves - shoudl not be the case. Failing equipartition");
  PolycurveParam const bounds[2] = {start, end};
  return equipartitionPolycurveInParametricSpace(curves, n, &out, bounds);
}

Err SurfaceQuiltLoop::bruteForceFindClosestPoint(double const* pnt, int samples, PolycurveParam& param,
                                                 double& dist) const {
  dist = UNSET_DOUBLE;
  param = {-1, 0};
  for (int i = m_curves.size() - 1; i >= 0 && dist >= DOUBLE_EPS; --i) {
    double t, d;
    if (bruteForceFindClosestPointOnCurve(m_curves[i], pnt, samples, t, d)) return ERR_BAD_ARGUMENTS;
    if (!(d < dist)) continue;
    dist = d;
    param = {i, t};
  }
  return ERR_SUCCESS;
}

Err SurfaceQuilt::convertPatchCurvesToQuiltLoop(OwnerArr<QuiltPatchCurve>& chain, SurfaceQuiltLoop& loop) const {
  loop.clear();
  bool isComplete = true;
  for (int i = 0; i < chain.size(); ++i) {
    if (!chain[i]) {
      loop.append(nullptr, SurfaceQuiltLoop::NO_PATCH);
      isComplete = false;
      continue;
    }
    std::pair<int, int> const patchIdxs(chain[i]->getPatchIdxU(), chain[i]->getPatchIdxV());
    isComplete = isComplete && chain[i]->getCurve();
    loop.append(std::move(chain[i]->getCurveFW()),
                isBasePatchByIdx(patchIdxs.first, patchIdxs.second) ? SurfaceQuiltLoop::NO_PATCH : patchIdxs);
  }
  return isComplete ? ERR_SUCCESS : A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
}
