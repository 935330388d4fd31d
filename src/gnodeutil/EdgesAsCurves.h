// Curves for the edges of bodies and boxes, with tags that they keep from one regeneration to the next.
#pragma once

#include "basalt/Containers.h"

class GeomGenerator;
class Geometry;
class GNode;
class Outline;

// Appends a curve for each edge of the active faces, but not for seams. Its number is its place in the array or, with
// numberByCount false, the edge's tag.
//
// The number is the curve's tag. With a generator the tag is that of a history key instead: the numbers hist0 to hist3, up to
// the first -1, and then the curve's own. hist0 must be there.
void appendEdgesAsCurves(Geometry const* geom, OwnerArr<GNode>* curves, bool numberByCount, GeomGenerator* generator,
                         int hist0, int hist1, int hist2, int hist3);

// Appends the twelve edges of the box: those along z, then y, then x. Their tags are their places in the array or, with a
// generator, those of a key. It consists of hist0 to hist4, up to the first negative one from hist2 on, and its last number
// counts the lines up.
//
// Answers the first number that is free then; -1 on bad input.
int appendOutlineEdgesAsCurves(Outline const* box, OwnerArr<GNode>* curves, GeomGenerator* generator, int hist0,
                               int hist1, int hist2, int hist3, int hist4);
