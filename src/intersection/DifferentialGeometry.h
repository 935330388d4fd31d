// Fundamental forms and curvatures of surfaces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class Surface;
class TessEpsCntrl;
struct EdgePntVec;

// D1 is {Su, Sv}, D2 {{Suu, Suv}, {Svu, Svv}}. The normal is the surface's own: a normal curvature is positive when the
// surface bends towards it. Parameter directions may have any length.
Err computeFundamentalForms(Surface const* surface, double const* uv, double (*first)[2], double (*second)[2]);
Err computeFundamentalForms(double const (*D1)[3], double const (*D2)[2][3], double const* norm, double (*first)[2],
                            double (*second)[2]);

Err computeNormalCurvature(Surface const* surface, double const* uv, double const* uvDir, double* curvature);
Err computeNormalCurvature(double const* uvDir, double const (*first)[2], double const (*second)[2], double* curvature);
Err computeNormalCurvature(double const* uvDir, double const (*D1)[3], double const (*D2)[2][3], double const* norm,
                           double* curvature);

Err computePrincipalCurvatures(Surface const* surface, UV const& uv, double* curvatures, UV* uvDirs = nullptr,
                               double (*dirs)[3] = nullptr);
Err computePrincipalCurvatures(Surface const* surface, double const (*D1)[3], double const (*first)[2],
                               double const (*second)[2], double* curvatures, UV* uvDirs = nullptr,
                               double (*dirs)[3] = nullptr);

// Only at a smooth pole of a surface of revolution: both curvatures are the profile's.
Err computePrincipalCurvaturesAtSingularPoint(Surface const* surface, double const* uv, double* curvatures,
                                              double (*dirs)[3]);

// Whether the surface bends to both sides there, so that it also crosses a plane that it touches.
bool isSaddlePoint(Surface const& surface, double const* uv);

// The directions with a x^2 + b x y + c y^2 = 0: none, one (a double root) or two, of unit length.
Err findZerosOf2x2QuadForm(double const* coeffs, UV* zeros, int* count = nullptr);

Err computeSurfaceNormalDerivatives(double const (*D1)[3], double const (*D2)[2][3], double const* norm,
                                    double (*normalDerivs)[3], bool* degenerate = nullptr);

// The curvature vector of the intersection of two surfaces, and its geodesic curvatures on them.
Err computeCurvatureOfSurfInt(Surface const* s1, Surface const* s2, EdgePntVec const& pntVec, TessEpsCntrl const& tols,
                              double* curvature, double* geodesic1 = nullptr, double* geodesic2 = nullptr);

Err computeUVTransformBetweenSurfsAtPnt(UV const& uv1, XYZ const& Su1, XYZ const& Sv1, UV const& uv2, XYZ const& Su2,
                                        XYZ const& Sv2, TrfUV* trf);
