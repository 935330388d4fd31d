// One side face of a blend.
#pragma once

#include "basalt/Codes.h"

class CreateSweptSolidOptions;
class Edge;
class EdgeHist;
class Face;
class FaceHist;
class GCurve;
class Geometry;
class Transport;

// The face between a piece of the bottom profile and a piece of the top profile, with its edges. One piece may be null: the
// face then narrows to that start vertex. Along a path the surface carries one piece into the other; path and transport are
// both given or both null, and without them the surface is ruled.
//
// The end faces, which may be null, get the profile edges into their loops. The start and the end edge lead from one profile
// to the other; each is either one that a neighbour made or null, and then made from its history. Outputs may be null. What
// was made before a failure stays in the geometry.
Err createSweptBlendFace(GCurve const* path, Transport const* transport, double const* bottomStart,
                         double const* topStart, GCurve const* bottomCurve, EdgeHist const& bottomEdgeHist,
                         GCurve const* topCurve, EdgeHist const& topEdgeHist, FaceHist const& faceHist,
                         Face* bottomFace, Face* topFace, Geometry* geom, Face** outFace, Edge* startEdge,
                         EdgeHist const* startEdgeHist, Edge* endEdge, EdgeHist const* endEdgeHist,
                         Edge** outBottomEdge, Edge** outTopEdge, Edge** outStartEdge, Edge** outEndEdge,
                         CreateSweptSolidOptions const* options);

// The same without a path.
Err createRuledFace(double const* bottomStart, double const* topStart, GCurve const* bottomCurve,
                    EdgeHist const& bottomEdgeHist, GCurve const* topCurve, EdgeHist const& topEdgeHist,
                    FaceHist const& faceHist, Face* bottomFace, Face* topFace, Geometry* geom, Face** outFace,
                    Edge* startEdge, EdgeHist const* startEdgeHist, Edge* endEdge, EdgeHist const* endEdgeHist,
                    Edge** outBottomEdge, Edge** outTopEdge, Edge** outStartEdge, Edge** outEndEdge);
