// Points that lie inside a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GLine;
class TessEpsCntrl;

// A point well inside the face. Any failure leaves uv as it was; the face is then too thin, or the line along which the
// search goes meets it unluckily.
Err findAPointInsideFace(Face const* face, double uv[2], double tol);
Err findAPointInsideFace(Face const* face, double uv[2], TessEpsCntrl const& tol);

// Where the line meets the face within its outer loops, holes or not. True when it does.
bool doesLineIntFaceInOuterBd(Face const* face, GLine const& line, Arr<double[2]>& hits, TessEpsCntrl const& tol,
                              bool countBoundary);

// The index of the candidate nearest to the point in space, -1 without candidates.
int findClosestPntOnFaceInArr(Face const* face, double const pnt[3], Arr<double[2]> const& uvs);
