// Cuts lines into pieces.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"

class Edge;
class Geometry;

// All parameters come in rising order. Cuts within 1e-9 of the one before are left out.

// The pieces of a line between the parameters. They share its geometry, unless the line owns it and forceParametric is off:
// then that is split. paramsArePieceLocal: 0 to 1 over the points that getViewPoints gives, instead of over the whole line.
void makePieces(LineVHLR const& line, Arr<double> const& params, OwnerArr<LineVHLR>& pieces, bool perspective,
                bool forceParametric, bool paramsArePieceLocal);
// At its crossings with a plane of the view; false, and no pieces, when there are none.
bool splitAtPlaneCrossings(LineVHLR const& line, double const planePnt[3], double const planeNormal[3],
                           bool perspective, OwnerArr<LineVHLR>& pieces);
// One point in the middle of each piece that makePieces would give, in view coordinates.
void pieceTestPoints(LineVHLR const& line, Arr<double> const& params, Arr<double[3]>& pnts, bool paramsArePieceLocal);

// Split the geometry. A cut that fails is left out. The pieces are appended in their order along the line.
// starts, which may be null, receives the parameters at which they begin.
void splitAtParams(LineVHLR const& line, Arr<double> const& params, OwnerArr<LineVHLR>& pieces, bool perspective,
                   bool computeBoxes, Arr<double>* starts = nullptr);
Err splitAndRefresh(LineVHLR& line, double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed,
                    bool perspective, bool computeBoxes);
void splitEdgeAtParams(Edge* edge, Geometry* geom, Arr<double> const& params, Arr<Edge*>& pieces);

// Parameter t of a polyline of n points, on the m points that are left of it from tStart on.
double mapIndexParam(int n, double t, double tStart, int m);
// From 0 to 1 over the points of the piece to the whole line.
void mapPieceParamsToLine(LineVHLR const& line, Arr<double> const& params, Arr<double>& out);

void updateLineViewBox(LineVHLR& line, bool perspective);
