// The re-mapping of one surface parameter: affine, or from a curve to a coincident one with another parametrisation.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

class SurfCoordinateTrf : public AObject {
 public:
  A_RUNTIME(SurfCoordinateTrf, AObject)

  // Null when the input defines no such map.
  static Owner<SurfCoordinateTrf> create(TrfParam const& trfParam);
  // From parameters of the source to those of the same points on the target, each normalised or raw.
  static Owner<SurfCoordinateTrf> create(GCurve const& source, bool sourceNormalized, GCurve const& target,
                                         bool targetNormalized, TessEpsCntrl const& tol);
  static Owner<SurfCoordinateTrf> createIdentity();

  virtual int trfType() const = 0;  // 0 affine, 1 from curve to curve
  virtual Owner<SurfCoordinateTrf> copy() const = 0;
  virtual Err transformSurfCoord(double s, double* t) const = 0;
  virtual Err transformSurfVec(double s, double ds, double* t, double* dt) const = 0;

 protected:
  SurfCoordinateTrf() = default;
  bool m_isValid = false;
};

class SurfCoordinateTrfAffine : public SurfCoordinateTrf {
 public:
  A_RUNTIME(SurfCoordinateTrfAffine, SurfCoordinateTrf)

  explicit SurfCoordinateTrfAffine(TrfParam const* map);
  TrfParam const& getMap() const { return m_map; }

  int trfType() const override { return 0; }
  Owner<SurfCoordinateTrf> copy() const override;
  Err transformSurfCoord(double s, double* t) const override;
  Err transformSurfVec(double s, double ds, double* t, double* dt) const override;

 private:
  TrfParam m_map;
};

// Evaluates the source and projects the point onto the target. Ends map to ends exactly.
class SurfCoordinateTrfEvalThenInvert : public SurfCoordinateTrf {
 public:
  A_RUNTIME(SurfCoordinateTrfEvalThenInvert, SurfCoordinateTrf)

  SurfCoordinateTrfEvalThenInvert(GCurve const* source, bool sourceNormalized, GCurve const* target,
                                  bool targetNormalized, TessEpsCntrl const& tol, bool* ok);
  ~SurfCoordinateTrfEvalThenInvert() override;

  int trfType() const override { return 1; }
  Owner<SurfCoordinateTrf> copy() const override;
  Err transformSurfCoord(double s, double* t) const override;
  Err transformSurfVec(double s, double ds, double* t, double* dt) const override;

 private:
  bool matchAtMiddle(GCurve const& source, GCurve const& target);
  bool mapEnd(double s, double* t) const;
  Err project(double const* pnt, char const* operation, double* t) const;

  Owner<GCurve> m_source;
  bool m_sourceNormalized;
  Owner<GCurve> m_target;
  bool m_targetNormalized;
  bool m_sameDirection = true;
  TessEpsCntrl m_tol;
  double m_vertexEps;
};

bool isCurveLinearForSurfCoordinateTrf(GCurve const* curve);  // its parameter is a length times a constant
int determineWhichEndOfCurve(GCurve const* curve, double param, bool normalized);  // 0 start, 1 end, 2 neither
