// Faces on planes, and edges at poles.
#pragma once

class Edge;
class Face;

// A ruled surface that is flat counts too, unless planeOnly. True for null.
bool isFacePlanar(Face const* face, bool planeOnly);
// On a plane with a vertical normal. height, if given, receives its z then.
bool isHorizontalPlanarFace(Face const* face, double* height = nullptr);

// Whether the edge stands for a side of the surface that has collapsed to a point, as older bodies have it: two points
// with different parameters at one pole.
bool isOldStyleSingularEdge(Edge const* edge, int side);
