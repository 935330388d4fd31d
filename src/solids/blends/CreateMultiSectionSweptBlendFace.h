// One side face of a blend through several sections.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CreateSweptSolidOptions;
class Edge;
class EdgeHist;
class Face;
class FaceHist;
class GCurve;
class Geometry;
class TessEpsCntrl;
class Transport;

// The curves are those of the sections that the face spans, at these parameters of the path. The first or the last may be
// null: the face then narrows to that start point. Each edge is the one to share with a neighbour or null, and then made from
// its history; after a success it is the face's own, null where that has none.
Err createMultiSectionSweptBlendFace(GCurve const* path, Transport const* transport, Arr<double> const& params,
                                     Arr<GCurve const*> const& curves, double const* firstStartPoint,
                                     double const* lastStartPoint, EdgeHist const* bottomEdgeHist,
                                     EdgeHist const* topEdgeHist, EdgeHist const* startEdgeHist,
                                     EdgeHist const* endEdgeHist, FaceHist const* faceHist, Geometry* geometry,
                                     Face** outFace, Edge** bottomEdge, Edge** topEdge, Edge** startEdge,
                                     Edge** endEdge, CreateSweptSolidOptions const* options);

// The parameters of a surface with a fixed number of nodes.
Err computeFixedSizeSectionParameters(GCurve const* path, Arr<double> const& params, TessEpsCntrl const& tol,
                                      Arr<double>* out);
