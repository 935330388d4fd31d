// Planar faces divided by curves that need not lie on them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSplitting/ProjectedCurveCrossings.h"

class AProgressCtrl;
class Face;
class Geometry;
class ProjectedCurveIntersectionRefiner;
class SplitFaceWithCurvesEdgeHistGenerator;

// Projects the curves square onto the plane of the face and replaces the face by the pieces between them. Each piece has one
// loop, so that a hole becomes a piece too. The face stays in the geometry, inactive. Without curves nothing happens.
//   curvesOfEdges: the bounded curve of each boundary edge; edges that are missing are not crossed
//   linesToKeep: the other lines are extended across the face. Curves of other kinds must be bounded.
// histGenerator, linesToKeep, refiner and progress may be null. ERR_STOPPED when the progress control asks for it. A failure
// leaves the geometry as far as the split got.
Err splitFaceWithProjectedCurves(Geometry* geom, Face* face, Arr<GCurve const*> const& splittingCurves,
                                 CurvesOfEdges const& curvesOfEdges,
                                 SplitFaceWithCurvesEdgeHistGenerator const* histGenerator,
                                 crs::Set<GCurve const*> const* linesToKeep,
                                 ProjectedCurveIntersectionRefiner const* refiner, AProgressCtrl* progress);
