// The curve that createSweptBlendCurve_OLD approximates.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

class Transport;

// A point travels with a frame along the path, whose parameter is the curve's too. Its place in the profile plane changes
// evenly from that of the first point, at the path's start, to that of the second, at its end; how far the points lie off
// their planes doesn't count.
class SweptBlendCurveApproximator : public SplineApproximatorHelper {
 public:
  // sweepParams: the range of the curve; null: that of the path. What is passed must outlive this, but for the points and
  // parameters.
  SweptBlendCurveApproximator(GCurve const* path, double const* sweepParams, double const (*points)[3],
                              Transport const* transport, TessEpsCntrl const* tols);
  bool isConstructed() const { return m_constructedOK; }

  Err evaluateFcn(double t, double* pnt, double* tangent) override;

 private:
  Err prepare(double const* sweepParams, double const (*points)[3]);

  GCurve const* m_pPath;
  double m_pathParams[2] = {0, 0};
  double m_pathLength = 0;  // in parameters
  Transport const* m_pTransport;
  double m_sweepParams[2] = {0, 0};
  Frame m_startFrame;
  XYZ m_localPoints[2];
  bool m_constructedOK = false;
};
