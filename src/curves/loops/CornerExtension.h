// Splines beside a corner.
#pragma once

class GCurve;

// Curves that were moved sideways don't reach each other on the outer side of a corner. Lines and arcs cross there all the
// same, on their carriers; a spline has to be extended, and so is its neighbour. Nothing happens where they can't meet.
void extendToCorner(GCurve& before, GCurve& after);
