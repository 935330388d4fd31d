#include "curves/loops/LoopsFromPoints.h"

#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/analytic/PlaneUtil.h"

static char const A_SOURCE[] = "CurveLoopUtils";

namespace {

class Polyline {
 public:
  explicit Polyline(double tol) : m_tol(tol) {}

  void add(XYZ const& pnt);
  void close();
  std::vector<XYZ> const& getPnts() const { return m_pnts; }

 private:
  bool isNear(XYZ const& a, XYZ const& b) const { return vecDist(a, b) <= m_tol; }

  double m_tol;
  std::vector<XYZ> m_pnts;
};

void Polyline::add(XYZ const& pnt) {
  size_t const count = m_pnts.size();
  if (count > 0 && isNear(pnt, m_pnts[count - 1])) return;
  if (count < 2)
    m_pnts.push_back(pnt);
  else if (isNear(pnt, m_pnts[count - 2]))
    m_pnts.pop_back();
  else if (vecsAreParallel(pnt - m_pnts[count - 1], m_pnts[count - 1] - m_pnts[count - 2]))
    m_pnts.back() = pnt;
  else
    m_pnts.push_back(pnt);
}

// Ends where it starts, and not within a straight stretch or on a spike.
void Polyline::close() {
  add(m_pnts.front());
  size_t first = 0, last = m_pnts.size() - 1;
  m_pnts[last] = m_pnts[first];
  while (last > first + 1) {
    XYZ const ahead = m_pnts[first + 1] - m_pnts[first], back = m_pnts[last - 1] - m_pnts[last];
    int const sense = vecsAreParallel(ahead, back);
    if (sense == 0) break;
    double const difference = ahead.length() - back.length();
    bool const isEvenSpike = sense > 0 && std::abs(difference) <= m_tol;
    --last;
    if (isEvenSpike)
      m_pnts[last] = m_pnts[++first];
    else
      m_pnts[first] = m_pnts[last];
    if (sense < 0 || (!isEvenSpike && difference > 0)) break;
  }
  m_pnts.resize(last + 1);
  m_pnts.erase(m_pnts.begin(), m_pnts.begin() + first);
}

}

Err getCurveLoopFromPoints(Arr<double[3]> const& pnts, Owner<CurveLoop>& loop, int firstTag, bool closed) {
  if (pnts.size() < 2) return ERR_TOO_SHORT;
  Polyline polyline(TessEpsCntrl().getShortCurveTol());
  for (auto const& pnt : pnts) polyline.add(pnt);
  if (closed) polyline.close();
  std::vector<XYZ> const& kept = polyline.getPnts();
  if (kept.size() < (closed ? 4 : 2)) return ERR_TOO_SHORT;

  loop.reset(new CurveLoop(!closed));
  for (size_t i = 1; i < kept.size(); ++i)
    loop->append(new GLine(kept[i - 1], kept[i], firstTag + static_cast<int>(i) - 1));
  return ERR_SUCCESS;
}

// A plane through a line can be turned about it: this one is as level as can be.
static void setPlaneThroughLine(XYZ const& start, XYZ const& end, Plane* plane) {
  XYZ const z(0, 0, 1);
  XYZ dir = end - start, level, normal = z;
  if (!dir.unit()) {
    vecCross(dir, z, level);
    if (level.unit()) level = XYZ(0, 1, 0);
    vecCross(level, dir, normal);
  }
  plane->setArbitraryPlane(normal, start);
}

Err getBestProjectionPlane(Arr<CurveLoop const*> const& loops, Plane* plane, TessEpsCntrl const& tols, bool orient,
                           ProjectionPlaneMethod method) {
  Arr<double[3]> pnts, pntsOfCurve;
  for (CurveLoop const* loop : loops) {
    if (!loop) {
      A_WARN(8, "Probably you should not pass a NULL loop as a parameter");
      continue;
    }
    for (Owner<GCurve> const& curve : loop->getCurves()) {
      if (!curve || tessellateCurve(curve.get(), TessellationTols(tols), nullptr, &pntsOfCurve))
        return A_FAIL(ERR_FAILURE, 5, "Invalid curve");
      pnts.appendAll(pntsOfCurve);
    }
  }
  if (pnts.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Invalid/empty curve loops");
  if (pnts.size() == 2) {
    setPlaneThroughLine(pnts[0], pnts[1], plane);
    return ERR_SUCCESS;
  }
  if (method == PPM_BEST_FIT) return computeBestFitPlane(pnts, plane, orient);
  return A_FAIL(ERR_NOT_APPLICABLE, 5, "The required projection plane method is not yet implemented");
}
