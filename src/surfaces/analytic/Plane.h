// The plane: P(u, v) = origin + u x + v y.
#pragma once

#include "surfaces/Surface.h"

class Plane : public Surface {
 public:
  A_RUNTIME(Plane, Surface)

  Plane();  // the world's x-y plane
  Plane(Plane const& other);
  // Axes first, origin last. All arrays null: everything zero. The sign of zVec decides the orientation flag.
  Plane(double const* xVec, double const* yVec, double const* zVec, double const* origin);
  Plane(double const* xVec, double const* yVec, double const* origin);
  Plane(double const* normal, double const* origin);

  static Owner<Plane> create(Frame const& frameOfReference);
  static Owner<Plane> createByNormalAndOrigin(XYZ normal, XYZ origin);
  static Owner<Plane> createByOriginAndBasis(XYZ origin, XYZ basisX, XYZ basisY);
  static Owner<Plane> createByThreePoints(XYZ point1, XYZ point2, XYZ point3);
  XYZ getNormalProperty() const;
  XYZ getOriginProperty() const;
  XYZ getXVecProperty() const;
  XYZ getYVecProperty() const;

  Owner<Plane> copy(bool copyEnvelope) const;
  Owner<Plane> copyPlane() const;
  void assign(Plane const& other, bool copyEnvelope);

  // The normal is x cross y, turned by the orientation flag; no normal is stored.
  XYZ getNorm() const;
  double* getNorm(double* out) const;
  XYZ getOrigin() const { return XYZ(m_origin); }
  double* getOrigin(double* out) const;
  double const (*getOriginAccess() const)[3] { return &m_origin; }
  XYZ getXDir() const { return XYZ(m_xVec); }
  XYZ getYDir() const { return XYZ(m_yVec); }
  void getVecs(double* x, double* y, double* normal, double* origin) const;
  // The normal is x cross y, whatever the orientation flag.
  void getVecsDEPRECATED_(double* x, double* y, double* normal, double* origin, int, char const*) const;
  // Given vectors need not be of unit length; one that is missing follows from the others. A normal against x cross y
  // clears the orientation flag. Unusable vectors give the world's x-y plane.
  void setVecs(double const* x, double const* y, double const* normal, double const* origin);
  void setArbitraryPlane(double const* normal, double const* origin);
  XYZ projectPntToPlane(XYZ const& pnt) const;
  Err projectPntToPlane(double const* pnt, double* out) const;
  void offset(double distance);  // in place, along the normal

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
  void constructor_();
  void constructor_(Plane const& other);
  void constructor_(double const* xVec, double const* yVec, double const* zVec, double const* origin);
  void constructor_(double const* xVec, double const* yVec, double const* origin);
  void constructor_(double const* normal, double const* origin);
  static Owner<Plane> create_(Frame const& frameOfReference);
  static Owner<Plane> createByNormalAndOrigin_(XYZ normal, XYZ origin);
  static Owner<Plane> createByOriginAndBasis_(XYZ origin, XYZ basisX, XYZ basisY);
  static Owner<Plane> createByThreePoints_(XYZ point1, XYZ point2, XYZ point3);
  void resetToWorld();

  double m_origin[3] = {0, 0, 0};
  double m_xVec[3] = {0, 0, 0};
  double m_yVec[3] = {0, 0, 0};
};
