// Loops of lines for tests.
#pragma once

#include <cmath>
#include <initializer_list>
#include <vector>

#include "curves/loops/CurveLoop.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"

// Being inline, it is one object shared by the sources that include it.
inline XYZ const Z_AXIS(0, 0, 1);

// Lines from point to point with the tags 1, 2, 3...
inline Owner<CurveLoop> makeChain(std::vector<XYZ> const& pnts) {
  // The loop begins as open; updateOpenStatus settles the matter once the lines are in, so it has
  // to come last. Fewer than two points give a loop without lines.
  Owner<CurveLoop> loop(new CurveLoop(true));
  for (size_t i = 1; i < pnts.size(); ++i) loop->append(new GLine(pnts[i - 1], pnts[i], static_cast<int>(i)));
  loop->updateOpenStatus(TessEpsCntrl());
  return loop;
}

inline Owner<CurveLoop> makePolygon(std::vector<XYZ> pnts) {
  // pnts is a copy, so the caller's list doesn't grow. It must hold at least one point.
  pnts.push_back(pnts.front());
  return makeChain(pnts);
}

inline Owner<CurveLoop> makeRectangle(double width, double height) {
  return makePolygon({XYZ(0, 0, 0), XYZ(width, 0, 0), XYZ(width, height, 0), XYZ(0, height, 0)});
}

inline std::vector<int> getTags(CurveLoop const& loop) {
  Arr<int> const tags = loop.getTags();
  return {tags.begin(), tags.end()};
}

inline XYZ getStart(GCurve const& curve) {
  XYZ start;
  curve.getEnd(0, start);
  return start;
}

inline XYZ getEnd(GCurve const& curve) {
  XYZ end;
  curve.getEnd(1, end);
  return end;
}

// Of a polygon in the x-y plane; positive when it runs counter-clockwise.
inline double getSignedArea(CurveLoop const& loop) {
  // Sums the signed triangles between the origin and the sides. A 4 by 4 rectangle from
  // makeRectangle gives 0 + 8 + 8 + 0 = 16.
  double area = 0;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    XYZ const a = getStart(*curve), b = getEnd(*curve);
    area += (a.x * b.y - a.y * b.x) / 2;
  }
  return area;
}
