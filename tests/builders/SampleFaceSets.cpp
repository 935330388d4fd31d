/*
 * Makes input for the tests of the builders and reads their issue counters. Polygons become loops
 * of a face description, and descriptions become a face set; the cube is left as polygons, so that
 * a test can alter it before makeFaceSet converts it.
 */
#include "builders/SampleFaceSets.h"

#include <algorithm>

TessFaceDesc makeFaceDesc(std::vector<Polygon3d> const& loops, int materialId) {
  TessFaceDesc face;
  face.setMaterialId(ElementId(materialId));
  for (Polygon3d const& loop : loops) {
    Arr<XYZ>& points = face.getBoundaryFW().extend();
    for (XYZ const& pnt : loop) points.append(pnt);
  }
  return face;
}

Arr<TessFaceDesc> makeFaceSet(std::vector<std::vector<Polygon3d>> const& faces) {
  Arr<TessFaceDesc> faceSet;
  for (std::vector<Polygon3d> const& loops : faces) faceSet.append(makeFaceDesc(loops));
  return faceSet;
}

Polygon3d makeSquare3d(double low, double high, double z) {
  return {{low, low, z}, {high, low, z}, {high, high, z}, {low, high, z}};
}

Polygon3d reversed(Polygon3d polygon) {
  std::reverse(polygon.begin(), polygon.end());
  return polygon;
}

std::vector<std::vector<Polygon3d>> makeCubeFaces(double size) {
  std::vector<std::vector<Polygon3d>> faces;
  for (int axis = 0; axis < 3; ++axis) {
    for (double const height : {0.0, size}) {
      Polygon3d square;
      for (UV const& uv : {UV(0, 0), UV(size, 0), UV(size, size), UV(0, size)}) {
        XYZ pnt;
        pnt[axis] = height;
        // The other two axes follow in cyclic order, so u, v and the axis are right-handed: for
        // axis 1 they are z, x and y. The square is thus counter-clockwise seen from the positive
        // side, and the face at height 0 must be reversed to look outwards.
        pnt[(axis + 1) % 3] = uv.u;
        pnt[(axis + 2) % 3] = uv.v;
        square.push_back(pnt);
      }
      faces.push_back({height > 0 ? square : reversed(square)});
    }
  }
  return faces;
}

Arr<TessellatedBuildIssue> makeIssueCounters() {
  Arr<TessellatedBuildIssue> counters(TessellatedBuildIssueType::NumberOfIssueTypes);
  // The index of a counter is its type.
  for (int i = 0; i < counters.size(); ++i) counters[i].setType_(static_cast<TessellatedBuildIssueType::Enum>(i));
  return counters;
}

std::vector<int> getCountedTypes(Arr<TessellatedBuildIssue> const& counters) {
  std::vector<int> types;
  for (TessellatedBuildIssue const& issue : counters)
    types.insert(types.end(), issue.getNumberEncountered(), issue.getType());
  return types;
}
