// A quick test for curves that are far from each other.
#pragma once

class GCurve;

// Whether all places on the curves are surely farther apart than the distance. Edges that run beside each other, as on both sides
// of a wall, are equally near in thousands of places, and a search for the nearest ones takes seconds. False: they may be nearer,
// or the answer isn't quick, as for curves with corners and for those that hardly bend.
bool areCurvesApart(GCurve const& a, GCurve const& b, double dist);
