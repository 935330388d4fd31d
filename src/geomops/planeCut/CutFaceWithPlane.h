// Cuts faces with a plane.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

class CutWithPlaneOptions;

// Makes the part of the face below the plane in the new geometry. Its section edges are appended to cutEdges, from which the cut
// face is built. After a failure nothing of the face is left.
Err cutFaceWithPlane(Face const* oldFace, Arr<Edge*>* cutEdges, PlaneCutContext* ctx, bool* faceCut,
                     CutWithPlaneOptions const& options);

// Cuts faces that need not form a body. The answer, the caller's, holds the kept parts and the cut face, which is inactive when
// nothing closes it; null after a failure. The geometry, if any, lends its generator. What lies along x cross y of the plane,
// whatever its orientation flag, is kept.
Geometry* faceXPlaneToCutFace(Arr<Face const*>& faces, Plane const& plane, Face** cutFace, Geometry* geom);
