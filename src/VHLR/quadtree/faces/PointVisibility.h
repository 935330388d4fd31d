// Whether a face hides a point.
#pragma once

#include "VHLR/quadtree/faces/FacetFaceVHLR.h"
#include "VHLR/quadtree/faces/PointClassification.h"

// Follows the line of sight towards the eye, in model coordinates, for twice the length in the view.
bool isPointVisibleAlongRay(FaceFaceVHLR const& face, double const origin[3], Surface const* surface,
                            double const dir[3], MyPntWithinTest const& pointTest, double length, bool* touchesOutline);
// The tree of the mesh must be there. Point and direction are those of the view.
bool isPointVisibleAgainstTriangles(FacetFaceVHLR const& face, double const viewPnt[3], bool perspective,
                                    double const viewDir[3]);
// Only what lies in front of the near plane of the view can hide something.
bool isFacePointDrawn(FaceVHLR const& face, double const viewPnt[3]);
