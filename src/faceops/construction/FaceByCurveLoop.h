// Faces inside one curve loop.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Face;
class FaceHist;
class Geometry;
class Surface;

// Makes a face that the loop bounds, on a copy of the surface or, with null, on one that the loop gives itself. The
// geometry needs a generator. The boundary runs counter-clockwise about the face's normal: loopWasFlipped tells whether
// it had to be turned for that.
//
// Attached, the face belongs to the geometry, and faceOut may ask for it. Else it is handed over in ownerOut, which is
// needed then. Only one of the two may be given. The other arguments are those of Geometry::addFace; projectionDir goes
// with a surface only.
Err createFaceByCurveLoop(CurveLoop* loop, Geometry* geom, Surface const* surf, double* projectionDir,
                          bool bAttachFaceToGeom, bool twoSided, bool useCurveIdsAsTags, Owner<Face>* ownerOut,
                          FaceHist const* hist, int edgeKey2, int edgeKey3, Face** faceOut, bool* loopWasFlipped);
