#include "pictor/curves/splines/SplineFit.h"

#include <cmath>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/splines/HermiteSpan.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

static char const A_SOURCE[] = "SplineFit";

namespace {
constexpr int MAX_NODES = 20000;

// A span around a corner of the function never gets good. Cutting a corner, even where the function turns back, costs at
// most half of the spline's length there, so this stays within a tenth of the vertex tolerance.
constexpr double MIN_SPAN_LENGTH = 0.2 * TessDefaults::VertexEps;

constexpr double CHECKED_PLACES[] = {0.25, 0.5, 0.75};

bool hasMiddle(double t0, double t1) {
  double const middle = std::midpoint(t0, t1);
  return t0 < middle && middle < t1;
}
}  // namespace

SplineFit::SplineFit(SplineApproximatorHelper& helper) : m_helper(helper) {}

Err SplineFit::run() {
  if (m_helper.m_InitParamSet.size() < 2 || !areAscending(m_helper.m_InitParamSet)) return ERR_BAD_ARGUMENTS;
  m_helper.m_err = ERR_SUCCESS;
  for (double const t : m_helper.m_InitParamSet)
    if (Err const err = addNode(t, &m_nodes)) return err;
  for (bool changed = true; changed;)
    if (Err const err = halveBadSpans(&changed)) return err;
  if (Err const err = acceptUnsettledSpans()) return err;
  return checkPeriodicity();
}

Err SplineFit::failWith(Err fcnErr) {
  m_fcnErr = m_helper.m_err = fcnErr;
  return fcnErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
}

Err SplineFit::addNode(double t, Arr<Node>* nodes) {
  Node node;
  node.t = t;
  if (Err const err = m_helper.evaluateFcn(t, node.pnt, node.deriv)) return failWith(err);
  if (!XYZ(node.pnt).isFinite() || !XYZ(node.deriv).isFinite()) return ERR_FAILURE;
  nodes->append(node);
  return ERR_SUCCESS;
}

// Goes over all spans in turn, so that a difficult place doesn't use up the nodes of the others.
Err SplineFit::halveBadSpans(bool* changed) {
  *changed = false;
  Arr<Node> nodes;
  for (int i = 0; i + 1 < m_nodes.size(); ++i) {
    Node& node = m_nodes[i];
    bool bad = false;
    if (!node.settled)
      if (Err const err = checkSpan(i, &bad)) return err;
    node.settled = !bad;
    nodes.append(node);

    double const end = m_nodes[i + 1].t;
    bool const hasRoom = nodes.size() + m_nodes.size() - i <= MAX_NODES;
    if (!bad || !hasRoom || !hasMiddle(node.t, end)) continue;
    if (Err const err = addNode(std::midpoint(node.t, end), &nodes)) return err;
    *changed = true;
  }
  nodes.append(m_nodes.back());
  m_nodes.swap(nodes);
  return ERR_SUCCESS;
}

Err SplineFit::checkSpan(int i, bool* bad) {
  Node const& start = m_nodes[i];
  Node const& end = m_nodes[i + 1];
  if (!hasMiddle(start.t, end.t)) {  // nothing left to check but the way from end to end
    *bad = vecDist(start.pnt, end.pnt) > TessDefaults::VertexEps;
    return ERR_SUCCESS;
  }
  HermiteSpan const span{start.t, end.t, start.pnt, end.pnt, start.deriv, end.deriv};
  // Not the chord: the ends of a long span may lie side by side.
  double length = 0;
  double last[3];
  vecScale(start.pnt, 1, last);
  *bad = false;
  for (double const place : CHECKED_PLACES) {
    double const t = std::lerp(start.t, end.t, place);
    double derivs[2][3];
    span.evaluate(t, 1, derivs);
    length += vecDist(last, derivs[0]);
    vecScale(derivs[0], 1, last);
    if (*bad) continue;
    *bad = true;
    if (Err const err = m_helper.checkFcn(t, derivs[0], derivs[1], bad))
      return failWith(m_helper.m_err ? m_helper.m_err : err);
  }
  if (length + vecDist(last, end.pnt) < MIN_SPAN_LENGTH) *bad = false;
  return ERR_SUCCESS;
}

// Spans are left over when the nodes ran out or the function jumps.
Err SplineFit::acceptUnsettledSpans() {
  bool allSettled = true;
  for (int i = 0; i + 1 < m_nodes.size(); ++i) {
    Node const& start = m_nodes[i];
    Node const& end = m_nodes[i + 1];
    if (start.settled) continue;
    allSettled = false;
    if (!hasMiddle(start.t, end.t)) return ERR_FAILURE;  // the function jumps
    HermiteSpan const span{start.t, end.t, start.pnt, end.pnt, start.deriv, end.deriv};
    for (double const place : CHECKED_PLACES) {
      double const t = std::lerp(start.t, end.t, place);
      double fitted[1][3], pnt[3];
      span.evaluate(t, 0, fitted);
      if (Err const err = m_helper.evaluateFcn(t, pnt, nullptr)) return failWith(err);
      if (!(vecDist(fitted[0], pnt) <= TessDefaults::VertexEps)) return ERR_FAILURE;
    }
  }
  if (!allSettled) A_WARN(8, "A spline was accepted with a lower accuracy because it has too many nodes.");
  return ERR_SUCCESS;
}

Err SplineFit::checkPeriodicity() {
  bool periodic = false;
  if (Err const err = m_helper.periodicityCheckFcn(&periodic)) return failWith(err);
  Node const& start = m_nodes.front();
  Node const& end = m_nodes.back();
  m_periodic = periodic && vecDist(start.pnt, end.pnt) <= TessDefaults::VertexEps &&
               vecsAreParallelApprox(start.deriv, end.deriv) == 1;
  return ERR_SUCCESS;
}

void SplineFit::getNodes(Arr<double>* params, Arr<double[3]>* pnts, Arr<double[3]>* derivs) const {
  params->clear();
  pnts->clear();
  derivs->clear();
  for (Node const& node : m_nodes) {
    params->append(node.t);
    pnts->append(node.pnt);
    derivs->append(node.deriv);
  }
}
