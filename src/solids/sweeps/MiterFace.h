// The faces with which the pieces of a swept solid end on a mitre surface.
#pragma once

class Face;
class FaceHist;
class Geometry;
class Surface;

// A face without loops on a copy of the surface, as large as that. Without a geometry it belongs to the caller. Null, with a
// warning: the surface has no envelope, which only planes can do without.
Face* makeMiterFace(Surface const& miterSurf, FaceHist const* hist, Geometry* geom, bool normalFlipped);
