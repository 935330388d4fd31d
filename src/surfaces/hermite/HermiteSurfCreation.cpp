// Bicubic spline surfaces through grids of points.
#include <algorithm>

#include "basalt/Utilities.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

// What `compute` was given. Direction 0 runs along the rows, 1 along the columns.
struct HermiteSurf::GridInput {
  Arr<double[3]> const& points;
  bool periodic[2];
  // In a periodic direction the last parameter closes the loop on the first node, so five
  // parameters go with four nodes.
  int numParams[2], numNodes[2];
  Arr<double> const* params[2];
  Arr<double[3]> const* endTangents[2];
  double const (*cornerTwists)[3];
  Arr<double[3]> const* twists;

  // The node that is the i-th along a direction on the k-th line across it.
  int indexOf(int dir, int i, int k) const { return dir == 0 ? k * numNodes[0] + i : i * numNodes[0] + k; }
  // The remainder brings the closing index back to node 0, so the last span of a periodic line
  // runs from the last node to the first.
  double const* pointAt(int dir, int i, int k) const { return points[indexOf(dir, i % numNodes[dir], k)]; }

  bool isConsistent() const {
    int64_t const numPoints = int64_t(numNodes[0]) * numNodes[1];
    if (points.size() != numPoints) return false;
    for (int dir = 0; dir < 2; ++dir) {
      if (numNodes[dir] < 2) return false;
      if (params[dir] && params[dir]->size() != numParams[dir]) return false;
      // End tangents come as one per line for the start, then one per line for the end; a periodic
      // direction has no ends to take them.
      if (endTangents[dir] && (endTangents[dir]->size() != 2 * numNodes[1 - dir] || periodic[dir])) return false;
    }
    if (cornerTwists && (twists || periodic[0] || periodic[1])) return false;
    if (twists && twists->size() != numPoints) return false;
    // Given twists of either kind need end tangents in at least one direction.
    return (!cornerTwists && !twists) || endTangents[0] || endTangents[1];
  }
};

Err HermiteSurf::compute(int numU, int numV, Arr<double[3]> const& points, bool const* periodic,
                         Arr<double> const* uParams, Arr<double> const* vParams, Arr<double[3]> const* endTangentsU,
                         Arr<double[3]> const* endTangentsV, double const (*cornerTwists)[3],
                         Arr<double[3]> const* twists) {
  bool const closes[2] = {periodic && periodic[0], periodic && periodic[1]};
  // Negative counts are raised to 0 before the subtraction, which could otherwise overflow; the
  // result is below 2 and isConsistent refuses it.
  GridInput const input{points,
                        {closes[0], closes[1]},
                        {numU, numV},
                        {std::max(numU, 0) - closes[0], std::max(numV, 0) - closes[1]},
                        {uParams, vParams},
                        {endTangentsU, endTangentsV},
                        cornerTwists,
                        twists};
  // This test precedes the first change to the surface, so arguments refused here leave it as it
  // was. Later failures, such as parameters that don't increase, leave m_constructedOK false.
  if (!input.isConsistent()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::compute.");

  // From here on the arrays don't fit together until all is done.
  m_constructedOK = false;
  releaseTessGrid();
  for (int dir = 0; dir < 2; ++dir) {
    m_periodic[dir] = closes[dir];
    if (Err const err = takeParams(input, dir)) return err;
  }
  m_NodeArray.resize(points.size());
  for (int dir = 0; dir < 2; ++dir)
    if (Err const err = interpolateLines(input, dir)) return err;
  // Twists come last because an estimated one is built from the tangents of neighbouring nodes,
  // which both passes above must have filled in.
  takeTwists(input);
  m_constructedOK = true;
  return ERR_SUCCESS;
}

// Missing parameters are the running mean, over all lines, of the distances between points.
Err HermiteSurf::takeParams(GridInput const& input, int dir) {
  Arr<double>& params = dir == 0 ? m_uParams : m_vParams;
  int const count = input.numParams[dir];
  params.resize(count);
  if (Arr<double> const* given = input.params[dir]) {
    for (int i = 0; i < count; ++i) {
      params[i] = (*given)[i];
      // The negated test also refuses a NaN. A refused list is left partly copied, which is why
      // m_constructedOK was cleared beforehand.
      if (i > 0 && !(params[i] - params[i - 1] > DOUBLE_EPS))
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input %s parameters are not increasing.", dir == 0 ? "u" : "v");
    }
    return ERR_SUCCESS;
  }
  int const numLines = input.numNodes[1 - dir];
  params[0] = 0;
  for (int i = 0; i + 1 < count; ++i) {
    double sum = 0;
    // Two lines whose first spans measure 1 and 3 give a step of 2. In a periodic direction the
    // last step measures the closing span, through the wrap in pointAt.
    for (int k = 0; k < numLines; ++k) sum += vecDist(input.pointAt(dir, i, k), input.pointAt(dir, i + 1, k));
    params[i + 1] = params[i] + sum / numLines;
  }
  return ERR_SUCCESS;
}

// The nodes take their points and derivatives along a direction from the splines through the lines of points.
Err HermiteSurf::interpolateLines(GridInput const& input, int dir) {
  int const count = input.numParams[dir], numLines = input.numNodes[1 - dir];
  Arr<double[3]> points(count);
  for (int k = 0; k < numLines; ++k) {
    for (int i = 0; i < count; ++i) vecScale(input.pointAt(dir, i, k), 1, points[i]);
    XYZ ends[2];
    if (Arr<double[3]> const* given = input.endTangents[dir])
      for (int end = 0; end < 2; ++end) {
        ends[end] = XYZ((*given)[end * numLines + k]);
        if (!input.params[dir]) (void)ends[end].unit();  // chord lengths go with unit speed
      }
    bool const hasEnds = input.endTangents[dir];
    GHermiteSpline const spline(points, hasEnds ? &ends[0].x : nullptr, hasEnds ? &ends[1].x : nullptr,
                                input.periodic[dir], &getParamArr(dir));
    if (!spline.isConstructed())
      return A_FAIL(ERR_FAILURE, 5, "Cannot construct a spline curve in HermiteSurf::compute.");
    // Runs over nodes, not parameters: the closing parameter of a periodic direction has no node
    // of its own.
    for (int i = 0; i < input.numNodes[dir]; ++i) {
      SplineSrfNode& node = m_NodeArray[input.indexOf(dir, i, k)];
      // The point is stored in the first pass alone, as lines of both directions meet in the same
      // node; the second pass adds just its tangent.
      spline.evaluate(false, getParamArr(dir)[i], dir == 0 ? node.m_iPoint : nullptr, node.m_iTangent[dir]);
    }
  }
  return ERR_SUCCESS;
}

void HermiteSurf::takeTwists(GridInput const& input) {
  int const lastColumn = input.numNodes[0] - 1, lastRow = input.numNodes[1] - 1;
  for (int j = 0; j <= lastRow; ++j)
    for (int i = 0; i <= lastColumn; ++i) {
      int const index = input.indexOf(0, i, j);
      double* const twist = m_NodeArray[index].m_iMixedDer;
      // Corner twists are ordered by column, then by row: index 0 is (0, 0), 1 is (0, last row), 2
      // is (last column, 0) and 3 is (last column, last row).
      bool const isCorner = (i == 0 || i == lastColumn) && (j == 0 || j == lastRow);
      if (input.twists)
        vecScale((*input.twists)[index], 1, twist);
      else if (input.cornerTwists && isCorner)
        vecScale(input.cornerTwists[(i == 0 ? 0 : 2) + (j == 0 ? 0 : 1)], 1, twist);
      else
        estimateTwist(i, j, twist);
    }
}

// The mean of the slopes, towards each neighbour, of the derivative along the other direction; near neighbours weigh more.
void HermiteSurf::estimateTwist(int i, int j, double* twist) const {
  int const at[2] = {i, j}, counts[2] = {getNumNodes(0), getNumNodes(1)};
  SplineSrfNode const& node = m_NodeArray[j * counts[0] + i];
  XYZ sum;
  double weights = 0;
  for (int dir = 0; dir < 2; ++dir) {
    Arr<double> const& params = getParamArr(dir);
    for (int const side : {-1, 1}) {
      int other[2] = {i, j};
      other[dir] += side;
      // An open edge has no neighbour on this side and leaves the mean to the others; a periodic
      // direction wraps round to the opposite end.
      if (other[dir] < 0 || other[dir] == counts[dir]) {
        if (!m_periodic[dir]) continue;
        other[dir] = side < 0 ? counts[dir] - 1 : 0;
      }
      // The span that the neighbour shares with this node; before the first parameter lies the one that closes the period.
      int const span = side > 0 ? at[dir] : at[dir] > 0 ? at[dir] - 1 : params.size() - 2;
      double const weight = 1 / (params[span + 1] - params[span]);
      XYZ const change =
          XYZ(m_NodeArray[other[1] * counts[0] + other[0]].m_iTangent[1 - dir]) - XYZ(node.m_iTangent[1 - dir]);
      // One factor of weight turns the change into a slope, the other weighs it. A slope of 3 over
      // a span of 1 and one of 6 over a span of 2 give (3 + 3) / 1.5 = 4.
      sum = sum + change * (side * weight * weight);
      weights += weight;
    }
  }
  // With next to no weight the factor is 0, which avoids dividing by zero and yields a zero twist.
  vecScale(sum, std::abs(weights) <= DOUBLE_EPS ? 0 : 1 / weights, twist);
}

namespace {

// An empty list counts as not given.
template <class List>
List const* orNull(List const& list) {
  return list.empty() ? nullptr : &list;
}

// Bad arguments throw, and parameters that don't increase are among them; another failure gives
// null, which callers have to expect.
Owner<HermiteSurf> checkResult(Owner<HermiteSurf> surface, Err err, FunctionId const& id) {
  if (err == ERR_BAD_ARGUMENTS)
    throw ArgumentsInconsistentException(id, "Input data",
                                         "Invalid or inconsistent arguments for HermiteSurface::Create(). The most "
                                         "common case is incorrect number of items in one of the lists.");
  if (err) return nullptr;
  return surface;
}

}

Owner<HermiteSurf> HermiteSurf::create_(int numU, int numV, Arr<XYZ> const& points) {
  Owner<HermiteSurf> surface(new HermiteSurf);
  // The converted points need to live only until compute returns, because the GridInput that
  // refers to them is local to compute.
  Err const err = surface->compute(numU, numV, XYZConversion::convertXYZArrToVec3ds_(points), nullptr);
  return checkResult(std::move(surface), err, getImplementationId(A_SOURCE));
}

Owner<HermiteSurf> HermiteSurf::create_(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV) {
  bool const periodic[2] = {periodicU, periodicV};
  Owner<HermiteSurf> surface(new HermiteSurf);
  Err const err = surface->compute(numU, numV, XYZConversion::convertXYZArrToVec3ds_(points), periodic);
  return checkResult(std::move(surface), err, getImplementationId(A_SOURCE));
}

Owner<HermiteSurf> HermiteSurf::create_(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV,
                                        Arr<double> const& uParams, Arr<double> const& vParams,
                                        Arr<XYZ> const& endTangentsU, Arr<XYZ> const& endTangentsV,
                                        Arr<XYZ> const& cornerTwists, Arr<XYZ> const& twists) {
  bool const periodic[2] = {periodicU, periodicV};
  Arr<double[3]> lists[4];
  Arr<XYZ> const* const given[4] = {&endTangentsU, &endTangentsV, &cornerTwists, &twists};
  for (int i = 0; i < 4; ++i) lists[i] = XYZConversion::convertXYZArrToVec3ds_(*given[i]);
  bool const hasCornerTwists = !cornerTwists.empty();

  Owner<HermiteSurf> surface(new HermiteSurf);
  // compute sees the corner twists as a bare pointer and can't count them, so the count is checked
  // here; a wrong one keeps this initial code and throws like other bad input.
  Err err = ERR_BAD_ARGUMENTS;
  if (!hasCornerTwists || cornerTwists.size() == 4)
    err = surface->compute(numU, numV, XYZConversion::convertXYZArrToVec3ds_(points), periodic, orNull(uParams),
                           orNull(vParams), orNull(lists[0]), orNull(lists[1]),
                           hasCornerTwists ? lists[2].data() : nullptr, orNull(lists[3]));
  return checkResult(std::move(surface), err, getImplementationId(A_SOURCE));
}
