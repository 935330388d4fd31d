// The abstract parametric surface on which every face lies.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "surfaces/SurfaceType.h"
#include "topology/PntWithinState.h"

class Face;
class GCurve;
class GLine;
class Plane;
class SurfaceOffsetOptions;
class TessEpsCntrl;
class TessGrid;
class TessellationTols;
struct EdgePntVec;

// A 1-form f_u du + f_v dv on a parameter plane: takes (u, v), writes (f_u, f_v), answers 0 on success.
using ParamOneForm = crs::Closure2<double const*, double*, int>;

// Parameter points are (u, v), points and vectors three doubles. D1 is {Pu, Pv}, D2 {{Puu, Puv}, {Pvu, Pvv}}.
// Output pointers may be null unless said otherwise.
class Surface : public AObject {
 public:
  A_RUNTIME(Surface, AObject)

  ~Surface() override;
  void dump(ADumpContext& context) const override;

  virtual Surface* copyVirtual(bool copyEnvelope) const = 0;
  virtual Surface* copyVirtual() const = 0;
  Owner<Surface> copy(bool copyEnvelope) const;
  Owner<Surface> copySurface() const;

  // Envelope: the bounds of the parameter domain, in raw parameters; unset on an unbounded surface.
  virtual void unsetEnvelope();
  virtual void updateEnvelopeForPnt(double const* uv);
  virtual void updateEnvelopeForEnv(Envelope const& env);
  void setEnvelope(Envelope const& env);
  bool isEnvelopeSet() const;
  Err getEnvelope(Envelope* out) const;
  Err getEnvelopeCorners(double (*corners)[2]) const;
  Err getCenterOfEnvelope(double* uv) const;
  Err isEnvelopeDegenerate(bool* degenerate) const;
  Err isPntWithinEnvelope(double const* uv, double tol, bool* inside, double const (*metric)[2] = nullptr) const;
  void adjustUVForPeriodicities(double const* uvIn,
                                double* uvOut) const;  // into the period about the envelope's centre

  // Orientation: with the flag set the normal points along Pu x Pv, else against it.
  bool getOrientFlag() const { return m_orientFlag; }
  void setOrientFlag(bool flag);
  void reverseOrientation();
  bool getOrientationMatchesParametricOrientation() const;
  bool getOrientationMatchesParametricOrientation_() const;

  // Evaluation
  virtual void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                        double* N = nullptr) const = 0;
  virtual Err evaluateThirdOrderPartialDerivatives(double const* uv, double (*D3)[2][2][3]) const;
  Err evaluateAtCenterOfEnvelope(double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                                 double* N = nullptr, double (*firstForm)[2] = nullptr) const;
  Err evaluateVec(double const* uv, double const* uvDir, double* tangent, double* P = nullptr,
                  double const* uvDir2 = nullptr, double* second = nullptr, double* normalDeriv = nullptr) const;

  virtual SurfaceType surfaceType() const;
  virtual bool isParamCyclic(int index, double* period = nullptr) const = 0;
  virtual bool isParallelToVec(double const* vec) const;
  virtual Err getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const;
  virtual bool isSingularPoint(double const* uv, double (*D1)[3] = nullptr) const;
  // With the extension, poles beyond the ends of a profile count too.
  virtual Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const = 0;
  virtual Err getWorkingCorners(double (*corners)[2]) const;

  // Transformation: trfUV receives how the parameters changed. A mirror reverses the orientation flag.
  virtual Err transform(Trf const& trf, TrfUV* trfUV = nullptr);
  virtual Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) = 0;

  // Projection
  Err projectPntToSurf(double const* pnt, double* uv, double* dist = nullptr) const;  // null point: throws
  virtual Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const;
  virtual Err projectVec(double const* uv, double const* vec, double* uvVec, double const (*D1)[3] = nullptr) const;
  // range: raw parameters of the curve, null for all of it; dir null: to the nearest points. The image comes as points in
  // the parameter plane with their raw parameters on the curve, as a curve in space, or both.
  virtual Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                           Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                           Owner<GCurve>* projected = nullptr) const;
  void projectForAPI(XYZ const& pnt, UV* uv, double* distance) const;  // the two public forms throw on failure
  void projectForAPI_(XYZ const& pnt, UV* uv, double* distance) const;
  void projectGuessedForAPI(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const;
  void projectGuessedForAPI_(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const;

  // Isoparametric curves. The index names the FIXED coordinate in the first three, the VARYING one in the others.
  virtual Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const;
  virtual Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const = 0;
  Err getNumTessPntsForIsoline(TessellationTols const& tols, int fixedIndex, double value, double const* range,
                               int* count) const;
  virtual Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                       bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                                       bool* flag = nullptr) const;
  virtual Err createLinearParametricCurve(int varyingIndex, double s0, double s1, double a, double b, double c,
                                          Owner<GCurve>* out, bool exactOnly = false) const;  // on a u + b v + c = 0
  virtual Err getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& flag,
                                          double value) const;
  Err convertParametricCurveTo3DCurve(GCurve const* uvCurve, Owner<GCurve>* out, bool exactOnly = false) const;
  Err checkIsoparametricRange(int index, double a, double b, bool* fits, double* clipped = nullptr,
                              double* extent = nullptr) const;

  // Sections and silhouettes
  virtual Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const;
  Err intersectWithLine(GLine const* line, bool withinLine, bool normalize, bool* found, Arr<double[2]>* uvs = nullptr,
                        Arr<double>* params = nullptr, Arr<double[3]>* pnts = nullptr) const;
  Err findSilhouetteDir(double const* viewDir, double const* uv, double* uvDir, double* curvature = nullptr) const;
  Err findPerspectiveSilhouetteDir(double const* eye, double const* uv, double* uvDir,
                                   double* curvature = nullptr) const;

  // Meshes
  virtual Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool flag, double* steps,
                          bool* straight = nullptr) const = 0;
  virtual Err getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const;
  virtual bool addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& others) const;

  // Offsets, convexity and integration
  virtual Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                                bool* flag = nullptr, TrfUV* trf = nullptr) const;
  virtual Owner<Surface> offsetAccurateNearFace(double distance, Face const* face, SurfaceOffsetOptions const* options,
                                                bool* flag = nullptr, TrfUV* trf = nullptr) const;
  virtual Err mayHaveConvexities(bool* may) const;
  virtual Err mayHaveConcavities(bool flag, bool* may) const;
  Err isConcavePoint(bool flip, double const* uv, bool* concave) const;
  virtual Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const;
  virtual Err getArea1Form(Owner<ParamOneForm>* form) const;

  static bool isValidBasis(XYZ const& a, XYZ const& b, XYZ const& c);

  // The cached tessellation grid: built and released by const operations, so not on one surface from two threads.
  bool initTessGrid(double tol, bool flag, int* nu, int* nv) const;
  bool tessGridIsOk(double tol, double const (*box)[2], bool flag) const;
  bool shouldKeepTessGrid() const;
  void releaseTessGrid() const;
  Err getTessGridPnt(int i, int j, double* P) const;

 protected:
  Surface();
  Surface(Surface const& other);  // orientation and envelope; the grid is never copied
  Surface& operator=(Surface const&) = delete;
  void constructor_();
  void constructor_(Surface const& other);
  static bool isValidBasis_(XYZ const& a, XYZ const& b, XYZ const& c);

  virtual Err findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const;
  virtual Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const = 0;

  Err projectPntToSurfByNewton(double const* pnt, double const* start, double* uv, double* dist = nullptr) const;
  Err projectGCurvePntToUV(GCurve const* curve, double t, double const* dir, double const* guessUV,
                           double const* guessLineParam, double* uv, double* lineParam, double* projectedDir) const;
  Err intersectSurfWithLineByNewton(GLine const* line, double const* startUV, double startParam, double* uv,
                                    double* param, double* pnt) const;
  Err findSilhouetteDir(double const* unitViewDir, double const* uv, double const (*D1)[3], double const (*D2)[2][3],
                        double const* N, double* uvDir, double* curvature) const;

  friend class CurveOntoSurfaceProjector;
  friend class SharedSurface;

  Envelope m_Envelope;
  bool m_orientFlag = true;
  mutable Owner<TessGrid> m_tessGrid;  // never stored, never copied
};
