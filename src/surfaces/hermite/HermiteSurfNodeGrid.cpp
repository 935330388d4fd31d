// What the grid of nodes as a whole tells: bounds, dumps and drawings.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "HermiteSurf";

Err HermiteSurf::checkNodeGrid() const {
  int const numColumns = getNumNodes(0), numRows = getNumNodes(1);
  if (numColumns < 2 || numRows < 2 || m_NodeArray.size() < 4)
    return A_FAIL(ERR_FAILURE, 8, "Too few parameters or nodes for HermiteSurf.");
  if (int64_t(numColumns) * numRows != m_NodeArray.size()) return A_FAIL(ERR_FAILURE, 8, "Invalid HermiteSurf?");
  return ERR_SUCCESS;
}

// Each patch lies within the hull of its control points: these are a third of a span away from the nodes.
Err HermiteSurf::computeBoundingBoxOfFullSurface(Outline* box) const {
  if (box) box->makeEmpty();
  if (!box || !m_constructedOK)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::computeBoundingBoxOfFullSurface.");
  if (Err const err = checkNodeGrid()) return err;

  // The third of the span before (0) or behind (1) the i-th node of a direction; 0 where there is none.
  auto const getStep = [&](int dir, int i, int side) {
    Arr<double> const& params = getParamArr(dir);
    int span = side == 0 ? i - 1 : i;
    if (span < 0 && m_periodic[dir]) span = params.size() - 2;
    if (span < 0 || span > params.size() - 2) return 0.0;
    return (params[span + 1] - params[span]) / (side == 0 ? -3 : 3);
  };
  for (int j = 0; j < getNumNodes(1); ++j)
    for (int i = 0; i < getNumNodes(0); ++i) {
      SplineSrfNode const& node = m_NodeArray[j * getNumNodes(0) + i];
      double const stepsU[3] = {getStep(0, i, 0), 0, getStep(0, i, 1)};
      double const stepsV[3] = {getStep(1, j, 0), 0, getStep(1, j, 1)};
      for (double const a : stepsU)
        for (double const b : stepsV)
          box->addPoint(XYZ(node.m_iPoint) + XYZ(node.m_iTangent[0]) * a + XYZ(node.m_iTangent[1]) * b +
                        XYZ(node.m_iMixedDer) * (a * b));
    }
  return ERR_SUCCESS;
}

void HermiteSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = HermiteSurf:\n");
  Surface::dump(context);
  if (context.getVerbosity() <= 0) return;

  char const* const names[2] = {"u", "v"};
  for (int dir = 0; dir < 2; ++dir) context.printf("   %s is %speriodic.\n", names[dir], m_periodic[dir] ? "" : "not ");
  for (int dir = 0; dir < 2; ++dir) {
    context.printf("    Spline has %d %s nodes.\n", getParamArr(dir).size(), names[dir]);
    for (double const param : getParamArr(dir)) context.printf("  %sPar = %.2f\n", names[dir], param);
  }
  context.printf("    Spline has %d pnt nodes.\n", m_NodeArray.size());
  if (m_NodeArray.empty() || checkNodeGrid()) return;
  int const numColumns = getNumNodes(0);
  for (int k = 0; k < m_NodeArray.size(); ++k) {
    SplineSrfNode const& node = m_NodeArray[k];
    auto const print = [&](char const* name, double const* vec) {
      context.printf("  %s = (%.2f,%.2f,%.2f)\n", name, vec[0], vec[1], vec[2]);
    };
    context.printf("  u = %.2f  v = %.2f \n", m_uParams[k % numColumns], m_vParams[k / numColumns]);
    print("Point   ", node.m_iPoint);
    print("Tangent u ", node.m_iTangent[0]);
    print("Tangent v ", node.m_iTangent[1]);
    print("Mixed deriv u ", node.m_iMixedDer);
  }
}

Err HermiteSurf::debugDraw(int count, bool drawGrid, bool fullRange) const {
  if (Err const err = checkNodeGrid()) return err;
  if (drawGrid)
    drawNodeGrid();
  else
    drawSamples(count, fullRange);
  return ERR_SUCCESS;
}

void HermiteSurf::drawNodeGrid() const {
  int const numColumns = getNumNodes(0), numRows = getNumNodes(1);
  auto const drawLine = [&](int from, int to) {
    GLine const line(m_NodeArray[from].m_iPoint, m_NodeArray[to].m_iPoint);
    (void)dbgDrawGNode(&line);
  };
  for (int j = 0; j < numRows; ++j)
    for (int i = 0; i + 1 < numColumns; ++i) drawLine(j * numColumns + i, j * numColumns + i + 1);
  for (int i = 0; i < numColumns; ++i)
    for (int j = 0; j + 1 < numRows; ++j) drawLine(j * numColumns + i, (j + 1) * numColumns + i);
}

void HermiteSurf::drawSamples(int count, bool fullRange) const {
  double corners[2][2];
  if (fullRange || count <= 1 || getEnvelopeCorners(corners)) (void)getParamDomain(corners);
  int const counts[2] = {count < 2 ? getNumNodes(0) : count, count < 2 ? getNumNodes(1) : count};
  auto const at = [&](int dir, int k) {
    return std::lerp(corners[0][dir], corners[1][dir], double(k) / (counts[dir] - 1));
  };
  for (int i = 0; i < counts[0]; ++i)
    for (int j = 0; j < counts[1]; ++j) {
      double P[3], D1[2][3];
      evaluate(UV(at(0, i), at(1, j)), P, D1);
      (void)dbgDrawPoint(P);
      for (double const* deriv : D1) {
        if (isNegligible(deriv)) continue;
        GLine const line(P, XYZ(P) + XYZ(deriv));
        (void)dbgDrawGNode(&line);
      }
    }
}
