// What one curve of a profile sweeps while it turns about an axis and rises.
#pragma once

#include "solids/helix/HelixMotion.h"
#include "solids/revolve/SolidStyles.h"
#include "solids/transports/SweptBlendSurfUVData.h"

class GHermiteSpline;

struct HelixFace {
  Face* face = nullptr;  // without loops
  // Straight images may have just their ends.
  SweptBlendSurfUVData images;
};

// The face between two angles of the motion. nPoints: how many points its splines have; 0 for exact surfaces. An end of a line
// on the axis stays where it is at the start of the motion. Null in the result: there is none.
HelixFace createUnboundedHelixFace(GCurve const& curve, HelixMotion const& motion, double startAngle, double endAngle,
                                   int nPoints, Geometry* geometry, int segment, SolidStyles const& styles,
                                   bool bUseExactHelix);

// Through points of the helix at even steps. heightOffset: the height at angle 0.
Err createHelixSplineForRuledSurface(double radius, double startAngle, double endAngle, double heightOffset,
                                     HelixMotion const& motion, int nPoints, Owner<GHermiteSpline>* spline);
