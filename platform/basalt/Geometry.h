// Points, boxes, transforms and frames.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"

struct XYZ {
  double x = 0, y = 0, z = 0;
  XYZ();
  XYZ(double x, double y, double z);
  XYZ(double const* p);
  operator double*();
  operator double const*() const;
  double& operator[](int i);
  double const& operator[](int i) const;  // passes wherever double[3] does
  Err unit();
  bool isUnit() const;
  bool isZero() const;
  bool isFinite() const;  // unit: in place, as vecUnit; isUnit, isZero: length within 1e-9 of 1, of 0
  double length() const;
  static ARuntimeClass const* s_GetARunTimeClass();
  bool operator==(XYZ const& o) const;
};  // exact
XYZ operator+(XYZ const& a, XYZ const& b);
XYZ operator-(XYZ const& a, XYZ const& b);
XYZ operator-(XYZ const& a);
XYZ operator*(XYZ const& a, double s);
XYZ operator*(double s, XYZ const& a);
struct UV {
  double u = 0, v = 0;
  UV();
  UV(double u, double v);
  UV(double const* p);
  operator double*();
  operator double const*() const;
  double& operator[](int i);
  double const& operator[](int i) const;
  Err makeUnit();
  bool operator==(UV const& o) const;
  bool operator<(UV const& o) const;
};  // exact, u first
UV operator+(UV const& a, UV const& b);
UV operator-(UV const& a, UV const& b);
UV operator*(UV const& a, double s);

class Envelope {  // ALWAYS a box of two parameters; default unset; persistent; copyable
 public:
  Envelope();
  Envelope(double const lo[2], double const hi[2]);
  explicit Envelope(double const corners[2][2]);
  void set(double const lo[2], double const hi[2]);
  void set(double const corners[2][2]);
  bool isSet() const;
  void unset();
  static void unsetCorners(double c[2][2]);  // (1e30, 1e30), (-1e30, -1e30)
  Err getCorners(double c[2][2]) const;
  Err getCorners(double lo[2], double hi[2]) const;  // always written; unset: the unset corners and ERR_FAILURE
  double const* operator[](int i) const;             // 0 low corner, 1 high corner
  void getCorner(int k,
                 double uv[2]) const;  // 0..3 around the box, counter-clockwise from the low corner; 2 is the high one
  Err getCenter(double uv[2]) const;
  Err getDimensions(double d[2]) const;  // fail when unset
  bool updateEnvelopeForPnt(double const uv[2]);
  bool updateEnvelopeForEnv(Envelope const& o);
  bool updateEnvelopeForEnv(double const corners[2][2]);  // true: the box grew
  bool updateEnvelopeForPnts(Arr<double[2]> const& uvs);
  bool pntInside(double const uv[2], double tol, double const metric[2][2] = nullptr) const;  // closed; unset: false
  bool intersect(Envelope const& o, double tol,
                 bool = true) const;               // closed boxes at most tol apart; either unset: false
  Err inflate(double factor, int direction = -1);  // about the centre, -1 both; unset: fails
  void dump(ADumpContext& context) const;
  static ARuntimeClass const* s_GetARunTimeClass();
};
class Outline {  // box in space; empty: min 1e30, max -1e30; closed tests, touching counts
 public:
  double m_min[3], m_max[3];
  Outline();
  Outline(double const lo[3], double const hi[3]);
  bool isEmpty() const;
  void makeEmpty();  // empty: max < min in some coordinate
  void addPoint(double const p[3]);
  void add(Outline const& o);
  void addMargin(double m);
  void addMargins(double const m[3]);  // both sides; a negative margin may empty the box
  XYZ getMinimumPoint() const;
  XYZ getMaximumPoint() const;
  double getDiagonalLength() const;  // 0 when empty
  XYZ getCorner(int k) const;        // 0..3 around the bottom, counter-clockwise from the minimum; k + 4 above k
  bool contains(double const p[3], double tol = 0) const;
  bool containsOtherOutline(Outline const& o, double tol) const;  // tol < 0: strictly inside
  bool intersects(Outline const& o, double tol = 0) const;
  static bool intersects(Outline const& a, Outline const& b, double tol);  // tol < 0: overlap deeper than |tol|
  bool setToIntersection(Outline const& o, int dims, double tol);
  bool setToIntersection(Outline const& a, Outline const& b, int dims, double tol);  // false: nothing left, box empty.
  // A gap up to tol leaves a flat box; with tol < 0 an overlap thinner than |tol| counts as none
  void transform(class Trf const& trf);  // box of the eight mapped corners
};
class Outline2d {
 public:
  double m_min[2], m_max[2];
  Outline2d();
  void addPoint(double const uv[2]);
  void inflate(double margin);  // starts empty; margin on each side
  bool isEmpty() const;
  bool contains(double const uv[2]) const;
  bool containsOtherOutline(Outline2d const& o, double tol) const;
};  // contains: strictly
struct Interval {
  double m_lo = 1e30, m_hi = -1e30;
  Interval();
  Interval(double lo, double hi);
  bool isEmpty() const;
  void add(double t);
};
struct SimplePlane {
  XYZ m_origin, m_normal;
};  // unit normal
class RegionOfChange {
 public:
  void makeInfinite();
  void clear();
  Err addOutline(Outline const& box);  // empty box: ERR_BAD_ARGUMENTS
  bool isInfinite() const;
  Arr<Outline> const& getOutlines() const;
};  // readers

class TrfParam;
class Trf {  // p' = M p + t; persistent; default identity
 public:
  double m[3][3];
  double t[3];  // M row by row: the images of the x, y, z axes are its COLUMNS
  Trf(int type = 0);
  Trf(double const x[3], double const y[3], double const z[3], double const origin[3]);  // any type: identity
  void identity();
  void setToZero();
  void setToTranslation(double const v[3]);  // zero: M and t 0
  void transformPoint(double p[3]) const;
  void transformPoint(double const p[3], double out[3]) const;
  void transformVector(double v[3]) const;
  void transformVector(double const v[3], double out[3]) const;  // linear part only; out may be the input
  static Trf* concatTrf(Trf const& a, Trf const& b,
                        Trf* out);  // out = a after b: B IS APPLIED FIRST; out may be a or b; returns out
  Err invert();
  Err getInverse(Trf* out) const;  // ERR_SINGULAR when |det| <= 1e-12 x the product of the column lengths
  void scaleLeft(double s);        // uniform scaling about the origin after what is there: M and t times s
  Err setToRotation(double angle, double const axis[3]);
  Err setToRotationAtPoint(double angle, double const axis[3],
                           double const point[3]);                   // right-handed, radians; null axis fails
  void setMirrorTrf(double const point[3], double const normal[3]);  // null normal: identity
  Err setToMinimalTransform(double const d1[3], double const d2[3], double const p1[3] = nullptr,
                            double const p2[3] = nullptr);
  static Trf* findRigidBodyTrf(double const p[3], double const main[3], double const second[3], double const q[3],
                               double const main2[3], double const second2[3], Trf* out);
  bool isConformal(bool* mirrors = nullptr, double* scale = nullptr) const;
  bool isIdentity(double tol = 1e-9) const;
  bool isTranslation(double tol = 1e-9) const;
  static ARuntimeClass const* s_GetARunTimeClass();
};
class Trf4 {
 public:
  double m[4][4];
  Trf4();
  explicit Trf4(Trf const& t);
  static Trf4* concatTrf(Trf4 const& a, Trf4 const& b, Trf4* out);  // row-major; b first
  void transformPoint(double const p[3], double out[3]) const;      // divides by w only when |w| > 1e-9
  void transformVector(double const v[3], double out[3]) const;
  void transformPointAndAttachedVector(double p[3], double v[3]) const;
  Err invert();
};  // derivative at p
class TrfUV {
 public:
  UV m_u, m_v, m_t;
  TrfUV(int type = 1);
  void identity();
  void assign(TrfUV const& o);  // (u, v) -> u m_u + v m_v + m_t
  void setVectors(double const u[2], double const v[2], double const t[2] = nullptr);
  void getVectors(double* u, double* v, double* t) const;
  Err transformPoint(double uv[2]) const;
  void transformVector(double uv[2]) const;  // in place; non-finite result: ERR_FAILURE
  static TrfUV* concatTrfUV(TrfUV const& a, TrfUV const& b, TrfUV* out);
  Err invert();
  double determinant() const;
  bool isIdentity(double tol = 1e-9) const;
  bool isTranslation(double tol = 1e-9) const;
  bool isConformal(double* scale = nullptr) const;  // the identity is a translation
  Err setFromTrfParams(TrfParam const& u, TrfParam const& v, bool swap = false);
};  // swap: (u, v) -> (v(v), u(u)); scale 0: ERR_SINGULAR
class TrfParam {
 public:
  double m_scale, m_shift;
  TrfParam(int type = 0);
  TrfParam(double scale, double shift);  // t -> scale t + shift; default identity
  void setVectors(double scale, double shift);
  void getVectors(double* scale, double* shift) const;
  void setToZero();
  bool isIdentity(double tol = 1e-9) const;
  double transformPoint(double t) const;
  double transformVector(double dt) const;
  Err invert();  // |scale| <= 1e-9: ERR_SINGULAR
  static TrfParam* concatTrfParam(TrfParam const& a, TrfParam const& b, TrfParam* out);
  Err setFromSpanningPoints(double const from[2], double const to[2]);
};
bool trfParamsAreAlmostEqual(TrfParam const& a, TrfParam const& b);

class Frame {
 public:
  XYZ m_origin, m_x, m_y,
      m_z;  // default world frame; setting members neither normalises nor refuses (derivative frames)
  Frame();
  Frame(XYZ const& origin, XYZ const& x, XYZ const& y, XYZ const& z);
  Err set_(XYZ const& origin, XYZ const& x, XYZ const& y,
           XYZ const& z);  // checked: refuses axes that are not orthonormal
  Err transform(Trf const& trf);
  bool isOrthonormal() const;
  bool isRightHanded() const;                    // transform: origin as a point, axes by M, never refused
  Err getTransformToCanonical_(Trf* out) const;  // world point -> coordinates in the frame; dependent axes fail
  bool canDefineTavroGeometry() const;
};  // orthonormal, either hand, origin inside the design limits
Err computeTrfFromFrames(Frame const& f0, Frame const& f1, Frame const* deriv, Trf* trf,
                         Trf* dTrf);  // R = A1 A0^T, t = o1 - R o0; R' = A' A0^T, t' = o' - R' o0
class AffineSpan {
 public:
  int m_dimension = -1;
  Frame m_frame;  // -1 invalid, 0 point, 1 line, 2 plane, 3 space; axes always a full right-handed frame
  void clear();
  int dimension() const;
  XYZ const& origin() const;
  double const* operator[](int i) const;  // 1: axis 0 the direction; 2: axis 2 the normal
  Err isVecOrthogonalOrTangentToSpan(double const v[3], bool* orthogonal, bool* tangent = nullptr) const;
};  // point: orthogonal to all; space: tangent to all
Err combineAffineSpans(
    double eps, AffineSpan* combined,
    AffineSpan const& other);  // a direction counts when it leaves the span by more than eps per unit length
Err projectPointToAffineSpan(double const p[3], AffineSpan const& span, double* dist);
bool addVectorToBasis(AffineSpan* span, double const v[3], double tol);  // true: the dimension rises
