// The whole way of one face set, from polygons to a body or a mesh.
#pragma once

#include "builders/tessellated/PolymeshBuilding.h"
#include "builders/tessellated/TessShapeFactory.h"

class GeometryOwner;

// Adds the faces to the body, or makes a mesh; neither, when nothing in the set is of use. The set is the caller's copy:
// its faces get their status, and some may be split.
//
// ERR_CANCELLED: the set is no solid, and nothing else was wanted. ERR_TOPOLOGY: the coincident points weren't found.
Err buildFaceSet(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, int faceSetIndex, GeometryOwner& owner,
                 Owner<PolymeshData>& mesh, MaterialCounts& materialCounts, bool& hasInvalidData, bool& isSolid,
                 int& builtFaceCount, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);
