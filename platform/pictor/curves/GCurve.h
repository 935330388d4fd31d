// The abstract curve.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GNode.h"

struct EquidimensionalCurveSegment {
  double start, end;
  AffineSpan span;
};  // field names

class GCurve : public GNode {
 public:
  explicit GCurve(int tag = -1);  // unbound
  // virtual operations, slots 12 to 37
  virtual void getEnd(int end, double* p) const;    // 12  end 0 or 1; unbound curves: 3.2
  virtual bool getNaturalRange(double r[2]) const;  // 13  true when finite, else ±1e30; name
  virtual bool isDegenerate(double tol) const;      // 14  approxLength <= tol
  virtual void evaluate(bool normalized, double t, double* P, double* D1 = 0, double* D2 = 0,
                        double* unitTangent = 0) const = 0;                          // 15* each output null ok
  virtual Err evaluateThirdDerivative(bool normalized, double t, double* d3) const;  // 16
  virtual Err projectPoint(double const* pnt, double* foot, double* t, bool normalized = false, double* dist = 0,
                           bool* inside = 0, bool extended = false) const;               // 17  3.4
  virtual Err move(double const* vec) = 0;                                               // 18*
  virtual double approxLength(double const range[2] = 0, bool* exact = 0) const = 0;     // 19*
  virtual Err computeSegmentBBox(double t0, double t1, double* min, double* max) const;  // 20  raw
  virtual Err getNumTessPnts(TessellationTols const&, int* count, double const range[2] = 0,
                             bool oldRule = false) const;    // 21
  virtual Err findAffineSpan(AffineSpan*) const;             // 22
  virtual bool isParamCyclic(double* period = 0) const = 0;  // 23* period preset to 0
  virtual void flip(TrfParam* oldToNew = 0) = 0;             // 24*
  virtual GCurve* copyVirtual() const = 0;                   // 25* new object; kinds return their own type
  virtual Err invertPoint(double const* pnt, double* t, double* dist = 0) const;        // 26
  virtual Err transform(Trf const&, TrfParam* oldToNew = 0) = 0;                        // 27*
  virtual Owner<GCurve> offset(double dist, double const* normal, Err* err = 0) const;  // 28
  virtual double torsion(double t, double const* d1 = 0, double const* d2 = 0, int side = 0, bool normalized = false,
                         Err* err = 0) const;         // 29
  virtual double getDerivBound(int order) const = 0;  // 30*
  virtual bool isC3Continuous() const;                // 31  false only for splines with an inner node
  virtual int curveType() const = 0;  // 32* 1 line, 2 arc, 3 ellipse, 4 Hermite, 5 NURBS, 6 helix, 0 other
  virtual double lengthSlowlyComputed(double const range[2] = 0, double tol = 1e-6) const;  // 33
  virtual Err findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects,
                                                    Arr<double>* params = 0) const = 0;       // 34*
  virtual Err getGeomParamRange(double r[2]) const;                                           // 35
  virtual Err computeCurveClosureGivenTol(double tol, bool* closed, bool* smooth = 0) const;  // 36  "smooth"
  virtual Err findEquidimensionalPartition(TessEpsCntrl const&, Arr<EquidimensionalCurveSegment>*,
                                           double const range[2], bool withFrames,
                                           bool beyondBounds) const = 0;  // 37* flag names

  // bounds and parameters
  bool isBound() const;
  void boundCurve(double t0, double t1);
  void boundCurve(double const range[2]);  // null: nothing happens
  void unBoundCurve();
  void getEndParams(double r[2], bool* startOpen = 0, bool* endOpen = 0, bool natural = false) const;
  double getEndParam(int end) const;
  void setEndParam(int end, double t);
  void setEndParam(double, int) = delete;  // catches the reversed order
  void getEnds(double* p0, double* p1) const;
  double rawParam(double normalized) const;            // linear, also outside 0..1
  double normalizeParam(double raw) const;             // linear; 0 when the range is below 1e-30
  bool isParamWithin(double t, int* which = 0) const;  // raw, slack 1e-9; which: 0 at start, 1 at end, -1 neither
  void adjustParamForPeriodicities(double* t) const;   // in and out, raw
  // the rest
  Owner<GCurve> copy() const;  // null only when copyVirtual gives null
  Err trim(bool normalized, double const range[2]);
  bool isTooShort(double const* tol = 0) const;  // length < tol - 1e-9; null: s
  double exactLengthSlowlyComputed(double const range[2] = 0) const;
  Err computeCurveClosure(TessEpsCntrl const&, bool* closed) const;    // at v
  Err findAffineSpan(int* dim, double* pnt, double (*dirs)[3]) const;  // the same unpacked; dirs: 3 rows
  static Err curvature(double const* d1, double const* d2, double const* normal, double* k,
                       double* kVec = 0);  // normal null ok
  Err curvature(bool normalized, double t, double const* normal, double* k, double* kVec = 0) const;
  Err findNextParamGivenDist(double t, double dist, bool forward, double tol, double* next) const;
  Err projectPointAlongDir(double const* pnt, double const* dir, double* t, bool normalized = false) const;

 protected:
  bool m_bound = false;
  double m_params[2] = {0, 0};
};
