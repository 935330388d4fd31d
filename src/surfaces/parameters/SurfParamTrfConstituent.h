// The links of a SurfParamTrf: an affine map of the parameter plane, or one map for each coordinate.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "surfaces/parameters/SurfCoordinateTrf.h"

class SurfParamSpaceCurve;

// One link in the chain that a SurfParamTrf works through, with the image under one link becoming
// the input of the next. Methods returning Err use zero for success, and callers test them as a
// condition.
class SurfParamTrfConstituent : public AObject {
 public:
  A_RUNTIME(SurfParamTrfConstituent, AObject)

  static Owner<SurfParamTrfConstituent> create(TrfUV const* trfUV);
  static Owner<SurfParamTrfConstituent> create(SurfCoordinateTrf const* first, SurfCoordinateTrf const* second,
                                               bool swap);
  static Owner<SurfParamTrfConstituent> createIdentity();

  virtual int trfType() const = 0;  // 0 affine, 1 by coordinate
  virtual Owner<SurfParamTrfConstituent> copy() const = 0;
  // Takes the other map in, to be applied before or after this one; ERR_NOT_APPLICABLE when they stay separate.
  virtual Err prependOrAppend(SurfParamTrfConstituent const& other, bool prepend);
  virtual Err transformSurfParamSpacePoint(UV const& in, UV& out) const = 0;
  // Carries a tangent along with its base point. The point is needed because the derivative of a
  // map that is not affine changes from place to place.
  virtual Err transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt, UV& outVec) const = 0;
  // The exact image, or null when this map has none.
  virtual Owner<SurfParamSpaceCurve> transformSurfParamSpaceCurve(SurfParamSpaceCurve const* curve) const;
  virtual Err transformUVDomainIfPossible(Envelope const& in, Envelope* out) const = 0;

 protected:
  SurfParamTrfConstituent() = default;
  // Starts false, so default construction alone does not make a link valid.
  bool m_isValid = false;
};

// Overrides prependOrAppend, so an affine link has its own way to take in a neighbour, while the
// by-coordinate link keeps what the base class does.
class SurfParamTrfConstituentAffine : public SurfParamTrfConstituent {
 public:
  A_RUNTIME(SurfParamTrfConstituentAffine, SurfParamTrfConstituent)

  explicit SurfParamTrfConstituentAffine(TrfUV const* trfUV);
  // Not part of the base interface, so code holding a plain constituent has to establish the
  // affine type before it can ask.
  bool isIdentity() const { return m_trf.isIdentity(); }

  int trfType() const override { return 0; }
  Owner<SurfParamTrfConstituent> copy() const override;
  Err prependOrAppend(SurfParamTrfConstituent const& other, bool prepend) override;
  Err transformSurfParamSpacePoint(UV const& in, UV& out) const override;
  Err transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt, UV& outVec) const override;
  Owner<SurfParamSpaceCurve> transformSurfParamSpaceCurve(SurfParamSpaceCurve const* curve) const override;
  Err transformUVDomainIfPossible(Envelope const& in, Envelope* out) const override;

 private:
  // Held by value, so the link does not depend on the life of the TrfUV passed to the constructor.
  TrfUV m_trf;
};

class SurfParamTrfConstituentByCoordinate : public SurfParamTrfConstituent {
 public:
  A_RUNTIME(SurfParamTrfConstituentByCoordinate, SurfParamTrfConstituent)

  SurfParamTrfConstituentByCoordinate(SurfCoordinateTrf const* first, SurfCoordinateTrf const* second, bool swap,
                                      bool* ok);

  int trfType() const override { return 1; }
  Owner<SurfParamTrfConstituent> copy() const override;
  Err transformSurfParamSpacePoint(UV const& in, UV& out) const override;
  Err transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt, UV& outVec) const override;
  Owner<SurfParamSpaceCurve> transformSurfParamSpaceCurve(SurfParamSpaceCurve const* curve) const override;
  Err transformUVDomainIfPossible(Envelope const& in, Envelope* out) const override;

 private:
  // Owned here, although the constructor receives plain const pointers to the two coordinate maps.
  Owner<SurfCoordinateTrf> m_first;
  Owner<SurfCoordinateTrf> m_second;
  bool m_swap = false;
};
