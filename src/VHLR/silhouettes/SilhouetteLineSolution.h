// Straight silhouettes.
#pragma once

#include "basalt/Containers.h"

class Face;
class GEdge;
class GPolyLine;
class SilhouetteFuncOnFace;

// Joins the places where the function vanishes on the boundary by lines of two points. Either viewDir or eye is given, for a
// parallel or a perspective view. convexOnly leaves out lines where the face isn't convex. Lines are appended to polylines and
// uvLoops; edges and params, if both are given, receive the places themselves.
void silhouetteLineSolution(SilhouetteFuncOnFace const& func, Face const* face, double const* viewDir,
                            double const* eye, bool convexOnly, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                            Arr<double>* params, Arr<Arr<double[2]>>* uvLoops);
