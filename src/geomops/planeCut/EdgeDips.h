// Crossings of the cut plane that the stored points of an edge don't show.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// A curved edge may go through the plane and come back between two of its stored points. Adds these crossings to the known
// ones, which are in the order of their parameters and stay so. Where it comes back within the vertex tolerance it only
// touches the plane.
void addCrossingsOfDips(Edge const& edge, PlaneCutContext const& ctx, Arr<double>* params, Arr<EdgePnt>* pnts);
