// The first stages of a build: the polygons of a face set are cleaned, examined, oriented, and their points numbered.
//
// In the mode for solids the first reason that makes a face unusable ends a stage with ERR_CANCELLED. Otherwise the face is
// marked and the others go on.
#pragma once

#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessFaceData.h"
#include "builders/tessellated/TessShapeFactory.h"

// For `partitionFacePoints` alone, which then numbers the points of all loops. The records may be new ones.
constexpr auto NUMBER_POINTS_ONLY = static_cast<TessShapeFactory::Mode>(3);

// Drops empty loops and vertices too close to the next, refuses spikes, bent faces and loops that come too close to
// themselves, and sorts the loops of each face into outer loops and holes. Makes the face records; faces may be split.
Err prepareFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                     FaceSetStatus& setStatus, bool& hasLoopData, Arr<TessellatedBuildIssue>* counters,
                     ShellBuildLog* log);

// Turns the plane of each face so that the outer loop runs counter-clockwise, and marks holes that do so too.
Err orientFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                    FaceSetStatus& setStatus, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);

// Gives vertices that coincide one shared point, the average, and numbers them and the others.
Err partitionFacePoints(TessShapeFactory::Mode mode, Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData>& faceData,
                        Arr<XYZ>& partitionPoints, bool& isSomeFaceMeshUnusable, Arr<XYZ>& unsharedPoints,
                        Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);

// Of points that were found to coincide. Reports a group that spans more than the tolerance.
XYZ getAverageOfGroup(Arr<XYZ> const& points, Arr<int> const& group, double tol);

// How close a closed polyline comes to itself: point `k` to the segment that begins at point `i`. The search stops below
// the threshold, if there is one. Fails for a segment that is too short for an edge, or for a mesh.
Err getPolylineProximity(Arr<XYZ> const& points, double& smallestDistance, double const* threshold, int& i, int& k,
                         bool useMeshTolerance);
