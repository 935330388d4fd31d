// Faces without area between the pieces of faces that were split.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class GeomFaceSplitter;
class Geometry;
class Surface;

// Splits the faces with each surface of the splitter in turn, and the pieces with the next one. Both lists may be null: the
// pieces after the last split, and the degenerate faces between them. Whatever was done before a failure stays.
Err splitGeomAndAddDegenFaces(GeomFaceSplitter& splitter, Geometry* geom, Arr<Face*> const& faces,
                              Arr<Face*>* resultingFaces, Arr<Face*>* degenFaces);

// Separates the two pieces of a split face along each edge between them. Without a second piece there is nothing to do.
// designatedPiece: see below, -1 for none.
Err addDegenerateSplittingFaces(Geometry* geom, Face* const* pieces, Surface const* surface, Arr<Face*>* degenFaces,
                                int designatedPiece);

// Puts a face on the splitting surface between the two faces of the edge, which then leaves their loops but stays in the
// geometry. Its ends border the faces beyond.
//
// Where the split ends at a corner, the two faces have different neighbours there. The degenerate face then goes by those of
// the face on the designated side of the edge; without one (-1) that is ERR_BAD_ARGUMENTS.
Err addDegenerateSplittingFace(Geometry* geom, Edge* splitEdge, Surface const* surface, int side, Face** degenFace,
                               int designatedSide);

// Puts the pieces of a split face into the list in its place, each outer contour as a face of its own.
Err separateComponentsAfterSplit(Face* splitFace, Face* const* pieces, Arr<Face*>* faces, Geometry* geom);
