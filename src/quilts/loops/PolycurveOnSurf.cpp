#include "quilts/loops/PolycurveOnSurf.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "gnodeutil/PolycurveIntervals.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "PolycurveOnSurf";

char const* const PolycurveOnSurf::LoopTypeNames[4] = {"NotSetYet", "DegenPoint", "OpenLoop", "ClosedLoop"};

char const* const PolycurveOnSurf::IntervalLocationNames[7] = {
    "Unknown", "Outside", "OuterMostBoundary", "InnerBoundary", "OuterBoundary", "Inside", "Hole"};

PolycurveOnSurf::~PolycurveOnSurf() = default;

void PolycurveOnSurf::reset() {
  m_type = NotSetYet;
  vecZero(m_degenPoint);
  m_curves.clear();
  m_divParams.clear();
  m_locations.clear();
}

bool PolycurveOnSurf::isValid() const {
  if (!hasCurveType()) {
    if (m_curves.empty() && m_divParams.empty() && m_locations.empty()) return true;
    return A_FAIL(false, 8, "Arrays are not empty despite unset or degen status");
  }
  if (m_curves.empty() || m_divParams.size() < 2)
    return A_FAIL(false, 8, "Arrays are empty despite open or close status or not enough division parameters");
  if (m_locations.size() != m_divParams.size() - 1) return A_FAIL(false, 8, "Array sizes are not mutually consistent");
  for (int i = 0; i < m_curves.size(); ++i)
    if (!m_curves[i]) return A_FAIL(false, 8, "NULL curve in a polycurve");
  return areDivParamsValid() && areCurvesConnected() && areLocationsConsistent();
}

bool PolycurveOnSurf::areDivParamsValid() const {
  for (int i = 0; i < m_divParams.size(); ++i) {
    PolycurveParam const& p = m_divParams[i];
    if (p.curve < 0 || p.curve >= m_curves.size())
      return A_FAIL(false, 8, "Nonsensical curve indices in division parameters");
    GCurve const& curve = *m_curves[p.curve];
    if (!(p.param >= curve.getEndParam(0) - DOUBLE_EPS && p.param <= curve.getEndParam(1) + DOUBLE_EPS))
      return A_FAIL(false, 8, "Curve parameters are out of the range in division parameters");
    if (i > 0 && p < m_divParams[i - 1]) return A_FAIL(false, 8, "Division parameters in unnatural order");
  }
  PolycurveParam const &first = m_divParams.front(), &last = m_divParams.back();
  int const lastCurve = m_curves.size() - 1;
  if (first.curve != 0 || std::abs(first.param - m_curves[0]->getEndParam(0)) > DOUBLE_EPS || last.curve != lastCurve ||
      std::abs(last.param - m_curves[lastCurve]->getEndParam(1)) > DOUBLE_EPS)
    return A_FAIL(false, 8, "Division parameters do not cover the whole polycurve");
  return true;
}

bool PolycurveOnSurf::areCurvesConnected() const {
  for (int i = 1; i < m_curves.size(); ++i)
    if (getGapBetween(*m_curves[i - 1], *m_curves[i]) > DOUBLE_EPS) return A_FAIL(false, 8, "Gaps in the polycurve");
  if (m_type == ClosedLoop && getGapBetween(*m_curves[m_curves.size() - 1], *m_curves[0]) > DOUBLE_EPS)
    return A_FAIL(false, 8, "Closed polycurve is not really closed");
  return true;
}

// What lies off the face never borders on what lies inside it.
bool PolycurveOnSurf::areLocationsConsistent() const {
  auto const isOff = [&](int i) { return m_locations[i] == Outside || m_locations[i] == OuterMostBoundary; };
  auto const isWithin = [&](int i) {
    return m_locations[i] == InnerBoundary || m_locations[i] == Inside || m_locations[i] == Hole;
  };
  int const count = m_locations.size();
  for (int i = 0; i < count; ++i) {
    for (int step : {-1, 1}) {
      int const neighbour = (i + step + count) % count;
      if (m_type != ClosedLoop && neighbour != i + step) continue;
      if (isWithin(i) && isOff(neighbour)) return A_FAIL(false, 8, "Inconsistent markup of interval locations (1)");
      if (isOff(i) && isWithin(neighbour)) return A_FAIL(false, 8, "Inconsiste markup of interval locations (2)");
    }
  }
  return true;
}

Err PolycurveOnSurf::getFaceIntervals(Arr<std::pair<int, int>>& divParamIdxs) const {
  divParamIdxs.clear();
  if (!hasCurveType()) return ERR_SUCCESS;
  int const last = m_divParams.size() - 1;
  if (last < 1 || m_locations.size() != last)
    return A_FAIL(ERR_FAILURE, 8, "A method of invalid PolycurveOnSurf is called");

  // A run over the seam of a closed chain is found by starting behind it.
  int seamEnd = 0;
  if (m_type == ClosedLoop && m_locations.front() != Outside && m_locations.back() != Outside) {
    seamEnd = m_locations.find(Outside);
    if (seamEnd < 0) {
      divParamIdxs.append({0, last});
      return ERR_SUCCESS;
    }
  }
  int start = -1;
  for (int i = seamEnd + 1; i <= last; ++i) {
    if (m_locations[i - 1] == Outside) continue;
    if (start < 0) start = i - 1;
    if (i < last && m_locations[i] != Outside) continue;
    divParamIdxs.append({start, i == last && seamEnd > 0 ? seamEnd : i});
    start = -1;
  }
  return ERR_SUCCESS;
}

Err PolycurveOnSurf::getFaceIntervals(Arr<std::pair<PolycurveParam, PolycurveParam>>& params) const {
  params.clear();
  Arr<std::pair<int, int>> idxs;
  if (Err const err = getFaceIntervals(idxs)) return err;
  for (auto const& [first, last] : idxs) params.append({m_divParams[first], m_divParams[last]});
  return ERR_SUCCESS;
}

Err PolycurveOnSurf::copyInterval(int firstDivParam, int lastDivParam, Owner<CurveLoop>& loop) const {
  auto const isIndex = [&](int i) { return i >= 0 && i < m_divParams.size(); };
  if (!isIndex(firstDivParam) || !isIndex(lastDivParam)) return A_FAIL(ERR_FAILURE, 8, "Abused by bad parameters");
  return copyInterval(/*normalized=*/false, m_divParams[firstDivParam], m_divParams[lastDivParam], loop);
}

Err PolycurveOnSurf::copyInterval(bool normalized, PolycurveParam start, PolycurveParam end,
                                  Owner<CurveLoop>& loop) const {
  if (!hasCurveType()) return A_FAIL(ERR_FAILURE, 8, "Applied to inappropriate poly");
  return makeLoopFromPolycurveInterval(normalized, m_curves, m_type == OpenLoop, start, end, loop);
}

template <class Items>
static void reverse(Items& items) {
  std::reverse(items.begin(), items.end());
}

Err PolycurveOnSurf::flip() {
  if (m_type != OpenLoop) return A_FAIL(ERR_SUCCESS, 8, "There should be no good reason to flip such kinds of polys");
  if (m_locations.size() != m_divParams.size() - 1)
    return A_FAIL(ERR_FAILURE, 8, "A poly is very, very inconsistent. No flip for you.");
  // Nothing is turned before all is known to be in order.
  for (int i = 0; i < m_curves.size(); ++i)
    if (!m_curves[i]) return A_FAIL(ERR_FAILURE, 8, "Missing curve. No flip for you");
  for (PolycurveParam const& p : m_divParams)
    if (p.curve < 0 || p.curve >= m_curves.size())
      return A_FAIL(ERR_FAILURE, 8, "Polycurve parameter off the chart. No flip for you.");

  int const last = m_curves.size() - 1;
  Arr<TrfParam> oldToNew(m_curves.size());
  for (int i = 0; i <= last; ++i) m_curves[i]->flip(&oldToNew[i]);
  for (int i = 0, j = last; i < j; ++i, --j) m_curves.slot(i).swap(m_curves.slot(j));
  for (PolycurveParam& p : m_divParams) p = {last - p.curve, oldToNew[p.curve].transformPoint(p.param)};
  reverse(m_divParams);
  reverse(m_locations);
  return ERR_SUCCESS;
}

Err PolycurveOnSurf::absorbAnother(SurfaceQuiltLoop& connection, PolycurveOnSurf& other,
                                   Arr<std::pair<int, int>>* patchIdxs,
                                   Arr<std::pair<int, int>> const* otherPatchIdxs) {
  constexpr std::pair<int, int> NO_PATCH(-1, -1);
  OwnerArr<GCurve>& connecting = connection.getCurvesFW();
  auto const hasEnds = [](OwnerArr<GCurve> const& curves) {
    return !curves.empty() && curves[0] && curves[curves.size() - 1];
  };
  if (&other == this || m_type != OpenLoop || other.m_type != OpenLoop || m_curves.empty() ||
      !m_curves[m_curves.size() - 1] || other.m_curves.empty() || !other.m_curves[0] || !connection.isOpen() ||
      !hasEnds(connecting))
    return A_FAIL(ERR_FAILURE, 8, "The requested poly + loop absorption does not make any sense");
  double const tol = TessEpsCntrl().getVertexEps();
  if (getGapBetween(*m_curves[m_curves.size() - 1], *connecting[0]) > tol ||
      getGapBetween(*connecting[connecting.size() - 1], *other.m_curves[0]) > tol)
    return A_FAIL(ERR_FAILURE, 8, "Too big gaps between components to absorb a poly");

  int const numOwn = m_curves.size(), numConnecting = connecting.size(), numOther = other.m_curves.size();
  bool const hasOwnIdxs = patchIdxs && !patchIdxs->empty(), hasOtherIdxs = otherPatchIdxs && !otherPatchIdxs->empty();
  if ((hasOwnIdxs && patchIdxs->size() != numOwn) || (hasOtherIdxs && otherPatchIdxs->size() != numOther) ||
      connection.getLoopPatchIdxs().size() != numConnecting)
    return A_FAIL(ERR_FAILURE, 8, "Inconsistent size of supporting data");

  if (patchIdxs) {
    while (patchIdxs->size() < numOwn) patchIdxs->append(NO_PATCH);
    patchIdxs->appendAll(connection.getLoopPatchIdxs());
    for (int i = 0; i < numOther; ++i) patchIdxs->append(hasOtherIdxs ? (*otherPatchIdxs)[i] : NO_PATCH);
  }
  for (int i = 0; i < numConnecting; ++i) m_curves.append(std::move(connecting.slot(i)));
  for (int i = 0; i < numOther; ++i) m_curves.append(std::move(other.m_curves.slot(i)));
  for (PolycurveParam const& p : other.m_divParams) m_divParams.append({p.curve + numOwn + numConnecting, p.param});
  m_locations.append(Outside);
  m_locations.appendAll(other.m_locations);
  return ERR_SUCCESS;
}
