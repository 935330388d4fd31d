#include "intersection/edgeCrossings/EdgeHeights.h"

#include <algorithm>
#include <functional>

#include "basalt/Vectors.h"
#include "basalt/solvers/BracketedRoot.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

namespace {

class RootOfFunction : public BracketedRoot {
 public:
  explicit RootOfFunction(std::function<Err(double, double*)> function) : m_function(std::move(function)) {}
  Err f(double t, double* value) override { return m_function(t, value); }

 private:
  std::function<Err(double, double*)> m_function;
};

}

EdgeHeights::Stop EdgeHeights::getStoredStop(int i) const {
  Stop stop = makeStop(i / (m_edge.numPnts() - 1.0), m_edge.getPnt(i));
  stop.isStored = true;
  return stop;
}

EdgeHeights::Stop EdgeHeights::makeStop(double param, EdgePnt const& pnt) const {
  Stop stop{param, pnt, XYZ()};
  int const side = m_edge.getFace(0) ? 0 : 1;
  m_edge.getFace(side)->evaluate(pnt[side], stop.xyz);
  SurfaceGap::Gap gap;
  if (!m_gauge.measure(stop.xyz, &gap)) stop.height = gap.size;
  return stop;
}

// On the accurate edge.
Err EdgeHeights::evalStop(double param, Stop* stop) const {
  EdgePnt pnt;
  Err const err = evalRefinedEdgePoint(&m_edge, param, &pnt, /*refinementCurve=*/nullptr, /*refineParam=*/false);
  if (!err) *stop = makeStop(param, pnt);
  return err;
}

bool EdgeHeights::findTurn(Stop const& start, Stop const& end, Stop* turn) const {
  // An edge that reaches the surface between the two has one of them within half the chord of it.
  if (std::min(std::abs(start.height), std::abs(end.height)) > 0.5 * vecDist(start.xyz, end.xyz)) return false;
  RootOfFunction slope([this](double t, double* value) {
    XYZ pnt, tangent;
    SurfaceGap::Gap gap;
    if (m_edge.evalxyz(t, pnt, tangent, nullptr) || m_gauge.measure(pnt, &gap)) return ERR_FAILURE;
    *value = vecDot(tangent, gap.way);
    return ERR_SUCCESS;
  });
  auto const isLevelAt = [&](double t) {
    double value = 0;
    return !slope.f(t, &value) && std::abs(value) <= DOUBLE_EPS;
  };
  // Where the edge runs level, any place would pass for a turn.
  if (std::abs(start.height - end.height) <= DOUBLE_EPS && isLevelAt(start.param) && isLevelAt(end.param)) return false;
  double param = 0;
  if (slope.solve(start.param, end.param, &param) || evalStop(param, turn)) return false;
  // Right beside a stop it is no place of its own.
  return std::min(std::abs(turn->height - start.height), std::abs(turn->height - end.height)) > DOUBLE_EPS;
}

bool EdgeHeights::findCrossing(Stop const& start, Stop const& end, EdgeSurfaceHit* hit) const {
  if ((start.height < 0) == (end.height < 0)) return false;
  Stop stop;
  RootOfFunction height([this, &stop](double t, double* value) {
    Err const err = evalStop(t, &stop);
    *value = stop.height;
    return err;
  });
  double param = 0;
  if (height.solve(start.param, end.param, &param) || evalStop(param, &stop)) return false;
  *hit = {param, stop.pnt, UV()};
  // Beyond the end of a surface the sign may change without a crossing.
  return refineCrossing(start, end, hit) || std::abs(stop.height) <= TessEpsCntrl().getVertexEps();
}

bool EdgeHeights::refineCrossing(Stop const& start, Stop const& end, EdgeSurfaceHit* hit) const {
  (void)m_surface.projectPntToSurf(makeStop(hit->param, hit->pnt).xyz, hit->surfUV);
  EdgeSurfaceHit refined = *hit;
  bool const isFound =
      !refineEdgeSurfaceIntersection(&m_edge, &m_surface, &refined.pnt, refined.surfUV, &refined.param) &&
      refined.param >= start.param - DOUBLE_EPS && refined.param <= end.param + DOUBLE_EPS;
  if (isFound) *hit = refined;
  return isFound;
}
