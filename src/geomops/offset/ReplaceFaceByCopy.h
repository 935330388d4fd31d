// A face and its edges exchanged for copies under new tags.
#pragma once

#include "basalt/Codes.h"

class Face;
class FaceHist;
class Geometry;

// The copy takes the face's place among its neighbours; the face itself stays in the geometry, inactive and without loops.
// Null history: that of a copied face. Nothing has changed after a failure.
Err replaceFaceByCopy(Geometry* pGeom, Face* pFace, FaceHist const* pFaceHist, Face** ppNewFace);
