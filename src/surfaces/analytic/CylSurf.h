// The cylinder: S(u, v) = centre + r (cos u x + sin u y) + v z.
#pragma once

#include "surfaces/analytic/AxialSurface.h"

class GArc;
class CylSurf : public AxialSurface {
 public:
  A_RUNTIME(CylSurf, Surface)

  CylSurf();
  CylSurf(CylSurf const& other);
  explicit CylSurf(GArc const* baseCircle);
  CylSurf(double const* xVec, double const* yVec, double const* zVec, double const* center, double radius);
  CylSurf(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, double radius);  // checks and throws
  static Owner<CylSurf> create(Frame frameOfReference, double radius);

  Owner<CylSurf> copy(bool copyEnvelope) const;
  Owner<CylSurf> copyCylSurf() const;

  // All four, or four nulls: these make the frame zero.
  void setVecs(double const* xVec, double const* yVec, double const* zVec, double const* center);
  Frame getFrameOfReference() const;
  double getRadiusProperty() const;
  double getRadius() const { return m_radius; }
  void getBaseCircle(GArc* arc, bool bounded) const;  // the circle v = 0; its parameter is u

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
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                   Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                   Owner<GCurve>* projected = nullptr) const override;
  Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                               bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                               bool* exact = nullptr) const override;
  Err createLinearParametricCurve(int varyingIndex, double s0, double s1, double a, double b, double c,
                                  Owner<GCurve>* out, bool exactOnly = false) const override;
  Err getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                  double value) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                  bool* straight = nullptr) const override;
  Err getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool flip, bool* may) const override;
  Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const override;
  Err getArea1Form(Owner<ParamOneForm>* form) const override;

 protected:
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  void constructor_(GArc const* baseCircle);
  void constructor_(double const* xVec, double const* yVec, double const* zVec, double const* center, double radius);
  static Owner<CylSurf> create_(Frame const& frame, double radius);
  bool isNormalOutward() const { return m_orientFlag == isRightHanded(); }

  double m_radius = 0;
};
