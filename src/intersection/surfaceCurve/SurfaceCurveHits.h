// The points that a surface and a curve have in common, as the caller asked for them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GCurve;
class Surface;

class SurfaceCurveHits {
 public:
  // Empties the output arrays, each of which may be null.
  SurfaceCurveHits(Surface const& surface, GCurve const& curve, bool bounded, bool normalized, Arr<double[2]>* uvs,
                   Arr<double>* params, Arr<double[3]>* pnts);

  // Records the curve's point at a raw parameter, unless it lies outside bounds that count. Where the surface gives no
  // parameters for it, everything recorded is taken back.
  Err add(double param);
  void add(double param, double const* pnt, double const* uv);

  CompareSetResult getResult() const { return m_found ? CSR_POINTS : CSR_DISJOINT; }

 private:
  void clear();

  Surface const& m_surface;
  GCurve const& m_curve;
  bool m_bounded, m_normalized;
  Arr<double[2]>* m_uvs;
  Arr<double>* m_params;
  Arr<double[3]>* m_pnts;
  bool m_found = false;
};
