// The surface that createMultiSectionSweptBlendSurface approximates.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"

class CreateSweptSolidOptions;
class MultiSectionInterpolationHelper;
class Transport;

// A profile travels with a frame along the path and changes smoothly from section to section: u runs from 0 to 1 along the
// profiles, v is the path's parameter. For one call on one thread.
class MultiSectionSweptBlendSurfApproximator : public HermiteSrfApproximatorHelper {
 public:
  // extendedPathParams: a longer range of v than that of the sections; null: none. Path, interpolation, transport and
  // options must outlive this.
  MultiSectionSweptBlendSurfApproximator(Arr<GCurve const*> const& profiles, Arr<double> const& sectionParams,
                                         GCurve const* path, MultiSectionInterpolationHelper const& interpolation,
                                         Transport const* transport, TessEpsCntrl const* tols,
                                         double const* extendedPathParams, CreateSweptSolidOptions const* options);
  bool isConstructed() const { return m_constructedOK; }
  // A frame may turn over within a hair of the path. The approximation then fails instead of following it.
  void refuseHairs() { m_refusesHairs = true; }

  // ERR_SINGULAR: the point lies beyond the path's centre of curvature, where the surface folds. Any u and v will do.
  Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const override;
  // Cells at the boundary also fail where the direction along u moves their sides by more than the vertex tolerance.
  Err checkFcn(double const* uv, double const* P, double const (*D1)[3], bool tight, double const* scale, bool* fails,
               double* distSq) const override;

  using HermiteSrfApproximatorHelper::m_InitUParamSet;
  using HermiteSrfApproximatorHelper::m_InitVParamSet;

 private:
  Err construct(Arr<GCurve const*> const& profiles, Arr<double> const& sectionParams, TessEpsCntrl const* tols,
                double const* extendedPathParams);
  Err makeLocalProfiles(Arr<GCurve const*> const& profiles, Arr<double> const& sectionParams);
  void setInitialUParams(Arr<GCurve const*> const& profiles, TessEpsCntrl const& tols);
  void setInitialVParams(Arr<double> const& sectionParams, double const* extendedPathParams);
  bool isHair(double v, double step) const;

  GCurve const* m_pPath;
  double m_startParam = 0;  // of the first section
  MultiSectionInterpolationHelper const& m_interpolation;
  Transport const* m_pTransport;
  Frame m_startFrame;
  OwnerArr<GCurve> m_localProfiles;  // in the coordinates of their sections' frames
  // Points and derivatives of the local profiles, kept because surfaces ask for many thousand points.
  mutable Arr<double[3]> m_pnts, m_derivs;
  bool m_constructedOK = false;
  bool m_refusesHairs = false;
  CreateSweptSolidOptions const* m_pOptions;
};
