// Functions on vectors, lines and planes in space.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

void vecAdd(double const* a, double const* b, double* out);
void vecSub(double const* a, double const* b, double* out);
void vecScale(double const* v, double s, double* out);
void vecLinCom(double a, double const* u, double b, double const* v, double* out);  // a u + b v
void vecCross(double const* a, double const* b, double* out);
double vecDot(double const* a, double const* b);
void vecZero(double* v);
double vecLength(double const* v);
double vecDist(double const* a, double const* b);
double vecDistSqr(double const* a, double const* b);
double vecVolume(double const* a, double const* b, double const* c);  // (a x b).c
Err vecUnit(double const* v, double* out, double* length = nullptr);
Err vecUnit(double* v);
Err vecCrossUnit(double const* a, double const* b, double* out);
bool vecIsNull(double const* v, double tol = 1e-9);
bool vecAlmostEqual(double const* a, double const* b);
bool vecAlmostEqual(float const* a, float const* b);
bool almostEqual(double a, double b);
bool almostEqual(XYZ const& a, XYZ const& b);
int vecsAreParallel(double const* a, double const* b, bool* exact = nullptr);
int vecsAreParallelExact(double const* a, double const* b);
int vecsAreParallelApprox(double const* a, double const* b);
bool vecsAreOrthogonal(double const* a, double const* b);
bool vecsAreOrthogonalExact(double const* a, double const* b);
bool vecsAreDependent(double const* a, double const* b);
double vecAngle(double const* a, double const* b, double const* axis = nullptr);
void vecDecompose(double const* v, double const* dir, double* along, double* across = nullptr,
                  double* signedLength = nullptr);  // dir of any length; null dir: all across
Err findVecComponents2(double const* v, double const* a, double const* b, double c[2]);
Err findVecComponents2(double const* v, double const* a, double const* b, double* ca, double* cb);
XYZ getOrientedOrthoVecFrom(double const* v);
void getOrientedOrthoVecFrom(double const* v, double* out);
double const* vecGetBasis(int i);
double const* vecGetZero();
void snapVecComponentsToZero(double* v, double tol);
double linePntDist(double const* pnt, double const* linePnt, double const* dir);
void projectOnLine(double const* pnt, double const* linePnt, double const* dir, double* foot);  // dir of any length
double planePntDist(double const* pnt, double const* origin, double const* normal);
void projectOnPlane(double const* pnt, double const* origin, double const* normal,
                    double* foot);  // >= 0; normal of any length
double planePlaneDist(double const* o1, double const* n1, double const* o2,
                      double const* n2);  // 0 for planes that cross
bool pntsOnSameSideOfPlane(double const* p, double const* q, double const* origin,
                           double const* normal);  // a point on the plane counts to either side
bool lineIntersectBox(double const* origin, double const* dir, double tol, double const* lo, double const* hi,
                      double* tHigh, double* tLow = nullptr);  // HIGHER parameter first
int bboxPositionWithRespectToPlane(double const* lo, double const* hi, double const* point,
                                   double const* normal);  // 1 wholly on the normal's side, -1 behind, 0 cut
Err computeNormalToTriangle(double const* p0, double const* p1, double const* p2,
                            double* normal);  // unit; ERR_SINGULAR when a height is below 1e-9
double putInRange(double value, double centre, double period, int* periodsAdded = nullptr, bool* ambiguous = nullptr);
bool angleBetween(double a, double b, double angle, double tol);
