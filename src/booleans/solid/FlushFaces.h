// Planar faces of two bodies that were meant to lie in one plane, but lean against each other, or are apart, by a trace.
#pragma once

class Face;

// Whether the face lies within the tolerance of the plane of the other one.
bool fitsIntoPlaneOf(Face const* face, Face const* other, double tol);
