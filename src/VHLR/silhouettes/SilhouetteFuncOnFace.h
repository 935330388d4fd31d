// Functions on a face that vanish on its silhouette, for the root searches along boundaries.
#pragma once

#include "basalt/Geometry.h"
#include "faceops/roots/PathOnFace.h"

enum ProjectionMethodType : int32_t;
class SilhouetteGeometry;
class SilhouetteViewInfo;

class SilhouetteFuncOnFace : public FunctionOnFace {
 public:
  // Exact along circles on cylinders, cones and surfaces of revolution, where also two roots close together are found.
  // endFilter says which roots at the ends of the path count: 0 all, 1 unless the function is negative next to them inside
  // the path, 2 unless it is positive.
  Err findRootsOnPathAnalytically(PathOnFace const* path, Arr<RootOnPath>* roots, int endFilter) const override;

  virtual bool mayUseAnalyticRoots() const = 0;  // the function is the normal times the line of sight
  // The direction of a parallel view or the eye of a perspective one; the other is zero.
  virtual Err getViewInfo(ProjectionMethodType* type, double viewDir[3], double eye[3]) const = 0;

 protected:
  static void clearViewInfo(ProjectionMethodType* type, double* viewDir, double* eye);  // each may be null
  // ERR_FAILURE: neither a parallel view nor a perspective one.
  static Err copyViewInfo(SilhouetteViewInfo const& view, ProjectionMethodType* type, double* viewDir, double* eye);
};

class SilFuncOnFaceForSilhouetteGeometry final : public SilhouetteFuncOnFace {
 public:
  explicit SilFuncOnFaceForSilhouetteGeometry(SilhouetteGeometry const* geometry) : m_geometry(geometry) {}

  double operator()(double const* uv) const override;
  bool isSinusoidalOnArcs() const override;
  bool mayUseAnalyticRoots() const override;
  Err getViewInfo(ProjectionMethodType* type, double viewDir[3], double eye[3]) const override;

 private:
  SilhouetteGeometry const* m_geometry;
};

// For faces whose silhouettes are straight, in a parallel view.
class SilFuncOnFaceForLineInOrthoView final : public SilhouetteFuncOnFace {
 public:
  SilFuncOnFaceForLineInOrthoView(Face const* face, double const viewDir[3]) : m_face(face), m_viewDir(viewDir) {}

  double operator()(double const* uv) const override;
  bool isSinusoidalOnArcs() const override { return true; }
  bool mayUseAnalyticRoots() const override { return true; }
  Err getViewInfo(ProjectionMethodType* type, double viewDir[3], double eye[3]) const override;

 private:
  Face const* m_face;
  XYZ m_viewDir;
};
