// What the tracers of silhouettes have in common.
#pragma once

#include "VHLR/silhouettes/SilSolver.h"
#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"

class Edge;
class Face;
class GEdge;
class GPolyLine;
class SilhouetteViewInfo;
class TessEpsCntrl;
struct RootOnEdge;

// Finds the curves on a face along which it turns away from the viewer: where the normal is square to the line of sight.
// Made on the caller's stack and asked on one thread. Face, view and tolerances must outlive it.
//
// The end points of silhouettes come as RootOnEdge records. Their mark says that a point lies on an extra edge inside the
// face, not on the boundary.
class SilhouetteGenerator {
 public:
  SilhouetteGenerator(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps);
  virtual ~SilhouetteGenerator() = default;
  SilhouetteGenerator(SilhouetteGenerator const&) = delete;

  // The traced silhouettes, then the boundary edges that are silhouettes themselves, with the (u, v) of their points. edges and
  // params receive the places inside boundary edges where silhouettes end. Silhouettes that meet neither the boundary nor an
  // extra edge aren't found. All outputs but the first may be null, as may extraEdges.
  virtual Err getSilhouetteEdges(OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                 Arr<Arr<double[2]>>* uvLoops, Arr<Edge*> const* extraEdges);
  // The unit line of sight at (u, v), and what the face is there; the last four may be null. ERR_SINGULAR: no normal.
  virtual Err getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3],
                                    double (*D2)[2][3], double normal[3]) const = 0;
  virtual double silhouetteEquation(double const uv[2]) const;  // zero on silhouettes, 1e30 after a failure
  virtual bool mayUseAnalyticRoots() const { return true; }
  // Where silhouettes meet the boundary, and the edges that are silhouettes all along.
  virtual Err getSilEndsOnFaceBndy(Arr<RootOnEdge>* endPoints, Arr<GEdge*>* edges, Arr<double>* params,
                                   Arr<Edge*>* silhouetteEdges);
  // Joins the end points by polylines.
  virtual Err traceSilhouettes(Arr<RootOnEdge> const& endPoints, OwnerArr<GPolyLine>* polylines,
                               Arr<Arr<double[2]>>* uvLoops) = 0;
  // The normal curvature of the face along the line of sight, negative where the face is convex.
  virtual Err getViewDirNormalCurvature(double const uv[2], double* k) const;
  virtual int getNumBoundarySamples(Face const* face) const;  // for each edge

  // At a pole the boundary search leaves one parameter of an end point open: it gets the value from which the silhouette
  // leaves the pole.
  Err correctSilParamsAtSingularPoints(Arr<RootOnEdge>* endPoints) const;

  // A step along the silhouette, in the parameters and in space, as long as the tolerance allows.
  Err getStep(double const uv[2], double const dirUV[2], double tol, double duv[2], double dxyz[3], double* scale);
  Err getStepLen3d(double const uv[2], double const dirUV[2], double tol, double* len, double* lenSq);

  Face const* getFace() const { return m_pFace; }
  SilhouetteViewInfo const* getViewInfo() const { return m_pViewInfo; }
  TessEpsCntrl const& getTols() const { return *m_pTessEps; }
  SilSolver& getSolver() { return m_solver; }
  double getScaleU() const { return m_scaleU; }
  double getScaleV() const { return m_scaleV; }

 protected:
  static Err checkNormal(double const* normal);  // ERR_SINGULAR for a zero one; null: nothing to check

  Face const* m_pFace;
  TessEpsCntrl const* m_pTessEps;
  double m_scaleU = 1;  // of the parameters within the corrector
  double m_scaleV = 1;
  SilhouetteViewInfo const* m_pViewInfo;
  SilSolver m_solver;
};

class SilFuncOnFaceForSilhouetteGenerator final : public SilhouetteFuncOnFace {
 public:
  explicit SilFuncOnFaceForSilhouetteGenerator(SilhouetteGenerator const* generator) : m_generator(generator) {}

  double operator()(double const* uv) const override { return m_generator->silhouetteEquation(uv); }
  bool mayUseAnalyticRoots() const override { return m_generator->mayUseAnalyticRoots(); }
  Err getViewInfo(ProjectionMethodType* type, double viewDir[3], double eye[3]) const override;

 private:
  SilhouetteGenerator const* m_generator;
};

// The end points are marked. The edges lie within the face but needn't belong to it.
void addEndsOnExtraEdges(SilhouetteGenerator const* generator, Arr<Edge*> const& extraEdges,
                         Arr<RootOnEdge>* endPoints);

// Makes a polyline of a finished row of points, and takes them out of the arrays. One point, or a row that ends where it
// started, makes none and stays.
void appendPolyline(Arr<XYZ>& points, Arr<double[2]>& uvs, OwnerArr<GPolyLine>* polylines,
                    Arr<Arr<double[2]>>* uvLoops);
