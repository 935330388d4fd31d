// Points of a perspective view, on their way to the picture plane and back.
#pragma once

#include "basalt/Containers.h"

// In view coordinates the eye is at the origin and looks along -z. A divided point has its x and y divided by
// w = -z / 1000; z stays, so that depths can be compared.
void perspectiveDivide(double pnt[3]);
void perspectiveUndivide(double pnt[3]);
void perspectiveDividePoints(Arr<double[3]>& pnts);

// Boxes are minimum, then maximum.
void perspectiveUndivideBox(double const box[6], double out[6]);
// Keeps the part on the normal's side of the plane and divides it. False when there is none.
bool projectBoxInFrontOfPlane(double box[6], double const planePnt[3], double const planeNormal[3]);

// Turns parameters along the divided polyline into those along the polyline itself.
void perspectiveCorrectParams(Arr<double[3]> const& viewPnts, Arr<double>& params);
