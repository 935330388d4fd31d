// Faces that edges sweep out.
#pragma once

class Edge;
class Face;
class FaceHist;
class Geometry;

// A face, still without loops, on the surface that a free boundary edge sweeps out along the vector. It belongs to the
// geometry. The sweep starts at the edge's start or end, as it runs in the loop of its face. Null on failure.
Face* extrudeEdge(Edge const* edge, double const* vec, FaceHist const* hist, Geometry* geom, bool fromEnd);
