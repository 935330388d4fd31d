// Bicubic spline surfaces that follow a function: a grid that is refined where they are too far from it.
#include <algorithm>
#include <cmath>
#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

class HermiteSurf::Approximation {
 public:
  Approximation(HermiteSurf& surface, HermiteSrfApproximatorHelper& helper, bool const* fixedParams)
      : m_surface(surface),
        m_helper(helper),
        m_refines{!fixedParams || !fixedParams[0], !fixedParams || !fixedParams[1]},
        m_params{helper.m_InitUParamSet, helper.m_InitVParamSet} {}

  Err run();

 private:
  // The span in u and that in v.
  struct Cell {
    int span[2];
  };

  int getNumNodes(int dir) const { return m_params[dir].size() - (m_periodic[dir] ? 1 : 0); }
  bool isPeriodicBothWays() const { return m_periodic[0] && m_periodic[1]; }

  Err sampleNode(int i, int j, SplineSrfNode* node) const;
  Err sampleAllNodes();
  Err computeSurface() const;
  Err findFailingCells(Arr<Cell>* failing, double* maxDistSq) const;
  bool shouldCheck(Cell const& cell, double const* extent) const;
  Err checkCell(Cell const& cell, double const* extent, bool* fails, double* distSq) const;
  Err stopEarlyIfLarge(Arr<int> const* spans, double maxDistSq, bool* stops) const;
  Err limitNodes(Arr<int>* spans);
  void splitCells(Arr<Cell> const& failing, Arr<int> const* spans);
  Err splitSpans(int dir, Arr<int> const& spans);

  HermiteSurf& m_surface;
  HermiteSrfApproximatorHelper& m_helper;
  bool const m_refines[2];
  Arr<double> m_params[2];
  bool m_periodic[2] = {false, false};
  Arr<SplineSrfNode> m_nodes;  // the function at the parameters, u fastest; the surface's tangents are smoother
  Arr<Cell> m_cellsToCheck;
  std::optional<int> m_lastRefined;  // the direction that was last refined alone
};

Err HermiteSurf::approximateFcn(HermiteSrfApproximatorHelper& helper, bool const* fixedParams, Err* evalErr,
                                bool reparameterize, TrfUV* uvTrf) {
  if (evalErr) *evalErr = ERR_SUCCESS;
  if (uvTrf) uvTrf->identity();
  if (helper.m_InitUParamSet.size() < 2 || helper.m_InitVParamSet.size() < 2)
    return A_FAIL(ERR_FAILURE, 8,
                  "m_InitUParamSet and m_InitVParamSet must be initialized before calling "
                  "HermiteSurf::approximateFcn.");

  helper.setEvalErr(ERR_SUCCESS);
  helper.m_ranOutOfNodes = false;
  if (Err const err = Approximation(*this, helper, fixedParams).run()) {
    m_constructedOK = false;
    if (evalErr) *evalErr = helper.getEvalErr();
    return err == ERR_SINGULAR || helper.getEvalErr() == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  }
  unsetEnvelope();
  updateEnvelopeForPnt(UV(m_uParams.front(), m_vParams.front()));
  updateEnvelopeForPnt(UV(m_uParams.back(), m_vParams.back()));

  double domain[2][2];
  if (!reparameterize || getDomainForUniformizedParameterization(domain)) return ERR_SUCCESS;
  return reparameterizeForNewDomain(domain, uvTrf) ? ERR_FAILURE : ERR_SUCCESS;
}

Err HermiteSurf::Approximation::run() {
  if (Err const err = m_helper.determineTolerances()) return err;
  for (int dir = 0; dir < 2; ++dir)
    if (Err const err = m_helper.periodicityCheckFcn(dir, &m_periodic[dir])) return err;
  if (Err const err = sampleAllNodes()) return err;
  for (int j = 0; j + 1 < m_params[1].size(); ++j)
    for (int i = 0; i + 1 < m_params[0].size(); ++i) m_cellsToCheck.append(Cell{{i, j}});

  // Small grids may take longer.
  int maxRounds = 15;
  for (int round = 0; round < maxRounds; ++round) {
    if (Err const err = computeSurface()) return err;
    int64_t const size = int64_t(m_params[0].size()) * m_params[1].size();
    if (round == maxRounds - 1 && ((size < 1000 && maxRounds < 40) || (size < 2000 && maxRounds < 20))) maxRounds += 5;

    Arr<Cell> failing;
    double maxDistSq = 0;
    if (Err const err = findFailingCells(&failing, &maxDistSq)) return err;
    if (failing.empty()) return ERR_SUCCESS;

    Arr<int> spans[2];
    for (int dir = 0; dir < 2; ++dir) {
      if (!m_refines[dir]) continue;
      for (Cell const& cell : failing) spans[dir].append(cell.span[dir]);
      std::sort(spans[dir].begin(), spans[dir].end());
      spans[dir].resize(int(std::unique(spans[dir].begin(), spans[dir].end()) - spans[dir].begin()));
    }
    bool stops = false;
    if (Err const err = stopEarlyIfLarge(spans, maxDistSq, &stops)) return err;
    if (stops) return ERR_SUCCESS;
    if (Err const err = limitNodes(spans)) return err;
    splitCells(failing, spans);
    for (int dir = 0; dir < 2; ++dir)
      if (Err const err = splitSpans(dir, spans[dir])) return err;
  }
  return A_FAIL(ERR_FAILURE, 5, "HermiteSurf::approximateFcn did not converge.");
}

Err HermiteSurf::Approximation::sampleNode(int i, int j, SplineSrfNode* node) const {
  bool const needsDerivs = !isPeriodicBothWays();
  return m_helper.evaluateOrKeepErr(UV(m_params[0][i], m_params[1][j]), node->m_iPoint,
                                    needsDerivs ? node->m_iTangent : nullptr,
                                    needsDerivs ? node->m_iMixedDer : nullptr);
}

Err HermiteSurf::Approximation::sampleAllNodes() {
  for (int j = 0; j < getNumNodes(1); ++j)
    for (int i = 0; i < getNumNodes(0); ++i)
      if (Err const err = sampleNode(i, j, &m_nodes.extend())) return err;
  return ERR_SUCCESS;
}

Err HermiteSurf::Approximation::computeSurface() const {
  int const counts[2] = {getNumNodes(0), getNumNodes(1)};
  Arr<double[3]> points, twists, endTangents[2];
  points.reserve(m_nodes.size());
  twists.reserve(m_nodes.size());
  for (SplineSrfNode const& node : m_nodes) {
    points.append(node.m_iPoint);
    twists.append(node.m_iMixedDer);
  }
  for (int dir = 0; dir < 2; ++dir)
    for (int const end : {0, counts[dir] - 1})
      for (int k = 0; k < counts[1 - dir]; ++k)
        endTangents[dir].append(m_nodes[dir == 0 ? k * counts[0] + end : end * counts[0] + k].m_iTangent[dir]);
  return m_surface.compute(m_params[0].size(), m_params[1].size(), points, m_periodic, &m_params[0], &m_params[1],
                           m_periodic[0] ? nullptr : &endTangents[0], m_periodic[1] ? nullptr : &endTangents[1],
                           /*cornerTwists=*/nullptr, isPeriodicBothWays() ? nullptr : &twists)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

Err HermiteSurf::Approximation::findFailingCells(Arr<Cell>* failing, double* maxDistSq) const {
  for (Cell const& cell : m_cellsToCheck) {
    double extent[2];
    for (int dir = 0; dir < 2; ++dir)
      extent[dir] = std::abs(m_params[dir][cell.span[dir] + 1] - m_params[dir][cell.span[dir]]);
    if (extent[0] < DOUBLE_EPS || extent[1] < DOUBLE_EPS || !shouldCheck(cell, extent)) continue;
    bool fails = true;
    double distSq = 0;
    if (Err const err = checkCell(cell, extent, &fails, &distSq)) return err;
    if (distSq > *maxDistSq || std::isnan(distSq)) *maxDistSq = distSq;
    if (fails) failing->append(cell);
  }
  return ERR_SUCCESS;
}

bool HermiteSurf::Approximation::shouldCheck(Cell const& cell, double const* extent) const {
  if (!m_helper.shouldPreCheckCell()) return true;
  int const i = cell.span[0], j = cell.span[1];
  int const nextI = (i + 1) % getNumNodes(0), nextJ = (j + 1) % getNumNodes(1);
  return m_helper.shouldCheckCell(m_surface.getSplineSrfNode(i, j), m_surface.getSplineSrfNode(nextI, j),
                                  m_surface.getSplineSrfNode(i, nextJ), m_surface.getSplineSrfNode(nextI, nextJ),
                                  extent[0], extent[1]);
}

Err HermiteSurf::Approximation::checkCell(Cell const& cell, double const* extent, bool* fails, double* distSq) const {
  bool isAtBoundary = false;
  double centre[2], P[3], D1[2][3];
  for (int dir = 0; dir < 2; ++dir) {
    int const k = cell.span[dir];
    isAtBoundary |= k == 0 || k == m_params[dir].size() - 2;
    centre[dir] = (m_params[dir][k] + m_params[dir][k + 1]) / 2;
  }
  m_surface.evaluate(centre, P, D1);
  return m_helper.checkFcn(centre, P, D1, isAtBoundary, extent, fails, distSq);
}

// A large grid is left as it is once its points are near enough, even if its directions aren't.
Err HermiteSurf::Approximation::stopEarlyIfLarge(Arr<int> const* spans, double maxDistSq, bool* stops) const {
  constexpr int MANY_PARAMS = 2000, MANY_NODES = 62500;
  int64_t const numU = m_params[0].size() + spans[0].size(), numV = m_params[1].size() + spans[1].size();
  *stops = false;
  if (numU <= MANY_PARAMS && numV <= MANY_PARAMS && numU * numV <= MANY_NODES) return ERR_SUCCESS;
  if (!(maxDistSq >= 0)) return A_FAIL(ERR_FAILURE, 5, "maxDistSq was set incorrectly.");
  *stops = std::sqrt(maxDistSq) < m_helper.getVertexTol() / 2;
  if (*stops)
    A_WARN(5, "Proceeding with a less accurate approximation than desired to avoid an excessive amount of data.");
  return ERR_SUCCESS;
}

// Drops the new parameters of one direction where both together would cost much more.
Err HermiteSurf::Approximation::limitNodes(Arr<int>* spans) {
  constexpr int MAX_NODES = 100001;
  constexpr double WORTH_IT = 0.51;
  int64_t const numU = m_params[0].size(), numV = m_params[1].size();
  int64_t const withNewU = (numU + spans[0].size()) * numV, withNewV = numU * (numV + spans[1].size());
  int64_t const withBoth = (numU + spans[0].size()) * (numV + spans[1].size());
  bool const refinesOne = withBoth > MAX_NODES || (!spans[0].empty() && withNewU < WORTH_IT * withBoth) ||
                          (!spans[1].empty() && withNewV < WORTH_IT * withBoth);
  if (!refinesOne) return ERR_SUCCESS;

  int refined = withNewV < withNewU ? 1 : 0;
  if (m_helper.m_refinesInTurns && m_lastRefined) refined = 1 - *m_lastRefined;
  m_lastRefined = refined;
  if (!spans[refined].empty()) spans[1 - refined].clear();
  int64_t const left = (numU + spans[0].size()) * (numV + spans[1].size());
  if (left > MAX_NODES || (spans[0].empty() && spans[1].empty())) {
    m_helper.m_ranOutOfNodes = true;
    return A_FAIL(ERR_FAILURE, 5, "Approximation by Hermite surface requires too many nodes.");
  }
  return ERR_SUCCESS;
}

// Next come the parts of the cells that failed, at their places in the refined grid.
void HermiteSurf::Approximation::splitCells(Arr<Cell> const& failing, Arr<int> const* spans) {
  m_cellsToCheck.clear();
  for (Cell const& cell : failing) {
    int first[2], count[2];
    for (int dir = 0; dir < 2; ++dir) {
      Arr<int> const& split = spans[dir];
      first[dir] = cell.span[dir] + int(std::lower_bound(split.begin(), split.end(), cell.span[dir]) - split.begin());
      count[dir] = split.empty() ? 1 : 2;
    }
    for (int b = 0; b < count[1]; ++b)
      for (int a = 0; a < count[0]; ++a) m_cellsToCheck.append(Cell{{first[0] + a, first[1] + b}});
  }
}

// Halves spans, given in ascending order. The function is evaluated on the new lines only.
Err HermiteSurf::Approximation::splitSpans(int dir, Arr<int> const& spans) {
  if (spans.empty()) return ERR_SUCCESS;
  constexpr int NEW = -1;
  Arr<double> params;
  Arr<int> indicesBefore;
  for (int i = 0, next = 0; i < m_params[dir].size(); ++i) {
    params.append(m_params[dir][i]);
    indicesBefore.append(i);
    if (next == spans.size() || spans[next] != i) continue;
    params.append((m_params[dir][i] + m_params[dir][i + 1]) / 2);
    indicesBefore.append(NEW);
    ++next;
  }
  Arr<SplineSrfNode> before;
  before.swap(m_nodes);
  int const numColumnsBefore = getNumNodes(0);
  m_params[dir].swap(params);

  m_nodes.reserve(getNumNodes(0) * getNumNodes(1));
  for (int j = 0; j < getNumNodes(1); ++j)
    for (int i = 0; i < getNumNodes(0); ++i) {
      int const column = dir == 0 ? indicesBefore[i] : i, row = dir == 1 ? indicesBefore[j] : j;
      if (column != NEW && row != NEW)
        m_nodes.append(before[row * numColumnsBefore + column]);
      else if (Err const err = sampleNode(i, j, &m_nodes.extend()))
        return err;
    }
  return ERR_SUCCESS;
}
