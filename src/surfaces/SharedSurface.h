// Surfaces that several faces of a geometry share.
#pragma once

#include "surfaces/Surface.h"

class Geometry;

// An entry of a geometry's table of master surfaces.
class SharedSurfInfo : public AObject {
  A_RUNTIME(SharedSurfInfo, AObject)

  Owner<Surface> m_oSurf;   // the master; never itself a shared surface
  uint32_t m_refCount = 0;  // how many shared surfaces refer to it
};

// What a face on a master surface owns: the index of the master in the table of its geometry. Queries go to the master.
//
// Envelope and orientation are the face's own. A shared surface can't be transformed or offset alone, since that would change
// the master for all faces that share it.
class SharedSurface : public Surface {
  A_RUNTIME(SharedSurface, Surface)

  // Takes a reference on the entry. surfaceType is 0 when there is no such entry.
  SharedSurface(Geometry* geometry, int sharedSurfInfoIdx);
  ~SharedSurface() override;

  // Null, with a warning, when the geometry has none.
  SharedSurfInfo const* getSharedSurfInfo() const;
  Surface const* getMasterSurface() const;
  Err getMasterSurfaceType(SurfaceType* type) const;

  Geometry* getGeometry() const { return m_pGeom; }
  int getSharedSurfInfoIdx() const { return m_sharedSurfInfoIdx; }

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
  Err getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const override;
  bool isSingularPoint(double const* uv, double (*D1)[3] = nullptr) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err transform(Trf const& trf, TrfUV* trfUV = nullptr) override;
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err projectVec(double const* uv, double const* vec, double* uvVec, double const (*D1)[3] = nullptr) const override;
  Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                   Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                   Owner<GCurve>* projected = nullptr) const override;
  Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                               bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                               bool* exact = nullptr) const override;
  Err getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                  double value) const override;
  Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                  bool* straight = nullptr) const override;
  bool addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& others) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Owner<Surface> offsetAccurateNearFace(double distance, Face const* face, SurfaceOffsetOptions const* options,
                                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const override;
  Err getArea1Form(Owner<ParamOneForm>* form) const override;

 protected:
  Err findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const override;
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  friend Geometry;

  // Null, with warnings, when there is none.
  Surface const* findMaster(char const* operation, int severity) const;
  template <class Query>
  Err forward(char const* operation, Query query) const;

  SharedSurface() = default;  // for the archive, whose counts already include what it reads

  Geometry* m_pGeom = nullptr;
  int32_t m_sharedSurfInfoIdx = -1;
  bool m_bConstructedOk = false;
};
