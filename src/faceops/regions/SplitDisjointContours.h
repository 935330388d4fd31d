// Faces in several pieces made one face a piece.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Gives each outer loop, with its holes, a face of its own on a copy of the surface. Pieces go from left to right in
// (u, v), and history keys count them.
//
// keepFirstOnFace: the first piece stays; otherwise the face is removed, if there was anything to split. addToGeometry:
// the geometry owns the new faces; else the caller, by newFaces. historyCounter numbers the pieces across calls.
Err splitDisjointContoursIntoSeparateFaces(Face* face, Geometry* geom, bool keepFirstOnFace, bool addToGeometry,
                                           bool* split = nullptr, Arr<Face*>* newFaces = nullptr,
                                           int* historyCounter = nullptr);
