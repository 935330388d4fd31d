#include "faceops/offsets/AreaScan.h"

#include <algorithm>
#include <cmath>

#include "basalt/planar/VecArithmetic2d.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/analytic/Plane.h"

static constexpr int MIN_LINES = 100;

static UV turn(UV const& pnt) {
  constexpr double ANGLE = 0.7;
  static double const c = std::cos(ANGLE), s = std::sin(ANGLE);
  return {c * pnt.u - s * pnt.v, s * pnt.u + c * pnt.v};
}

// Between two chords of a round side there is none.
static bool isCorner(UV const& before, UV const& after) {
  constexpr double SMALLEST_TURN = 0.1;
  return std::abs(vecCross2d(before, after)) > SMALLEST_TURN * vecLength2d(before) * vecLength2d(after);
}

void AreaScan::add(std::vector<UV> const& polygon, int kind) {
  std::vector<UV> pnts;
  for (UV const& pnt : polygon) pnts.push_back(turn(pnt));
  for (std::size_t i = 0; i < pnts.size(); ++i) {
    UV const &last = pnts[(i + pnts.size() - 1) % pnts.size()], &pnt = pnts[i], &next = pnts[(i + 1) % pnts.size()];
    bool const turnsBack = (pnt.v - last.v) * (next.v - pnt.v) <= 0;
    if (turnsBack || isCorner(pnt - last, next - pnt)) m_heights.push_back(pnt.v);
    bool const rises = pnt.v < next.v;
    m_sides.push_back({rises ? pnt : next, rises ? next : pnt, kind, m_numPolygons});
  }
  ++m_numPolygons;
}

double AreaScan::measure(std::function<bool(int const*)> const& counts) {
  std::sort(m_heights.begin(), m_heights.end());
  std::sort(m_sides.begin(), m_sides.end(), [](Side const& a, Side const& b) { return a.m_low.v < b.m_low.v; });
  double const farthest = (m_heights.back() - m_heights.front()) / MIN_LINES;
  auto next = m_sides.cbegin();
  std::vector<Side const*> sides;  // across the line
  double area = 0;
  for (std::size_t k = 1; k < m_heights.size(); ++k) {
    double const range = m_heights[k] - m_heights[k - 1];
    if (range <= TessDefaults::VertexEps) continue;
    int const numLines = static_cast<int>(std::ceil(range / farthest));
    for (int i = 0; i < numLines; ++i) {
      double const height = m_heights[k - 1] + range * (i + 0.5) / numLines;
      while (next != m_sides.cend() && next->m_low.v < height) sides.push_back(&*next++);
      std::erase_if(sides, [&](Side const* side) { return side->m_high.v <= height; });
      area += measureLine(sides, height, counts) * range / numLines;
    }
  }
  return area;
}

double AreaScan::measureLine(std::vector<Side const*> const& sides, double height,
                             std::function<bool(int const*)> const& counts) {
  m_passages.clear();
  for (Side const* side : sides) {
    double const t = (height - side->m_low.v) / (side->m_high.v - side->m_low.v);
    m_passages.emplace_back(side->m_low.u + (side->m_high.u - side->m_low.u) * t, side);
  }
  std::sort(m_passages.begin(), m_passages.end());
  m_isWithin.assign(m_numPolygons, false);
  int numWithin[MAX_KINDS] = {};
  double length = 0;
  for (std::size_t i = 0; i + 1 < m_passages.size(); ++i) {
    auto const& [place, side] = m_passages[i];
    m_isWithin[side->m_polygon].flip();
    numWithin[side->m_kind] += m_isWithin[side->m_polygon] ? 1 : -1;
    if (counts(numWithin)) length += m_passages[i + 1].first - place;
  }
  return length;
}

std::vector<UV> makePolygon(GCurve const& curve, double start, double end, Plane const& plane) {
  constexpr double CHORD_TOL = TessDefaults::ShortCurveTol / 8;
  Arr<double[3]> pnts;
  double const range[2] = {std::min(start, end), std::max(start, end)};
  (void)tessellateCurve(&curve, TessellationTols(CHORD_TOL), /*params=*/nullptr, &pnts, range);
  std::vector<UV> polygon;
  for (auto const& pnt : pnts) (void)plane.projectPntToSurf(pnt, polygon.emplace_back());
  if (end < start) std::reverse(polygon.begin(), polygon.end());
  return polygon;
}

std::vector<UV> makePolygon(CurveLoop const& loop, Plane const& plane) {
  std::vector<UV> polygon;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    std::vector<UV> const chords = makePolygon(*curve, curve->getEndParam(0), curve->getEndParam(1), plane);
    polygon.insert(polygon.end(), chords.begin(), chords.end() - 1);
  }
  return polygon;
}
