// Polygons in space for the tests of the builders.
#pragma once

#include <vector>

#include "builders/tessellated/TessFaceDesc.h"
#include "builders/tessellated/TessellatedBuildIssue.h"

using Polygon3d = std::vector<XYZ>;

// The first loop is taken for the outer one.
TessFaceDesc makeFaceDesc(std::vector<Polygon3d> const& loops, int materialId = -1);
Arr<TessFaceDesc> makeFaceSet(std::vector<std::vector<Polygon3d>> const& faces);

// Counter-clockwise seen from above.
Polygon3d makeSquare3d(double low, double high, double z = 0);
Polygon3d reversed(Polygon3d polygon);

// One corner at the origin. Each face is one square, counter-clockwise seen from outside.
std::vector<std::vector<Polygon3d>> makeCubeFaces(double size);

// Counters as a build has them, and the types that were counted, each as often as it was met.
Arr<TessellatedBuildIssue> makeIssueCounters();
std::vector<int> getCountedTypes(Arr<TessellatedBuildIssue> const& counters);
