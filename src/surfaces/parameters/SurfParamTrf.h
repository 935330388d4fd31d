// The map from the parameters of one surface to those of another that has the same points.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"

class SurfCoordinateTrf;
class SurfParamSpaceCurve;
class SurfParamTrfConstituent;

// A chain of constituents, the first of which is applied first. One made by a factory has exactly one; an empty chain
// maps nothing.
class SurfParamTrf : public AObject {
 public:
  A_RUNTIME(SurfParamTrf, AObject)

  SurfParamTrf();
  ~SurfParamTrf() override;
  static Owner<SurfParamTrf> create(TrfUV const& trfUV);  // null when singular
  // (u, v) -> (first(u), second(v)), with swap (second(v), first(u)).
  static Owner<SurfParamTrf> create(SurfCoordinateTrf const& first, SurfCoordinateTrf const& second, bool swap);
  static Owner<SurfParamTrf> createIdentity();
  virtual Owner<SurfParamTrf> copy() const;

  Err appendSurfParamTrf(SurfParamTrf const& other);   // other is applied last; it may be this one
  Err prependSurfParamTrf(SurfParamTrf const& other);  // other is applied first

  Err transformSurfParamSpacePoint(UV const& in, UV& out) const;
  Err transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt, UV& outVec) const;
  Err transformUVDomainIfPossible(Envelope const& in, Envelope* out) const;  // ERR_NOT_APPLICABLE: not a box any more
  Owner<SurfParamSpaceCurve> transformSurfParamSpaceCurve(SurfParamSpaceCurve const* curve) const;

  int getNumConstituents() const { return m_constituents.size(); }

 private:
  bool isAffine() const;
  Err prependOrAppendSurfParamTrf(SurfParamTrf const& other, bool prepend);
  static Err mergeConstituentTransforms(Owner<SurfParamTrfConstituent>& mine, SurfParamTrfConstituent const& other,
                                        bool prepend);
  Owner<SurfParamSpaceCurve> transformCurveExactly(SurfParamSpaceCurve const& curve) const;
  Owner<SurfParamSpaceCurve> approximateTransformedCurve(SurfParamSpaceCurve const& curve) const;
  Err dbgValidateTransformSurfParamSpaceCurve(SurfParamSpaceCurve const* input,
                                              SurfParamSpaceCurve const* transformed) const;

  OwnerArr<SurfParamTrfConstituent> m_constituents;
};

bool trfUVIsSingular(TrfUV const& trfUV);
