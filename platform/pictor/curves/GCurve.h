// The abstract curve.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GNode.h"

class NearestPlace;

// What `GCurve::curveType` answers.
enum GCurveType : int {
  GCT_OTHER = 0,
  GCT_LINE = 1,
  GCT_ARC = 2,
  GCT_ELLIPSE = 3,
  GCT_HERMITE = 4,
  GCT_NURBS = 5,
  GCT_HELIX = 6
};

// A stretch of a curve that lies in one affine space; the span's frame may stand at the start of the stretch.
struct EquidimensionalCurveSegment {
  double start, end;
  AffineSpan span;
};

// A curve has a raw parameter of its own and a normalised one, 0 at its start and 1 at its end. Bounds are raw; an unbound
// curve covers its natural range, which is infinite for lines and helices. Outside its bounds a curve goes on, so that
// evaluation never fails.
//
// Whatever can fail leaves the curve and, unless said otherwise, the outputs unchanged. Constant operations are safe on
// several threads: curves keep no caches.
//
// The operations that aren't pure work for any curve through `evaluate`, `isParamCyclic`, `getDerivBound`, `curveType` and
// `getNextKnot`. They never ask for the unit tangent, which some curves can't give everywhere.
class GCurve : public GNode {
  A_RUNTIME(GCurve, GNode)

 public:
  explicit GCurve(int tag = -1);  // unbound

  void dump(ADumpContext& context) const override;  // all fields on one line
  GNodeType getGNodeType() const override;          // GNT_CURVE for all kinds: `curveType` tells them apart
  bool getBoundingBoxDirectly(Outline* out) const override;

  // On an open end: the point at parameter 0.
  virtual void getEnd(int end, double* p) const;

  // True when the range is finite, else it is -1e30 to 1e30.
  virtual bool getNaturalRange(double r[2]) const;

  // The curve isn't longer than tol.
  virtual bool isDegenerate(double tol) const;

  // Each output may be null. With the normalised flag derivatives are by the normalised parameter. The unit tangent points
  // along growing t; where the first derivative vanishes it is the limit from inside the bounds, or zero if there is none.
  virtual void evaluate(bool normalized, double t, double* P, double* D1 = 0, double* D2 = 0,
                        double* unitTangent = 0) const = 0;
  virtual Err evaluateThirdDerivative(bool normalized, double t, double* d3) const;

  // The nearest point; all outputs may be null. Lines, conics and helices answer on their whole carrier, and `inside` tells
  // whether that is within the bounds. Others answer within the bounds, or with `extended` also up to one range length
  // beyond. ERR_SINGULAR when the whole curve is equally far; the outputs are valid even then. Ties: the smallest t.
  virtual Err projectPoint(double const* pnt, double* foot, double* t, bool normalized = false, double* dist = 0,
                           bool* inside = 0, bool extended = false) const;
  virtual Err move(double const* vec) = 0;

  // Exact for lines, arcs and helices, to 1e-6 of the length for others. 1e30 for an unbound line or helix.
  virtual double approxLength(double const range[2] = 0, bool* exact = 0) const = 0;

  // The smallest box around the stretch between two raw parameters, in any order. ERR_FAILURE only for an open end.
  virtual Err computeSegmentBBox(double t0, double t1, double* min, double* max) const;

  // One rule gives the number of points for everything that samples a curve, or caps and side faces would not match.
  virtual Err getNumTessPnts(TessellationTols const&, int* count, double const range[2] = 0,
                             bool oldRule = false) const;

  // The smallest affine space around the curve, with its origin on the curve.
  virtual Err findAffineSpan(AffineSpan*) const;

  // True for every arc and ellipse, bound or not, and for periodic splines. The period is 0 when not cyclic.
  virtual bool isParamCyclic(double* period = 0) const = 0;
  virtual void flip(TrfParam* oldToNew = 0) = 0;
  virtual GCurve* copyVirtual() const = 0;

  // The nearest point of the bounded stretch, ends included, for any kind. A distant point is no error.
  virtual Err invertPoint(double const* pnt, double* t, double* dist = 0) const;

  // Lines and splines take any affine map, the others similarities and mirrors. Only a line's parameter changes.
  virtual Err transform(Trf const&, TrfParam* oldToNew = 0) = 0;

  // A positive distance moves towards tangent x normal. Point t of the result belongs to point t of this curve.
  virtual Owner<GCurve> offset(double dist, double const* normal, Err* err = 0) const;

  // dB/ds = -torsion N, so right-handed helices have a positive one. `side` takes the limit from smaller t (1) or greater t
  // (2), or the mean of both (0). Straight places give 0 and ERR_SINGULAR.
  virtual double torsion(double t, double const* d1 = 0, double const* d2 = 0, int side = 0, bool normalized = false,
                         Err* err = 0) const;

  // Upper bound of the length of the raw derivative of order 1 to 3, over the bounds and the natural range.
  virtual double getDerivBound(int order) const = 0;

  // Upper bound of the length of the raw second derivative between two ascending parameters.
  virtual double getBendBound(double t0, double t1) const;
  virtual bool isC3Continuous() const;

  virtual int curveType() const = 0;  // a GCurveType
  virtual double lengthSlowlyComputed(double const range[2] = 0, double tol = 1e-6) const;

  // A pointer that isn't null asks the question, and is always written. Meeting ends are no self-intersection. Here for
  // curves that have neither: ERR_SINGULAR only when there is no length.
  virtual Err findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects,
                                                    Arr<double>* params = 0) const;

  // The bounds, else a finite natural range, else ERR_FAILURE.
  virtual Err getGeomParamRange(double r[2]) const;

  // Closed: the ends meet within tol, however short the curve is. Smooth: with one tangent.
  virtual Err computeCurveClosureGivenTol(double tol, bool* closed, bool* smooth = 0) const;

  // Cuts the range, or the curve when it is null, into stretches that lie in affine spaces of one dimension each. With
  // frames the span's frame stands at the start of its stretch: tangent, principal normal, binormal. Here one stretch, for
  // curves that lie in one space as a whole.
  virtual Err findEquidimensionalPartition(TessEpsCntrl const&, Arr<EquidimensionalCurveSegment>*,
                                           double const range[2], bool withFrames, bool beyondBounds) const;

  // The first parameter above t where one smooth piece of the curve ends and the next begins; UNSET_DOUBLE when there is
  // none. Sampling takes a few steps from knot to knot, so a piece must not turn by more than about a quarter.
  virtual double getNextKnot(double t) const;
  int getStepsPerPiece() const { return curveType() == GCT_OTHER ? 16 : 8; }  // others have no knots

  bool isBound() const;
  void boundCurve(double t0, double t1);
  void boundCurve(double const range[2]);  // null: nothing happens
  void unBoundCurve();
  void getEndParams(double r[2], bool* startOpen = 0, bool* endOpen = 0, bool natural = false) const;
  double getEndParam(int end) const;

  // Binds an unbound curve. The other end gives way, so that two calls reach any ascending range in either order.
  void setEndParam(int end, double t);
  void setEndParam(double, int) = delete;  // catches the reversed order
  void getEnds(double* p0, double* p1) const;

  // Both maps are linear, also outside the bounds; an unbound line or helix returns the number unchanged.
  double rawParam(double normalized) const;
  double normalizeParam(double raw) const;  // 0 when the range is below 1e-30

  // Raw, with a slack of 1e-9, without wrapping; which: 0 at the start, 1 at the end, -1 neither.
  bool isParamWithin(double t, int* which = 0) const;

  // Shifts a raw parameter by whole periods, into the bounds if possible.
  void adjustParamForPeriodicities(double* t) const;

  Owner<GCurve> copy() const;  // with tag, style and all graphics information

  // Bounds the curve to an ascending range, which may lie outside the old bounds.
  Err trim(bool normalized, double const range[2]);
  bool isTooShort(double const* tol = 0) const;  // null: the short-curve tolerance
  double exactLengthSlowlyComputed(double const range[2] = 0) const;
  Err computeCurveClosure(TessEpsCntrl const&, bool* closed) const;
  Err findAffineSpan(int* dim, double* pnt, double (*dirs)[3]) const;  // dirs: 3 rows

  // With a normal the curvature k carries the sign that makes dT/ds = k (normal x T), else it is never negative. kVec is
  // dT/ds itself and points to the centre. ERR_SINGULAR, with outputs 0, where the first derivative vanishes.
  static Err curvature(double const* d1, double const* d2, double const* normal, double* k, double* kVec = 0);
  Err curvature(bool normalized, double t, double const* normal, double* k, double* kVec = 0) const;

  // The raw parameter at the arc length |dist| from t. ERR_LEFT_WINDOW, with the end as `next`, when the curve ends first.
  Err findNextParamGivenDist(double t, double dist, bool forward, double tol, double* next) const;

  // The curve point nearest to the line through pnt along dir; ERR_FAILURE when there is none. Lines and conics answer on
  // their whole carrier, others as `projectPoint` does when extended.
  Err projectPointAlongDir(double const* pnt, double const* dir, double* t, bool normalized = false) const;

 protected:
  // Makes a parameter raw and returns the raw length of the unit it came in: the factor of a first derivative.
  double toRawParam(bool normalized, double* t) const;

  // Total angle by which the tangent turns between two ascending raw parameters.
  virtual double getTurning(double t0, double t1) const;

  // Searches the curve between two ascending parameters within its bounds.
  virtual void searchNearestPlace(double t0, double t1, NearestPlace* nearest) const;

  // Looks for a nearer foot up to that far beyond the ends, but not twice at the same place of a closed curve.
  void searchBeyondEnds(double const range[2], double reach, NearestPlace* nearest) const;

  // The parameters between which the place nearest to a line lies; ERR_FAILURE when there is no telling.
  virtual Err getRangeNearLine(double const* pnt, double const* unitDir, double range[2]) const;

  // Length of the range, or of the whole curve, in raw parameters; UNSET_DOUBLE when open.
  double getRangeLength(double const range[2]) const;

  // Fills the outputs of `projectPoint` for the foot at a raw parameter.
  void writeFoot(double const* pnt, double rawParam, double* foot, double* t, bool normalized, double* dist,
                 bool* inside) const;

  // The bounds after a change of the parameter's sign.
  void negateParams(TrfParam* oldToNew);

  // Turns a span's axes into the tangent, the principal normal and the binormal at a place of this curve.
  void moveFrameTo(double t, AffineSpan* span) const;

  // The ascending raw parameters that a partition covers.
  Err getPartitionRange(double const range[2], bool beyondBounds, double covered[2]) const;

  bool m_bound = false;
  double m_params[2] = {0, 0};  // 0 while unbound

 private:
  Err findLinePlaceNearLine(double const* pnt, double const* unitDir, double* t) const;
};
