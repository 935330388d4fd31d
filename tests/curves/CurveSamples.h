// One bounded curve of each kind, off the origin and turned against the axes, for checks that hold for all.
#pragma once

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// make is a plain function pointer, so a table entry builds nothing until it is called, and the
// caller owns the fresh curve it gets.
struct CurveSample {
  char const* name;
  Owner<GCurve> (*make)();
};

// Both directions have length 1 and are perpendicular, as 0.6² + 0.8² = 1, so they can serve as
// the axes of arcs and ellipses.
inline XYZ const SAMPLE_CENTRE(3, -2, 1), SAMPLE_X(0.6, 0.8, 0), SAMPLE_Y(0, 0, 1);

inline Owner<GCurve> makeHermiteSample() {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 2, 0), XYZ(3, 1, 1), XYZ(4, -2, 0), XYZ(1, -3, 2)})
    pnts.append(SAMPLE_CENTRE + pnt);
  Owner<GCurve> spline(new GHermiteSpline(pnts, nullptr, nullptr, false));
  // Sets a range that doesn't begin at 0, so code that takes the start parameter for zero is found
  // out.
  spline->boundCurve(0.3, 8);
  return spline;
}

// With knots of their own or, of degree 1, with corners.
inline Owner<GCurve> makeNurbsSample(int degree) {
  Arr<WPoint> pnts;
  for (WPoint const& pnt : {WPoint{0, 0, 0, 1}, WPoint{1, 2, 0, 1.1}, WPoint{3, 1, 1, 1.2}, WPoint{4, -2, 0, 0.8}})
    pnts.append({SAMPLE_CENTRE.x + pnt.x, SAMPLE_CENTRE.y + pnt.y, SAMPLE_CENTRE.z + pnt.z, pnt.w});
  // The end knots are repeated degree + 1 times, so the spline begins and ends at its outer
  // points. For four points, degree 3 gives 0 0 0 0 1 1 1 1 and degree 1 gives 0 0 1 2 3 3.
  Arr<double> knots;
  int const last = pnts.size() - degree;
  for (int i = 0; i <= pnts.size() + degree; ++i) knots.append(std::clamp(i - degree, 0, last));
  Owner<GCurve> spline(new GNurbSpline(degree, true, false, pnts, knots));
  // With degree 1 the range is 0.3 to 2.85, which keeps the corners at knots 1 and 2 inside the
  // curve.
  spline->boundCurve(0.1 * last, 0.95 * last);
  return spline;
}

inline CurveSample const CURVE_SAMPLES[] = {
    {"Line", [] { return Owner<GCurve>(new GLine(SAMPLE_CENTRE, XYZ(7, 1, 2))); }},
    {"Arc",
     [] {
       double const range[2] = {0.4, 5.1};
       return Owner<GCurve>(new GArc(SAMPLE_CENTRE, 2.5, SAMPLE_X, SAMPLE_Y, range));
     }},
    {"ArcAcrossSeam",
     [] {
       // TWO_PI, about 6.28, lies inside this range.
       double const range[2] = {5, 8};
       return Owner<GCurve>(new GArc(SAMPLE_CENTRE, 2.5, SAMPLE_X, SAMPLE_Y, range));
     }},
    {"Ellipse",
     [] {
       // Begins at a negative angle, so parameters can't be assumed to start at 0 or above.
       double const range[2] = {-1, 3};
       return Owner<GCurve>(new GEllipse(SAMPLE_CENTRE, 1.5, 4, SAMPLE_X, SAMPLE_Y, range));
     }},
    {"Helix",
     [] { return Owner<GCurve>(GCylindricalHelix::create(SAMPLE_CENTRE, SAMPLE_X, SAMPLE_Y, 2, 0.3, 0.4, 9)); }},
    {"HermiteSpline", makeHermiteSample},
    {"NurbSpline", [] { return makeNurbsSample(3); }},
    {"NurbSplineWithCorners", [] { return makeNurbsSample(1); }},
};
