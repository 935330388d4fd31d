// What the faces on swept blend surfaces need besides these: side curves, and the boundary in the surface's parameters.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

class Surface;
class TrfUV;
struct SweptBlendSurfUVData;

// Side 0 leads through the starts of the profiles, side 1 through their ends.
class SweptBlendBoundary {
 public:
  virtual ~SweptBlendBoundary() = default;

  // Holders of side curves may be null: curves that they hold are used, others are made for them. map: takes a share of the
  // profiles and a parameter of the path to the surface's parameters; null: the images are found by projection. Without
  // uvData only the side curves are made. ERR_SINGULAR: one of them would fold.
  Err complete(Surface const& surface, TrfUV const* map, Owner<GCurve>* sideCurve0, Owner<GCurve>* sideCurve1,
               SweptBlendSurfUVData* uvData);

 protected:
  // The first and the last profile, and where they stand on the path.
  SweptBlendBoundary(char const* source, GCurve const& first, GCurve const& last, double startParam, double endParam,
                     TessEpsCntrl const& tols)
      : A_SOURCE(source), m_profiles{&first, &last}, m_pathParams{startParam, endParam}, m_tols(tols) {}

  virtual Err makeSideCurve(int side, Owner<GCurve>* curve) = 0;
  // The side's exact points, by the path's parameter. Empty: it can't be made, which has been reported.
  virtual Owner<SplineApproximatorHelper> makeSideFunction(int side) = 0;

  char const* const A_SOURCE;  // of the reports
  GCurve const* const m_profiles[2];
  double const m_pathParams[2];
  TessEpsCntrl const& m_tols;

 private:
  Err findProfileImage(int k, Surface const& surface, TrfUV const* map, Arr<UV>* image) const;
  Err findSideImage(int side, GCurve const& curve, Surface const& surface, TrfUV const* map, Arr<UV>* image);
  // ERR_SINGULAR: an apex, which has many parameters.
  Err projectPoint(Surface const& surface, XYZ const& pnt, char const* warning, UV* uv) const;
};
