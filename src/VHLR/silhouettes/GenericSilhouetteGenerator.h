// Silhouettes of any surface, followed step by step.
#pragma once

#include "VHLR/silhouettes/SilhouetteGenerator.h"

// Where a trace may start or end.
struct SilStartPoint {
  UV uv;
  UV dirUV;  // of the silhouette, into the face
  XYZ xyz;
  XYZ dir3;               // the same in space, of any length
  bool bothWays = false;  // the silhouette runs along the boundary, or it can't be told which way leads inside
  bool singular = false;  // without a direction, or at a pole
  double curvature = 0;   // along the line of sight
  bool onExtraEdge = false;
};

class GenericSilhouetteGenerator : public SilhouetteGenerator {
 public:
  using SilhouetteGenerator::SilhouetteGenerator;

  Err traceSilhouettes(Arr<RootOnEdge> const& endPoints, OwnerArr<GPolyLine>* polylines,
                       Arr<Arr<double[2]>>* uvLoops) override;
  // From a start to one of the others, whose index *endIdx receives; -1: none was reached. A cusp begins a new list.
  virtual Err traceSilhouetteCurve(SilStartPoint const& start, Arr<SilStartPoint> const& starts, Arr<Arr<XYZ>>* points,
                                   Arr<Arr<double[2]>>* uvs, int* endIdx);
  // The direction in which the silhouette through (u, v) runs, and the normal curvature of the face along the line of sight.
  // ERR_NONE_FOUND: the surface can't tell.
  virtual Err getSilhouetteDirAndCurvature(double const uv[2], double dirUV[2], double* k) const;

  double getStepTol() const { return m_stepTol; }

 protected:
  Err findSilhouetteDirAndCurvature(double const* view, double const* uv, double* dirUV, double* k) const;

 private:
  struct TracedCurve {
    SilStartPoint start, end;
    Arr<Arr<XYZ>> points;  // one row from cusp to cusp
    Arr<Arr<double[2]>> uvs;
  };

  Err findInitialDirections(Arr<RootOnEdge> const& endPoints, Arr<SilStartPoint>* starts) const;
  Err addStartPoints(RootOnEdge const& endPoint, Arr<SilStartPoint>* starts) const;
  // Answers how many traces failed.
  int traceFrom(Arr<SilStartPoint> starts, bool isStraight, Arr<TracedCurve>* curves);
  void traceInShorterSteps(Arr<SilStartPoint> const& starts, int numLost, Arr<TracedCurve>* curves);
  Err traceStraightSilhouette(SilStartPoint const& start, Arr<SilStartPoint> const& starts, Arr<Arr<XYZ>>* points,
                              Arr<Arr<double[2]>>* uvs, int* endIdx) const;

  double m_stepTol = 0;  // how far a step of the march may leave the silhouette
};

// In a parallel view.
class OrthogonalSilGen final : public GenericSilhouetteGenerator {
 public:
  OrthogonalSilGen(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps);

  Err getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3], double (*D2)[2][3],
                            double normal[3]) const override;
  Err getSilhouetteDirAndCurvature(double const uv[2], double dirUV[2], double* k) const override;

 private:
  XYZ mViewDir;
  bool m_valid = false;
};

// Seen from an eye point.
class PerspectiveSilGen final : public GenericSilhouetteGenerator {
 public:
  PerspectiveSilGen(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps);

  Err getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3], double (*D2)[2][3],
                            double normal[3]) const override;

 private:
  XYZ m_eyePoint;
};
