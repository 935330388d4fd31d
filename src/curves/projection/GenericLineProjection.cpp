// The projection of any curve or edge onto a line: samples, and the turning points between them.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "curves/projection/LineExtent.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/nodes/brep/GFace.h"

static char const A_SOURCE[] = "CurveUtilInternal";

namespace {

// A curve or an edge on its way along a line. The parameter of an edge runs from 0 to 1.
class PathAlongLine : public BracketedRoot {
 public:
  PathAlongLine(GCurve const* curve, GEdge const* edge, GLine const& line)
      : m_curve(curve), m_edge(edge), m_line(line) {}

  Err sampleCurve(double const* range, TessEpsCntrl const& tols) {
    double ends[2];
    bool startOpen = false, endOpen = false;
    m_curve->getEndParams(ends, &startOpen, &endOpen);
    if (range)
      std::copy(range, range + 2, ends);
    else if (startOpen && endOpen)
      return A_FAIL(ERR_FAILURE, 5, "Invalid input for projectGenericCurveOrEdgeOnLine; no curve bounds available.");
    // The negated test turns away NaN bounds as well as empty and reversed ranges.
    if (!(ends[0] + DOUBLE_EPS < ends[1]))
      return A_FAIL(ERR_FAILURE, 5, "Invalid input for projectGenericCurveOrEdgeOnLine; degenerate curve bounds.");
    Arr<double[3]> pnts;
    // The tessellation fills m_params while addSamples fills m_places from the points, so both
    // lists get one entry for each sample.
    if (tessellateCurve(m_curve, TessellationTols(tols), &m_params, &pnts, ends) || pnts.size() < 2)
      return A_FAIL(ERR_FAILURE, 5, "Too few tessellation points.");
    addSamples(pnts);
    return ERR_SUCCESS;
  }

  // An edge brings its own points, so no tolerance is needed here. One surface is enough; with
  // two, the index of the simpler one says from which side the points are computed.
  Err sampleEdge() {
    Surface const* surfaces[2] = {nullptr, nullptr};
    for (int side = 0; side < 2; ++side)
      if (GFace const* face = m_edge->getFace(side)) surfaces[side] = face->getSurface();
    if (!surfaces[0] && !surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Edge has no surfaces.");
    int simpler = 0;
    if (chooseSimplerSurface(surfaces[0], surfaces[1], &simpler)) return ERR_FAILURE;
    int const count = m_edge->numPnts();
    if (count < 2) return A_FAIL(ERR_FAILURE, 5, "Too few tessellation points.");
    Arr<double[3]> pnts(count);
    for (int i = 0; i < count; ++i) {
      if (m_edge->getEdgePntXyz(i, simpler, pnts[i])) return ERR_FAILURE;
      // Spreads the parameters evenly by index: five points get 0, 0.25, 0.5, 0.75 and 1.
      m_params.append(static_cast<double>(i) / (count - 1));
    }
    addSamples(pnts);
    return ERR_SUCCESS;
  }

  // The path leaves the chords between its samples by no more than tol: only chords that come as near as that to an
  // extreme sample can hide a farther point.
  Err findExtent(double tol, LineExtent* extent) {
    *extent = LineExtent(m_places[0], m_params[0], m_places[0], m_params[0]);
    for (int i = 1; i < m_places.size(); ++i) extent->include(m_places[i], m_params[i]);
    // Copies, so that turns which widen the extent don't change which of the later chords are
    // searched.
    double const lowest = extent->lowest, highest = extent->highest;
    if (!std::isfinite(lowest) || !std::isfinite(highest))
      return A_FAIL(ERR_FAILURE, 5, "Invalid values for extremeLineParams and/or extremeCrvOrEdgeParams");
    bool const isStraight = m_places.size() == 2;
    if (isStraight || highest - lowest <= DOUBLE_EPS) return ERR_SUCCESS;
    for (int i = 1; i < m_places.size(); ++i) {
      auto const [lower, higher] = std::minmax(m_places[i - 1], m_places[i]);
      // With samples at 0, 4, 7 and 10 and a tol of 0.1, the chord from 4 to 7 is skipped, being 4
      // above the lowest and 3 below the highest. The two outer chords touch an extreme and are
      // searched.
      if (lower - lowest < tol || highest - higher < tol)
        if (includeTurn(m_params[i - 1], m_params[i], extent)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // The function whose root solve seeks: the derivative of the line parameter, that is, the path's
  // velocity along the line. Where it changes sign, the path turns back.
  Err f(double t, double* speed) override {
    double deriv[3];
    if (evaluate(t, nullptr, deriv)) return ERR_FAILURE;
    *speed = vecDot(deriv, m_line.getVec());
    return ERR_SUCCESS;
  }

 private:
  Err evaluate(double t, double* pnt, double* deriv) const {
    // Without a curve the path is the edge. Only the edge's evaluation can report an error here.
    if (!m_curve) return m_edge->evalxyz(t, pnt, deriv, nullptr);
    m_curve->evaluate(false, t, pnt, deriv);
    return ERR_SUCCESS;
  }

  void addSamples(Arr<double[3]> const& pnts) {
    for (auto const& pnt : pnts) m_places.append(getLineParam(m_line, pnt));
  }

  // Looks for a turn between two neighbouring samples. The solver's ERR_BAD_ARGUMENTS is read as a
  // speed with the same sign at both ends, which leaves the samples as the extremes.
  Err includeTurn(double from, double to, LineExtent* extent) {
    double turn = 0, pnt[3];
    Err const err = solve(from, to, &turn);
    if (err == ERR_BAD_ARGUMENTS) return ERR_SUCCESS;  // goes on in one direction
    // ERR_NONE_FOUND is tolerated and the turn is evaluated as it stands. As include only ever
    // widens the extent, a place short of the known extremes changes nothing.
    if ((err && err != ERR_NONE_FOUND) || evaluate(turn, pnt, nullptr)) return ERR_FAILURE;
    extent->include(getLineParam(m_line, pnt), turn);
    return ERR_SUCCESS;
  }

  GCurve const* m_curve;
  GEdge const* m_edge;
  // Held by reference: the line must outlive this object.
  GLine const& m_line;
  // Parallel to m_places: entry i of both belongs to sample i, and findExtent relies on it.
  Arr<double> m_params;
  Arr<double> m_places;  // along the line
};

}

Err projectGenericCurveOrEdgeOnLine(GCurve const* curve, double const* range, GEdge const* edge, GLine const* line,
                                    TessEpsCntrl const& tols, double* tMin, double* tMax, double* atMin,
                                    double* atMax) {
  LineExtent extent;
  // Lowest above highest marks an empty range, which is what the outputs hold if anything below
  // fails.
  extent.lowest = UNSET_DOUBLE;
  extent.highest = -UNSET_DOUBLE;
  extent.write(tMin, tMax, atMin, atMax);
  // Two equal truth values mean that both or neither of curve and edge were given. A range makes
  // sense only with a curve, as an edge is taken whole.
  if ((curve != nullptr) == (edge != nullptr) || (range && !curve) || !line)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectGenericCurveOrEdgeOnLine.");
  PathAlongLine path(curve, edge, *line);
  if (curve ? path.sampleCurve(range, tols) : path.sampleEdge()) return ERR_FAILURE;
  // The added DOUBLE_EPS keeps the tolerance above zero. The comparison in findExtent is strict,
  // so with zero even the chords at the extreme samples would be passed over.
  if (path.findExtent(tols.getTessTol() + DOUBLE_EPS, &extent)) return ERR_FAILURE;
  extent.write(tMin, tMax, atMin, atMax);
  return ERR_SUCCESS;
}
