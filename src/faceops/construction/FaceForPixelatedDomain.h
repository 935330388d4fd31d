// Faces from regions of pixels.
#pragma once

#include "basalt/planar/PixelGrid.h"

class Face;
class Geometry;

// Makes a face of the geometry on the surface of a given one, bounded by the loops of the domain. The loops run along the
// lines of the grid: counter-clockwise in (u, v) around the region and clockwise around its holes or, with reverseLoops,
// the other way round.
//
// oneCurvePerChain: one edge for each straight run of pixels, instead of one for each pixel. After a failure *newFace is
// null, or a face without all of its loops, which stays in the geometry.
Err constructFaceForPixelatedDomain(Face const* face, PlanarPixelGrid const& grid, PixelatedDomain const& domain,
                                    bool reverseLoops, bool oneCurvePerChain, Face** newFace, Geometry* geometry);
