// The projection of curves onto surfaces, and its derivatives.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Surface;
class TessEpsCntrl;

// extensions: the signed distances along projDir between which the curve is swept; needed unless it is a line.
Err projectCrvToSurfInDirection(Surface const* surface, GCurve const* curve, double const* bounds,
                                double const* projDir, double const* curveExtensionSignedDists, TessEpsCntrl const* tol,
                                Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                                Owner<GCurve>* projected = nullptr);
Err constructProjectedCurveFromTessellation(GCurve const* curve, double const* bounds, Surface const* surface,
                                            double const* projDir, Arr<double[2]> const& uvs, Arr<double[3]>* xyzs,
                                            TessEpsCntrl const* tol, Owner<GCurve>* result);

// uv is the projection of the curve's point at t; projDir null: to the nearest point. normalizeDir: xyzDir of unit
// length and uvDir to match, else derivatives by t.
Err findDirOfProjectedCurve(Surface const* surface, double const* uv, GCurve const* curve, double t,
                            double const* projDir, TessEpsCntrl const* tol, bool normalizeDir, double* uvDir,
                            double* xyzDir);
// Of the parameters that a singular point has, those along which the image of a curve leaves it or arrives. nearUV: a place
// near that image.
Err adjustParallelProjectionAtSingularPnt(Surface const& surface, GCurve const& curve, double t, double const* projDir,
                                          double const* nearUV, double* uv);
// adjustedUV differs from uv only at a singular point of the surface.
Err projectCrvDerivToSurfAtCrvPnt(Surface const* surface, double const* uv, GCurve const* curve, double t,
                                  double* adjustedUV, double* uvDeriv = nullptr);
Err adjustSurfSingularCrvProjectionUV(Surface const* surface, double const* Su, double const* Sv, double const* uv,
                                      double const* crvPnt, double const* dir, double const* dir2, double* adjustedUV);
