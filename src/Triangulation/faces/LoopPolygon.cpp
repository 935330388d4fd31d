/*
 * Turns the edge loops of a face into closed polygons in its parameter plane. The builder takes
 * the edges in loop order, reads their stored points in the direction of the loop and adds refined
 * points where two are too far apart across the isolines. Closing then drops a last point that
 * repeats the first. A separate sum over the finished polygons tells which way they run.
 */
#include "Triangulation/faces/LoopPolygon.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceTriangulation";

namespace {

constexpr int MAX_HALVINGS = 30;  // the points are numbered by an int

class PolygonBuilder {
 public:
  PolygonBuilder(Face const* face, int acrossDirection, double stepAcross)
      : m_face(face), m_across(acrossDirection), m_step(stepAcross) {}

  bool addEdge(Edge const* edge) {
    int const numPnts = edge->numPnts();
    // A single point would also make the division by numPnts - 1 below fail.
    if (numPnts < 2) return true;
    m_edge = edge;
    m_side = getSideOfFace(edge, m_face);
    m_isForward = edgeRunsWithLoop(edge, m_side);
    m_curve.reset();
    m_isCurveKnown = false;

    for (int i = 0; i < numPnts; ++i) {
      int const idx = m_isForward ? i : numPnts - 1 - i;
      // The parameter follows from the stored index, as if the points were evenly spaced: with 5
      // points, index 3 has t = 0.75, in whichever direction the loop runs.
      LoopPolygonPoint const pnt{UV(edge->getPnt(idx)[m_side]), double(idx) / (numPnts - 1), edge};
      // The vertex shared with the previous edge is kept once and handed to the new edge. The
      // search for crossings on curves relies on this to find the edge of a segment.
      if (i == 0 && !m_polygon.empty() && vecDist2d(m_polygon.back().uv, pnt.uv) <= DOUBLE_EPS) {
        m_polygon.back().edge = edge;
        m_polygon.back().t = m_isForward ? 0 : 1;
        continue;
      }
      if (i > 0 && !divideStepTo(pnt)) return false;
      m_polygon.append(pnt);
    }
    return true;
  }

  LoopPolygon finish() {
    if (m_polygon.empty()) return std::move(m_polygon);
    UV const gap = m_polygon.front().uv - m_polygon.back().uv;
    if (std::fabs(gap[m_across]) > m_step + DOUBLE_EPS && std::fabs(gap[1 - m_across]) > DOUBLE_EPS) {
      A_WARN(8, "Problem in polygonFromLoop");
    } else if (m_polygon.size() > 1 && vecLength2d(gap) <= DOUBLE_EPS) {
      m_polygon.remove(m_polygon.size() - 1);
    }
    return std::move(m_polygon);
  }

  LoopPolygon takeUnfinished() { return std::move(m_polygon); }

 private:
  // Puts points between the last one and the next where they are too far apart.
  bool divideStepTo(LoopPolygonPoint const& next) {
    LoopPolygonPoint const last = m_polygon.back();
    double const span = std::fabs(next.uv[m_across] - last.uv[m_across]);
    if (m_step < DOUBLE_EPS || !(span >= m_step + DOUBLE_EPS)) return true;
    int numHalvings = 0;
    // With step 1 a span of 3 is halved twice, to 0.75. That makes 4 new points and so 5 pieces,
    // each 0.6 long if the edge runs evenly in t.
    for (double piece = span; piece > m_step - DOUBLE_EPS; piece /= 2) ++numHalvings;
    if (numHalvings > MAX_HALVINGS) return A_FAIL(false, 8, "Something is wrong in polygonFromLoop");

    int const numNew = 1 << numHalvings;
    double const delta = (next.t - last.t) / (numNew + 1.0);
    for (int j = 1; j <= numNew; ++j) {
      double const t = last.t + j * delta;
      m_polygon.append({evalRefined(t), t, m_edge});
    }
    return true;
  }

  UV evalRefined(double t) {
    // The curve is fetched only for an edge that needs dividing, and once. The separate flag keeps
    // a null result from being asked for again.
    if (!m_isCurveKnown) m_curve = getRefinementCurveForEdge(m_edge);
    m_isCurveKnown = true;
    EdgePnt pnt;
    if (!evalRefinedEdgePoint(m_edge, t, &pnt, m_curve.get(), /*refineParam=*/true)) return UV(pnt[m_side]);
    UV uv;
    (void)m_edge->evalUVAlongFaceLoop(toLoopParam(m_edge, m_side, t), m_side, uv);
    return uv;
  }

  Face const* const m_face;
  int const m_across;
  double const m_step;
  LoopPolygon m_polygon;

  // The edge at hand.
  Edge const* m_edge = nullptr;
  int m_side = 0;
  bool m_isForward = true;
  Owner<GCurve> m_curve;
  bool m_isCurveKnown = false;
};

}

LoopPolygon polygonFromLoop(Face const* face, EdgeLoop const* loop, int acrossDirection, double stepAcross) {
  PolygonBuilder builder(face, acrossDirection, stepAcross);
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
    if (!builder.addEdge(it.data())) return builder.takeUnfinished();
  return builder.finish();
}

bool runCounterClockwise(Arr<LoopPolygon> const& polygons) {
  double doubleArea = 0;  // holes count against the rest
  for (LoopPolygon const& polygon : polygons) {
    // A fan of triangles from the first point, each adding twice its signed area. The unit square
    // run counter-clockwise gives 1 + 1 = 2; polygons of fewer than three points add nothing.
    for (int i = 2; i < polygon.size(); ++i)
      doubleArea += vecCross2d(polygon[i - 1].uv - polygon[0].uv, polygon[i].uv - polygon[0].uv);
  }
  return doubleArea >= 0;
}
