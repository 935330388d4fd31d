// The surface that createSweptBlendSurface_OLD approximates.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/containers/Owner.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"

class CreateSweptSolidOptions;
class Transport;

// A profile travels with a frame along the path and turns into another: u runs from 0 to 1 along the profiles, v is the
// path's parameter. A point's place in the profile plane changes evenly from that on the first profile, at the path's start,
// to that on the second, at its end; how far the profiles lie off their planes doesn't count.
class SweptBlendSurfApproximator : public HermiteSrfApproximatorHelper {
 public:
  // extendedPathParams: the range of v, which contains the path's; null: that of the path. Path, transport and options must
  // outlive this.
  SweptBlendSurfApproximator(GCurve const* startProfile, GCurve const* endProfile, GCurve const* path,
                             Transport const* transport, TessEpsCntrl const* tols, double const* extendedPathParams,
                             CreateSweptSolidOptions const* options);
  bool isConstructed() const { return m_constructedOK; }

  // ERR_SINGULAR: the point lies beyond the path's centre of curvature, where the surface folds. Any u and v will do.
  Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const override;

  using HermiteSrfApproximatorHelper::m_InitUParamSet;
  using HermiteSrfApproximatorHelper::m_InitVParamSet;

 private:
  Err makeLocalProfiles(GCurve const* const (&profiles)[2]);
  Err setInitialParams(double const* extendedPathParams);

  GCurve const* m_pPath;
  double m_pathParams[2] = {0, 0};
  double m_pathLength = 0;  // in parameters
  Transport const* m_pTransport;
  Frame m_startFrame;
  Owner<GCurve> m_localProfiles[2];  // in the coordinates of the frames at the path's ends
  bool m_constructedOK = false;
  CreateSweptSolidOptions const* m_pOptions;
};
