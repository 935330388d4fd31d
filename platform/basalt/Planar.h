// Functions on vectors, lines and polygons in the plane.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

struct Poly2d {
  double const (*m_pnts)[2];
  int m_count;  // a borrowed list of points; a repeated last point is ignored
  Poly2d(Arr<double[2]> const& p);
  Poly2d(Arr<UV> const& p);
  Poly2d(int n, double const (*p)[2]);
};
double vecDot2d(double const* a, double const* b);
double vecCross2d(double const* a, double const* b,
                  double const (*metric)[2] = nullptr);  // times sqrt(det) of the metric
void vecAdd2d(double const* a, double const* b, double* out);
void vecSub2d(double const* a, double const* b, double* out);
void vecScale2d(double const* v, double s, double* out);
void vecLinCom2d(double a, double const* u, double b, double const* v, double* out);
double vecLength2d(double const* v, double const (*metric)[2] = nullptr);
double vecLength2dSqr(double const* v);
double vecDist2d(double const* a, double const* b, double const (*metric)[2] = nullptr);
double vecDist2dSqr(double const* a, double const* b);
bool vecAlmostEqual2d(double const* a, double const* b);
Err vecUnit2d(double const* v, double* out, double const (*metric)[2] = nullptr);
Err vecUnit2d(double* v);
int vecsAreParallel2d(double const* a, double const* b, double const (*metric)[2] = nullptr);
double vecAngle2d(double const* a, double const* b);  // counter-clockwise, [0, TWO_PI)
enum VecBetweenType { VBT_INSIDE = 0, VBT_OUTSIDE = 1, VBT_ALONG_FIRST = 2, VBT_ALONG_SECOND = 3 };  // names
VecBetweenType vecBetween2d(double const* first, double const* second, double const* tested, double angleTol,
                            double const (*metric)[2] = nullptr);
enum CurveIntersectionType { CIT_NONE = 0, CIT_POINT = 1, CIT_OVERLAP = 2, CIT_FAILURE = 3 };  // names
CurveIntersectionType boundLinesIntersect2d(double const* a0, double const* a1, double const* b0, double const* b1,
                                            double tol, double const (*metric)[2] = nullptr, double* ta = nullptr,
                                            double* tb = nullptr,
                                            double overlap[4] = nullptr);  // overlap: ta0, ta1, tb0, tb1
bool boundLinesIntersect2dOLD(double const* a0, double const* a1, double const* b0, double const* b1, double relTol,
                              double* ta, double* tb);
bool linesIntersect2d(double const* p, double const* d, double const* q, double const* e,
                      double* out);  // false only when parallel to 1e-9
void projectPointToLine2d(double const* pnt, double const* linePnt, double const* dir, double* t,
                          double* dist = nullptr);  // t in units of dir AS PASSED, not clamped
int lineOverlapsBoxIn2D(double a, double b, double c, double const box[2][2], int& idx, double& t0, double& t1);
bool pntInsidePolygon(double const* pnt, Poly2d const& poly);
bool pntOnPolygon(double const* pnt, Poly2d const& poly, double tol);        // point first, whatever a Part says
bool pntInsidePolygon3d(int n, double const (*pnts)[3], double const* pnt);  // x and y only
bool isPolygonClockwise(Poly2d const& poly, bool* degenerate = nullptr);
bool isPolygonDegenerate(Poly2d const& poly, double areaTol);
bool polygonSelfIntersects(Poly2d const& poly);
Err findPointInPoly(Poly2d const& poly, double* out);
Err findPointInAndNearPoly(Poly2d const& poly, double tol,
                           double* out);  // strictly inside, either sense, non-convex too
Err findDuplicate2DPoints(Arr<double[2]> const& p, crs::Set<int>* duplicates, Arr<Arr<int>>* groups = nullptr);
Err findDuplicate3DPoints(Arr<XYZ> const& p, Arr<Arr<int>>* groups, double tol);
bool areUVPointsCollinear(Arr<double[2]> const& p);
Err fitCircleToPoints2d(Arr<double[2]> const& p, double centre[2], double* radius, double* maxDeviation = nullptr);
int circXLine2d(double r, double const* origin, double const* dir, double tol, double s[2]);
int ellipseXLine2d(double rx, double ry, double const* origin, double const* dir, double s[2]);
bool intersectTwoIntervals(Interval const& a, Interval const& b, double tol, Interval* out = nullptr);
void mergeIvls(Arr<Interval>* ivls, double tol, bool = false);
Err normalizeIntervalsForPeriodicCoord(Arr<Interval> const& ivls, double period, Arr<int>* periodsToAdd);
void sortDoubleArr(Arr<double>& values);
