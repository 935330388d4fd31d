#include "geomops/planeCut/EdgeDips.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/solvers/BracketedRoot.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

// Between two stored points no edge turns by more than a right angle, nor leaves its chord farther than this, in chords.
constexpr double LARGEST_SAG = 0.25;
constexpr double LARGEST_GRAZING_SLOPE = 0.1;

// How high the true edge runs above the plane, not the chords between its stored points.
class HeightOfTrueEdge : public BracketedRoot {
 public:
  HeightOfTrueEdge(Edge const& edge, PlaneCutContext const& ctx)
      : m_edge(edge), m_ctx(ctx), m_refinementCurve(getRefinementCurveForEdge(&edge)) {}

  Err getPnt(double t, EdgePnt* pnt) const {
    return evalRefinedEdgePoint(&m_edge, t, pnt, m_refinementCurve.get(), /*refineParam=*/false);
  }

  Err f(double t, double* value) override {
    EdgePnt pnt;
    if (Err const err = getPnt(t, &pnt)) return err;
    int const side = m_edge.getFace(0) ? 0 : 1;
    XYZ xyz;
    m_edge.getFace(side)->evaluate(pnt[side], xyz);
    *value = m_ctx.height(xyz);
    return ERR_SUCCESS;
  }

 private:
  Edge const& m_edge;
  PlaneCutContext const& m_ctx;
  Owner<GCurve> m_refinementCurve;
};

class DipFinder {
 public:
  DipFinder(Edge const& edge, PlaneCutContext const& ctx, Arr<double>& params, Arr<EdgePnt>& pnts)
      : m_edge(edge),
        m_ctx(ctx),
        m_params(params),
        m_pnts(pnts),
        m_numChords(edge.numPnts() - 1),
        m_vertexTol(ctx.m_newGeom->getVertexTol()) {}

  void find() {
    XYZ before, after;
    (void)m_edge.getEdgePntXyz(0, 0, before);
    for (int i = 1; i <= m_numChords; ++i, before = after) {
      (void)m_edge.getEdgePntXyz(i, 0, after);
      double const heights[] = {m_ctx.height(before), m_ctx.height(after)};
      double const length = vecDist(before, after), reach = LARGEST_SAG * length;
      if (heights[0] * heights[1] > 0 && std::min(std::abs(heights[0]), std::abs(heights[1])) < reach &&
          !(i == 1 && isOnPlane(heights[0])) && !(i == m_numChords && isOnPlane(heights[1]))) {
        addDip(i, length, heights[0] < 0 ? -1 : 1);
      }
    }
  }

 private:
  // From an end of the edge on the plane a second crossing has been sought already.
  bool isOnPlane(double height) const { return std::abs(height) <= m_vertexTol; }

  // The chord that ends at stored point i, on one side of the plane: 1 above, -1 below.
  void addDip(int i, double length, int side) {
    double const start = (i - 1.0) / m_numChords, end = 1.0 * i / m_numChords;
    int const place = static_cast<int>(std::lower_bound(m_params.begin(), m_params.end(), start) - m_params.begin());
    if (place < m_params.size() && m_params[place] <= end) return;

    double const rises[] = {getRise(start, i - 1) * side, getRise(end, i) * side};
    if (!(rises[0] < 0 && rises[1] > 0)) return;
    double const lowest = start + (end - start) * rises[0] / (rises[0] - rises[1]);
    HeightOfTrueEdge edgeHeight(m_edge, m_ctx);
    double height = 0, down = 0, up = 0;
    EdgePnt downPnt, upPnt;
    if (edgeHeight.f(lowest, &height) || height * side > -DOUBLE_EPS || edgeHeight.solve(start, lowest, &down) ||
        edgeHeight.solve(lowest, end, &up) || (up - down) * m_numChords * length < m_vertexTol ||
        edgeHeight.getPnt(down, &downPnt) || edgeHeight.getPnt(up, &upPnt)) {
      return;
    }
    m_params.insert(place, up);
    m_params.insert(place, down);
    m_pnts.insert(place, upPnt);
    m_pnts.insert(place, downPnt);
  }

  // 0: the direction of the edge is unknown.
  double getRise(double t, int i) const {
    XYZ dir;
    EdgePnt const& pnt = m_edge.getPnt(i);
    return m_edge.evalRefinedDir(t, &pnt, /*side=*/-1, dir, /*vec=*/nullptr, /*refined=*/nullptr)
               ? 0
               : vecDot(dir, m_ctx.m_normal);
  }

  Edge const& m_edge;
  PlaneCutContext const& m_ctx;
  Arr<double>& m_params;
  Arr<EdgePnt>& m_pnts;
  int m_numChords;
  double m_vertexTol;
};

}

void addCrossingsOfDips(Edge const& edge, PlaneCutContext const& ctx, Arr<double>* params, Arr<EdgePnt>* pnts) {
  if (edge.numPnts() > 2) DipFinder(edge, ctx, *params, *pnts).find();
}

bool runsAlongPlane(Edge const& edge, PlaneCutContext const& ctx) {
  int const numChords = edge.numPnts() - 1;
  double const sag = numChords > 1 ? LARGEST_SAG : 0;
  double const reach = 2 * ctx.m_newGeom->getVertexTol();  // of two edges that touch
  XYZ before, after;
  (void)edge.getEdgePntXyz(0, 0, before);
  for (int i = 1; i <= numChords; ++i, before = after) {
    (void)edge.getEdgePntXyz(i, 0, after);
    double const low = ctx.height(before), high = ctx.height(after), length = vecDist(before, after);
    double const nearest = low * high < 0 ? 0 : std::min(std::abs(low), std::abs(high));
    if (nearest <= reach + sag * length && std::abs(high - low) < LARGEST_GRAZING_SLOPE * length) return true;
  }
  return false;
}
