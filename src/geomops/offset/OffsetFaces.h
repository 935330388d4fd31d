// Faces of a body moved along their normals. Their neighbours follow.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// validate: the result as a solid, which happens anyway when a vertex had to be split. mergeEquivalentEdges: on these faces
// and their neighbours, beforehand. copyOffsetFaces: copies under new tags take the place of the faces, which are no faces
// of the result then.
//
// A failure leaves the geometry partly changed. ERR_NOT_APPLICABLE and ERR_GAP: see refineGeometry.
Err offsetFace(Geometry* pGeom, double offset, Face* pFace, bool bValidate, bool bMergeEquivalentEdges,
               bool bCopyOffsetFaces);
Err offsetFaces(Geometry* pGeom, double offset, Arr<Face*> const& faces, bool bValidate, bool bMergeEquivalentEdges,
                bool bCopyOffsetFaces);
Err offsetFaces(Geometry* pGeom, Arr<double> const& offsets, Arr<Face*> const& faces, bool bValidate,
                bool bMergeEquivalentEdges, bool bCopyOffsetFaces);
