// Bodies in representations, and what a run leaves visible of them.
#pragma once

#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

Owner<GRep> makeRep(Owner<GNode> node);

// A box of twelve triangles, whose diagonals are not drawn.
Owner<GPolyMesh> makeMeshBox(XYZ const& low = {0, 0, 0}, XYZ const& high = {1, 1, 1});

struct EdgeCounts {
  int all = 0, visible = 0;
  double visibleLength = 0;
};
// Of the first node, a body or a mesh. Mesh edges that are not drawn don't count.
EdgeCounts countEdges(GRep const& rep);

// The areas of the faces that still have a filling, from the smallest.
void expectFilledAreas(GRep const& rep, std::vector<double> const& expected);
