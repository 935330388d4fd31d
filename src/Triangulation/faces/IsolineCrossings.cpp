/*
 * Walks the closed boundary polygons of a face and records where they meet the line on which one
 * parameter is constant. Neighbouring points are compared by the side of the line they lie on: a
 * pair that straddles it gives a crossing to both lists, while a point on the line gives one to
 * the list of its neighbour's side. The place of a straddling crossing is interpolated or, on
 * request, found on the curve of the edge, first within a bracket and failing that by Newton
 * steps. Insertion keeps both lists sorted.
 */
#include "Triangulation/faces/IsolineCrossings.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/geometry/SignOf.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

namespace {

// Where an edge, in the parameters of one side, meets the isoline.
class EdgeIsolineBiSolver : public BracketedRoot {
 public:
  EdgeIsolineBiSolver(Edge const* edge, int side, int d, double value)
      : m_edge(edge), m_side(side), m_d(d), m_value(value) {}

  Err f(double t, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    EdgePnt pnt;
    if (Err err = m_edge->evalUV(t, &pnt)) return err;
    *value = pnt[m_side][m_d] - m_value;
    return ERR_SUCCESS;
  }

 private:
  Edge const* const m_edge;
  int const m_side, m_d;
  double const m_value;
};

// The same without a bracket. Squared, so that an edge that only touches the isoline has a solution too.
class EdgeIsolineSolver : public NewtonSolver {
 public:
  EdgeIsolineSolver(Edge const* edge, int side, int d, double value)
      : NewtonSolver(/*numVars=*/1, /*numEqns=*/1, /*maxNumIts=*/10, /*maxHalvings=*/2),
        m_edge(edge),
        m_side(side),
        m_d(d),
        m_value(value) {}

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    EdgePnt pnt, deriv;
    if (Err err = m_edge->evalUV(x[0], &pnt, &deriv)) return err;
    double const coordinate = pnt[m_side][m_d], difference = coordinate - m_value;
    if (values) (*values)[0] = difference * difference;
    if (jacobian) (*jacobian)[0][0] = 2 * difference * deriv[m_side][m_d];
    if (scale) *scale = std::max(coordinate * coordinate, m_value * m_value);
    return ERR_SUCCESS;
  }

 private:
  Edge const* const m_edge;
  int const m_side, m_d;
  double const m_value;
};

// A piece of the boundary polygon with ends on different sides of the isoline.
class CrossedSegment {
 public:
  CrossedSegment(Face const* face, int d, double value, LoopPolygonPoint const& first, LoopPolygonPoint const& second)
      : m_face(face), m_d(d), m_value(value), m_first(first), m_second(second) {
    // The ends lie on different sides, so the sum of the distances is not zero. With the isoline
    // at 2 and ends at 1 and 5 they are 1 and 3, the share is 0.25, and other coordinates of 10
    // and 14 give 11.
    double const e0 = std::fabs(first.uv[d] - value), e1 = std::fabs(second.uv[d] - value);
    m_share = e0 / (e0 + e1);
  }

  double findCoordinate(bool onCurve) const {
    Surface const* const surface = m_face->getSurface();
    if (!onCurve || (surface->isSingularPoint(m_first.uv) && surface->isSingularPoint(m_second.uv)))
      return interpolate(m_first.uv[1 - m_d], m_second.uv[1 - m_d]);

    // At a vertex a point carries the edge that follows it, so the segment lies on the edge of its
    // first point.
    Edge const* const edge = m_first.edge;
    int const side = getSideOfFace(edge, m_face);
    EdgePnt pnt;
    (void)edge->evalUV(findEdgeParam(edge, side), &pnt);
    return pnt[side][1 - m_d];
  }

 private:
  double interpolate(double a, double b) const { return a + m_share * (b - a); }

  double findEdgeParam(Edge const* edge, int side) const {
    bool const isForward = edgeRunsWithLoop(edge, side);
    // The second point may belong to the next edge, or to the start of the same one.
    bool const isOnSameRun = m_second.edge == edge && (m_second.t > m_first.t) == isForward;
    // Where the second point is not further along this run, the bracket reaches to the end of the
    // edge: from t = 0.75 on a forward edge it is 0.75 to 1, whatever t the second point holds.
    double const end = isOnSameRun ? m_second.t : isForward ? 1 : 0;
    double t;
    Err const err = EdgeIsolineBiSolver(edge, side, m_d, m_value).solve(m_first.t, end, &t);
    if (!err) return t;
    Arr<double> params;
    params.append(err == ERR_NONE_FOUND ? t : interpolate(m_first.t, end));
    (void)EdgeIsolineSolver(edge, side, m_d, m_value).solve(params, &params);  // or stays where it started
    return params[0];
  }

  Face const* const m_face;
  int const m_d;
  double const m_value;
  LoopPolygonPoint const &m_first, &m_second;
  double m_share;  // of the segment, up to the isoline
};

// Of crossings at one place the later one comes first.
void insertCrossingSorted(IsolineCrossing const& crossing, Arr<IsolineCrossing>* crossings) {
  int i = crossings->size();
  // Beyond the last entry it is simply appended. Otherwise it goes before the first entry that
  // isn't smaller by at least DOUBLE_EPS: a new 3 put into 1, 3 lands before the old 3.
  if (i > 0 && !(crossing.coordinate > crossings->back().coordinate + DOUBLE_EPS)) {
    i = 0;
    while (i < crossings->size() && !((*crossings)[i].coordinate + DOUBLE_EPS > crossing.coordinate)) ++i;
  }
  crossings->insert(i, crossing);
}

}

void findIsolineCrossings(Face const* face, int d, double value, Arr<LoopPolygon> const& polygons, bool onCurves,
                          Arr<IsolineCrossing>* fromAbove, Arr<IsolineCrossing>* fromBelow) {
  auto const getLevel = [=](UV const& uv) { return signOf(uv[d] - value, STRIP_TOL); };
  for (int loop = 0; loop < polygons.size(); ++loop) {
    LoopPolygon const& polygon = polygons[loop];
    int const numPnts = polygon.size();
    for (int i = 0; i < numPnts; ++i) {
      int const next = i + 1 < numPnts ? i + 1 : 0;
      int const levels[2] = {getLevel(polygon[i].uv), getLevel(polygon[next].uv)};
      // Two ends on the isoline have equal levels too, so a stretch along it counts only where the
      // boundary enters and leaves it.
      if (levels[0] == levels[1] || vecDist2d(polygon[i].uv, polygon[next].uv) <= DOUBLE_EPS) continue;

      if (levels[0] && levels[1]) {
        double const coordinate = CrossedSegment(face, d, value, polygon[i], polygon[next]).findCoordinate(onCurves);
        for (Arr<IsolineCrossing>* crossings : {fromAbove, fromBelow})
          insertCrossingSorted({loop, i, next, coordinate}, crossings);
        continue;
      }
      // Just one end is on the isoline here. A boundary passing through that point gives one
      // crossing to each list, from its two segments; one that touches it from above gives two to
      // fromAbove, which keeps the count even.
      int const onIsoline = levels[0] ? next : i;
      IsolineCrossing const crossing{loop, (onIsoline + numPnts - 1) % numPnts, (onIsoline + 1) % numPnts,
                                     polygon[onIsoline].uv[1 - d]};
      insertCrossingSorted(crossing, levels[0] + levels[1] > 0 ? fromAbove : fromBelow);
    }
  }
}
