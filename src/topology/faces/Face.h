// The faces of bodies.
#pragma once

#include "pictor/nodes/brep/GFace.h"

class FaceHist;
class Geometry;
class Surface;

class Face : public GFace {
 public:
  Face() = default;
  // Takes the surface over. Without a geometry the face belongs to its caller.
  Face(FaceHist const* hist, Surface* surface, Geometry* geom, bool flipOrient);
  ~Face() override;

  void computeSilhouetteEdges(SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                              Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                              OwnerArr<GPolyLine>* pushed) const override;
  Err faceHasStraightSilhouettes(bool* straight) const override;
  void evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const override;
  Err evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                 double (*firstForm)[2]) const override;
  bool facet(FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, bool* usedSeidel,
             FacetingInfo* info) const override;
  Err getEnvelope(Envelope* out) const override;
  Err getEnvelopeCorners(double (*corners)[2]) const override;
  bool isParamCyclic(int param, double* period) const override;
  Err projectPntToSurf(double const* pnt, double* uv, double* dist) const override;
  void getEnvelopeGNodes(OwnerArr<GNode>* nodes, double const* viewDir, bool asLines, double const* boxMin,
                         double const* boxMax, bool overrideStyle, VisibleType visibleType, ElementId elementId,
                         bool shown, bool useStyle, Plane const* projPlane, bool flagA, bool flagB) const override;
  Surface const* getSurface() const override;
  SurfaceType surfaceType() const override;
  bool isPlanar() const override;
  bool isParallelToVec(double const* vec) const override;
  bool isBackFacingPlane(double const* viewDir, bool allowFlagged, bool wideFlags) const override;
  bool isRevolved(int* kind, double* axis, double* origin, double* xVec, double* yVec) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool* may) const override;
  Err isIsoparametricCurveLinear(int param, double value, bool* linear) const override;
  Err findInteriorExtremaInDirections(Arr<double[3]> const& dirs, Arr<Arr<UV>>* minPnts,
                                      Arr<Arr<UV>>* maxPnts) const override;
  Err projectVec(double const* uv, double const* vec, double* out, double (*d1)[3]) const override;
  Err computeFaceNormalCurvature(double const* uv, double const* dir, double* curvature) const override;

 private:
  bool lineIntersectsFace(GLine const* line, Arr<double[2]>* uvs, double tol, bool checkContainment,
                          Arr<GEdge*>* bndEdges, Arr<double>* bndParams, Arr<double>* lineParams,
                          bool* nonUnique) const override;
};
