// Points of curves and edges, as hidden-line removal takes them.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/Trf.h"
#include "pictor/curves/GCurve.h"

class GEdge;
class GLine;

double getDefaultTessTol();
double getDefaultVertexEps();

// All outputs are emptied first.
void tessellateCurveToPoints(GCurve const& curve, Arr<double[3]>& pnts);
void getEdgePointsXyz(GEdge const& edge, Arr<double[3]>& pnts);  // on the face that follows the edge more closely
void getGLineEndPoints(GLine const& line, Arr<double[3]>& pnts);
void getGPolyLinePoints(GPolyLine const& polyline, Arr<double[3]>& pnts);

// A line or a polyline, with the style of the edge. The caller owns it.
GNode* makeTransformedCurveFromEdgePoints(GEdge const& edge, Trf const& trf);
