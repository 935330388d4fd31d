// The curve that createMultiSectionSweptBlendCurve approximates.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

class CreateSweptSolidOptions;
class MultiSectionInterpolationHelper;
class Transport;

// A point travels with a frame along the path, whose parameter is the curve's too. Its place in the frame changes smoothly
// from section to section.
class MultiSectionSweptBlendCurveApproximator : public SplineApproximatorHelper {
 public:
  // extendedPathParams: a longer range to start with; null: that of the sections. Path, interpolation, transport and
  // options must outlive this.
  MultiSectionSweptBlendCurveApproximator(GCurve const* path, double const* extendedPathParams,
                                          Arr<double> const& sectionParams, Arr<double[3]> const& sectionPnts,
                                          MultiSectionInterpolationHelper const& interpolation,
                                          Transport const& transport, CreateSweptSolidOptions const* options);
  bool isConstructed() const { return m_constructedOK; }

  // Refuses parameters outside that range.
  Err evaluateFcn(double t, double* pnt, double* deriv) override;

 private:
  Err construct(double const* extendedPathParams, Arr<double> const& sectionParams, Arr<double[3]> const& sectionPnts);

  GCurve const* m_pPath;
  double m_startParam = 0;  // of the first section
  MultiSectionInterpolationHelper const& m_interpolation;
  Transport const& m_transport;
  Frame m_startFrame;
  Arr<double[3]> m_localPnts;  // each in the coordinates of its section's frame
  Arr<double[3]> m_localTangents;
  bool m_constructedOK = false;
  CreateSweptSolidOptions const* m_pOptions;
};
