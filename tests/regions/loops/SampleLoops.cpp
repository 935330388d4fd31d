/*
 * Makes loops of lines from corners in a plane and measures the signed area of loops and regions.
 */
#include "regions/loops/SampleLoops.h"

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"

Owner<CurveLoop> makeLoop(std::vector<UV> const& corners, Plane const& plane, bool isOpen) {
  Owner<CurveLoop> loop(new CurveLoop(isOpen));
  int const count = corners.size();
  // Three corners give three lines when closed, the last one back to the start, and two when open.
  for (int i = 0; i < count - isOpen; ++i) {
    XYZ ends[2];
    plane.evaluate(corners[i], ends[0]);
    plane.evaluate(corners[(i + 1) % count], ends[1]);
    loop->append(new GLine(ends[0], ends[1], i + 1));
  }
  return loop;
}

std::vector<UV> makeOutline(UV const& low, UV const& high) { return {low, {low.u, high.v}, high, {high.u, low.v}}; }

double getClockwiseArea(CurveLoop const& loop, XYZ const& normal) {
  double area = 0;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    int const numSteps = curve->curveType() == GCT_LINE ? 1 : 1000;
    XYZ previous;
    for (int i = 0; i <= numSteps; ++i) {
      XYZ pnt;
      curve->evaluate(/*normalized=*/true, double(i) / numSteps, pnt);
      // Adds the signed triangle between the origin and the chord. Over a closed loop the origin's
      // position cancels out.
      if (i > 0) area -= vecVolume(previous, pnt, normal) / 2;
      previous = pnt;
    }
  }
  return area;
}

double getArea(LoopRegion const& region) {
  double area = 0;
  // Holes run counterclockwise and so subtract themselves.
  for (int i = 0; i < region.numLoops(); ++i) area += getClockwiseArea(*region.getLoop(i), region.getPlane().getNorm());
  return area;
}
