// The cone: S(u, v) = apex + v (sin a (cos u x + sin u y) + cos a z), a the half-angle.
#pragma once

#include "surfaces/analytic/AxialSurface.h"

class GArc;
class GLine;
class ConeSurf : public AxialSurface {
 public:
  A_RUNTIME(ConeSurf, Surface)

  ConeSurf();
  ConeSurf(ConeSurf const& other);
  ConeSurf(GLine const* ruling, double const* axis);  // apex at the line's origin
  ConeSurf(double const* xVec, double const* yVec, double const* zVec, double const* apex, double halfAngle);
  ConeSurf(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, double halfAngle);  // checks, throws
  static Owner<ConeSurf> create(Frame frameOfReference, double halfAngle);
  static bool isValidConeAngle(double angle);

  Owner<ConeSurf> copy(bool copyEnvelope) const;
  Owner<ConeSurf> copyConeSurf() const;

  Frame getFrameOfReference() const;
  void setVecs(double const* xVec, double const* yVec, double const* zVec, double const* apex);
  double getHalfAngleProperty() const;
  double getHalfAngle() const { return m_halfAngle; }
  bool setHalfAngle(double angle);
  double getRadius(double v) const;
  Err getCircle(double v, GArc* arc) const;
  void getLine(double u, GLine* line) const;
  // Whether the domain lies on the nappe with v < 0. There Su x Sv has turned over, and the normal hasn't.
  static bool isBelowApex(Envelope const& domain) { return domain.isSet() && domain[0][1] + domain[1][1] < 0; }
  bool isBelowApex() const { return isBelowApex(m_Envelope); }

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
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
  Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const override;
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
  Err findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const override;
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  void constructor_(GLine const* ruling, double const* axis);
  void constructor_(double const* xVec, double const* yVec, double const* zVec, double const* apex, double halfAngle);
  static Owner<ConeSurf> create_(Frame const& frame, double halfAngle);
  static bool isValidConeAngle_(double angle);
  XYZ getRulingDir(double u) const;
  bool isNormalOutward() const { return m_orientFlag == isRightHanded(); }

  double m_halfAngle = 0;
};
