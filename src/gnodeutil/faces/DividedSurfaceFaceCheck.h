// A diagnosis for faces that are about to be divided into patches.
#pragma once

class Face;

// Reports, as information warnings alone, when the face lies on a kind of surface or has a degenerate shape that the division
// does not handle or has rarely met.
void checkWhetherFaceBeHandledByDividedSurfaceCode(Face const* face);
