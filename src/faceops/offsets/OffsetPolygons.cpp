#include "faceops/offsets/OffsetPolygons.h"

#include <algorithm>
#include <cmath>

#include "basalt/planar/VecArithmetic2d.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/analytic/Plane.h"

Polygon makePolygon(GCurve const& curve, double start, double end, Plane const& plane) {
  constexpr double CHORD_TOL = TessDefaults::ShortCurveTol / 8;
  Arr<double[3]> pnts;
  double const range[2] = {std::min(start, end), std::max(start, end)};
  if (tessellateCurve(&curve, TessellationTols(CHORD_TOL), /*params=*/nullptr, &pnts, range)) {
    pnts.clear();
    for (double const t : range) curve.evaluate(/*normalized=*/false, t, pnts.extend());
  }
  Polygon polygon;
  for (auto const& pnt : pnts) (void)plane.projectPntToSurf(pnt, polygon.extend());
  if (end < start) std::reverse(polygon.begin(), polygon.end());
  return polygon;
}

Polygon makePolygon(CurveLoop const& loop, Plane const& plane) {
  Polygon polygon;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    polygon.appendAll(makePolygon(*curve, curve->getEndParam(0), curve->getEndParam(1), plane));
    polygon.resize(polygon.size() - 1);
  }
  return polygon;
}

int countTurns(Polygon const& polygon, UV const& pnt) {
  int numTurns = 0;
  for (int i = 0; i < polygon.size(); ++i) {
    UV const from = polygon[i] - pnt, to = polygon[(i + 1) % polygon.size()] - pnt;
    int const turns = (to.v > 0) - (from.v > 0);
    if (turns * vecCross2d(from, to) > 0) numTurns += turns;
  }
  return numTurns;
}

namespace {

// From the left to the right end, as seen along the scan lines.
struct Side {
  UV low, high;
  int polygon, turns;
};

struct ScanLine {
  double height, width;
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

// At least one between any two corners, so that no small piece of a large outline is missed.
static std::vector<ScanLine> makeLines(std::vector<double> heights, double lowest, double highest) {
  constexpr int MIN_LINES = 100;
  std::sort(heights.begin(), heights.end());
  std::vector<ScanLine> lines;
  for (size_t i = 1; i < heights.size(); ++i) {
    double const range = heights[i] - heights[i - 1];
    if (range <= TessDefaults::VertexEps || heights[i - 1] < lowest || heights[i] > highest) continue;
    int const numLines = static_cast<int>(std::ceil(range / (highest - lowest) * MIN_LINES));
    for (int k = 0; k < numLines; ++k)
      lines.push_back({heights[i - 1] + range * (k + 0.5) / numLines, range / numLines});
  }
  return lines;
}

double measureArea(std::vector<PolygonOfKind> const& polygons, std::function<bool(NumWithin const&)> const& counts) {
  std::vector<Side> sides;
  std::vector<double> heights;
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (int k = 0; k < static_cast<int>(polygons.size()); ++k) {
    Polygon const& polygon = polygons[k].polygon;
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
  std::sort(sides.begin(), sides.end(), [](Side const& a, Side const& b) { return a.low.v < b.low.v; });

  double area = 0;
  auto next = sides.cbegin();
  std::vector<Side const*> across;  // the line
  std::vector<std::pair<double, Side const*>> passages;
  std::vector<int> numTurns(polygons.size());
  for (auto const& [height, width] : makeLines(std::move(heights), lowest, highest)) {
    // A side holds its low end but not its high one, so that a line through a corner crosses one of the two sides there.
    while (next != sides.cend() && next->low.v <= height) across.push_back(&*next++);
    std::erase_if(across, [height = height](Side const* side) { return side->high.v <= height; });
    passages.clear();
    for (Side const* side : across) {
      double const t = (height - side->low.v) / (side->high.v - side->low.v);
      passages.emplace_back(side->low.u + (side->high.u - side->low.u) * t, side);
    }
    std::sort(passages.begin(), passages.end());
    NumWithin numWithin{};
    for (size_t i = 0; i < passages.size(); ++i) {
      Side const& side = *passages[i].second;
      int const before = numTurns[side.polygon];
      numTurns[side.polygon] += side.turns;
      numWithin[polygons[side.polygon].kind] += (numTurns[side.polygon] != 0) - (before != 0);
      if (i + 1 < passages.size() && counts(numWithin)) area += (passages[i + 1].first - passages[i].first) * width;
    }
  }
  return area;
}
