// Divides a plane region with a height at each point into sub-regions whose points lie on one plane in space.
//
// Contours are closed loops of point indices, counter-clockwise around the region and clockwise around its holes. Fixed
// segments become edges wherever they run; those that separate nothing come back as inner segments. A sub-region is a
// list of such loops, the outer one first. No points are added but those of curved sides. Without a version the most
// recent rules hold. Any failure is ERR_FAILURE, and may leave partial results.
#pragma once

#include "Triangulation/creasing/ACCurvedEdgeVertex.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"

class AutoCreasingVersion;
class GCurve;
class TessEpsCntrl;

// Which diagonals between two triangles give way to the other diagonal.
enum ACDiagonalSwapCriteria {
  ACDiagonalSwapNone = 0,
  ACDiagonalSwapShorter = 1,  // to a shorter one
  ACDiagonalSwapHigher = 2    // to one with an end above both of their own
};

// With mergeFixedQuads the creases across convex quadrilaterals of contour sides and segments go, whatever the heights.
Err computeAutoCreasing(Arr<double[2]>& uvs, Arr<double> const& heights, Arr<Arr<int>> const& contours,
                        Arr<int[2]> const& segments, Arr<Arr<Arr<int>>>& subRegions, Arr<int[2]>& innerSegments,
                        bool mergeFixedQuads, ACDiagonalSwapCriteria swapCriteria, bool useExactArithmetic,
                        AutoCreasingVersion const* version);

// The curve of a point, if any, leads to the next one of its contour, in the frame of u, v and height. Its inner points
// are appended to the points and heights, with a record each; small faces along a curve are merged.
Err computeAutoCreasingCurvedEdges(Arr<double[2]>& uvs, Arr<double>& heights, OwnerArr<GCurve> const& curves,
                                   Arr<Arr<int>> const& contours, Arr<int[2]> const& segments,
                                   OwnerArr<ACCurvedEdgeVertex>& curvedEdgeVertices, Arr<Arr<Arr<int>>>& subRegions,
                                   Arr<int[2]>& innerSegments, TessEpsCntrl const& tols, bool mergeFixedQuads,
                                   ACDiagonalSwapCriteria swapCriteria, bool useExactArithmetic,
                                   AutoCreasingVersion const* version);

// Divides a flat region by segments alone. With segmentRegionsOnly, what they enclose on their left is left of it.
Err computeAutoCreasingForFaceRegionCreation(Arr<double[2]>& uvs, Arr<Arr<int>> const& contours,
                                             Arr<int[2]> const& segments, Arr<Arr<Arr<int>>>& subRegions,
                                             bool segmentRegionsOnly, AutoCreasingVersion const* version);
