// Faces between two curves.
#pragma once

class Face;
class FaceHist;
class GCurve;
class GeomGenerator;
class Geometry;

// A face, still without loops, on the surface between the curves, of which at least one is a line: a plane, a cylinder, a
// helical or a ruled surface.
//
// With a geometry the face joins it, else it is the caller's; then hist needs the generator. Null when no such surface
// exists, without a warning for parallel lines and for a curve that runs along the line somewhere.
Face* createFaceFromCurves(GCurve const* c0, GCurve const* c1, FaceHist const* hist, Geometry* geom,
                           GeomGenerator* generator);
