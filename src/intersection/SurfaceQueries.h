// Small questions about surfaces and their parameter boxes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class GEdge;
class Surface;
class TessEpsCntrl;
struct EdgePnt;
struct EdgePntVec;

Err chooseSimplerSurface(Surface const* s1, Surface const* s2, int* which);
// Where an edge touches a surface: how it curves along the surface's normal, and how the surface curves along it.
Err computeEdgeSurfNormalCurvatures(GEdge const* edge, double t, EdgePnt const& approx, Surface const* surface,
                                    double const* uv, TessEpsCntrl const& tols, double* edgeCurvature,
                                    double* surfCurvature, bool* flag = nullptr, double const* edgeDir = nullptr,
                                    EdgePntVec const* edgePntVec = nullptr, double const (*D1)[3] = nullptr,
                                    double const (*D2)[2][3] = nullptr, double const* norm = nullptr);
Err getCircleGridDimFor3DSizeBound(double radius, double sizeBound, double degenerateValue, double* dim);
Err getEnvToUse(Surface const* surface, Envelope const* given, Envelope* out, double* dimensions = nullptr);
Err shouldAvoidSpanningTriangles(Surface const* surface, int param, bool* avoid);
bool pntIsInSurfEnvelope(double const* uv, Surface const* surface, Envelope const& envelope, double tol);
bool planesOriginAndNormalsAreNotCoincident(double const* normal1, double const* origin1, double const* normal2,
                                            double const* origin2);
Err getEnvelopeForMeaningfulUVEvaluation(Surface const* surface, double (*corners)[2]);
// Moves the cyclic parameters of a point by whole periods, to the nearest place beside those of another.
void moveUVBeside(Surface const& surface, double const* other, double* uv);

// The image of a parameter box when it is again a box, else ERR_NOT_APPLICABLE; out may be the input.
Err transformUVDomainIfPossible(TrfUV const& trfUV, Envelope const& uvDomain, Envelope* pMappedDomain);
