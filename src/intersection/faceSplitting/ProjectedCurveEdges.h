// The edges that projected curves make inside a planar face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSplitting/ProjectedCurveCrossings.h"

class AProgressCtrl;
class Geometry;
class ProjectedCurveIntersectionRefiner;
class SplitFaceWithCurvesEdgeHistGenerator;

// Trims the curves, which lie in the plane of the face, to what is inside, and makes an edge of each stretch between two
// places on the boundary. The edges have the face on both sides and stand in no loop. They are not split yet: the vertices
// tell where they and the boundary edges have to be.
//
// Callbacks and progress control may be null. ERR_STOPPED when the latter asks for it; edges made so far stay.
Err findIntersections(OwnerArr<GCurve> const& projectedCurves, CurvesOfEdges const& curvesOfEdges, Geometry* geom,
                      VerticesOnFace& vertices, SplitFaceWithCurvesEdgeHistGenerator const* histGenerator,
                      ProjectedCurveIntersectionRefiner const* refiner, AProgressCtrl* progress);
