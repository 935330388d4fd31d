// The surface ruled between two profiles, each a curve or a point: v = 0 on the first, v = 1 on the second.
#pragma once

#include "curves/CompareSetResult.h"
#include "surfaces/Surface.h"

class SurfParamTrf;
class RuledSurf : public Surface {
 public:
  A_RUNTIME(RuledSurf, Surface)

  enum RuledSurfGeomType : int {
    RuledSurfBad = -1,
    RuledSurfPlane = 0,
    RuledSurfCylinder = 1,
    RuledSurfCone = 2,
    RuledSurfOther = 3,
    RuledSurfSingular = 4
  };

  RuledSurfGeomType getGeomType() const;
  GCurve const* getProfileCurve(int index) const;  // null: that profile is a point
  Err getProfilePoint(int index, double* pnt) const;
  bool isExtrudedRuledSurf() const;

  // The plane, cylinder or cone that this surface really is; empty for any other kind.
  RuledSurfGeomType getSimplifiedSurface(Owner<Surface>* simplified, bool setEnvelope,
                                         Owner<SurfParamTrf>* trf = nullptr) const;
  // Whether all rulings have one direction, then also whether the profiles are copies of each other, by which translation.
  Err rulingsAreParallel(bool* parallel, double* dir, bool* curvesAreParallel = nullptr,
                         double* translation = nullptr) const;
  // analyticOnly: no curve but one with a closed form.
  Err intersectWithPlane(Plane const* plane, OwnerArr<GCurve>* curves, bool analyticOnly) const;
  CompareSetResult intWithLine(GLine const* line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
                               Arr<double>* params, Arr<double[3]>* pnts) const;
};

// What a bounded curve sweeps between two signed distances along a direction: the simplest surface that holds it.
Owner<Surface> createExtrudedRuledSurf(GCurve const* curve, double const* dir, double startDist, double endDist);
