// How consecutive curves of a sweep path meet. The first one ends at the joint, where the second one starts.
#pragma once

#include "pictor/curves/Tolerances.h"

class GCurve;

// Whether the path turns so little that no point within the radius moves by as much as the vertex tolerance.
bool pathSegsAreTangent(GCurve const* seg1, GCurve const* seg2, double radius, TessEpsCntrl const* tol);

// Whether the path turns by at most one degree.
bool pathSegsAreNearlyTangent(GCurve const* seg1, GCurve const* seg2);

// Whether the mitre faces that the pieces along both curves put on their joint coincide, so that they can be merged.
bool canMergeMiterFaces(GCurve const* seg1, GCurve const* seg2, double radius, TessEpsCntrl const* tol,
                        bool allowCurvedMiterSurfs);
