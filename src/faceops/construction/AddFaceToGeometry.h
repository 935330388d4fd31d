// Copies of faces that join another body.
#pragma once

#include "basalt/Codes.h"
#include "basalt/system/ElementId.h"

class Face;
class FaceHist;
class Geometry;

// Adds a two-sided copy of the face, with edges of its own, to the geometry, which needs a generator. The geometry, the
// copy and its edges get the host's element id. A new edge is known by the tag of the old one and by how many edges of
// the face with this tag came before it.
Err addFaceToGeometry(Face* face, FaceHist const* hist, ElementId elementId, Geometry** geom);
