// Curve loops drawn on a set of faces, closed where they are open.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Face;

// Open ends are tied to what they meet: the boundary of the face set, another end, or the last curve of another loop, which
// is cut off there. Loops that are tied to each other become one, and the slots of the others null. What then still ends on
// the boundary is closed along the shorter way round, counted in edges; of two equal ones along that past the start of the
// boundary, so that a line across a rectangle cuts off the same half whichever way it runs.
//
// tolerance: how far ends may be from what they meet. curveTolerances: larger ones for the loops that start or end with a
// curve of that tag, or null. skipBoundaryProximity: an end must cross the boundary to be tied to it.
//
// ERR_FAILURE: a loop is still open. The loops have changed even so.
Err closeCurveLoopsOnFaces(OwnerArr<CurveLoop>* loops, Arr<Face const*>& faces, double tolerance,
                           crs::Map<int, double>* curveTolerances, bool skipBoundaryProximity);
