// Where an edge runs close to the cut plane.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// A curved edge may go through the plane and come back between two of its stored points. Adds these crossings to the known
// ones, which are in the order of their parameters and stay so. Where it comes back within the vertex tolerance it only
// touches the plane.
void addCrossingsOfDips(Edge const& edge, PlaneCutContext const& ctx, Arr<double>* params, Arr<EdgePnt>* pnts);

// Whether the edge meets the plane, or comes as near to it, at an angle of a few degrees or less.
bool runsAlongPlane(Edge const& edge, PlaneCutContext const& ctx);
