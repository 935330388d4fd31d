// Clean closed loops out of a chain of offset curves in a plane.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class Face;
class GeomGenerator;
class Geometry;
class Plane;
class TrimCurvesOptions;

// Makes the curves meet, cuts them where the chain crosses itself and keeps the outlines of what lies to the left of all
// curves around it. Nothing left is a success with an empty result.
//
// Either the plane is given or a planar face that the chain may not leave. The loop's curves are used up. A piece that
// starts a curve keeps its tag; the others get theirs from the generator, which is needed and with registerCurves also
// knows the pieces.
Err trimOffsetPlanarFaceCurveLoop(CurveLoop* loop, TrimCurvesOptions const& options, GeomGenerator* generator,
                                  OwnerArr<CurveLoop>& result, Face const* pBoundingFace, Plane const* pPlane,
                                  bool registerCurves);

// The second half of it: for curves that needn't meet end to end.
Err arrangePlanarCurves(CurveLoop* curves, GeomGenerator* generator, OwnerArr<CurveLoop>& result,
                        Face const* pBoundingFace, Plane const* pPlane, bool registerCurves);

// The plane of a face, turned so that a loop of that face runs counter-clockwise in its parameters. Null without one.
Owner<Plane> getPlaneAlongLoop(Face const& face, bool isLoopCCW);

// A rectangle around the loop with some space between. The geometry's; null on failure.
Face* computeBoundingFaceOfPlanarCurveLoop(CurveLoop const* loop, Plane const* plane, Geometry* geometry);
