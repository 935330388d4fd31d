// The later stages of a build, for sets that are good for geometry: their faces are joined across edges, oriented alike and
// added to the body.
//
// In the mode for solids the first reason against a solid ends a stage with ERR_CANCELLED. Otherwise the set is left to the
// mesh.
#pragma once

#include <utility>

#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessFaceData.h"
#include "builders/tessellated/TessShapeFactory.h"

class GeometryOwner;

// The faces at an edge between two shared points. The edge runs down in a face when it goes from the higher to the lower
// number there; faces that are oriented alike run along it in opposite directions.
struct TessEdgeUse {
  int m_firstFace = -1;
  int m_secondFace = -1;  // -1: an open edge
  bool m_runsDownInFirst = false;
  bool m_runsDownInSecond = false;
};
using TessEdgeKey = std::pair<int, int>;  // the numbers of its points, the lower one first
using TessEdgeMap = crs::Map<TessEdgeKey, TessEdgeUse>;

// Faces that hang together.
struct TessComponent {
  bool m_hasOpenEdge = false;
  int m_faceCount = 0;
};

// Finds the faces on both sides of each edge. Refuses faces that overlap, that meet others at an edge which has two
// already, or that touch both ends of an edge without having it.
Err pairFaceEdges(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData> const& faceData,
                  Arr<XYZ> const& partitionPoints, Arr<XYZ> const& unsharedPoints, TessEdgeMap& edges,
                  FaceSetStatus& setStatus, int& openEdgeCount, Arr<TessellatedBuildIssue>* counters,
                  ShellBuildLog* log);

// Says which faces have to be reversed to agree with their neighbours, and which component each one belongs to.
Err orientFaceComponents(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                         TessEdgeMap const& edges, Arr<TessComponent>& components, FaceSetStatus& setStatus,
                         Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);

// Adds the faces to the body, closed components facing outwards. When the set turns out to be good for a mesh only, the
// body is as it was.
Err buildGeometryFromFaces(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData> const& faceData,
                           Arr<XYZ> const& partitionPoints, TessEdgeMap const& edges,
                           Arr<TessComponent> const& components, int faceSetIndex, GeometryOwner& owner,
                           FaceSetStatus& setStatus, bool& hasInvalidData, bool& isSolid, int& builtFaceCount,
                           Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);
