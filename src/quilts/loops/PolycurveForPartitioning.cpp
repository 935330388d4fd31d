#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/TextDumps.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuilt";

using PolycurveForPartitioning = SurfaceQuiltLoop::PolycurveForPartitioning;

PolycurveForPartitioning::PolycurveForPartitioning(PolycurveForPartitioning&& other) noexcept
    : m_oFirstPiece(std::move(other.m_oFirstPiece)),
      m_oLastPiece(std::move(other.m_oLastPiece)),
      m_pSplitCurve(other.m_pSplitCurve),
      m_endParams{other.m_endParams[0], other.m_endParams[1]} {
  m_curves.swap(other.m_curves);
  m_origIdxs.swap(other.m_origIdxs);
}

PolycurveForPartitioning& PolycurveForPartitioning::operator=(PolycurveForPartitioning&& other) noexcept {
  m_curves.swap(other.m_curves);
  m_origIdxs.swap(other.m_origIdxs);
  m_oFirstPiece = std::move(other.m_oFirstPiece);
  m_oLastPiece = std::move(other.m_oLastPiece);
  m_pSplitCurve = other.m_pSplitCurve;
  std::copy_n(other.m_endParams, 2, m_endParams);
  return *this;
}

PolycurveForPartitioning::~PolycurveForPartitioning() = default;

void PolycurveForPartitioning::clear() {
  m_curves.clear();
  m_origIdxs.clear();
  m_oFirstPiece.reset();
  m_oLastPiece.reset();
  m_pSplitCurve = nullptr;
  m_endParams[0] = m_endParams[1] = {0, 0};
}

Err SurfaceQuiltLoop::makeOpenedPolycurveForInterval(PolycurveParam start, PolycurveParam end,
                                                     PolycurveForPartitioning& out) const {
  out.clear();
  int const numCurves = m_curves.size();
  if (numCurves == 0) return ERR_FAILURE;
  bool isCollapsed = false;
  if (!validateAndTightenInterval(/*normalized=*/false, start, end, &isCollapsed, nullptr)) return ERR_BAD_ARGUMENTS;
  if (isCollapsed) return ERR_SUCCESS;

  int const numPieces = end.curve - start.curve + 1 + (end < start ? numCurves : 0);
  for (int k = 0; k < numPieces; ++k) {
    int const i = (start.curve + k) % numCurves;
    if (!m_curves[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Missing curve");
    out.m_curves.append(m_curves[i]);
    out.m_origIdxs.append(i);
  }
  out.m_endParams[0] = {0, start.param};
  out.m_endParams[1] = {numPieces - 1, end.param};
  if (start.curve != end.curve) return ERR_SUCCESS;

  out.m_pSplitCurve = m_curves[start.curve];
  out.m_oFirstPiece = out.m_pSplitCurve->copy();
  out.m_oFirstPiece->setEndParam(0, start.param);
  out.m_oLastPiece = out.m_pSplitCurve->copy();
  out.m_oLastPiece->setEndParam(1, end.param);
  out.m_curves.front() = out.m_oFirstPiece.get();
  out.m_curves.back() = out.m_oLastPiece.get();
  return ERR_SUCCESS;
}

Err PolycurveForPartitioning::findNormalLoopParam(PolycurveParam onPolycurve, PolycurveParam& onLoop) const {
  int const i = onPolycurve.curve;
  if (i < 0 || i >= m_curves.size() || !m_curves[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  bool const isPart = m_pSplitCurve && (i == 0 || i == m_curves.size() - 1);
  GCurve const& curve = isPart ? *m_pSplitCurve : *m_curves[i];
  onLoop = {m_origIdxs[i], curve.normalizeParam(onPolycurve.param)};
  return ERR_SUCCESS;
}

void PolycurveForPartitioning::dump(ADumpContext& context, bool full) const {
  if (m_curves.empty()) return context.printf("PolycurveForPartitioning - not set\n");
  bool const hasBothPieces = m_oFirstPiece && m_oLastPiece;
  if (m_curves.size() != m_origIdxs.size() || hasBothPieces != (m_pSplitCurve != nullptr))
    return context.printf("PolycurveForPartitioning - out of synch\n");
  context.printf("PolycurveForPartitioning with %d curves. Interval <%d, %.2f> <%d, %.2f> with copied cirves=%d\n",
                 m_curves.size(), m_endParams[0].curve, m_endParams[0].param, m_endParams[1].curve,
                 m_endParams[1].param, m_pSplitCurve ? 1 : 0);
  context.changeIndent(3);
  for (int i = 0; i < m_curves.size(); ++i) {
    context.printf("%d) origIdx=%d", i, m_origIdxs[i]);
    if (!m_curves[i]) {
      context.printf(" - is not set!!!!!!!!!!!!!!!!");
    } else if (full) {
      context.printf("\n");
      context.changeIndent(9);
      m_curves[i]->dump(context);
      context.changeIndent(-9);
    } else {
      context.printf(" ");
      dumpGCurveEnds(context, m_curves[i]);
    }
  }
  context.changeIndent(-3);
}
