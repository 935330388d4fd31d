// Curves and loops carried over to faces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GCurve;
class Geometry;
class TessEpsCntrl;

// The points of a curve in the parameter plane of the face's surface, with their curve parameters. dir is the direction
// of projection; null: to the nearest point. isArc: the result is an arc in space.
Err projectCrvToUvsOnFace(Face const* face, GCurve const* curve, double const dir[3], TessEpsCntrl const& tolerances,
                          Arr<double[2]>* uvs, Arr<double>* curveParams = nullptr, bool* isArc = nullptr);

// Copies all loops of a face to a face in the same place, with edges of their own that remember those they came from.
//
// sameParametrisation: the parameters hold unchanged. takeNeighbourTags: a new edge gets the tag of the face beyond the
// old one. copyGraphicsAttribute: it looks like the old one.
Err projectEdgeLoopsToFace(Face const* source, Face* target, Geometry* geom, bool sameParametrisation,
                           bool takeNeighbourTags, bool copyGraphicsAttribute);
