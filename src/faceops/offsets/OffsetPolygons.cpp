#include "faceops/offsets/OffsetPolygons.h"

#include <algorithm>
#include <cmath>

#include "basalt/planar/VecArithmetic2d.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/analytic/Plane.h"

UVPolygon makePolygon(GCurve const& curve, double start, double end, Plane const& plane) {
  constexpr double CHORD_TOL = TessDefaults::ShortCurveTol / 8;
  Arr<double[3]> pnts;
  double const range[2] = {std::min(start, end), std::max(start, end)};
  if (tessellateCurve(&curve, TessellationTols(CHORD_TOL), /*params=*/nullptr, &pnts, range)) {
    pnts.clear();
    for (double const t : range) curve.evaluate(/*normalized=*/false, t, pnts.extend());
  }
  UVPolygon polygon;
  for (auto const& pnt : pnts) (void)plane.projectPntToSurf(pnt, polygon.extend());
  if (end < start) std::reverse(polygon.begin(), polygon.end());
  return polygon;
}

UVPolygon makePolygon(CurveLoop const& loop, Plane const& plane) {
  UVPolygon polygon;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    polygon.appendAll(makePolygon(*curve, curve->getEndParam(0), curve->getEndParam(1), plane));
    polygon.resize(polygon.size() - 1);
  }
  return polygon;
}

int countTurns(UVPolygon const& polygon, UV const& pnt) {
  int numTurns = 0;
  for (int i = 0; i < polygon.size(); ++i) {
    UV const from = polygon[i] - pnt, to = polygon[(i + 1) % polygon.size()] - pnt;
    int const turns = (to.v > 0) - (from.v > 0);
    if (turns * vecCross2d(from, to) > 0) numTurns += turns;
  }
  return numTurns;
}

namespace {

// From the left to the right end, as seen along the scan line.
struct Side {
  UV low, high;
  int polygon, turns;
};

// Moves upwards across the sides of polygons.
class ScanLine {
 public:
  ScanLine(std::vector<PolygonOfKind> const& polygons, std::vector<Side> sides)
      : m_polygons(polygons), m_numTurns(polygons.size()), m_sides(std::move(sides)) {
    std::sort(m_sides.begin(), m_sides.end(), [](Side const& a, Side const& b) { return a.low.v < b.low.v; });
  }

  // A side holds its low end but not its high one, so that a line through a corner crosses one of the two sides there.
  void moveTo(double height) {
    while (m_next < m_sides.size() && m_sides[m_next].low.v <= height) m_across.push_back(&m_sides[m_next++]);
    std::erase_if(m_across, [height](Side const* side) { return side->high.v <= height; });
    m_passages.clear();
    for (Side const* side : m_across) m_passages.emplace_back(findPlace(*side, height), side);
    std::sort(m_passages.begin(), m_passages.end());
  }

  // Whether up to there no side starts, ends or crosses another, so that a single line tells as much as many.
  bool keepsOrderUpTo(double height) const {
    if (m_next < m_sides.size() && m_sides[m_next].low.v <= height) return false;
    double last = -UNSET_DOUBLE;
    for (Passage const& passage : m_passages) {
      double const place = findPlace(*passage.second, height);
      if (passage.second->high.v <= height || place < last - DOUBLE_EPS) return false;
      last = place;
    }
    return true;
  }

  // The length of all places that count.
  double measure(std::function<bool(NumWithin const&)> const& counts) {
    double length = 0;
    NumWithin numWithin{};
    for (size_t i = 0; i < m_passages.size(); ++i) {
      Side const& side = *m_passages[i].second;
      int const before = m_numTurns[side.polygon];
      m_numTurns[side.polygon] += side.turns;
      numWithin[m_polygons[side.polygon].kind] += (m_numTurns[side.polygon] != 0) - (before != 0);
      if (i + 1 < m_passages.size() && counts(numWithin)) length += m_passages[i + 1].first - m_passages[i].first;
    }
    return length;
  }

 private:
  using Passage = std::pair<double, Side const*>;

  static double findPlace(Side const& side, double height) {
    double const t = (height - side.low.v) / (side.high.v - side.low.v);
    return side.low.u + (side.high.u - side.low.u) * t;
  }

  std::vector<PolygonOfKind> const& m_polygons;
  std::vector<int> m_numTurns;  // of each polygon; 0 between two lines
  std::vector<Side> m_sides;
  size_t m_next = 0;  // the first one above the line
  std::vector<Side const*> m_across;
  std::vector<Passage> m_passages;
};

}

// The scan lines lie askew to most sides.
static UV slant(UV const& pnt) { return {pnt.u, pnt.v + 0.84 * pnt.u}; }

// Between two chords of a round side there is none.
static bool isCorner(UV const& before, UV const& after) {
  constexpr double SMALLEST_TURN = 0.1;
  return before.v * after.v <= 0 ||
         std::abs(vecCross2d(before, after)) > SMALLEST_TURN * vecLength2d(before) * vecLength2d(after);
}

double measureArea(std::vector<PolygonOfKind> const& polygons, std::function<bool(NumWithin const&)> const& counts) {
  std::vector<Side> sides;
  std::vector<double> heights;
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (int k = 0; k < static_cast<int>(polygons.size()); ++k) {
    UVPolygon const& polygon = polygons[k].polygon;
    for (int i = 0; i < polygon.size(); ++i) {
      UV const last = slant(polygon[(i > 0 ? i : polygon.size()) - 1]), pnt = slant(polygon[i]);
      UV const next = slant(polygon[(i + 1) % polygon.size()]);
      if (isCorner(pnt - last, next - pnt)) heights.push_back(pnt.v);
      if (k == 0) lowest = std::min(lowest, pnt.v);
      if (k == 0) highest = std::max(highest, pnt.v);
      bool const rises = pnt.v < next.v;
      sides.push_back({rises ? pnt : next, rises ? next : pnt, k, rises ? -1 : 1});
    }
  }
  std::sort(heights.begin(), heights.end());

  // At least one line between any two corners, so that no small piece of a large outline is missed.
  constexpr int MIN_LINES = 100;
  ScanLine line(polygons, std::move(sides));
  double area = 0;
  for (size_t i = 1; i < heights.size(); ++i) {
    double const low = heights[i - 1], range = heights[i] - low;
    if (range <= TessDefaults::VertexEps || low < lowest || heights[i] > highest) continue;
    int numLines = static_cast<int>(std::ceil(range / (highest - lowest) * MIN_LINES));
    double const toFirst = range / numLines / 2;
    line.moveTo(low + toFirst);
    if (line.keepsOrderUpTo(heights[i] - toFirst)) numLines = 1;
    for (int k = 0; k < numLines; ++k) {
      line.moveTo(low + range * (k + 0.5) / numLines);
      area += line.measure(counts) * range / numLines;
    }
  }
  return area;
}
