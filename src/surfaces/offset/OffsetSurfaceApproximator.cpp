#include "surfaces/offset/OffsetSurfaceApproximator.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetTangent.h"

static char const A_SOURCE[] = "OffsetSurfaceApproximator";

struct OffsetSurfaceApproximator::BasisPoint {
  double P[3], D1[2][3], D2[2][2][3], N[3];

  // Where a side of the basis has shrunk to a point.
  bool standsStill(int dir) const {
    return std::all_of(D1[dir], D1[dir] + 3, [](double x) { return std::abs(x) < DOUBLE_EPS; });
  }
};

OffsetSurfaceApproximator::OffsetSurfaceApproximator(double distance, Surface const* basis, double const (*domain)[2])
    : HermiteSrfApproximatorHelper(nullptr), m_basis(basis), m_distance(distance) {
  if (surfaceCast<HermiteSurf>(basis))
    takeParamsOfHermiteSurf();
  else if (basis && domain)
    makeEvenParams(domain);
  else
    A_WARN(8, "Invalid input for OffsetSurfaceApproximator constructor.");
}

// Of very large grids about every other line, so that the refinement has room.
void OffsetSurfaceApproximator::takeParamsOfHermiteSurf() {
  constexpr double MAX_SHARE = 0.2;
  constexpr int FEW = 10;
  auto const& basis = static_cast<HermiteSurf const&>(*m_basis);
  if (basis.getParams(0, m_InitUParamSet) || basis.getParams(1, m_InitVParamSet))
    A_WARN(8, "OffsetSurfaceApproximator constructor failed.");
  int64_t const numNodes = int64_t(m_InitUParamSet.size()) * m_InitVParamSet.size();
  if (!(numNodes > MAX_SHARE * ArrImpl::max_size(sizeof(SplineSrfNode)))) return;
  for (Arr<double>* params : {&m_InitUParamSet, &m_InitVParamSet}) {
    int const n = params->size();
    if (n <= FEW) continue;
    Arr<double> kept;
    for (int i = 0; i < n; ++i)
      if (i < 2 || i >= n - 2 || i % 2 == 0) kept.append((*params)[i]);
    params->swap(kept);
  }
}

void OffsetSurfaceApproximator::makeEvenParams(double const (*domain)[2]) {
  constexpr double CHORD_TOL = 0.08333333333333333;  // an inch
  constexpr double MOST_TURN = 0.7853981633974475;   // an eighth of a turn
  constexpr int MAX_PARAMS = 100;
  double const extent[2] = {domain[1][0] - domain[0][0], domain[1][1] - domain[0][1]};
  if (!(extent[0] > DOUBLE_EPS && extent[1] > DOUBLE_EPS))
    return A_WARN(8, "Invalid domain for OffsetSurfaceApproximator.");
  double steps[2];
  bool isStraight[2] = {false, false};
  if (m_basis->getMeshStep(CHORD_TOL, MOST_TURN, /*useTessGrid=*/true, /*gridMode=*/false, steps, isStraight))
    return A_WARN(8, "getMeshStep failed in OffsetSurfaceApproximator constructor.");

  for (int dir = 0; dir < 2; ++dir) {
    int count = 2;
    if (!isStraight[dir]) {
      if (!(steps[dir] >= DOUBLE_EPS)) {
        A_WARN(5, "Invalid value for uvStep.");
        steps[dir] = 1;
      }
      count = int(std::clamp(std::ceil(extent[dir] / steps[dir]) + 1, 2.0, double(MAX_PARAMS)));
    }
    Arr<double>& params = dir == 0 ? m_InitUParamSet : m_InitVParamSet;
    for (int j = 0; j < count; ++j) {
      double const s = double(j) / (count - 1);
      params.append((1 - s) * domain[0][dir] + s * domain[1][dir]);
    }
  }
}

Owner<HermiteSurf> OffsetSurfaceApproximator::fitSurface(bool setsEnvelope) {
  Owner<HermiteSurf> result(new HermiteSurf);
  result->setOrientFlag(m_basis->getOrientFlag());
  Err err = result->approximateFcn(*this);
  if (err && ranOutOfNodes()) {
    m_refinesInTurns = true;
    err = result->approximateFcn(*this);
  }
  if (err) return nullptr;
  Envelope envelope;
  if (setsEnvelope) (void)m_basis->getEnvelope(&envelope);
  result->setEnvelope(envelope);
  return result;
}

Err OffsetSurfaceApproximator::evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const {
  BasisPoint at;
  m_basis->evaluate(uv, at.P, at.D1, at.D2, at.N);
  if (P) vecLinCom(1, at.P, m_distance, at.N, P);
  if (!D1 && !twist) return ERR_SUCCESS;

  constexpr double VANISHING_SQR = 3.0000000000000004e-16;
  double tangents[2][3];
  computeTangents(uv, at, tangents);
  for (int dir = 0; dir < 2 && D1; ++dir) {
    bool const vanishes = at.standsStill(dir) && vecDot(tangents[dir], tangents[dir]) < VANISHING_SQR;
    vecScale(tangents[dir], vanishes ? 0 : 1, D1[dir]);
  }
  if (twist) computeTwist(uv, tangents, twist);
  return ERR_SUCCESS;
}

void OffsetSurfaceApproximator::computeTangents(double const* uv, BasisPoint const& at, double (*tangents)[3]) const {
  double normalDerivs[2][3];
  bool isSingular = false;
  Err const err = computeSurfaceNormalDerivatives(at.D1, at.D2, at.N, normalDerivs, &isSingular);
  if (err)
    A_WARN(
        5,
        "computeSurfaceNormalDerivatives failed in OffsetSurfaceApproximator::evaluateFcn; using approximate numeric "
        "calculations");
  for (int dir = 0; dir < 2; ++dir) {
    if (err || isSingular)
      computeOffsetTangentByDifference(*m_basis, uv, dir, at.N, m_distance, tangents[dir]);
    else
      vecLinCom(1, at.D1[dir], m_distance, normalDerivs[dir], tangents[dir]);
  }
}

// The mean of four differences of tangents. The step grows until they agree, or until it gets no better.
void OffsetSurfaceApproximator::computeTwist(double const* uv, double const (*tangents)[3], double* twist) const {
  constexpr int MAX_PASSES = 6;
  constexpr double GOOD = 0.05, FAIR = 0.15, WANTED = 0.1, NOISE = 1e-13;
  auto const getSize = [](XYZ const& v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); };
  XYZ mean, best;
  double bestSpread = 0, step = 1e-5;
  for (int pass = 0; pass < MAX_PASSES; ++pass) {
    XYZ estimates[4];
    mean = XYZ();
    for (int i = 0; i < 4; ++i) {
      int const varying = i / 2, other = 1 - varying;
      double const signedStep = i % 2 == 0 ? -step : step;
      UV beside(uv);
      beside[varying] += signedStep;
      double derivs[2][3];
      (void)evaluateFcn(beside, nullptr, derivs, nullptr);
      estimates[i] = (XYZ(derivs[other]) - XYZ(tangents[other])) * (1 / signedStep);
      mean = mean + estimates[i] * 0.25;
    }
    double spread = 0;
    for (XYZ const& estimate : estimates) spread = std::max(spread, getSize(mean - estimate));
    double const size = getSize(mean);

    if (GOOD * size + NOISE > spread) break;
    if (pass > 0 && 2 * spread > bestSpread && FAIR * size + NOISE > spread) {
      mean = best;
      break;
    }
    if (pass == 0 || spread < bestSpread) {
      best = mean;
      bestSpread = spread;
    }
    double const excess = spread / (size + NOISE) / WANTED;
    step *= std::max(10.0, excess * excess);
    if (step > 1.000000001) {
      A_WARN(5, "mixed deriv computations in OffsetSurfaceApproximator::evaluateFcn did not converge with large step");
      break;
    }
    step = std::min(step, 1.0);
  }
  vecScale(mean, 1, twist);
}
