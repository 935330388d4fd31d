// A curve in the parameter plane of a surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"

class GCurve;
class Surface;

// Held as a bounded curve in the plane z = 0, whose x and y are u and v. It never changes.
class SurfParamSpaceCurve : public AObject {
 public:
  A_RUNTIME(SurfParamSpaceCurve, AObject)

  ~SurfParamSpaceCurve() override;
  static Owner<SurfParamSpaceCurve> createFrom3DCurve(GCurve const& curve);  // copies it; null when it leaves z = 0
  virtual Owner<SurfParamSpaceCurve> copy() const;

  void evaluate(bool normalized, double t, UV* pnt, UV* d1 = nullptr, UV* d2 = nullptr,
                UV* unitTangent = nullptr) const;
  Err getEndParams(double* params) const;
  Err projectPoint(UV const& pnt, UV* projPnt, double* param, bool normalized = false, double* dist = nullptr,
                   bool* withinBounds = nullptr, bool extended = false) const;
  Owner<SurfParamSpaceCurve> transform(TrfUV const& trfUV) const;       // null when this kind of curve has no image
  bool isIsoparametric(int* which, double* value, double uvTol) const;  // which: the constant one, 0 u, 1 v
  Err debugDraw(Surface const* surface) const;

 private:
  SurfParamSpaceCurve();
  Owner<GCurve> m_curve;
};
