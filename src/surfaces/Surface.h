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
// Output pointers may be null unless said otherwise. Where nothing else is said, an `Err` other than 0 means that the
// question has no answer for this surface: ERR_BAD_ARGUMENTS also for a missing input, ERR_SINGULAR at a point without
// tangent plane.
class Surface : public AObject {
 public:
  A_RUNTIME(Surface, AObject)

  ~Surface() override;
  void dump(ADumpContext& context) const override;

  // The caller owns the copy. Its envelope is unset when it isn't copied.
  virtual Surface* copyVirtual(bool copyEnvelope) const = 0;
  virtual Surface* copyVirtual() const = 0;
  Owner<Surface> copy(bool copyEnvelope) const;
  Owner<Surface> copySurface() const;

  // Envelope: the bounds of the parameter domain, in raw parameters; unset on an unbounded surface.
  // The queries answer ERR_FAILURE when it is unset.
  virtual void unsetEnvelope();
  virtual void updateEnvelopeForPnt(double const* uv);  // both only grow it
  virtual void updateEnvelopeForEnv(Envelope const& env);
  void setEnvelope(Envelope const& env);
  bool isEnvelopeSet() const;
  Err getEnvelope(Envelope* out) const;
  Err getEnvelopeCorners(double (*corners)[2]) const;  // lower (u, v), upper (u, v)
  Err getCenterOfEnvelope(double* uv) const;
  Err isEnvelopeDegenerate(bool* degenerate) const;  // no extent along u or v
  // The tolerance is a length in space, measured by the first fundamental form: the given one, or that at the point.
  Err isPntWithinEnvelope(double const* uv, double tol, bool* inside, double const (*metric)[2] = nullptr) const;
  // Moves cyclic parameters by whole periods, into the period about the envelope's centre. In and out may be the same.
  void adjustUVForPeriodicities(double const* uvIn, double* uvOut) const;

  // Orientation: with the flag set the normal points along Pu x Pv, else against it.
  bool getOrientFlag() const { return m_orientFlag; }
  void setOrientFlag(bool flag);
  void reverseOrientation();
  bool getOrientationMatchesParametricOrientation() const;
  bool getOrientationMatchesParametricOrientation_() const;

  // The point, its derivatives and the unit normal on the side that the orientation flag says.
  virtual void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                        double* N = nullptr) const = 0;
  virtual Err evaluateThirdOrderPartialDerivatives(double const* uv, double (*D3)[2][2][3]) const;
  // Fails when the envelope is unset. The last output is the first fundamental form.
  Err evaluateAtCenterOfEnvelope(double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                                 double* N = nullptr, double (*firstForm)[2] = nullptr) const;
  // Along a path through uv with the parameter derivative uvDir, and uvDir2 as its second: the first and the second
  // derivative of the point in space, and that of the normal.
  Err evaluateVec(double const* uv, double const* uvDir, double* tangent, double* P = nullptr,
                  double const* uvDir2 = nullptr, double* second = nullptr, double* normalDeriv = nullptr) const;

  virtual SurfaceType surfaceType() const;
  virtual bool isParamCyclic(int index, double* period = nullptr) const = 0;  // index 0: u, 1: v
  virtual bool isParallelToVec(double const* vec) const;                      // a plane, or a cylinder along its axis
  // On which side of the whole surface a point lies, outside being where the normal points. Only some kinds have sides.
  virtual Err getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const;
  // Whether Pu and Pv don't span a tangent plane, as at the apex of a cone.
  virtual bool isSingularPoint(double const* uv, double (*D1)[3] = nullptr) const;
  // With the extension, poles beyond the ends of a profile count too.
  virtual Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const = 0;
  // The parameter box that free-form kinds are sampled in, with or without an envelope; other kinds have none.
  virtual Err getWorkingCorners(double (*corners)[2]) const;

  // Transformation in place: trfUV receives how the parameters changed. A mirror reverses the orientation flag.
  // The second form is told what the transform does, so that it isn't analysed for each surface of a body.
  virtual Err transform(Trf const& trf, TrfUV* trfUV = nullptr);
  virtual Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) = 0;

  // The parameters of the nearest point of the surface, which may lie outside the envelope, and the distance to it.
  // ERR_SINGULAR: equally near to many, of which this is one. A null point throws.
  Err projectPntToSurf(double const* pnt, double* uv, double* dist = nullptr) const;
  // Starts at a guess, and may end at another near point than the nearest.
  virtual Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const;
  // The parameter direction (du, dv) of a vector of the tangent plane: vec = du Pu + dv Pv.
  virtual Err projectVec(double const* uv, double const* vec, double* uvVec, double const (*D1)[3] = nullptr) const;
  // range: raw parameters of the curve, null for all of it; dir null: to the nearest points. The image comes as points
  // in the parameter plane with their raw parameters on the curve, as a curve in space, or both.
  virtual Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                           Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                           Owner<GCurve>* projected = nullptr) const;
  void projectForAPI(XYZ const& pnt, UV* uv, double* distance) const;  // the two public forms throw on failure
  void projectForAPI_(XYZ const& pnt, UV* uv, double* distance) const;
  void projectGuessedForAPI(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const;
  void projectGuessedForAPI_(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const;

  // Isoparametric curves. The index names the FIXED coordinate in the first three, the VARYING one in the others.
  // The bound is one on the length of the isoline's derivative of that order.
  virtual Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const;
  virtual Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const = 0;
  Err getNumTessPntsForIsoline(TessellationTols const& tols, int fixedIndex, double value, double const* range,
                               int* count) const;
  // The curve from `start` to `end` of the varying coordinate; its parameter is that coordinate, or, where curves run
  // only upwards, what origToFlipped makes of it. `exact` is false for a spline that only comes close, which exactOnly
  // refuses. ERR_SINGULAR: it shrinks to a point.
  virtual Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                       bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                                       bool* exact = nullptr) const;
  // The image of the line a u + b v + c = 0 where the varying coordinate runs from s0 to s1.
  virtual Err createLinearParametricCurve(int varyingIndex, double s0, double s1, double a, double b, double c,
                                          Owner<GCurve>* out, bool exactOnly = false) const;
  virtual Err getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                          double value) const;
  // The curve in space above a curve in the parameter plane, which lies at z = 0.
  Err convertParametricCurveTo3DCurve(GCurve const* uvCurve, Owner<GCurve>* out, bool exactOnly = false) const;
  // Whether coordinate `index` may run from a to b: within one period, or within the surface's extent, which is the
  // last output. `clipped` is the part of the range that fits; ERR_OUT_OF_EXTENT when there is none.
  Err checkIsoparametricRange(int index, double a, double b, bool* fits, double* clipped = nullptr,
                              double* extent = nullptr) const;

  // The two directions in which the section with a plane through the surface's point at uv leaves that point.
  virtual Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const;
  // withinLine: only within the line's bounds. normalize: parameters from 0 to 1 over these bounds.
  Err intersectWithLine(GLine const* line, bool withinLine, bool normalize, bool* found, Arr<double[2]>* uvs = nullptr,
                        Arr<double>* params = nullptr, Arr<double[3]>* pnts = nullptr) const;
  // The parameter direction in which the silhouette through uv runs, seen along a direction or from an eye point, and
  // the normal curvature of the surface along the view.
  Err findSilhouetteDir(double const* viewDir, double const* uv, double* uvDir, double* curvature = nullptr) const;
  Err findPerspectiveSilhouetteDir(double const* eye, double const* uv, double* uvDir,
                                   double* curvature = nullptr) const;

  // The steps in u and v of a regular mesh that stays within the tolerance of the surface and turns by no more than the
  // angle from facet to facet; `straight` tells in which direction there is nothing to subdivide. A grid is kept for
  // one gridMode at a time.
  virtual Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                          bool* straight = nullptr) const = 0;
  // The steps whose cells are no longer in space than the two bounds, within `env` or else the envelope.
  virtual Err getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const;
  // Adds points that a mesh needs so that a cut with the plane comes out well; false when the kind needs none.
  virtual bool addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& others) const;

  // The surface at a signed distance along the normal; null, with the reason in `err`, where there is none. trf
  // receives how parameters map to it, and hasMap says so: give both or neither.
  virtual Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                                bool* hasMap = nullptr, TrfUV* trf = nullptr) const;
  // For kinds whose offset is an approximation: accurate where the face lies.
  virtual Owner<Surface> offsetAccurateNearFace(double distance, Face const* face, SurfaceOffsetOptions const* options,
                                                bool* hasMap = nullptr, TrfUV* trf = nullptr) const;
  // False only if no point of the surface is convex, or concave, as seen from the normal's side; flip: from the other.
  virtual Err mayHaveConvexities(bool* may) const;
  virtual Err mayHaveConcavities(bool flip, bool* may) const;
  Err isConcavePoint(bool flip, double const* uv, bool* concave) const;
  // 1-forms whose integral along a closed boundary is the area inside, and the volume between it and the point.
  virtual Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const;
  virtual Err getArea1Form(Owner<ParamOneForm>* form) const;

  // Three unit vectors at right angles, right-handed or not.
  static bool isValidBasis(XYZ const& a, XYZ const& b, XYZ const& c);

  // The cached tessellation grid: built and released by const operations, so not on one surface from two threads.
  // initTessGrid builds it unless one as fine is there, and answers with its numbers of points; false: none for this
  // kind.
  bool initTessGrid(double tol, bool gridMode, int* nu, int* nv) const;
  bool tessGridIsOk(double tol, double const (*box)[2], bool gridMode) const;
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
  // What a projection answers once it has found the parameters of the nearest point.
  void writeFoot(double const* pnt, double const* foot, double* uv, double* dist) const;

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
