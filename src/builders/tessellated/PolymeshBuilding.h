// Meshes from prepared faces.
#pragma once

#include "builders/tessellated/PolymeshData.h"
#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessFaceData.h"
#include "builders/tessellated/TessFaceDesc.h"

class FacetedTopology;
class GPolyMesh;

using MaterialCounts = crs::Map<ElementId, int>;  // how many faces of each material were meshed

// Triangulates each usable face of the set in its plane and collects the triangles. Faces that can't be meshed are left
// out. Edges inside a face are hidden.
Err buildPolymeshData(Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData> const& faceData,
                      Arr<XYZ> const& partitionPoints, int unsharedPointCount, Owner<PolymeshData>& mesh,
                      MaterialCounts& materialCounts, bool& hasInvalidData, int& builtFaceCount,
                      Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);

// Copies the mesh into an empty topology, last points and facets first. Facets without a normal are left out and counted.
void fillFacetedTopology(PolymeshData const& data, FacetedTopology& topology, int& degenerateCount);

// A node with the mesh in a topology that is wide enough for its points.
Owner<GPolyMesh> makePolyMesh(PolymeshData const& data, int& degenerateCount);
