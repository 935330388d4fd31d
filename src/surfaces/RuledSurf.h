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

  // Each profile is a curve or, where that is null, a point. Copies the curves.
  RuledSurf(GCurve const* curve0, double const* point0, GCurve const* curve1, double const* point1);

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

  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool flag, double* steps,
                  bool* straight = nullptr) const override;

 protected:
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;
};

// What a bounded curve sweeps between two signed distances along a direction: the simplest surface that holds it.
Owner<Surface> createExtrudedRuledSurf(GCurve const* curve, double const* dir, double startDist, double endDist);
